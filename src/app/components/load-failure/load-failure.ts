import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreEmptyBoxComponent } from '../empty-box/empty-box';

/** Stands where a list would be, and says why it couldn't be loaded. */
@Component({
  selector: 'core-load-failure',
  imports: [CoreEmptyBoxComponent, IonButton, TranslatePipe],
  template: `
    <core-empty-box inline="true" [icon]="icon()" [message]="message()">
      <ion-button fill="outline" (click)="tryAgain.emit()">{{ 'core.tryagain' | translate }}</ion-button>
    </core-empty-box>
  `,
})
export class CoreLoadFailureComponent {
  readonly error = input.required<unknown>();
  /** The key of a text for errors that don't say anything. */
  readonly defaultMessage = input.required<string>();
  readonly tryAgain = output();

  /** Who may not see the list must not look for a network. */
  protected readonly icon = computed(() => (isWebServiceError(this.error()) ? 'lock-closed' : 'cloud-offline'));
  protected readonly message = computed(() => CoreDomUtils.instance.getReason(this.error(), this.defaultMessage()));
}
