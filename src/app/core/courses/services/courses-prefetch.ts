import { signal } from '@angular/core';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreCourseHelper } from './course-helper';
import type { CoreCourseRecord } from './records';

/** How a screen shows the download of all courses of a list. */
export interface CoreCoursesPrefetchData {
  /** "spinner" while it goes on. */
  icon: string;
  /** How far it is: "2 / 5". */
  badge: string;
}

const IDLE: CoreCoursesPrefetchData = { icon: 'cloud-download', badge: '' };

/** Downloads all courses of a list, for the screen that shows it. */
export class CoreCoursesPrefetch {
  private readonly lists = signal<Readonly<Record<string, CoreCoursesPrefetchData>>>({});

  /** @param list The name of the list, where a screen has several. */
  getData(list = ''): CoreCoursesPrefetchData {
    return this.lists()[list] ?? IDLE;
  }

  /** Asks before much data. Tells the user what failed. */
  async prefetchCourses(courses: readonly CoreCourseRecord[], list = ''): Promise<void> {
    if (this.getData(list).icon === 'spinner') {
      return;
    }
    const show = (data: CoreCoursesPrefetchData): void => this.lists.update((lists) => ({ ...lists, [list]: data }));
    show({ icon: 'spinner', badge: '' });
    try {
      const ids = courses.map(({ id }) => id);
      await CoreCourseHelper.instance.downloadCourses(ids, ({ count, total }) =>
        show({ icon: 'spinner', badge: `${count} / ${total}` }),
      );
    } catch (error) {
      await CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.errordownloadingcourse', true);
    } finally {
      show(IDLE);
    }
  }
}
