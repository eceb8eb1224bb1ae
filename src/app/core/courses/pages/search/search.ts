/*
 * Searches the courses of the site and pages through the hits. A text handed to the page goes into
 * a signal, and the screen list calls the reader for one page at a time, which turns the service's
 * answer into items, a total and whether more can be loaded. A new search replaces the text first,
 * then empties the list and loads it again.
 */
import { Component, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { CoreListPage, CoreScreenList } from '@/services/sites/screen-list';
import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCourses } from '../../services/courses';
import type { CoreCourseRecord } from '../../services/records';

const PAGE_SIZE = 20;

/** Finds courses of the site by words. */
@Component({
  selector: 'page-core-courses-search',
  imports: [
    CoreCoursesCourseListItemComponent,
    CoreEmptyBoxComponent,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreSearchBoxComponent,
    IonContent,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './search.html',
})
export class CoreCoursesSearchPage {
  /** What was searched for; empty before the first search. */
  protected readonly text = signal('');
  protected readonly results = new CoreScreenList(
    (page) => readResults(this.text(), page),
    'core.courses.errorsearching',
    ({ id }) => id,
  );

  protected search(text: string): void {
    // Must come before the reload: the list's reader takes the text from this signal when it is
    // called, not when the list is made.
    this.text.set(text);
    this.results.clear();
    void this.results.reload();
  }
}

async function readResults(text: string, page: number): Promise<CoreListPage<CoreCourseRecord> & { total: number }> {
  const { total, courses } = await CoreCourses.instance.search(text, page, PAGE_SIZE);
  // Pages count from 0. With 45 hits, page 1 gives 40 < 45 and allows more, page 2 gives 60 and
  // ends. An empty page ends it too, whatever the total says.
  return { items: courses, total, canLoadMore: courses.length > 0 && (page + 1) * PAGE_SIZE < total };
}
