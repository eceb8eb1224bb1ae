import type { CoreSite } from '@/classes/site';
import { CoreSites, CoreUtils } from '@/singletons/companions';

// What the neighbouring services get with their next steps. This file goes away with them.

interface Sites {
  getSite(siteId?: string): Promise<CoreSite>;
  getCurrentSiteId(): string;
}

interface FileUtils {
  getMimeTypeFromUrl(url: string): Promise<string>;
}

export const sites = (): Sites => CoreSites.instance as unknown as Sites;
export const fileUtils = (): FileUtils => CoreUtils.instance as unknown as FileUtils;
