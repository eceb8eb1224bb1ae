/*
 * Turns the failure it is given into a readable message, with a button beside it to try again. A
 * tap only asks the shared courses helper to refresh and waits for nothing; the message changes
 * when the owner passes another failure or takes this component away.
 */
import { Component, computed, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { CoreCoursesHelper } from '../services/courses-helper';

/** Stands where the user's courses would be, when they can't be had. */
@Component({
  selector: 'core-courses-load-failure',
  imports: [CoreEmptyBoxComponent, IonButton, TranslatePipe],
  template: `
    <core-empty-box inline="true" icon="cloud-offline" [message]="message()">
      <ion-button fill="outline" (click)="tryAgain()">{{ 'core.tryagain' | translate }}</ion-button>
    </core-empty-box>
  `,
})
export class CoreCoursesLoadFailureComponent {
  readonly failure = input<unknown>();

  protected readonly message = computed(() => {
    // A reason may carry markup, so its tags are stripped. An empty one gives way to the general
    // text.
    const reason = CoreDomUtils.instance.getErrorMessage(this.failure());
    const unknown: string = Translate.instance.instant('core.courses.errorloadcourses');
    return reason ? CoreTextUtils.instance.cleanTags(reason, true) : unknown;
  });

  protected tryAgain(): void {
    void CoreCoursesHelper.instance.refresh();
  }
}
