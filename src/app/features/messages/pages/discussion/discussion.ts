import {
  Component,
  DestroyRef,
  ElementRef,
  OnInit,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSendMessageFormComponent } from '@/components/send-message-form/send-message-form';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLongPressDirective } from '@/directives/long-press';
import { CoreNearViewportDirective } from '@/directives/near-viewport';
import { CoreReadingPlaceDirective } from '@/directives/reading-place';
import { AddonPushNotificationsDelegate } from '@/features/pushnotifications';
import { CoreUser } from '@/features/user';
import { CoreNoTagsPipe } from '@/pipes/no-tags';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { plainToHtml } from '@/services/utils/text/format';
import { KeyedLock, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { openModal } from '@/singletons/modal';
import { numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { whileVisible } from '@/singletons/while-visible';
import { AddonMessagesDraft } from '../../services/draft';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import { AddonMessagesOffline, AddonMessagesPlace, itemOf, messageChange } from '../../services/messages-offline';
import { AddonMessagesOlder } from '../../services/messages-older';
import type {
  AddonMessagesConversation,
  AddonMessagesMember,
  AddonMessagesMemberInfoChangedData,
  AddonMessagesMessage,
  AddonMessagesNewMessageData,
  AddonMessagesPage,
} from '../../services/messages-records';
import { AddonMessagesSentData, AddonMessagesSync, AddonMessagesSyncProvider } from '../../services/messages-sync';
import {
  AddonMessagesShownMessage,
  arrange,
  findFirstUnread,
  isOnSite,
  markSent,
  mergeMessages,
  newestOf,
  withPending,
} from '../../services/shown-messages';
import { getStanding, hasRequestBy } from '../../services/standing';

/** As many messages as fill the window are drawn at once, then a few in each frame while the reader is near them. */
const HEIGHT_OF_A_LINE = 44;
/** The title, and the field in which one writes. */
const HEIGHT_OF_BARS = 112;
const DRAWN_IN_A_FRAME = 2;
/** How far back a message is looked for that the reader was pointed at. */
const PAGES_TO_A_MESSAGE = 20;

/** Conversations as they were left, the latest last. Who goes back and forth between a few of them never waits. */
const LEFT = new Map<string, Left>();
const LEFT_AT_MOST = 10;

interface Left extends Details {
  members: ReadonlyMap<number, AddonMessagesMember>;
  messages: readonly AddonMessagesShownMessage[];
}

/** What is known of a conversation beside its messages. */
interface Details {
  conversation?: AddonMessagesConversation;
  otherMember?: AddonMessagesMember;
}

/** A conversation: with somebody, in a group, or with oneself. */
@Component({
  selector: 'page-addon-messages-discussion',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreEmptyBoxComponent,
    CoreExternalContentDirective,
    CoreFallbackImageDirective,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreLongPressDirective,
    CoreNearViewportDirective,
    CoreNoTagsPipe,
    CorePageHeaderComponent,
    CoreReadingPlaceDirective,
    CoreSendMessageFormComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonButton,
    IonContent,
    IonFab,
    IonFabButton,
    IonFooter,
    IonIcon,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './discussion.html',
  styleUrls: ['../../../../components/message-bubbles/message-bubbles.css', './discussion.css'],
})
export class AddonMessagesDiscussionPage implements OnInit {
  /** One of these two is there. */
  readonly conversationId = input(undefined, { transform: numberParam });
  readonly userId = input(undefined, { transform: numberParam });
  /** A message to show. */
  readonly message = input(undefined, { transform: numberParam });

  protected readonly conversation = signal<AddonMessagesConversation | undefined>(undefined, { equal: isSame });
  protected readonly otherMember = signal<AddonMessagesMember | undefined>(undefined, { equal: isSame });
  protected readonly members = signal<ReadonlyMap<number, AddonMessagesMember>>(new Map(), {
    equal: (a, b) => isSame([...a], [...b]),
  });
  private readonly messages = signal<readonly AddonMessagesShownMessage[]>([], {
    equal: (a, b) => a.length === b.length && a.every((message, index) => message === b[index]),
  });
  protected readonly canLoadMore = signal(false);
  protected readonly loadMoreError = signal(false);
  protected readonly loaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly showDelete = signal(false);
  protected readonly isBusy = signal(false);
  /** 0 while it isn't worked out yet, -1 for none, else the message before which the label stands. */
  protected readonly unreadMessageFrom = signal(0);
  /** Messages that have come below what the reader sees. */
  protected readonly newMessages = signal(0);
  protected readonly draft = new AddonMessagesDraft(() => this.where());
  /** For those who hear the screen: what has just come. */
  protected readonly announced = signal('');
  /** Messages that came while the reader looked on. */
  protected readonly arrivals = new Set<number>();

  protected readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();
  protected readonly groupMessagingEnabled = AddonMessages.instance.isGroupMessagingEnabled();
  /** Who comes from the profile goes back to it. */
  protected readonly showInfo = signal(false);

  /** The first message to somebody gives the conversation its number. */
  private readonly id = linkedSignal(() => this.conversationId());
  private readonly personId = computed(() => this.conversation()?.userid ?? this.otherMember()?.id ?? this.userId());
  protected readonly isGroup = computed(
    () => this.conversation()?.type === AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_GROUP,
  );
  protected readonly isSelf = computed(() => !this.isGroup() && this.personId() === this.currentUserId);
  protected readonly title = computed(
    () => this.conversation()?.name || CoreTextUtils.instance.escapeHTML(this.otherMember()?.fullname ?? ''),
  );
  private readonly drawn = signal(this.countThatFit());
  protected readonly count = computed(() => this.messages().length);
  protected readonly drawnRows = computed(() => {
    const from = Math.max(0, this.count() - this.drawn());
    // The one before says whether a day or somebody else begins.
    const messages = this.messages().slice(Math.max(0, from - 1));
    const language = Translate.instance.getCurrentLang() ?? undefined;
    return arrange(messages, this.members(), this.isGroup(), this.currentUserId, language).slice(from ? 1 : 0);
  });
  protected readonly canDelete = computed(() => this.checkCanDelete());

  protected readonly standing = computed(() => getStanding(this.otherMember(), this.currentUserId));
  /** The other one waits for an answer. */
  protected readonly hasAsked = computed(() => hasRequestBy(this.otherMember(), this.otherMember()?.id));
  protected readonly canBecomeContact = computed(() => {
    const other = this.otherMember();
    return (
      this.groupMessagingEnabled &&
      !!other &&
      !other.iscontact &&
      !this.hasAsked() &&
      !hasRequestBy(other, this.currentUserId)
    );
  });

  protected readonly panes = inject(CoreSplitViewComponent, { optional: true });
  private readonly place = viewChild(CoreReadingPlaceDirective);
  private readonly content = viewChild(IonContent);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly logger = CoreLogger.getInstance('AddonMessagesDiscussionPage');
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly destroyRef = inject(DestroyRef);

  /** One fetch at a time: an earlier answer must not come after a later one. */
  private readonly fetches = new KeyedLock();
  private readonly deleted = new Set<number>();
  private polling?: () => void;
  private isVisible = false;
  private isLoadingPrevious = false;
  /** The site still counts something here as unread. */
  private hasUnread = false;
  private isTellingRefusal = false;
  /** What the device keeps of the conversation lacks something that was sent or deleted here. */
  private isOutdated = false;
  private viewDestroyed = false;

  constructor() {
    this.destroyRef.onDestroy(() => {
      this.viewDestroyed = true;
      this.unsetPolling();
      this.keepAsLeft();
      if (this.isOutdated) {
        void ignoreErrors(this.getConversationMessages(1, 0, { readingStrategy: ReadingStrategy.OnlyNetwork }));
      }
    });
    effect(() => {
      if (this.place()?.isAtEnd()) {
        this.setNewMessagesBadge(0);
        untracked(() => void this.markAsRead());
      }
    });
    listenToSite<AddonMessagesSentData>(AddonMessagesSyncProvider.SENT_EVENT, (sent) => this.messageSent(sent));
    listenToSite<{ item: string }>(AddonMessagesSyncProvider.AUTO_SYNCED, ({ item }) => {
      if (item === itemOf(this.where())) {
        void this.readPending();
      }
    });
    listenToSite<AddonMessagesMemberInfoChangedData>(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, ({ userId }) => {
      if (userId === this.otherMember()?.id) {
        void ignoreErrors(this.readDetails({}));
      }
    });
    inject(AddonPushNotificationsDelegate)
      .notifications.pipe(takeUntilDestroyed())
      .subscribe(() => this.isVisible && void ignoreErrors(this.fetchMessages()));
    // It belongs to no site.
    const keyboard = CoreEvents.on(CoreEvents.KEYBOARD_CHANGE, () => this.place()?.keep());
    this.destroyRef.onDestroy(() => keyboard.off());
  }

  ngOnInit(): void {
    this.showInfo.set(CoreNavigator.instance.getPageBelow()?.name !== 'CoreUserProfilePage');
    void this.fetchData();
  }

  ionViewDidEnter(): void {
    this.isVisible = true;
    this.setPolling();
    void this.markAsRead();
    if (this.loaded()) {
      void ignoreErrors(this.fetchMessages());
    }
  }

  ionViewWillLeave(): void {
    this.isVisible = false;
    this.unsetPolling();
  }

  // Reading

  private async fetchData(): Promise<void> {
    if (this.showAsLeft()) {
      await this.readPending();
    } else {
      await ignoreErrors(this.exclusively(() => this.readAll({ readingStrategy: ReadingStrategy.OnlyCache })));
    }
    const isKnown = this.count() > 0;
    this.loaded.set(isKnown);
    if (!isKnown || CoreApp.instance.isOnline()) {
      try {
        await this.readFromSite();
      } catch (error) {
        await ignoreErrors(this.readPending());
        this.failure.set(this.count() ? undefined : error);
      }
    }
    if (!this.failure()) {
      this.setUnreadLabelPosition();
    }
    void this.markAsRead();
    this.loaded.set(true);
    void ignoreErrors(this.draft.restore());
    const wanted = this.message();
    if (wanted) {
      await this.showMessage(wanted);
    }
  }

  private nameOfPlace(): string {
    return [this.siteId, this.conversationId(), this.userId()].join(' ');
  }

  private keepAsLeft(): void {
    const messages = this.messages().filter(isOnSite).slice(-AddonMessagesProvider.LIMIT_MESSAGES);
    const conversation = this.conversation();
    if (messages.length) {
      const name = this.nameOfPlace();
      LEFT.delete(name);
      LEFT.set(name, {
        conversation: conversation && { ...conversation, unreadcount: 0 },
        otherMember: this.otherMember(),
        members: this.members(),
        messages,
      });
      [...LEFT.keys()].slice(0, -LEFT_AT_MOST).forEach((oldest) => LEFT.delete(oldest));
    }
  }

  private showAsLeft(): boolean {
    const left = LEFT.get(this.nameOfPlace());
    if (left) {
      this.conversation.set(left.conversation);
      this.otherMember.set(left.otherMember);
      this.members.set(left.members);
      this.messages.set(left.messages);
      this.id.set(this.conversationId() ?? left.conversation?.id);
      this.canLoadMore.set(left.messages.length === AddonMessagesProvider.LIMIT_MESSAGES);
      this.loaded.set(true);
    }
    return !!left;
  }

  protected tryAgain(): void {
    this.failure.set(undefined);
    this.loaded.set(false);
    void this.fetchData();
  }

  private exclusively<T>(work: () => Promise<T>): Promise<T> {
    return this.fetches.run('', work);
  }

  private async readFromSite(): Promise<void> {
    await this.exclusively(() => this.readAll({}));
    this.failure.set(undefined);
  }

  private async readAll(options: CoreReadOptions): Promise<void> {
    if (this.id() || !this.groupMessagingEnabled) {
      const messages = this.readNewest(options);
      // From the device both come at once. A slow site must not hold up the title.
      const isKnown = options.readingStrategy === ReadingStrategy.OnlyCache;
      await Promise.all([messages, this.readDetails(options, isKnown ? messages : undefined)]);
    } else {
      await this.readDetails(options);
      if (!this.id()) {
        // Nobody has written yet.
        await this.readPending();
        return;
      }
      await this.readNewest(options);
    }

    // The label stands before the first unread one, however far up that is.
    const { unreadcount = 0 } = this.conversation() ?? {};
    const pages = Math.ceil((unreadcount + 1) / AddonMessagesProvider.LIMIT_MESSAGES) - 1;
    if (options.readingStrategy !== ReadingStrategy.OnlyCache && pages > 0 && this.canLoadMore()) {
      this.take(await this.getConversationMessages(pages, AddonMessagesProvider.LIMIT_MESSAGES, options));
    }
  }

  /** @param together What is shown at the same time: the screen changes once. */
  private async readDetails(options: CoreReadOptions, together?: Promise<unknown>): Promise<void> {
    const { conversation, otherMember } = await (this.groupMessagingEnabled
      ? this.findConversation(options)
      : this.findPerson(options));
    await (together && ignoreErrors(together));
    this.conversation.set(conversation);
    this.otherMember.set(otherMember);
    this.hasUnread ||= !!conversation?.unreadcount;
    this.id.update((id) => id ?? conversation?.id);
  }

  private async findConversation(options: CoreReadOptions): Promise<Details> {
    const place = { conversationId: this.id(), userId: this.userId() };
    let conversation;
    try {
      conversation = await (place.conversationId
        ? AddonMessages.instance.getConversation(place.conversationId, options)
        : AddonMessages.instance.getConversationWith(place.userId ?? 0, options));
      if (!conversation) {
        return { otherMember: await AddonMessages.instance.getMemberInfo(place.userId ?? 0, options) };
      }
    } catch (error) {
      // Without a network one can still write to those in the list.
      conversation = await AddonMessages.instance.findInLists(place, this.siteId);
      if (!conversation) {
        throw error;
      }
    }
    const { type, members, userid } = conversation;
    const isWithSomebody = type === AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_INDIVIDUAL;
    return { conversation, otherMember: isWithSomebody ? members.find(({ id }) => id === userid) : undefined };
  }

  /** On sites that know only people. */
  private async findPerson(options: CoreReadOptions): Promise<Details> {
    const userId = this.userId() ?? 0;
    const [person, isblocked] = await Promise.all([
      ignoreErrors(CoreUser.instance.getUserProfile(userId, undefined, options)),
      ignoreErrors(AddonMessagesOlder.instance.isBlocked(userId, options)),
    ]);
    const fullname = person?.fullname ?? this.members().get(userId)?.fullname ?? '';
    return { otherMember: { ...person, id: userId, fullname, isblocked } };
  }

  /** Pages of messages, the newest first. */
  private async getConversationMessages(
    pagesToLoad: number,
    limitFrom = 0,
    options: CoreReadOptions = {},
  ): Promise<AddonMessagesMessage[]> {
    const page = await this.readPage(limitFrom, options);
    this.members.update((members) => new Map([...members, ...page.members.map((one) => [one.id, one] as const)]));
    if (pagesToLoad > 1 && page.canLoadMore) {
      const next = limitFrom + AddonMessagesProvider.LIMIT_MESSAGES;
      return [...page.messages, ...(await this.getConversationMessages(pagesToLoad - 1, next, options))];
    }
    this.canLoadMore.set(page.canLoadMore);
    return page.messages;
  }

  /** Reads the newest page and shows it. Gives what others have written since the last time, the newest last. */
  private async readNewest(options: CoreReadOptions): Promise<AddonMessagesMessage[]> {
    const couldLoadMore = this.canLoadMore();
    const messages = await this.getConversationMessages(1, 0, options);
    const shown = this.messages().filter(isOnSite);
    const known = new Set(shown.map(({ id }) => id));
    if (shown.length && this.canLoadMore() && !messages.some(({ id }) => known.has(id))) {
      // So much has been written that some of it lies between the two: one comes to the older ones again by scrolling.
      this.messages.update((all) => all.filter((message) => !isOnSite(message)));
    } else if (shown.length > AddonMessagesProvider.LIMIT_MESSAGES) {
      // What older pages said still holds.
      this.canLoadMore.set(couldLoadMore);
    }
    return this.take(messages);
  }

  private async readPage(limitFrom: number, options: CoreReadOptions): Promise<AddonMessagesPage> {
    const userId = this.personId();
    if (this.groupMessagingEnabled) {
      const excludePending = limitFrom > 0;
      const place = { ...options, excludePending, limitFrom, userId };
      return AddonMessages.instance.getConversationMessages(this.id() ?? 0, place);
    }
    const [page, pending] = await Promise.all([
      AddonMessagesOlder.instance.getDiscussion(userId ?? 0, limitFrom, options),
      limitFrom ? [] : AddonMessagesOffline.instance.getPendingMessages({ userId }, this.siteId),
    ]);
    return { ...page, messages: [...pending, ...page.messages] };
  }

  private countOnSite(): number {
    return this.messages().filter(isOnSite).length;
  }

  /** Shows what was read. Gives what others have written since. */
  private take(messages: readonly AddonMessagesMessage[]): AddonMessagesMessage[] {
    const shown = this.messages();
    const fromSite = messages.filter(({ id, pending }) => !pending && !this.deleted.has(id));
    const merged = mergeMessages(shown, fromSite, this.currentUserId);
    const pending = messages.filter((message): message is AddonMessagesShownMessage => !!message.pending);
    this.messages.set(pending.length ? withPending(merged, pending) : merged);

    this.hasUnread ||= fromSite.some(({ useridfrom, read }) => useridfrom !== this.currentUserId && read === 0);
    const known = new Set(shown.map(({ key }) => key));
    const last = shown.findLast(isOnSite)?.timecreated ?? 0;
    return merged.filter(
      (message) =>
        isOnSite(message) &&
        !known.has(message.key) &&
        message.useridfrom !== this.currentUserId &&
        message.timecreated >= last,
    );
  }

  private async readPending(): Promise<void> {
    const pending = await AddonMessagesOffline.instance.getPendingMessages(this.where(), this.siteId);
    this.messages.update((messages) => withPending(messages, pending));
  }

  private countThatFit(): number {
    return Math.ceil((window.innerHeight - HEIGHT_OF_BARS) / HEIGHT_OF_A_LINE) + 1;
  }

  protected drawMore(): void {
    if (this.drawn() < this.count()) {
      this.drawn.update((count) => count + DRAWN_IN_A_FRAME);
    } else if (!this.loadMoreError()) {
      void this.loadPrevious();
    }
  }

  protected async loadPrevious(): Promise<void> {
    if (this.isLoadingPrevious || !this.canLoadMore()) {
      return;
    }
    this.isLoadingPrevious = true;
    this.loadMoreError.set(false);
    try {
      await this.exclusively(async () => this.take(await this.getConversationMessages(1, this.countOnSite())));
    } catch {
      this.loadMoreError.set(true);
    }
    this.isLoadingPrevious = false;
  }

  /** Goes back until the message is there that the reader was pointed at. */
  private async showMessage(id: number): Promise<void> {
    const isThere = (): boolean => this.messages().some((message) => message.id === id);
    for (let page = 0; !isThere() && this.canLoadMore() && !this.loadMoreError() && page < PAGES_TO_A_MESSAGE; page++) {
      await this.loadPrevious();
    }
    const index = this.messages().findIndex((message) => message.id === id);
    if (index >= 0 && !this.viewDestroyed) {
      this.drawn.update((count) => Math.max(count, this.messages().length - index + this.countThatFit()));
      setTimeout(() => this.element.querySelector('.found')?.scrollIntoView({ block: 'center' }));
    }
  }

  // What is new

  private setPolling(): void {
    this.polling ??= whileVisible(AddonMessagesProvider.POLL_INTERVAL, () => this.fetchMessages());
  }

  private unsetPolling(): void {
    if (this.polling) {
      this.logger.debug(`Cancelling polling for conversation with user '${this.userId()}'`);
      this.polling();
      this.polling = undefined;
    }
  }

  private async fetchMessages(): Promise<void> {
    if (!this.loaded()) {
      return;
    }
    if (this.failure()) {
      await this.readFromSite();
      this.setUnreadLabelPosition();
    }
    await this.exclusively(async () => {
      if (!(await this.hasBegun()) || (!this.isOutdated && !(await this.hasNews()))) {
        return;
      }
      this.isOutdated = false;
      const arrived = await this.readNewest({ readingStrategy: ReadingStrategy.OnlyNetwork });
      if (arrived.length) {
        this.messagesArrived(arrived);
      }
    });
    void this.markAsRead();
    // The site answers again: what waits can go.
    if (this.messages().some(({ pending, refusal }) => pending && refusal === undefined)) {
      await AddonMessagesSync.instance.syncIfNeeded(itemOf(this.where()), this.siteId);
      await this.readPending();
    }
  }

  /** Where nobody has written yet, the other one may be the first, or let the user write at last. */
  private async hasBegun(): Promise<boolean> {
    const waitsForOther = ['requested', 'stranger', 'unable'].includes(this.standing());
    const isNew = this.groupMessagingEnabled && !this.id();
    const options = { siteId: this.siteId };
    if (waitsForOther || (isNew && (await AddonMessages.instance.getConversationWith(this.userId() ?? 0, options)))) {
      await this.readDetails({});
    }
    return !this.groupMessagingEnabled || !!this.id();
  }

  /** A small question, so that a quiet conversation costs next to nothing. */
  private async hasNews(): Promise<boolean> {
    const shown = this.messages().filter(isOnSite);
    if (!this.groupMessagingEnabled) {
      const known = new Set(shown.map(({ id }) => id));
      const unread = await AddonMessagesOlder.instance.getUnread(this.personId() ?? 0, this.siteId);
      return unread.some(({ id }) => !known.has(id));
    }
    const answer = await AddonMessages.instance.getNewestMessages(this.id() ?? 0, this.siteId);
    const newest = answer.filter(({ id }) => !this.deleted.has(id));
    const last = shown.slice(-AddonMessagesProvider.LIMIT_PROBE).toReversed();
    return newest.length !== last.length || newest.some(({ id }, index) => id !== last[index].id);
  }

  private messagesArrived(arrived: readonly AddonMessagesMessage[]): void {
    arrived.forEach(({ id }) => this.arrivals.add(id));
    this.drawn.update((count) => count + arrived.length);
    this.hasUnread = true;
    if (!this.place()?.isAtEnd()) {
      this.setNewMessagesBadge(this.newMessages() + arrived.length);
    }
    const message = arrived[arrived.length - 1];
    this.announced.set(toPlainText(message.text));
    const news: AddonMessagesNewMessageData = { ...this.where(), message };
    CoreEvents.trigger(AddonMessagesProvider.NEW_MESSAGE_EVENT, news, this.siteId);
  }

  private setNewMessagesBadge(count: number): void {
    this.newMessages.set(count);
  }

  protected scrollToFirstUnreadMessage(): void {
    const others = this.element.querySelectorAll<HTMLElement>('.addon-message-not-mine');
    CoreDomUtils.instance.scrollToElement(this.content(), others[others.length - this.newMessages()]);
  }

  /** Only what somebody has seen is read: that is what the numbers elsewhere count. */
  private async markAsRead(): Promise<void> {
    if (!this.hasUnread || !this.isVisible || document.hidden || !this.place()?.isAtEnd()) {
      return;
    }
    if (!this.unreadMessageFrom()) {
      // Where the unread ones begin can't be told any more once they are read.
      return;
    }
    this.hasUnread = false;
    const id = this.id();
    try {
      if (this.groupMessagingEnabled) {
        await AddonMessages.instance.markAllConversationMessagesRead(id ?? 0, this.siteId);
      } else {
        const unread = this.messages().filter(
          ({ useridfrom, read }) => useridfrom !== this.currentUserId && read === 0,
        );
        await AddonMessagesOlder.instance.markRead(unread, this.siteId);
      }
      CoreEvents.trigger(AddonMessagesProvider.READ_CHANGED_EVENT, this.where(), this.siteId);
    } catch {
      // With the next poll.
      this.hasUnread = true;
    }
  }

  private setUnreadLabelPosition(): void {
    if (!this.unreadMessageFrom()) {
      const unread = this.groupMessagingEnabled ? (this.conversation()?.unreadcount ?? 0) : undefined;
      this.unreadMessageFrom.set(findFirstUnread(this.messages(), this.currentUserId, unread));
    }
  }

  private hideUnreadLabel(): void {
    if (this.unreadMessageFrom() > 0) {
      this.unreadMessageFrom.set(-1);
    }
  }

  // Writing

  protected async sendMessage(text: string): Promise<void> {
    const html = plainToHtml(text);
    const { type = AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_INDIVIDUAL, isfavourite = false } =
      this.conversation() ?? {};
    const imageurl = this.conversation()?.imageurl ?? this.otherMember()?.profileimageurl;
    const conversation = { type, isfavourite, name: this.title(), imageurl };
    const change = messageChange({ ...this.where(), text: html, conversation });

    const written: AddonMessagesShownMessage = {
      id: -Date.now(),
      key: change.key,
      useridfrom: this.currentUserId,
      text: html,
      timecreated: Date.now(),
      sending: true,
      after: newestOf(this.messages()),
    };
    this.messages.update((messages) => [...messages, written]);
    this.drawn.update((count) => count + 1);
    this.hideUnreadLabel();
    this.place()?.scrollToEnd();
    const isClosed = (): boolean => this.viewDestroyed;
    try {
      await AddonMessagesSync.instance.save(change, this.siteId, {
        // Until the device has the message, the draft is all that a crash would leave.
        release: () => void ignoreErrors(this.draft.keep()),
        // What is refused then stays in the conversation, with its reason.
        get isClosed() {
          return isClosed();
        },
      });
      await this.readWaiting(change.key);
    } catch (error) {
      this.messages.update((messages) => messages.filter(({ key }) => key !== change.key));
      await this.giveBack(text, error);
    }
  }

  /** It has not reached the site: it waits. */
  private async readWaiting(key: string): Promise<void> {
    this.messages.update((messages) =>
      messages.map((message) =>
        message.key === key && message.sending ? { ...message, sending: false, pending: true } : message,
      ),
    );
    await this.readPending();
  }

  /** Several refusals are told once. */
  private async giveBack(text: string, reason: unknown): Promise<void> {
    this.draft.giveBack(text);
    if (!this.isTellingRefusal) {
      this.isTellingRefusal = true;
      const alert = await CoreDomUtils.instance.showErrorModalDefault(reason, 'addon.messages.messagenotsent', true);
      await alert?.onDidDismiss();
      this.isTellingRefusal = false;
    }
  }

  /** What the site refused is sent again, since the user wants it. */
  protected async sendAgain(): Promise<void> {
    this.isBusy.set(true);
    try {
      await AddonMessagesSync.instance.syncNow(itemOf(this.where()), this.siteId);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.messages.messagenotsent', true);
    }
    await this.readPending();
    this.isBusy.set(false);
  }

  private messageSent({ key, message, conversationId, userId }: AddonMessagesSentData): void {
    const isHere = userId ? userId === this.personId() : conversationId === this.id();
    if (!isHere) {
      return;
    }
    this.messages.update((messages) => markSent(messages, key, message));
    this.isOutdated = true;
    if (conversationId && !this.id()) {
      this.id.set(conversationId);
      void ignoreErrors(this.readDetails({}));
    }
  }

  private where(): AddonMessagesPlace {
    return { conversationId: this.id(), userId: this.isGroup() ? undefined : this.personId() };
  }

  // Messages one by one

  private checkCanDelete(): boolean {
    const [first] = this.messages();
    return !!first && !first.sending;
  }

  protected toggleDelete(): void {
    this.showDelete.update((shown) => !shown);
  }

  protected async deleteMessage(message: AddonMessagesShownMessage): Promise<void> {
    try {
      await CoreDomUtils.instance.showDeleteConfirm('addon.messages.deletemessageconfirmation');
    } catch {
      return;
    }
    const before = this.messages();
    this.deleted.add(message.id);
    this.messages.update((messages) => messages.filter(({ key }) => key !== message.key));
    try {
      if (message.pending) {
        await AddonMessagesOffline.instance.deleteMessage(this.where(), message.key, this.siteId);
      } else {
        await AddonMessages.instance.deleteMessage(message, this.siteId);
      }
      this.isOutdated = true;
      CoreEvents.trigger(AddonMessagesProvider.UPDATE_CONVERSATION_LIST_EVENT, {}, this.siteId);
    } catch (error) {
      this.deleted.delete(message.id);
      this.messages.update((messages) => mergeMessages(messages, before.filter(isOnSite), this.currentUserId));
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.messages.errordeletemessage', true);
    }
    if (!this.messages().length) {
      this.showDelete.set(false);
    }
  }

  protected pressed(event: UIEvent): void {
    const item = (event.target as Element | null)?.closest<HTMLElement>('.addon-message');
    const message = this.messages().find(({ key }) => key === item?.dataset['key']);
    if (message) {
      this.copyMessage(message);
    }
  }

  private copyMessage({ text }: AddonMessagesShownMessage): void {
    void CoreUtils.instance.copyToClipboard(toPlainText(text));
  }

  // People

  protected async viewInfo(): Promise<void> {
    const id = this.id();
    if (!this.isGroup()) {
      await CoreNavigator.instance.push('CoreUserProfilePage', { userId: this.otherMember()?.id });
      return;
    }
    const { AddonMessagesConversationInfoPage } = await import('../conversation-info/conversation-info');
    const title = Translate.instance.instant('addon.messages.groupinfo');
    const userId = await openModal<number>(AddonMessagesConversationInfoPage, { conversationId: id }, title);
    if (userId) {
      await (this.panes ?? CoreNavigator.instance).push('AddonMessagesDiscussionPage', { userId });
    }
  }

  protected async blockUser(): Promise<void> {
    const name = CoreTextUtils.instance.escapeHTML(this.otherMember()?.fullname);
    const question = Translate.instance.instant('addon.messages.blockuserconfirm', { $a: name });
    try {
      await CoreDomUtils.instance.showConfirm(
        question,
        undefined,
        Translate.instance.instant('addon.messages.blockuser'),
      );
    } catch {
      return;
    }
    await this.change((userId) => AddonMessages.instance.blockContact(userId, this.siteId));
  }

  protected async unblockUser(): Promise<void> {
    await this.change((userId) => AddonMessages.instance.unblockContact(userId, this.siteId));
  }

  protected async createContactRequest(): Promise<void> {
    await this.change((userId) => AddonMessages.instance.createContactRequest(userId, this.siteId));
  }

  protected async confirmContactRequest(): Promise<void> {
    await this.change((userId) => AddonMessages.instance.confirmContactRequest(userId, this.siteId));
  }

  protected async declineContactRequest(): Promise<void> {
    await this.change((userId) => AddonMessages.instance.declineContactRequest(userId, this.siteId));
  }

  /** All who show the other one hear of it, this page too. */
  private async change(work: (userId: number) => Promise<void>): Promise<void> {
    if (this.isBusy()) {
      // The second tap was quicker than the screen.
      return;
    }
    this.isBusy.set(true);
    try {
      await work(this.otherMember()?.id ?? 0);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorunexpected', true);
    }
    this.isBusy.set(false);
  }
}

/** An answer that says nothing new changes nothing on the screen. */
function isSame(a: unknown, b: unknown): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}

/** The lines of a message, without its markup. */
function toPlainText(html: string): string {
  const lines = html.replace(/<br\s*\/?>\s*|<\/(p|div|li|h\d)>\s*(?=<)/gi, '\n');
  return CoreTextUtils.instance.decodeHTMLEntities(lines).trim();
}
