/*
 * Turns what a site answers about discussions and posts into the records that the rest of the app
 * uses. `readDiscussion` and `readPost` take the current answers and `readOldPost` the older one,
 * and both kinds of post end up with the same fields, so that later code needn't ask which
 * function answered. Flags that may be missing or numbers become real booleans. Rights are also
 * narrowed by the functions that the current site offers, so the right site has to be the current
 * one when an answer is read.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import type { AddonModForumDiscussion, AddonModForumPost } from './forum-records';

// What the functions of a site answer about forums, and how it becomes the records that the screens work with.

export interface WSDiscussion {
  discussion: number;
  subject: string;
  groupid: number;
  userid: number;
  userfullname: string;
  userpictureurl?: string;
  created: number;
  timemodified: number;
  numreplies: number;
  numunread: number;
  pinned: boolean | number;
  locked?: boolean | number;
  starred?: boolean | number;
  canlock?: boolean | number;
  canfavourite?: boolean | number;
}

export interface WSPost {
  id: number;
  parentid: number | null;
  subject: string;
  replysubject?: string;
  message: string;
  author: {
    id?: number | null;
    fullname?: string | null;
    groups?: { id: number; name: string }[];
    urls?: { profileimage?: string | null };
  };
  timecreated: number;
  unread?: boolean | null;
  isprivatereply: boolean;
  capabilities: { reply?: boolean; edit?: boolean; delete?: boolean };
  urls?: { view?: string | null } | null;
  attachments?: (Omit<CoreWSFileRecord, 'fileurl'> & { url: string })[];
  tags?: { tagid: number; displayname: string }[];
}

/** A post as sites without `mod_forum_get_discussion_posts` answer it. */
export interface WSOldPost {
  id: number;
  parent: number;
  subject: string;
  message: string;
  userid: number;
  userfullname?: string;
  userpictureurl?: string;
  created: number;
  postread: boolean;
  canreply: boolean;
  isprivatereply?: boolean;
  attachments?: CoreWSFileRecord[];
  tags?: { id: number; rawname: string }[];
}

/**
 * The raw fields are spread first, so that the flags after them win: `pinned: 1` becomes true and
 * a missing `locked` becomes false. The name of the group isn't in the answer and has to come from
 * the caller.
 */
export function readDiscussion(discussion: WSDiscussion, groupname?: string): AddonModForumDiscussion {
  return {
    ...discussion,
    groupname,
    pinned: !!discussion.pinned,
    locked: !!discussion.locked,
    starred: !!discussion.starred,
    // A site may let people do more than it lets the app.
    canlock: !!discussion.canlock && hasFunction('mod_forum_set_lock_state'),
    canfavourite: !!discussion.canfavourite && hasFunction('mod_forum_toggle_favourite_state'),
  };
}

/**
 * The fields taken out here change their name or shape below. Left in `post`, `urls` would be
 * copied into the record. A first post has no parent, which is null here and 0 in the record.
 */
export function readPost({ author, attachments, tags, urls, replysubject, ...post }: WSPost): AddonModForumPost {
  return {
    ...post,
    parentid: post.parentid ?? 0,
    replysubject: subjectOfReply(replysubject, post.subject),
    author: {
      id: author.id ?? 0,
      fullname: author.fullname ?? undefined,
      profileimageurl: author.urls?.profileimage ?? undefined,
      groups: author.groups ?? [],
    },
    unread: !!post.unread,
    capabilities: {
      reply: !!post.capabilities.reply,
      edit: !!post.capabilities.edit && hasFunction('mod_forum_update_discussion_post'),
      delete: !!post.capabilities.delete && hasFunction('mod_forum_delete_post'),
    },
    attachments: (attachments ?? []).map(({ url, ...file }) => ({ ...file, fileurl: url })),
    tags: (tags ?? []).map(({ tagid, displayname }) => ({ id: tagid, rawname: displayname })),
    url: urls?.view ?? undefined,
  };
}

/**
 * `postread` is the opposite of `unread`. Attachments and tags already have the names of the
 * record and pass as they are.
 */
export function readOldPost(post: WSOldPost): AddonModForumPost {
  return {
    id: post.id,
    parentid: post.parent,
    subject: post.subject,
    replysubject: subjectOfReply(undefined, post.subject),
    message: post.message,
    author: { id: post.userid, fullname: post.userfullname, profileimageurl: post.userpictureurl, groups: [] },
    timecreated: post.created,
    unread: !post.postread,
    isprivatereply: !!post.isprivatereply,
    // Such sites can't change or delete posts for the app.
    capabilities: { reply: !!post.canreply, edit: false, delete: false },
    attachments: post.attachments ?? [],
    tags: post.tags ?? [],
  };
}

function hasFunction(name: string): boolean {
  return CoreSites.instance.wsAvailableInCurrentSite(name);
}

/** As plain text, for a field. */
function subjectOfReply(given: string | undefined, subject: string): string {
  // An empty `given` counts as missing, and then the prefix is put before the subject unless it is
  // there: with "Re:" as prefix, "Boats" becomes "Re: Boats" and "Re: Boats" stays.
  const own = CoreTextUtils.instance.cleanTags(given || subject, true);
  const start: string = Translate.instance.instant('addon.mod_forum.re');
  return given || own.startsWith(start) ? own : `${start} ${own}`;
}
