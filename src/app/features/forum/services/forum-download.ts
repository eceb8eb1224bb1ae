import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreUser } from '@/features/user';
import { CoreFilepool } from '@/services/filepool';
import { CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreFileSizeSum } from '@/services/utils/dom';
import { isFileEntry } from '@/services/utils/utils/files';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CorePluginFile } from '@/singletons/companions';
import { AddonModForum } from './forum';
import type { AddonModForumPost, AddonModForumRecord } from './forum-records';

/** The form of a new discussion opens without a network once this was read. Who may not write needs none of it. */
export async function readWhatWritersNeed(forum: AddonModForumRecord, options: CoreReadOptions = {}): Promise<void> {
  const { cmid: cmId, id, course } = forum;
  await Promise.allSettled([
    AddonModForum.instance.getAccessInformation(forum, options),
    AddonModForum.instance.canAddDiscussion(id, { cmId, ...options }),
    AddonModForum.instance.canAddDiscussionToAll(id, { cmId, ...options }),
    CoreGroups.instance.getActivityGroupInfo(cmId, options),
    CoreGroups.instance.getUserGroupsInCourse(course, options),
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
  const forum = await AddonModForum.instance.getForum(courseId, cmId, options);
  const [posts] = await Promise.all([
    readPosts(forum, options),
    readWhatWritersNeed(forum, options),
    ignoreErrors(CoreUser.instance.getUserPreference('forum_displaymode', options)),
  ]);

  // The same faces look out of many forums, so they belong to none: they stay when this one is deleted.
  const faces = new Set(posts.flatMap(({ author }) => author.profileimageurl ?? []));
  const pictures = [...faces].filter((url) => url.includes('/pluginfile.php/')).map((fileurl) => ({ fileurl }));
  await ignoreErrors(CoreFilepool.instance.addFilesToQueue(options.siteId, pictures));
  return filesOf(forum, posts);
}

/** What a download would fetch beside texts. Only the posts themselves tell. */
export async function getDownloadSize(cmId: number, courseId: number): Promise<CoreFileSizeSum> {
  const forum = await AddonModForum.instance.getForum(courseId, cmId);
  return CorePluginFile.instance.getFilesDownloadSize(filesOf(forum, await readPosts(forum)));
}

async function readPosts(forum: AddonModForumRecord, options?: CoreReadOptions): Promise<AddonModForumPost[]> {
  const forums = AddonModForum.instance;
  const all: AddonModForumPost[] = [];
  const [{ value: order }] = forums.getSortOrders();
  for (let page = 0, more = true; more; page++) {
    const { discussions, canLoadMore } = await forums.getDiscussions(forum, order, page, options);
    for (let first = 0; first < discussions.length; first += AT_ONCE) {
      const some = discussions.slice(first, first + AT_ONCE);
      const read = await Promise.all(
        some.map(({ discussion }) => forums.getDiscussionPosts(discussion, forum, options)),
      );
      all.push(...read.flatMap(({ posts }) => posts));
    }
    more = canLoadMore;
  }
  return all;
}

function filesOf(forum: AddonModForumRecord, posts: readonly AddonModForumPost[]): CoreWSFileRecord[] {
  const files = posts.flatMap(({ message, attachments }) => [
    ...CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(message),
    ...attachments.filter((file): file is CoreWSFileRecord => !isFileEntry(file)),
  ]);
  return [...new Map([...introFilesOf(forum), ...files].map((file) => [file.fileurl, file])).values()];
}
