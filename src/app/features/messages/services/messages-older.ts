/*
 * Reads and marks messages on sites that know just two directions between two people, and turns
 * the answers into the records that the newer conversations use too. `read` asks for one direction
 * and one state, read or unread; the discussion methods ask it several times, put the lists
 * together and sort them with `newestFirst`. The list of discussions also takes in the contacts,
 * for pictures and missing names, and what waits on the device. Nothing is kept here between
 * calls: each one looks up its site, and `preSets` names the cache entries for the reads that
 * follow a reading strategy. The site gives seconds, the records hold milliseconds.
 */
import { Injectable } from '@angular/core';
import type { CoreSiteRequestPreSets } from '@/classes/site';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonMessagesProvider } from './messages';
import { AddonMessagesOffline } from './messages-offline';
import type { AddonMessagesMember, AddonMessagesMessage, AddonMessagesPage } from './messages-records';

/** The last message between the user and somebody else. */
export interface AddonMessagesDiscussion {
  fullname: string;
  profileimageurl?: string;
  showonlinestatus?: boolean;
  /**
   * True as soon as one fetched message from the other one is unread, even if the user wrote the
   * last one.
   */
  unread?: boolean;
  /** The message waits on the device. */
  pending?: boolean;
  message: {
    /** The other one. */
    user: number;
    /** HTML */
    message: string;
    /** In milliseconds. */
    timecreated: number;
  };
}

/** The kinds of contacts that old sites know, in their order. */
export const CONTACT_TYPES = ['online', 'offline', 'blocked', 'strangers', 'search'] as const;
export type AddonMessagesContactType = (typeof CONTACT_TYPES)[number];

export interface AddonMessagesContact extends AddonMessagesMember {
  unread?: number;
}

export type AddonMessagesContactsByType = Partial<Record<AddonMessagesContactType, AddonMessagesContact[]>>;

interface OldMessage {
  id: number;
  useridfrom: number;
  useridto: number;
  text: string;
  /**
   * In seconds; whoever hands it on multiplies it by 1000.
   */
  timecreated: number;
  userfromfullname: string;
  usertofullname: string;
}

/**
 * The flag isn't part of the answer: `read` adds it from the question it asked.
 */
type ReadMessage = OldMessage & { read: 0 | 1 };

const ROOT = 'AddonMessages:old:';

/** With whom one has talked is told only by the messages themselves. */
const MESSAGES_OF_LIST = 500;

