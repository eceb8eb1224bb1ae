import { NgModule } from '@angular/core';
import { CoreOverlays } from '@/singletons/overlays';

/** The screens that show one thing over the page. Services open them by name. */
@NgModule()
export class CoreViewerModule {
  constructor() {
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
