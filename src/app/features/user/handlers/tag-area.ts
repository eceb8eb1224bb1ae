/*
 * Turns the HTML that lists the people of a tag into profiles, and names the component that draws
 * them. The component is imported only when it is asked for.
 */
import type { CoreTagAreaHandler } from '@/core/tag/services/tag-area-delegate';
import type { CoreUserProfile } from '@/core/user/services/user-records';
import { CoreDomUtils, CoreUrlUtils } from '@/singletons/companions';

/** People who have a tag among their interests. */
export const userTagArea: CoreTagAreaHandler = {
  name: 'CoreUserTagArea',
  type: 'core/user',
  isEnabled: () => true,
  parseContent: parseUsers,
  getComponent: async () => (await import('../components/tag-area/tag-area')).CoreUserTagAreaComponent,
};

function parseUsers(content: string): CoreUserProfile[] {
  const boxes = CoreDomUtils.instance.convertToElement(content).querySelectorAll('.user-box');
  // The id is taken from the query of the first link in a box: `?id=7` gives 7. A missing id
  // becomes NaN, which the filter drops just as it drops 0.
  return Array.from(boxes, (box) => ({
    id: Number(CoreUrlUtils.instance.extractUrlParams(box.querySelector('a')?.getAttribute('href') ?? '')['id']),
    fullname: box.textContent?.trim() ?? '',
    profileimageurl: box.querySelector('img.userpicture')?.getAttribute('src') ?? undefined,
  })).filter(({ id }) => id);
}
