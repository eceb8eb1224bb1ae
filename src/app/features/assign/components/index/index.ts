import { Component, OnInit, computed, signal, viewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFileComponent } from '@/components/file/file';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityGroupsInfo } from '@/services/groups';
import { CoreGroups } from '@/services/groups';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils, CoreTimeUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { AddonModAssign, AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignOffline } from '../../services/assign-offline';
import type {
  AddonModAssignAssign,
  AddonModAssignGradingSummary,
  AddonModAssignSubmissionStatus,
} from '../../services/assign-records';
import { AddonModAssignSync, AddonModAssignSyncProvider } from '../../services/assign-sync';
import { AddonModAssignSubmissionComponent } from '../submission/submission';

/** A line of the summary, with the way to those whom it counts. */
interface SummaryRow {
  heading: string;
  count: number;
  status?: string;
  hasDetail: boolean;
}

const CONTEXT = 'index';
const { SUBMISSION_STATUS_DRAFT, SUBMISSION_STATUS_SUBMITTED, NEED_GRADING } = AddonModAssignProvider;

/** The screen of an assignment: the own submission, or for those who grade how many there are. */
@Component({
  selector: 'addon-mod-assign-index',
  imports: [
    AddonModAssignSubmissionComponent,
    CoreCourseModuleFrameComponent,
    CoreFileComponent,
    FormsModule,
    IonBadge,
    IonCard,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSelect,
    IonSelectOption,
    TranslatePipe,
  ],
  templateUrl: './index.html',
})
export class AddonModAssignIndexComponent
  extends CoreCourseActivityFrameComponent<AddonModAssignAssign>
  implements OnInit
{
  override readonly component = AddonModAssignProvider.COMPONENT;
  protected override readonly viewed = ['mod_assign_view_assign', 'assignid'] as const;
  protected override readonly sync = AddonModAssignSync.instance;

  protected readonly assign = signal<AddonModAssignAssign | undefined>(undefined);
  protected readonly canViewOwnSubmission = signal(false);
  protected readonly groupInfo = signal<CoreActivityGroupsInfo | undefined>(undefined);
  protected readonly group = signal(0);
  protected readonly summary = signal<AddonModAssignGradingSummary | undefined>(undefined);
  protected readonly canViewAllSubmissions = computed(() => !!this.summary());
  /** Without a network the counts of a group may be missing: those of all people would be wrong there. */
  protected readonly showNumbers = signal(true);

  override readonly canExpandDescription = computed(
    () => !!this.description() || !!this.assign()?.introattachments?.length,
  );
  protected readonly timeRemaining = computed(() => {
    const due = this.assign()?.duedate;
    const left = due ? due - CoreTimeUtils.instance.timestamp() : 0;
    if (!due) {
      return '';
    }
    return left > 0 ? CoreTimeUtils.instance.formatTime(left) : translate('addon.mod_assign.assignmentisdue');
  });
  protected readonly lateSubmissions = computed(() => {
    const { duedate = 0, cutoffdate = 0 } = this.assign() ?? {};
    const now = CoreTimeUtils.instance.timestamp();
    if (!duedate || duedate > now || !cutoffdate) {
      return '';
    }
    return cutoffdate > now
      ? translate('addon.mod_assign.latesubmissionsaccepted', CoreTimeUtils.instance.userDate(cutoffdate * 1000))
      : translate('addon.mod_assign.nomoresubmissionsaccepted');
  });
  protected readonly rows = computed(() => {
    const [assign, summary] = [this.assign(), this.summary()];
    return assign && summary ? summaryRows(assign, summary, this.showNumbers()) : [];
  });
  /** The key of what is wrong with the teams. */
  protected readonly teamWarning = computed(() => {
    const warning = this.assign()?.teamsubmission && this.summary()?.warnofungroupedusers;
    return warning
      ? `addon.mod_assign.${warning === 'warnoptional' ? 'ungroupedusersoptional' : 'ungroupedusers'}`
      : '';
  });

  private readonly submission = viewChild(AddonModAssignSubmissionComponent);

  override ngOnInit(): void {
    super.ngOnInit();
    listenToSite<{ assignId?: number; assignmentId?: number; context?: string }>(
      [
        AddonModAssignProvider.SUBMISSION_SAVED_EVENT,
        AddonModAssignProvider.GRADED_EVENT,
        AddonModAssignSyncProvider.MANUAL_SYNCED,
      ],
      ({ assignId, assignmentId = assignId, context }) => {
        if (this.loaded() && assignmentId === this.assign()?.id && context !== CONTEXT) {
          void this.showContent();
        }
      },
      this.destroyRef,
    );
  }

  /** Counts only the submissions of a group. */
  async setGroup(groupId: number): Promise<void> {
    const assign = this.assign();
    if (!assign) {
      return;
    }
    this.group.set(groupId);
    try {
      const status = await this.readStatus(assign, groupId);
      this.showStatus(status, true);
    } catch (error) {
      if (!groupId) {
        throw error;
      }
      this.showStatus(await this.readStatus(assign, 0), false);
    }
  }

  override expandDescription(): void {
    void CoreTextUtils.instance.viewText(translate('core.description'), this.description(), {
      component: this.component,
      componentId: this.componentId(),
      files: this.assign()?.introattachments,
      filter: true,
      contextLevel: 'module',
      instanceId: this.module().id,
      courseId: this.courseId(),
    });
  }

  protected chooseGroup(groupId: number): void {
    this.setGroup(groupId).catch((error) => CoreDomUtils.instance.showErrorModalDefault(error, 'core.error', true));
  }

  /** Nothing happens where nobody is counted. */
  protected goToSubmissionList(status?: string, hasSubmissions: number | boolean = true): void {
    if (hasSubmissions || !this.showNumbers()) {
      void CoreNavigator.instance.push('AddonModAssignSubmissionListPage', {
        moduleId: this.module().id,
        courseId: this.courseId(),
        groupId: this.group(),
        status,
      });
    }
  }

  /** What students have handed in. Counts of submissions are of no use when they are old. */
  protected override async showKnown(): Promise<AddonModAssignAssign | undefined> {
    const options = { cmId: this.module().id, readingStrategy: ReadingStrategy.OnlyCache };
    const assign = await AddonModAssign.instance.getAssignment(this.courseId(), options.cmId, options);
    const { gradingsummary, lastattempt } = await AddonModAssign.instance.getSubmissionStatus(assign.id, options);
    if (gradingsummary || !lastattempt) {
      return undefined;
    }
    this.hasOffline.set(await AddonModAssignOffline.instance.hasOfflineData(assign.id));
    this.assign.set(assign);
    this.canViewOwnSubmission.set(true);
    return assign;
  }

  protected override async fetchContent(): Promise<AddonModAssignAssign> {
    const moduleId = this.module().id;
    const [assign, groupInfo] = await Promise.all([
      AddonModAssign.instance.getAssignment(this.courseId(), moduleId),
      CoreGroups.instance.getActivityGroupInfo(moduleId),
    ]);
    this.hasOffline.set(await AddonModAssignOffline.instance.hasOfflineData(assign.id));
    this.assign.set(assign);
    this.groupInfo.set(groupInfo);
    try {
      await this.setGroup(CoreGroups.instance.validateGroupId(this.group(), groupInfo));
    } catch (error) {
      if (errorCodeOf(error) !== 'nopermission') {
        throw error;
      }
      this.canViewOwnSubmission.set(false);
    }
    return assign;
  }

  protected override async invalidateContent(): Promise<void> {
    const assign = this.assign();
    await Promise.all([
      AddonModAssign.instance.invalidateAssignmentData(this.courseId()),
      CoreGroups.instance.invalidateActivityGroupInfo(this.module().id),
      ...(assign ? [AddonModAssign.instance.invalidateAnswers(assign.id)] : []),
    ]);
  }

  protected override async refreshContent(showErrors: boolean): Promise<void> {
    await super.refreshContent(showErrors);
    await this.submission()?.load();
  }

  protected override synchronized(result: CoreSyncResult): void {
    CoreEvents.trigger(
      AddonModAssignSyncProvider.MANUAL_SYNCED,
      { ...result, assignId: this.assign()?.id, context: CONTEXT },
      CoreSites.instance.getCurrentSiteId(),
    );
  }

  private readStatus({ id, cmid }: AddonModAssignAssign, groupId: number): Promise<AddonModAssignSubmissionStatus> {
    const options = { cmId: cmid, groupId, readingStrategy: ReadingStrategy.PreferNetwork };
    return AddonModAssign.instance.getSubmissionStatus(id, options);
  }

  private showStatus({ gradingsummary }: AddonModAssignSubmissionStatus, hasNumbers: boolean): void {
    this.summary.set(gradingsummary);
    this.showNumbers.set(hasNumbers);
    this.canViewOwnSubmission.set(true);
  }
}

