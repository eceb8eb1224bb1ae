import type { CoreCourseRecord } from '../../services/records';

/** When a course begins, ends or ended: what the reader wants to know now. In milliseconds, with the key of its text. */
export function describeCourseDates(
  { startdate = 0, enddate = 0 }: CoreCourseRecord,
  now = Date.now(),
): { text: string; time: number } | undefined {
  const [start, end] = [startdate * 1000, enddate * 1000];
  if (start > now) {
    return { text: 'core.courses.startson', time: start };
  }
  if (end > 0) {
    return { text: end > now ? 'core.courses.endson' : 'core.courses.endedon', time: end };
  }
  return undefined;
}
