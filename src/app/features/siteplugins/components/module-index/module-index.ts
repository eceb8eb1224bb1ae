/*
 * Shows an activity whose type a plugin serves, inside the shared activity frame. `read` waits
 * until the plugins are known and puts the matching record into the frame's content; the template
 * then mounts the plugin content, which loads by itself. The entries of the menu depend on the
 * state of the activity and on switches from two sources, the plugin's record and the live
 * component. A refresh passes through the base class first and then through the plugin content.
 */
import { Component, OnInit, computed, signal, viewChild } from '@angular/core';
import { siteHandlers } from '@/classes/delegate';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreActivityContent, CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { CoreCourseViews } from '@/core/courses/services/module-views';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreUtils } from '@/singletons/companions';
import { moduleArguments } from '../../services/download';
import { followPage } from '../../services/page-events';
import { CoreSitePlugins, CoreSitePluginsServed } from '../../services/site-plugins';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

type DisplaySwitch =
  'displayOpenInBrowser' | 'displayDescription' | 'displayRefresh' | 'displayPrefetch' | 'displaySize';

interface PluginActivityContent extends CoreActivityContent {
  /**
   * Stays undefined when no plugin serves this type of activity; the frame is then drawn without
   * plugin content.
   */
  served?: CoreSitePluginsServed;
}

/** The screen of an activity that a plugin of the site brings. Its content may hide entries of the menu. */
@Component({
  selector: 'core-site-plugins-module-index',
  imports: [CoreCourseModuleFrameComponent, CoreSitePluginsPluginContentComponent],
  template: `
    <core-course-module-frame [frame]="this">
      @let plugin = served();
      @if (plugin?.component && plugin?.method) {
        <core-site-plugins-plugin-content
          [component]="plugin.component"
          [method]="plugin.method"
          [args]="args()"
          [initResult]="plugin.initResult"
          [data]="data()"
          [preSets]="preSets()"
          [pageTitle]="title()"
          [pageUrl]="module().url"
          (created)="contentCreated()"
          (onContentLoaded)="contentLoaded()"
        />
      }
    </core-course-module-frame>
  `,
})
export class CoreSitePluginsModuleIndexComponent
  extends CoreCourseResourceFrameComponent<PluginActivityContent>
  implements OnInit
{
  protected readonly served = computed(() => this.content()?.served);
  protected readonly args = computed(() => moduleArguments(this.module(), this.courseId()));
  protected readonly data = computed(() => ({ module: this.module(), courseId: this.courseId() }));
  protected readonly preSets = computed(() => ({ component: this.component, componentId: this.module().id }));

  /**
   * A getter, because the record is known only after `read`. It gives an empty name until then,
   * and `preSets` follows once the record arrives.
   */
  override get component(): string {
    return this.served()?.component ?? '';
  }

  /**
   * Not the switch of the same name that `shows` looks up: that one decides about
   * `canExpandDescription` below.
   */
  override readonly displayDescription = signal(false);
  override readonly externalUrl = computed(() => (this.shows('displayOpenInBrowser') && this.module().url) || '');
  override readonly canExpandDescription = computed(() => this.shows('displayDescription') && !!this.description());
  override readonly canRefresh = computed(() => this.shows('displayRefresh'));
  override readonly canPrefetch = computed(() => this.shows('displayPrefetch') && !!this.prefetchStatusIcon());
  override readonly canRemoveFiles = computed(() => this.shows('displaySize') && !!this.size());
  /**
   * False as long as the plugin content isn't mounted or its first load hasn't ended.
   */
  override readonly canPull = computed(
    () => !CoreUtils.instance.isFalseOrZero(this.served()?.ptrenabled) && !!this.plugin()?.dataLoaded(),
  );

  protected readonly plugin = viewChild(CoreSitePluginsPluginContentComponent);
  /**
   * Gets a function and not the component, since the view child has no value yet when this field
   * is set up.
   */
  protected readonly contentCreated = followPage(() => this.plugin());

  override ngOnInit(): void {
    super.ngOnInit();
    this.blog.set(false);
  }

  /** The site counts a visit when it hands out the content, and what the user does in it comes back as new content. */
  protected contentLoaded(): void {
    // Nobody waits for this call and its errors are dropped, so that a failed count can't disturb
    // the content.
    if (CoreApp.instance.isOnline()) {
      void ignoreErrors(CoreCourseViews.instance.viewNoticed(this.module(), this.courseId()));
    }
  }

  /**
   * Gives undefined while the plugin content isn't mounted, and also when its component has no
   * function of that name.
   */
  callComponentFunction(name: string): unknown {
    return this.plugin()?.callComponentFunction(name);
  }

  /** The plugin's part of the screen reads itself. */
  protected override async read(): Promise<PluginActivityContent> {
    // When the app starts with this page, the plugins aren't known yet.
    await siteHandlers.known;
    // An activity without an `instance` takes the module's id: module 12 then gives 12 for both
    // `id` and `coursemodule`.
    const { id, instance = id, modname, name, description } = this.module();
    return {
      activity: { id: instance, coursemodule: id, course: this.courseId(), name, intro: description },
      served: CoreSitePlugins.instance.findServed('CoreCourseModuleDelegate', modname),
    };
  }

  protected override async refreshContent(showErrors: boolean): Promise<void> {
    // `showErrors` stops here. The plugin content reports its own failures, in a dialog when it
    // already has an answer to keep on the screen.
    await super.refreshContent(showErrors);
    await this.plugin()?.refreshContent(false);
  }

  /** The plugin decides for all its activities, and the content of each for itself. */
  private shows(name: DisplaySwitch): boolean {
    // The record has its switches in lower case: `displayRefresh` is read as `displayrefresh`. A
    // switch that is missing there counts as on.
    const isOn = this.served()?.[name.toLowerCase() as Lowercase<DisplaySwitch>] ?? true;
    const compiled = this.plugin()?.compileComponent();
    compiled?.changes();
    // Only an exact false in the live component hides an entry; a missing field leaves it. The
    // component can't bring back what the record has switched off: with `displayrefresh` false,
    // `displayRefresh = true` in the content still gives false.
    return isOn && compiled?.componentInstance?.[name] !== false;
  }
}
