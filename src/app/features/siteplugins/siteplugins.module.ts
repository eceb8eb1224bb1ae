import { NgModule, inject } from '@angular/core';
import type { UrlMatcher } from '@angular/router';
import { first } from 'rxjs';
import { siteHandlers } from '@/classes/delegate';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Network } from '@/singletons/platform';

/** Milliseconds in which nobody asks again what a site couldn't tell. */
const PAUSE = 30_000;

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
  siteHandlers.tryAgain = undefined;
  const site = CoreSites.instance.getCurrentSite();
  if (!site?.wsAvailable('tool_mobile_get_content')) {
    return;
  }
  try {
    const { CoreSitePlugins } = await import('./services/site-plugins');
    await CoreSitePlugins.instance.load();
  } catch {
    // Until the site can tell, the app is as it is for other sites.
    const failedAt = Date.now();
    const askAgain = (): void => {
      if (siteHandlers.tryAgain === tryAgain && site === CoreSites.instance.getCurrentSite()) {
        siteHandlers.known = loadPlugins();
      }
    };
    const tryAgain = (): void => {
      if (Date.now() - failedAt > PAUSE) {
        askAgain();
      }
    };
    siteHandlers.tryAgain = tryAgain;
    Network.instance.onChange().pipe(first()).subscribe(askAgain);
  }
}
