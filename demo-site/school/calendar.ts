/*
 * Turns a fixed list of plans, placed by day and hour relative to today, into calendar entries
 * with ids and absolute times. firstEntries drops plans whose group the school lacks, repeats
 * weekly ones, and asks timeOn for each start. Times and durations are in seconds.
 */
import type { School } from './school.ts';

export type EventType = 'user' | 'site' | 'course' | 'group' | 'category';

/** What somebody has put into the calendar. The dates of activities are read from the activities. */
export interface Entry {
  readonly id: number;
  name: string;
  /** HTML */
  description: string;
  location: string;
  timestart: number;
  timeduration: number;
  type: EventType;
  courseId?: number;
  groupId?: number;
  categoryId?: number;
  readonly userId: number;
  /** The first entry of its series. */
  readonly repeatId?: number;
}

const HOUR = 3600;
const MAYA = 3;
const DANIEL = 4;
const ADMIN = 2;

type Plan = Omit<Partial<Entry>, 'timestart'> &
  Pick<Entry, 'name' | 'type'> & {
    /**
     * Days from today; negative lies in the past, so -1 is yesterday.
     */
    readonly day: number;
    readonly at: readonly [hour: number, minute: number];
    /**
     * Number of weekly copies. Left out it counts as 1, and the entry gets no repeatId.
     */
    readonly weeks?: number;
  };

/** What stands in the calendar of a new world: events of every kind, long and short, over midnight and in series. */
const PLANS: readonly Plan[] = [
  {
    name: 'Dentist',
    type: 'user',
    userId: MAYA,
    day: 1,
    at: [15, 30],
    timeduration: 45 * 60,
    location: 'Quay Street 4',
    description: '<p>Bring the <strong>insurance card</strong>.</p>',
  },
  { name: 'Call Lena', type: 'user', userId: MAYA, day: 0, at: [23, 50] },
  {
    name: 'Night walk on the shore',
    type: 'course',
    courseId: 2,
    day: 2,
    at: [22, 0],
    timeduration: 5 * HOUR,
    location: 'The Long Pier',
    description: '<p>Low tide is at half past midnight. Bring a <em>red</em> torch.</p>',
  },
  {
    name: 'Rowing practice',
    type: 'course',
    courseId: 20,
    day: 3,
    at: [16, 0],
    timeduration: 90 * 60,
    location: 'Boat house',
    weeks: 6,
  },
  {
    name: 'Limpets: clean the aquarium',
    type: 'group',
    courseId: 2,
    groupId: 20,
    day: 4,
    at: [14, 0],
    timeduration: HOUR,
  },
  {
    name: 'Week of the sciences',
    type: 'category',
    categoryId: 1,
    userId: ADMIN,
    day: 5,
    at: [9, 0],
    timeduration: 4 * 24 * HOUR + 8 * HOUR,
    description: '<p>Every afternoon another laboratory opens its doors.</p>',
  },
  {
    name: 'School closed: <em>storm</em> drill &amp; repairs',
    type: 'site',
    userId: ADMIN,
    day: 6,
    at: [0, 0],
    timeduration: 24 * HOUR,
  },
  { name: 'Parents’ evening', type: 'site', userId: ADMIN, day: -1, at: [18, 0], timeduration: 2 * HOUR },
];

/** The time on the site's own clock, so many days from today. */
export function timeOn(now: number, day: number, hour = 0, minute = 0): number {
  const date = new Date(now * 1000);
  // Date carries overflowing days into the next month: on 30 January, day 5 asks for 35 January
  // and gives 4 February. Counting calendar days instead of adding 86400 seconds keeps the hour
  // right when the clocks change.
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + day, hour, minute).getTime() / 1000;
}

export function firstEntries(now: number, school: School): Entry[] {
  let last = 100;
  const groups = new Set(school.courses.flatMap((course) => course.groups.map((group) => group.id)));
  // Filtering comes before numbering, so a dropped plan uses up no id. Plans without a groupId
  // always stay.
  return PLANS.filter(({ groupId }) => !groupId || groups.has(groupId)).flatMap(({ day, at, weeks = 1, ...plan }) => {
    // Taken before the copies raise last. Three single plans get 101 to 103, so the six rowing
    // entries get 104 to 109, all with repeatId 104.
    const first = last + 1;
    return Array.from({ length: weeks }, (_, week) => ({
      description: '',
      location: '',
      timeduration: 0,
      userId: DANIEL,
      ...plan,
      id: ++last,
      timestart: timeOn(now, day + 7 * week, ...at),
      ...(weeks > 1 && { repeatId: first }),
    }));
  });
}
