/*
 * Shows a course through the plugin that serves its format, and builds the address of a course's
 * page. The format name picks the plugin's record; with a component and a method in it, the
 * template mounts the plugin content, which asks the site by itself. Without them nothing is
 * drawn, and a refresh has nothing to reach.
 */
import { Component, computed, input, viewChild } from '@angular/core';
import type { CoreCourseRecord, CoreCourseSectionRecord } from '@/core/courses/services/records';
import { CoreSites } from '@/singletons/companions';
import { CoreSitePlugins } from '../services/site-plugins';
import { CoreSitePluginsPluginContentComponent } from './plugin-content/plugin-content';

/** The contents of a course whose format a plugin of the site brings. */
@Component({
  selector: 'core-site-plugins-course-format',
  imports: [CoreSitePluginsPluginContentComponent],
  template: `
    @let plugin = served();
    @if (plugin?.component && plugin?.method) {
      <core-site-plugins-plugin-content
        [component]="plugin.component"
        [method]="plugin.method"
        [args]="{ courseid: course().id }"
        [initResult]="plugin.initResult"
        [data]="data()"
        [pageUrl]="pageUrl()"
      />
    }
  `,
})
export class CoreSitePluginsCourseFormatComponent {
  readonly course = input.required<CoreCourseRecord>();
  readonly sections = input<readonly CoreCourseSectionRecord[]>([]);
  readonly selectedSection = input<CoreCourseSectionRecord>();
  readonly downloadEnabled = input(false);
  readonly initialSectionId = input<number>();

  protected readonly served = computed(() =>
    CoreSitePlugins.instance.findServed('CoreCourseFormatDelegate', this.course().format ?? ''),
  );
  /**
   * Only `courseid` goes to the site as an argument. A new value here, such as another selected
   * section, reaches the plugin's template without a new request.
   */
  protected readonly data = computed(() => ({
    course: this.course(),
    sections: this.sections(),
    selectedSection: this.selectedSection(),
    downloadEnabled: this.downloadEnabled(),
    initialSectionId: this.initialSectionId(),
  }));
  protected readonly pageUrl = computed(() => courseUrl(this.course().id));

  private readonly content = viewChild(CoreSitePluginsPluginContentComponent);

  /**
   * Passing false leaves the present content on the screen, with no spinner, while the site is
   * asked again.
   */
  async doRefresh(): Promise<void> {
    await this.content()?.refreshContent(false);
  }
}

/** The page of a course on the site. */
export function courseUrl(courseId: number): string {
  // Course 7 gives the site's address followed by `/course/view.php?id=7`.
  return `${CoreSites.instance.getCurrentSite()?.getURL()}/course/view.php?id=${courseId}`;
}
