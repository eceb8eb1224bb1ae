import { Injectable } from '@angular/core';
import type { CoreSiteRequestPreSets } from '@/classes/site';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import type { CoreRatingInfo } from '@/features/rating';
import { CoreGroups } from '@/services/groups';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreStatusAnswer, checkStatus, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type {
  AddonModForumAccessInformation,
  AddonModForumCanAddDiscussion,
  AddonModForumDiscussion,
  AddonModForumPlace,
  AddonModForumPost,
  AddonModForumRecord,
  AddonModForumSortOrder,
} from './forum-records';
import { WSDiscussion, WSOldPost, WSPost, readDiscussion, readOldPost, readPost } from './forum-ws';

/** A discussion as the site takes it: for one group. */
export interface AddonModForumDiscussionToAdd {
  forumId: number;
  /** Plain text. */
  subject: string;
  message: string;
  groupId: number;
  subscribe: boolean;
  pin: boolean;
  /** The draft area with its files. */
  attachmentsId?: number;
}

export interface AddonModForumReplyToAdd {
  /** The post that it answers. */
  postId: number;
  /** Plain text. */
  subject: string;
  message: string;
  isPrivate: boolean;
  attachmentsId?: number;
}

export interface AddonModForumDiscussionsPage {
  discussions: AddonModForumDiscussion[];
  canLoadMore: boolean;
}

/** What the site's orders of discussions go by, from 1 on. */
const ORDERS = [
  { by: 'timemodified', sign: -1, label: 'lastpostnewestfirst' },
  { by: 'timemodified', sign: 1, label: 'lastpostoldestfirst' },
  { by: 'created', sign: -1, label: 'creatednewestfirst' },
  { by: 'created', sign: 1, label: 'createdoldestfirst' },
  { by: 'numreplies', sign: -1, label: 'mostrepliesfirst' },
  { by: 'numreplies', sign: 1, label: 'fewestrepliesfirst' },
] as const;
const USUAL_ORDER = 1;

/** Forums on the site: what stands in them, and how it changes. What waits on the device: `forum-offline.ts`. */
@Injectable({ providedIn: 'root' })
export class AddonModForumProvider {
  static readonly COMPONENT = 'mod_forum';
  /** The "group" of everybody. */
  static readonly ALL_PARTICIPANTS = -1;
  static readonly DISCUSSIONS_PER_PAGE = 20;

  // Events. Their data: `forum-records.ts`.
  static readonly NEW_DISCUSSION_EVENT = 'addon_mod_forum_new_discussion';
  static readonly REPLY_DISCUSSION_EVENT = 'addon_mod_forum_reply_discussion';
  static readonly VIEW_DISCUSSION_EVENT = 'addon_mod_forum_view_discussion';
  static readonly CHANGE_DISCUSSION_EVENT = 'addon_mod_forum_change_discussion';

  private readonly forums = new CoreActivityRecords<AddonModForumRecord>('mod_forum_get_forums_by_courses');

  // Forums

