import { CoreNavigator } from '@/singletons/companions';
import type { CoreCourseRecord } from './records';

/** From a page that belongs to a course to its contents, wherever the page was opened from. */
export async function backToCourse(courseId: number, course?: CoreCourseRecord): Promise<void> {
  const below = CoreNavigator.instance.getPageBelow();
  if (below?.name === 'CoreCourseSectionPage' && below.params['courseId'] === String(courseId)) {
    await CoreNavigator.instance.back();
  } else {
    const options = { replace: true, animated: false };
    await CoreNavigator.instance.push('CoreCourseSectionPage', { courseId, course }, options);
  }
}
