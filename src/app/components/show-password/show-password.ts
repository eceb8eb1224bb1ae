/*
 * Switches a wrapped input between the types `password` and `text`. The signal `shown` holds the
 * state; the button's label and icon follow from it, and `setType` carries it over to the input.
 * The native input is looked up once after the view is ready, which for an `ion-input` takes a
 * promise, so the button can be pressed before it is known.
 */
import {
  AfterViewInit,
  Component,
  ElementRef,
  OnInit,
  computed,
  contentChild,
  inject,
  input,
  signal,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreSupressEventsDirective } from '@/directives/supress-events';
import { CoreApp, CoreDomUtils, CoreUtils } from '@/singletons/companions';

/** Android closes the keyboard when an input changes its type. Earlier than this it would not open again. */
const REFOCUS_MS = 400;

/** Wraps a password input and lets the user see what was typed. */
@Component({
  selector: 'core-show-password',
  imports: [IonButton, IonIcon, CoreSupressEventsDirective, TranslatePipe],
  templateUrl: 'show-password.html',
  styleUrl: 'show-password.css',
})
export class CoreShowPasswordComponent implements OnInit, AfterViewInit {
  /** The name of the wrapped input. */
  readonly name = input('');
  /**
   * Read once in `ngOnInit`; a later change has no effect.
   */
  readonly initialShown = input<unknown>();

  protected readonly shown = signal(false);
  protected readonly label = computed(() => (this.shown() ? 'core.hide' : 'core.show'));
  protected readonly iconName = computed(() => (this.shown() ? 'eye-off' : 'eye'));

  /**
   * Undefined around a plain input, which is then searched by its name.
   */
  private readonly ionInput = contentChild(IonInput);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private input?: HTMLInputElement;

  ngOnInit(): void {
    this.shown.set(CoreUtils.instance.isTrueOrOne(this.initialShown()));
  }

  ngAfterViewInit(): void {
    void this.searchInput();
  }

  /**
   * Attributes that the page has set on a plain input are kept: `autocorrect="on"` stays, a
   * missing or empty one becomes `off`.
   */
  private async searchInput(): Promise<void> {
    const ionInput = this.ionInput();
    if (ionInput) {
      this.input = await ionInput.getInputElement();
    } else {
      // Escaped because a quote or a backslash in the name would break the selector.
      const input = this.element.querySelector<HTMLInputElement>(`input[name="${CSS.escape(this.name())}"]`);
      if (!input) {
        return;
      }
      this.input = input;
      input.setAttribute('autocorrect', input.getAttribute('autocorrect') || 'off');
      input.setAttribute('autocapitalize', input.getAttribute('autocapitalize') || 'none');
    }
    // A plain input gets its type in any case. An `ion-input` is only written to when the text is
    // to be shown, which also covers a press that came before its native input was known.
    if (this.shown() || !ionInput) {
      this.setType();
    }
  }

  protected toggle(event: Event): void {
    event.preventDefault();
    event.stopPropagation();

    // Has to be read before the type changes, since that can close the keyboard.
    const focused = !!this.input && document.activeElement === this.input;
    this.shown.update((shown) => !shown);
    this.setType();
    if (focused && CoreApp.instance.isAndroid()) {
      setTimeout(() => CoreDomUtils.instance.focusElement(this.input), REFOCUS_MS);
    }
  }

  /**
   * Works without the native input too: an `ion-input` then has the type already and passes it on
   * when it draws itself.
   */
  private setType(): void {
    const type = this.shown() ? 'text' : 'password';
    const ionInput = this.ionInput();
    if (ionInput) {
      // It writes its type to the native input again whenever it draws itself.
      ionInput.type = type;
    }
    if (this.input) {
      this.input.type = type;
    }
  }
}
