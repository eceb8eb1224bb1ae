import { Injectable } from '@angular/core';
import { CoreWSError, CoreWSErrorSource } from '@/classes/errors';
import type { CoreSite, CoreSiteRequestPreSets } from '@/classes/site';
import type { CoreNotificationComponent } from '@/core/settings/services/notification-processors';
import { CoreUser } from '@/features/user';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import type { CoreListPage } from '@/services/sites/screen-list';
import { makeSure } from '@/services/sync/lost-answer';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreStatusAnswer, checkStatus, errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { AddonMessagesOffline, AddonMessagesPlace } from './messages-offline';
import type {
  AddonMessagesConversation,
  AddonMessagesCounts,
  AddonMessagesFoundUsers,
  AddonMessagesHit,
  AddonMessagesMember,
  AddonMessagesMemberInfoChangedData,
  AddonMessagesMessage,
  AddonMessagesPage,
  AddonMessagesSection,
} from './messages-records';
import {
  GROUP,
  INDIVIDUAL,
  WSConversation,
  WSCounts,
  WSFoundMessage,
  WSFoundUser,
  WSMessage,
  WSSentMessage,
  readConversation,
  readCounts,
  readFoundMessage,
  readFoundUser,
  readMessage,
} from './messages-ws';
import { hasRequestBy } from './standing';

const ROOT = 'AddonMessages:';

export interface AddonMessagesReadMessagesOptions extends CoreReadOptions {
  /** Those that wait on the device are left out. */
  excludePending?: boolean;
  /** How many messages the caller has already. */
  limitFrom?: number;
  /** The other one, if it isn't a group. What was written before the conversation had a number is theirs too. */
  userId?: number;
}

/** How and from whom messages reach the user. */
export interface AddonMessagesPreferences {
  components: CoreNotificationComponent[];
  /** The user wants no notifications at all. */
  disableall: boolean;
  /** One of `MESSAGE_PRIVACY_...`; on old sites 1 for contacts only, 0 for everybody. */
  blocknoncontacts: number;
}

