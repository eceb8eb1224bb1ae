/*
 * Keeps at most one row per course in the site's database: the section and module last stored for
 * it. The schema must be registered before the two functions can use the table.
 */
import { SiteDbSchema, registerSiteSchema } from '@/services/sites/schemas';
import { CoreSites } from '@/singletons/companions';

const COURSE_PLACES_TABLE = 'course_places';

/** Where the user was last in a course. */
export interface CoreCoursePlace {
  sectionId: number;
  /** The module that they opened. */
  cmId: number | null;
}

const SITE_SCHEMA: SiteDbSchema = {
  name: 'CoreCoursePlaces',
  version: 1,
  tables: [
    {
      name: COURSE_PLACES_TABLE,
      columns: [
        { name: 'courseId', type: 'INTEGER', primaryKey: true },
        { name: 'sectionId', type: 'INTEGER', notNull: true },
        { name: 'cmId', type: 'INTEGER' },
      ],
    },
  ],
};

export function initCoreCoursePlacesDB(): void {
  registerSiteSchema(SITE_SCHEMA);
}

/**
 * Undefined when nothing was stored for the course; `courseId` is the primary key, so there is no
 * second row to choose from.
 */
export async function getCoursePlace(courseId: number): Promise<CoreCoursePlace | undefined> {
  const site = await CoreSites.instance.getSite();
  return (await site.getDb().getRecords<CoreCoursePlace>(COURSE_PLACES_TABLE, { courseId }))[0];
}

export async function storeCoursePlace(courseId: number, { sectionId, cmId }: CoreCoursePlace): Promise<void> {
  const site = await CoreSites.instance.getSite();
  // Naming the fields keeps other properties of the object that was passed out of the row.
  await site.getDb().insertRecord(COURSE_PLACES_TABLE, { courseId, sectionId, cmId });
}
