/*
 * Builds the Angular providers that decide, for each device contract, which class implements it.
 * The choice falls when a contract is first injected: in a hybrid app the map behind
 * `NATIVE_SERVICES` is asked first, and the browser class steps in where the map has no entry.
 * That map is empty by default, so a container that provides nothing gets the browser classes
 * throughout. The database entry takes no part in this choice: it hands out the class
 * `SQLiteDBMock` itself, not an instance, and does so on every platform.
 */
import { AbstractType, FactoryProvider, InjectionToken, Type, inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { DeviceApplication } from '@/device/application';
import { DeviceClipboard } from '@/device/clipboard';
import { DeviceDiagnostic } from '@/device/diagnostic';
import { DeviceFile } from '@/device/file';
import { DeviceFileOpener } from '@/device/file-opener';
import { DeviceFileTransfer } from '@/device/file-transfer';
import { DeviceGeolocation } from '@/device/geolocation';
import { DeviceInAppBrowser } from '@/device/in-app-browser';
import { DeviceInformation } from '@/device/information';
import { DeviceKeyboard } from '@/device/keyboard';
import { DeviceLocalNotifications } from '@/device/local-notifications';
import { DeviceMedia } from '@/device/media';
import { DeviceNativeHttp } from '@/device/native-http';
import { DeviceNetwork } from '@/device/network';
import { DevicePush } from '@/device/push';
import { DeviceQRScanner } from '@/device/qr-scanner';
import { DeviceSQLite } from '@/device/sqlite';
import { DeviceSharedFiles } from '@/device/shared-files';
import { DeviceSplashScreen } from '@/device/splash-screen';
import { DeviceStatusBar } from '@/device/status-bar';
import { DeviceWebIntent } from '@/device/web-intent';
import { DeviceWebView } from '@/device/web-view';
import { DeviceZip } from '@/device/zip';
import { BROWSER_DATABASE } from '@/services/db';
import { ClipboardMock } from './clipboard';
import { SQLiteDBMock } from './database/sqlitedb-mock';
import { FileMock } from './file';
import { FileOpenerMock } from './file-opener';
import { FileTransferMock } from './file-transfer';
import { GeolocationMock } from './geolocation';
import { InAppBrowserMock } from './in-app-browser';
import { LocalNotificationsMock } from './local-notifications';
import * as missing from './missing';
import { NetworkMock } from './network';
import { SharedFilesMock } from './shared-files';
import { SplashScreenMock } from './splash-screen';
import { ZipMock } from './zip';

/**
 * The device's own services, by their contract. A native app container provides them here, and nothing else changes:
 * what it leaves out is served as in a browser.
 */
export const NATIVE_SERVICES = new InjectionToken<ReadonlyMap<AbstractType<unknown>, Type<unknown>>>(
  'NATIVE_SERVICES',
  { factory: () => new Map() },
);

/**
 * Pairs a contract with its fallback. The shared type parameter makes the compiler reject a
 * browser class that doesn't fit the contract; entries of the native map are typed `unknown` and
 * get no such check.
 */
function serve<Service>(contract: AbstractType<Service>, browser: Type<Service>): FactoryProvider {
  return {
    provide: contract,
    useFactory: () => {
      // The map is looked up by the contract class itself, so its keys must be the same class
      // objects as those listed below. With a map that holds only `DeviceNetwork`, a hybrid app
      // gets `undefined` here for `DeviceInAppBrowser` and so `InAppBrowserMock`. Outside a hybrid
      // app the token isn't even injected.
      const native = inject(Platform).is('hybrid') ? inject(NATIVE_SERVICES).get(contract) : undefined;
      // No arguments are passed, so a class served here has to fetch what it needs with
      // `inject()`. That works in its constructor and field initialisers, because Angular runs the
      // factory in an injection context.
      return new (native ?? browser)();
    },
  };
}

/** Who serves each contract of `src/app/device`: the device itself inside a native app, the browser elsewhere. */
export const DEVICE_SERVICES: FactoryProvider[] = [
  serve(DeviceClipboard, ClipboardMock),
  serve(DeviceFile, FileMock),
  serve(DeviceFileOpener, FileOpenerMock),
  serve(DeviceFileTransfer, FileTransferMock),
  serve(DeviceGeolocation, GeolocationMock),
  serve(DeviceInAppBrowser, InAppBrowserMock),
  serve(DeviceLocalNotifications, LocalNotificationsMock),
  serve(DeviceNetwork, NetworkMock),
  serve(DeviceSharedFiles, SharedFilesMock),
  serve(DeviceZip, ZipMock),
  serve(DeviceApplication, missing.MissingApplication),
  serve(DeviceDiagnostic, missing.MissingDiagnostic),
  serve(DeviceInformation, missing.MissingInformation),
  serve(DeviceKeyboard, missing.MissingKeyboard),
  serve(DeviceMedia, missing.MissingMedia),
  serve(DeviceNativeHttp, missing.MissingNativeHttp),
  serve(DevicePush, missing.MissingPush),
  serve(DeviceQRScanner, missing.MissingQRScanner),
  serve(DeviceSplashScreen, SplashScreenMock),
  serve(DeviceSQLite, missing.MissingSQLite),
  serve(DeviceStatusBar, missing.MissingStatusBar),
  serve(DeviceWebIntent, missing.MissingWebIntent),
  serve(DeviceWebView, missing.MissingWebView),
  { provide: BROWSER_DATABASE, useFactory: () => SQLiteDBMock },
];
