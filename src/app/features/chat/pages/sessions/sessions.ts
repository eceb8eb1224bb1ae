/*
 * Lists the past sessions of a chat for one group and opens a picked one in the split view. A load
 * first asks for the groups, settles on one, reads its sessions, then finds the people in them,
 * and returns cards that are ready to draw. The chosen group and the showAll switch are signals
 * that a load reads at its start; changing either clears the list and opens it again. Unfolding
 * the people of a card reads nothing from the site.
 */
import { Component, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { nameOf } from '@/components/user-avatar/user-record';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreDurationPipe } from '@/pipes/duration';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { idParam } from '@/singletons/params';
import { AddonModChat } from '../../services/chat';
import { AddonModChatPeopleBook } from '../../services/chat-people';
import type { AddonModChatSession } from '../../services/chat-records';

/**
 * One person on a card, with the name already worked out when the sessions were loaded.
 */
interface SessionUser {
  id: number;
  userfullname: string;
  messagecount: number;
}

/**
 * The start doubles as the key of a card: unfolded and isSelected go by it.
 */
interface Session extends Pick<AddonModChatSession, 'sessionstart' | 'sessionend'> {
  /**
   * In seconds, the end minus the start: from 1000 to 4600 gives 3600.
   */
  duration: number;
  allsessionusers: readonly SessionUser[];
}

interface Sessions {
  groupInfo?: CoreActivityGroupsInfo;
  /** Whose sessions these are; 0 for everybody's. */
  groupId: number;
  sessions: readonly Session[];
}

/** A card names so many people, until the user wants to see all. */
const USERS_SHOWN = 5;

/** The sessions of the past. */
@Component({
  selector: 'page-addon-mod-chat-sessions',
  imports: [
    CoreDurationPipe,
    CoreEmptyBoxComponent,
    CoreFormatDatePipe,
    CoreGroupSelectorComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    IonButton,
    IonCard,
    IonContent,
    IonItem,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './sessions.html',
  styleUrl: './sessions.css',
})
export class AddonModChatSessionsPage implements OnInit {
  readonly chatId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly cmId = input.required({ transform: idParam });

  protected readonly list = new CoreScreenData(
    (options) => this.fetchSessions(options),
    'addon.mod_chat.errorwhileretrievingsessions',
  );
  protected readonly sessions = computed(() => this.list.data()?.sessions ?? []);
  /**
   * Set in the middle of a load and kept apart from the data of the list, so the groups stay known
   * while the list is cleared.
   */
  protected readonly groupInfo = signal<CoreActivityGroupsInfo | undefined>(undefined);
  /** The one that the user has chosen. */
  private readonly chosenGroup = signal<number | undefined>(undefined);
  /**
   * A chosen 0 counts as a choice, since ?? passes over null and undefined alone: with a default
   * of 7, choosing 0 gives 0 and choosing nothing gives 7. Until the groups are known it is 0.
   */
  protected readonly groupId = computed(() => this.chosenGroup() ?? this.groupInfo()?.defaultGroupId ?? 0);
  protected readonly showAll = signal(false);
  /** Starts of sessions whose people are all shown. */
  protected readonly unfolded = signal<ReadonlySet<number>>(new Set());

  private readonly people = new AddonModChatPeopleBook(() => this.courseId());
  private readonly splitView = viewChild.required(CoreSplitViewComponent);

  ngOnInit(): void {
    void this.list.open();
  }

  protected showGroup(groupId: number): void {
    this.chosenGroup.set(groupId);
    this.showOthers();
  }

  protected showIncomplete(showAll: boolean): void {
    this.showAll.set(showAll);
    this.showOthers();
  }

  protected openSession({ sessionstart, sessionend }: Session): void {
    // The names must match the inputs of the page that opens, and isSelected asks by two of them.
    void this.splitView().push('AddonModChatSessionMessagesPage', {
      chatId: this.chatId(),
      groupId: this.groupId(),
      sessionStart: sessionstart,
      sessionEnd: sessionend,
      courseId: this.courseId(),
      cmId: this.cmId(),
    });
  }

  /**
   * The group is part of the question: the same start under another group stands for other
   * messages.
   */
  protected isSelected({ sessionstart: sessionStart }: Session): boolean {
    return this.splitView().isOpen('AddonModChatSessionMessagesPage', { sessionStart, groupId: this.groupId() });
  }

  /**
   * Of eight people a folded card gives the first five, an unfolded one all eight. With five or
   * fewer both give the same.
   */
  protected usersOf({ sessionstart, allsessionusers }: Session): readonly SessionUser[] {
    return this.unfolded().has(sessionstart) ? allsessionusers : allsessionusers.slice(0, USERS_SHOWN);
  }

  /** @param event Must not open the session. */
  protected showMoreUsers({ sessionstart }: Session, event: Event): void {
    event.stopPropagation();
    // It has to be a new set: a signal compares by identity, so adding to the old one would not
    // redraw the card.
    this.unfolded.update((starts) => new Set(starts).add(sessionstart));
  }

  /** What is shown answers an earlier choice. */
  private showOthers(): void {
    this.list.clear();
    void this.list.open();
  }

  private async fetchSessions(options: CoreReadOptions): Promise<Sessions> {
    // The choices are taken before the first await, so that one load works with the same ones to
    // its end, even if the user changes them while it waits.
    const cmId = this.cmId();
    const chosen = this.chosenGroup();
    const showAll = this.showAll();
    const groupInfo = await CoreGroups.instance.getActivityGroupInfo(cmId, options);
    this.groupInfo.set(groupInfo);
    // Goes by the choice taken above and not by the groupId signal, which may have moved on since.
    const groupId = chosen ?? groupInfo.defaultGroupId;
    const sessions = await AddonModChat.instance.getSessions(this.chatId(), groupId, showAll, { cmId, ...options });
    // Must be done before the cards are built, as they take the names from the book at once.
    // Somebody who was in three sessions comes up three times among these ids.
    await this.people.find(
      sessions.flatMap(({ sessionusers }) => sessionusers.map(({ userid }) => userid)),
      options,
    );
    return {
      groupId,
      sessions: sessions.map(({ sessionstart, sessionend, sessionusers }) => ({
        sessionstart,
        sessionend,
        duration: sessionend - sessionstart,
        allsessionusers: sessionusers.map(({ userid, messagecount }) => ({
          id: userid,
          userfullname: nameOf(this.people.getFormer(userid)),
          messagecount,
        })),
      })),
    };
  }
}
