import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreEmptyBoxComponent } from '../empty-box/empty-box';

/** Stands where a list would be, and says why it couldn't be loaded. */
@Component({
  selector: 'core-load-failure',
  imports: [CoreEmptyBoxComponent, IonButton, TranslatePipe],
  template: `
    <core-empty-box inline="true" icon="cloud-offline" [message]="message()">
      <ion-button fill="outline" (click)="tryAgain.emit()">{{ 'core.tryagain' | translate }}</ion-button>
    </core-empty-box>
  `,
})
export class CoreLoadFailureComponent {
  readonly error = input.required<unknown>();
  /** The key of a text for errors that don't say anything. */
  readonly defaultMessage = input.required<string>();
  readonly tryAgain = output();

  protected readonly message = computed(() => CoreDomUtils.instance.getReason(this.error(), this.defaultMessage()));
}
