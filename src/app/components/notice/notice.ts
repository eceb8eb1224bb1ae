/*
 * Draws a card with an icon and the projected content as its message. `kind` drives both the look
 * and the default icon: "warning" gives the class `core-warning-card` and the icon `warning`.
 */
import { Component, computed, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';

/**
 * Its keys are also the type of `kind`, so a new kind starts with an entry here.
 */
const ICONS = {
  info: 'information-circle',
  success: 'checkmark',
  warning: 'warning',
  error: 'fas-times-circle',
};

/** What the user should know before anything else on the screen. With `role="status"` it is read out when it appears. */
@Component({
  selector: 'core-notice',
  imports: [IonCard, IonIcon, IonItem, IonLabel],
  template: `
    <ion-card [class]="'core-' + kind() + '-card'">
      <ion-item lines="none">
        <ion-icon slot="start" [name]="shownIcon()" aria-hidden="true" />
        <ion-label class="ion-text-wrap"><ng-content /></ion-label>
      </ion-item>
    </ion-card>
  `,
  styles: ':host { display: block }',
})
export class CoreNoticeComponent {
  readonly kind = input<keyof typeof ICONS>('info');
  readonly icon = input<string>();

  /**
   * An icon given by the caller wins over that of the kind.
   */
  protected readonly shownIcon = computed(() => this.icon() ?? ICONS[this.kind()]);
}
