/*
 * Turns the query of a wiki address into the name of a screen and its parameters. An address with
 * /create.php is resolved through the wiki or the subwiki it names, and leads to the form unless a
 * page with that title is found. Other addresses are resolved through their page number, and the
 * wiki number in that page's record gives the course and module. A failed lookup rejects instead
 * of giving a target.
 */
import { translatedError } from '@/classes/translated-error';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourses } from '@/core/courses/services/courses';
import type { CorePageParams } from '@/services/navigator';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWritten } from './titles';
import { AddonModWiki } from './wiki';
import type { AddonModWikiSubwiki } from './wiki-records';

/** What an address inside a wiki opens. */
export async function findTarget(
  url: string,
  siteId?: string,
  courseId?: number,
): Promise<{ name: string; params: CorePageParams }> {
  // Sites write the spaces of titles as "+".
  const { pageid, wid, swid, title, group, uid, section } = Object.fromEntries(new URL(url).searchParams);
  const placeOf = async (wikiId: number) => {
    const { courseId, cmId } = await CoreCourse.instance.getModulePlaceByInstance('wiki', wikiId, siteId);
    return { courseId, cmId };
  };
  if (url.includes('/create.php')) {
    // A missing wid becomes NaN and a wid of 0 stays 0; both are falsy, so swid is looked up
    // instead.
    const subwiki = Number(wid) ? undefined : await findSubwiki(Number(swid), siteId, courseId);
    // With wid=7 the id is 7, and group and uid come from the address, 0 where absent; a subwiki
    // that was found supplies all three itself.
    const id = subwiki?.wikiid ?? Number(wid);
    const { groupid, userid } = subwiki ?? { groupid: Number(group) || 0, userid: Number(uid) || 0 };
    const place = await placeOf(id);
    const params = { ...place, groupId: groupid, userId: userid, pageTitle: title };
    // Somebody may have written it since the link was drawn.
    const options = { siteId, readingStrategy: ReadingStrategy.PreferNetwork };
    return (await isWritten({ id, coursemodule: place.cmId }, { groupid, userid }, title, options))
      ? { name: 'AddonModWikiIndexPage', params }
      : { name: 'AddonModWikiEditPage', params: { ...params, isOther: 1 } };
  }
  const pageId = Number(pageid);
  // The page has to be read first: the address holds no wiki number, and placeOf needs one.
  const { wikiid, groupid: groupId, userid: userId } = await AddonModWiki.instance.getPage(pageId, { cmId: 0, siteId });
  const params = { ...(await placeOf(wikiid)), groupId, userId, pageId };
  return url.includes('/edit.php')
    ? { name: 'AddonModWikiEditPage', params: { ...params, section } }
    : { name: 'AddonModWikiIndexPage', params: { ...params, action: url.includes('/map.php') ? 'map' : undefined } };
}

/** Many sites name only the part of the wiki. Mostly the device knows it: it has just shown the page with the link. */
async function findSubwiki(id: number, siteId?: string, courseId?: number): Promise<AddonModWikiSubwiki> {
  const courses = courseId ? [{ id: courseId }] : await CoreCourses.instance.getUserCourses({ siteId });
  // The second round, without a strategy, runs only when the cache had no match.
  for (const readingStrategy of [ReadingStrategy.OnlyCache, undefined]) {
    const options = { siteId, readingStrategy };
    // A course that can't be read counts as having no wikis, so the others are still searched.
    const wikis = await Promise.all(
      courses.map((course) => ignoreErrors(AddonModWiki.instance.getWikis(course.id, options))),
    );
    const subwikis = await Promise.all(
      wikis.flatMap((some) => some ?? []).map((wiki) => ignoreErrors(AddonModWiki.instance.getSubwikis(wiki, options))),
    );
    // A swid that isn't a number is NaN, which equals no id, so the search ends in the error
    // below.
    const found = subwikis.flatMap((some) => some ?? []).find((subwiki) => subwiki.id === id);
    if (found) {
      return found;
    }
  }
  throw translatedError('core.course.modulenotfound');
}
