/*
 * Describes what the conversation functions of a site answer and turns it into the client's
 * records. Each function here works on one answer alone and returns a new object, without asking
 * the site. Null becomes undefined, 0 or a substitute, so that the records needn't know it. Times
 * of messages become milliseconds, but the last message date of a conversation stays in seconds.
 */
import { CoreTextUtils } from '@/singletons/companions';
import type {
  AddonMessagesConversation,
  AddonMessagesCounts,
  AddonMessagesHit,
  AddonMessagesMember,
  AddonMessagesMessage,
} from './messages-records';

// What the functions of a site answer, and the records of the client made from it.

export interface WSMessage {
  id: number;
  useridfrom: number;
  text: string;
  /** In seconds. */
  timecreated: number;
}

export interface WSConversation {
  id: number;
  type: number;
  name: string | null;
  subname: string | null;
  imageurl: string | null;
  membercount: number;
  isfavourite: boolean;
  ismuted: boolean;
  unreadcount: number | null;
  members: AddonMessagesMember[];
  messages: WSMessage[];
}

export interface WSCounts {
  favourites: number;
  /**
   * By conversation type; one without conversations may be missing.
   */
  types: Record<string, number | undefined>;
}

export interface WSFoundUser extends AddonMessagesMember {
  conversations?: { id: number; type: number }[];
}

export interface WSFoundMessage extends Omit<AddonMessagesHit, 'id' | 'conversationid'> {
  userid: number;
  conversationid?: number | null;
}

export interface WSSentMessage {
  msgid: number;
  errormessage?: string;
  conversationid?: number;
  text?: string;
  timecreated?: number;
}

export const INDIVIDUAL = 1;
export const GROUP = 2;
export const SELF = 3;

export function readMessage({ id, useridfrom, text, timecreated }: WSMessage): AddonMessagesMessage {
  return { id, useridfrom, text, timecreated: timecreated * 1000 };
}

/** Only groups have a name of their own. */
export function readConversation(answer: WSConversation, me: number): AddonMessagesConversation {
  const { messages, name, subname, imageurl, unreadcount, ...conversation } = answer;
  // The first message counts as the latest, so the answer must have the newest in front.
  const [last] = messages;
  // For user 3, the conversation with oneself picks member 3, one of two picks the first who isn't
  // 3.
  const other =
    answer.type === GROUP ? undefined : answer.members.find(({ id }) => (id === me) === (answer.type === SELF));
  return {
    ...conversation,
    userid: other?.id,
    name: name || (other ? CoreTextUtils.instance.escapeHTML(other.fullname) : ''),
    subname: subname ?? undefined,
    imageurl: imageurl || other?.profileimageurl,
    isblocked: !!other?.isblocked,
    unreadcount: unreadcount ?? 0,
    lastmessage: last?.text,
    lastmessagedate: last?.timecreated ?? 0,
    sentfromcurrentuser: last?.useridfrom === me,
  };
}

/**
 * With 4 of type 1 and 1 of type 3, `individual` is 5.
 */
export function readCounts({ favourites, types }: WSCounts): AddonMessagesCounts {
  return {
    favourites,
    group: types[GROUP] ?? 0,
    individual: (types[INDIVIDUAL] ?? 0) + (types[SELF] ?? 0),
  };
}

/**
 * Only a conversation of two counts; without one, the hit is opened by the person's `id`.
 */
export function readFoundUser({ conversations, ...user }: WSFoundUser): AddonMessagesHit {
  return { ...user, conversationid: conversations?.find(({ type }) => type === INDIVIDUAL)?.id };
}

export function readFoundMessage({ conversationid, ...hit }: WSFoundMessage): AddonMessagesHit {
  return { ...hit, id: hit.userid, conversationid: conversationid ?? undefined };
}
