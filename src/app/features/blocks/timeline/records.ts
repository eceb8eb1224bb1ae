import type { CoreCourseRecord } from '@/core/courses/services/records';

/** Something that the user has to do, or had to. Times are in seconds; names are HTML. */
export interface TimelineEvent {
  id: number;
  name: string;
  /** The page of the activity. */
  url: string;
  timesort: number;
  modulename?: string;
  iconUrl?: string;
  course?: { id: number; fullnamedisplay: string };
  action?: { name: string; url: string; actionable: boolean; showitemcount: boolean; itemcount: number };
}

/** A list of events of which the site may have more. */
export interface TimelinePage {
  events: TimelineEvent[];
  canLoadMore: boolean;
}

export type TimelineCourse = CoreCourseRecord & TimelinePage;

/** The times between which events are shown, in seconds. A side that is missing has no end. */
export interface TimelineRange {
  from?: number;
  to?: number;
}

const DAYS_AHEAD: Readonly<Record<string, number>> = {
  next7days: 7,
  next30days: 30,
  next3months: 90,
  next6months: 180,
};

/** The choices about what is still to come, in order. */
export const FORWARD_RANGES = Object.keys(DAYS_AHEAD);

/** @param key "all", "overdue" or one of the above. */
export function getRange(key: string, now = new Date()): TimelineRange {
  const seconds = now.getTime() / 1000;
  if (key === 'overdue') {
    return { to: seconds };
  }
  const days = DAYS_AHEAD[key];
  if (!days) {
    return {};
  }
  // The last day counts whole.
  const end = new Date(now.getFullYear(), now.getMonth(), now.getDate() + days + 1);
  return { from: seconds, to: end.getTime() / 1000 };
}

/** The events of one day. */
export interface TimelineDay {
  dayTimestamp: number;
  /** Of its heading, where it says something. */
  color?: string;
  events: TimelineEvent[];
}

/** The events within a range, earliest first, by the days of the reader. */
export function groupByDay(
  events: readonly TimelineEvent[],
  { from = -Infinity, to = Infinity }: TimelineRange,
  now = new Date(),
): TimelineDay[] {
  const inRange = events
    .filter(({ timesort }) => timesort >= from && timesort < to)
    .sort((a, b) => a.timesort - b.timesort);
  const days = Map.groupBy(inRange, ({ timesort }) => startOfDay(new Date(timesort * 1000)));
  return Array.from(days, ([day, ofDay]) => {
    const isOverdue = ofDay.every(({ timesort }) => timesort * 1000 < now.getTime());
    const color = isOverdue ? 'danger' : day === startOfDay(now) ? 'primary' : undefined;
    return { dayTimestamp: day / 1000, color, events: ofDay };
  });
}

function startOfDay(time: Date): number {
  return new Date(time.getFullYear(), time.getMonth(), time.getDate()).getTime();
}
