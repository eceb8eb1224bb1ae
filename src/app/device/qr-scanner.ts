import type { Observable } from 'rxjs';

/** Reads QR codes with the camera, whose picture appears behind the app's own. */
export abstract class DeviceQRScanner {
  /** Asks for the camera when needed. */
  abstract prepare(): Promise<{ authorized: boolean }>;

  abstract scan(): Observable<string>;

  abstract show(): Promise<void>;

  abstract hide(): Promise<void>;

  abstract destroy(): Promise<void>;
}
