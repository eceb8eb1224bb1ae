import type { AppDbSchema } from '../app/database';

export const SITES_TABLE_NAME = 'notification_sites';
export const COMPONENTS_TABLE_NAME = 'notification_components';
export const TRIGGERED_TABLE_NAME = 'notifications_triggered';

export const APP_SCHEMA: AppDbSchema = {
  name: 'CoreLocalNotificationsProvider',
  version: 1,
  tables: [
    {
      name: SITES_TABLE_NAME,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'code', type: 'INTEGER', notNull: true },
      ],
    },
    {
      name: COMPONENTS_TABLE_NAME,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'code', type: 'INTEGER', notNull: true },
      ],
    },
    {
      name: TRIGGERED_TABLE_NAME,
      columns: [
        { name: 'id', type: 'INTEGER', primaryKey: true },
        { name: 'at', type: 'INTEGER', notNull: true },
      ],
    },
  ],
};

/** The short number of a site or of a component. It is handed out once, and never to another one. */
export interface CodeRecord {
  id: string;
  code: number;
}

export interface TriggeredRecord {
  id: number;
  /** The time for which it was set, in ms. */
  at: number;
}
