import { Component, ElementRef, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { askBeforeLeaving } from '@/services/leave-checks';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { idParam } from '@/singletons/params';
import { AddonModWorkshopAssessmentStrategyComponent } from '../../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from '../../components/evaluation/evaluation';
import { AddonModWorkshopFeedbackComponent } from '../../components/feedback/feedback';
import { AddonModWorkshopEvaluationForm, whileWritten } from '../../services/evaluation';
import { AddonModWorkshop, AddonModWorkshopProvider } from '../../services/workshop';
import { AddonModWorkshopHelper, WEIGHTS } from '../../services/workshop-helper';
import { AddonModWorkshopSyncProvider } from '../../services/workshop-sync';
import { AddonModWorkshopAssessmentView, readAssessmentView } from '../../services/workshop-views';

/** What a reviewer found, and for teachers what they say to that. */
@Component({
  selector: 'page-addon-mod-workshop-assessment-page',
  imports: [
    AddonModWorkshopAssessmentStrategyComponent,
    AddonModWorkshopEvaluationComponent,
    AddonModWorkshopFeedbackComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreMarkRequiredComponent,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonButton,
    IonCard,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './assessment.html',
  styleUrl: '../../components/workshop.css',
})
export class AddonModWorkshopAssessmentPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly assessmentId = input.required({ transform: idParam });

  protected readonly screen = new CoreScreenData((options) => this.read(options), 'core.error');
  protected readonly view = this.screen.data;
  protected readonly title = computed(() => this.view()?.workshop.name ?? '');
  protected readonly showGrade = AddonModWorkshopHelper.instance.showGrade;
  protected readonly weights = WEIGHTS;
  protected readonly hasText = (html?: string): boolean => AddonModWorkshopHelper.instance.hasText(html);
  protected readonly evaluation = new AddonModWorkshopEvaluationForm('assessment');
  protected readonly evaluateForm = this.evaluation.group;
  protected readonly evaluating = whileWritten(
    () => !!this.view()?.evaluating && this.evaluation.loaded(),
    () => this.evaluation.hasChanges(),
  );

  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('form');
  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly isSaving = signal(false);
  private isBlocked = false;
  private forceLeave = false;

  constructor() {
    askBeforeLeaving({
      hasChanges: () => !this.forceLeave && this.hasEvaluationChanged(),
      discard: () => CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId),
    });
    listenToSite<{ workshopId: number }>(AddonModWorkshopSyncProvider.AUTO_SYNCED, ({ workshopId }) => {
      if (workshopId === this.view()?.workshop.id && !this.isSaving()) {
        void this.refreshAllData();
      }
    });
  }

  ngOnInit(): void {
    void this.screen.open();
  }

  protected async refreshAssessment(event: Event): Promise<void> {
    await this.refreshAllData();
    void (event.target as HTMLIonRefresherElement).complete();
  }

  protected async saveEvaluation(): Promise<void> {
    if (this.isSaving()) {
      return;
    }
    if (!this.hasEvaluationChanged()) {
      await this.forceLeavePage();
      return;
    }
    this.isSaving.set(true);
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const saving = this.evaluation.save(this.view()!.workshop, this.assessmentId(), this.syncBlock);
      const isSent = await this.syncBlock.hold(saving);
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), isSent, this.siteId);
      await this.forceLeavePage();
    } catch (error) {
      // The page stays, with all that the teacher has entered.
      const message = 'addon.mod_workshop.errorsaveevaluation';
      void CoreDomUtils.instance.showErrorModalDefault(error, message, true);
    } finally {
      this.isSaving.set(false);
      await loading.dismiss();
    }
  }

  private async read(options: CoreReadOptions): Promise<AddonModWorkshopAssessmentView> {
    const view = await readAssessmentView(this.courseId(), this.cmId(), this.assessmentId(), options);
    if (view.evaluating) {
      if (!this.isBlocked) {
        this.isBlocked = true;
        await this.syncBlock.take(AddonModWorkshopProvider.COMPONENT, view.workshop.id);
      }
      await ignoreErrors(this.evaluation.load(view.workshop, this.assessmentId(), options));
    }
    return view;
  }

  private async refreshAllData(): Promise<void> {
    await AddonModWorkshop.instance.invalidateContent(this.courseId(), this.cmId());
    CoreEvents.trigger(AddonModWorkshopProvider.ASSESSMENT_INVALIDATED, undefined, this.siteId);
    await this.screen.reload();
  }

  private hasEvaluationChanged(): boolean {
    return this.evaluating() && this.evaluation.hasChanges(!!this.view()?.access.canoverridegrades);
  }

  private async forceLeavePage(): Promise<void> {
    this.forceLeave = true;
    await CoreNavigator.instance.back();
  }
}
