/*
 * Shows a submission with the assessments around it, and the forms for the user's own assessment
 * or for feedback. The screen data of the base class calls read(), which gets the view, waits in
 * block() where something can be written, and loads the feedback form. Headings, title and the
 * permission to write are computed from that view, so a reload brings them up to date. Deleting
 * and undoing run through work() of the base class, which allows one action at a time and shows
 * its errors.
 */
import { Component, computed, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { idParam, numberParam } from '@/singletons/params';
import { AddonModWorkshopAssessmentComponent } from '../../components/assessment/assessment';
import { AddonModWorkshopAssessmentStrategyComponent } from '../../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from '../../components/evaluation/evaluation';
import { AddonModWorkshopFeedbackComponent } from '../../components/feedback/feedback';
import { AddonModWorkshopSubmissionComponent } from '../../components/submission/submission';
import { AddonModWorkshopEvaluationForm, whileWritten } from '../../services/evaluation';
import { AddonModWorkshop } from '../../services/workshop';
import { AddonModWorkshopSubmissionView, readSubmissionView } from '../../services/workshop-views';
import { AddonModWorkshopFormPage } from '../form-page';

/** A submission with all that people think of it, or with the user's own assessment of it. */
@Component({
  selector: 'page-addon-mod-workshop-submission-page',
  imports: [
    AddonModWorkshopAssessmentComponent,
    AddonModWorkshopAssessmentStrategyComponent,
    AddonModWorkshopEvaluationComponent,
    AddonModWorkshopFeedbackComponent,
    AddonModWorkshopSubmissionComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    IonItemDivider,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './submission.html',
})
export class AddonModWorkshopSubmissionPage extends AddonModWorkshopFormPage<AddonModWorkshopSubmissionView> {
  /** 0 for the user's own, as long as the site doesn't have it. */
  readonly submissionId = input.required({ transform: idParam });
  /** To write or read this assessment. */
  readonly assessmentId = input(undefined, { transform: numberParam });
  // Where its row stands in the report.
  readonly group = input(undefined, { transform: numberParam });
  readonly page = input(undefined, { transform: numberParam });

  /**
   * As a computed it hands out the same object until cmId changes, instead of a new one at each
   * reading.
   */
  protected readonly module = computed(() => ({ id: this.cmId() }));
  protected readonly evaluation = new AddonModWorkshopEvaluationForm('submission');
  protected readonly assessmentUserId = CoreSites.instance.getCurrentSiteUserId();

  /** What people think of the submission, and its author of theirs; not on a page that is about one assessment. */
  protected readonly assessments = computed(() => {
    // Before the first view all of these are empty, and so is the result.
    const { assessment, ownAssessment, reviewedby = [], reviewerof = [] } = this.view() ?? {};
    // The length of "all" decides whether a heading appears, while "shown" is what stands below
    // it. If the user's own assessment is the only one received, "all" has one entry and "shown"
    // none: the heading stays over an empty list, since the assessment already stands under the
    // first heading.
    const lists = [
      {
        heading: 'yourassessment',
        all: ownAssessment ? [ownAssessment] : [],
        shown: ownAssessment ? [ownAssessment] : [],
      },
      { heading: 'receivedgrades', all: reviewedby, shown: reviewedby.filter((one) => !one.ownAssessment) },
      { heading: 'givengrades', all: reviewerof, shown: reviewerof },
    ];
    return lists
      .filter(({ all }) => all.length && !assessment)
      .map(({ heading, shown }) => ({ heading: `addon.mod_workshop.${heading}`, shown }));
  });

  /** The user can write the assessment that the page is about. */
  protected readonly canAssess = whileWritten(
    () => {
      // The first function says what the view permits, the second whether something is written in
      // the form.
      const { assessment, access } = this.view() ?? {};
      return !!assessment?.ownAssessment && !!access?.assessingallowed && !!access.examplesassessedbeforeassessment;
    },
    () => !!this.assessmentForm()?.hasChanges(),
  );
  /**
   * The permission alone isn't enough, because read() ignores a failed load of the feedback form.
   * That is why loaded() has to agree.
   */
  protected readonly canAddFeedback = whileWritten(
    () => !!this.view()?.canAddFeedback && this.evaluation.loaded(),
    () => this.evaluation.hasChanges(),
  );
  /**
   * Names the author while feedback can be given, and otherwise the workshop.
   */
  protected readonly title = computed(() => this.titleFor(this.canAddFeedback(), this.view()?.submission.author));
  protected readonly hasForm = computed(() => this.canAssess() || this.canAddFeedback());

  protected editSubmission(): void {
    // As this page leaves the screen, ionViewWillLeave() of the base class releases its block on
    // syncing, and the editing page takes one of its own.
    void CoreNavigator.instance.push('AddonModWorkshopEditSubmissionPage', {
      cmId: this.cmId(),
      courseId: this.courseId(),
      submissionId: this.submissionId(),
    });
  }

  protected async deleteSubmission(): Promise<void> {
    const question = 'addon.mod_workshop.submissiondeleteconfirm';
    // Asked outside work(), so that no loading modal covers the question and a refusal isn't shown
    // as an error.
    if (!(await promiseWorks(CoreDomUtils.instance.showDeleteConfirm(question)))) {
      return;
    }
    // Read after the answer, since a quiet reload may have replaced the view while the question
    // was open.
    const { workshop, submission } = this.view()!;
    await this.work(async () => {
      const isGone = await AddonModWorkshop.instance.deleteSubmission(workshop, submission);
      // While work() runs, the base class ignores events about this workshop, so the page has to
      // reload by itself if it stays.
      await (isGone ? this.leave() : this.screen.reload());
    });
  }

  protected async undoDeleteSubmission(): Promise<void> {
    const { workshop, submission } = this.view()!;
    await this.work(async () => {
      await AddonModWorkshop.instance.undoDeleteSubmission(workshop, submission.id);
      await this.screen.reload();
    });
  }

  protected override async read(options: CoreReadOptions): Promise<AddonModWorkshopSubmissionView> {
    // The place in the report counts only when both are given. They are compared with undefined,
    // so group 0 with page 0 still gives { group: 0, page: 0 }.
    const [group, page] = [this.group(), this.page()];
    const ids = {
      courseId: this.courseId(),
      cmId: this.cmId(),
      submissionId: this.submissionId(),
      assessmentId: this.assessmentId(),
      report: group === undefined || page === undefined ? undefined : { group, page },
    };
    const view = await readSubmissionView(ids, options);
    // Pages that are only read don't wait. On later reads block() returns at once, until the base
    // class resets its flag.
    if (view.canAddFeedback || (view.assessment && view.access.assessingallowed)) {
      await this.block(view.workshop);
    }
    if (view.canAddFeedback) {
      // If this fails, the submission is still shown, where a rejection would make the whole page
      // fail.
      await ignoreErrors(this.evaluation.load(view.workshop, view.submission.id, options));
    }
    return view;
  }
}
