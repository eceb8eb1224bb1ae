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
  /** It waits for an answer, perhaps only for that. These with the same words are others. */
  known?: readonly number[];
}

/** Milliseconds by which the clocks of device and site may differ. */
export const CLOCK_TOLERANCE = 600_000;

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
 * Puts messages of the site into those that are shown, the oldest first. What lies between two of them and isn't there
 * any more has been deleted. What has not been sent stays at the end.
 */
export function mergeMessages(
  shown: readonly AddonMessagesShownMessage[],
  fromSite: readonly AddonMessagesMessage[],
  me: number,
): AddonMessagesShownMessage[] {
  if (!fromSite.length) {
    return [...shown];
  }
  const arrived = new Map(fromSite.map((message) => [message.id, message]));
  const times = fromSite.map(({ timecreated }) => timecreated);
  const [first, last] = [Math.min(...times), Math.max(...times)];
  const kept: AddonMessagesShownMessage[] = [];
  for (const message of shown) {
    const newer = isOnSite(message)
      ? (arrived.get(message.id) ?? findRenumbered(message, arrived))
      : findSent(message, arrived, shown, me);
    if (newer) {
      arrived.delete(newer.id);
      kept.push(isSame(message, newer) ? message : { ...newer, key: message.key });
    } else if (!isOnSite(message) || message.timecreated <= first || message.timecreated >= last) {
      kept.push(message);
    }
  }
  for (const message of arrived.values()) {
    kept.push({ ...message, key: String(message.id) });
  }
  return inOrder(kept);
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
  for (const { key, known, text, useridfrom, timecreated } of waiting.values()) {
    const same = kept.find(
      (message) =>
        !!known &&
        isOnSite(message) &&
        message.useridfrom === useridfrom &&
        message.timecreated > timecreated - CLOCK_TOLERANCE &&
        !known.includes(message.id) &&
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