/** Messages on sites that have no conversations, only messages from one person to another. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesOlderProvider {
  /** What two people have said, the newest first. */
  async getDiscussion(userId: number, limitFrom = 0, options: CoreReadOptions = {}): Promise<AddonMessagesPage> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const me = site.getUserId();
    const limit = AddonMessagesProvider.LIMIT_MESSAGES;
    // The site counts each direction, and what was read, by itself.
    const count = limitFrom + limit + 1;
    // Any of the four lists may hold the whole page, so each is asked from its start. Were the
    // limit 50 and `limitFrom` 100, each would give up to 151; the merged list is cut from 100 to
    // 150, and a 151st message means that there are older ones.
    const lists = await Promise.all([
      this.read(userId, me, 1, count, options),
      this.read(userId, me, 0, count, options),
      this.read(me, userId, 1, count, options),
      this.read(me, userId, 0, count, options),
    ]);
    const all = newestFirst(lists.flat());
    const [one] = all;
    // The name comes from the newest message, on whichever side of it the other one stands.
    // Without messages there is none, and `members` stays empty.
    const fullname = one && (one.useridfrom === userId ? one.userfromfullname : one.usertofullname);
    return {
      messages: all.slice(limitFrom, limitFrom + limit).map(toMessage),
      members: fullname ? [{ id: userId, fullname }] : [],
      canLoadMore: all.length > limitFrom + limit,
    };
  }

  /** The newest of what the user has not read: a small question, to be asked again and again. */
  async getUnread(userId: number, siteId?: string): Promise<AddonMessagesMessage[]> {
    const site = await CoreSites.instance.getSite(siteId);
    // `read` spreads these last, so they win over what the reading strategy sets.
    const fresh = { getFromCache: false, emergencyCache: false, saveToCache: false };
    const found = await this.read(userId, site.getUserId(), 0, AddonMessagesProvider.LIMIT_PROBE, { siteId }, fresh);
    return newestFirst(found).map(toMessage);
  }

  /** The people with whom the user has talked, the latest first. */
  async getDiscussions(options: CoreReadOptions = {}): Promise<AddonMessagesDiscussion[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const me = site.getUserId();
    const count = MESSAGES_OF_LIST;
    // Contacts only add to the rows, so their failure is swallowed; when one of the four message
    // lists fails, the whole call fails.
    const [contacts, waiting, ...lists] = await Promise.all([
      ignoreErrors(this.getContacts(options)),
      AddonMessagesOffline.instance.getLastMessages(options.siteId),
      this.read(0, me, 0, count, options),
      this.read(0, me, 1, count, options),
      this.read(me, 0, 0, count, options),
      this.read(me, 0, 1, count, options),
    ]);
    const people = new Map(
      Object.values(contacts ?? {})
        .flat()
        .map((person) => [person.id, person]),
    );
    const discussions = new Map<number, AddonMessagesDiscussion>();
    // Needs the newest first: the first message met for a person makes the row, older ones can
    // only turn `unread` on. If the user wrote at 30 and an unread message came at 20, the row
    // shows the one of 30 and is unread.
    for (const { useridfrom, useridto, read, ...message } of newestFirst(lists.flat())) {
      const isMine = useridfrom === me;
      const user = isMine ? useridto : useridfrom;
      const known = discussions.get(user);
      if (known) {
        known.unread ||= !isMine && !read;
        continue;
      }
      const person = people.get(user);
      discussions.set(user, {
        fullname: (isMine ? message.usertofullname : message.userfromfullname) || (person?.fullname ?? ''),
        profileimageurl: person?.profileimageurl ?? person?.profileimageurlsmall,
        unread: !isMine && !read,
        message: { user, message: message.text, timecreated: message.timecreated * 1000 },
      });
    }
    // A waiting message replaces the one in the row whatever their times are, but name, picture
    // and `unread` of a known row stay. Its time is in milliseconds already.
    for (const { userId = 0, text, timecreated, conversation } of waiting) {
      const known = discussions.get(userId);
      discussions.set(userId, {
        ...(known ?? { fullname: conversation.name, profileimageurl: conversation.imageurl }),
        pending: true,
        message: { user: userId, message: text, timecreated },
      });
    }
    // Setting a key again leaves it at its old place in the map, so rows with a waiting message
    // reach their place only by this sort.
    return [...discussions.values()].sort((a, b) => b.message.timecreated - a.message.timecreated);
  }

  /** Contacts, those who have written without being one, and whom the user has blocked. */
  async getContacts(options: CoreReadOptions = {}): Promise<AddonMessagesContactsByType> {
    const site = await CoreSites.instance.getSite(options.siteId);
    // Without the list of blocked people nobody is filtered out; without the contacts the call
    // fails.
    const [contacts, blocked = []] = await Promise.all([
      site.read<AddonMessagesContactsByType>('core_message_get_contacts', {}, preSets('contacts', options)),
      ignoreErrors(this.getBlocked(options)),
    ]);
    // Sites name those who are blocked among the others as well.
    const others = (people: AddonMessagesContact[]) => people.filter(({ id }) => !blocked.some((one) => one.id === id));
    // A kind that the answer leaves out becomes an empty list.
    const { online = [], offline = [], strangers = [] } = contacts;
    return { online: others(online), offline: others(offline), strangers: others(strangers), blocked };
  }

  /**
   * Goes without `preSets`, so neither a cache key nor a reading strategy applies.
   */
  async searchContacts(text: string, siteId?: string): Promise<AddonMessagesContact[]> {
    const site = await CoreSites.instance.getSite(siteId);
    const fresh = { getFromCache: false, emergencyCache: false, saveToCache: false };
    return site.read('core_message_search_contacts', { searchtext: text }, fresh);
  }

  /** Whether the site can search messages. */
  canSearchMessages(): boolean {
    return CoreSites.instance.wsAvailableInCurrentSite('core_message_data_for_messagearea_search_messages');
  }

  /**
   * Unlike in `getContacts`, a failure to read the list reaches the caller and isn't taken for
   * "not blocked".
   */
  async isBlocked(userId: number, options: CoreReadOptions = {}): Promise<boolean> {
    return (await this.getBlocked(options)).some(({ id }) => id === userId);
  }

  /**
   * Sends one request per message, all at once and with the same time in whole seconds. If one
   * fails the promise rejects, though the others may have reached the site.
   */
  async markRead(messages: readonly AddonMessagesMessage[], siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const timeread = Math.floor(Date.now() / 1000);
    const marks = messages.map(({ id }) =>
      site.write(
        'core_message_mark_message_read',
        { messageid: id, timeread },
        { responseExpected: false, changesNothing: true },
      ),
    );
    await Promise.all(marks);
  }

  /**
   * Counts conversations, not messages. 0 also stands for a site that lacks the function.
   */
  async getUnreadCount(siteId?: string): Promise<number> {
    const site = await CoreSites.instance.getSite(siteId);
    if (!site.wsAvailable('core_message_get_unread_conversations_count')) {
      return 0;
    }
    return site.read<number>(
      'core_message_get_unread_conversations_count',
      { useridto: site.getUserId() },
      { getFromCache: false, emergencyCache: false, typeExpected: 'number' },
    );
  }

  /**
   * Both callers share one cache entry; their reading strategy decides whether it is used.
   */
  private async getBlocked(options: CoreReadOptions): Promise<AddonMessagesContact[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const data = { userid: site.getUserId() };
    const answer = await site.read<{ users: AddonMessagesContact[] }>(
      'core_message_get_blocked_users',
      data,
      preSets('blocked', options),
    );
    return answer.users;
  }

  /** @param from 0 for anybody; the same for `to`. */
  private async read(
    from: number,
    to: number,
    read: 0 | 1,
    count: number,
    options: CoreReadOptions,
    more: CoreSiteRequestPreSets = {},
  ): Promise<ReadMessage[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    // `limitfrom` stays 0 because an offset has a meaning only after the lists are merged. All
    // that changes the answer is in the key, as in `messages:7:3:0:151`; without the count, a
    // short list could be taken for a longer one.
    const { messages } = await site.read<{ messages: OldMessage[] }>(
      'core_message_get_messages',
      { useridfrom: from, useridto: to, type: 'conversations', read, newestfirst: 1, limitfrom: 0, limitnum: count },
      { ...preSets(`messages:${from}:${to}:${read}:${count}`, options), ...more },
    );
    return messages.map((message) => ({ ...message, read }));
  }
}

export class AddonMessagesOlder extends makeSingleton(AddonMessagesOlderProvider) {}

/** Those that were read are numbered apart from the others: only their time tells the order. */
function newestFirst(messages: ReadMessage[]): ReadMessage[] {
  // Sorts the given array itself, so callers pass one of their own. At equal times the higher
  // number goes first: 9 before 5.
  return messages.sort((a, b) => b.timecreated - a.timecreated || b.id - a.id);
}

function toMessage({ id, useridfrom, text, timecreated, read }: ReadMessage): AddonMessagesMessage {
  return { id, useridfrom, text, timecreated: timecreated * 1000, read };
}

/**
 * Without a strategy the network is preferred.
 */
function preSets(
  key: string,
  { readingStrategy = ReadingStrategy.PreferNetwork }: CoreReadOptions,
): CoreSiteRequestPreSets {
  return { cacheKey: ROOT + key, ...getReadingStrategyPreSets(readingStrategy) };
}
