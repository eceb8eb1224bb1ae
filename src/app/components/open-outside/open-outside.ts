import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLinkDirective } from '@/directives/link';
import { CoreNoticeComponent } from '../notice/notice';

/** Why something can't be shown in the app, with the way to it in a browser. */
@Component({
  selector: 'core-open-outside',
  imports: [CoreLinkDirective, CoreNoticeComponent, IonButton, IonIcon, TranslatePipe],
  template: `
    <core-notice>{{ message() | translate }}</core-notice>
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
