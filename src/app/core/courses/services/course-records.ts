import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreCourseEnrolmentWay, CoreCourseRecord } from './records';

/** How many colours cards without a picture take turns with. */
const PALETTE_SIZE = 10;

/** A course as the site describes it, to somebody who is in it or to everybody. */
export interface SiteCourse extends Omit<CoreCourseRecord, 'courseformatoptions' | 'enrollment'> {
  category?: number;
  overviewfiles?: CoreWSFileRecord[];
  enrollmentmethods?: string[];
  courseformatoptions?: { name: string; value: string | number }[];
}

const ENROLMENT_WAYS: Readonly<Record<string, CoreCourseEnrolmentWay>> = {
  self: { name: 'core.courses.selfenrolment', icon: 'fa-key' },
  guest: { name: 'core.courses.allowguests', icon: 'fa-unlock' },
  paypal: { name: 'core.courses.paypalaccepted', icon: 'fab-paypal' },
};

/** @param colors The site's own colours of courses. */
export function toCourse(course: SiteCourse, isEnrolled: boolean, colors: readonly string[] = []): CoreCourseRecord {
  const { category, overviewfiles, enrollmentmethods, courseformatoptions, completionusertracked, ...record } = course;
  const picture = overviewfiles?.find(({ mimetype, filename }) =>
    mimetype ? mimetype.startsWith('image/') : /\.(png|jpe?g|gif|webp|svg)$/i.test(filename ?? ''),
  )?.fileurl;
  const colorNumber = course.id % PALETTE_SIZE;
  return {
    ...record,
    categoryid: record.categoryid ?? category,
    isEnrolled,
    // Some sites say 0 for no.
    ...(completionusertracked !== undefined && { completionusertracked: !!completionusertracked }),
    ...(picture && { courseImage: picture, imageThumb: picture }),
    colorNumber,
    color: colors[colorNumber] || undefined,
    ...(enrollmentmethods && { enrollment: enrollmentmethods.flatMap((method) => ENROLMENT_WAYS[method] ?? []) }),
    ...(courseformatoptions && {
      courseformatoptions: Object.fromEntries(courseformatoptions.map(({ name, value }) => [name, value])),
    }),
  };
}

/** What everybody may know of a course, with what its member knows besides. */
export function joinCourses(own: CoreCourseRecord, described: CoreCourseRecord | undefined): CoreCourseRecord {
  const known = Object.fromEntries(Object.entries(own).filter(([, value]) => value !== undefined));
  return { ...described, ...(known as unknown as CoreCourseRecord) };
}

/** Whether only those who teach see the course. Sites say it in several forms. */
export function isCourseHidden({ visible }: CoreCourseRecord): boolean {
  return visible !== undefined && visible !== null && Number(visible) === 0;
}

/** Whether all words of a text stand in the names of a course. */
export function courseMatches({ fullname, displayname, shortname }: CoreCourseRecord, text: string): boolean {
  const names = [fullname, displayname, shortname].join(' ').toLocaleLowerCase();
  return text
    .toLocaleLowerCase()
    .split(/\s+/)
    .every((word) => names.includes(word));
}
