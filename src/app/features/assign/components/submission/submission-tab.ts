/*
 * Shows what was handed in and offers the actions on it: edit, copy the previous attempt, submit
 * for grading, and send or discard a version that waits on the device. What is displayed is
 * computed from the `view` input. Every action except opening the edit page runs through one
 * wrapper, which lets one run at a time, shows failures and then fires an event. The parent
 * component listens for that event and reads the submission again, so the actions don't update the
 * screen themselves.
 */
import { Component, computed, input, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { translatedError } from '@/classes/translated-error';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTimeUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { AddonModAssign, AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignOffline } from '../../services/assign-offline';
import { AddonModAssignSync, versionOfAttempt } from '../../services/assign-sync';
import { AddonModAssignSubmissionView, describeAttempt, describeTimeRemaining } from '../../services/submission-view';
import { AddonModAssignSubmissionPluginComponent } from '../submission-plugin/submission-plugin';

/** What was handed in, until when, and what can be done about it now. */
@Component({
  selector: 'addon-mod-assign-submission-tab',
  imports: [
    AddonModAssignSubmissionPluginComponent,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreNotSentComponent,
    CoreNoticeComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    FormsModule,
    IonAvatar,
    IonButton,
    IonCard,
    IonCheckbox,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './submission-tab.html',
  styleUrl: './submission-tab.css',
})
export class AddonModAssignSubmissionTabComponent {
  readonly view = input.required<AddonModAssignSubmissionView>();
  readonly courseId = input.required<number>();

  protected readonly assign = computed(() => this.view().assign);
  protected readonly userSubmission = computed(() => this.view().userSubmission);
  /**
   * An empty string stands for no submission at all, which lets isNew treat it like the status
   * "new".
   */
  private readonly status = computed(() => this.userSubmission()?.status ?? '');
  protected readonly isSubmittedForGrading = computed(
    () => this.status() === AddonModAssignProvider.SUBMISSION_STATUS_SUBMITTED,
  );
  protected readonly isNew = computed(() => ['', AddonModAssignProvider.SUBMISSION_STATUS_NEW].includes(this.status()));
  protected readonly isReopened = computed(() => this.status() === AddonModAssignProvider.SUBMISSION_STATUS_REOPENED);
  protected readonly timeRemaining = computed(() =>
    describeTimeRemaining(this.assign(), this.view().lastAttempt, this.userSubmission()),
  );
  /**
   * Filled only while the opening date is still ahead. The comparison is in seconds, while
   * userDate() gets milliseconds: a start of 2000 at time 1500 is passed on as 2000000. A date of
   * 0 or one in the past gives an empty string.
   */
  protected readonly fromDate = computed(() => {
    const from = this.assign().allowsubmissionsfromdate;
    return from > CoreTimeUtils.instance.timestamp() ? CoreTimeUtils.instance.userDate(from * 1000) : '';
  });
  /**
   * Left empty for those who grade; the grade tab has the same description for them.
   */
  protected readonly attempt = computed(() => (this.view().isGrading ? '' : describeAttempt(this.view())));

  // What the user can do

  protected readonly hasOffline = computed(() => !!this.view().pending);
  protected readonly canEdit = computed(() => !this.view().isGrading && !!this.view().lastAttempt?.canedit);
  /**
   * Unlike editing, this is blocked while something waits on the device: the site doesn't have
   * that version yet, and would take another one as final.
   */
  protected readonly canSubmit = computed(
    () => !this.view().isGrading && !this.hasOffline() && !!this.view().lastAttempt?.cansubmit,
  );
  /** The site asks for a statement that it doesn't tell: nobody can agree to it here. */
  private readonly lacksStatement = computed(
    () => !!this.assign().requiresubmissionstatement && !this.assign().submissionstatement,
  );
  /**
   * With drafts the statement belongs to submitting, without them to editing. So of this and
   * showErrorStatementSubmit at most one is true.
   */
  protected readonly showErrorStatementEdit = computed(() => this.lacksStatement() && !this.assign().submissiondrafts);
  protected readonly showErrorStatementSubmit = computed(
    () => this.lacksStatement() && !!this.assign().submissiondrafts,
  );
  /**
   * submitForGrading() insists on agreement just when this holds text.
   */
  protected readonly submissionStatement = computed(() =>
    this.assign().requiresubmissionstatement ? this.assign().submissionstatement : '',
  );
  protected readonly acceptsStatement = signal(false);

  /** On a slow site, the user may be in another account before it has answered. */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /**
   * Guards tellSite() against a second tap. It is a plain field because only that method reads it.
   */
  private isBusy = false;

  protected goToEdit(): void {
    const moduleId = this.assign().cmid;
    void CoreNavigator.instance.push('AddonModAssignEditPage', { moduleId, courseId: this.courseId() });
  }

  /** Begins the new attempt with what the last one held. */
  protected copyPrevious(): Promise<void> {
    // An error still closes the loading modal and then goes on to tellSite(), which shows it.
    return this.tellSite(async () => {
      const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
      try {
        await AddonModAssign.instance.copyPreviousAttempt(this.assign().id);
      } finally {
        await loading.dismiss();
      }
    });
  }

  protected async submitForGrading(acceptStatement: boolean): Promise<void> {
    // Checked before tellSite(), so a missing agreement costs no request and sets off no reload.
    if (this.submissionStatement() && !acceptStatement) {
      void CoreDomUtils.instance.showErrorModal('addon.mod_assign.acceptsubmissionstatement', true);
      return;
    }
    await this.tellSite(async () => {
      // Rejects when the user declines, which leaves the work before the loading modal opens or
      // anything is sent.
      await CoreDomUtils.instance.showConfirm(Translate.instance.instant('addon.mod_assign.confirmsubmission'));
      const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
      try {
        // Only team submissions pay for this extra request. The error leaves the submission as it
        // is, and the reload that tellSite() sets off then brings the team's newer version to the
        // screen.
        if (this.assign().teamsubmission && (await this.hasTeamChangedIt())) {
          throw translatedError('addon.mod_assign.teamchangedsubmission');
        }
        await AddonModAssign.instance.submitForGrading(this.assign().id, acceptStatement, this.siteId);
      } finally {
        await loading.dismiss();
      }
      // By now the work is handed in, so a failure here is swallowed: shown as an error, it would
      // look as if submitting had failed.
      await ignoreErrors(CoreCourse.instance.moduleMayBeDone(this.courseId(), this.assign().cmid, this.siteId));
    });
  }

  /** The user has seen what is on the site, and wants the own version there. */
  protected sendAnyway(): Promise<void> {
    return this.tellSite(async () => {
      // The version on the screen, which the user has seen, and not the one that the waiting
      // record was begun on. It tells the sync which state of the site the user agrees to replace.
      const basedOn = versionOfAttempt(this.view().lastAttempt);
      await AddonModAssignSync.instance.sendAnyway(this.assign().id, this.view().pending!, basedOn);
    });
  }

  /**
   * Needs a waiting version in the view, as sendAnyway() does; hasOffline tells whether there is
   * one.
   */
  protected discard(): Promise<void> {
    return this.tellSite(async () => {
      await CoreDomUtils.instance.showConfirm(Translate.instance.instant('addon.mod_assign.confirmdiscard'));
      await AddonModAssignOffline.instance.discard(this.view().pending!);
    });
  }

  /** Nobody hands in what they haven't seen. */
  private async hasTeamChangedIt(): Promise<boolean> {
    const { id, cmid } = this.assign();
    // A cached answer could be the very one on the screen and hide what a team member has just
    // changed. Without a network the request fails, and nothing is submitted.
    const options = { cmId: cmid, readingStrategy: ReadingStrategy.OnlyNetwork };
    const { lastattempt } = await AddonModAssign.instance.getSubmissionStatus(id, options);
    // Any difference counts, not just a higher version.
    return versionOfAttempt(lastattempt) !== versionOfAttempt(this.view().lastAttempt);
  }

  /** Whatever comes out of it: all screens show what the site says afterwards. */
  private async tellSite(work: () => Promise<unknown>): Promise<void> {
    // A second call ends silently, without an error or an event; the first one will fire its own.
    if (this.isBusy) {
      return;
    }
    // Set before the first await, so that two taps in quick succession can't both get past the
    // check.
    this.isBusy = true;
    try {
      await work();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.error', true);
    } finally {
      // Released before the event, so listeners that react at once don't find the tab still busy.
      this.isBusy = false;
    }
    // Reached after success, failure and a declined confirmation alike. A failed request may still
    // have changed something on the site, and the parent's reload settles what is shown.
    CoreEvents.trigger(AddonModAssignProvider.SUBMISSION_SAVED_EVENT, { assignmentId: this.assign().id }, this.siteId);
  }
}
