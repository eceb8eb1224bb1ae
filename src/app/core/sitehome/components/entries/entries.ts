/*
 * Draws the entries of a site's front page: rows that open a course page by its name, and the
 * news, which shows a module of the site itself. The rows for all courses and for categories
 * decide once, while they are constructed, from the registered pages and the functions of the
 * current site; the search row waits for an answer. The news reads its module on construction and
 * again whenever `load` is called, as the index component does on a refresh.
 */
import { Component, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCourseModuleComponent } from '@/core/courses/components/module/module';
import { CoreCourses } from '@/core/courses/services/courses';
import type { CoreCourseModuleRecord } from '@/core/courses/services/records';
import { readKnownFirst } from '@/services/sites/known-first';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreSiteHome } from '../../services/site-home';
import { CoreSiteHomeLinkComponent } from './link';

// What a site can offer on its front page. Each shows itself only where it leads somewhere.

const hasFunction = (name: string): boolean => CoreSites.instance.wsAvailableInCurrentSite(name);

@Component({
  selector: 'core-sitehome-all-course-list',
  imports: [CoreSiteHomeLinkComponent, TranslatePipe],
  template: `
    @if (show) {
      <core-sitehome-link
        icon="fa-graduation-cap"
        page="CoreCoursesAvailableCoursesPage"
        [title]="'core.courses.availablecourses' | translate"
      />
    }
  `,
})
export class CoreSiteHomeAllCourseListComponent {
  /**
   * Read once and kept as a plain value: a page registered later doesn't bring up the row of an
   * instance that already exists.
   */
  protected readonly show =
    CoreNavigator.instance.hasPage('CoreCoursesAvailableCoursesPage') &&
    hasFunction('core_course_get_courses_by_field');
}

@Component({
  selector: 'core-sitehome-categories',
  imports: [CoreSiteHomeLinkComponent, TranslatePipe],
  template: `
    @if (show) {
      <core-sitehome-link
        icon="folder"
        page="CoreCoursesCategoriesPage"
        [title]="'core.courses.categories' | translate"
      />
    }
  `,
})
export class CoreSiteHomeCategoriesComponent {
  /**
   * All three must hold: a site that has the function for categories but not the one for courses
   * by field gets no row.
   */
  protected readonly show =
    CoreNavigator.instance.hasPage('CoreCoursesCategoriesPage') &&
    hasFunction('core_course_get_categories') &&
    hasFunction('core_course_get_courses_by_field');
}

@Component({
  selector: 'core-sitehome-course-search',
  imports: [CoreSiteHomeLinkComponent, TranslatePipe],
  template: `
    @if (show()) {
      <core-sitehome-link
        icon="search"
        page="CoreCoursesSearchPage"
        [title]="'core.courses.searchcourses' | translate"
      />
    }
  `,
})
export class CoreSiteHomeCourseSearchComponent {
  /**
   * Starts as false, so the row is absent until the answer has come, rather than showing first and
   * vanishing afterwards.
   */
  protected readonly show = signal(false);

  constructor() {
    // Checked first, so that nothing is asked about the search where there is no page to open for
    // it.
    if (CoreNavigator.instance.hasPage('CoreCoursesSearchPage')) {
      void CoreCourses.instance.isSearchEnabled().then((enabled) => this.show.set(enabled));
    }
  }
}

@Component({
  selector: 'core-sitehome-enrolled-course-list',
  imports: [CoreSiteHomeLinkComponent, TranslatePipe],
  template: `
    <core-sitehome-link
      icon="fa-book-open"
      page="CoreCoursesMyCoursesPage"
      [title]="'core.courses.mycourses' | translate"
    />
  `,
})
export class CoreSiteHomeEnrolledCourseListComponent {}

@Component({
  selector: 'core-sitehome-news',
  imports: [CoreCourseModuleComponent],
  template: `
    @if (module(); as module) {
      <core-course-module class="core-sitehome-news" [module]="module" [courseId]="siteHomeId" />
    }
  `,
})
export class CoreSiteHomeNewsComponent {
  protected readonly siteHomeId = CoreSites.instance.getCurrentSiteHomeId();
  /**
   * Undefined until the news is found, and also where `getNews` finds none; the template draws
   * nothing in both cases.
   */
  protected readonly module = signal<CoreCourseModuleRecord | undefined>(undefined);

  constructor() {
    void this.load();
  }

  /** Never fails: without news the page is as useful as before. */
  async load(): Promise<void> {
    // Errors end here because `doRefresh` of the index component awaits this in one `Promise.all`
    // with other reads: a rejection would end that early and leave its refresher open.
    await ignoreErrors(
      readKnownFirst(
        (options) => CoreSiteHome.instance.getNews(options),
        (module) => this.module.set(module),
      ),
    );
  }
}
