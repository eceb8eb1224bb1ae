/*
 * Shows the site's courses as a list that grows while the user scrolls. The whole list is read in
 * one go through `CoreScreenData`, which holds the data, the loading state and the failure that
 * the template asks for. The number of rows is a separate signal that only limits how much of the
 * list is drawn. Opening, pulling down and trying again all go through the same reader, so the
 * home page is left out each time.
 */
import { Component, OnInit, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreSites } from '@/singletons/companions';
import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCourses } from '../../services/courses';
import type { CoreCourseRecord } from '../../services/records';

/** How many rows are drawn at a time: some sites have thousands of courses. */
const ROWS = 50;

/** All courses that the site offers. */
@Component({
  selector: 'page-core-courses-available-courses',
  imports: [
    CoreCoursesCourseListItemComponent,
    CoreEmptyBoxComponent,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonContent,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  template: `
    <ion-header [pageTitle]="'core.courses.availablecourses' | translate" />
    <ion-content>
      <ion-refresher slot="fixed" [disabled]="!courses.isLoaded()" (ionRefresh)="courses.refresh($event.target)">
        <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
      </ion-refresher>
      <core-loading [hideUntil]="courses.isLoaded()">
        @if (courses.data(); as all) {
          <ion-list>
            @for (course of all.slice(0, rows()); track course.id) {
              <core-courses-course-list-item [course]="course" />
            }
          </ion-list>
          @if (!all.length) {
            <core-empty-box icon="fa-graduation-cap" [message]="'core.courses.nocourses' | translate" />
          }
          <core-infinite-loading [enabled]="rows() < all.length" (action)="showMore($event)" />
        } @else {
          <core-load-failure
            defaultMessage="core.courses.errorloadcourses"
            [error]="courses.failure()"
            (tryAgain)="courses.tryAgain()"
          />
        }
      </core-loading>
    </ion-content>
  `,
})
export class CoreCoursesAvailableCoursesPage implements OnInit {
  /**
   * An error in `readCourses` isn't caught there, so it is left to this object, and the template
   * offers another try when there is no data. An empty list counts as data, since `[]` is truthy:
   * it leads to the empty box, not to the failure.
   */
  protected readonly courses = new CoreScreenData(readCourses, 'core.courses.errorloadcourses');
  /**
   * An upper limit, not the number of courses: `slice` copes with a limit beyond the end. A
   * refresh leaves it as it is, so a list that was scrolled far stays that long.
   */
  protected readonly rows = signal(ROWS);

  ngOnInit(): void {
    void this.courses.open();
  }

  protected showMore(done: () => void): void {
    // With 120 courses the limit goes 50, 100, 150; at 150 it is no longer below the length, and
    // the infinite loading is disabled.
    this.rows.update((rows) => rows + ROWS);
    // Called at once, because the further rows are in memory already and nothing has to be
    // awaited.
    done();
  }
}

/** The home page of the site is a course to it, but not to its users. */
async function readCourses(options: CoreReadOptions): Promise<CoreCourseRecord[]> {
  const courses = await CoreCourses.instance.getCoursesByField(undefined, undefined, options);
  // Filtered before the list is handed over, so that the length that the template checks doesn't
  // count the home page: a site with nothing else shows the empty box.
  return courses.filter(({ id }) => id !== CoreSites.instance.getCurrentSiteHomeId());
}
