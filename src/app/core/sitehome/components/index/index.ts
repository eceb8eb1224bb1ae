/*
 * Shows the front page from two independent reads: the section with the site's own contents, held
 * by a `CoreScreenData`, and the list of entries that the site has chosen. Both start in the
 * constructor, and neither waits for the other. On a refresh the page around it calls `doRefresh`,
 * which repeats both and passes the refresh on to the news and the blocks.
 */
import { Component, computed, input, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreBlockCourseBlocksComponent } from '@/core/block/components/course-blocks';
import { CoreCourseModuleComponent } from '@/core/courses/components/module/module';
import type { CoreCourseSectionRecord } from '@/core/courses/services/records';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData, expireAnswers } from '@/services/sites/screen-data';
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
  protected readonly contents = new CoreScreenData(readContents, 'core.sitehome.errorload');
  /**
   * Public because the page around this component keeps its refresher disabled until it is true.
   */
  readonly dataLoaded = this.contents.isLoaded;
  protected readonly section = computed(() => this.contents.data()?.section);
  protected readonly items = signal<readonly CoreSiteHomeItem[]>([]);
  /**
   * Either is enough: without a section, the items ['news'] give true and an empty list gives
   * false.
   */
  protected readonly hasContent = computed(() => !!this.section()?.hasContent || this.items().length > 0);

  /**
   * Undefined while the template doesn't draw the component, hence the optional calls in
   * `doRefresh`.
   */
  private readonly blocks = viewChild(CoreBlockCourseBlocksComponent);
  private readonly news = viewChild(CoreSiteHomeNewsComponent);

  constructor() {
    void this.readItems();
    void this.contents.open();
  }

  async doRefresh(refresher?: HTMLIonRefresherElement): Promise<void> {
    // Has to end before the reads below start, or they could still be given the old answers.
    await expireAnswers();
    await Promise.all([this.readItems(), this.contents.reload(), this.news()?.load(), this.blocks()?.refresh()]);
    // Comes last, so that the refresher stays open until all the reads are done.
    await refresher?.complete();
  }

  /** They are known without asking the site. */
  private async readItems(): Promise<void> {
    this.items.set(await CoreSiteHome.instance.getItems());
  }
}

/**
 * The object around the section tells an answer without a section, `{ section: undefined }`, from
 * having no data yet.
 */
async function readContents(options: CoreReadOptions): Promise<{ section?: CoreCourseSectionRecord }> {
  return { section: await CoreSiteHome.instance.getSection(options) };
}
