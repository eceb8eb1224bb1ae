import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreTextUtils } from '@/singletons/companions';
import { AddonModWiki, AddonModWikiPlace } from './wiki';
import { AddonModWikiOffline } from './wiki-offline';
import type { AddonModWikiOwner } from './wiki-records';

/** @param html A title as the site sends it. */
export function isTitle(html: string, plain: string): boolean {
  return CoreTextUtils.instance.cleanTags(html, true).trim() === plain.trim();
}

/** Whether a subwiki has a page with this title, as far as the device knows: on the site or waiting. */
export async function isWritten(
  wiki: AddonModWikiPlace,
  owner: AddonModWikiOwner,
  title: string,
  options: CoreReadOptions,
): Promise<boolean> {
  const [waiting, onSite = []] = await Promise.all([
    AddonModWikiOffline.instance.getPage(wiki.id, owner, title, options.siteId),
    ignoreErrors(AddonModWiki.instance.getPages(wiki, owner, options)),
  ]);
  return !!waiting || onSite.some((page) => isTitle(page.title, title));
}
