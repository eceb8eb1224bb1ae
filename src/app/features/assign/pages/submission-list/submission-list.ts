import { Component, DestroyRef, OnInit, computed, inject, input, signal, viewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreError } from '@/classes/errors';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMoreRowsComponent } from '@/components/more-rows/more-rows';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import type { CoreActivityGroupsInfo } from '@/services/groups';
import { CoreGroups } from '@/services/groups';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModAssign, AddonModAssignProvider, AddonModAssignSubmissions } from '../../services/assign';
import type { AddonModAssignAssign } from '../../services/assign-records';
import { AddonModAssignSync, AddonModAssignSyncProvider } from '../../services/assign-sync';
import { AddonModAssignSubmissionRow, readSubmissionRows } from '../../services/submission-rows';

const CONTEXT = 'submission-list';

/** The people whose work is graded. */
@Component({
  selector: 'page-addon-mod-assign-submission-list',
  imports: [
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CoreMoreRowsComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    CoreUserAvatarComponent,
    FormsModule,
    IonAvatar,
    IonBadge,
    IonCard,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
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
  protected readonly assign = signal<AddonModAssignAssign | undefined>(undefined);
  protected readonly groupInfo = signal<CoreActivityGroupsInfo | undefined>(undefined);
  protected readonly group = signal(0);
  protected readonly submissions = signal<readonly AddonModAssignSubmissionRow[]>([]);
  /** A long list is drawn bit by bit. */
  protected readonly drawn = signal(20);
  protected readonly haveAllParticipants = signal(true);
  protected readonly loaded = signal(false);
  protected readonly title = computed(() => this.assign()?.name || titleFor(this.status()));

  private readonly panes = viewChild.required(CoreSplitViewComponent);
  private readonly destroyRef = inject(DestroyRef);
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private submissionsData?: AddonModAssignSubmissions;
  private hasEntered = false;

  constructor() {
    listenToSite<{ assignmentId: number; userId: number }>(
      AddonModAssignProvider.GRADED_EVENT,
      ({ assignmentId, userId }) => {
        if (assignmentId === this.assign()?.id && userId === CoreSites.instance.getCurrentSiteUserId()) {
          void this.reload(true);
        }
      },
    );
    listenToSite<{ context?: string }>(
      [AddonModAssignSyncProvider.AUTO_SYNCED, AddonModAssignSyncProvider.MANUAL_SYNCED],
      ({ context }) => {
        if (context !== CONTEXT) {
          void this.reload(false);
        }
      },
    );
  }

  async ngOnInit(): Promise<void> {
    this.group.set(this.groupId() ?? 0);
    await this.fetchAssignment(true);
    this.loaded.set(true);
    this.openFirst();
  }

  ionViewDidEnter(): void {
    this.hasEntered = true;
    this.openFirst();
  }

  /** Shows the people of a group. */
  async setGroup(groupId: number): Promise<void> {
    this.group.set(groupId);
    const [assign, data] = [this.assign(), this.submissionsData];
    if (assign && data) {
      const { rows, haveAllParticipants } = await readSubmissionRows(assign, data.submissions, groupId, this.status());
      if (groupId === this.group()) {
        this.submissions.set(rows);
        this.haveAllParticipants.set(haveAllParticipants);
      }
    }
  }

  protected chooseGroup(groupId: number): void {
    this.setGroup(groupId).catch((error) => CoreDomUtils.instance.showErrorModalDefault(error, 'core.error', true));
  }

  protected loadSubmission({ submitid: submitId, blindid: blindId }: AddonModAssignSubmissionRow): void {
    if (!this.panes().isOn() || !this.panes().isOpen(this.reviewPage, { submitId })) {
      void this.panes().push(this.reviewPage, {
        courseId: this.courseId(),
        moduleId: this.moduleId(),
        submitId,
        blindId,
      });
    }
  }

  protected async refreshList(event: Event): Promise<void> {
    await this.refreshAllData(true);
    void (event.target as HTMLIonRefresherElement).complete();
  }

  private async fetchAssignment(sync: boolean): Promise<void> {
    try {
      const assign = await AddonModAssign.instance.getAssignment(this.courseId(), this.moduleId());
      this.assign.set(assign);
      if (sync) {
        await this.synchronize(assign);
      }
      this.submissionsData = await AddonModAssign.instance.getSubmissions(assign.id, { cmId: assign.cmid });
      if (!this.submissionsData.canviewsubmissions) {
        throw new CoreError('Cannot view submissions.');
      }
      const groupInfo = await CoreGroups.instance.getActivityGroupInfo(assign.cmid);
      this.groupInfo.set(groupInfo);
      await this.setGroup(CoreGroups.instance.validateGroupId(this.group(), groupInfo));
    } catch (error) {
      if (!this.destroyRef.destroyed) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'Error getting assigment data.');
      }
    }
  }

  private async synchronize({ id: assignId }: AddonModAssignAssign): Promise<void> {
    const result = await ignoreErrors(AddonModAssignSync.instance.syncAssign(assignId, this.siteId));
    if (result?.updated) {
      const { warnings, gradesBlocked } = result;
      const payload = { assignId, warnings, gradesBlocked, context: CONTEXT };
      CoreEvents.trigger(AddonModAssignSyncProvider.MANUAL_SYNCED, payload, this.siteId);
    }
  }

  private async refreshAllData(sync: boolean): Promise<void> {
    const assign = this.assign();
    await Promise.allSettled([
      AddonModAssign.instance.invalidateAssignmentData(this.courseId()),
      ...(assign
        ? [
            AddonModAssign.instance.invalidateAllSubmissionData(assign.id),
            AddonModAssign.instance.invalidateAssignmentUserMappingsData(assign.id),
            AddonModAssign.instance.invalidateAssignmentGradesData(assign.id),
            AddonModAssign.instance.invalidateListParticipantsData(assign.id),
          ]
        : []),
    ]);
    await this.fetchAssignment(sync);
  }

  /** Something has changed elsewhere. What comes while it loads is in the answer already. */
  private async reload(sync: boolean): Promise<void> {
    if (this.loaded()) {
      this.loaded.set(false);
      await this.refreshAllData(sync);
      this.loaded.set(true);
    }
  }

  /** On wide screens there is always something beside the list. */
  private openFirst(): void {
    const [first] = this.submissions();
    if (first && this.loaded() && this.hasEntered && this.panes().isOn() && !this.panes().openPage()) {
      this.loadSubmission(first);
    }
  }
}

function titleFor(status: string | undefined): string {
  const { NEED_GRADING } = AddonModAssignProvider;
  const key = status
    ? status === NEED_GRADING
      ? 'numberofsubmissionsneedgrading'
      : `submissionstatus_${status}`
    : 'numberofparticipants';
  return Translate.instance.instant(`addon.mod_assign.${key}`);
}
