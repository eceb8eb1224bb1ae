import { NgModule, inject } from '@angular/core';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';

/** The front page of the site, on a page of its own. The dashboard shows it too. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { path: 'site-home', loadComponent: () => import('./pages/index').then((m) => m.CoreSiteHomeIndexPage) },
    ]),
  ],
})
export class CoreSiteHomeModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({ CoreSiteHomeIndexPage: 'site-home' });
  }
}
