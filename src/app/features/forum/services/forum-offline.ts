import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxAbout, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** Where something was written. */
interface Place {
  forumId: number;
  cmId: number;
  courseId: number;
}

/** A discussion that the site doesn't have yet. */
export interface AddonModForumOfflineDiscussion extends Place {
  /** In seconds: tells the discussions of a forum apart. */
  timecreated: number;
  /** Plain text. */
  subject: string;
  message: string;
  groupId: number;
  /** Those that still lack it, when it is for all of the user's groups. */
  groupIds?: number[];
  subscribe: boolean;
  pin: boolean;
}

/** A reply that the site doesn't have yet. */
export interface AddonModForumOfflineReply extends Place {
  discussionId: number;
  /** The post that it answers. */
  postId: number;
  /** Plain text. */
  subject: string;
  message: string;
  isPrivate: boolean;
}

/** What became of a post of the site, which doesn't have it yet. */
export interface AddonModForumOfflineEdit extends Place {
  discussionId: number;
  postId: number;
  /** Plain text. */
  subject: string;
  message: string;
  /** What the user has changed: see `versionOf`. */
  basedOn: string;
  /** An earlier change that may have arrived: it is no work of others. */
  sentBefore?: { subject: string; message: string };
}

export type AddonModForumChange =
  | { discussion: AddonModForumOfflineDiscussion }
  | { reply: AddonModForumOfflineReply }
  | { edit: AddonModForumOfflineEdit };

export const FORUM_OUTBOX = new CoreOutbox<AddonModForumChange>('AddonModForum');

/** An entry of the outbox that holds a discussion. */
export type AddonModForumStoredDiscussion = CoreOutboxEntry<{ discussion: AddonModForumOfflineDiscussion }>;
/** An entry of the outbox that holds a reply. */
export type AddonModForumStoredReply = CoreOutboxEntry<{ reply: AddonModForumOfflineReply }>;
/** An entry of the outbox that holds a changed post. */
export type AddonModForumStoredEdit = CoreOutboxEntry<{ edit: AddonModForumOfflineEdit }>;

// What is synchronised in one go, and blocked while it is edited. The kind stands in front: forum 5 must not hold up
// discussion 5.

export function newDiscussionsOf(forumId: number): string {
  return `forum#${forumId}`;
}

/** Replies, and changed posts. */
export function repliesOf(forumId: number, discussionId: number): string {
  return `discussion#${discussionId}#${forumId}`;
}

export function placeOfItem(item: string): { forumId: number; discussionId?: number } {
  const [kind, id, forumId] = item.split('#');
  return kind === 'forum' ? { forumId: Number(id) } : { forumId: Number(forumId), discussionId: Number(id) };
}

/** The key of a changed post. That of a reply is the number of the post that it answers. */
export function keyOfEdit(postId: number): string {
  return `edit#${postId}`;
}

/** What somebody wrote, and where. */
export function writtenIn(
  data: AddonModForumChange,
): AddonModForumOfflineDiscussion | AddonModForumOfflineReply | AddonModForumOfflineEdit {
  return 'reply' in data ? data.reply : 'edit' in data ? data.edit : data.discussion;
}

/** What people wrote in forums and the site lacks. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class AddonModForumOfflineProvider {
  /** The new discussions of a forum, the oldest first. */
  async getNewDiscussions(forumId: number, siteId?: string): Promise<AddonModForumStoredDiscussion[]> {
    return (await FORUM_OUTBOX.list(newDiscussionsOf(forumId), siteId)) as AddonModForumStoredDiscussion[];
  }

  async getNewDiscussion(
    forumId: number,
    timeCreated: number,
    siteId?: string,
  ): Promise<AddonModForumStoredDiscussion | undefined> {
    const entry = await FORUM_OUTBOX.get(newDiscussionsOf(forumId), timeCreated, siteId);
    return entry as AddonModForumStoredDiscussion | undefined;
  }

  /** A time that no other discussion of the forum has. */
  async getFreeTime(forumId: number, siteId?: string): Promise<number> {
    const taken = (await this.getNewDiscussions(forumId, siteId)).map(({ data }) => data.discussion.timecreated);
    return Math.max(Math.floor(Date.now() / 1000), ...taken.map((time) => time + 1));
  }

  /** The replies and the changed posts of a discussion, the oldest first. */
  async getPosts(
    forumId: number,
    discussionId: number,
    siteId?: string,
  ): Promise<(AddonModForumStoredReply | AddonModForumStoredEdit)[]> {
    const entries = await FORUM_OUTBOX.list(repliesOf(forumId, discussionId), siteId);
    return entries as (AddonModForumStoredReply | AddonModForumStoredEdit)[];
  }

  async getReply(
    forumId: number,
    discussionId: number,
    postId: number,
    siteId?: string,
  ): Promise<AddonModForumStoredReply | undefined> {
    const entry = await FORUM_OUTBOX.get(repliesOf(forumId, discussionId), postId, siteId);
    return entry as AddonModForumStoredReply | undefined;
  }

  async getEdit(
    forumId: number,
    discussionId: number,
    postId: number,
    siteId?: string,
  ): Promise<AddonModForumStoredEdit | undefined> {
    const entry = await FORUM_OUTBOX.get(repliesOf(forumId, discussionId), keyOfEdit(postId), siteId);
    return entry as AddonModForumStoredEdit | undefined;
  }

  /** Everything of a forum that waits on the device, the oldest first. */
  async getAll(forumId: number, siteId?: string): Promise<CoreOutboxEntry<AddonModForumChange>[]> {
    return (await FORUM_OUTBOX.list(undefined, siteId)).filter(({ item }) => placeOfItem(item).forumId === forumId);
  }

  /** What of a forum has something waiting, each to be synchronised by itself. */
  async getItems(forumId: number, siteId?: string): Promise<string[]> {
    return [...new Set((await this.getAll(forumId, siteId)).map(({ item }) => item))];
  }
}

export class AddonModForumOffline extends makeSingleton(AddonModForumOfflineProvider) {}

/** A later one with the same time takes the place of a discussion. */
export function discussionChange(
  discussion: AddonModForumOfflineDiscussion,
  files?: CoreOutboxChange<AddonModForumChange>['files'],
): CoreOutboxChange<AddonModForumChange> {
  const about = aboutPost(discussion);
  return {
    item: newDiscussionsOf(discussion.forumId),
    key: discussion.timecreated,
    data: { discussion },
    about,
    files,
  };
}

/** A later one to the same post takes the place of a reply. */
export function replyChange(
  reply: AddonModForumOfflineReply,
  files?: CoreOutboxChange<AddonModForumChange>['files'],
): CoreOutboxChange<AddonModForumChange> {
  const about = aboutPost(reply);
  return { item: repliesOf(reply.forumId, reply.discussionId), key: reply.postId, data: { reply }, about, files };
}

/** A later one of the same post takes the place of a change. */
export function editChange(
  edit: AddonModForumOfflineEdit,
  files?: CoreOutboxChange<AddonModForumChange>['files'],
): CoreOutboxChange<AddonModForumChange> {
  const { forumId, discussionId, postId } = edit;
  return {
    item: repliesOf(forumId, discussionId),
    key: keyOfEdit(postId),
    data: { edit },
    about: aboutPost(edit),
    files,
  };
}

function aboutPost({
  courseId,
  cmId,
  subject,
  message,
}: Place & { subject: string; message: string }): CoreOutboxAbout {
  return { courseId, cmId, written: [CoreTextUtils.instance.escapeHTML(subject), message] };
}
