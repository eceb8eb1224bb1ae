import type { Observable } from 'rxjs';

/** The position of the device. Fails with a position error: a code, and constants that name the codes. */
export abstract class DeviceGeolocation {
  abstract getCurrentPosition(options?: PositionOptions): Promise<GeolocationPosition>;

  /** Ending the subscription ends the watch. */
  abstract watchPosition(options?: PositionOptions): Observable<GeolocationPosition>;
}
