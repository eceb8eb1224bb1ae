import { Observable } from 'rxjs';
import { DeviceGeolocation } from '@/device/geolocation';

/**
 * The browser's own position. Its errors are handed on as they are: the names of the codes sit on their prototype, where
 * no copy would keep them.
 */
export class GeolocationMock extends DeviceGeolocation {
  getCurrentPosition(options?: PositionOptions): Promise<GeolocationPosition> {
    return new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, options));
  }

  watchPosition(options?: PositionOptions): Observable<GeolocationPosition> {
    return new Observable((subscriber) => {
      const watch = navigator.geolocation.watchPosition(
        (position) => subscriber.next(position),
        (error) => subscriber.error(error),
        options,
      );
      return () => navigator.geolocation.clearWatch(watch);
    });
  }
}
