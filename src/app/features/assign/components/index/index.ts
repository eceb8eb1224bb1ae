/*
 * Loads an assignment with its groups and grading counts, and turns them into what the screen
 * shows. The base class works with read(), which returns one AssignContent for a chosen group; the
 * computed signals below derive from that content, so they change together. A grading summary in
 * the content is what marks the user as one who grades. Saved or graded submissions of this
 * assignment trigger a reload, and a refresh also loads the nested submission component again.
 */
import { Component, OnInit, computed, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFileComponent } from '@/components/file/file';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import type { CoreActivityGroupsInfo } from '@/services/groups';
import { CoreGroups } from '@/services/groups';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreNavigator, CoreTextUtils, CoreTimeUtils } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { AddonModAssign, AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignOffline } from '../../services/assign-offline';
import type { AddonModAssignAssign, AddonModAssignGradingSummary } from '../../services/assign-records';
import { AddonModAssignSync } from '../../services/assign-sync';
import { AddonModAssignSubmissionComponent } from '../submission/submission';

interface AssignContent extends CoreActivityContent<AddonModAssignAssign> {
  groupInfo: CoreActivityGroupsInfo;
  /** Whose submissions are counted. */
  group: number;
  /** Only for those who grade. */
  summary?: AddonModAssignGradingSummary;
  /** Without a network the counts of a group may be missing: those of all people would be wrong there. */
  hasNumbers: boolean;
  /**
   * False when the site answers "nopermission" to the status request, true in the other results of
   * readStatus.
   */
  canViewOwnSubmission: boolean;
}

/** A line of the summary, with the way to those whom it counts. */
interface SummaryRow {
  /**
   * The full translation key, with its "addon.mod_assign." prefix.
   */
  heading: string;
  count: number;
  /**
   * Missing for the row of participants or teams, which stands for no single status.
   */
  status?: string;
  /**
   * Whether the row leads on to the list. A hidden count says nothing about emptiness, so such a
   * row keeps its detail.
   */
  hasDetail: boolean;
}

const { SUBMISSION_STATUS_DRAFT, SUBMISSION_STATUS_SUBMITTED, NEED_GRADING } = AddonModAssignProvider;

