import { Injectable, computed, signal } from '@angular/core';
import { readKnownFirst } from '@/services/sites/known-first';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { CoreCourse, CoreCourseStatusChangedData } from './course';
import { CoreCourseHelper } from './course-helper';
import { CoreCourses, CoreCoursesProvider, CoreMyCoursesChangedData } from './courses';
import type { CoreCourseRecord } from './records';

/** The download state of a course as screens show it. */
export interface CoreCourseDownloadDisplay {
  /** "spinner" while it is being downloaded. */
  prefetchCourseIcon: string;
  /** The key of a text. */
  title: string;
  downloadSucceeded: boolean;
}

/** The parts of a screen ask one after the other: one answer serves them all. */
const SAME_SCREEN_MS = 3000;

/**
 * The courses of the user, for all screens that list them: they share one answer, and follow every change of it. A
 * screen calls `load` when it opens.
 */
@Injectable({ providedIn: 'root' })
export class CoreCoursesHelperProvider {
  private readonly state = signal<{ siteId: string; courses?: CoreCourseRecord[]; failure?: unknown }>({ siteId: '' });

  /** With the names of their categories, their pictures and progress. Undefined until they are known. */
  readonly courses = computed(() => this.state().courses);
  /** Why they can't be had. */
  readonly failure = computed(() => this.state().failure);

  /** Courses that the user got into here: known at once, while the site is still asked for the list. */
  private readonly joined = signal<ReadonlySet<number>>(new Set());

  private readonly statuses = signal<{ siteId: string; byId: ReadonlyMap<number, CoreDownloadStatus> }>({
    siteId: '',
    byId: new Map(),
  });

  private running?: { siteId: string; done: Promise<void> };
  private shownAt = 0;
  /** The user has done something that may have changed their progress, or which course they opened last. */
  private isOutdated = false;

  constructor() {
    CoreEvents.on(CoreEvents.LOGOUT, () => this.forget());
    CoreEvents.on<CoreCourseStatusChangedData & { siteId?: string }>(
      CoreEvents.COURSE_STATUS_CHANGED,
      ({ siteId, courseId, status }) =>
        this.statuses.update((now) =>
          now.siteId === siteId ? { siteId, byId: new Map(now.byId).set(courseId, status) } : now,
        ),
    );
    CoreEvents.onMultiple([CoreEvents.COMPLETION_MODULE_VIEWED, CoreEvents.MODULE_CHANGED], () => this.outdate());
    CoreEvents.on<CoreMyCoursesChangedData & { siteId?: string }>(
      CoreCoursesProvider.EVENT_MY_COURSES_CHANGED,
      ({ siteId, joined }) => {
        if (siteId !== CoreSites.instance.getCurrentSiteId()) {
          // The user has changed the account before the site answered.
          return;
        }
        if (joined !== undefined) {
          this.joined.update((ids) => new Set(ids).add(joined));
        }
        void this.reload();
      },
    );
  }

  /** Whether the user is in a course. What other lists say of that may be older. */
  isOwn({ id, isEnrolled }: CoreCourseRecord): boolean {
    return isEnrolled || this.joined().has(id) || !!this.courses()?.some((own) => own.id === id);
  }

  /** The download state of a course, of this moment. */
  getCourseStatus(courseId: number): CoreDownloadStatus {
    return this.statuses().byId.get(courseId) ?? CoreConstants.NOT_DOWNLOADED;
  }

  /** How cards and rows show that state. */
  getCourseDownload(courseId: number): CoreCourseDownloadDisplay {
    const status = this.getCourseStatus(courseId);
    const { icon, title } = CoreCourseHelper.instance.getCourseStatusIconAndTitleFromStatus(status);
    return { prefetchCourseIcon: icon, title, downloadSucceeded: status === CoreConstants.DOWNLOADED };
  }

  /** Reads the download states of all courses together, once for each site; from then on they are followed. */
  async loadCourseStatuses(): Promise<void> {
    const siteId = CoreSites.instance.getCurrentSiteId();
    if (this.statuses().siteId !== siteId) {
      this.statuses.set({ siteId, byId: new Map() });
      const byId = (await ignoreErrors(CoreCourse.instance.getStoredCourses(siteId))) ?? new Map();
      this.statuses.update((now) => (now.siteId === siteId ? { siteId, byId: new Map([...byId, ...now.byId]) } : now));
    }
  }

  /** As the device knows them, then as the site does. Never fails. */
  async load(): Promise<void> {
    if (this.courses() && !this.isOutdated && Date.now() - this.shownAt < SAME_SCREEN_MS) {
      return;
    }
    await (this.courses() && this.isOutdated ? this.refresh() : this.run((siteId) => this.readBoth(siteId)));
  }

  /** From then on the device is asked again. */
  forget(): void {
    this.state.set({ siteId: '' });
    this.joined.set(new Set());
  }

  /** Lets the next screen that lists them ask the site again. */
  outdate(): void {
    this.isOutdated = true;
  }

  /** Asks the site again. Never fails; what is shown stays when there is no answer. */
  async refresh(): Promise<void> {
    this.isOutdated = false;
    await this.reload(ReadingStrategy.PreferNetwork);
  }

  private async reload(readingStrategy?: ReadingStrategy): Promise<void> {
    // What is on its way may have been asked before the change.
    await this.running?.done;
    await this.run(async (siteId) => {
      this.show(siteId, await CoreCourses.instance.getUserCoursesWithDetails({ siteId, readingStrategy }));
    });
  }

  private run(work: (siteId: string) => Promise<void>): Promise<void> {
    const siteId = CoreSites.instance.getCurrentSiteId();
    if (this.running?.siteId !== siteId) {
      const done = work(siteId)
        .catch((failure: unknown) => {
          this.state.update((state) => (state.siteId === siteId && state.courses ? state : { siteId, failure }));
        })
        .finally(() => (this.running = this.running?.done === done ? undefined : this.running));
      this.running = { siteId, done };
    }
    return this.running.done;
  }

  private readBoth(siteId: string): Promise<void> {
    return readKnownFirst(
      (options) => CoreCourses.instance.getUserCoursesWithDetails({ ...options, siteId }),
      (courses) => this.show(siteId, courses),
    );
  }

  private show(siteId: string, courses: CoreCourseRecord[]): void {
    if (siteId === CoreSites.instance.getCurrentSiteId()) {
      this.shownAt = Date.now();
      this.state.set({ siteId, courses });
    }
  }
}

export class CoreCoursesHelper extends makeSingleton(CoreCoursesHelperProvider) {}
