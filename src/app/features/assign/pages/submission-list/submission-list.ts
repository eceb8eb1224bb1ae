/*
 * Lists the submissions of an assignment for one group and opens the chosen one in the review
 * page, beside the list where the split view is on. One CoreScreenData object holds what was read,
 * and the title, rows and flags are computed from it. Its read function fetches the assignment
 * first, as the other requests need its ids, and then builds the rows. Opening the page and
 * pulling to refresh both involve a synchronization, and events can reload the list quietly. An
 * effect opens the first row once the data, the page and the split view are ready.
 */
import { Component, OnInit, computed, input, signal, untracked, viewChild, effect } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreError } from '@/classes/errors';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMoreRowsComponent } from '@/components/more-rows/more-rows';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import type { CoreActivityGroupsInfo } from '@/services/groups';
import { CoreGroups } from '@/services/groups';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModAssign, AddonModAssignProvider } from '../../services/assign';
import type { AddonModAssignAssign } from '../../services/assign-records';
import { AddonModAssignSync, AddonModAssignSyncProvider } from '../../services/assign-sync';
import {
  AddonModAssignSubmissionRow,
  AddonModAssignSubmissionRows,
  readSubmissionRows,
} from '../../services/submission-rows';

/**
 * What one read gives: the rows together with the assignment and groups they were built from, so
 * that they change as one.
 */
interface SubmissionList extends AddonModAssignSubmissionRows {
  assign: AddonModAssignAssign;
  groupInfo: CoreActivityGroupsInfo;
  /** Whose work it lists. */
  group: number;
}

