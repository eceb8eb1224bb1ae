import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import { CoreCourseModules } from './module-delegate';

/** Links to the main page of an activity, of every type that has a row: features add handlers only for other pages. */
export const moduleLinks: CoreContentLinksHandler = {
  name: 'CoreCourseModuleLinks',
  handles: (url) => typeOf(url) !== undefined,
  isEnabled: async (_siteId, url, { id }) => !!Number(id) && !!pageOf(url),
  getActions: (_siteIds, url, { id }) => [
    {
      action: async (siteId) => {
        const { CoreLoginHelper } = await import('@/core/login/services/helper');
        await CoreLoginHelper.instance.redirect(pageOf(url)!, { cmId: Number(id) }, siteId);
      },
    },
  ],
};

function typeOf(url: string): string | undefined {
  return /\/mod\/([a-z0-9]+)\/view\.php/.exec(url)?.[1];
}

function pageOf(url: string): string | undefined {
  return CoreCourseModules.instance.getHandler(typeOf(url) ?? '')?.page;
}
