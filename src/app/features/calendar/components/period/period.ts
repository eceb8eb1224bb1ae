/*
 * Shows a name between two buttons and reports which of them was pressed. It keeps no state of its
 * own: the parent passes the name, hears of the press, and passes another name once it has moved.
 * The heading is a live region, so a screen reader can speak the new name while the focus stays on
 * the button.
 */
import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';

/** Names the month or day that is shown, between the ways to those around it. */
@Component({
  selector: 'addon-calendar-period',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    <ion-button fill="clear" [title]="previousLabel() | translate" (click)="previous.emit()">
      <ion-icon
        slot="icon-only"
        name="arrow-back"
        class="icon-flip-rtl"
        [attr.aria-label]="previousLabel() | translate"
      />
    </ion-button>
    <h2 class="addon-calendar-period" aria-live="polite">{{ name() }}</h2>
    <ion-button fill="clear" [title]="nextLabel() | translate" (click)="next.emit()">
      <ion-icon
        slot="icon-only"
        name="arrow-forward"
        class="icon-flip-rtl"
        [attr.aria-label]="nextLabel() | translate"
      />
    </ion-button>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: auto 1fr auto;
      align-items: center;
      justify-items: center;
      padding: var(--core-space-1);
      background: var(--ion-item-background, #ffffff);
    }

    ion-button {
      min-width: var(--core-touch-size);
      min-height: var(--core-touch-size);
    }

    .addon-calendar-period {
      margin: 0;
      font-size: var(--core-text-title);
      font-weight: 600;
      text-align: center;
    }

    @media (min-width: 768px) {
      :host {
        grid-template-columns: 1fr 3fr 1fr;
      }
    }
  `,
})
export class AddonCalendarPeriodComponent {
  /**
   * Shown as it is, so it must be a finished text; the labels go through the translate pipe.
   */
  readonly name = input.required<string>();
  /** Keys of texts. */
  readonly previousLabel = input('core.previous');
  readonly nextLabel = input('core.next');
  /**
   * Carries no value, like its counterpart: the parent has to know which period is shown and work
   * out its neighbour.
   */
  readonly previous = output();
  readonly next = output();
}
