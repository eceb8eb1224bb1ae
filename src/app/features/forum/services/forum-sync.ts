import { Injectable } from '@angular/core';
import { CoreRatingSync, CoreRatingSyncProvider } from '@/features/rating';
import type { CoreActivitySync } from '@/core/courses/frame/activity-frame';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { CoreOutboxEntry, CoreUnsendableError } from '@/services/sync/outbox';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModForum, AddonModForumProvider } from './forum';
import {
  AddonModForumChange,
  AddonModForumOffline,
  AddonModForumOfflineDiscussion,
  AddonModForumOfflineReply,
  FORUM_OUTBOX,
  discussionChange,
  newDiscussionsOf,
  placeOfItem,
  repliesOf,
  writtenIn,
} from './forum-offline';
import type { AddonModForumPost, AddonModForumSyncedEventData } from './forum-records';
import { hasEdit, hasWords, isChangedByOthers } from './post-versions';

/** Sends what people wrote in forums. */
@Injectable({ providedIn: 'root' })
export class AddonModForumSyncProvider extends CoreActivityOutboxSync<AddonModForumChange> {
  /** Something was sent. Carries an `AddonModForumSyncedEventData`. */
  static readonly AUTO_SYNCED = 'addon_mod_forum_auto_synced';

  /** The site's numbers of what was just sent, by the time of the stored discussion. */
  private readonly added = new Map<number, number[]>();

  constructor() {
    super(FORUM_OUTBOX, AddonModForumProvider.COMPONENT, AddonModForumSyncProvider.AUTO_SYNCED);
  }

  syncDiscussionReplies(forumId: number, discussionId: number, siteId?: string): Promise<CoreSyncResult> {
    return this.sync(repliesOf(forumId, discussionId), siteId);
  }

  /** The user wants what the site refused to be sent again. */
  async retryReplies(forumId: number, discussionId: number): Promise<void> {
    await this.retryRefused(repliesOf(forumId, discussionId));
  }

  /** Sends the ratings of a discussion's posts, or of all posts of the forum. */
  async syncRatings(cmId: number, discussionId?: number, siteId?: string): Promise<CoreSyncResult> {
    const place = { component: 'mod_forum', ratingArea: 'post', contextLevel: 'module', instanceId: cmId };
    const warnings = await CoreRatingSync.instance.syncRatings({ ...place, itemSetId: discussionId }, siteId);
    return { updated: false, warnings };
  }

