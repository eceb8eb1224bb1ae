/** Whether the app may use the location. */
export enum LocationAuthorization {
  Granted = 'granted',
  GrantedWhenInUse = 'granted-when-in-use',
  NotRequested = 'not-requested',
  /** Refused, but the system may still ask again. */
  DeniedOnce = 'denied-once',
  DeniedAlways = 'denied-always',
  Restricted = 'restricted',
}

/** Permission for the location, and the system's location services. */
export abstract class DeviceDiagnostic {
  abstract getLocationAuthorizationStatus(): Promise<LocationAuthorization>;

  /** Shows the system's question. Read the status again for the answer. */
  abstract requestLocationAuthorization(): Promise<void>;

  abstract isLocationEnabled(): Promise<boolean>;

  abstract switchToLocationSettings(): void;
}