/** Conversations, the people in them, and what is said. Operations without a site work on the current one. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesProvider {
  /** Milliseconds after which an open conversation asks for what is new. */
  static readonly POLL_INTERVAL = 5000;
  static readonly LIMIT_MESSAGES = 50;
  static readonly LIMIT_CONVERSATIONS = 25;
  static readonly LIMIT_CONTACTS = 50;
  static readonly LIMIT_INITIAL_USER_SEARCH = 3;
  static readonly LIMIT_SEARCH = 50;
  /** How many of the newest messages tell whether there is something new. */
  static readonly LIMIT_PROBE = 3;

  static readonly MESSAGE_PRIVACY_COURSEMEMBER = 0;
  static readonly MESSAGE_PRIVACY_ONLYCONTACTS = 1;
  static readonly MESSAGE_PRIVACY_SITE = 2;

  static readonly MESSAGE_CONVERSATION_TYPE_INDIVIDUAL = INDIVIDUAL;
  static readonly MESSAGE_CONVERSATION_TYPE_GROUP = GROUP;

  static readonly NOTIFICATION_PREFERENCES_KEY = 'message_provider_tavlin_instantmessage';

  /** How many requests wait for the user's answer: `{ count }`. */
  static readonly CONTACT_REQUESTS_COUNT_EVENT = 'addon_messages_contact_requests_count';
  /** Somebody was blocked or unblocked, or has become a contact. Carries an `AddonMessagesMemberInfoChangedData`. */
  static readonly MEMBER_INFO_CHANGED_EVENT = 'addon_messages_member_info_changed';
  /** Asks the lists of older sites to open a conversation. Carries an `AddonMessagesSplitViewLoadData`. */
  static readonly SPLIT_VIEW_LOAD_EVENT = 'addon_messages_split_view_load';
  /** Carries an `AddonMessagesNewMessageData`. */
  static readonly NEW_MESSAGE_EVENT = 'addon_messages_new_message';
  /** Carries an `AddonMessagesReadChangedData`. */
  static readonly READ_CHANGED_EVENT = 'addon_messages_read_changed';
  /** Something in a conversation was deleted, or no longer waits: lists read again. */
  static readonly UPDATE_CONVERSATION_LIST_EVENT = 'addon_messages_update_conversation_list';
  /** The numbers of unread conversations are others than before: `AddonMessagesCounts`. */
  static readonly UNREAD_COUNTS_EVENT = 'addon_messages_unread_counts';

  /** Whether the current site has conversations, also of several people. */
  isGroupMessagingEnabled(): boolean {
    return CoreSites.instance.wsAvailableInCurrentSite('core_message_get_conversations');
  }

  canWriteToOneself(): boolean {
    return CoreSites.instance.wsAvailableInCurrentSite('core_message_get_self_conversation');
  }

  // Conversations

  /** A page of a section of the list, those with the latest messages first. */
  async getConversations(
    section: AddonMessagesSection,
    limitFrom = 0,
    options: CoreReadOptions = {},
  ): Promise<CoreListPage<AddonMessagesConversation>> {
    const limit = AddonMessagesProvider.LIMIT_CONVERSATIONS;
    const key = preSets(`conversations:${section}:${limitFrom}`, options);
    const conversations = await this.readConversations(section, limitFrom, limit + 1, key, options.siteId);
    return { items: conversations.slice(0, limit), canLoadMore: conversations.length > limit };
  }

  /** The first of a section: a small question, to be asked again and again. */
  async getNewestConversation(
    section: AddonMessagesSection,
    siteId?: string,
  ): Promise<AddonMessagesConversation | undefined> {
    return (await this.readConversations(section, 0, 1, FRESH, siteId))[0];
  }

  private async readConversations(
    section: AddonMessagesSection,
    from: number,
    limit: number,
    options: CoreSiteRequestPreSets,
    siteId?: string,
  ): Promise<AddonMessagesConversation[]> {
    const site = await CoreSites.instance.getSite(siteId);
    const { conversations } = await site.read<{ conversations: WSConversation[] }>(
      'core_message_get_conversations',
      {
        userid: site.getUserId(),
        limitfrom: from,
        limitnum: limit,
        favourites: section === 'favourites' ? 1 : 0,
        ...(section === 'group' && { type: GROUP }),
        ...(section === 'individual' && {
          type: INDIVIDUAL,
          ...(site.wsAvailable('core_message_get_self_conversation') && { mergeself: 1 }),
        }),
      },
      options,
    );
    return conversations.map((answer) => readConversation(answer, site.getUserId()));
  }

  async getConversationCounts(options: CoreReadOptions = {}): Promise<AddonMessagesCounts> {
    const site = await CoreSites.instance.getSite(options.siteId);
    return readCounts(
      await site.read<WSCounts>(
        'core_message_get_conversation_counts',
        { userid: site.getUserId() },
        preSets('counts', options),
      ),
    );
  }

  /** How many conversations of each section have something new. */
  async getUnreadConversationCounts(options: CoreReadOptions = {}): Promise<AddonMessagesCounts> {
    const site = await CoreSites.instance.getSite(options.siteId);
    return readCounts(
      await site.read<WSCounts>(
        'core_message_get_unread_conversation_counts',
        { userid: site.getUserId() },
        preSets('unread', options),
      ),
    );
  }

  /** What the lists on the device tell of a conversation that was never opened. */
  async findInLists(
    { conversationId, userId }: AddonMessagesPlace,
    siteId?: string,
  ): Promise<AddonMessagesConversation | undefined> {
    const options = { siteId, readingStrategy: ReadingStrategy.OnlyCache };
    const sections = ['favourites', 'group', 'individual'] as const;
    const lists = await Promise.all(
      sections.map((section) => ignoreErrors(this.getConversations(section, 0, options))),
    );
    return lists
      .flatMap((list) => list?.items ?? [])
      .find(({ id, userid }) => (conversationId ? id === conversationId : userid === userId));
  }

  async getConversation(conversationId: number, options: CoreReadOptions = {}): Promise<AddonMessagesConversation> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const answer = await site.read<WSConversation>(
      'core_message_get_conversation',
      { userid: site.getUserId(), conversationid: conversationId, ...DETAILS },
      preSets(`conversation:${conversationId}`, options),
    );
    return readConversation(answer, site.getUserId());
  }

  /** The conversation with somebody, oneself included. Undefined when nobody has written yet. */
  async getConversationWith(
    userId: number,
    options: CoreReadOptions = {},
  ): Promise<AddonMessagesConversation | undefined> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const me = site.getUserId();
    const key = preSets(`with:${userId}`, options);
    if (userId === me) {
      const own = { userid: me, messagelimit: 1 };
      return readConversation(await site.read<WSConversation>('core_message_get_self_conversation', own, key), me);
    }
    try {
      const answer = await site.read<WSConversation>(
        'core_message_get_conversation_between_users',
        { userid: me, otheruserid: userId, ...DETAILS },
        { ...key, cacheErrors: [NO_CONVERSATION] },
      );
      return readConversation(answer, me);
    } catch (error) {
      if (errorCodeOf(error) === NO_CONVERSATION) {
        return undefined;
      }
      throw error;
    }
  }

  /** What the site tells of a person, and whether the user may write to them. */
  async getMemberInfo(userId: number, options: CoreReadOptions = {}): Promise<AddonMessagesMember | undefined> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const [member] = await site.read<AddonMessagesMember[]>(
      'core_message_get_member_info',
      { referenceuserid: site.getUserId(), userids: [userId], includecontactrequests: 1, includeprivacyinfo: 1 },
      preSets(`member:${userId}`, options),
    );
    return member;
  }

  /** Who takes part in a conversation. */
  async getConversationMembers(
    conversationId: number,
    limitFrom = 0,
    options: CoreReadOptions = {},
  ): Promise<CoreListPage<AddonMessagesMember>> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const limit = AddonMessagesProvider.LIMIT_CONTACTS;
    const members = await site.read<AddonMessagesMember[]>(
      'core_message_get_conversation_members',
      { userid: site.getUserId(), conversationid: conversationId, limitfrom: limitFrom, limitnum: limit + 1 },
      preSets(`members:${conversationId}:${limitFrom}`, options),
    );
    return { items: members.slice(0, limit), canLoadMore: members.length > limit };
  }

  // Messages

  /** A page of a conversation, the newest first; with the first one also what waits on the device. */
  async getConversationMessages(
    conversationId: number,
    { excludePending, limitFrom = 0, userId, ...options }: AddonMessagesReadMessagesOptions = {},
  ): Promise<AddonMessagesPage> {
    const limit = AddonMessagesProvider.LIMIT_MESSAGES;
    const [{ messages, members }, waiting] = await Promise.all([
      this.readMessages(conversationId, limitFrom, limit + 1, options),
      limitFrom || excludePending
        ? []
        : AddonMessagesOffline.instance.getPendingMessages({ conversationId, userId }, options.siteId),
    ]);
    return {
      messages: [...waiting.toReversed(), ...messages.slice(0, limit)],
      members,
      canLoadMore: messages.length > limit,
    };
  }

  /** The few newest messages: a small question, to be asked again and again. */
  async getNewestMessages(conversationId: number, siteId?: string): Promise<AddonMessagesMessage[]> {
    const { LIMIT_PROBE } = AddonMessagesProvider;
    return (await this.readMessages(conversationId, 0, LIMIT_PROBE, { siteId }, FRESH)).messages;
  }

  private async readMessages(
    conversationId: number,
    from: number,
    limit: number,
    options: CoreReadOptions,
    more: CoreSiteRequestPreSets = {},
  ): Promise<{ messages: AddonMessagesMessage[]; members: AddonMessagesMember[] }> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const { messages, members } = await site.read<{ messages: WSMessage[]; members: AddonMessagesMember[] }>(
      'core_message_get_conversation_messages',
      { currentuserid: site.getUserId(), convid: conversationId, limitfrom: from, limitnum: limit, newest: 1 },
      { ...preSets(`messages:${conversationId}:${from}`, options), ...more },
    );
    return { messages: messages.map(readMessage), members };
  }

  /** Fails with the site's reason when it refuses. */
  async sendToConversation(conversationId: number, html: string, siteId?: string): Promise<AddonMessagesMessage> {
    const site = await CoreSites.instance.getSite(siteId);
    const [message] = await site.write<WSMessage[]>(
      'core_message_send_messages_to_conversation',
      {
        conversationid: conversationId,
        messages: [{ text: html, textformat: 1 }],
      },
      UNCACHED,
    );
    return readMessage(message);
  }

  /** The same to a person, also to one with whom there is no conversation yet. */
  async sendToUser(
    userId: number,
    html: string,
    siteId?: string,
  ): Promise<{ message: AddonMessagesMessage; conversationId?: number }> {
    const site = await CoreSites.instance.getSite(siteId);
    const [{ msgid, errormessage, conversationid, text, timecreated }] = await site.write<WSSentMessage[]>(
      'core_message_send_instant_messages',
      { messages: [{ touserid: userId, text: html, textformat: 1 }] },
      UNCACHED,
    );
    if (msgid < 0) {
      throw new CoreWSError({ message: errormessage, errorcode: 'messagerefused' });
    }
    const time = timecreated ? timecreated * 1000 : Date.now();
    const message = { id: msgid, useridfrom: site.getUserId(), text: text ?? html, timecreated: time };
    return { message, conversationId: conversationid };
  }

  /** For the user alone. */
  async deleteMessage({ id, read = 1 }: AddonMessagesMessage, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    checkStatus(
      await site.write<CoreStatusAnswer>(
        'core_message_delete_message',
        {
          messageid: id,
          userid: site.getUserId(),
          read,
        },
        UNCACHED,
      ),
    );
  }

  /** The user has seen all of a conversation. */
  async markAllConversationMessagesRead(conversationId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write(
      'core_message_mark_all_conversation_messages_as_read',
      { userid: site.getUserId(), conversationid: conversationId },
      { ...UNCACHED, responseExpected: false },
    );
  }

  // People

  async getUserContacts(limitFrom = 0, options: CoreReadOptions = {}): Promise<CoreListPage<AddonMessagesMember>> {
    return this.readPeople('core_message_get_user_contacts', 'contacts', limitFrom, options);
  }

  /** Who would like to be a contact of the user. */
  async getContactRequests(limitFrom = 0, options: CoreReadOptions = {}): Promise<CoreListPage<AddonMessagesMember>> {
    return this.readPeople('core_message_get_contact_requests', 'requests', limitFrom, options);
  }

  private async readPeople(
    method: string,
    key: string,
    limitFrom: number,
    options: CoreReadOptions,
  ): Promise<CoreListPage<AddonMessagesMember>> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const limit = AddonMessagesProvider.LIMIT_CONTACTS;
    const people = await site.read<AddonMessagesMember[]>(
      method,
      { userid: site.getUserId(), limitfrom: limitFrom, limitnum: limit + 1 },
      preSets(`${key}:${limitFrom}`, options),
    );
    return { items: people.slice(0, limit), canLoadMore: people.length > limit };
  }

  /** Also tells all who show the number. */
  async getContactRequestsCount(siteId?: string, options: CoreReadOptions = {}): Promise<number> {
    const site = await CoreSites.instance.getSite(siteId);
    const count = await site.read<number>(
      'core_message_get_received_contact_requests_count',
      { userid: site.getUserId() },
      { ...preSets('requestscount', options), typeExpected: 'number' },
    );
    CoreEvents.trigger(AddonMessagesProvider.CONTACT_REQUESTS_COUNT_EVENT, { count }, site.getId());
    return count;
  }

  async blockContact(userId: number, siteId?: string): Promise<void> {
    await this.setBlocked(userId, true, siteId);
  }

  async unblockContact(userId: number, siteId?: string): Promise<void> {
    await this.setBlocked(userId, false, siteId);
  }

  private async setBlocked(userId: number, blocked: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const me = site.getUserId();
    const [method, data] = site.wsAvailable('core_message_block_user')
      ? blocked
        ? ['core_message_block_user', { userid: me, blockeduserid: userId }]
        : ['core_message_unblock_user', { userid: me, unblockeduserid: userId }]
      : [`core_message_${blocked ? 'block' : 'unblock'}_contacts`, { userids: [userId] }];
    const change = { userId, ...(blocked ? { userBlocked: true } : { userUnblocked: true }) };
    await this.changeMember(
      site.write(method, data, { responseExpected: false }),
      change,
      site,
      ({ isblocked }) => !!isblocked === blocked,
    );
  }

  async createContactRequest(userId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const asking = site.write<{ warnings?: CoreWSErrorSource[] }>('core_message_create_contact_request', {
      userid: site.getUserId(),
      requesteduserid: userId,
    });
    await this.changeMember(
      asking.then(({ warnings }) => {
        if (warnings?.length) {
          throw new CoreWSError(warnings[0]);
        }
      }),
      { userId, contactRequest: true },
      site,
      (member) => !!member.iscontact || hasRequestBy(member, site.getUserId()),
    );
  }

  async confirmContactRequest(userId: number, siteId?: string): Promise<void> {
    await this.answerContactRequest('confirm', userId, siteId);
  }

  async declineContactRequest(userId: number, siteId?: string): Promise<void> {
    await this.answerContactRequest('decline', userId, siteId);
  }

  private async answerContactRequest(answer: 'confirm' | 'decline', userId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const data = { userid: userId, requesteduserid: site.getUserId() };
    try {
      await this.changeMember(
        site.write(`core_message_${answer}_contact_request`, data, { responseExpected: false }),
        { userId, contactRequest: true },
        site,
        (member) => (answer === 'confirm' ? !!member.iscontact : !hasRequestBy(member, userId)),
      );
    } finally {
      void ignoreErrors(this.getContactRequestsCount(site.getId()));
    }
  }

  /** All who show the person read again, also after a failure: the site may have gone on. */
  private async changeMember(
    work: Promise<unknown>,
    change: AddonMessagesMemberInfoChangedData,
    site: CoreSite,
    isMade: (member: AddonMessagesMember) => boolean,
  ): Promise<void> {
    const options = { siteId: site.getId(), readingStrategy: ReadingStrategy.OnlyNetwork };
    let told = change;
    try {
      await makeSure(work, async () => {
        const member = await this.getMemberInfo(change.userId, options);
        return !!member && isMade(member);
      });
    } catch (error) {
      told = { userId: change.userId };
      throw error;
    } finally {
      CoreEvents.trigger(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, told, site.getId());
    }
  }

  // Search

  /** Both limits hold for each of the two lists. */
  async searchUsers(
    query: string,
    limitFrom = 0,
    limitNum = AddonMessagesProvider.LIMIT_SEARCH,
    siteId?: string,
  ): Promise<AddonMessagesFoundUsers> {
    const site = await CoreSites.instance.getSite(siteId);
    const { contacts, noncontacts } = await site.read<{ contacts: WSFoundUser[]; noncontacts: WSFoundUser[] }>(
      'core_message_message_search_users',
      { userid: site.getUserId(), search: query, limitfrom: limitFrom, limitnum: limitNum + 1 },
      FRESH,
    );
    return {
      contacts: contacts.slice(0, limitNum).map(readFoundUser),
      nonContacts: noncontacts.slice(0, limitNum).map(readFoundUser),
      canLoadMoreContacts: contacts.length > limitNum,
      canLoadMoreNonContacts: noncontacts.length > limitNum,
    };
  }

  /** @param userId Whose messages; the user's own by default. */
  async searchMessages(
    query: string,
    userId?: number,
    limitFrom = 0,
    siteId?: string,
  ): Promise<{ messages: AddonMessagesHit[]; canLoadMore: boolean }> {
    const site = await CoreSites.instance.getSite(siteId);
    const limit = AddonMessagesProvider.LIMIT_SEARCH;
    const { contacts } = await site.read<{ contacts: WSFoundMessage[] }>(
      'core_message_data_for_messagearea_search_messages',
      { userid: userId ?? site.getUserId(), search: query, limitfrom: limitFrom, limitnum: limit + 1 },
      FRESH,
    );
    return { messages: contacts.slice(0, limit).map(readFoundMessage), canLoadMore: contacts.length > limit };
  }

  // Preferences

  async getMessagePreferences(options: CoreReadOptions = {}): Promise<AddonMessagesPreferences> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const { preferences, blocknoncontacts } = await site.read<{
      preferences: Omit<AddonMessagesPreferences, 'blocknoncontacts'>;
      blocknoncontacts: number;
    }>(
      'core_message_get_user_message_preferences',
      { userid: site.getUserId() },
      { cacheKey: `${ROOT}preferences`, ...getReadingStrategyPreSets(options.readingStrategy) },
    );
    return { ...preferences, blocknoncontacts };
  }

  async saveContactablePrivacy(value: number, siteId?: string): Promise<void> {
    await CoreUser.instance.setUserPreferences({ message_blocknoncontacts: value }, siteId);
  }
}

export class AddonMessages extends makeSingleton(AddonMessagesProvider) {}

const NO_CONVERSATION = 'errorconversationdoesnotexist';
const DETAILS = { includecontactrequests: 1, includeprivacyinfo: 1, memberlimit: 2, messagelimit: 1 };
/** Messages, and the numbers of unread ones, are read anew each time: all else that the app has read stays fresh. */
const UNCACHED: CoreSiteRequestPreSets = { changesNothing: true };
const FRESH: CoreSiteRequestPreSets = { getFromCache: false, saveToCache: false, emergencyCache: false };

/** Others write at any time: without a wish of the caller, an old answer only counts when the site can't be asked. */
function preSets(
  key: string,
  { readingStrategy = ReadingStrategy.PreferNetwork }: CoreReadOptions,
): CoreSiteRequestPreSets {
  return { cacheKey: ROOT + key, ...getReadingStrategyPreSets(readingStrategy) };
}
