import { CoreSites } from '@/singletons/companions';

/**
 * Whether a site, by default the current one, lets the app show tags. Apart from the service, which the main menu would
 * wait for otherwise.
 */
export function areTagsAvailable(site = CoreSites.instance.getCurrentSite()): boolean {
  return (
    // Old sites have tags, but tell nobody about them.
    !!site?.wsAvailable('core_tag_get_tagindex_per_area') &&
    !site.isFeatureDisabled('NoDelegate_CoreTag') &&
    site.canUseAdvancedFeature('usetags')
  );
}
