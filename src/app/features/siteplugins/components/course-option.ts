/*
 * Fills a course tab with a plugin's content. The plugin's record comes in as an input rather than
 * being looked up here, and the course's id becomes both the argument of the request and the page
 * for the browser.
 */
import { Component, computed, input, viewChild } from '@angular/core';
import { CoreUtils } from '@/singletons/companions';
import type { CoreSitePluginsServed } from '../services/site-plugins';
import { courseUrl } from './course-format';
import { CoreSitePluginsPluginContentComponent } from './plugin-content/plugin-content';

/** A tab of a course that a plugin of the site fills. */
@Component({
  selector: 'core-site-plugins-course-option',
  imports: [CoreSitePluginsPluginContentComponent],
  template: `
    @let plugin = served();
    @if (plugin.component && plugin.method) {
      <core-site-plugins-plugin-content
        [component]="plugin.component"
        [method]="plugin.method"
        [args]="{ courseid: courseId() }"
        [initResult]="plugin.initResult"
        [pageUrl]="pageUrl()"
      />
    }
  `,
})
export class CoreSitePluginsCourseOptionComponent {
  readonly served = input.required<CoreSitePluginsServed>();
  readonly courseId = input.required<number>();

  protected readonly pageUrl = computed(() => courseUrl(this.courseId()));
  private readonly content = viewChild(CoreSitePluginsPluginContentComponent);

  /** The page of the course is pulled down. */
  async doRefresh(): Promise<void> {
    // `dataLoaded` is false until the first load has ended, so an early pull starts no second one.
    // A plugin can switch pulling off with `ptrenabled`.
    if (!CoreUtils.instance.isFalseOrZero(this.served().ptrenabled) && this.content()?.dataLoaded()) {
      await this.content()?.refreshContent(false);
    }
  }
}
