import { Component, input, output } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

/** Whether a kind of notification comes in one way: a switch, or why there is none. */
@Component({
  selector: 'core-notification-switch',
  imports: [IonSpinner, IonToggle, TranslatePipe],
  template: `
    @if (allDisabled()) {
      <span class="note">{{ 'core.settings.disabled' | translate }}</span>
    } @else {
      @if (updating()) {
        <ion-spinner [attr.aria-label]="'core.loading' | translate" />
      }
      @if (locked()) {
        <span class="note">{{ lockedMessage() || ('core.settings.locked' | translate) }}</span>
      } @else {
        <ion-toggle
          [aria-label]="label()"
          [checked]="checked()"
          [disabled]="updating()"
          (ionChange)="changed.emit($event.detail.checked)"
        />
      }
    }
  `,
  styles: `
    :host {
      display: inline-flex;
      align-items: center;
      justify-content: center;
      min-height: var(--core-touch-size);
      gap: var(--core-space-2);
    }

    /* In items it would be as wide as the place that it is in the middle of. */
    ion-toggle {
      flex: none;
      width: auto;
    }

    ion-spinner {
      width: 1.25rem;
      height: 1.25rem;
    }

    .note {
      color: var(--core-muted-text);
      font-size: var(--core-text-note);
    }
  `,
})
export class CoreNotificationSwitchComponent {
  /** What a screen reader says. */
  readonly label = input.required<string>();
  readonly checked = input.required<boolean>();
  /** The change is on its way to the site. */
  readonly updating = input(false);
  /** The site doesn't let the user choose. */
  readonly locked = input(false);
  readonly lockedMessage = input<string>();
  /** The user wants no notifications at all. */
  readonly allDisabled = input(false);

  readonly changed = output<boolean>();
}
