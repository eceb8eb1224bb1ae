import { Observable, fromEvent, merge } from 'rxjs';
import { DeviceNetwork } from '@/device/network';

/** Whether the browser has a connection; of which kind, it doesn't tell. */
export class NetworkMock extends DeviceNetwork {
  readonly type = undefined;

  onConnect(): Observable<Event> {
    return fromEvent(window, 'online');
  }

  onDisconnect(): Observable<Event> {
    return fromEvent(window, 'offline');
  }

  onChange(): Observable<Event> {
    return merge(this.onConnect(), this.onDisconnect());
  }
}
