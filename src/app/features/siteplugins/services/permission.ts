import type { CoreSite } from '@/classes/site';
import { isUnencrypted } from '@/services/sites/encryption';
import { CoreConfig, CoreSites } from '@/singletons/companions';

/**
 * Whether code of a site may run in the app, where it could read everything that the app has stored. "unasked": the user
 * decides, since there are accounts of other sites. "insecure": others on the way could change it.
 */
export type CoreSitePluginsPermission = 'allowed' | 'declined' | 'unasked' | 'insecure';

const answerOf = (site: CoreSite): string => `CoreSitePlugins:${site.getURL()}`;

export async function getPermission(site: CoreSite): Promise<CoreSitePluginsPermission> {
  if (isUnencrypted(site.getURL())) {
    return 'insecure';
  }
  const stored = await CoreSites.instance.getSites();
  if (stored.every(({ siteUrl }) => siteUrl === site.getURL())) {
    return 'allowed';
  }
  const answer = await CoreConfig.instance.get(answerOf(site), '');
  return answer === 'allowed' || answer === 'declined' ? answer : 'unasked';
}

/** Remembers what the user said, for all accounts of the site. */
export async function storeAnswer(site: CoreSite, answer: 'allowed' | 'declined'): Promise<void> {
  await CoreConfig.instance.set(answerOf(site), answer);
}
