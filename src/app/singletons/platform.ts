/*
 * Builds the companion classes through which code reaches device and framework services as
 * `X.instance`, without being built by the injector itself. Loading this module resolves no
 * service: the first read of `instance` asks the injector given to `setSingletonsInjector`, and
 * throws if there is none yet. What it gets is kept until `setInstance` or
 * `forgetSingletonInstances`. Most companions wrap a class as their token; the overlay controllers
 * wrap a token from `lazyOverlayController`, so their framework code is imported later still.
 */
import { HttpClient } from '@angular/common/http';
import { NgZone } from '@angular/core';
import { GestureController as IonicGestureController } from '@ionic/angular/gesture-controller';
import { Platform as IonicPlatform } from '@ionic/angular/platform';
import { TranslateService } from '@ngx-translate/core';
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
import { lazyOverlayController } from './overlay-controllers';
import { makeSingleton } from './singleton';

// The device's services. Which class serves each one is decided in core/emulator.

export class Application extends makeSingleton(DeviceApplication) {}
export class Clipboard extends makeSingleton(DeviceClipboard) {}
/**
 * The token is `DeviceInformation`: a provider that is to replace the service must name that
 * class, since the companion is no token the injector knows.
 */
export class Device extends makeSingleton(DeviceInformation) {}
export class Diagnostic extends makeSingleton(DeviceDiagnostic) {}
/**
 * In a module that imports this name it hides the browser's own `File`, which is then reached as
 * `globalThis.File`.
 */
export class File extends makeSingleton(DeviceFile) {}
export class FileOpener extends makeSingleton(DeviceFileOpener) {}
export class FileTransfer extends makeSingleton(DeviceFileTransfer) {}
export class Geolocation extends makeSingleton(DeviceGeolocation) {}
export class InAppBrowser extends makeSingleton(DeviceInAppBrowser) {}
export class Keyboard extends makeSingleton(DeviceKeyboard) {}
export class LocalNotifications extends makeSingleton(DeviceLocalNotifications) {}
export class Media extends makeSingleton(DeviceMedia) {}
export class NativeHttp extends makeSingleton(DeviceNativeHttp) {}
export class Network extends makeSingleton(DeviceNetwork) {}
export class Push extends makeSingleton(DevicePush) {}
export class QRScanner extends makeSingleton(DeviceQRScanner) {}
export class SharedFiles extends makeSingleton(DeviceSharedFiles) {}
export class SplashScreen extends makeSingleton(DeviceSplashScreen) {}
export class SQLite extends makeSingleton(DeviceSQLite) {}
export class StatusBar extends makeSingleton(DeviceStatusBar) {}
export class WebIntent extends makeSingleton(DeviceWebIntent) {}
export class WebView extends makeSingleton(DeviceWebView) {}
export class Zip extends makeSingleton(DeviceZip) {}

// The frameworks' services.

export class UIZone extends makeSingleton(NgZone) {}
export class Http extends makeSingleton(HttpClient) {}
export class Platform extends makeSingleton(IonicPlatform) {}
/**
 * The import stands inside the function on purpose: a static import of the controller at the top
 * would put it back into the first download. It runs with the first `create` or `dismiss`, not
 * with the first read of `instance`.
 */
export class ActionSheetController extends makeSingleton(
  lazyOverlayController(
    'ActionSheetController',
    async () => (await import('@ionic/angular/action-sheet-controller')).ActionSheetController,
  ),
) {}
/**
 * When the import fails, the call that needed it rejects and the kept promise is dropped, so the
 * next call tries to load again.
 */
export class AlertController extends makeSingleton(
  lazyOverlayController(
    'AlertController',
    async () => (await import('@ionic/angular/alert-controller')).AlertController,
  ),
) {}
export class LoadingController extends makeSingleton(
  lazyOverlayController(
    'LoadingController',
    async () => (await import('@ionic/angular/loading-controller')).LoadingController,
  ),
) {}
/**
 * `getTop` gives undefined as long as no `create` or `dismiss` has begun loading, so asking for an
 * open modal doesn't fetch the controller.
 */
export class ModalController extends makeSingleton(
  lazyOverlayController(
    'ModalController',
    async () => (await import('@ionic/angular/modal-controller')).ModalController,
  ),
) {}
export class PopoverController extends makeSingleton(
  lazyOverlayController(
    'PopoverController',
    async () => (await import('@ionic/angular/popover-controller')).PopoverController,
  ),
) {}
/**
 * A toast passes through `releasePage` too when it closes. It isn't among the `BLOCKING` overlays,
 * but a modal still open at that time is, and keeps the page blocked.
 */
export class ToastController extends makeSingleton(
  lazyOverlayController(
    'ToastController',
    async () => (await import('@ionic/angular/toast-controller')).ToastController,
  ),
) {}
/**
 * Wraps the class itself, so unlike the overlay controllers it is loaded together with this
 * module.
 */
export class GestureController extends makeSingleton(IonicGestureController) {}
export class Translate extends makeSingleton(TranslateService) {}
