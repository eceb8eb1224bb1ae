/*
 * Shows one level of the category tree and opens a further page of the same kind for each level
 * below. `openCategory` passes the id, which decides what is read, and the record, which gives the
 * new page its title until its own answer is there. `readLevel` turns the site's flat list of
 * categories into the category itself and its direct children. The search button is asked for
 * separately, so it neither delays the level nor makes it fail.
 */
import { Component, OnInit, computed, input, signal } from '@angular/core';
import { IonList } from '@ionic/angular/ion-list';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreNavigator } from '@/singletons/companions';
import { numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCourses } from '../../services/courses';
import type { CoreCourseCategoryRecord, CoreCourseRecord } from '../../services/records';

/**
 * One answer for the whole screen, so that the title, the subcategories and the courses belong to
 * the same read.
 */
interface Level {
  /** Nothing at the top. */
  category?: CoreCourseCategoryRecord;
  subcategories: readonly CoreCourseCategoryRecord[];
  courses: readonly CoreCourseRecord[];
}

/** One level of the site's categories: what lies in a category, and its courses. */
@Component({
  selector: 'page-core-courses-categories',
  imports: [
    CoreCoursesCourseListItemComponent,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    IonBadge,
    IonContent,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './categories.html',
})
export class CoreCoursesCategoriesPage implements OnInit {
  /** The top level when absent. */
  readonly categoryId = input(undefined, { transform: numberParam });

  protected readonly searchEnabled = signal(false);
  /**
   * The id is looked up at each read, not when the field is set up: the input has no value yet at
   * that time. An absent id becomes 0, which `readLevel` takes as the top.
   */
  protected readonly level = new CoreScreenData(
    (options) => readLevel(this.categoryId() ?? 0, options),
    'core.courses.errorloadcategories',
  );
  /**
   * What `openCategory` handed over on the page before. It may be missing, for instance when the
   * page is opened by its address alone.
   */
  private readonly givenCategory = CoreNavigator.instance.getRecords<{ category: CoreCourseCategoryRecord }>().category;
  /**
   * The category that was read wins over the one handed over. The latter also stays in use when
   * the answer doesn't contain the category.
   */
  protected readonly currentCategory = computed(() => this.level.data()?.category ?? this.givenCategory);
  protected readonly title = computed(
    () => this.currentCategory()?.name ?? (Translate.instance.instant('core.courses.categories') as string),
  );

  ngOnInit(): void {
    // Not earlier than here, since the reader needs `categoryId`, and inputs are bound after the
    // constructor has run.
    void this.level.open();
    // If this fails, `searchEnabled` keeps its `false` and the user sees no error.
    void ignoreErrors(CoreCourses.instance.isSearchEnabled().then((enabled) => this.searchEnabled.set(enabled)));
  }

  protected openCategory(category: CoreCourseCategoryRecord): void {
    void CoreNavigator.instance.push('CoreCoursesCategoriesPage', { categoryId: category.id, category });
  }
}

async function readLevel(id: number, options: CoreReadOptions): Promise<Level> {
  // The top level is no category of its own: it has no record and, here, no courses, so one
  // request is enough.
  if (!id) {
    return { subcategories: await CoreCourses.instance.getCategories(0, false, options), courses: [] };
  }
  // Asked side by side, as neither needs the other's answer. If one of them fails, the whole level
  // fails; half a level is never shown.
  const [categories, courses] = await Promise.all([
    CoreCourses.instance.getCategories(id, true, options),
    CoreCourses.instance.getCoursesByField('category', id, options),
  ]);
  // The list can hold the category itself and deeper levels too. For id 1 and the entries 1
  // (parent 0), 4 (parent 1) and 7 (parent 4), the category is 1 and the only subcategory is 4; 7
  // appears once 4 is opened.
  return {
    category: categories.find((category) => category.id === id),
    subcategories: categories.filter(({ parent }) => parent === id),
    courses,
  };
}
