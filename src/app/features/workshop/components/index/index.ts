/*
 * Runs the main screen of a workshop: it reads the view, works out the current phase and sends the
 * user on from tasks and from the phase overview. What read returns is the content that the phase,
 * the overview and the submit action draw on. Submitting from a task or from the overview ends in
 * gotoSubmit, which checks for itself whether that is allowed. Changes to this workshop's
 * submissions or assessments, announced as events, start a reload.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreCourseModuleIntroComponent } from '@/core/courses/frame/module-intro';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreNavigator, CoreUtils } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModWorkshopProvider } from '../../services/workshop';
import type { AddonModWorkshopTask } from '../../services/workshop-records';
import { AddonModWorkshopSync } from '../../services/workshop-sync';
import {
  AddonModWorkshopIndexView,
  AddonModWorkshopReportPlace,
  prepareToWrite,
  readIndexView,
} from '../../services/workshop-views';
import { AddonModWorkshopSubmissionComponent } from '../submission/submission';
import { AddonModWorkshopTaskComponent } from '../task/task';

/** The screen of a workshop: whose turn it is, and for what. */
@Component({
  selector: 'addon-mod-workshop-index',
  imports: [
    AddonModWorkshopSubmissionComponent,
    AddonModWorkshopTaskComponent,
    CoreCourseModuleFrameComponent,
    CoreCourseModuleIntroComponent,
    CoreFormatTextDirective,
    CoreGroupSelectorComponent,
    CoreLoadingComponent,
    CoreRefusedWorkComponent,
    IonButton,
    IonCard,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonSpinner,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrls: ['../workshop.css', './index.css'],
})
export class AddonModWorkshopIndexComponent extends CoreCourseActivityFrameComponent<
  AddonModWorkshopIndexView,
  AddonModWorkshopReportPlace
> {
  /** Whose submissions the report shows first. */
  readonly group = input(undefined, { transform: numberParam });

  override readonly component = AddonModWorkshopProvider.COMPONENT;
  protected override readonly viewed = ['mod_workshop_view_workshop', 'workshopid'] as const;
  protected override readonly sync = AddonModWorkshopSync.instance;

  /**
   * The class itself, so that the template can reach its static constants.
   */
  protected readonly phases = AddonModWorkshopProvider;
  /**
   * Gives 0 until the activity is there. Number matters for the strict comparison in currentPhase:
   * a phase that arrives as "20" becomes 20 and can match a code of 20.
   */
  protected readonly phase = computed(() => Number(this.activity()?.phase ?? 0));
  /**
   * Undefined while the content is missing or when no phase in it has this code.
   */
  protected readonly currentPhase = computed(() => this.content()?.phases.find(({ code }) => code === this.phase()));

  constructor() {
    super();
    // Events about other workshops are passed over. So are those that come before the activity is
    // read, since its id is still undefined then.
    listenToSite<{ workshopId: number }>(
      [AddonModWorkshopProvider.SUBMISSION_CHANGED, AddonModWorkshopProvider.ASSESSMENT_SAVED],
      ({ workshopId }) => workshopId === this.activity()?.id && void this.reload(),
    );
  }

  protected async viewPhaseInfo(): Promise<void> {
    // Loaded on demand, so the overview's code is fetched only when somebody opens it.
    const { AddonModWorkshopPhaseInfoPage } = await import('../../pages/phase-info/phase-info');
    // The assertion makes loaded content a precondition: called earlier, the destructuring would
    // throw.
    const { phases, showSubmit } = this.content()!;
    const wantsToSubmit = await openModal<boolean>(
      AddonModWorkshopPhaseInfoPage,
      { phases, showSubmit, workshopPhase: this.phase() },
      Translate.instance.instant('addon.mod_workshop.userplan'),
    );
    // Runs after the modal has closed. Closing it without a truthy result leaves the user on this
    // screen.
    if (wantsToSubmit) {
      this.gotoSubmit();
    }
  }

  protected runTask({ code, link }: AddonModWorkshopTask): void {
    // Tested before the link, so a submit task opens the app's own page even if it carries a link.
    // A task with neither does nothing.
    if (code === 'submit') {
      this.gotoSubmit();
    } else if (link) {
      CoreUtils.instance.openInBrowser(link);
    }
  }

  /** Nothing happens while nothing can be submitted. */
  protected gotoSubmit(): void {
    // The empty object stands in while there is no content; showSubmit is then undefined and
    // nothing opens.
    const { showSubmit, submission } = this.content() ?? {};
    if (showSubmit) {
      // A submission with id 12 opens for editing with submissionId 12; a missing submission or an
      // id of 0 gives undefined instead.
      void CoreNavigator.instance.push('AddonModWorkshopEditSubmissionPage', {
        cmId: this.module().id,
        courseId: this.courseId(),
        submissionId: submission?.id || undefined,
      });
    }
  }

  /** The part of the report to begin with. */
  protected override firstChoice(): AddonModWorkshopReportPlace {
    // Without a group in the input the report begins with group 0, and in either case at its first
    // page, 0.
    return { group: this.group() ?? 0, page: 0 };
  }

  protected override async read(
    options: CoreReadOptions,
    place: AddonModWorkshopReportPlace,
  ): Promise<AddonModWorkshopIndexView> {
    const view = await readIndexView(this.module(), this.courseId(), place, options);
    // Only a read without an explicit strategy prepares for writing. It is not awaited, so the
    // view is returned without waiting for it.
    if (options.readingStrategy === undefined) {
      void prepareToWrite(view);
    }
    return view;
  }
}
