import { Signal, computed, linkedSignal, signal } from '@angular/core';
import { CoreUser } from '@/features/user';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { makeSure } from '@/services/sync/lost-answer';
import { KeyedLock, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import { AddonMessagesOffline, AddonMessagesPlace } from '../../services/messages-offline';
import { AddonMessagesOlder } from '../../services/messages-older';
import type {
  AddonMessagesConversation,
  AddonMessagesMember,
  AddonMessagesMessage,
  AddonMessagesPage,
} from '../../services/messages-records';
import { AddonMessagesSentData, AddonMessagesSync } from '../../services/messages-sync';
import {
  AddonMessagesPart,
  AddonMessagesShownMessage,
  isOnSite,
  markSent,
  newestOf,
  takePart,
  withPending,
} from '../../services/shown-messages';
import { getStanding, hasRequestBy } from '../../services/standing';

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

/** A conversation as far as it has been read: who takes part, and what they wrote. The page shows it. */
export class AddonMessagesOpenConversation {
  readonly conversation = signal<AddonMessagesConversation | undefined>(undefined, { equal: isSame });
  readonly otherMember = signal<AddonMessagesMember | undefined>(undefined, { equal: isSame });
  readonly members = signal<ReadonlyMap<number, AddonMessagesMember>>(new Map(), {
    equal: (a, b) => isSame([...a], [...b]),
  });
  readonly messages = signal<readonly AddonMessagesShownMessage[]>([], {
    equal: (a, b) => a.length === b.length && a.every((message, index) => message === b[index]),
  });
  readonly canLoadMore = signal(false);

  /** The first message to somebody gives the conversation its number. */
  readonly id = linkedSignal(() => this.givenId());
  private readonly personId = computed(() => this.conversation()?.userid ?? this.otherMember()?.id ?? this.userId());
  readonly isGroup = computed(
    () => this.conversation()?.type === AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_GROUP,
  );
  readonly isSelf = computed(() => !this.isGroup() && this.personId() === this.currentUserId);
  readonly title = computed(
    () => this.conversation()?.name || CoreTextUtils.instance.escapeHTML(this.otherMember()?.fullname ?? ''),
  );

  readonly standing = computed(() => getStanding(this.otherMember(), this.currentUserId));
  /** The other one waits for an answer. */
  readonly hasAsked = computed(() => hasRequestBy(this.otherMember(), this.otherMember()?.id));
  readonly canBecomeContact = computed(() => {
    const other = this.otherMember();
    return (
      this.groupMessagingEnabled &&
      !!other &&
      !other.iscontact &&
      !this.hasAsked() &&
      !hasRequestBy(other, this.currentUserId)
    );
  });

  /** The site still counts something here as unread. */
  hasUnread = false;

  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();
  private readonly groupMessagingEnabled = AddonMessages.instance.isGroupMessagingEnabled();
  /** One fetch at a time: an earlier answer must not come after a later one. */
  private readonly fetches = new KeyedLock();
  private readonly deleted = new Set<number>();
  /** The other one may stand otherwise to the user than is shown. */
  private isUnsure = false;
  /** What the device keeps of the conversation lacks something that was sent or deleted here. */
  private isOutdated = false;

  /** One of the two is there: the number of the conversation, or of the person it is with. */
  constructor(
    private readonly givenId: Signal<number | undefined>,
    private readonly userId: Signal<number | undefined>,
  ) {}

  where(): AddonMessagesPlace {
    return { conversationId: this.id(), userId: this.isGroup() ? undefined : this.personId() };
  }

  // Reading

  /** Shows it as it was when one left it last. False when that was too long ago. */
  takeAsLeft(): boolean {
    const left = LEFT.get(this.nameOfPlace());
    if (left) {
      this.conversation.set(left.conversation);
      this.otherMember.set(left.otherMember);
      this.members.set(left.members);
      this.messages.set(left.messages);
      this.id.set(this.givenId() ?? left.conversation?.id);
      this.canLoadMore.set(left.messages.length === AddonMessagesProvider.LIMIT_MESSAGES);
    }
    return !!left;
  }

  /** What the device has. */
  async readKnown(): Promise<void> {
    await ignoreErrors(this.exclusively(() => this.readAll({ readingStrategy: ReadingStrategy.OnlyCache })));
  }

  readFromSite(): Promise<void> {
    return this.exclusively(() => this.readAll({}));
  }

  /** The page before those that are there. */
  async readPrevious(): Promise<void> {
    await this.exclusively(async () => {
      const asked = this.messages();
      this.take({ messages: await this.getMessages(1, asked.filter(isOnSite).length), asked });
    });
  }

  /** @param together What is shown at the same time: the screen changes once. */
  async readDetails(options: CoreReadOptions = {}, together?: Promise<unknown>): Promise<void> {
    const { conversation, otherMember } = await (this.groupMessagingEnabled
      ? this.findConversation(options)
      : this.findPerson(options));
    await (together && ignoreErrors(together));
    this.conversation.set(conversation);
    this.otherMember.set(otherMember);
    this.hasUnread ||= !!conversation?.unreadcount;
    this.id.update((id) => id ?? conversation?.id);
  }

  /** Something was changed between the two, or perhaps not: the site tells, at the latest with the next poll. */
  async memberChanged(): Promise<void> {
    this.isUnsure = true;
    await this.readDetails({ readingStrategy: ReadingStrategy.OnlyNetwork });
    this.isUnsure = false;
  }

  async readPending(): Promise<void> {
    const pending = await AddonMessagesOffline.instance.getPendingMessages(this.where(), this.siteId);
    this.messages.update((messages) => withPending(messages, pending));
  }

  /** Finds out whether something has changed, and shows it. Gives what others have written, the newest last. */
  readNews(): Promise<AddonMessagesMessage[]> {
    return this.exclusively(async () => {
      if (!(await this.hasBegun()) || (!this.isOutdated && !(await this.hasNews()))) {
        return [];
      }
      this.isOutdated = false;
      const arrived = await this.readNewest({ readingStrategy: ReadingStrategy.OnlyNetwork });
      this.hasUnread ||= arrived.length > 0;
      return arrived;
    });
  }

  /** Sends what waits. */
  async sendWaiting(): Promise<void> {
    if (this.messages().some(({ pending, refusal }) => pending && refusal === undefined)) {
      for (const item of await AddonMessagesOffline.instance.getItems(this.where(), this.siteId)) {
        await AddonMessagesSync.instance.syncIfNeeded(item, this.siteId);
      }
      await this.readPending();
    }
  }

  async markAsRead(): Promise<void> {
    this.hasUnread = false;
    try {
      if (this.groupMessagingEnabled) {
        await AddonMessages.instance.markAllConversationMessagesRead(this.id() ?? 0, this.siteId);
      } else {
        const isUnread = ({ useridfrom, read }: AddonMessagesMessage) =>
          useridfrom !== this.currentUserId && read === 0;
        await AddonMessagesOlder.instance.markRead(this.messages().filter(isUnread), this.siteId);
      }
      CoreEvents.trigger(AddonMessagesProvider.READ_CHANGED_EVENT, this.where(), this.siteId);
    } catch {
      // With the next poll.
      this.hasUnread = true;
    }
  }

  /** The page closes. */
  leave(): void {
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
    if (this.isOutdated) {
      void ignoreErrors(this.getMessages(1, 0, { readingStrategy: ReadingStrategy.OnlyNetwork }));
    }
  }

  // Writing

  /** Shows a message that is on its way. */
  add(key: string, text: string): void {
    const written: AddonMessagesShownMessage = {
      id: -Date.now(),
      key,
      useridfrom: this.currentUserId,
      text,
      timecreated: Date.now(),
      sending: true,
      after: newestOf(this.messages()),
    };
    this.messages.update((messages) => [...messages, written]);
  }

  takeOut(key: string): void {
    this.messages.update((messages) => messages.filter((message) => message.key !== key));
  }

  /** What hasn't reached the site waits. */
  async readWaiting(key: string): Promise<void> {
    this.messages.update((messages) =>
      messages.map((message) =>
        message.key === key && message.sending ? { ...message, sending: false, pending: true } : message,
      ),
    );
    await this.readPending();
  }

  messageSent({ key, message, conversationId, userId }: AddonMessagesSentData): void {
    const isHere = userId ? userId === this.personId() : conversationId === this.id();
    if (!isHere) {
      return;
    }
    this.messages.update((messages) => markSent(messages, key, message));
    this.isOutdated = true;
    if (conversationId && !this.id()) {
      this.id.set(conversationId);
      void ignoreErrors(this.readDetails());
    }
  }

  /** It is gone from the screen at once, and comes back when that fails. */
  async delete(message: AddonMessagesShownMessage): Promise<void> {
    const before = this.messages();
    this.deleted.add(message.id);
    this.takeOut(message.key);
    try {
      if (message.pending) {
        await AddonMessagesOffline.instance.deleteMessage(this.where(), message.key, this.siteId);
      } else {
        await makeSure(AddonMessages.instance.deleteMessage(message, this.siteId), () => this.isGone(message, before));
      }
    } catch (error) {
      this.deleted.delete(message.id);
      if (message.pending) {
        await this.readPending();
      } else {
        this.take({ messages: [message], asked: [] });
      }
      throw error;
    }
    this.isOutdated = true;
    CoreEvents.trigger(AddonMessagesProvider.UPDATE_CONVERSATION_LIST_EVENT, {}, this.siteId);
  }

  private async isGone({ id }: AddonMessagesMessage, shown: readonly AddonMessagesShownMessage[]): Promise<boolean> {
    // Others may have been written or deleted since.
    const newer = shown.filter((message) => isOnSite(message) && message.id > id).length;
    const from = Math.max(0, newer - AddonMessagesProvider.LIMIT_MESSAGES / 2);
    const { messages } = await this.readPage(from, { readingStrategy: ReadingStrategy.OnlyNetwork });
    return !messages.some((message) => message.id === id);
  }

  // The ways to the site

  private exclusively<T>(work: () => Promise<T>): Promise<T> {
    return this.fetches.run('', work);
  }

  private nameOfPlace(): string {
    return [this.siteId, this.givenId(), this.userId()].join(' ');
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
      const asked = this.messages();
      this.take({ messages: await this.getMessages(pages, AddonMessagesProvider.LIMIT_MESSAGES, options), asked });
    }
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
      if (!conversation || options.readingStrategy === ReadingStrategy.OnlyNetwork) {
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
    return { otherMember: { ...person, id: userId, fullname, isblocked: isblocked ?? this.otherMember()?.isblocked } };
  }

  /** Pages of messages, the newest first. */
  private async getMessages(
    pagesToLoad: number,
    limitFrom = 0,
    options: CoreReadOptions = {},
  ): Promise<AddonMessagesMessage[]> {
    const page = await this.readPage(limitFrom, options);
    this.members.update((members) => new Map([...members, ...page.members.map((one) => [one.id, one] as const)]));
    if (pagesToLoad > 1 && page.canLoadMore) {
      const next = limitFrom + AddonMessagesProvider.LIMIT_MESSAGES;
      return [...page.messages, ...(await this.getMessages(pagesToLoad - 1, next, options))];
    }
    this.canLoadMore.set(page.canLoadMore);
    return page.messages;
  }

  /** Reads the newest page and shows it. Gives what others have written since the last time, the newest last. */
  private async readNewest(options: CoreReadOptions): Promise<AddonMessagesMessage[]> {
    const couldLoadMore = this.canLoadMore();
    const asked = this.messages();
    const messages = await this.getMessages(1, 0, options);
    // Otherwise the device may have answered, with what the conversation was once.
    const isNow = options.readingStrategy === ReadingStrategy.OnlyNetwork;
    const isStart = isNow && !this.canLoadMore();
    const shown = this.messages().filter(isOnSite);
    const known = new Set(shown.map(({ id }) => id));
    if (shown.length && this.canLoadMore() && !messages.some(({ id }) => known.has(id))) {
      // So much has been written that some of it lies between the two: one comes to the older ones again by scrolling.
      this.messages.update((all) => all.filter((message) => !isOnSite(message)));
    } else if (shown.length > AddonMessagesProvider.LIMIT_MESSAGES) {
      // What older pages said still holds.
      this.canLoadMore.set(couldLoadMore);
    }
    return this.take({ messages, asked, isEnd: isNow, isStart });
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

  /** Shows what was read. Gives what others have written since. */
  private take({ messages, ...part }: AddonMessagesPart): AddonMessagesMessage[] {
    const fromSite = messages.filter(({ id, pending }) => !pending && !this.deleted.has(id));
    const taken = takePart(this.messages(), { ...part, messages: fromSite }, this.currentUserId);
    const pending = messages.filter((message): message is AddonMessagesShownMessage => !!message.pending);
    this.messages.set(pending.length ? withPending(taken.messages, pending) : taken.messages);
    this.hasUnread ||= fromSite.some(({ useridfrom, read }) => useridfrom !== this.currentUserId && read === 0);
    return taken.arrived;
  }

  /** Where nobody has written yet, the other one may be the first, or let the user write at last. */
  private async hasBegun(): Promise<boolean> {
    const waitsForOther = ['requested', 'stranger', 'unable'].includes(this.standing());
    const isNew = this.groupMessagingEnabled && !this.id();
    if (this.isUnsure) {
      await this.memberChanged();
    }
    const options = { siteId: this.siteId };
    if (waitsForOther || (isNew && (await AddonMessages.instance.getConversationWith(this.userId() ?? 0, options)))) {
      await this.readDetails();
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
}

/** An answer that says nothing new changes nothing on the screen. */
function isSame(a: unknown, b: unknown): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}
