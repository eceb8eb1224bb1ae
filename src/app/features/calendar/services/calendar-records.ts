/** For whom an event is. An activity's dates belong to its course. */
export type AddonCalendarEventType = 'course' | 'group' | 'site' | 'user' | 'category';

/** An event as screens show it. Times are in seconds; names and descriptions are HTML. */
export interface AddonCalendarEvent {
  /** Negative while only the device has it. */
  id: number;
  name: string;
  description: string;
  /** HTML. */
  location: string;
  /** As the site calls it: for activities also "due", "open" ... */
  eventtype: string;
  formattedType: AddonCalendarEventType;
  timestart: number;
  /** 0: it has no end. */
  timeduration: number;
  /** The type of its activity: "quiz". */
  modulename?: string;
  /** The site's own picture for it. */
  moduleIcon?: string;
  /** The icon of its type; none for activities. */
  eventIcon?: string;
  /** The page of its activity. */
  moduleUrl?: string;
  // Where the texts belong.
  contextLevel: string;
  contextInstanceId: number;

  course?: { id: number; fullname?: string; viewurl?: string };
  category?: { id: number; nestedname?: string };
  categoryid?: number;
  groupid?: number;
  groupname?: string;
  /** The same for all events of a series. */
  repeatid?: number;
  /** How many events its series has, this one included. */
  eventcount?: number;
  canedit: boolean;
  candelete: boolean;

  // What waits on the device.
  /** So many weeks in a row it takes place. The site will make an event of each date. */
  repeats?: number;
  /** It was made or changed here, and the site doesn't know yet. */
  offline?: boolean;
  deleted?: boolean;
  /** Why the site refused the change. */
  refusal?: string;
}

/** What the user wants to see. */
export interface AddonCalendarFilter extends Record<AddonCalendarEventType, boolean> {
  /** It hides something. */
  filtered: boolean;
  courseId: number | null;
  categoryId: number | null;
}

/** What `AddonCalendarProvider.NEW_EVENT_EVENT` and `EDIT_EVENT_EVENT` carry. */
export interface AddonCalendarSavedEventData {
  event: AddonCalendarEvent;
}

/** What `AddonCalendarProvider.DELETED_EVENT_EVENT` and `UNDELETED_EVENT_EVENT` carry. */
export interface AddonCalendarDeletedEventData {
  eventId: number;
}

/** A reminder of an event. */
export interface AddonCalendarReminder {
  id: number;
  /** In seconds; -1: the usual time before the event begins. */
  time: number;
}
