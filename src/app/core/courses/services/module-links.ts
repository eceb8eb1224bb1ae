import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import { CoreSites } from '@/singletons/companions';
import { CoreCourseModules, UNSUPPORTED_MODULE_PAGE } from './module-delegate';

/**
 * Links to the main page of an activity, of whatever type: features add handlers only for other pages. What the client
 * can't show opens the page that says so.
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
        await CoreLoginHelper.instance.redirect(page, { cmId: Number(id) }, siteId);
      },
    },
  ],
};

function typeOf(url: string): string | undefined {
  return /\/mod\/([a-z0-9]+)\/view\.php/.exec(url)?.[1];
}

async function pageOf(type: string, siteId: string): Promise<string> {
  const types = CoreCourseModules.instance;
  const isHere = siteId === CoreSites.instance.getCurrentSiteId();
  const handler = types.getHandler(type) ?? (isHere ? await types.findHandler(type) : undefined);
  const isDisabled = !handler || types.isFeatureDisabled(handler, await CoreSites.instance.getSite(siteId));
  return (!isDisabled && handler.page) || UNSUPPORTED_MODULE_PAGE;
}
