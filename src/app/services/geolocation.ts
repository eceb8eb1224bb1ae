import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { LocationAuthorization } from '@/device/diagnostic';
import { CoreApp } from '@/singletons/companions';
import { Diagnostic, Geolocation } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';

export enum CoreGeolocationErrorReason {
  PermissionDenied = 'permission-denied',
  LocationNotEnabled = 'location-not-enabled',
}

/** The user doesn't let the app know where he is, or the device doesn't. */
export class CoreGeolocationError extends CoreError {
  protected static override readonly kind: string = 'CoreGeolocationError';

  constructor(readonly reason: CoreGeolocationErrorReason) {
    super(`GeolocationError: ${reason}`);
  }
}

/** The question is put again while the system says that it wasn't asked yet, but not for ever. */
const MAX_QUESTIONS = 5;

/** The device's position. */
@Injectable({ providedIn: 'root' })
export class CoreGeolocationProvider {
  /** Asks the user for what is missing. Fails with a `CoreGeolocationError` when he refuses. */
  async getCoordinates(): Promise<GeolocationCoordinates> {
    try {
      await this.authorizeLocation();
      await this.enableLocation();
      const position = await Geolocation.instance.getCurrentPosition({ enableHighAccuracy: true, timeout: 30000 });
      return position.coords;
    } catch (error) {
      if (this.isNativePermissionDeniedError(error)) {
        throw new CoreGeolocationError(CoreGeolocationErrorReason.PermissionDenied);
      }
      throw error;
    }
  }

  /** Completes when the app may use the location. */
  async authorizeLocation(): Promise<void> {
    await this.doAuthorizeLocation();
  }

  /** Completes when the location services are on. Only Android has settings that an app can open. */
  async enableLocation(): Promise<void> {
    let isEnabled = await Diagnostic.instance.isLocationEnabled();
    if (!isEnabled && !CoreApp.instance.isIOS()) {
      Diagnostic.instance.switchToLocationSettings();
      await CoreApp.instance.waitForResume(30000);
      isEnabled = await Diagnostic.instance.isLocationEnabled();
    }
    if (!isEnabled) {
      throw new CoreGeolocationError(CoreGeolocationErrorReason.LocationNotEnabled);
    }
  }

  protected async doAuthorizeLocation(failOnDeniedOnce = false, questions = 0): Promise<void> {
    const status = await Diagnostic.instance.getLocationAuthorizationStatus();
    if (status === LocationAuthorization.Granted || status === LocationAuthorization.GrantedWhenInUse) {
      return;
    }

    const canAsk =
      status === LocationAuthorization.NotRequested ||
      (status === LocationAuthorization.DeniedOnce && !failOnDeniedOnce);
    if (!canAsk || questions === MAX_QUESTIONS) {
      throw new CoreGeolocationError(CoreGeolocationErrorReason.PermissionDenied);
    }

    await Diagnostic.instance.requestLocationAuthorization();
    // The system's question may put the app in the background.
    await CoreApp.instance.waitForResume(500);
    await this.doAuthorizeLocation(true, questions + 1);
  }

  /** The names of the codes are on the prototype of a position error. */
  protected isNativePermissionDeniedError(error: unknown): boolean {
    return (
      typeof error === 'object' &&
      error !== null &&
      'code' in error &&
      'PERMISSION_DENIED' in error &&
      error.code === error.PERMISSION_DENIED
    );
  }
}

export class CoreGeolocation extends makeSingleton(CoreGeolocationProvider) {}
