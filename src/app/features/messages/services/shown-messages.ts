import { CoreTextUtils, CoreTimeUtils } from '@/singletons/companions';
import type { AddonMessagesMember, AddonMessagesMessage } from './messages-records';

/** A message as a conversation shows it. */
export interface AddonMessagesShownMessage extends AddonMessagesMessage {
  /** Stays the same when the site gives the message its number: nothing on the screen is made anew. */
  key: string;
  /** It is on its way. */
  sending?: boolean;
  /** While it is on its way: the newest one of the site when it was written. */
  after?: number;
  /** Why the site refused it. */
  refusal?: string;
  /** It waits for an answer, perhaps only for that. What has arrived is newer than these marks. */
  known?: readonly number[];
}

/** What the site tells of the end of a conversation, or of an earlier part of it. */
export interface AddonMessagesPart {
  messages: readonly AddonMessagesMessage[];
  /** What was shown when the site was asked. */
  asked: readonly AddonMessagesShownMessage[];
  /** Nothing is newer on the site. */
  isEnd?: boolean;
  /** Nothing is older. */
  isStart?: boolean;
}

/** How a message stands among its neighbours. */
export interface AddonMessagesRow {
  message: AddonMessagesShownMessage;
  time: string;
  /** The first of a day: says which one. */
  date?: string;
  showDate: boolean;
  showUserData: boolean;
  showTail: boolean;
}

export function isOnSite(message: AddonMessagesShownMessage): boolean {
  return !message.pending && !message.sending;
}

/** The highest number that the site has given. */
export function newestOf(messages: readonly AddonMessagesShownMessage[]): number {
  return messages.reduce((newest, message) => (isOnSite(message) ? Math.max(newest, message.id) : newest), 0);
}

/**
 * Puts a part of the conversation into what is shown, the oldest first. It has all that existed between its ends when it
 * was asked for: what was shown then and isn't in it has been deleted. What has not been sent stays at the end.
 *
 * @returns Also what others have written since.
 */
export function takePart(
  shown: readonly AddonMessagesShownMessage[],
  { messages: part, asked, isEnd, isStart }: AddonMessagesPart,
  me: number,
): { messages: AddonMessagesShownMessage[]; arrived: AddonMessagesShownMessage[] } {
  const arrived = new Map(part.map((message) => [message.id, message]));
  const times = part.map(({ timecreated }) => timecreated);
  const first = isStart ? -Infinity : Math.min(...times);
  const last = isEnd ? Infinity : Math.max(...times);
  // What was on its way then may have arrived after the site had answered.
  const known = new Set(asked.filter(isOnSite).map(({ key }) => key));
  const kept: AddonMessagesShownMessage[] = [];
  for (const message of shown) {
    const newer = isOnSite(message)
      ? (arrived.get(message.id) ?? findRenumbered(message, arrived))
      : findSent(message, arrived, shown, me);
    const mayBeElsewhere =
      !isOnSite(message) || !known.has(message.key) || message.timecreated <= first || message.timecreated >= last;
    if (newer) {
      arrived.delete(newer.id);
      kept.push(isSame(message, newer) ? message : { ...newer, key: message.key });
    } else if (mayBeElsewhere) {
      kept.push(message);
    }
  }
  const added = [...arrived.values()].map((message) => ({ ...message, key: String(message.id) }));
  // Older ones come when the reader looks for them, or in place of deleted ones.
  const oldest = shown.find(isOnSite)?.timecreated ?? 0;
  return {
    messages: inOrder([...kept, ...added]),
    arrived: inOrder(added.filter(({ useridfrom, timecreated }) => useridfrom !== me && timecreated >= oldest)),
  };
}

/** The site has taken a message that was written here. */
export function markSent(
  shown: readonly AddonMessagesShownMessage[],
  key: string,
  sent: AddonMessagesMessage,
): AddonMessagesShownMessage[] {
  const others = shown.filter((message) => message.key !== key && !(isOnSite(message) && message.id === sent.id));
  return inOrder([...others, { ...sent, key }]);
}

/** With those that wait on the device, and without those that no longer do. */
export function withPending(
  shown: readonly AddonMessagesShownMessage[],
  pending: readonly AddonMessagesShownMessage[],
): AddonMessagesShownMessage[] {
  const waiting = new Map(pending.map((message) => [message.key, message]));
  const kept = shown.filter(({ pending: isPending }) => !isPending);
  // What is on its way, or has just arrived, may still be kept on the device.
  kept.forEach(({ key }) => waiting.delete(key));
  const arrived = new Set<number>();
  for (const { key, known, text, useridfrom } of waiting.values()) {
    const same = kept.find(
      (message) =>
        !!known &&
        isOnSite(message) &&
        message.useridfrom === useridfrom &&
        isNewer(message, known) &&
        !arrived.has(message.id) &&
        wordsOf(message.text) === wordsOf(text),
    );
    if (same) {
      arrived.add(same.id);
      waiting.delete(key);
    }
  }
  return inOrder([...kept, ...waiting.values()]);
}

