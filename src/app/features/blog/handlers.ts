/*
 * Describes to the delegates how people get to the blog: by the main menu, by somebody's profile
 * or by a link. All three depend on hasBlogs. The profile and the links push the same page with
 * different ids, which end up as filters of the list.
 */
import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import type { CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

const PAGE = 'AddonBlogEntriesPage';

/**
 * The setting and the web service are both needed: a site may have blogs switched on without
 * offering the function that lists them.
 */
const hasBlogs = async (siteId?: string): Promise<boolean> => {
  const site = await CoreSites.instance.getSite(siteId);
  return site.canUseAdvancedFeature('enableblogs') && site.wsAvailable('core_blog_get_entries');
};

/** The entries of the whole site. */
export const blogEntry: CoreMainMenuHandler = {
  name: 'AddonBlog',
  priority: 450,
  isEnabled: () => hasBlogs(),
  getDisplayData: () => ({
    icon: 'fa-newspaper-o',
    title: 'addon.blog.siteblogheading',
    page: 'blog',
    class: 'addon-blog-handler',
    onlyInMore: true,
  }),
};

export const blogOfPerson: CoreUserProfileHandler = {
  name: 'AddonBlog',
  group: 'newpage',
  priority: 300,
  isEnabled: () => hasBlogs(),
  appliesTo: () => true,
  getDisplayData: () => ({
    title: 'addon.blog.blogentries',
    icon: 'fa-newspaper-o',
    class: 'addon-blog-handler',
    action: (_event, { id }, courseId) => CoreNavigator.instance.push(PAGE, { userId: id, courseId }),
  }),
};

export const blogLinks: CoreContentLinksHandler = {
  name: 'AddonBlog',
  handles: (url) => /\/blog\/index\.php/.test(url),
  // Links obey the switch of the menu entry as well, so disabling that entry also stops this
  // handler from taking links.
  isEnabled: async (siteId) =>
    (await hasBlogs(siteId)) && !(await CoreSites.instance.isFeatureDisabled('CoreMainMenuDelegate_AddonBlog', siteId)),
  getActions: (_siteIds, _url, { userid, modid, courseid, entryid, groupid, tagid }) => [
    {
      // The link's modid goes on as cmId, the name of the page's input. Values are passed as they
      // come, because the page converts them.
      action: (_siteId, pages) =>
        pages.push(PAGE, {
          userId: userid,
          cmId: modid,
          courseId: courseid,
          entryId: entryid,
          groupId: groupid,
          tagId: tagid,
        }),
    },
  ],
};
