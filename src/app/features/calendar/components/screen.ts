import { DestroyRef, inject, signal } from '@angular/core';
import { CoreCourses } from '@/core/courses/services/courses';
import type { CoreCourseRecord } from '@/core/courses/services/records';
import { readKnownFirst } from '@/services/sites/known-first';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { expireAnswers } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { Network } from '@/singletons/platform';
import { openPopover } from '@/singletons/popover';
import { AddonCalendarProvider } from '../services/calendar';
import { AddonCalendarCategories, AddonCalendarHelper } from '../services/calendar-helper';
import { AddonCalendarOffline } from '../services/calendar-offline';
import type { AddonCalendarFilter } from '../services/calendar-records';
import { AddonCalendarSync, AddonCalendarSyncProvider } from '../services/calendar-sync';
import { newFilter } from '../services/event-types';

/** Whatever the user does in the calendar, and what is sent by itself. */
const CHANGES = [
  AddonCalendarProvider.NEW_EVENT_EVENT,
  AddonCalendarProvider.NEW_EVENT_DISCARDED_EVENT,
  AddonCalendarProvider.EDIT_EVENT_EVENT,
  AddonCalendarProvider.DELETED_EVENT_EVENT,
  AddonCalendarProvider.UNDELETED_EVENT_EVENT,
  AddonCalendarSyncProvider.AUTO_SYNCED,
];

/**
 * What all screens that show events have in common: the filter, what waits to be sent, and when they must read again. A
 * field of the page: it needs the injection context.
 */
export class AddonCalendarScreen {
  readonly filter = signal(newFilter());
  readonly courses = signal<readonly CoreCourseRecord[]>([]);
  readonly categories = signal<AddonCalendarCategories>(new Map());
  /** The user may make events where the filter looks. */
  readonly canCreate = signal(false);
  /** Something of the calendar waits on the device. */
  readonly hasOffline = signal(false);
  readonly isOnline = signal(CoreApp.instance.isOnline());
  readonly syncIcon = signal('sync');

  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  /** @param reload Reads the events again that are shown. */
  constructor(private readonly reload: () => Promise<unknown>) {
    const destroyRef = inject(DestroyRef);
    const network = Network.instance.onChange().subscribe(() => this.isOnline.set(CoreApp.instance.isOnline()));
    destroyRef.onDestroy(() => network.unsubscribe());

    listenToSite(CHANGES, () => void this.changed());
    listenToSite<AddonCalendarFilter>(AddonCalendarProvider.FILTER_CHANGED_EVENT, (filter) => this.setFilter(filter));
  }

  /** What the screen needs beside the events. Never fails: it works without. */
  async load(): Promise<void> {
    await this.readOffline();
    await ignoreErrors(
      readKnownFirst(
        (options) => this.read(options),
        ([courses, categories, canCreate]) => {
          this.courses.set(courses);
          this.categories.set(new Map(categories.map((category) => [category.id, category])));
          this.canCreate.set(canCreate);
          // A link names the course alone.
          const { courseId, categoryId } = this.filter();
          const course = courses.find(({ id }) => id === courseId);
          if (course?.categoryid && !categoryId) {
            this.filter.update((filter) => ({ ...filter, categoryId: course.categoryid ?? null }));
          }
        },
      ),
    );
  }

  /** Sends what waits, without a word when that doesn't work: it stays on the device, marked. */
  async send(): Promise<void> {
    if (this.isOnline()) {
      await ignoreErrors(AddonCalendarSync.instance.syncEvents(this.siteId));
      await this.readOffline();
    }
  }

  /** Everything again, after what waits has been sent: it would still show as not sent. */
  async refresh(done?: () => void): Promise<void> {
    this.syncIcon.set('spinner');
    await this.send();
    await expireAnswers();
    await Promise.allSettled([this.reload(), this.load()]);
    this.syncIcon.set('sync');
    done?.();
  }

  /** The user asks for it: also what the site has refused is sent again, and failures are told. */
  async synchronize(done: () => void): Promise<void> {
    this.syncIcon.set('spinner');
    try {
      const { warnings } = await AddonCalendarSync.instance.syncEventsNow(this.siteId);
      if (warnings.length) {
        void CoreDomUtils.instance.showErrorModal(warnings[0]);
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorsync', true);
    }
    await Promise.allSettled([this.reload(), this.readOffline()]);
    this.syncIcon.set('sync');
    done();
  }

  async openFilter(event: Event): Promise<void> {
    await openPopover(
      async () => (await import('./filter/filter')).AddonCalendarFilterPopoverComponent,
      { courses: this.courses(), filter: this.filter() },
      event,
    );
  }

  setFilter({ filtered, courseId, categoryId, course, group, site, user, category }: AddonCalendarFilter): void {
    const { courseId: before } = this.filter();
    // Not what the event bus has added.
    this.filter.set({ filtered, courseId, categoryId, course, group, site, user, category });
    if (courseId !== before) {
      void this.readRights();
    }
  }

  private async changed(): Promise<void> {
    await Promise.allSettled([this.readOffline(), this.reload()]);
  }

  private async readOffline(): Promise<void> {
    this.hasOffline.set(!!(await ignoreErrors(AddonCalendarOffline.instance.hasOfflineData(this.siteId))));
  }

  private async readRights(): Promise<void> {
    const { courseId } = this.filter();
    const canCreate = await AddonCalendarHelper.instance.canEditEvents(courseId);
    if (courseId === this.filter().courseId) {
      this.canCreate.set(canCreate);
    }
  }

  private read(options: CoreReadOptions) {
    return Promise.all([
      CoreCourses.instance.getUserCoursesWithDetails(options),
      CoreCourses.instance.getCategories(0, true, options).catch(() => []),
      AddonCalendarHelper.instance.canEditEvents(this.filter().courseId, options),
    ]);
  }
}
