import type { CoreUserLike } from '@/components/user-avatar/user-record';

/** Somebody as messages know them. */
export interface AddonMessagesMember extends CoreUserLike {
  id: number;
  fullname: string;
  profileimageurl?: string;
  profileimageurlsmall?: string;
  isonline?: boolean | null;
  showonlinestatus?: boolean;
  /** By the current user. */
  isblocked?: boolean;
  iscontact?: boolean;
  /** Unknown unless it was asked for. */
  canmessage?: boolean | null;
  /** Takes messages from contacts only. */
  requirescontact?: boolean | null;
  contactrequests?: AddonMessagesContactRequestPair[];
}

export interface AddonMessagesContactRequestPair {
  /** Who has asked. */
  userid: number;
  requesteduserid: number;
}

/** A conversation of two, of a group, or with oneself. */
export interface AddonMessagesConversation {
  /** Missing while it exists only on the device; then it is known by `userid`. */
  id?: number;
  /** The other one; oneself in the conversation with oneself. Missing in groups. */
  userid?: number;
  /** One of `MESSAGE_CONVERSATION_TYPE_...`. */
  type: number;
  /** HTML */
  name: string;
  /** HTML */
  subname?: string;
  imageurl?: string;
  membercount: number;
  isfavourite: boolean;
  ismuted: boolean;
  isblocked: boolean;
  unreadcount: number;
  /** HTML */
  lastmessage?: string;
  /** In seconds; 0 when nobody has written yet. */
  lastmessagedate: number;
  /** The last message waits on the device. */
  lastmessagepending?: boolean;
  sentfromcurrentuser?: boolean;
  members: AddonMessagesMember[];
}

export interface AddonMessagesMessage {
  id: number;
  useridfrom: number;
  /** HTML */
  text: string;
  /** In milliseconds. */
  timecreated: number;
  /** It waits on the device. */
  pending?: boolean;
  /** On sites without group messaging: 0 while the user has not read it. */
  read?: 0 | 1;
}

/** One page of a conversation, the newest messages first. */
export interface AddonMessagesPage {
  messages: AddonMessagesMessage[];
  /** At least the authors. */
  members: AddonMessagesMember[];
  /** There are older ones. */
  canLoadMore: boolean;
}

/** How many conversations there are, or how many of them have something new. */
export interface AddonMessagesCounts {
  favourites: number;
  group: number;
  /** The conversation with oneself is one of these. */
  individual: number;
}

/** The groups in which the list shows conversations. */
export type AddonMessagesSection = keyof AddonMessagesCounts;

/** A person or a message that a search has found. */
export interface AddonMessagesHit extends CoreUserLike {
  /** The person whose conversation it opens when `conversationid` is missing. */
  id: number;
  userid?: number;
  fullname: string;
  isblocked?: boolean;
  showonlinestatus?: boolean;
  conversationid?: number;
  messageid?: number;
  /** HTML */
  lastmessage?: string;
  /** In seconds. */
  lastmessagedate?: number;
  sentfromcurrentuser?: boolean;
}

export interface AddonMessagesFoundUsers {
  contacts: AddonMessagesHit[];
  nonContacts: AddonMessagesHit[];
  canLoadMoreContacts: boolean;
  canLoadMoreNonContacts: boolean;
}

/** What `MEMBER_INFO_CHANGED_EVENT` carries. */
export interface AddonMessagesMemberInfoChangedData {
  userId: number;
  userBlocked?: boolean;
  userUnblocked?: boolean;
  /** Contact requests between the two have changed. */
  contactRequest?: boolean;
}

/** What `NEW_MESSAGE_EVENT` carries: a conversation has a newer last message than before. */
export interface AddonMessagesNewMessageData {
  conversationId?: number;
  userId?: number;
  message: AddonMessagesMessage;
}

/** What `READ_CHANGED_EVENT` carries: the user has seen all of a conversation. */
export interface AddonMessagesReadChangedData {
  conversationId?: number;
  userId?: number;
}

/** What `SPLIT_VIEW_LOAD_EVENT` carries. */
export interface AddonMessagesSplitViewLoadData {
  /** The other one. */
  discussion?: number;
  message?: number;
  onlyWithSplitView?: boolean;
}
