import { Component, computed, input, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreBlockCourseBlocksComponent } from '@/core/block/components/course-blocks';
import { CoreCourseModuleComponent } from '@/core/courses/components/module/module';
import type { CoreCourseSectionRecord } from '@/core/courses/services/records';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { readKnownFirst } from '@/services/sites/known-first';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { CoreSiteHome, CoreSiteHomeItem } from '../../services/site-home';
import {
  CoreSiteHomeAllCourseListComponent,
  CoreSiteHomeCategoriesComponent,
  CoreSiteHomeCourseSearchComponent,
  CoreSiteHomeEnrolledCourseListComponent,
  CoreSiteHomeNewsComponent,
} from '../entries/entries';

/** The front page of the site: its own contents, ways to courses, and its blocks. */
@Component({
  selector: 'core-sitehome-index',
  imports: [
    CoreBlockCourseBlocksComponent,
    CoreCourseModuleComponent,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreSiteHomeAllCourseListComponent,
    CoreSiteHomeCategoriesComponent,
    CoreSiteHomeCourseSearchComponent,
    CoreSiteHomeEnrolledCourseListComponent,
    CoreSiteHomeNewsComponent,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class CoreSiteHomeIndexComponent {
  readonly downloadEnabled = input(false);

  protected readonly siteHomeId = CoreSites.instance.getCurrentSiteHomeId();
  readonly dataLoaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly section = signal<CoreCourseSectionRecord | undefined>(undefined);
  protected readonly items = signal<readonly CoreSiteHomeItem[]>([]);
  protected readonly hasContent = computed(() => !!this.section()?.hasContent || this.items().length > 0);

  private readonly blocks = viewChild(CoreBlockCourseBlocksComponent);
  private readonly news = viewChild(CoreSiteHomeNewsComponent);

  constructor() {
    void this.load();
  }

  async doRefresh(refresher?: HTMLIonRefresherElement): Promise<void> {
    await ignoreErrors(CoreSiteHome.instance.invalidate());
    await Promise.all([this.load(), this.news()?.load(), this.blocks()?.refresh()]);
    await refresher?.complete();
  }

  protected async load(): Promise<void> {
    try {
      this.items.set(await CoreSiteHome.instance.getItems());
      await readKnownFirst(
        (options) => CoreSiteHome.instance.getSection(options),
        (section) => {
          this.section.set(section);
          this.dataLoaded.set(true);
        },
      );
      this.failure.set(undefined);
    } catch (error) {
      this.failure.set(error);
    }
    this.dataLoaded.set(true);
  }
}
