/*
 * Reduces a calendar event and the form that edits it to the same flat record, so that the two can
 * be compared as JSON. One comparison is exact; the other works on strings in which markup and
 * spacing no longer count.
 */
import { plainName } from '@/pipes/plain-name';
import { CoreTextUtils } from '@/singletons/companions';
import type { AddonCalendarEvent, AddonCalendarEventType } from './calendar-records';
import { AddonCalendarForm, durationOf } from './calendar-ws';

/** What of an event people can change, to tell whether somebody has. */
export type AddonCalendarContent = Pick<
  AddonCalendarForm,
  'name' | 'description' | 'location' | 'timestart' | 'eventtype'
> & { timeduration: number; place: number };

export function contentOfEvent(event: AddonCalendarEvent): AddonCalendarContent {
  // The keys stand in the same order as in contentOfForm: JSON.stringify keeps that order, and
  // isEqual would otherwise find a difference between equal contents.
  return {
    name: plainName(event.name),
    description: event.description,
    location: plainName(event.location),
    timestart: event.timestart,
    timeduration: event.timeduration,
    eventtype: event.formattedType,
    place: placeOf(event.formattedType, event.course?.id, event.groupid, event.categoryid),
  };
}

export function contentOfForm(form: AddonCalendarForm): AddonCalendarContent {
  const { name, description, location, timestart, eventtype, courseid, groupid, categoryid } = form;
  return {
    name,
    description,
    location,
    timestart,
    timeduration: durationOf(form),
    eventtype,
    place: placeOf(eventtype, courseid, groupid, categoryid),
  };
}

function placeOf(type: AddonCalendarEventType, courseId = 0, groupId = 0, categoryId = 0): number {
  // Ids that don't belong to the type are ignored: with a course id of 20, 'course' gives 20 but
  // 'user' gives 0, so a leftover id isn't a change.
  const places = { course: courseId, group: groupId, category: categoryId, site: 0, user: 0 };
  return places[type];
}

/**
 * Without a b the answer is false, since JSON.stringify gives undefined for it and a string for a.
 */
export function isEqual(a: AddonCalendarContent, b: AddonCalendarContent | undefined): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}

/** For comparing: the site cleans the markup of descriptions, and filters change it. */
export function inWords(content: AddonCalendarContent): string {
  return JSON.stringify({
    ...content,
    name: wordsOf(content.name),
    location: wordsOf(content.location),
    description: wordsOf(CoreTextUtils.instance.cleanTags(content.description, true)),
  });
}

function wordsOf(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