function summaryRows(
  assign: AddonModAssignAssign,
  summary: AddonModAssignGradingSummary,
  showNumbers: boolean,
): SummaryRow[] {
  const { submissionsenabled, submissiondraftscount, submissionssubmittedcount, submissionsneedgradingcount } = summary;
  const row = (heading: string, count: number, status?: string): SummaryRow => ({
    heading: `addon.mod_assign.${heading}`,
    count,
    status,
    hasDetail: !status || !showNumbers || count > 0,
  });
  return [
    ...(summary.participantcount
      ? [row(assign.teamsubmission ? 'numberofteams' : 'numberofparticipants', summary.participantcount)]
      : []),
    ...(assign.submissiondrafts && submissionsenabled
      ? [row('numberofdraftsubmissions', submissiondraftscount, SUBMISSION_STATUS_DRAFT)]
      : []),
    ...(submissionsenabled
      ? [row('numberofsubmittedassignments', submissionssubmittedcount, SUBMISSION_STATUS_SUBMITTED)]
      : []),
    ...(submissionsenabled && !assign.teamsubmission && showNumbers
      ? [row('numberofsubmissionsneedgrading', submissionsneedgradingcount, NEED_GRADING)]
      : []),
  ];
}

function translate(key: string, $a?: unknown): string {
  return Translate.instance.instant(key, { $a });
}
