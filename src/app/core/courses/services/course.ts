import { Injectable } from '@angular/core';
import type { CoreSite, CoreSiteRequestPreSets } from '@/classes/site';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isGone } from '@/services/utils/utils/ws-errors';
import { CoreLang, CoreSites } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { SiteSection, toSections } from './contents';
import { COURSE_STATUS_TABLE, CoreCourseStatusRecord } from './course-status';
import { CoreCourses } from './courses';
import type { CoreCourseModuleRecord, CoreCourseSectionRecord } from './records';
import { moduleNotFound } from './module-not-found';

/** What `CoreEvents.COURSE_STATUS_CHANGED` carries. */
export interface CoreCourseStatusChangedData {
  courseId: number;
  status: CoreDownloadStatus;
}

/** What `CoreEvents.MODULE_CHANGED` and `COMPLETION_MODULE_VIEWED` carry. */
export interface CoreCourseModuleViewedData {
  courseId: number;
  cmId: number;
}

/** Where a module belongs, known from a link to it. */
export interface CoreCourseModulePlace {
  cmId: number;
  courseId: number;
  modName: string;
  instance: number;
}

/** The contents of one course, and whether it is on the device. */
@Injectable({ providedIn: 'root' })
export class CoreCourseProvider {
  /** The section of modules that are open to the user but not shown on the course page. */
  static readonly STEALTH_MODULES_SECTION_ID = -1;
  /** Stands for all sections in the list that the user chooses from. */
  static readonly ALL_SECTIONS_ID = -2;
  // Codes of the site.
  static readonly COMPLETION_TRACKING_NONE = 0;
  static readonly COMPLETION_TRACKING_MANUAL = 1;
  static readonly COMPLETION_TRACKING_AUTOMATIC = 2;
  static readonly COMPLETION_INCOMPLETE = 0;
  static readonly COMPLETION_COMPLETE = 1;
  static readonly COMPLETION_COMPLETE_PASS = 2;
  static readonly COMPLETION_COMPLETE_FAIL = 3;

  // Contents

  async getSections(courseId: number, options: CoreReadOptions = {}): Promise<CoreCourseSectionRecord[]> {
    return this.readSections(courseId, getReadingStrategyPreSets(options.readingStrategy), options.siteId);
  }

  /** As the device knows them: the site isn't asked. Empty when the user never opened the course. */
  async getKnownSections(courseId: number, siteId?: string): Promise<CoreCourseSectionRecord[]> {
    return (await ignoreErrors(this.readSections(courseId, { forceOffline: true }, siteId))) ?? [];
  }

  async invalidateSections(courseId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.invalidateWsCacheForKey(this.getSectionsCacheKey(courseId));
  }

  /**
   * One module with its contents. Without a network also as the page of its course knows it.
   *
   * @param options.component To store the answer with what else a download of the module fetches.
   */
  async getModule(
    cmId: number,
    courseId: number,
    { component, readingStrategy, siteId }: CoreReadOptions & { component?: string } = {},
  ): Promise<CoreCourseModuleRecord> {
    const site = await CoreSites.instance.getSite(siteId);
    const preSets = {
      ...(component && { component, componentId: cmId }),
      ...getReadingStrategyPreSets(readingStrategy),
    };
    let sections: CoreCourseSectionRecord[];
    try {
      sections = await this.readContents(site, courseId, [{ name: 'cmid', value: cmId }], preSets);
    } catch (error) {
      sections = preSets.emergencyCache === false ? [] : await this.getKnownSections(courseId, siteId);
      if (!sections.length) {
        throw error;
      }
    }
    const module = sections.flatMap(({ modules }) => modules).find(({ id }) => id === cmId);
    if (!module) {
      throw moduleNotFound();
    }
    return module;
  }

  /** For who knows only the number of a module. */
  async getModulePlace(cmId: number, siteId?: string): Promise<CoreCourseModulePlace> {
    try {
      return await this.readPlace('core_course_get_course_module', { cmid: cmId }, siteId);
    } catch (error) {
      const known = await this.findKnownModule(({ id }) => id === cmId, siteId);
      if (!known) {
        throw error;
      }
      return known;
    }
  }

