import type { CoreUserLike } from '@/components/user-avatar/user-record';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';

// What the chat's screens work with. Times are in seconds.

export interface AddonModChatRecord extends CoreActivityRecord {
  /** When the next session begins. */
  chattime: number;
  /** 0 when none is announced. */
  schedule: number;
}

export interface AddonModChatMessage {
  id: number;
  userid: number;
  /** HTML. Of a notice "enter" or "exit". */
  message: string;
  timestamp: number;
  /** The chat says it, not the user. */
  system: boolean;
  /** Who was beeped: "all" or the id of a user; empty for a message. */
  beep: string;
}

/** Somebody who is in the room. */
export interface AddonModChatUser extends CoreUserLike {
  id: number;
  fullname: string;
  profileimageurl?: string;
}

export interface AddonModChatSession {
  sessionstart: number;
  sessionend: number;
  /** Everybody who took part. */
  sessionusers: { userid: number; messagecount: number }[];
}

/** A message as the screens show it. */
export interface AddonModChatRow extends AddonModChatMessage {
  user: CoreUserLike;
  userfullname: string;
  /** The time of the day. */
  time: string;
  /** It is shown as a notice in the middle. */
  special: boolean;
  notice?: AddonModChatNotice;
  /** It is the first of its day. */
  showDate: boolean;
  /** The day, where it is shown. */
  date?: string;
  /** It begins a run of messages of one person. */
  showUserData: boolean;
  /** It ends one. */
  showTail: boolean;
  /** It came while the room was open. */
  isNew: boolean;
}

export interface AddonModChatNotice {
  color: 'success' | 'danger' | 'primary' | 'light';
  icon: string;
  /** The key of its text, and the name in it. */
  text: string;
  name: string;
}
