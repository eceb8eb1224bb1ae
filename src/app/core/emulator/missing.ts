/*
 * Stands in for device services so that the app can call them in a browser without asking first.
 * Calls that merely want an effect mostly return quietly, some queries get a fixed answer that
 * lets the caller go on, and event streams stay silent or end at once. Where success matters, the
 * call fails with the error from missing(), which names the service. None of the classes keeps
 * changing state, so the order of calls doesn't matter.
 */
import { EMPTY, NEVER, Observable, throwError } from 'rxjs';
import { DeviceApplication } from '@/device/application';
import { DeviceDiagnostic, LocationAuthorization } from '@/device/diagnostic';
import { DeviceInformation } from '@/device/information';
import { DeviceKeyboard } from '@/device/keyboard';
import { DeviceMedia } from '@/device/media';
import { DeviceNativeHttp } from '@/device/native-http';
import { DevicePush, DevicePushNotification } from '@/device/push';
import { DeviceQRScanner } from '@/device/qr-scanner';
import { DeviceSQLite } from '@/device/sqlite';
import { DeviceStatusBar } from '@/device/status-bar';
import { DeviceWebIntent } from '@/device/web-intent';
import { DeviceWebView } from '@/device/web-view';

// What a browser has nothing for. These do nothing, and fail only where a caller waits for a result.

function missing(service: string): Error {
  return new Error(`${service} is not available in a browser.`);
}

export class MissingApplication extends DeviceApplication {
  exit(): void {
    return;
  }
}

export class MissingInformation extends DeviceInformation {
  readonly containerVersion = undefined;
  readonly platform = undefined;
  readonly version = undefined;
  readonly model = undefined;
  readonly uuid = undefined;
}

/** A browser asks for the permission when the position is read. */
export class MissingDiagnostic extends DeviceDiagnostic {
  /**
   * Granted lets callers go on to read the position; a refusal by the user then shows as an error
   * of that reading.
   */
  async getLocationAuthorizationStatus(): Promise<LocationAuthorization> {
    return LocationAuthorization.Granted;
  }

  async requestLocationAuthorization(): Promise<void> {
    return;
  }

  /**
   * Also answered without looking, so that no caller sends the user to settings that can't be
   * opened from here.
   */
  async isLocationEnabled(): Promise<boolean> {
    return true;
  }

  switchToLocationSettings(): void {
    return;
  }
}

export class MissingKeyboard extends DeviceKeyboard {
  show(): void {
    return;
  }

  hide(): void {
    return;
  }

  /**
   * NEVER doesn't complete either, so code that waits for a first value or for the end would wait
   * for ever.
   */
  onKeyboardWillShow(): Observable<number> {
    return NEVER;
  }

  onKeyboardDidShow(): Observable<number> {
    return NEVER;
  }

  onKeyboardWillHide(): Observable<void> {
    return NEVER;
  }

  onKeyboardDidHide(): Observable<void> {
    return NEVER;
  }
}

/** A browser records in the page. */
export class MissingMedia extends DeviceMedia {
  /**
   * Throws at the call itself, not through a promise as the async methods here do, so a catch() on
   * the result would come too late.
   */
  create(): never {
    throw missing('Media');
  }
}

export class MissingNativeHttp extends DeviceNativeHttp {
  setHeader(): void {
    return;
  }

  async sendRequest(): Promise<never> {
    throw missing('Native HTTP');
  }
}

/** Nobody can reach a browser, so nothing ever comes. */
export class MissingPush extends DevicePush {
  register(): Observable<string> {
    // Completes at once without a value. Turned into a promise with firstValueFrom() and no
    // default, it would reject.
    return EMPTY;
  }

  notifications(): Observable<DevicePushNotification> {
    return EMPTY;
  }

  async setBadge(): Promise<void> {
    // It has no icon.
  }

  /**
   * Rejects although it has no result, unlike setBadge(), which callers may await without care.
   */
  async createChannel(): Promise<void> {
    throw missing('Push');
  }
}

export class MissingQRScanner extends DeviceQRScanner {
  async prepare(): Promise<never> {
    throw missing('QRScanner');
  }

  scan(): Observable<string> {
    // The call itself succeeds; the error is made and delivered when somebody subscribes.
    return throwError(() => missing('QRScanner'));
  }

  async show(): Promise<void> {
    throw missing('QRScanner');
  }

  /**
   * Resolves, as destroy() does, so that tidying up after a failed prepare() doesn't bring a
   * second error.
   */
  async hide(): Promise<void> {
    return;
  }

  async destroy(): Promise<void> {
    return;
  }
}

export class MissingSQLite extends DeviceSQLite {
  async create(): Promise<never> {
    throw missing('SQLite');
  }

  async deleteDatabase(): Promise<never> {
    throw missing('SQLite');
  }
}

export class MissingStatusBar extends DeviceStatusBar {
  overlaysWebView(): void {
    return;
  }

  backgroundColorByHexString(): void {
    return;
  }

  styleLightContent(): void {
    return;
  }

  styleDefault(): void {
    return;
  }
}

export class MissingWebIntent extends DeviceWebIntent {
  readonly ACTION_VIEW = '';

  async startActivity(): Promise<void> {
    throw missing('WebIntent');
  }
}

/** A browser loads every address as it is. */
export class MissingWebView extends DeviceWebView {
  convertFileSrc(src: string): string {
    return src;
  }
}
