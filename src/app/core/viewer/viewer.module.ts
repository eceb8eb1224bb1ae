/*
 * Ties names to screens, so that callers need not import them. The iframe page is an ordinary
 * route, while the others are registered with CoreOverlays under short names. Each is loaded by a
 * dynamic import inside a function, so creating the module does not load their code.
 */
import { NgModule, inject } from '@angular/core';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CoreOverlays } from '@/singletons/overlays';

/** The screens that show one thing over the page. Services open them by name. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      {
        path: 'viewer/iframe',
        loadComponent: () => import('./pages/iframe/iframe').then((m) => m.CoreViewerIframePage),
      },
    ]),
  ],
})
export class CoreViewerModule {
  constructor() {
    // The address must match the route's path above, or navigation by the page's name would miss
    // it.
    inject(CoreNavigatorProvider).registerPages({ CoreViewerIframePage: 'viewer/iframe' });

    // The names are keys shared with the code that opens the overlays; change both together.
    CoreOverlays.register('text', async () => (await import('./pages/text/text')).CoreViewerTextPage);
    CoreOverlays.register('image', async () => (await import('./pages/image/image')).CoreViewerImagePage);
    CoreOverlays.register('textarea', async () => (await import('./pages/textarea/textarea')).CoreViewerTextAreaPage);
    CoreOverlays.register(
      'qrScanner',
      async () => (await import('./pages/qr-scanner/qr-scanner')).CoreViewerQRScannerPage,
    );
    CoreOverlays.register(
      'tooltip',
      async () => (await import('@/components/bs-tooltip/bs-tooltip')).CoreBSTooltipComponent,
    );
  }
}
