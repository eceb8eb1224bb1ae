import { CoreNavigator } from '@/singletons/companions';
import type { AddonModDataRecord } from './data-records';

type Place = Pick<AddonModDataRecord, 'course' | 'coursemodule'>;

/** Opens an entry by its number, by its place in the list, or both: then one can walk on from it. */
export function openEntryPage(
  { course: courseId, coursemodule: cmId }: Place,
  params: { entryId?: number; offset?: number; group?: number },
): void {
  void CoreNavigator.instance.push('AddonModDataEntryPage', { cmId, courseId, ...params });
}

/** Opens the form of an entry, or of a new one. */
export function openEditPage(
  { course: courseId, coursemodule: cmId }: Place,
  params: { entryId?: number; group?: number },
): void {
  void CoreNavigator.instance.push('AddonModDataEditPage', { cmId, courseId, ...params });
}
