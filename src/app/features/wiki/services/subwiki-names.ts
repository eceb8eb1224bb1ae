import { CoreUser } from '@/features/user';
import { CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import type { AddonModWikiRecord, AddonModWikiSubwiki } from './wiki-records';

/** A subwiki with the name by which people choose it. */
export interface AddonModWikiNamedSubwiki extends AddonModWikiSubwiki {
  name: string;
}

/** The names of the groups or people to whom the parts of a wiki belong; the user's own part first. */
export async function readSubwikiNames(
  { coursemodule, course }: AddonModWikiRecord,
  subwikis: readonly AddonModWikiSubwiki[],
  { siteId, readingStrategy }: CoreReadOptions,
): Promise<AddonModWikiNamedSubwiki[]> {
  if (subwikis.length < 2) {
    return subwikis.map((subwiki) => ({ ...subwiki, name: '' }));
  }
  const site = await CoreSites.instance.getSite(siteId);
  const me = site.getUserId();
  const isOfPeople = subwikis.some(({ userid }) => userid);
  const [groups, people] = await Promise.all([
    isOfPeople
      ? undefined
      : ignoreErrors(
          CoreGroups.instance.getActivityAllowedGroups(coursemodule, me, site.getId(), false, readingStrategy),
        ),
    isOfPeople
      ? CoreUser.instance.findUsers(
          subwikis.flatMap(({ userid }) => userid || []),
          course,
          { siteId, readingStrategy },
        )
      : undefined,
  ]);
  const nameOf = ({ groupid, userid }: AddonModWikiSubwiki): string =>
    (userid ? people?.get(userid)?.fullname : groups?.groups.find(({ id }) => id === groupid)?.name) ??
    Translate.instance.instant('addon.mod_wiki.notingroup');
  const { compare } = new Intl.Collator();
  return subwikis
    .map((subwiki) => ({ ...subwiki, name: nameOf(subwiki) }))
    .sort((a, b) => Number(b.userid === me) - Number(a.userid === me) || compare(a.name, b.name));
}