/** The people whose work is graded. */
@Component({
  selector: 'page-addon-mod-assign-submission-list',
  imports: [
    CoreEmptyBoxComponent,
    CoreGroupSelectorComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreMoreRowsComponent,
    CoreNoticeComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './submission-list.html',
  styleUrl: '../../components/submission/submission.css',
})
export class AddonModAssignSubmissionListPage implements OnInit {
  readonly moduleId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly groupId = input(undefined, { transform: numberParam });
  /** Only submissions in this state. */
  readonly status = input<string>();

  protected readonly reviewPage = 'AddonModAssignSubmissionReviewPage';
  /**
   * The last function supplies the group that read receives as chosen. Without a groupId that is
   * 0, which validateGroupId then checks against the groups of the activity.
   */
  protected readonly list = new CoreScreenData(
    (options, { group }) => this.read(options, group),
    'Error getting assigment data.',
    () => ({ group: this.groupId() ?? 0 }),
  );
  protected readonly assign = computed(() => this.list.data()?.assign);
  protected readonly groupInfo = computed(() => this.list.data()?.groupInfo);
  /** Nobody stands under the name of another group. */
  protected readonly submissions = computed(() => (this.list.isPending() ? [] : (this.list.data()?.rows ?? [])));
  /** A long list is drawn bit by bit. */
  protected readonly drawn = signal(20);
  /**
   * Counts as true until data is there, so that nothing is said to be missing while the list still
   * loads.
   */
  protected readonly haveAllParticipants = computed(() => this.list.data()?.haveAllParticipants ?? true);
  /**
   * A change of group makes this false again while the new rows are pending, which also holds back
   * the effect below.
   */
  protected readonly loaded = computed(() => this.list.isLoaded() && !this.list.isPending());
  /**
   * An empty name falls back too, hence || and not ??.
   */
  protected readonly title = computed(() => this.assign()?.name || titleFor(this.status()));

  private readonly panes = viewChild.required(CoreSplitViewComponent);
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly hasEntered = signal(false);

  constructor() {
    // Before the first read there is no assignment, so no id matches and the event is ignored.
    listenToSite<{ assignmentId: number; userId: number }>(
      AddonModAssignProvider.GRADED_EVENT,
      ({ assignmentId, userId }) => {
        if (assignmentId === this.assign()?.id && userId === CoreSites.instance.getCurrentSiteUserId()) {
          void this.list.reloadQuietly();
        }
      },
    );
    listenToSite(AddonModAssignSyncProvider.AUTO_SYNCED, () => void this.list.reloadQuietly());
    // On wide screens there is always something beside the list.
    effect(() => {
      const [first] = this.submissions();
      // The order matters: panes is a required view query and throws when read before the view
      // exists, so it comes after hasEntered. A signal that is false here runs the effect again
      // once it changes.
      if (first && this.loaded() && this.hasEntered() && this.panes().isOn()) {
        // Without untracked, signals read while opening, such as courseId in placeOf, would become
        // dependencies and run the effect again.
        untracked(() => void this.panes().openFirst(this.reviewPage, this.placeOf(first)));
      }
    });
  }

  ngOnInit(): void {
    void this.list.open(() => this.synchronize());
  }

  /**
   * Called by Ionic when the transition to this page has ended.
   */
  ionViewDidEnter(): void {
    this.hasEntered.set(true);
  }

  /**
   * With the split view on, a row that is already open is left alone, so that a second tap doesn't
   * build its page anew. Otherwise the page is pushed each time.
   */
  protected loadSubmission(submission: AddonModAssignSubmissionRow): void {
    if (!this.panes().isOn() || !this.panes().isOpen(this.reviewPage, { submitId: submission.submitid })) {
      void this.panes().push(this.reviewPage, this.placeOf(submission));
    }
  }

  /**
   * The names must match the inputs of the review page, which is why submitid and blindid are
   * renamed here.
   */
  private placeOf({ submitid: submitId, blindid: blindId }: AddonModAssignSubmissionRow) {
    return { courseId: this.courseId(), moduleId: this.moduleId(), submitId, blindId };
  }

  protected async refreshList({ target }: RefresherCustomEvent): Promise<void> {
    // Synchronizing comes first, so that the refresh can already show its outcome. Its failure is
    // ignored, as the list can be read all the same.
    await ignoreErrors(this.synchronize());
    await this.list.refresh(target);
  }

  private async read(options: CoreReadOptions, chosen: number): Promise<SubmissionList> {
    const assign = await AddonModAssign.instance.getAssignment(this.courseId(), this.moduleId(), options);
    // People hand in at any time: what the device knows of it is old.
    const fresh = { readingStrategy: ReadingStrategy.PreferNetwork, ...options };
    // Submissions and groups don't depend on each other and are fetched together. If either fails,
    // the whole read fails. The groups get the plain options, without the preference for the
    // network. In fresh that preference is only a default: a readingStrategy within options
    // replaces it.
    const [{ canviewsubmissions, submissions }, groupInfo] = await Promise.all([
      AddonModAssign.instance.getSubmissions(assign.id, { ...fresh, cmId: assign.cmid }),
      CoreGroups.instance.getActivityGroupInfo(assign.cmid, options),
    ]);
    // The refusal comes as a flag in a successful answer, so it has to be turned into an error for
    // the list to fail.
    if (!canviewsubmissions) {
      throw new CoreError('Cannot view submissions.');
    }
    // The group returned may differ from the chosen one. The rows are built for the validated
    // group, and it is also the one stored in the result.
    const group = CoreGroups.instance.validateGroupId(chosen, groupInfo);
    return {
      assign,
      groupInfo,
      group,
      ...(await readSubmissionRows(assign, submissions, group, this.status(), fresh)),
    };
  }

  private async synchronize(): Promise<void> {
    // The sync needs the id of the assignment, while the page knows only course and module.
    // Failing to get it rejects, but a failing sync doesn't.
    const { id: assignId } = await AddonModAssign.instance.getAssignment(this.courseId(), this.moduleId());
    await ignoreErrors(AddonModAssignSync.instance.syncAssign(assignId, this.siteId));
  }
}

/**
 * Without a status the title speaks of participants. The status for grading has a key of its own,
 * and any other is appended: 'draft' gives 'addon.mod_assign.submissionstatus_draft'.
 */
function titleFor(status: string | undefined): string {
  const { NEED_GRADING } = AddonModAssignProvider;
  const key = status
    ? status === NEED_GRADING
      ? 'numberofsubmissionsneedgrading'
      : `submissionstatus_${status}`
    : 'numberofparticipants';
  return Translate.instance.instant(`addon.mod_assign.${key}`);
}