/** The screen of an assignment: the own submission, or for those who grade how many there are. */
@Component({
  selector: 'addon-mod-assign-index',
  imports: [
    AddonModAssignSubmissionComponent,
    CoreCourseModuleFrameComponent,
    CoreFileComponent,
    CoreGroupSelectorComponent,
    CoreNoticeComponent,
    IonBadge,
    IonCard,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './index.html',
})
export class AddonModAssignIndexComponent
  extends CoreCourseActivityFrameComponent<AssignContent, { group: number }>
  implements OnInit
{
  override readonly component = AddonModAssignProvider.COMPONENT;
  protected override readonly viewed = ['mod_assign_view_assign', 'assignid'] as const;
  protected override readonly sync = AddonModAssignSync.instance;

  protected readonly canViewOwnSubmission = computed(() => !!this.content()?.canViewOwnSubmission);
  protected readonly groupInfo = computed(() => this.content()?.groupInfo);
  protected readonly summary = computed(() => this.content()?.summary);
  /**
   * Derived from the summary and not from a permission of its own: without a summary the user
   * counts as one who doesn't grade.
   */
  protected readonly canViewAllSubmissions = computed(() => !!this.summary());
  /** Those of one group never stand under the name of another. */
  protected readonly showNumbers = computed(() => !!this.content()?.hasNumbers && !this.isPending());

  override readonly canExpandDescription = computed(
    () => !!this.description() || !!this.activity()?.introattachments?.length,
  );
  /**
   * Empty without a due date. With due at 1000 and now at 400 it formats 600 seconds; from 1000
   * on, where left is 0 or less, it says that the assignment is due.
   */
  protected readonly timeRemaining = computed(() => {
    const due = this.activity()?.duedate;
    const left = due ? due - CoreTimeUtils.instance.timestamp() : 0;
    if (!due) {
      return '';
    }
    return left > 0 ? CoreTimeUtils.instance.formatTime(left) : translate('addon.mod_assign.assignmentisdue');
  });
  /**
   * Empty until the due date has come, and also where no cut-off date is set. With due at 100 and
   * cut-off at 200, a now of 150 gives "accepted" with the cut-off date, while 200 itself already
   * gives "no more". The dates are in seconds and userDate gets milliseconds, hence the factor of
   * 1000.
   */
  protected readonly lateSubmissions = computed(() => {
    const { duedate = 0, cutoffdate = 0 } = this.activity() ?? {};
    const now = CoreTimeUtils.instance.timestamp();
    if (!duedate || duedate > now || !cutoffdate) {
      return '';
    }
    return cutoffdate > now
      ? translate('addon.mod_assign.latesubmissionsaccepted', CoreTimeUtils.instance.userDate(cutoffdate * 1000))
      : translate('addon.mod_assign.nomoresubmissionsaccepted');
  });
  protected readonly rows = computed(() => {
    const [assign, summary] = [this.activity(), this.summary()];
    return assign && summary ? summaryRows(assign, summary, this.showNumbers()) : [];
  });
  /** The key of what is wrong with the teams. */
  protected readonly teamWarning = computed(() => {
    // Asked only for team submissions. Any non-empty value other than "warnoptional" gets the
    // stricter text, and an empty one gives no warning.
    const warning = this.activity()?.teamsubmission && this.summary()?.warnofungroupedusers;
    return warning
      ? `addon.mod_assign.${warning === 'warnoptional' ? 'ungroupedusersoptional' : 'ungroupedusers'}`
      : '';
  });

  /**
   * Undefined while the template doesn't render the submission, so callers need the optional
   * chaining.
   */
  private readonly submission = viewChild(AddonModAssignSubmissionComponent);

  override ngOnInit(): void {
    super.ngOnInit();
    // The events carry the id of any assignment, so others are filtered out. Before the first
    // content arrives activity() is undefined, its id matches no number, and nothing is reloaded.
    listenToSite<{ assignmentId: number }>(
      [AddonModAssignProvider.SUBMISSION_SAVED_EVENT, AddonModAssignProvider.GRADED_EVENT],
      ({ assignmentId }) => assignmentId === this.activity()?.id && void this.reload(),
      this.destroyRef,
    );
  }

  override expandDescription(): void {
    void CoreTextUtils.instance.viewText(translate('core.description'), this.description(), {
      component: this.component,
      componentId: this.componentId(),
      files: this.activity()?.introattachments,
      filter: true,
      contextLevel: 'module',
      instanceId: this.module().id,
      courseId: this.courseId(),
    });
  }

  /** Nothing happens where nobody is counted. */
  protected goToSubmissionList(status?: string, hasSubmissions: number | boolean = true): void {
    // A count of 0 stops the way only when the counts are shown. When they are hidden, the 0 may
    // belong to another group, so the list opens all the same. Without a second argument it opens
    // too.
    if (hasSubmissions || !this.showNumbers()) {
      void CoreNavigator.instance.push('AddonModAssignSubmissionListPage', {
        moduleId: this.module().id,
        courseId: this.courseId(),
        groupId: this.content()?.group,
        status,
      });
    }
  }

  /**
   * Group 0 is the same value with which readStatus asks for the counts of all people.
   */
  protected override firstChoice(): { group: number } {
    return { group: 0 };
  }

  /**
   * Reads in two steps, since the second needs the assignment id and the validated group from the
   * first. Within a step the requests run side by side, and a failure of one rejects the whole
   * read.
   */
  protected override async read(options: CoreReadOptions, choice: { group: number }): Promise<AssignContent> {
    const moduleId = this.module().id;
    const [activity, groupInfo] = await Promise.all([
      AddonModAssign.instance.getAssignment(this.courseId(), moduleId, options),
      CoreGroups.instance.getActivityGroupInfo(moduleId, options),
    ]);
    // The choice may not fit the groups just read, so the validated id is used from here on, both
    // for the request and in the content.
    const group = Number(CoreGroups.instance.validateGroupId(choice.group, groupInfo));
    const [hasOffline, status] = await Promise.all([
      AddonModAssignOffline.instance.hasOfflineData(activity.id),
      this.readStatus(activity, group, options),
    ]);
    return { activity, groupInfo, group, hasOffline, ...status };
  }

  /**
   * The inherited refresh comes first and is awaited, so the nested submission loads after it and
   * not alongside it.
   */
  protected override async refreshContent(showErrors: boolean): Promise<void> {
    await super.refreshContent(showErrors);
    await this.submission()?.load();
  }

  /**
   * Tries the chosen group first, then decides by the error what can still be shown. For group 7
   * without a network it falls back to the summary of group 0 and marks the numbers as not to be
   * shown; for group 0 the error goes on to the caller.
   */
  private async readStatus(
    { id, cmid }: AddonModAssignAssign,
    group: number,
    options: CoreReadOptions,
  ): Promise<Pick<AssignContent, 'summary' | 'hasNumbers' | 'canViewOwnSubmission'>> {
    const read = async (groupId: number): Promise<AddonModAssignGradingSummary | undefined> => {
      // Others hand in too, so what the device knows of it is old.
      const fresh = { readingStrategy: ReadingStrategy.PreferNetwork, ...options, cmId: cmid, groupId };
      return (await AddonModAssign.instance.getSubmissionStatus(id, fresh)).gradingsummary;
    };
    try {
      return { summary: await read(group), hasNumbers: true, canViewOwnSubmission: true };
    } catch (error) {
      // Checked before the fallback, because a refusal is an answer and not a failed read: the
      // screen still opens, without summary and without submission.
      if (errorCodeOf(error) === 'nopermission') {
        return { hasNumbers: false, canViewOwnSubmission: false };
      }
      // Group 0 has no wider set of counts to fall back on.
      if (!group) {
        throw error;
      }
      // The summary is kept for its settings and for the fact that there is one, which marks the
      // user as one who grades. If this read fails as well, its error reaches the caller.
      return { summary: await read(0), hasNumbers: false, canViewOwnSubmission: true };
    }
  }
}

function summaryRows(
  assign: AddonModAssignAssign,
  summary: AddonModAssignGradingSummary,
  showNumbers: boolean,
): SummaryRow[] {
  // With 12 participants, 0 drafts, 5 submitted and 2 to grade, and drafts enabled without teams,
  // this gives four rows, of which the drafts have no detail. With showNumbers false the row for
  // grading is left out and the other three have detail.
  const { submissionsenabled, submissiondraftscount, submissionssubmittedcount, submissionsneedgradingcount } = summary;
  const row = (heading: string, count: number, status?: string): SummaryRow => ({
    heading: `addon.mod_assign.${heading}`,
    count,
    status,
    hasDetail: !status || !showNumbers || count > 0,
  });
  // The order here is the order of the rows. A participant count of 0 leaves out its row, while
  // drafts and submitted stay at 0 as long as their settings are on.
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

/**
 * Wraps the value in an object, so that texts can refer to it under the name $a.
 */
function translate(key: string, $a?: unknown): string {
  return Translate.instance.instant(key, { $a });
}
