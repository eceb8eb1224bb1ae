import { Component, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { CoreDomUtils } from '@/singletons/companions';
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
    IonItemDivider,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './search.html',
})
export class CoreCoursesSearchPage {
  protected readonly searching = signal(false);
  /** Why the first page of results couldn't be had. */
  protected readonly failure = signal<unknown>(undefined);
  protected readonly courses = signal<readonly CoreCourseRecord[] | undefined>(undefined);
  protected readonly total = signal(0);
  protected readonly canLoadMore = signal(false);
  protected readonly loadMoreError = signal(false);

  /** The latest search. What still comes for an earlier one is too late. */
  protected current = { text: '', nextPage: 0 };

  protected async search(text: string): Promise<void> {
    this.clearSearch();
    const search = (this.current = { text, nextPage: 0 });
    this.searching.set(true);
    try {
      await this.loadPage(search);
    } catch (error) {
      if (search === this.current) {
        this.failure.set(error);
      }
    }
    if (search === this.current) {
      this.searching.set(false);
    }
  }

  protected clearSearch(): void {
    this.current = { text: '', nextPage: 0 };
    this.searching.set(false);
    this.failure.set(undefined);
    this.courses.set(undefined);
    this.total.set(0);
    this.canLoadMore.set(false);
    this.loadMoreError.set(false);
  }

  protected async loadMoreResults(done: () => void): Promise<void> {
    const search = this.current;
    try {
      await this.loadPage(search);
    } catch (error) {
      if (search === this.current) {
        this.loadMoreError.set(true);
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.courses.errorsearching', true);
      }
    }
    done();
  }

  private async loadPage(search: { text: string; nextPage: number }): Promise<void> {
    const { total, courses } = await CoreCourses.instance.search(search.text, search.nextPage, PAGE_SIZE);
    if (search !== this.current) {
      return;
    }
    search.nextPage++;
    this.total.set(total);
    this.courses.update((shown = []) => {
      // A course that was added meanwhile moves the others to the next page.
      const known = new Set(shown.map(({ id }) => id));
      return [...shown, ...courses.filter(({ id }) => !known.has(id))];
    });
    this.canLoadMore.set(courses.length > 0 && search.nextPage * PAGE_SIZE < total);
    this.loadMoreError.set(false);
  }
}
