import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreUser } from '@/features/user';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { isFileEntry } from '@/services/utils/utils/files';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreFilepool, CoreGroups } from '@/singletons/companions';
import { AddonModForum } from './forum';
import type { AddonModForumPost } from './forum-records';

/** So many discussions are read at a time. */
const AT_ONCE = 20;

/** Reads all that the screens of a forum need, and gives the files in it. */
export async function downloadForum(
  cmId: number,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const forums = AddonModForum.instance;
  const forum = await forums.getForum(courseId, cmId, options);
  const files = introFilesOf(forum);

  await Promise.all([
    forums.getAccessInformation(forum, options),
    // Who may not write can still read.
    ignoreErrors(forums.canAddDiscussion(forum.id, { cmId, ...options })),
    ignoreErrors(forums.canAddDiscussionToAll(forum.id, { cmId, ...options })),
    ignoreErrors(CoreGroups.instance.getActivityGroupInfo(cmId, false, undefined, options.siteId, true)),
    ignoreErrors(CoreGroups.instance.getUserGroupsInCourse(courseId, options.siteId)),
    ignoreErrors(CoreUser.instance.getUserPreference('forum_displaymode', options)),
  ]);

  const [{ value: order }] = forums.getSortOrders();
  for (let page = 0, more = true; more; page++) {
    const { discussions, canLoadMore } = await forums.getDiscussions(forum, order, page, options);
    for (let first = 0; first < discussions.length; first += AT_ONCE) {
      const some = discussions.slice(first, first + AT_ONCE);
      const read = await Promise.all(
        some.map(({ discussion }) => forums.getDiscussionPosts(discussion, forum, options)),
      );
      files.push(...read.flatMap(({ posts }) => posts.flatMap(filesOf)));
    }
    more = canLoadMore;
  }
  return files;
}

function filesOf({ message, attachments }: AddonModForumPost): CoreWSFileRecord[] {
  const embedded = CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(message);
  return [...embedded, ...attachments.filter((file): file is CoreWSFileRecord => !isFileEntry(file))];
}
