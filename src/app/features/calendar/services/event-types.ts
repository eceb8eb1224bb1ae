/*
 * Holds the event types with their icons, narrows plain strings to those types, and builds a
 * filter that starts with each type switched on.
 */
import type { AddonCalendarEventType, AddonCalendarFilter } from './calendar-records';

export const ALL_TYPES: readonly AddonCalendarEventType[] = ['course', 'group', 'site', 'user', 'category'];

export const TYPE_ICONS: Readonly<Record<AddonCalendarEventType, string>> = {
  course: 'fa-graduation-cap',
  group: 'fa-users',
  site: 'fa-globe',
  user: 'fa-user',
  category: 'fa-cubes',
};

export function isEventType(type: string): type is AddonCalendarEventType {
  return (ALL_TYPES as readonly string[]).includes(type);
}

/** Everything, or everything of a course. */
export function newFilter(courseId: number | null = null): AddonCalendarFilter {
  // Only null means no course; an id of 0 would still set filtered.
  const types = { course: true, group: true, site: true, user: true, category: true };
  return { ...types, filtered: courseId !== null, courseId, categoryId: null };
}
