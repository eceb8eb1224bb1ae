import type { CoreCourseBlock } from '@/core/block/services/block-delegate';
import type { CoreCourseRecord } from '@/core/courses/services/records';
import { parseJSON } from '@/services/utils/text/json';

export type CourseSort = 'fullname' | 'shortname' | 'lastaccess';

/** Which courses a filter leaves. */
type Rule = (course: CoreCourseRecord, now: number) => boolean;

const isFuture: Rule = ({ startdate = 0 }, now) => startdate > now;
const isPast: Rule = ({ enddate = 0, completed }, now) => !!completed || (enddate > 0 && enddate < now);
const isShown: Rule = ({ hidden }) => !hidden;

/** The filters, in the order of the list, and the site's settings that offer them. Custom ones stand after "past". */
export const FILTERS: Readonly<Record<string, { label: string; setting: string; rule: Rule; disables?: boolean }>> = {
  allincludinghidden: {
    label: 'addon.block_myoverview.allincludinghidden',
    setting: 'displaygroupingallincludinghidden',
    rule: () => true,
  },
  all: { label: 'addon.block_myoverview.all', setting: 'displaygroupingall', rule: isShown },
  inprogress: {
    label: 'addon.block_myoverview.inprogress',
    setting: 'displaygroupinginprogress',
    rule: (course, now) => isShown(course, now) && !isFuture(course, now) && !isPast(course, now),
    disables: true,
  },
  future: {
    label: 'addon.block_myoverview.future',
    setting: 'displaygroupingfuture',
    rule: (course, now) => isShown(course, now) && isFuture(course, now) && !isPast(course, now),
    disables: true,
  },
  past: {
    label: 'addon.block_myoverview.past',
    setting: 'displaygroupingpast',
    rule: (course, now) => isShown(course, now) && isPast(course, now),
    disables: true,
  },
  favourite: {
    label: 'addon.block_myoverview.favourites',
    setting: 'displaygroupingfavourites',
    rule: (course, now) => isShown(course, now) && !!course.isfavourite,
    disables: true,
  },
  hidden: {
    label: 'addon.block_myoverview.hiddencourses',
    setting: 'displaygroupinghidden',
    rule: ({ hidden }) => !!hidden,
    disables: true,
  },
};

/** A filter by a field that the institution has added to its courses. */
export interface CustomFilter {
  name: string;
  value: string;
}

/** What the site has set for the block. */
export interface OverviewSettings {
  /** By their keys and "custom"; what is missing is offered. */
  hidden: ReadonlySet<string>;
  customField: string;
  customFilter: CustomFilter[];
}

export function readSettings({ configs = [] }: CoreCourseBlock): OverviewSettings {
  const values = new Map(configs.map(({ name, value }) => [name, parseJSON(value, undefined) as unknown]));
  const isOff = (setting: string): boolean => values.has(setting) && String(values.get(setting)) !== '1';
  const exported = values.get('customfieldsexport');
  const customFilter = (Array.isArray(exported) ? exported : []).map((one: Partial<CustomFilter>) => ({
    name: String(one.name ?? ''),
    value: String(one.value ?? ''),
  }));
  return {
    hidden: new Set([
      ...Object.entries(FILTERS).flatMap(([key, { setting }]) => (isOff(setting) ? [key] : [])),
      ...(isOff('displaygroupingcustomfield') ? ['custom'] : []),
    ]),
    customField: String(values.get('customfiltergrouping') ?? ''),
    customFilter,
  };
}

/** A copy, in order. Courses that the user never opened come last among those by visit. */
export function sortCourses(courses: readonly CoreCourseRecord[], sort: CourseSort): CoreCourseRecord[] {
  const byName = (a: string, b: string): number => a.localeCompare(b, undefined, { numeric: true });
  return courses.toSorted((a, b) =>
    sort === 'lastaccess'
      ? (b.lastaccess ?? 0) - (a.lastaccess ?? 0) || byName(a.fullname, b.fullname)
      : byName(a[sort] ?? '', b[sort] ?? ''),
  );
}
