import { NgModule, inject } from '@angular/core';
import type { UrlMatcher } from '@angular/router';
import { siteHandlers } from '@/classes/delegate';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';

const page = () => import('./pages/plugin/plugin').then((m) => m.CoreSitePluginsPluginPage);

/** Entries of the main menu are tabs, and each tab has an address of its own. */
const menuEntry: UrlMatcher = ([first]) =>
  first?.path.startsWith('siteplugin-') ? { consumed: [first], posParams: { handler: first } } : null;

/** What plugins of the current site add to the app. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { matcher: menuEntry, loadComponent: page },
      { path: 'siteplugin/:component/:method', loadComponent: page },
      moduleRoute(
        'siteplugin/:cmId',
        async () => (await import('./components/module-index/module-index')).CoreSitePluginsModuleIndexComponent,
      ),
    ]),
  ],
})
export class CoreSitePluginsModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({
      CoreSitePluginsPluginPage: 'siteplugin/:component/:method',
      CoreSitePluginsModuleIndexPage: 'siteplugin/:cmId',
    });
    // The first page can open before the sign-in is announced, and wait for them.
    const { promise, resolve } = Promise.withResolvers<unknown>();
    siteHandlers.known = promise;
    CoreEvents.on(CoreEvents.LOGIN, () => {
      siteHandlers.known = loadPlugins();
      resolve(siteHandlers.known);
    });
  }
}

async function loadPlugins(): Promise<void> {
  if (CoreSites.instance.getCurrentSite()?.wsAvailable('tool_mobile_get_content')) {
    await import('./services/site-plugins')
      .then((m) => m.CoreSitePlugins.instance.load())
      // Without them the app is as it is for other sites.
      .catch(() => undefined);
  }
}
