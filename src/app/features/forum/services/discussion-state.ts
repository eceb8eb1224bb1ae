/*
 * Changes one state of a discussion on the site and keeps the screens in step. changeDiscussion
 * sends the request, with a check at hand that reads the state back, and triggers an event once it
 * worked. withChange merges the data of such an event into a discussion and gives a new object.
 */
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { makeSure } from '@/services/sync/lost-answer';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { AddonModForum, AddonModForumProvider } from './forum';
import { AddonModForumHelper } from './forum-helper';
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
  // Only a missing value falls back to the old one. An event with just pinned false unpins the
  // discussion and leaves locked and starred alone.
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
  const isMade = async (): Promise<boolean> => {
    // Only the network will do: a kept answer could show the state from before the request.
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork };
    const now = await AddonModForumHelper.instance.getDiscussionById(forum, discussionId, options);
    return Object.entries(change).every(([name, value]) => !!now[name as 'locked' | 'pinned' | 'starred'] === value);
  };
  const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
  try {
    // Asks for the key, not its value, since locked false is a change as well.
    if ('locked' in change) {
      await makeSure(forums.setLockState(forum.id, discussionId, change.locked), isMade);
    } else if ('pinned' in change) {
      await makeSure(forums.setPinState(discussionId, change.pinned), isMade);
    } else {
      await makeSure(forums.toggleFavouriteState(discussionId, change.starred), isMade);
    }
  } catch (error) {
    void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errorchange', true);
    return false;
  } finally {
    void loading.dismiss();
  }
  // Reached only after success, because the catch has returned already.
  const data: AddonModForumChangeDiscussionEventData = { forumId: forum.id, cmId: forum.cmid, discussionId, ...change };
  CoreEvents.trigger(AddonModForumProvider.CHANGE_DISCUSSION_EVENT, data, CoreSites.instance.getCurrentSiteId());
  return true;
}
