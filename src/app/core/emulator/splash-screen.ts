import { DeviceSplashScreen } from '@/device/splash-screen';

/** In a browser the start page itself covers the time until the first screen. */
export class SplashScreenMock extends DeviceSplashScreen {
  hide(): void {
    document.getElementById('splash')?.remove();
  }
}