/**
 * Rises with each message of a conversation, whatever the clock of the device says. Old sites number a message anew when
 * it is read: there only its time tells.
 */
export function markOf({ id, timecreated, read }: AddonMessagesMessage): number {
  return read === undefined ? id : timecreated;
}

/** Whether a message has come after those with these marks. */
export function isNewer(message: AddonMessagesMessage, marks: readonly number[]): boolean {
  return markOf(message) > Math.max(0, ...marks);
}

/** Asked again, the site may know a message before the answer to it is here. It must not stand there twice. */
function findSent(
  message: AddonMessagesShownMessage,
  arrived: ReadonlyMap<number, AddonMessagesMessage>,
  shown: readonly AddonMessagesShownMessage[],
  me: number,
): AddonMessagesMessage | undefined {
  if (!message.sending) {
    return undefined;
  }
  const words = wordsOf(message.text);
  const known = new Set(shown.filter(isOnSite).map(({ id }) => id));
  return [...arrived.values()]
    .filter(({ id, useridfrom }) => useridfrom === me && id > (message.after ?? 0) && !known.has(id))
    .sort((a, b) => a.id - b.id)
    .find(({ text }) => wordsOf(text) === words);
}

/** On sites without conversations a message gets another number when it is read. */
function findRenumbered(
  { read, useridfrom, timecreated, text }: AddonMessagesShownMessage,
  arrived: ReadonlyMap<number, AddonMessagesMessage>,
): AddonMessagesMessage | undefined {
  return read === 0
    ? [...arrived.values()].find(
        (one) => one.read && one.useridfrom === useridfrom && one.timecreated === timecreated && one.text === text,
      )
    : undefined;
}

function isSame(shown: AddonMessagesShownMessage, { id, text, timecreated, read }: AddonMessagesMessage): boolean {
  return (
    isOnSite(shown) &&
    shown.id === id &&
    shown.text === text &&
    shown.timecreated === timecreated &&
    shown.read === read
  );
}

function inOrder(messages: AddonMessagesShownMessage[]): AddonMessagesShownMessage[] {
  return messages.sort(
    (a, b) => Number(!isOnSite(a)) - Number(!isOnSite(b)) || a.timecreated - b.timecreated || order(a) - order(b),
  );
}

/** What waits is numbered downwards. */
function order({ id }: AddonMessagesShownMessage): number {
  return Math.abs(id);
}

/** The site cleans the markup, and makes paragraphs of its own. */
export function wordsOf(html: string): string {
  return CoreTextUtils.instance.decodeHTMLEntities(html).replace(/\s+/g, '');
}

/** Formatting a date takes longer than all else that a row needs. */
let written = new WeakMap<AddonMessagesShownMessage, { day: number; time: string }>();
let writtenIn = '';

function timesOf(message: AddonMessagesShownMessage, language: string): { day: number; time: string } {
  if (language !== writtenIn) {
    written = new WeakMap();
    writtenIn = language;
  }
  let times = written.get(message);
  if (!times) {
    const day = new Date(message.timecreated).setHours(0, 0, 0, 0);
    times = { day, time: CoreTimeUtils.instance.userDate(message.timecreated, 'core.strftimetime') };
    written.set(message, times);
  }
  return times;
}

export function arrange(
  messages: readonly AddonMessagesShownMessage[],
  members: ReadonlyMap<number, AddonMessagesMember>,
  isGroup: boolean,
  me: number,
  language = '',
): AddonMessagesRow[] {
  const rows: AddonMessagesRow[] = [];
  for (const [index, message] of messages.entries()) {
    const { day, time } = timesOf(message, language);
    const before = messages[index - 1];
    const showDate = !before || timesOf(before, language).day !== day;
    const isSameAuthor = before?.useridfrom === message.useridfrom;
    if (rows.length) {
      rows[rows.length - 1].showTail = !isSameAuthor || showDate;
    }
    rows.push({
      message,
      time,
      showDate,
      date: showDate ? CoreTimeUtils.instance.userDate(message.timecreated, 'core.strftimedayshort') : undefined,
      showUserData:
        isGroup && message.useridfrom !== me && members.has(message.useridfrom) && (!isSameAuthor || showDate),
      showTail: true,
    });
  }
  return rows;
}

/** Where the unread ones begin: -1 when nowhere. */
export function findFirstUnread(
  messages: readonly AddonMessagesShownMessage[],
  me: number,
  /** Missing on sites that tell for each message whether it was read. */
  unreadCount?: number,
): number {
  const others = messages.filter(({ useridfrom, pending }) => useridfrom !== me && !pending);
  if (unreadCount !== undefined) {
    return (unreadCount > 0 && others.at(-unreadCount)?.id) || -1;
  }
  const first = others.findIndex(({ read }, index) => read === 0 && index > 0 && others[index - 1].read !== 0);
  return others[first]?.id ?? -1;
}
