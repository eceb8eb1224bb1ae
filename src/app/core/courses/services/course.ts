import { Injectable } from '@angular/core';
import type { CoreSite, CoreSiteRequestPreSets } from '@/classes/site';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { COURSE_STATUS_TABLE, CoreCourseStatusRecord } from './course-status';
import type { CoreCourseSectionRecord } from './records';

/** What `CoreEvents.COURSE_STATUS_CHANGED` carries. */
export interface CoreCourseStatusChangedData {
  courseId: number;
  status: CoreDownloadStatus;
}

/** The contents of one course, and whether it is on the device. */
@Injectable({ providedIn: 'root' })
export class CoreCourseProvider {
  /** The section of modules that are open to the user but not shown on the course page. */
  static readonly STEALTH_MODULES_SECTION_ID = -1;
  // Codes of the site.
  static readonly COMPLETION_TRACKING_NONE = 0;
  static readonly COMPLETION_COMPLETE = 1;
  static readonly COMPLETION_COMPLETE_PASS = 2;

  async getSections(courseId: number, siteId?: string): Promise<CoreCourseSectionRecord[]> {
    return this.readSections(courseId, {}, siteId);
  }

  /** As the device knows them: the site isn't asked. Empty when the user never opened the course. */
  async getKnownSections(courseId: number, siteId?: string): Promise<CoreCourseSectionRecord[]> {
    return (await ignoreErrors(this.readSections(courseId, { forceOffline: true }, siteId))) ?? [];
  }

  async invalidateSections(courseId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.invalidateWsCacheForKey(this.getSectionsCacheKey(courseId));
  }

  /** The stored download state of a course. */
  async getCourseStatus(courseId: number, siteId?: string): Promise<CoreDownloadStatus> {
    const [record] = await this.readStatuses(await CoreSites.instance.getSite(siteId), courseId);
    return (record?.status as CoreDownloadStatus | undefined) ?? CoreConstants.NOT_DOWNLOADED;
  }

  /** The courses that have, or are getting, a copy on the device: their states by their ids. */
  async getStoredCourses(siteId?: string): Promise<Map<number, CoreDownloadStatus>> {
    const records = await this.readStatuses(await CoreSites.instance.getSite(siteId));
    return new Map(
      records
        .filter(({ status }) => status !== CoreConstants.NOT_DOWNLOADED)
        .map(({ id, status }) => [id, status as CoreDownloadStatus]),
    );
  }

  async setCourseStatus(courseId: number, status: CoreDownloadStatus, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const previous = (await this.readStatuses(site, courseId))[0]?.status ?? null;
    if (previous === status) {
      return;
    }
    await site.getDb().insertRecord(COURSE_STATUS_TABLE, { id: courseId, status, previous, updated: Date.now() });
    const data: CoreCourseStatusChangedData = { courseId, status };
    CoreEvents.trigger(CoreEvents.COURSE_STATUS_CHANGED, data, site.getId());
  }

  /** Says that nothing of any course is on the device any more. */
  async clearAllCoursesStatus(siteId?: string): Promise<void> {
    const courseIds = Array.from((await this.getStoredCourses(siteId)).keys());
    await Promise.all(courseIds.map((id) => this.setCourseStatus(id, CoreConstants.NOT_DOWNLOADED, siteId)));
  }

  private async readSections(
    courseId: number,
    preSets: CoreSiteRequestPreSets,
    siteId?: string,
  ): Promise<CoreCourseSectionRecord[]> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.read<CoreCourseSectionRecord[]>(
      'core_course_get_contents',
      { courseid: courseId, options: [{ name: 'excludemodules', value: 0 }] },
      { cacheKey: this.getSectionsCacheKey(courseId), ...preSets },
    );
  }

  private readStatuses(site: CoreSite, courseId?: number): Promise<CoreCourseStatusRecord[]> {
    return site
      .getDb()
      .getRecords<CoreCourseStatusRecord>(COURSE_STATUS_TABLE, courseId === undefined ? undefined : { id: courseId });
  }

  private getSectionsCacheKey(courseId: number): string {
    return `CoreCourse:sections:${courseId}`;
  }
}

export class CoreCourse extends makeSingleton(CoreCourseProvider) {}
