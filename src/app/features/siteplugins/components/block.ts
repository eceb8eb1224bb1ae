/*
 * Draws a course block with content that a site plugin delivers. The title and content appear only
 * if the served data names both a component and a method; the block's context travels along as
 * arguments, and a refresh is passed on to the content.
 */
import { Component, computed, input, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreBlockTitleComponent } from '@/core/block/components/block-title';
import type { CoreBlockContent, CoreCourseBlock } from '@/core/block/services/block-delegate';
import type { CoreSitePluginsServed } from '../services/site-plugins';
import { CoreSitePluginsPluginContentComponent } from './plugin-content/plugin-content';

/** A block that a plugin of the site fills. */
@Component({
  selector: 'core-site-plugins-block',
  imports: [CoreBlockTitleComponent, CoreSitePluginsPluginContentComponent, TranslatePipe],
  template: `
    @let plugin = served();
    @if (plugin.component && plugin.method) {
      <core-block-title>{{ title() | translate }}</core-block-title>
      <core-site-plugins-plugin-content
        [component]="plugin.component"
        [method]="plugin.method"
        [args]="args()"
        [initResult]="plugin.initResult"
      />
    }
  `,
})
export class CoreSitePluginsBlockComponent implements CoreBlockContent {
  readonly title = input('');
  readonly served = input.required<CoreSitePluginsServed>();
  readonly block = input.required<CoreCourseBlock>();
  readonly contextLevel = input('');
  readonly instanceId = input(0);

  /**
   * Being computed, the object stays the same until one of its three inputs changes, so the
   * content is not handed new arguments at every check.
   */
  protected readonly args = computed(() => ({
    contextlevel: this.contextLevel(),
    instanceid: this.instanceId(),
    blockinstanceid: this.block().instanceid,
  }));

  /**
   * Undefined while the condition in the template does not hold; a refresh then finishes without
   * doing anything.
   */
  private readonly content = viewChild(CoreSitePluginsPluginContentComponent);

  async refresh(): Promise<void> {
    await this.content()?.refreshContent(false);
  }
}
