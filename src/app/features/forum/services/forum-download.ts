import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreUser } from '@/features/user';
import { CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { isFileEntry } from '@/services/utils/utils/files';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreFilepool } from '@/singletons/companions';
import { AddonModForum } from './forum';
import type { AddonModForumPost, AddonModForumRecord } from './forum-records';

/** The form of a new discussion opens without a network once this was read. Who may not write needs none of it. */
export async function readWhatWritersNeed(forum: AddonModForumRecord, options: CoreReadOptions = {}): Promise<void> {
  const { cmid: cmId, id, course } = forum;
  const ignoreCache = !!options.readingStrategy;
  await Promise.allSettled([
    AddonModForum.instance.getAccessInformation(forum, options),
    AddonModForum.instance.canAddDiscussion(id, { cmId, ...options }),
    AddonModForum.instance.canAddDiscussionToAll(id, { cmId, ...options }),
    CoreGroups.instance.getActivityGroupInfo(cmId, false, undefined, options.siteId, ignoreCache),
    CoreGroups.instance.getUserGroupsInCourse(course, options.siteId),
  ]);
}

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
    readWhatWritersNeed(forum, options),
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
  return [...new Map(files.map((file) => [file.fileurl, file])).values()];
}

function filesOf({ message, attachments, author }: AddonModForumPost): CoreWSFileRecord[] {
  const embedded = CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(message);
  // Faces too, except the drawing for those who have none.
  const { profileimageurl: fileurl } = author;
  const face = fileurl?.includes('/pluginfile.php/') ? [{ fileurl }] : [];
  return [...embedded, ...face, ...attachments.filter((file): file is CoreWSFileRecord => !isFileEntry(file))];
}
