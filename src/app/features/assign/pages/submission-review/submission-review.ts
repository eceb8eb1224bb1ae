/*
 * Shows one submission and lets the grade be sent from the page header. The submission component
 * does the loading and the saving, and reports its view through viewChanged. The page keeps that
 * view in a signal, from which come the title, the button for saving and whether pulling to
 * refresh is possible. The page calls the component directly to submit or to load again.
 */
import { Component, DestroyRef, computed, inject, input, signal, viewChild } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { expireAnswers } from '@/services/sites/screen-data';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { idParam, numberParam, switchParam } from '@/singletons/params';
import { AddonModAssignSubmissionComponent } from '../../components/submission/submission';
import type { AddonModAssignSubmissionView } from '../../services/submission-view';

/** One person's submission, for those who grade it. */
@Component({
  selector: 'page-addon-mod-assign-submission-review',
  imports: [
    AddonModAssignSubmissionComponent,
    CorePageHeaderComponent,
    IonButton,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  template: `
    <ion-header [pageTitle]="title()">
      @if (canSaveGrades()) {
        <ion-button [attr.aria-label]="'core.done' | translate" (click)="submitGrade()">
          {{ 'core.done' | translate }}
        </ion-button>
      }
    </ion-header>
    <ion-content>
      <ion-refresher slot="fixed" [disabled]="!view()" (ionRefresh)="refreshSubmission($event)">
        <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
      </ion-refresher>
      <addon-mod-assign-submission
        [courseId]="courseId()"
        [moduleId]="moduleId()"
        [submitId]="submitId()"
        [blindId]="blindId()"
        [showGrade]="!!showGrade()"
        (viewChanged)="view.set($event)"
      />
    </ion-content>
  `,
})
export class AddonModAssignSubmissionReviewPage {
  readonly moduleId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /** Always the id of a person. */
  readonly submitId = input.required({ transform: idParam });
  /**
   * Shown in the title in place of the name when marking is blind.
   */
  readonly blindId = input(undefined, { transform: numberParam });
  readonly showGrade = input(undefined, { transform: switchParam });

  /**
   * Undefined until the component first reports a view. Until then there is no title, no button
   * and no refreshing.
   */
  protected readonly view = signal<AddonModAssignSubmissionView | undefined>(undefined);
  /** Nobody should wonder whose work this is. */
  protected readonly title = computed(() => {
    // Under blind marking the name is left out even if the view carries a user. A blindId of 7
    // gives the translated 'hiddenuser' text followed by 7.
    const { blindMarking, user } = this.view() ?? {};
    return blindMarking
      ? `${Translate.instance.instant('addon.mod_assign.hiddenuser')} ${this.blindId()}`
      : user?.fullname;
  });
  protected readonly canSaveGrades = computed(() => !!this.view()?.grading?.canSave);

  private readonly submissionComponent = viewChild(AddonModAssignSubmissionComponent);
  /**
   * Optional because the page can also stand alone, outside a split view. It is then null, which
   * counts as not being on.
   */
  private readonly panes = inject(CoreSplitViewComponent, { optional: true });
  private readonly destroyRef = inject(DestroyRef);
  private isSaving = false;

  protected async submitGrade(): Promise<void> {
    // A second tap while the first is still being sent does nothing.
    if (this.isSaving) {
      return;
    }
    this.isSaving = true;
    try {
      // Leaving waits for this, so an error keeps the page open with what was entered. After
      // success the page goes back only where the split view is off; beside the list it stays.
      await this.submissionComponent()?.submitGrade();
      // Where the session has ended, the page for signing in has taken its place.
      if (!this.panes?.isOn() && !this.destroyRef.destroyed) {
        await CoreNavigator.instance.back();
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.error', true);
    } finally {
      // Reset after a failure too, or the grade couldn't be sent again.
      this.isSaving = false;
    }
  }

  protected async refreshSubmission({ target }: RefresherCustomEvent): Promise<void> {
    // Must come before load, so that the component doesn't read again from answers that still
    // count as current.
    await expireAnswers();
    await this.submissionComponent()?.load();
    // Ends the spinner of the refresher, which otherwise keeps turning.
    void target.complete();
  }
}
