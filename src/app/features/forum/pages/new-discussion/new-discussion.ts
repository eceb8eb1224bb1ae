/*
 * Lets the user write a discussion and puts it into the outbox of the device before trying to send
 * it, so that a failed sending leaves it waiting there. On opening, load fills the form from a
 * stored discussion, if one was asked for, then from kept fields, and last asks the site about
 * groups and rights. The signal newDiscussion is what the form shows, and originalData is what it
 * is compared with to learn whether leaving would lose something. Sending and discarding both end
 * in returnToDiscussions, which tells the list and goes back.
 */
import { Component, DestroyRef, ElementRef, OnInit, computed, inject, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { translatedError } from '@/classes/translated-error';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFileUploader } from '@/services/file-uploader';
import type { CoreGroupRecord } from '@/services/groups';
import { CoreGroups } from '@/services/groups';
import { askBeforeLeaving } from '@/services/leave-checks';
import { readKnownFirst } from '@/services/sites/known-first';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { expireAnswers } from '@/services/sites/screen-data';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModForumPostFormComponent } from '../../components/post-form/post-form';
import { AddonModForum, AddonModForumProvider } from '../../services/forum';
import { AddonModForumHelper } from '../../services/forum-helper';
import { AddonModForumOffline, FORUM_OUTBOX, discussionChange, newDiscussionsOf } from '../../services/forum-offline';
import type {
  AddonModForumAccessInformation,
  AddonModForumNewDiscussionData,
  AddonModForumNewDiscussionEventData,
  AddonModForumRecord,
} from '../../services/forum-records';
import { AddonModForumSync } from '../../services/forum-sync';

