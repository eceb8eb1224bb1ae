import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { AddonModForum, AddonModForumProvider } from './forum';
import type {
  AddonModForumChangeDiscussionEventData,
  AddonModForumDiscussion,
  AddonModForumPlace,
} from './forum-records';

/** One of them. */
export type DiscussionStateChange = { locked: boolean } | { pinned: boolean } | { starred: boolean };

/** What others do to a discussion that is on the screen. */
export function withChange(
  discussion: AddonModForumDiscussion,
  { locked, pinned, starred }: AddonModForumChangeDiscussionEventData,
): AddonModForumDiscussion {
  return {
    ...discussion,
    locked: locked ?? discussion.locked,
    pinned: pinned ?? discussion.pinned,
    starred: starred ?? discussion.starred,
  };
}

/** Locks, pins or stars a discussion, or the reverse, and tells all screens that show it. Gives whether it worked. */
export async function changeDiscussion(
  forum: AddonModForumPlace,
  discussionId: number,
  change: DiscussionStateChange,
): Promise<boolean> {
  const forums = AddonModForum.instance;
  const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
  try {
    if ('locked' in change) {
      await forums.setLockState(forum.id, discussionId, change.locked);
    } else if ('pinned' in change) {
      await forums.setPinState(discussionId, change.pinned);
    } else {
      await forums.toggleFavouriteState(discussionId, change.starred);
    }
  } catch (error) {
    void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errorchange', true);
    return false;
  } finally {
    void loading.dismiss();
  }
  const data: AddonModForumChangeDiscussionEventData = { forumId: forum.id, cmId: forum.cmid, discussionId, ...change };
  CoreEvents.trigger(AddonModForumProvider.CHANGE_DISCUSSION_EVENT, data, CoreSites.instance.getCurrentSiteId());
  return true;
}
