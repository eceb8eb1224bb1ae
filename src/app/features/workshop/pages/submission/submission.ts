import { Component, ElementRef, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { askBeforeLeaving } from '@/services/leave-checks';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { AddonModWorkshopAssessmentComponent } from '../../components/assessment/assessment';
import { AddonModWorkshopAssessmentStrategyComponent } from '../../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from '../../components/evaluation/evaluation';
import { AddonModWorkshopFeedbackComponent } from '../../components/feedback/feedback';
import { AddonModWorkshopSubmissionComponent } from '../../components/submission/submission';
import { AddonModWorkshopEvaluationForm, whileWritten } from '../../services/evaluation';
import { AddonModWorkshop, AddonModWorkshopProvider } from '../../services/workshop';
import { AddonModWorkshopHelper } from '../../services/workshop-helper';
import { AddonModWorkshopSyncProvider } from '../../services/workshop-sync';
import { AddonModWorkshopSubmissionView, readSubmissionView } from '../../services/workshop-views';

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
    IonItem,
    IonItemDivider,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    IonToggle,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './submission.html',
  styleUrl: '../../components/workshop.css',
})
export class AddonModWorkshopSubmissionPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /** 0 for the user's own, as long as the site doesn't have it. */
  readonly submissionId = input.required({ transform: idParam });
  /** To write or read this assessment. */
  readonly assessmentId = input(undefined, { transform: numberParam });
  // Where its row stands in the report.
  readonly group = input(undefined, { transform: numberParam });
  readonly page = input(undefined, { transform: numberParam });

  protected readonly screen = new CoreScreenData((options) => this.read(options), 'core.error');
  protected readonly view = this.screen.data;
  protected readonly module = computed(() => ({ id: this.cmId() }));
  protected readonly title = computed(() => this.view()?.workshop.name ?? '');
  protected readonly hasText = (html?: string): boolean => AddonModWorkshopHelper.instance.hasText(html);
  protected readonly evaluation = new AddonModWorkshopEvaluationForm('submission');
  protected readonly feedbackForm = this.evaluation.group;
  protected readonly assessmentUserId = CoreSites.instance.getCurrentSiteUserId();

  /** What people think of the submission, and its author of theirs; not on a page that is about one assessment. */
  protected readonly assessments = computed(() => {
    const { assessment, ownAssessment, reviewedby = [], reviewerof = [] } = this.view() ?? {};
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
      const { assessment, access } = this.view() ?? {};
      return !!assessment?.ownAssessment && !!access?.assessingallowed && !!access.examplesassessedbeforeassessment;
    },
    () => this.hasAssessmentChanged(),
  );
  protected readonly canAddFeedback = whileWritten(
    () => !!this.view()?.canAddFeedback && this.evaluation.loaded(),
    () => this.evaluation.hasChanges(),
  );
  protected readonly hasForm = computed(() => this.canAssess() || this.canAddFeedback());

  private readonly assessmentStrategy = viewChild(AddonModWorkshopAssessmentStrategyComponent);
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('form');
  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly isSaving = signal(false);
  private isBlocked = false;
  private forceLeave = false;

  constructor() {
    askBeforeLeaving({
      hasChanges: () => !this.forceLeave && (this.hasAssessmentChanged() || this.hasEvaluationChanged()),
      discard: () => {
        this.assessmentStrategy()?.discard();
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
      },
    });
    listenToSite<{ workshopId: number }>(
      [
        AddonModWorkshopProvider.SUBMISSION_CHANGED,
        AddonModWorkshopProvider.ASSESSMENT_SAVED,
        AddonModWorkshopSyncProvider.AUTO_SYNCED,
      ],
      ({ workshopId }) => {
        if (workshopId === this.view()?.workshop.id && !this.isSaving()) {
          void this.screen.reload();
        }
      },
    );
  }

  ngOnInit(): void {
    void this.screen.open();
  }

  /** What is saved on a page over this one has to reach the site. Coming back reads again, and so blocks again. */
  ionViewWillLeave(): void {
    this.syncBlock.release();
    this.isBlocked = false;
  }

  protected async saveAssessment(): Promise<void> {
    await this.save(async () => (await this.assessmentStrategy()?.saveAssessment(this.syncBlock)) ?? false);
  }

  protected async saveEvaluation(): Promise<void> {
    const { workshop, submission } = this.view()!;
    await this.save(async () => {
      if (this.hasEvaluationChanged()) {
        const isSent = await this.evaluation.save(workshop, submission.id, this.syncBlock);
        CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), isSent, this.siteId);
      }
      return true;
    });
  }

  protected editSubmission(): void {
    void CoreNavigator.instance.push('AddonModWorkshopEditSubmissionPage', {
      cmId: this.cmId(),
      courseId: this.courseId(),
      submissionId: this.submissionId(),
    });
  }

  protected async deleteSubmission(): Promise<void> {
    const question = 'addon.mod_workshop.submissiondeleteconfirm';
    if (!(await promiseWorks(CoreDomUtils.instance.showDeleteConfirm(question)))) {
      return;
    }
    const { workshop, submission } = this.view()!;
    await this.work(async () => {
      const isGone = await AddonModWorkshop.instance.deleteSubmission(workshop, submission);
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

  protected async refreshSubmission(event: Event): Promise<void> {
    await AddonModWorkshop.instance.invalidateContent(this.courseId(), this.cmId());
    CoreEvents.trigger(AddonModWorkshopProvider.ASSESSMENT_INVALIDATED, undefined, this.siteId);
    await this.screen.reload();
    void (event.target as HTMLIonRefresherElement).complete();
  }

  private async read(options: CoreReadOptions): Promise<AddonModWorkshopSubmissionView> {
    const [group, page] = [this.group(), this.page()];
    const ids = {
      courseId: this.courseId(),
      cmId: this.cmId(),
      submissionId: this.submissionId(),
      assessmentId: this.assessmentId(),
      report: group === undefined || page === undefined ? undefined : { group, page },
    };
    const view = await readSubmissionView(ids, options);
    if (!this.isBlocked && (view.canAddFeedback || (view.assessment && view.access.assessingallowed))) {
      // Something is about to be written here: what is being sent for it must have arrived.
      this.isBlocked = true;
      await this.syncBlock.take(AddonModWorkshopProvider.COMPONENT, view.workshop.id);
    }
    if (view.canAddFeedback) {
      await ignoreErrors(this.evaluation.load(view.workshop, view.submission.id, options));
    }
    return view;
  }

  private hasAssessmentChanged(): boolean {
    return !!this.assessmentStrategy()?.hasDataChanged();
  }

  private hasEvaluationChanged(): boolean {
    return this.canAddFeedback() && this.evaluation.hasChanges();
  }

  /** @param save Gives whether it is saved. */
  private async save(save: () => Promise<boolean>): Promise<void> {
    await this.work(async () => {
      if (await this.syncBlock.hold(save())) {
        // Nobody loses what stands in the other form.
        await (this.hasAssessmentChanged() || this.hasEvaluationChanged() ? this.stay() : this.leave());
      }
    });
  }

  private async work(work: () => Promise<void>): Promise<void> {
    if (this.isSaving()) {
      return;
    }
    this.isSaving.set(true);
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      await work();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.error', true);
    } finally {
      this.isSaving.set(false);
      await loading.dismiss();
    }
  }

  private async stay(): Promise<void> {
    await this.syncBlock.take(AddonModWorkshopProvider.COMPONENT, this.view()!.workshop.id);
    await this.screen.reload();
  }

  private async leave(): Promise<void> {
    this.forceLeave = true;
    await CoreNavigator.instance.back();
  }
}
