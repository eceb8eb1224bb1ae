import { ignoreErrors } from '@/services/utils/utils/promises';
import { AddonModForum } from './forum';
import { AddonModForumHelper } from './forum-helper';
import type { AddonModForumRecord } from './forum-records';

/**
 * The forum in which a discussion stands. An address names only the discussion, and no function of a site tells more, so
 * this looks through the user's forums. Their lists are asked for together, which the site answers as one.
 */
export async function findForumOfDiscussion(
  discussionId: number,
  courseId?: number,
): Promise<AddonModForumRecord | undefined> {
  const forums = await AddonModForum.instance.getForums(courseId);
  const found = await Promise.all(
    forums.map(async (forum) => {
      const discussion = await ignoreErrors(AddonModForumHelper.instance.getDiscussionById(forum, discussionId));
      return discussion && forum;
    }),
  );
  return found.find((forum) => !!forum);
}
