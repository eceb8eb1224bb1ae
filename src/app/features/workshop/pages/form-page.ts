import { Directive, OnInit, effect, input, signal, untracked, viewChild } from '@angular/core';
import type { CoreUserProfile } from '@/features/user';
import { askBeforeLeaving } from '@/services/leave-checks';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { isGone } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { escapeHTML } from '@/singletons/escape';
import { idParam } from '@/singletons/params';
import { AddonModWorkshopAssessmentStrategyComponent } from '../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from '../components/evaluation/evaluation';
import type { AddonModWorkshopOpenForm } from '../components/form';
import { AddonModWorkshopProvider } from '../services/workshop';
import type { AddonModWorkshopWorkshop } from '../services/workshop-records';
import { AddonModWorkshopSync, AddonModWorkshopSyncProvider } from '../services/workshop-sync';

/** The base of the pages that show what somebody has done, and where others write about it. */
@Directive()
export abstract class AddonModWorkshopFormPage<View extends { workshop: AddonModWorkshopWorkshop }> implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });

  protected readonly screen = new CoreScreenData((options) => this.read(options), 'core.error');
  protected readonly view = this.screen.data;
  protected readonly assessmentForm = viewChild(AddonModWorkshopAssessmentStrategyComponent);
  protected readonly evaluationForm = viewChild(AddonModWorkshopEvaluationComponent);

  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly isWorking = signal(false);
  private isBlocked = false;
  private forceLeave = false;

  constructor() {
    askBeforeLeaving({
      hasChanges: () => !this.forceLeave && !this.syncBlock.isKept && this.hasChanges(),
      discard: () => this.forms().forEach((form) => form.discard()),
    });
    const { SUBMISSION_CHANGED, ASSESSMENT_SAVED } = AddonModWorkshopProvider;
    listenToSite<{ workshopId: number }>(
      [SUBMISSION_CHANGED, ASSESSMENT_SAVED, AddonModWorkshopSyncProvider.AUTO_SYNCED],
      ({ workshopId }) => this.isAffected(workshopId) && void this.screen.reloadQuietly(),
    );
    effect(() => {
      if (isGone(this.screen.failure()) && !untracked(() => this.hasChanges())) {
        // What was deleted must not look as if it were still there. Only who is writing about it keeps their words.
        this.view.set(undefined);
      }
    });
  }

  ngOnInit(): void {
    void this.screen.open();
  }

  /** What is saved on a page over this one has to reach the site. Coming back reads again, and so blocks again. */
  ionViewWillLeave(): void {
    this.syncBlock.release();
    this.isBlocked = false;
  }

  /** Who grades should never wonder whose work this is. */
  protected titleFor(isGrading: boolean, person: CoreUserProfile | undefined): string {
    return (isGrading && person?.fullname && escapeHTML(person.fullname)) || (this.view()?.workshop.name ?? '');
  }

  protected abstract read(options: CoreReadOptions): Promise<View>;

  /** Something is about to be written here: what is being sent for it must have arrived. */
  protected async block({ id }: AddonModWorkshopWorkshop): Promise<void> {
    if (!this.isBlocked) {
      this.isBlocked = true;
      await this.syncBlock.takeSent(AddonModWorkshopSync.instance, id);
    }
  }

  /** Leaves when all is saved. Otherwise the page stays, with all that the user has entered. */
  protected async save(form: AddonModWorkshopOpenForm | undefined, defaultMessage?: string): Promise<void> {
    await this.work(async () => {
      if (!form || !(await this.syncBlock.hold(form.save(this.syncBlock)))) {
        return;
      }
      if (this.hasChanges()) {
        // Nobody loses what stands in the other form.
        this.isBlocked = false;
        await this.screen.reload();
      } else {
        await this.leave();
      }
    }, defaultMessage);
  }

  /** One thing at a time: a second tap would do it twice. */
  protected async work(work: () => Promise<void>, defaultMessage = 'core.error'): Promise<void> {
    if (this.isWorking()) {
      return;
    }
    this.isWorking.set(true);
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      await work();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, defaultMessage, true);
      // Perhaps since the site has gone on.
      this.isBlocked = false;
      void this.screen.reloadQuietly();
    } finally {
      this.isWorking.set(false);
      await loading.dismiss();
    }
  }

  protected async leave(): Promise<void> {
    this.forceLeave = true;
    await CoreNavigator.instance.back();
  }

  private forms(): AddonModWorkshopOpenForm[] {
    return [this.assessmentForm(), this.evaluationForm()].filter((form) => form !== undefined);
  }

  private hasChanges(): boolean {
    return this.forms().some((form) => form.hasChanges());
  }

  private isAffected(workshopId: number): boolean {
    return workshopId === this.view()?.workshop.id && !this.isWorking();
  }
}