  getForum(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModForumRecord> {
    return this.forums.get(courseId, cmId, options);
  }

  getForumById(courseId: number, forumId: number, options?: CoreReadOptions): Promise<AddonModForumRecord> {
    return this.forums.getByInstance(courseId, forumId, options);
  }

  /** The forums of a course, or of all courses of the user. */
  getForums(courseId?: number, options?: CoreReadOptions): Promise<AddonModForumRecord[]> {
    return this.forums.getAll(courseId, options);
  }

  async getAccessInformation(
    forum: AddonModForumPlace,
    options: CoreReadOptions = {},
  ): Promise<AddonModForumAccessInformation> {
    const site = await CoreSites.instance.getSite(options.siteId);
    return site.read('mod_forum_get_forum_access_information', { forumid: forum.id }, preSets(forum.cmid, options));
  }

  /** Whether "everybody" can be offered as a group at all: older sites can't tell who may write to all. */
  isAllParticipantsFixed(): boolean {
    return !!CoreSites.instance.getCurrentSite()?.wsAvailable('mod_forum_can_add_discussion');
  }

  canAddDiscussion(
    forumId: number,
    options: CoreReadOptions & { cmId?: number; groupId?: number } = {},
  ): Promise<AddonModForumCanAddDiscussion> {
    return this.askWhetherCanAdd(forumId, options);
  }

  /** Whether a discussion can be for all participants. */
  canAddDiscussionToAll(
    forumId: number,
    options: CoreReadOptions & { cmId?: number } = {},
  ): Promise<AddonModForumCanAddDiscussion> {
    return this.askWhetherCanAdd(forumId, { ...options, groupId: AddonModForumProvider.ALL_PARTICIPANTS });
  }

  // Discussions

  isSortingAvailable(): boolean {
    return !!CoreSites.instance.getCurrentSite()?.wsAvailable('mod_forum_get_forum_discussions');
  }

  /** Older sites let people pin a discussion only while they write it. */
  isPinningAvailable(): boolean {
    return !!CoreSites.instance.getCurrentSite()?.wsAvailable('mod_forum_set_pin_state');
  }

  getSortOrders(): AddonModForumSortOrder[] {
    return ORDERS.map(({ label }, index) => ({ label: `addon.mod_forum.${label}`, value: index + 1 }));
  }

  /**
   * One page of the list, the pinned ones first. An order that was never read is made from the usual one when the site
   * can't be reached.
   */
  async getDiscussions(
    forum: AddonModForumPlace,
    sortOrder = USUAL_ORDER,
    page = 0,
    options: CoreReadOptions = {},
  ): Promise<AddonModForumDiscussionsPage> {
    try {
      return await this.readDiscussions(forum, sortOrder, page, options);
    } catch (error) {
      const mayBeKnown = sortOrder !== USUAL_ORDER && options.readingStrategy === undefined;
      if (!mayBeKnown || isWebServiceError(error)) {
        throw error;
      }
      return this.sortKnownDiscussions(forum, sortOrder, page, options);
    }
  }

  private async sortKnownDiscussions(
    forum: AddonModForumPlace,
    sortOrder: number,
    page: number,
    options: CoreReadOptions,
  ): Promise<AddonModForumDiscussionsPage> {
    const all: AddonModForumDiscussion[] = [];
    for (let known = 0, more = true; more; known++) {
      const { discussions, canLoadMore } = await this.readDiscussions(forum, USUAL_ORDER, known, options);
      all.push(...discussions);
      more = canLoadMore;
    }
    const { by, sign } = ORDERS[sortOrder - 1];
    all.sort((a, b) => Number(b.pinned) - Number(a.pinned) || sign * (a[by] - b[by]));
    const start = page * AddonModForumProvider.DISCUSSIONS_PER_PAGE;
    const end = start + AddonModForumProvider.DISCUSSIONS_PER_PAGE;
    return { discussions: all.slice(start, end), canLoadMore: end < all.length };
  }

  private async readDiscussions(
    forum: AddonModForumPlace,
    sortOrder: number,
    page: number,
    options: CoreReadOptions,
  ): Promise<AddonModForumDiscussionsPage> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const perpage = AddonModForumProvider.DISCUSSIONS_PER_PAGE;
    const presets = preSets(forum.cmid, options);
    const { discussions } = await readNewest(
      site.wsAvailable('mod_forum_get_forum_discussions'),
      () =>
        site.read<{ discussions: WSDiscussion[] }>(
          'mod_forum_get_forum_discussions',
          { forumid: forum.id, sortorder: sortOrder, page, perpage },
          presets,
        ),
      (place) =>
        site.read<{ discussions: WSDiscussion[] }>(
          'mod_forum_get_forum_discussions_paginated',
          { forumid: forum.id, sortby: 'timemodified', sortdirection: 'DESC', page, perpage },
          { ...presets, ...place },
        ),
    );
    const names = discussions.some(({ groupid }) => groupid > 0) ? await this.getGroupNames(forum, options) : undefined;
    return {
      discussions: discussions.map((discussion) => readDiscussion(discussion, names?.get(discussion.groupid))),
      canLoadMore: discussions.length >= perpage,
    };
  }

