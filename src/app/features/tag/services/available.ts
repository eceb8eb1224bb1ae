import { CoreSites } from '@/singletons/companions';

/**
 * Whether a site, by default the current one, lets the app show tags. Apart from the service, which the main menu would
 * wait for otherwise.
 */
export function areTagsAvailable(site = CoreSites.instance.getCurrentSite()): boolean {
  return !!site && !site.isFeatureDisabled('NoDelegate_CoreTag') && site.canUseAdvancedFeature('usetags');
}
