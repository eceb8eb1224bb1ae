import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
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

  protected readonly message = computed(() => {
    const reason = CoreDomUtils.instance.getErrorMessage(this.error());
    const unknown: string = Translate.instance.instant(this.defaultMessage());
    return reason ? CoreTextUtils.instance.cleanTags(reason, true) : unknown;
  });
}
