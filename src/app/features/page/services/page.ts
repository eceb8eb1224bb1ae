import { Injectable } from '@angular/core';
import { CoreActivityRecord, CoreActivityRecords } from '@/core/courses/services/activity-records';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { makeSingleton } from '@/singletons/singleton';

export interface AddonModPageRecord extends CoreActivityRecord {
  /** HTML. */
  content: string;
  /** When it was last changed, in seconds. */
  timemodified?: number;
  /** What the teacher chose to show with it. */
  displayoptions?: string;
}

/** Pages of courses. */
@Injectable({ providedIn: 'root' })
export class AddonModPageProvider {
  private readonly pages = new CoreActivityRecords<AddonModPageRecord>('mod_page_get_pages_by_courses', 'pages');

  getPage(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModPageRecord> {
    return this.pages.get(courseId, cmId, options);
  }

  invalidatePages(courseId: number, siteId?: string): Promise<void> {
    return this.pages.invalidate(courseId, siteId);
  }
}

export class AddonModPage extends makeSingleton(AddonModPageProvider) {}
