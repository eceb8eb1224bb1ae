import type { CoreSite } from '@/classes/site';
import { CoreSites, CoreUtils } from '@/singletons/companions';

// What the neighbouring services get with their next steps. This file goes away with them.

interface Sites {
  getSite(siteId?: string): Promise<CoreSite>;
  getCurrentSite(): CoreSite | undefined;
  getCurrentSiteId(): string;
}

interface FileUtils {
  getMimeTypeFromUrl(url: string): Promise<string>;
  openFile(path: string): Promise<void>;
  openOnlineFile(url: string): Promise<void>;
}

export const sites = (): Sites => CoreSites.instance as unknown as Sites;
export const fileUtils = (): FileUtils => CoreUtils.instance as unknown as FileUtils;
