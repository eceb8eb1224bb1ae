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
  /** The group to which somebody belongs with this part: people can have one in each of their groups. */
  label: string;
}

/** The names of the groups or people to whom the parts of a wiki belong; the user's own part first, group by group. */
export async function readSubwikiNames(
  { coursemodule, course }: AddonModWikiRecord,
  subwikis: readonly AddonModWikiSubwiki[],
  { siteId, readingStrategy }: CoreReadOptions,
): Promise<AddonModWikiNamedSubwiki[]> {
  if (subwikis.length < 2) {
    return subwikis.map((subwiki) => ({ ...subwiki, name: '', label: '' }));
  }
  const site = await CoreSites.instance.getSite(siteId);
  const me = site.getUserId();
  const isOfPeople = subwikis.some(({ userid }) => userid);
  const hasGroups = subwikis.some(({ groupid }) => groupid);
  const [groups, people] = await Promise.all([
    hasGroups
      ? ignoreErrors(
          CoreGroups.instance.getActivityAllowedGroups(coursemodule, {
            userId: me,
            siteId: site.getId(),
            readingStrategy,
          }),
        )
      : undefined,
    isOfPeople
      ? CoreUser.instance.findUsers(
          subwikis.flatMap(({ userid }) => userid || []),
          course,
          { siteId, readingStrategy },
        )
      : undefined,
  ]);
  const notInGroup: string = Translate.instance.instant('addon.mod_wiki.notingroup');
  const groupOf = ({ groupid }: AddonModWikiSubwiki): string =>
    groups?.groups.find(({ id }) => id === groupid)?.name ?? notInGroup;
  const nameOf = (subwiki: AddonModWikiSubwiki): string =>
    subwiki.userid ? (people?.get(subwiki.userid)?.fullname ?? notInGroup) : groupOf(subwiki);
  const { compare } = new Intl.Collator();
  return subwikis
    .map((subwiki) => ({
      ...subwiki,
      name: nameOf(subwiki),
      label: isOfPeople && hasGroups ? groupOf(subwiki) : '',
    }))
    .sort(
      (a, b) =>
        compare(a.label, b.label) || Number(b.userid === me) - Number(a.userid === me) || compare(a.name, b.name),
    );
}
