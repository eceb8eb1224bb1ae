import { SiteDbSchema, registerSiteSchema } from '@/services/sites/schemas';

export const COURSE_STATUS_TABLE = 'course_status';

/** The download state of whole courses. One without a row was never downloaded. */
export interface CoreCourseStatusRecord {
  id: number;
  status: string;
  /** The state before a download began, to go back to when it fails. */
  previous: string | null;
  /** When the state changed, in milliseconds. */
  updated: number;
}

const SITE_SCHEMA: SiteDbSchema = {
  name: 'CoreCourseProvider',
  version: 1,
  tables: [
    {
      name: COURSE_STATUS_TABLE,
      columns: [
        { name: 'id', type: 'INTEGER', primaryKey: true },
        { name: 'status', type: 'TEXT', notNull: true },
        { name: 'previous', type: 'TEXT' },
        { name: 'updated', type: 'INTEGER' },
      ],
    },
  ],
};

export function initCoreCourseDB(): void {
  registerSiteSchema(SITE_SCHEMA);
}