  /** Everything that waits in a forum: new discussions and replies. */
  async syncForum(forumId: number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<CoreSyncResult> {
    const items = await AddonModForumOffline.instance.getItems(forumId, siteId);
    const result = await inTurn(items, (item) => this.run(item, siteId));
    await this.tellScreens(result, siteId, newDiscussionsOf(forumId));
    return result;
  }

  /**
   * The user doesn't want a text any more: a discussion by its time, a reply by the post that it answers. Where only the
   * answer was lost it may stand in the forum, and goes there too. Fails while nobody can tell. Groups that have had a
   * discussion before keep it: others may have answered.
   */
  async discard(item: string, key: number | string, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    // One that is being sent can't be held back.
    await this.waitForSync(item, siteId);
    const entry = await this.outbox.get(item, key, siteId);
    if (!entry) {
      return;
    }
    const postId = await this.findSent(entry, siteId).catch((error: unknown) => {
      if (!isWebServiceError(error)) {
        throw error;
      }
      return undefined; // Its place is gone, or closed to the user.
    });
    if (postId) {
      await AddonModForum.instance.deletePost(postId, siteId);
    }
    await this.outbox.remove(entry, siteId);
  }

  /** The ids of the discussions that a stored one became. */
  takeAdded(timeCreated: number): number[] {
    const ids = this.added.get(timeCreated) ?? [];
    this.added.delete(timeCreated);
    return ids;
  }

  protected placeOf({ data }: CoreOutboxEntry<AddonModForumChange>): { courseId: number; cmId: number } | undefined {
    // A changed post is no new one.
    return 'edit' in data ? undefined : writtenIn(data);
  }

  protected async getEventData(item: string, siteId: string): Promise<AddonModForumSyncedEventData> {
    return { ...placeOfItem(item), userId: (await CoreSites.instance.getSite(siteId)).getUserId() };
  }

  protected async send(entry: CoreOutboxEntry<AddonModForumChange>, siteId: string): Promise<void> {
    if ('reply' in entry.data) {
      const { reply } = entry.data;
      const earlier = await this.findEarlierReply(entry, reply, siteId);
      const attachmentsId = await this.outbox.uploadFiles(entry, siteId);
      await (earlier
        ? AddonModForum.instance.updatePost(earlier, reply.subject, reply.message, attachmentsId, siteId)
        : AddonModForum.instance.replyPost({ ...reply, attachmentsId }, siteId));
      return;
    }
    if ('edit' in entry.data) {
      const { edit } = entry.data;
      if (await isChangedByOthers(await AddonModForum.instance.getPostToEdit(edit.postId, siteId), edit)) {
        throw new CoreUnsendableError(Translate.instance.instant('addon.mod_forum.changedonsite'));
      }
      const attachmentsId = await this.outbox.uploadFiles(entry, siteId);
      await AddonModForum.instance.updatePost(edit.postId, edit.subject, edit.message, attachmentsId, siteId);
      return;
    }
    const { discussion } = entry.data;
    const own = { ...discussion, groupId: firstGroupOf(discussion) };
    const others = discussion.groupIds?.slice(1) ?? [];
    const id =
      (entry.maybeSent && (await findDiscussion(own, siteId))?.discussionId) ||
      (await this.changeEarlier(entry, own, siteId)) ||
      (await AddonModForum.instance.addNewDiscussion(
        { ...own, attachmentsId: await this.outbox.uploadFiles(entry, siteId) },
        siteId,
      ));
    this.added.set(discussion.timecreated, [...(this.added.get(discussion.timecreated) ?? []), id]);
    if (others.length) {
      // It takes the place of this entry and is sent next. A crash in between must not post to the first group again.
      await this.outbox.put(discussionChange({ ...discussion, groupIds: others }), siteId);
    }
  }

  /**
   * The post that an earlier version of a reply has become, to be changed. Whether a post is private can't be changed:
   * one for other readers goes, or what is now meant for one person would stand there for all.
   */
  private async findEarlierReply(
    entry: CoreOutboxEntry<AddonModForumChange>,
    { isPrivate }: AddonModForumOfflineReply,
    siteId: string,
  ): Promise<number | undefined> {
    const isForSame = ({ data }: (typeof entry.earlier)[number]): boolean =>
      'reply' in data && data.reply.isPrivate === isPrivate;
    const others = entry.earlier.filter((version) => !isForSame(version));
    const forOthers = await this.findEarlier({ ...entry, earlier: others }, siteId);
    if (forOthers) {
      await AddonModForum.instance.deletePost(forOthers, siteId).catch((error: unknown) => {
        // Some sites let nobody delete a post after a while. What it says now, was said to these readers.
        if (!isWebServiceError(error)) {
          throw error;
        }
      });
    }
    return this.findEarlier({ ...entry, earlier: entry.earlier.filter(isForSame) }, siteId);
  }

  /** The post that a new text has become, in whichever version. Changed posts have been there before. */
  private async findSent(entry: CoreOutboxEntry<AddonModForumChange>, siteId: string): Promise<number | undefined> {
    const versions = entry.maybeSent ? [...entry.earlier, entry] : entry.earlier;
    if ('reply' in entry.data) {
      return this.findEarlier({ ...entry, earlier: versions }, siteId);
    }
    if ('discussion' in entry.data) {
      const { discussion } = entry.data;
      const own = { ...discussion, groupId: firstGroupOf(discussion) };
      return (await findDiscussionAmong(versions, own, siteId))?.postId;
    }
    return undefined;
  }

  /** Gives the discussion that an earlier version of this one has become, now with the new text. */
  private async changeEarlier(
    entry: CoreOutboxEntry<AddonModForumChange>,
    discussion: AddonModForumOfflineDiscussion,
    siteId: string,
  ): Promise<number | undefined> {
    const found = await findDiscussionAmong(entry.earlier, discussion, siteId);
    if (found) {
      const attachmentsId = await this.outbox.uploadFiles(entry, siteId);
      await AddonModForum.instance.updatePost(
        found.postId,
        discussion.subject,
        discussion.message,
        attachmentsId,
        siteId,
      );
    }
    return found?.discussionId;
  }

  protected override async hasArrived(entry: CoreOutboxEntry<AddonModForumChange>, siteId: string): Promise<boolean> {
    if (!('edit' in entry.data)) {
      return super.hasArrived(entry, siteId);
    }
    const { edit } = entry.data;
    return hasEdit(await AddonModForum.instance.getPostToEdit(edit.postId, siteId), edit);
  }

  protected override async findSame(
    { data }: CoreOutboxEntry<AddonModForumChange>,
    options: CoreReadOptions,
  ): Promise<number[]> {
    return 'reply' in data ? findReplies(data.reply, options) : [];
  }

  protected override async getWarning({ data }: CoreOutboxEntry<AddonModForumChange>, reason: string): Promise<string> {
    const name = CoreTextUtils.instance.escapeHTML(writtenIn(data).subject);
    return Translate.instance.instant('addon.mod_forum.postrefused', { name, reason });
  }
}

export class AddonModForumSync extends makeSingleton(AddonModForumSyncProvider) {}

/** The order of discussions by their time. */
const NEWEST_FIRST = 3;

/** Synchronises a whole forum from its screen. */
export function syncOfForum(cmId: () => number): CoreActivitySync {
  const sync = AddonModForumSync.instance;
  const syncAll = async (forumId: number): Promise<CoreSyncResult> => {
    const [posts, ratings] = await Promise.all([sync.syncForum(forumId), sync.syncRatings(cmId())]);
    return { updated: posts.updated, warnings: [...posts.warnings, ...ratings.warnings] };
  };
  return {
    autoSynced: [AddonModForumSyncProvider.AUTO_SYNCED, CoreRatingSyncProvider.SYNCED_EVENT],
    sync: syncAll,
    syncIfNeeded: syncAll,
    syncNow: async (forumId) => {
      for (const item of await AddonModForumOffline.instance.getItems(forumId)) {
        await ignoreErrors(FORUM_OUTBOX.retryRefused(item));
      }
      return syncAll(forumId);
    },
  };
}

/** All of them, also when one fails; then fails with the first failure. */
async function inTurn(
  items: readonly string[],
  work: (item: string) => Promise<CoreSyncResult>,
): Promise<CoreSyncResult> {
  const all: CoreSyncResult = { updated: false, warnings: [] };
  const failures: unknown[] = [];
  for (const item of items) {
    try {
      const { updated, warnings } = await work(item);
      all.updated ||= updated;
      all.warnings.push(...warnings);
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length && !all.updated && !all.warnings.length) {
    throw failures[0];
  }
  return all;
}

// An answer was lost: the same words by the same person at the same place are those that it was about.

async function findReplies(reply: AddonModForumOfflineReply, options: CoreReadOptions): Promise<number[]> {
  const posts = await readPosts(reply.discussionId, reply, options);
  const userId = (await CoreSites.instance.getSite(options.siteId)).getUserId();
  return posts
    .filter(({ parentid, isprivatereply }) => parentid === reply.postId && isprivatereply === reply.isPrivate)
    .filter((post) => isThePost(post, reply, userId))
    .map(({ id }) => id);
}

/** It goes to one group after the other. */
function firstGroupOf({ groupIds, groupId }: AddonModForumOfflineDiscussion): number {
  return groupIds?.[0] ?? groupId;
}

/** What one of these versions has become in the group of a discussion. What went to another group stays there. */
async function findDiscussionAmong(
  versions: readonly { data: AddonModForumChange }[],
  discussion: AddonModForumOfflineDiscussion,
  siteId: string,
): Promise<{ discussionId: number; postId: number } | undefined> {
  for (const { data } of versions) {
    const isHere = 'discussion' in data && firstGroupOf(data.discussion) === discussion.groupId;
    const { subject, message } = writtenIn(data);
    const found = isHere && (await findDiscussion({ ...discussion, subject, message }, siteId));
    if (found) {
      return found;
    }
  }
  return undefined;
}

async function findDiscussion(
  written: AddonModForumOfflineDiscussion,
  siteId: string,
): Promise<{ discussionId: number; postId: number } | undefined> {
  const userId = (await CoreSites.instance.getSite(siteId)).getUserId();
  const forum = { id: written.forumId, cmid: written.cmId };
  const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
  const { discussions } = await AddonModForum.instance.getDiscussions(forum, NEWEST_FIRST, 0, options);
  for (const { discussion, groupid, userid } of discussions) {
    const isOwn = userid === userId && (written.groupId <= 0 || groupid === written.groupId);
    const [first] = isOwn ? await readPosts(discussion, written, options) : [];
    if (first && isThePost(first, written, userId)) {
      return { discussionId: discussion, postId: first.id };
    }
  }
  return undefined;
}

async function readPosts(
  discussionId: number,
  { forumId, cmId }: { forumId: number; cmId: number },
  options: CoreReadOptions,
): Promise<AddonModForumPost[]> {
  return (await AddonModForum.instance.getDiscussionPosts(discussionId, { id: forumId, cmid: cmId }, options)).posts;
}

function isThePost(post: AddonModForumPost, written: { subject: string; message: string }, userId: number): boolean {
  return post.author.id === userId && hasWords(post, written);
}
