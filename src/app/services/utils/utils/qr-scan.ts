import { Subscription } from 'rxjs';
import { CoreCanceledError, CoreError } from '@/classes/errors';
import { CoreApp } from '@/singletons/companions';
import { QRScanner } from '@/singletons/platform';
import { PromiseDefer, promiseDefer } from './promises';

/** Marks the page while the camera's picture shows through it. */
const scanningClass = 'core-scanning-qr';

/** Reads a QR code with the camera. One scan runs at a time; whoever starts a second one joins it. */
export class CoreQRScan {
  private running?: { deferred: PromiseDefer<string>; observable: Subscription };
  /** Grows with every stop: a scan that was stopped while the user was asked for the camera must not start. */
  private stops = 0;

  canScanQR(): boolean {
    return CoreApp.instance.isMobile();
  }

  async startScanQR(): Promise<string> {
    if (!this.canScanQR()) {
      throw "QRScanner isn't available in browser.";
    }
    const stopsBefore = this.stops;
    try {
      const { authorized } = await QRScanner.instance.prepare();
      if (!authorized) {
        throw new CoreError('The user denied camera access.');
      }
      if (stopsBefore !== this.stops) {
        void QRScanner.instance.destroy();
        throw new CoreCanceledError();
      }
      return await (this.running ?? (await this.scan())).deferred.promise;
    } catch (error) {
      throw withMessage(error);
    }
  }

  private async scan(): Promise<{ deferred: PromiseDefer<string> }> {
    const deferred = promiseDefer<string>();
    const observable = QRScanner.instance.scan().subscribe((text) => this.stopScanQR(text));
    const running = (this.running = { deferred, observable });
    try {
      await QRScanner.instance.show();
    } catch (error) {
      this.stopScanQR(error, true);
      return running;
    }
    if (this.running === running) {
      document.body.classList.add(scanningClass);
    }
    return running;
  }

  /** Ends the scan: with a text, with an error, or cancelled by the user. */
  stopScanQR(data?: unknown, error?: boolean): void {
    this.stops++;
    const running = this.running;
    if (!running) {
      return;
    }
    this.running = undefined;
    document.body.classList.remove(scanningClass);
    void QRScanner.instance.hide();
    void QRScanner.instance.destroy();
    running.observable.unsubscribe();

    if (error) {
      running.deferred.reject(data);
    } else if (data !== undefined) {
      running.deferred.resolve(data as string);
    } else {
      running.deferred.reject(new CoreCanceledError());
    }
  }
}

/** The scanner's errors hold their text under a name of their own. */
function withMessage(error: unknown): unknown {
  if (typeof error === 'object' && error !== null && !('message' in error && error.message) && '_message' in error) {
    return new CoreError(String(error._message));
  }
  return error;
}
