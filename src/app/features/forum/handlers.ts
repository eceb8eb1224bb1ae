import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModForumIndexComponent;

/** A forum's row in its course. */
export const forumRow: CoreCourseModuleHandler = {
  name: 'AddonModForum',
  modName: 'forum',
  isEnabled: () => true,
  page: 'AddonModForumIndexPage',
  getMainComponent: indexScreen,
};

const download = () => import('./services/forum-download');

/** Keeps a forum on the device. */
export const forumDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModForum',
  modName: 'forum',
  component: 'mod_forum',
  isEnabled: () => true,
  getDownloadSize: async ({ id }, courseId) => (await download()).getDownloadSize(id, courseId),
  download: async ({ id }, courseId, options) => (await download()).downloadForum(id, courseId, options),
};

/** Addresses of discussions, and of single posts in them. */
export const discussionLinks: CoreContentLinksHandler = {
  name: 'AddonModForumDiscussionLinks',
  handles: (url) => url.includes('/mod/forum/discuss.php'),
  isEnabled: (_siteId, _url, { d }) => Number(d) > 0,
  getActions: (_siteIds, url, { d, parent }, courseId) => [
    {
      action: (_siteId, pages) =>
        pages.push('AddonModForumDiscussionPage', {
          discussionId: Number(d),
          courseId,
          parent: Number(parent) || undefined,
          postId: Number(/#p(\d+)/.exec(url)?.[1]) || undefined,
        }),
    },
  ],
};

/** Sends what was written without a network. */
export const forumSync = outboxJob(
  'AddonModForum',
  async () => (await import('./services/forum-sync')).AddonModForumSync.instance,
);
