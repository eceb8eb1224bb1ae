import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLinkDirective } from '@/directives/link';

/** Why something can't be shown in the app, with the way to it in a browser. */
@Component({
  selector: 'core-open-outside',
  imports: [CoreLinkDirective, IonButton, IonCard, IonIcon, IonItem, IonLabel, TranslatePipe],
  template: `
    <ion-card class="core-error-card" role="alert">
      <ion-item lines="none">
        <ion-icon slot="start" name="warning" aria-hidden="true" />
        <ion-label class="ion-text-wrap">{{ message() | translate }}</ion-label>
      </ion-item>
    </ion-card>
    @if (url()) {
      <div class="core-actions">
        <ion-button [href]="url()" core-link [capture]="false">
          <ion-icon slot="start" name="open" aria-hidden="true" />
          {{ 'core.openinbrowser' | translate }}
        </ion-button>
      </div>
    }
  `,
})
export class CoreOpenOutsideComponent {
  /** The key of a text. */
  readonly message = input('core.contentneedsbrowser');
  readonly url = input<string>();
}
