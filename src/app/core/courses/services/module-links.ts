import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import { CoreSites } from '@/singletons/companions';
import { CoreCourseModules, UNSUPPORTED_MODULE_PAGE } from './module-delegate';

/**
 * Links to the main page of an activity, of whatever type: features add handlers only for other pages. What is only a
 * row of its course opens the course, and what the client can't show the page that says so.
 */
export const moduleLinks: CoreContentLinksHandler = {
  name: 'CoreCourseModuleLinks',
  handles: (url) => typeOf(url) !== undefined,
  isEnabled: (_siteId, _url, { id }) => Number(id) > 0,
  getActions: (_siteIds, url, { id }) => [
    {
      action: async (siteId = CoreSites.instance.getCurrentSiteId()) => {
        const { CoreLoginHelper } = await import('@/core/login/services/helper');
        const page = await pageOf(typeOf(url) ?? '', siteId);
        if (page) {
          await CoreLoginHelper.instance.redirect(page, { cmId: Number(id) }, siteId);
          return;
        }
        const [{ CoreCourse }, { CoreCourseHelper }] = await Promise.all([
          import('./course'),
          import('./course-helper'),
        ]);
        const { courseId } = await CoreCourse.instance.getModulePlace(Number(id), siteId);
        await CoreCourseHelper.instance.getAndOpenCourse(courseId, {}, siteId);
      },
    },
  ],
};

function typeOf(url: string): string | undefined {
  return /\/mod\/([a-z0-9]+)\/view\.php/.exec(url)?.[1];
}

/** Nothing for what is only a row. */
async function pageOf(type: string, siteId: string): Promise<string | undefined> {
  const types = CoreCourseModules.instance;
  const isHere = siteId === CoreSites.instance.getCurrentSiteId();
  const handler = types.getHandler(type) ?? (isHere ? await types.findHandler(type) : undefined);
  const isDisabled = !handler || types.isFeatureDisabled(handler, await CoreSites.instance.getSite(siteId));
  return isDisabled ? UNSUPPORTED_MODULE_PAGE : handler.page;
}
