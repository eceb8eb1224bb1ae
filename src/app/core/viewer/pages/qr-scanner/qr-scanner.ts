/*
 * Starts a scan as soon as the page is initialised and closes the modal with the outcome.
 * Cancelling does not close the page directly: it stops the scan, the pending promise settles, and
 * scan() then dismisses. If the page goes away by another route, ngOnDestroy stops the scan and
 * the closed flag keeps scan() from dismissing.
 */
import { Component, OnDestroy, OnInit, computed, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslateService } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreDomUtils, CoreUtils } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';

/** Scans a QR code; the camera's picture shows through the empty page. Closes with the text of the code. */
@Component({
  selector: 'page-core-viewer-qr-scanner',
  imports: [CoreModalHeaderComponent, IonContent],
  template: `
    <ion-header [modalTitle]="title() || defaultTitle()" (close)="cancel()" />
    <ion-content />
  `,
  styles: `
    ion-content {
      --background: transparent;
    }
  `,
})
export class CoreViewerQRScannerPage implements OnInit, OnDestroy {
  readonly title = input<string>();

  protected readonly defaultTitle = computed<string>(() => this.translate.instant('core.scanqr'));
  private readonly translate = inject(TranslateService);
  /**
   * Set before the scan is stopped, so that scan() finds it set however soon it continues.
   */
  private closed = false;

  ngOnInit(): void {
    void this.scan();
  }

  ngOnDestroy(): void {
    this.closed = true;
    CoreUtils.instance.stopScanQR();
  }

  /** The scan ends as cancelled, and that closes the page. */
  protected cancel(): void {
    CoreUtils.instance.stopScanQR();
  }

  private async scan(): Promise<void> {
    let text: string | undefined;
    try {
      const scanned: unknown = await CoreUtils.instance.startScanQR();
      // A result that is no string becomes an empty text, while a failed or cancelled scan leaves
      // undefined.
      text = typeof scanned === 'string' ? scanned.trim() : '';
    } catch (error) {
      // A cancelled scan closes the page without a message.
      if (!CoreDomUtils.instance.isCanceledError(error)) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'An error occurred.');
      }
      CoreUtils.instance.stopScanQR();
    }
    // dismiss() names no modal, so once this page is gone the call could reach another one.
    if (!this.closed) {
      await ModalController.instance.dismiss(text);
    }
  }
}
