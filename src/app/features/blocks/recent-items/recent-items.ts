/*
 * Shows the activities opened last as a block and opens the one that is chosen. The list is held
 * by a CoreScreenData that reads through getRecentItems; it is opened on construction, by refresh
 * and after a module view is reported, so all three share one state. Opening an activity goes a
 * separate way: its module record is fetched first and then handed to the course helper, and a
 * failure there ends in a dialog and leaves the list alone.
 */
import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreBlockTitleComponent } from '@/core/block/components/block-title';
import type { CoreBlockContent } from '@/core/block/services/block-delegate';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { debounce } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { RecentItem, getRecentItems } from './items';

/**
 * The delay in milliseconds given to debounce, so that views reported in a burst don't each cause
 * a read.
 */
const AFTER_VISIT_MS = 1000;

/** The activities that the user has opened last, of all courses. */
@Component({
  selector: 'addon-block-recentlyaccesseditems',
  imports: [
    CoreBlockTitleComponent,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreModuleIconComponent,
    CorePlainNamePipe,
    TranslatePipe,
  ],
  templateUrl: './recent-items.html',
  styleUrls: ['../block.css', './recent-items.css'],
})
export class AddonBlockRecentlyAccessedItemsComponent implements CoreBlockContent {
  protected readonly items = new CoreScreenData(getRecentItems, 'core.course.errorgetmodule');

  constructor() {
    void this.items.open();
    // What was just opened comes first. After a time without a network the site hears of many visits at once.
    listenToSite(
      CoreEvents.COMPLETION_MODULE_VIEWED,
      debounce(() => void this.refresh(), AFTER_VISIT_MS),
    );
  }

  refresh(): Promise<void> {
    return this.items.open();
  }

  /**
   * The cmid, not the id of the item, names the module to open.
   */
  protected async action(event: Event, { cmid, courseid }: RecentItem): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    // This stands before the try: if it fails, there is no loading for the finally to dismiss.
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      // Its page brings what is new: an old record opens it at once.
      const options = { readingStrategy: ReadingStrategy.PreferCache };
      // The inner await runs first, so a module that can't be read never reaches openModule and
      // goes to the catch.
      await CoreCourseHelper.instance.openModule(
        await CoreCourse.instance.getModule(cmid, courseid, options),
        courseid,
      );
    } catch (error) {
      await CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
    } finally {
      void loading.dismiss();
    }
  }
}
