import type { SiteDbSchema } from '@/services/sites/schemas';

export const REMINDERS_TABLE = 'calendar_reminders';

/** The reminders of events, and what a notification says. Those that the user has set are nowhere else. */
export const REMINDERS_SCHEMA: SiteDbSchema = {
  name: 'AddonCalendarRemindersProvider',
  version: 1,
  tables: [
    {
      name: REMINDERS_TABLE,
      columns: [
        { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
        { name: 'eventid', type: 'INTEGER', notNull: true },
        // In seconds; -1: the usual time before the event begins. Each event that is known has one such row.
        { name: 'time', type: 'INTEGER', notNull: true },
        // The user doesn't want it. It must not come back when the event is read again.
        { name: 'off', type: 'INTEGER', notNull: true, default: 0 },
        { name: 'name', type: 'TEXT', notNull: true },
        { name: 'timestart', type: 'INTEGER', notNull: true },
        { name: 'repeatid', type: 'INTEGER' },
        // For when the device has its notification, in seconds; 0 when it has none.
        { name: 'planned', type: 'INTEGER', notNull: true, default: 0 },
        // The notification still says something old.
        { name: 'outdated', type: 'INTEGER', notNull: true, default: 0 },
      ],
    },
  ],
};
