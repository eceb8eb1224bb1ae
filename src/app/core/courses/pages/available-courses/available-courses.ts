import { Component, OnInit, computed, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { readKnownFirst } from '@/services/sites/known-first';
import { allPromises, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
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
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  template: `
    <ion-header [pageTitle]="'core.courses.availablecourses' | translate" />
    <ion-content>
      <ion-refresher slot="fixed" [disabled]="!coursesLoaded()" (ionRefresh)="refreshCourses($event.target)">
        <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
      </ion-refresher>
      <core-loading [hideUntil]="coursesLoaded()">
        @for (course of shownCourses(); track course.id) {
          <core-courses-course-list-item [course]="course" />
        } @empty {
          <core-empty-box icon="fa-graduation-cap" [message]="'core.courses.nocourses' | translate" />
        }
        <core-infinite-loading [enabled]="shownCourses().length < courses().length" (action)="showMore($event)" />
      </core-loading>
    </ion-content>
  `,
})
export class CoreCoursesAvailableCoursesPage implements OnInit {
  protected readonly courses = signal<readonly CoreCourseRecord[]>([]);
  protected readonly coursesLoaded = signal(false);

  private readonly rows = signal(ROWS);
  protected readonly shownCourses = computed(() => this.courses().slice(0, this.rows()));

  async ngOnInit(): Promise<void> {
    await this.loadCourses();
    this.coursesLoaded.set(true);
  }

  protected async refreshCourses(refresher: HTMLIonRefresherElement): Promise<void> {
    await ignoreErrors(
      allPromises([CoreCourses.instance.invalidateUserCourses(), CoreCourses.instance.invalidateCoursesByField()]),
    );
    await this.loadCourses();
    void refresher.complete();
  }

  protected showMore(done: () => void): void {
    this.rows.update((rows) => rows + ROWS);
    done();
  }

  private async loadCourses(): Promise<void> {
    try {
      const siteHomeId = await CoreSites.instance.getSiteHomeId();
      await readKnownFirst(
        (options) => CoreCourses.instance.getCoursesByField(undefined, undefined, options),
        (courses) => {
          this.courses.set(courses.filter(({ id }) => id !== siteHomeId));
          this.coursesLoaded.set(true);
        },
      );
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.courses.errorloadcourses', true);
    }
  }
}