/** Starts a discussion, or changes one that waits on the device. */
@Component({
  selector: 'page-addon-mod-forum-new-discussion',
  imports: [
    AddonModForumPostFormComponent,
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonButton,
    IonCard,
    IonContent,
    IonItem,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './new-discussion.html',
})
export class AddonModForumNewDiscussionPage implements OnInit {
  readonly forumId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly cmId = input.required({ transform: idParam });
  /** Of the stored discussion to open. */
  readonly timeCreated = input(undefined, { transform: numberParam });

  /**
   * A groupId of 0 means that no group was chosen. groupId() then falls back to the first group
   * offered, and stays 0 where there are no groups.
   */
  protected readonly newDiscussion = signal<AddonModForumNewDiscussionData>({
    subject: '',
    message: null,
    files: [],
    postToAllGroups: false,
    groupId: 0,
    subscribe: true,
    pin: false,
  });
  /** What the form showed first. */
  private originalData = this.newDiscussion();
  /** The time of the stored discussion that is open; 0 for a new one. */
  private readonly storedTime = signal(0);
  /** The groups that still lack the stored one, when it is for all groups: some may have it already. */
  private storedGroupIds?: number[];

  protected readonly forum = signal<AddonModForumRecord | undefined>(undefined);
  protected readonly accessInfo = signal<AddonModForumAccessInformation>({});
  protected readonly groups = signal<CoreGroupRecord[]>([]);
  /**
   * The entry for all participants is left out, as it is a choice in the list and not a group that
   * could receive its own copy.
   */
  protected readonly groupIds = computed(() =>
    this.groups()
      .map(({ id }) => id)
      .filter((id) => id !== AddonModForumProvider.ALL_PARTICIPANTS),
  );
  protected readonly showGroups = signal(false);
  /** What was written for one group never goes to another by itself: if its author has left it, the site says so. */
  protected readonly groupId = computed(() => this.newDiscussion().groupId || (this.groups()[0]?.id ?? 0));
  /**
   * Stays false until the site has answered, and add() stores no pin without it.
   */
  protected readonly canPin = signal(false);
  /**
   * Starts as true, so attachments are offered unless the site says otherwise.
   */
  protected readonly canCreateAttachments = signal(true);
  protected readonly hasOffline = computed(() => this.storedTime() > 0);
  /** The draft of a new discussion must not get into a stored one. */
  protected readonly draftParams = computed(() => (this.storedTime() ? { timecreated: this.storedTime() } : undefined));
  protected readonly groupsLoaded = signal(false);
  /** Why there is no form. */
  protected readonly failure = signal('');
  protected readonly showForm = computed(() => !!this.forum() && !this.failure());
  protected readonly canSend = computed(() => AddonModForumHelper.instance.canSend(this.newDiscussion()));

  /**
   * Not required, since the form may not be on the screen, for example after a failure.
   */
  private readonly formElement = viewChild<ElementRef<HTMLElement>>('formElement');
  private readonly destroyRef = inject(DestroyRef);
  private readonly block = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /** The editor keeps the text. What was meant for one group must not be for all when it comes back. */
  private readonly unsaved = new CoreUnsavedFields(
    () => `AddonModForumNewDiscussion:${this.forumId()}:${this.timeCreated() ?? ''}`,
    () => {
      // Files are not among the kept fields.
      const { subject, postToAllGroups, groupId, subscribe, pin } = this.newDiscussion();
      return this.hasChanged() ? { subject, postToAllGroups, groupId, subscribe, pin } : undefined;
    },
  );

  constructor() {
    askBeforeLeaving({
      hasChanges: () => this.hasChanged(),
      discard: () => {
        this.unsaved.end();
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
        void CoreFileUploader.instance.clearTmpFiles(this.newDiscussion().files);
      },
    });
  }

  ngOnInit(): void {
    // Nothing needs to wait for this: load catches its own errors and turns them into failure.
    void this.load();
  }

  protected async load(): Promise<void> {
    this.failure.set('');
    this.groupsLoaded.set(false);
    try {
      // The order matters. The stored discussion comes first, then the copy for comparing, and
      // only then the kept fields. If the stored pin is false and the kept one true, originalData
      // has false and the form true, so the difference still counts as a change.
      await this.readStored();
      this.originalData = copyOf(this.newDiscussion());
      this.change((await this.unsaved.restore()) ?? {});
      // A slow site keeps nobody from writing.
      await readKnownFirst(
        (options) => this.fetchDiscussionData(options),
        () => this.groupsLoaded.set(true),
      );
    } catch (error) {
      // This hides the form even when the forum itself was read, because showForm needs an empty
      // failure.
      this.failure.set(CoreDomUtils.instance.getReason(error, 'core.course.errorgetmodule'));
    } finally {
      this.groupsLoaded.set(true);
    }
  }

  /** Only what the site says about the form: the text is the user's. */
  protected async refreshGroups(refresher: Event): Promise<void> {
    // Comes before the reading, which could otherwise be served with the answers already kept.
    await expireAnswers();
    try {
      await this.fetchDiscussionData();
    } catch (error) {
      // Shown as a message and not put into failure, which would take the form away from somebody
      // who is writing.
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
    } finally {
      (refresher.target as HTMLIonRefresherElement).complete();
    }
  }

  protected change(change: Partial<AddonModForumNewDiscussionData>): void {
    // Makes a new object each time, so the signal notices the change. The list of files is carried
    // over as it is unless the change brings another.
    this.newDiscussion.update((discussion) => ({ ...discussion, ...change }));
  }

  protected async add(): Promise<void> {
    const { subject, message, files, postToAllGroups, subscribe, pin } = this.newDiscussion();
    // Taken from the computed value, so that the group is stored which the form falls back to when
    // none was chosen.
    const groupId = this.groupId();
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const place = { forumId: this.forumId(), cmId: this.cmId(), courseId: this.courseId() };
      // A stored discussion keeps its time, because that is what it is looked up by. A new one
      // gets a time that is still free in this forum.
      const timecreated =
        this.storedTime() || (await AddonModForumOffline.instance.getFreeTime(place.forumId, this.siteId));
      const text = { subject, message: message ?? '' };
      // Set only for a discussion to all groups: readStored takes the mere presence of the list as
      // postToAllGroups.
      const groupIds = postToAllGroups ? this.getLackingGroups() : undefined;
      // A pin counts only together with the right to it: pin true with canPin false is stored as
      // false.
      const discussion = { ...place, ...text, timecreated, groupId, groupIds, subscribe, pin: pin && this.canPin() };
      // An empty list means something only for a stored discussion, whose files may have been
      // removed. With no files, a new one passes undefined and a stored one passes [].
      const change = discussionChange(discussion, files.length || this.storedTime() ? files : undefined);

      // The block covers the writing and is released before sendNow, since what is still being
      // changed must not be sent.
      await this.block.hold(FORUM_OUTBOX.put(change, this.siteId));
      this.block.release();
      this.unsaved.end();
      // Leaving costs nothing any more, should the session end now for example.
      this.originalData = copyOf(this.newDiscussion());
      // Nor is the text a draft: after the app was closed it would be offered as one that was never sent.
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), false, this.siteId);
      // Gives the entry if it still waits, and nothing once the site has it. The list then learns
      // either the ids that were added or the time of the waiting entry.
      const waiting = await AddonModForumSync.instance.sendNow(change, this.siteId);
      await this.returnToDiscussions(
        AddonModForumSync.instance.takeAdded(timecreated),
        waiting ? timecreated : undefined,
      );
      if (waiting?.refusal) {
        // It stays in the list, marked.
        void CoreDomUtils.instance.showErrorModal(waiting.refusal);
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errorpost', true);
    } finally {
      void loading.dismiss();
    }
  }

  /** Gives up a stored discussion. */
  protected async discard(): Promise<void> {
    try {
      const question: string = Translate.instance.instant('addon.mod_forum.confirmdiscard');
      // A refusal to confirm rejects, which skips the removal and everything after it.
      await CoreDomUtils.instance.showConfirm(question, undefined, Translate.instance.instant('core.discard'));
      await AddonModForumSync.instance.discard(newDiscussionsOf(this.forumId()), this.storedTime(), this.siteId);
      this.unsaved.end();
      CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
      // No ids and no time: nothing was added and nothing waits.
      await this.returnToDiscussions([]);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errordelete', true);
    }
  }

  /** The list shows what became of it. */
  private async returnToDiscussions(discussionIds: number[], discTimecreated?: number): Promise<void> {
    const forumId = this.forumId();
    const data: AddonModForumNewDiscussionEventData = { forumId, cmId: this.cmId(), discussionIds, discTimecreated };
    CoreEvents.trigger(AddonModForumProvider.NEW_DISCUSSION_EVENT, data, this.siteId);
    void CoreFileUploader.instance.clearTmpFiles(this.newDiscussion().files);

    // From here on hasChanged gives false, so going back asks no question. After a discard the
    // form still holds the text, and without this step it would count as unsaved.
    this.originalData = copyOf(this.newDiscussion());
    // The user may have left during the sending. Going back then would close whatever page is open
    // by now.
    if (!this.destroyRef.destroyed) {
      await CoreNavigator.instance.back();
    }
  }

  /** A group that is gone by now must not hold up the others. */
  private getLackingGroups(): number[] {
    // With stored ids 3 and 5 and the groups 5 and 8 on offer, only 5 is left; 8 was not lacking
    // and is not added. If none is left, as when the groups couldn't be read, the stored ids stay
    // as they are. A discussion that was not stored for all groups goes to all on offer.
    const left = this.storedGroupIds?.filter((id) => this.groupIds().includes(id));
    return left?.length ? left : (this.storedGroupIds ?? this.groupIds());
  }

  private hasChanged(): boolean {
    const [now, before] = [this.newDiscussion(), this.originalData];
    // Compared only for a stored discussion. Switching off subscribe in an otherwise empty new
    // form therefore doesn't count as a change.
    const others = ['postToAllGroups', 'groupId', 'subscribe', 'pin'] as const;
    return (
      AddonModForumHelper.instance.hasPostDataChanged(now, before) ||
      // In an empty form they are nothing that one could lose.
      (this.hasOffline() && others.some((name) => now[name] !== before[name]))
    );
  }

  private async readStored(): Promise<void> {
    const time = this.timeCreated();
    if (!time) {
      return;
    }
    // Taken before the entry is read, so that it isn't sent while it is open here.
    await this.block.take(AddonModForumProvider.COMPONENT, newDiscussionsOf(this.forumId()));
    const entry = await AddonModForumOffline.instance.getNewDiscussion(this.forumId(), time, this.siteId);
    if (!entry) {
      // The entry is gone from the device. The error reaches load, which shows it in place of the
      // form.
      throw translatedError('addon.mod_forum.alreadyposted');
    }
    const { subject, message, groupId, groupIds, subscribe, pin } = entry.data.discussion;
    const files = await FORUM_OUTBOX.getFiles(entry, this.siteId);
    this.newDiscussion.set({ subject, message, files, groupId, postToAllGroups: !!groupIds, subscribe, pin });
    // Set only after the entry and its files were read, so a failed reading never makes the page
    // look as if it held a stored discussion.
    this.storedTime.set(time);
    this.storedGroupIds = groupIds;
  }

  private async fetchDiscussionData(options: CoreReadOptions = {}): Promise<AddonModForumRecord> {
    const forum = await AddonModForum.instance.getForum(this.courseId(), this.cmId(), options);
    const [access, groups] = await Promise.all([
      ignoreErrors(AddonModForum.instance.getAccessInformation(forum, options)),
      this.fetchGroups(forum, options).catch((error: unknown) => {
        // An error from the web service is an answer of the site and goes on to the caller; other
        // errors leave the groups unknown.
        if (isWebServiceError(error)) {
          throw error;
        }
        return undefined; // Nobody can tell without a network. The site chooses the group then.
      }),
    ]);
    this.accessInfo.set(access ?? {});
    this.groups.set(groups ?? []);
    this.showGroups.set(!!groups?.length);
    // Unknown groups and no groups differ here. With undefined the form appears without a choice
    // of group, while an empty list means that the user can write to none and ends in an error.
    if (groups?.length === 0) {
      throw translatedError('addon.mod_forum.notingroup');
    }
    // Set after the groups, because showForm waits for it.
    this.forum.set(forum);
    return forum;
  }

  /** The groups to which the user can write; none at all where the forum doesn't use any. */
  private async fetchGroups(
    { cmid, course }: AddonModForumRecord,
    options: CoreReadOptions,
  ): Promise<CoreGroupRecord[] | undefined> {
    const { readingStrategy } = options;
    const read = { siteId: this.siteId, readingStrategy };
    const info = await CoreGroups.instance.getActivityGroupInfo(cmid, read);
    if (!info.separateGroups && !info.visibleGroups) {
      // Called for its side effects: the answer also sets canPin and canCreateAttachments. The
      // list it gives is not used.
      await this.addAllParticipantsOption([], true, options);
      return undefined;
    }
    const allowed = await CoreGroups.instance.getActivityAllowedGroups(cmid, read);
    // In visible groups one reads more than one may write to.
    const own = allowed.canaccessallgroups
      ? allowed.groups
      : this.filterGroups(allowed.groups, await CoreGroups.instance.getUserGroupsInCourse(course, read));
    // Works on a copy, since the entry for all participants is put into the list in place, and the
    // answer that was read must not change.
    return this.addAllParticipantsOption([...own], true, options);
  }

  private filterGroups(groups: readonly CoreGroupRecord[], allowed: readonly CoreGroupRecord[]): CoreGroupRecord[] {
    return groups.filter(({ id }) => allowed.some((group) => group.id === id));
  }

  /** Puts "everybody" first where that is possible. `check`: ask the site. */
  private async addAllParticipantsOption(
    groups: CoreGroupRecord[],
    check: boolean,
    options: CoreReadOptions,
  ): Promise<CoreGroupRecord[]> {
    // Without this the site isn't asked at all, and canPin and canCreateAttachments keep their
    // values.
    if (!AddonModForum.instance.isAllParticipantsFixed()) {
      return groups;
    }
    let canAdd = !check;
    if (check) {
      try {
        const answer = await AddonModForum.instance.canAddDiscussionToAll(this.forumId(), {
          cmId: this.cmId(),
          ...options,
        });
        this.canPin.set(answer.canpindiscussions);
        this.canCreateAttachments.set(answer.cancreateattachment);
        canAdd = answer.status;
      } catch {
        canAdd = false; // Who can't ask can't write to all.
      }
    }
    if (canAdd) {
      const name: string = Translate.instance.instant('core.allparticipants');
      // Being first also makes it the default, as groupId() takes the first entry when nothing was
      // chosen.
      groups.unshift({ courseid: this.courseId(), id: AddonModForumProvider.ALL_PARTICIPANTS, name });
    }
    return groups;
  }
}

/** The list of files is changed in place. */
function copyOf(discussion: AddonModForumNewDiscussionData): AddonModForumNewDiscussionData {
  // The entries of the list are shared with the source; only adding, removing or reordering files
  // stays separate.
  return { ...discussion, files: [...discussion.files] };
}