  /** The posts of a discussion, the oldest first, and how they are rated. */
  async getDiscussionPosts(
    discussionId: number,
    forum?: Partial<AddonModForumPlace>,
    options: CoreReadOptions = {},
  ): Promise<{ posts: AddonModForumPost[]; ratinginfo?: CoreRatingInfo }> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const data = { discussionid: discussionId, sortby: 'created', sortdirection: 'ASC' };
    const presets = preSets(forum?.cmid, options);
    return readNewest(
      site.wsAvailable('mod_forum_get_discussion_posts'),
      async () => {
        const { posts, ratinginfo } = await site.read<{ posts: WSPost[]; ratinginfo?: CoreRatingInfo }>(
          'mod_forum_get_discussion_posts',
          data,
          presets,
        );
        return { posts: posts.map(readPost), ratinginfo };
      },
      async (place) => {
        const { posts, ratinginfo } = await site.read<{ posts: WSOldPost[]; ratinginfo?: CoreRatingInfo }>(
          'mod_forum_get_forum_discussion_posts',
          data,
          { ...presets, ...place },
        );
        return { posts: posts.map(readOldPost), ratinginfo };
      },
    );
  }

  /** A post as it was written, in all its languages and without what filters made of it: to change it. */
  async getPostToEdit(postId: number, siteId?: string): Promise<AddonModForumPost> {
    const site = await CoreSites.instance.getSite(siteId);
    const fresh = { filter: false, getFromCache: false, saveToCache: false, emergencyCache: false };
    const { post } = await site.read<{ post: WSPost }>('mod_forum_get_discussion_post', { postid: postId }, fresh);
    return readPost(post);
  }

  // Changes. Each fails with the site's reason when it refuses.

  /** Gives the id of the new discussion. */
  async addNewDiscussion(discussion: AddonModForumDiscussionToAdd, siteId?: string): Promise<number> {
    const site = await CoreSites.instance.getSite(siteId);
    const { discussionid } = await site.write<{ discussionid: number }>('mod_forum_add_discussion', {
      forumid: discussion.forumId,
      subject: discussion.subject,
      message: discussion.message,
      groupid: discussion.groupId,
      options: toPairs({
        discussionsubscribe: Number(discussion.subscribe),
        // Who may not pin must not ask for it.
        discussionpinned: discussion.pin ? 1 : undefined,
        attachmentsid: discussion.attachmentsId,
      }),
    });
    return discussionid;
  }

  /** Gives the id of the new post. */
  async replyPost(reply: AddonModForumReplyToAdd, siteId?: string): Promise<number> {
    const site = await CoreSites.instance.getSite(siteId);
    const { postid } = await site.write<{ postid: number }>('mod_forum_add_discussion_post', {
      postid: reply.postId,
      subject: reply.subject,
      message: reply.message,
      options: toPairs({ private: reply.isPrivate ? 1 : undefined, attachmentsid: reply.attachmentsId }),
    });
    return postid;
  }

  /** Without a draft area its files stay as they are. */
  async updatePost(
    postId: number,
    subject: string,
    message: string,
    attachmentsId?: number,
    siteId?: string,
  ): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    checkStatus(
      await site.write<CoreStatusAnswer>('mod_forum_update_discussion_post', {
        postid: postId,
        subject,
        message: withPlaceholders(message, postId),
        options: toPairs({ attachmentsid: attachmentsId }),
      }),
    );
  }

  /** With the first post goes the whole discussion. */
  async deletePost(postId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    checkStatus(await site.write<CoreStatusAnswer>('mod_forum_delete_post', { postid: postId }));
  }

  async setLockState(forumId: number, discussionId: number, locked: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write('mod_forum_set_lock_state', {
      forumid: forumId,
      discussionid: discussionId,
      // The state that it has, not the one that it gets.
      targetstate: locked ? 0 : 1,
    });
  }

  async setPinState(discussionId: number, pinned: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write('mod_forum_set_pin_state', { discussionid: discussionId, targetstate: pinned ? 1 : 0 });
  }

  async toggleFavouriteState(discussionId: number, starred: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write('mod_forum_toggle_favourite_state', { discussionid: discussionId, targetstate: starred ? 1 : 0 });
  }

  /** The user has read a discussion. `hasNew`: there were posts in it that aren't new any more, which lists count. */
  async logDiscussionView(discussionId: number, hasNew: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write('mod_forum_view_forum_discussion', { discussionid: discussionId }, { changesNothing: !hasNew });
  }

  private async askWhetherCanAdd(
    forumId: number,
    { cmId, groupId = 0, ...options }: CoreReadOptions & { cmId?: number; groupId?: number },
  ): Promise<AddonModForumCanAddDiscussion> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const answer = await site.read<Partial<AddonModForumCanAddDiscussion>>(
      'mod_forum_can_add_discussion',
      { forumid: forumId, ...(groupId && { groupid: groupId }) },
      preSets(cmId, options),
    );
    return {
      status: !!answer.status,
      canpindiscussions: !!answer.canpindiscussions,
      // Sites that don't say let everybody.
      cancreateattachment: !!(answer.cancreateattachment ?? true),
    };
  }

  /** A name that can't be found out is no reason to show no discussions. */
  private async getGroupNames(
    { cmid }: AddonModForumPlace,
    { siteId, readingStrategy }: CoreReadOptions,
  ): Promise<Map<number, string> | undefined> {
    const allowed = await ignoreErrors(CoreGroups.instance.getActivityAllowedGroups(cmid, { siteId, readingStrategy }));
    return allowed && new Map(allowed.groups.map(({ id, name }) => [id, name]));
  }
}

export class AddonModForum extends makeSingleton(AddonModForumProvider) {}

function preSets(cmId: number | undefined, { readingStrategy }: CoreReadOptions): CoreSiteRequestPreSets {
  return {
    component: AddonModForumProvider.COMPONENT,
    componentId: cmId,
    ...getReadingStrategyPreSets(readingStrategy),
  };
}

/** What has no value is left out. */
function toPairs(options: Record<string, number | undefined>): { name: string; value: string }[] {
  return Object.entries(options).flatMap(([name, value]) => (value === undefined ? [] : [{ name, value: `${value}` }]));
}

/** What the device has from the time before a site was upgraded came by the older function. */
async function readNewest<Answer>(
  hasNewer: boolean,
  readNewer: () => Promise<Answer>,
  readOlder: (place?: CoreSiteRequestPreSets) => Promise<Answer>,
): Promise<Answer> {
  if (!hasNewer) {
    return readOlder();
  }
  try {
    return await readNewer();
  } catch (error) {
    const known = isWebServiceError(error) ? undefined : await ignoreErrors(readOlder({ forceOffline: true }));
    if (!known) {
      throw error;
    }
    return known;
  }
}

/** A text that was read names its embedded files by their address. The site keeps a placeholder, and so must the text. */
function withPlaceholders(message: string, postId: number): string {
  const folder = new RegExp(`[^"'\\s()]*/pluginfile\\.php/\\d+/mod_forum/post/${postId}(?=/)`, 'g');
  return message.replace(folder, '@@PLUGINFILE@@');
}
