import { Component, computed, input, output } from '@angular/core';
import { CoreSitePlugins } from '../../services/site-plugins';
import type { CoreLiveComponent } from '../compile-html/compile-html';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** What a plugin of the site shows inside one of the app's own screens. */
@Component({
  selector: 'core-site-plugins-part',
  imports: [CoreSitePluginsPluginContentComponent],
  template: `
    @let plugin = served();
    @if (plugin?.component && plugin?.method) {
      <core-site-plugins-plugin-content
        [component]="plugin.component"
        [method]="plugin.method"
        [initResult]="plugin.initResult"
        [data]="data()"
        (created)="created.emit($event)"
      />
    }
  `,
})
export class CoreSitePluginsPartComponent {
  /** The registry that it serves: "CoreQuestionDelegate". */
  readonly registry = input.required<string>();
  /** What it serves there: the type of question. */
  readonly type = input.required<string>();
  /** The fields of the template. */
  readonly data = input<Readonly<Record<string, unknown>>>();
  readonly created = output<CoreLiveComponent>();

  protected readonly served = computed(() => CoreSitePlugins.instance.findServed(this.registry(), this.type()));
}
