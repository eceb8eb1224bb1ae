import { CoreSites } from '@/singletons/companions';

// Apart from the service, which the main menu would wait for otherwise.

export function canViewPrivateFiles(site = CoreSites.instance.getCurrentSite()): boolean {
  return !!site?.canAccessMyFiles() && !site.isFeatureDisabled('AddonFilesPrivateFiles');
}

export function canViewSiteFiles(site = CoreSites.instance.getCurrentSite()): boolean {
  return !!site && !site.isFeatureDisabled('AddonFilesSiteFiles');
}
