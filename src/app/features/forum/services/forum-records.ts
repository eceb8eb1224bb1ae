import type { CoreFileUploaderFile } from '@/services/file-uploader';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import type { CoreUserLike } from '@/components/user-avatar/user-record';

// What the forum's screens work with. Times are in seconds, and texts are HTML of the site unless they say otherwise.

export interface AddonModForumRecord extends CoreActivityRecord {
  /** The same as `coursemodule`. */
  cmid: number;
  type: 'general' | 'news' | 'single' | 'eachuser' | 'qanda' | 'blog';
  duedate?: number;
  cutoffdate?: number;
  /** The largest attachment, in bytes. */
  maxbytes: number;
  maxattachments: number;
  numdiscussions?: number;
  cancreatediscussions?: boolean;
  /** Whether the site follows what the user has read. */
  istracked?: boolean;
  /** How the ratings of a post are summed up; 0 for no ratings. */
  assessed: number;
  scale: number;
}

/** What it takes to read things of a forum. */
export type AddonModForumPlace = Pick<AddonModForumRecord, 'id' | 'cmid'>;

export interface AddonModForumDiscussion extends CoreUserLike {
  /** Its id. */
  discussion: number;
  subject: string;
  /** 0 or below for everybody. */
  groupid: number;
  userid: number;
  userfullname: string;
  userpictureurl?: string;
  groupname?: string;
  created: number;
  /** When the last post was written. */
  timemodified: number;
  numreplies: number;
  numunread: number;
  pinned: boolean;
  locked: boolean;
  starred: boolean;
  canlock: boolean;
  canfavourite: boolean;
}

export interface AddonModForumAuthor extends CoreUserLike {
  /** 0 for somebody whom the site doesn't name. */
  id: number;
  fullname?: string;
  profileimageurl?: string;
  groups: { id: number; name: string }[];
}

export interface AddonModForumPost {
  /** Below 0 for a reply that the site doesn't have yet. */
  id: number;
  /** The post that it answers; 0 for the first one. */
  parentid: number;
  subject: string;
  /** Plain text: where the subject of an answer starts. */
  replysubject: string;
  message: string;
  author: AddonModForumAuthor;
  /** 0 for a reply that the site doesn't have yet. */
  timecreated: number;
  unread: boolean;
  isprivatereply: boolean;
  capabilities: { reply: boolean; edit: boolean; delete: boolean };
  attachments: CoreFileUploaderFile[];
  tags: AddonModForumTag[];
  /** Its page on the site. */
  url?: string;
  /** Its replies, in the nested arrangement. */
  children?: AddonModForumPost[];
  /** The site doesn't have it any more. */
  isGone?: boolean;
  /** It stands there as the user has changed it, and the site has its former version. */
  isEdited?: boolean;
  /** Why the site refused it, or its change. */
  refusal?: string;
}

/** What waits on the device of a post: of a reply all that the user gave it, and of a post of the site what is new. */
export type AddonModForumUnsentPost = Partial<AddonModForumPost> & Pick<AddonModForumPost, 'id'>;

export interface AddonModForumTag {
  id: number;
  rawname: string;
}

/** What the user may do in a forum. */
export interface AddonModForumAccessInformation {
  canpostprivatereply?: boolean;
  cancanposttomygroups?: boolean;
  cancanoverridecutoff?: boolean;
}

export interface AddonModForumCanAddDiscussion {
  status: boolean;
  canpindiscussions: boolean;
  cancreateattachment: boolean;
}

/** An order of the list of discussions. */
export interface AddonModForumSortOrder {
  /** The key of its name. */
  label: string;
  value: number;
}

/** What every form of a post holds. */
export interface AddonModForumPostData {
  /** Plain text. */
  subject: string;
  /** HTML; null until something was written. */
  message: string | null;
  /** Changed in place by the field of the form. */
  files: CoreFileUploaderFile[];
}

/** The reply that is being written in a discussion. */
export interface AddonModForumReplyData extends AddonModForumPostData {
  /** The post that it answers; 0 while no form is open. */
  replyingTo: number;
  /** It is one that waits on the device. */
  isEditing: boolean;
  isprivatereply: boolean;
}

/** The post of the site that is being changed. */
export interface AddonModForumEditedPost extends AddonModForumPostData {
  id: number;
}

/** The discussion that is being written. */
export interface AddonModForumNewDiscussionData extends AddonModForumPostData {
  postToAllGroups: boolean;
  groupId: number;
  subscribe: boolean;
  pin: boolean;
}

/** What the events of a forum carry, each as much as it needs. */
export interface AddonModForumEventData {
  forumId: number;
  cmId?: number;
  discussionId?: number;
}

export interface AddonModForumNewDiscussionEventData extends AddonModForumEventData {
  /** On the site. */
  discussionIds: number[];
  /** On the device. */
  discTimecreated?: number;
}

export interface AddonModForumViewDiscussionEventData extends AddonModForumEventData {
  /** 0 for none. */
  discussion: number;
}

export interface AddonModForumChangeDiscussionEventData extends AddonModForumEventData {
  /** A change belongs to one discussion: another one that is open must not take it over. */
  discussionId: number;
  locked?: boolean;
  pinned?: boolean;
  starred?: boolean;
  deleted?: boolean;
  post?: AddonModForumPost;
}

/** Of the synchronisation: of one discussion, or of the whole forum. */
export interface AddonModForumSyncedEventData extends AddonModForumEventData {
  userId: number;
}
