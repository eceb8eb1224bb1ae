import { Connection, ConnectionType } from '@/device/network';
import { Network } from '@/singletons/platform';

const LIMITED: readonly (ConnectionType | undefined)[] = [
  Connection.CELL_2G,
  Connection.CELL_3G,
  Connection.CELL_4G,
  Connection.CELL,
];

/** Whether there is a network, and whether it may cost the user money. */
export class CoreAppConnection {
  /** Makes the client behave as if there were no network. */
  forceOffline = false;

  get isOnline(): boolean {
    if (this.forceOffline) {
      return false;
    }
    const type = Network.instance.type;
    // The device sometimes reports no connection while there is one, and a browser reports no type at all.
    return (!!type && type !== Connection.NONE && type !== Connection.UNKNOWN) || navigator.onLine;
  }

  get isLimited(): boolean {
    return LIMITED.includes(Network.instance.type);
  }
}
