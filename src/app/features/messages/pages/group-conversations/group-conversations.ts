/*
 * Shows the user's conversations in three collapsible sections, of which at most one is open. The
 * counts in `overview` decide which section opens first, and `list` then reads the rows of
 * whatever `expanded` names, so that signal has to be set before the list is opened. Messages
 * still waiting to be sent are merged into the rows on every read. Events, push notifications and
 * a poll all end in `refreshQuietly`, which replaces the first page in place and works only
 * between entering and leaving the view. Rows open in the details pane of the split view.
 */
import { Component, DestroyRef, ElementRef, OnInit, effect, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonPushNotificationsDelegate } from '@/features/pushnotifications';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreListPage, CoreScreenList } from '@/services/sites/screen-list';
import { allPromises, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { whileVisible } from '@/singletons/while-visible';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import { AddonMessagesOffline, AddonMessagesOfflineMessage } from '../../services/messages-offline';
import type {
  AddonMessagesConversation,
  AddonMessagesCounts,
  AddonMessagesMemberInfoChangedData,
  AddonMessagesReadChangedData,
  AddonMessagesSection,
} from '../../services/messages-records';
import { AddonMessagesSyncProvider } from '../../services/messages-sync';
import { AddonMessagesUnread } from '../../services/unread';

/** How many conversations there are, and how many of them have something new. */
interface Overview {
  count: AddonMessagesCounts;
  unread: AddonMessagesCounts;
}

/**
 * Used both to push the details page and to recognise it in `isOpen`; if the two names differed,
 * no row would be marked as open.
 */
const PAGE = 'AddonMessagesDiscussionPage';

/** The conversations of the user, in sections of which one is open. */
@Component({
  selector: 'page-addon-messages-group-conversations',
  imports: [
    CoreDateDayOrTimePipe,
    CoreExternalContentDirective,
    CoreFallbackImageDirective,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    CoreSplitViewComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    IonRefresher,
    IonRefresherContent,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './group-conversations.html',
  styleUrl: './group-conversations.css',
})
export class AddonMessagesGroupConversationsPage implements OnInit {
  protected readonly SECTIONS = ['favourites', 'group', 'individual'] as const;
  protected readonly TITLES: Readonly<Record<AddonMessagesSection, string>> = {
    favourites: 'addon.messages.favourites',
    group: 'addon.messages.groupconversations',
    individual: 'addon.messages.individualconversations',
  };
  protected readonly EMPTY: Readonly<Record<AddonMessagesSection, string>> = {
    favourites: 'addon.messages.nofavourites',
    group: 'addon.messages.nogroupconversations',
    individual: 'addon.messages.noindividualconversations',
  };
  protected readonly GROUP = AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_GROUP;

  /**
   * Besides its own loading, this data is written directly by the unread counts event and by
   * `readAgain`.
   */
  protected readonly overview = new CoreScreenData<Overview>(
    (options) => this.readOverview(options),
    'addon.messages.errorwhileretrievingdiscussions',
  );
  /** The section that is open. */
  protected readonly expanded = signal<AddonMessagesSection | undefined>(undefined);
  /**
   * The reader isn't told the section: `readSection` takes it from `expanded` at the moment it
   * runs. `idOf` gives each row its key.
   */
  protected readonly list = new CoreScreenList<CoreListPage<AddonMessagesConversation>>(
    (page, options) => this.readSection(page, options),
    'addon.messages.errorwhileretrievingdiscussions',
    idOf,
  );
  /**
   * Set by the event alone. The calls to `getContactRequestsCount` in this class drop what they
   * return.
   */
  protected readonly contactRequestsCount = signal(0);
  protected readonly idOf = idOf;

  private readonly panes = viewChild.required(CoreSplitViewComponent);
  private readonly currentListEl = viewChild<ElementRef<HTMLElement>>('currentList');
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /**
   * Ends the polling. It also serves as the sign that the page is in view: it is set on entering
   * and emptied on leaving, and `refreshQuietly` does nothing without it.
   */
  private stopLooking?: () => void;
  /**
   * Together with `refreshAgain` this keeps quiet refreshes from overlapping, without losing a
   * request that comes during one.
   */
  private isRefreshing = false;
  private refreshAgain = false;

  constructor() {
    // The page can be destroyed without a leave event, and the timer would go on. The field is
    // read at that moment, not now, as polling starts later.
    inject(DestroyRef).onDestroy(() => this.stopLooking?.());
    const messages = AddonMessagesProvider;
    listenToSite<{ count: number }>(messages.CONTACT_REQUESTS_COUNT_EVENT, ({ count }) =>
      this.contactRequestsCount.set(count),
    );
    listenToSite<AddonMessagesCounts>(messages.UNREAD_COUNTS_EVENT, ({ favourites, group, individual }) => {
      // The event brings the unread counts but no totals, so data that hasn't loaded yet stays
      // undefined rather than half filled. The rows are then read again, since new messages also
      // change their order and text.
      this.overview.data.update((data) => data && { ...data, unread: { favourites, group, individual } });
      void this.refreshQuietly();
    });
    // Only the badge of that row is reset, with no request. A row that has a conversation id is
    // compared by it; one without is compared by its user.
    listenToSite<AddonMessagesReadChangedData>(messages.READ_CHANGED_EVENT, (read) =>
      this.changeRow(
        ({ id, userid }) => (id ? id === read.conversationId : userid === read.userId),
        () => ({ unreadcount: 0 }),
      ),
    );
    listenToSite<AddonMessagesMemberInfoChangedData>(
      messages.MEMBER_INFO_CHANGED_EVENT,
      ({ userId, userBlocked, userUnblocked }) => {
        // The event also reports other changes of a member, which don't concern a row. When
        // neither flag is set, nothing is touched.
        if (userBlocked || userUnblocked) {
          this.changeRow(
            ({ userid }) => userid === userId,
            () => ({ isblocked: !!userBlocked }),
          );
        }
      },
    );
    const changes = [
      messages.NEW_MESSAGE_EVENT,
      messages.UPDATE_CONVERSATION_LIST_EVENT,
      AddonMessagesSyncProvider.AUTO_SYNCED,
    ];
    listenToSite(changes, () => void this.refreshQuietly());
    // Runs again when the open page or the list element changes. The element is read outside the
    // timeout because signals read inside it would not be tracked.
    effect(() => {
      // One that was opened from elsewhere may lie below what is seen of the list.
      if (this.panes().openPage()) {
        const list = this.currentListEl()?.nativeElement;
        // The timeout lets the selected class reach the row first. With `nearest`, a row that is
        // already in full view doesn't move.
        setTimeout(() => list?.querySelector('.core-split-item-selected')?.scrollIntoView({ block: 'nearest' }));
      }
    });
    inject(AddonPushNotificationsDelegate)
      .notifications.pipe(takeUntilDestroyed())
      .subscribe(() => void this.refreshQuietly());
  }

  async ngOnInit(): Promise<void> {
    // Not awaited, and its failure is ignored: a missing badge mustn't delay or break the
    // conversations.
    void ignoreErrors(AddonMessages.instance.getContactRequestsCount(this.siteId));
    await this.fetchData();
  }

  ionViewDidEnter(): void {
    // Has to come before the refresh below, which returns at once while `stopLooking` is empty.
    // `??=` keeps a second enter event from starting a second timer.
    this.stopLooking ??= whileVisible(AddonMessagesProvider.POLL_INTERVAL, () => this.lookForNews());
    // On the first visit the list may still be loading through `ngOnInit`; a refresh is needed
    // only for what was loaded before.
    if (this.list.isLoaded()) {
      void this.refreshQuietly();
    }
  }

  ionViewWillLeave(): void {
    this.stopLooking?.();
    // Emptying the field is as important as calling it: otherwise `??=` would not start the
    // polling on the next visit, and quiet refreshes would go on out of sight.
    this.stopLooking = undefined;
  }

  /**
   * A section that is already open stays open, because `fetchData` chooses one only when there is
   * none.
   */
  protected tryAgain(): void {
    this.overview.isLoaded.set(false);
    void this.fetchData();
  }

  protected async refreshData({ target }: RefresherCustomEvent): Promise<void> {
    // Failures are swallowed so that `complete` is reached in any case; without it the refresher
    // would keep spinning. The list is reloaded only if a section is open.
    await ignoreErrors(
      allPromises([
        AddonMessages.instance.getContactRequestsCount(this.siteId),
        this.overview.reload(),
        this.expanded() && this.list.reload(),
      ]),
    );
    void target.complete();
  }

  // Sections

  protected async toggle(section: AddonMessagesSection): Promise<void> {
    if (this.expanded() === section) {
      this.expanded.set(undefined);
    } else {
      await this.expandOption(section);
    }
  }

  /**
   * Opens a section in a fixed order: name it, drop the rows of the previous one, then read.
   * Reading first would fetch the wrong section, and without `clear` the old rows would stand
   * under the new title.
   */
  private async expandOption(section: AddonMessagesSection): Promise<void> {
    this.expanded.set(section);
    this.list.clear();
    await this.list.open();
    const failure = this.list.failure();
    // While the request ran, the user may have opened another section or closed this one. The
    // section is closed and the error shown only if it is still the open one and has no rows at
    // all.
    if (failure && this.expanded() === section && !this.list.data()) {
      this.expanded.set(undefined);
      const message = 'addon.messages.errorwhileretrievingdiscussions';
      void CoreDomUtils.instance.showErrorModalDefault(failure, message, true);
    }
  }

  private async fetchData(): Promise<void> {
    await this.overview.open();
    // Without counts there is nothing to choose by. If the user has opened a section in the
    // meantime, that choice is kept.
    if (this.overview.data() && !this.expanded()) {
      await this.expandOption(this.calculateExpandedStatus());
    }
  }

  /** What is new is seen first. */
  private calculateExpandedStatus(): AddonMessagesSection {
    // Empty sections are passed over if possible, and unread messages outside the favourites take
    // precedence. With 2 favourites and nothing unread elsewhere it is `favourites`; with 4
    // groups, 1 unread group and no unread individual one it is `group`; with 3 unread individual
    // ones it is `individual`, whatever the groups hold.
    const { count, unread } = this.overview.data() ?? {};
    if (count?.favourites !== 0 && !unread?.group && !unread?.individual) {
      return 'favourites';
    }
    return count?.group !== 0 && !unread?.individual ? 'group' : 'individual';
  }

  private async readOverview(options: CoreReadOptions): Promise<Overview> {
    // Both are needed for one picture, so if either request fails the whole read fails.
    const [count, unread] = await Promise.all([
      AddonMessages.instance.getConversationCounts(options),
      AddonMessages.instance.getUnreadConversationCounts(options),
    ]);
    return { count, unread };
  }

  /**
   * Reads one page of the open section and puts the conversations with unsent messages on top.
   */
  private async readSection(page: number, options: CoreReadOptions): Promise<CoreListPage<AddonMessagesConversation>> {
    const section = this.expanded() ?? 'individual';
    // Pages count from 0, so page 0 starts at the first conversation and page 2 skips two full
    // pages.
    const from = page * AddonMessagesProvider.LIMIT_CONVERSATIONS;
    const [{ items, canLoadMore }, waiting] = await Promise.all([
      AddonMessages.instance.getConversations(section, from, options),
      AddonMessagesOffline.instance.getLastMessages(this.siteId),
    ]);
    // A copy, because the loop below removes and inserts rows, and the array of the answer should
    // stay as it came.
    const conversations = [...items];
    for (const message of waiting) {
      // A waiting message names either a user or a conversation. The user is tried first, as such
      // a message may belong to a conversation that has no id yet.
      const index = conversations.findIndex(({ id, userid }) =>
        message.userId ? userid === message.userId : id === message.conversationId,
      );
      if (index >= 0) {
        // The row is taken out before it is put in front, so it doesn't appear twice. As each one
        // goes to the front, the last waiting message ends up at the very top.
        const [known] = conversations.splice(index, 1);
        conversations.unshift(this.addLastOfflineMessage(known, message));
      } else if (!page && this.getConversationOption(message.conversation) === section) {
        conversations.unshift(this.addLastOfflineMessage(makeConversation(message), message));
      }
    }
    return { items: conversations, canLoadMore };
  }

  private getConversationOption({
    isfavourite,
    type,
  }: Pick<AddonMessagesConversation, 'isfavourite' | 'type'>): AddonMessagesSection {
    // Being a favourite outweighs the type: a favourite group is listed among the favourites, not
    // among the groups.
    return isfavourite ? 'favourites' : type === this.GROUP ? 'group' : 'individual';
  }

  private addLastOfflineMessage(
    conversation: AddonMessagesConversation,
    { text, timecreated }: AddonMessagesOfflineMessage,
  ): AddonMessagesConversation {
    // Dates of rows are in seconds, those of waiting messages in milliseconds: 1700000000000
    // becomes 1700000000. The pending mark is also what makes `lookForNews` pass over the row.
    return {
      ...conversation,
      lastmessage: text,
      lastmessagedate: timecreated / 1000,
      lastmessagepending: true,
      sentfromcurrentuser: true,
    };
  }

  // What is new

  /** Small questions, asked while somebody looks at the list. */
  private async lookForNews(): Promise<void> {
    // Remembered because another section may be open by the time the answer is here; the two would
    // then not be comparable.
    const section = this.expanded();
    const [newest] = await Promise.all([
      section && AddonMessages.instance.getNewestConversation(section, this.siteId),
      AddonMessagesUnread.instance.look(),
    ]);
    // Rows with a waiting message show a text the site doesn't have, so the comparison uses the
    // first row without one. If there is none, `stateOf` yields only nulls and differs from a real
    // conversation.
    const shown = this.list.items().find(({ lastmessagepending }) => !lastmessagepending);
    if (newest && section === this.expanded() && this.list.isLoaded() && stateOf(newest) !== stateOf(shown)) {
      await this.refreshQuietly();
    }
  }

  /** The rows below those of the first page stay: nothing jumps for who has scrolled. */
  private async refreshQuietly(): Promise<void> {
    if (!this.stopLooking) {
      // Nobody sees it: it is read again when it is shown again.
      return;
    }
    // Any number of calls during a run lead to just one more run: three events in a row set the
    // same flag three times.
    if (this.isRefreshing) {
      this.refreshAgain = true;
      return;
    }
    this.isRefreshing = true;
    do {
      // Reset before reading, so that a call arriving during the read is noticed by the loop
      // condition. Errors are ignored, which also makes sure that `isRefreshing` is reset.
      this.refreshAgain = false;
      await ignoreErrors(this.readAgain());
    } while (this.refreshAgain);
    this.isRefreshing = false;
  }

  private async readAgain(): Promise<void> {
    const section = this.expanded();
    const [overview, page] = await Promise.all([this.readOverview({}), section && this.readSection(0, {})]);
    this.overview.data.set(overview);
    // Taken after the requests, so rows that were loaded by scrolling in the meantime are
    // included.
    const before = this.list.data();
    // The counts are valid in any case, but the rows are dropped if the section was closed,
    // changed or hasn't got a list yet.
    if (!page || !before || section !== this.expanded()) {
      return;
    }
    const first = new Set(page.items.map(idOf));
    // An answer in an older one moves the others down.
    const end = page.canLoadMore ? (page.items.at(-1)?.lastmessagedate ?? 0) : 0;
    // Suppose the new page ends at date 70 and more follow. An old row dated 60 stays below; one
    // dated 80 that is missing from the new page has left the section and goes. If no more follow,
    // the limit is 0 and the new page stands alone.
    const others = before.items.filter((one) => !first.has(idOf(one)) && one.lastmessagedate <= end);
    this.list.data.set({
      items: [...page.items, ...others],
      canLoadMore: others.length ? before.canLoadMore : page.canLoadMore,
    });
  }

  /**
   * Changes rows without a request. Matching rows are replaced by copies and the others keep their
   * identity; a list that isn't loaded stays as it is.
   */
  private changeRow(
    isIt: (conversation: AddonMessagesConversation) => boolean,
    change: () => Partial<AddonMessagesConversation>,
  ): void {
    this.list.data.update(
      (data) =>
        data && { ...data, items: data.items.map((row) => (isIt(row) ? Object.assign({ ...row }, change()) : row)) },
    );
  }

  // Rows

  protected isOpen({ id, userid }: AddonMessagesConversation): boolean {
    // Page parameters are compared as text, hence `String`. The checks for a set id keep a row
    // without one from matching the text `undefined`.
    const open = this.panes().openPage();
    return (
      open?.name === PAGE &&
      ((!!id && open.params['conversationId'] === String(id)) || (!!userid && open.params['userId'] === String(userid)))
    );
  }

  protected authorOf({ sentfromcurrentuser, type, members }: AddonMessagesConversation): string {
    // Rows with a waiting message come here too, since `addLastOfflineMessage` marks them as sent
    // by the user. In individual conversations the other person needs no name, so the result is
    // empty.
    if (sentfromcurrentuser) {
      return Translate.instance.instant('addon.messages.you');
    }
    return type === this.GROUP && members[0] ? `${members[0].fullname}:` : '';
  }

  protected gotoConversation(conversationId?: number, userId?: number, message?: number): void {
    void this.panes().push(PAGE, { conversationId, userId, message });
  }

  protected gotoContacts(): void {
    // Goes through the navigator rather than the panes, so the contacts don't open beside this
    // list as a conversation or the settings do.
    void CoreNavigator.instance.push('AddonMessagesContactsPage');
  }

  protected gotoSearch(): void {
    void CoreNavigator.instance.push('AddonMessagesSearchPage');
  }

  protected gotoSettings(): void {
    void this.panes().push('AddonMessagesSettingsPage');
  }
}

function idOf({ id, userid }: AddonMessagesConversation): unknown {
  // The prefix keeps the two kinds of key apart: user 7 without a conversation is `user-7`, while
  // conversation 7 is the number 7.
  return id ?? `user-${userid}`;
}

function stateOf(conversation?: AddonMessagesConversation): string {
  // Text makes two separately read objects comparable by value. Only fields that show news are
  // included, so a change of the mute setting, for instance, causes no refresh.
  const { id, lastmessage, lastmessagedate, unreadcount } = conversation ?? {};
  return JSON.stringify([id, lastmessage, lastmessagedate, unreadcount]);
}

/** One that the site doesn't know yet. */
function makeConversation({
  userId,
  conversationId,
  conversation,
}: AddonMessagesOfflineMessage): AddonMessagesConversation {
  // The spread comes first so that the fields below win over it. The date of 0 is provisional:
  // `addLastOfflineMessage` replaces it right away.
  return {
    ...conversation,
    id: conversationId,
    userid: userId,
    membercount: 0,
    ismuted: false,
    isblocked: false,
    unreadcount: 0,
    lastmessagedate: 0,
    members: [],
  };
}