  /** For who knows only the number of the activity itself. */
  async getModulePlaceByInstance(modName: string, instance: number, siteId?: string): Promise<CoreCourseModulePlace> {
    const method = 'core_course_get_course_module_by_instance';
    try {
      return await this.readPlace(method, { module: modName, instance }, siteId);
    } catch (error) {
      const isWanted = (module: CoreCourseModuleRecord) => module.modname === modName && module.instance === instance;
      const known = await this.findKnownModule(isWanted, siteId);
      if (!known) {
        throw error;
      }
      return known;
    }
  }

  /** Among the courses that the user has opened: links lead on without a network too. */
  private async findKnownModule(
    isWanted: (module: CoreCourseModuleRecord) => boolean,
    siteId?: string,
  ): Promise<CoreCourseModulePlace | undefined> {
    const options = { readingStrategy: ReadingStrategy.OnlyCache, siteId };
    for (const { id: courseId } of (await ignoreErrors(CoreCourses.instance.getUserCourses(options))) ?? []) {
      const modules = (await this.getKnownSections(courseId, siteId)).flatMap((section) => section.modules);
      const found = modules.find(isWanted);
      if (found) {
        return { cmId: found.id, courseId, modName: found.modname, instance: found.instance ?? 0 };
      }
    }
    return undefined;
  }

  /** The names of an activity and its course, as far as the device knows them. HTML. */
  async getPlaceName({ cmId, courseId }: { cmId?: number; courseId?: number }): Promise<string> {
    if (!cmId && !courseId) {
      return '';
    }
    const courses =
      (await ignoreErrors(CoreCourses.instance.getUserCourses({ readingStrategy: ReadingStrategy.OnlyCache }))) ?? [];
    for (const course of courses.filter(({ id }) => courseId === undefined || id === courseId)) {
      const modules = cmId ? (await this.getKnownSections(course.id)).flatMap((section) => section.modules) : [];
      const module = modules.find(({ id }) => id === cmId);
      if (module || !cmId) {
        return [module?.name, course.fullname].filter(Boolean).join(' · ');
      }
    }
    return '';
  }

  // Visits

  /** Tells the site that the user opened a course. */
  async logCourseView(courseId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write('core_course_view_course', { courseid: courseId }, { changesNothing: true });
  }

  /**
   * The user did something in a module, for which it may count as done, and others may open: handed in work, voted ...
   * Its course and its own screen read it again.
   */
  async moduleMayBeDone(courseId: number, cmId: number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    await this.invalidateSections(courseId, siteId);
    const data: CoreCourseModuleViewedData = { courseId, cmId };
    CoreEvents.trigger(CoreEvents.MODULE_CHANGED, data, siteId);
  }

  // Courses on the device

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
    return this.readContents(site, courseId, [], { cacheKey: this.getSectionsCacheKey(courseId), ...preSets });
  }

  private async readContents(
    site: CoreSite,
    courseId: number,
    options: { name: string; value: number }[],
    preSets: CoreSiteRequestPreSets,
  ): Promise<CoreCourseSectionRecord[]> {
    const reply = await site.read<SiteSection[]>(
      'core_course_get_contents',
      { courseid: courseId, options: [{ name: 'includestealthmodules', value: 1 }, ...options] },
      preSets,
    );
    return toSections(reply, await CoreLang.instance.getCurrentLanguage());
  }

  private async readPlace(method: string, data: object, siteId?: string): Promise<CoreCourseModulePlace> {
    const site = await CoreSites.instance.getSite(siteId);
    const reading = site.read<{ cm: { id: number; course: number; modname: string; instance: number } }>(
      method,
      data,
      // A module never moves to another course.
      { omitExpires: true },
    );
    const { cm } = await reading.catch((error: unknown) => {
      throw isGone(error) ? moduleNotFound() : error;
    });
    return { cmId: cm.id, courseId: cm.course, modName: cm.modname, instance: cm.instance };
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
