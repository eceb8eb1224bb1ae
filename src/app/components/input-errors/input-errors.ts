import { Component, computed, effect, inject, input, signal } from '@angular/core';
import { AbstractControl } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';

/** The kinds of error that have a message of their own, in the order in which they are looked at. */
const DEFAULT_MESSAGES: Readonly<Record<string, string>> = {
  required: 'core.required',
  email: 'core.login.invalidemail',
  date: 'core.login.invaliddate',
  datetime: 'core.login.invaliddate',
  datetimelocal: 'core.login.invaliddate',
  time: 'core.login.invalidtime',
  url: 'core.login.invalidurl',
  // Built when shown: they name the limit.
  max: '',
  min: '',
};

/** Says under an input why its value is not accepted. */
@Component({
  selector: 'core-input-errors',
  templateUrl: 'input-errors.html',
  styleUrl: 'input-errors.css',
})
export class CoreInputErrorsComponent {
  readonly control = input<AbstractControl | null>();
  /** Already translated, by kind of error. The missing ones are added to it. */
  readonly errorMessages = input<Record<string, string | undefined>>();
  /** An error that doesn't come from the control, such as an answer of the site. */
  readonly errorText = input<string | null>();

  private readonly translate = inject(TranslateService);
  /** Controls are no signals: each of their events counts here. */
  private readonly controlEvents = signal(0);

  protected readonly messages = computed(() => {
    const messages = this.errorMessages() ?? {};
    if (this.control()) {
      for (const [kind, key] of Object.entries(DEFAULT_MESSAGES)) {
        messages[kind] ||= key && this.translate.instant(key);
      }
    }
    return messages;
  });

  protected readonly invalid = computed(() => {
    this.controlEvents();
    const control = this.control();
    return !!control && control.dirty && !control.valid;
  });

  protected readonly lines = computed(() => {
    this.controlEvents();
    const control = this.control();
    const messages = this.messages();
    if (!control || !this.invalid()) {
      return [];
    }
    return Object.keys(messages)
      .filter((kind) => control.hasError(kind))
      .map((kind) => messages[kind] || this.limitMessage(kind, control.getError(kind)));
  });

  constructor() {
    effect((onCleanup) => {
      const subscription = this.control()?.events.subscribe(() => this.controlEvents.update((count) => count + 1));
      onCleanup(() => subscription?.unsubscribe());
    });
  }

  private limitMessage(kind: string, details: { max?: number; min?: number } | null): string {
    const limit = kind === 'max' ? details?.max : details?.min;
    return limit === undefined ? '' : this.translate.instant(`core.login.invalidvalue${kind}`, { $a: limit });
  }
}
