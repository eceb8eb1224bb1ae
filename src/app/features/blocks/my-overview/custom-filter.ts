import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';

/** The courses of the user in which a field of the institution has a value: their ids. */
export async function getCoursesByCustomField(
  field: string,
  value: string,
  { siteId, readingStrategy }: CoreReadOptions = {},
): Promise<number[]> {
  const site = await CoreSites.instance.getSite(siteId);
  const { courses } = await site.read<{ courses: { id: number }[] }>(
    'core_course_get_enrolled_courses_by_timeline_classification',
    { classification: 'customfield', customfieldname: field, customfieldvalue: value },
    getReadingStrategyPreSets(readingStrategy),
  );
  return courses.map(({ id }) => id);
}
