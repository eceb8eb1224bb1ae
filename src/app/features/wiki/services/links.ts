import { CoreCourse } from '@/core/courses/services/course';
import type { CorePageParams } from '@/services/navigator';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { isWritten } from './titles';
import { AddonModWiki } from './wiki';

/** What an address inside a wiki opens. */
export async function findTarget(url: string, siteId?: string): Promise<{ name: string; params: CorePageParams }> {
  // Sites write the spaces of titles as "+".
  const { pageid, wid, title, group, uid, section } = Object.fromEntries(new URL(url).searchParams);
  const placeOf = async (wikiId: number) => {
    const { courseId, cmId } = await CoreCourse.instance.getModulePlaceByInstance('wiki', wikiId, siteId);
    return { courseId, cmId };
  };
  if (url.includes('/create.php')) {
    const id = Number(wid);
    const [groupid, userid] = [Number(group) || 0, Number(uid) || 0];
    const place = await placeOf(id);
    const params = { ...place, groupId: groupid, userId: userid, pageTitle: title };
    // Somebody may have written it since the link was drawn.
    const options = { siteId, readingStrategy: ReadingStrategy.PreferNetwork };
    return (await isWritten({ id, coursemodule: place.cmId }, { groupid, userid }, title, options))
      ? { name: 'AddonModWikiIndexPage', params }
      : { name: 'AddonModWikiEditPage', params: { ...params, isOther: 1 } };
  }
  const pageId = Number(pageid);
  const { wikiid, groupid: groupId, userid: userId } = await AddonModWiki.instance.getPage(pageId, { cmId: 0, siteId });
  const params = { ...(await placeOf(wikiid)), groupId, userId, pageId };
  return url.includes('/edit.php')
    ? { name: 'AddonModWikiEditPage', params: { ...params, section } }
    : { name: 'AddonModWikiIndexPage', params: { ...params, action: url.includes('/map.php') ? 'map' : undefined } };
}
