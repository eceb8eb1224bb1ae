import type { Observable } from 'rxjs';

/** Kinds of connection. */
export const Connection = {
  UNKNOWN: 'unknown',
  ETHERNET: 'ethernet',
  WIFI: 'wifi',
  CELL_2G: '2g',
  CELL_3G: '3g',
  CELL_4G: '4g',
  CELL: 'cellular',
  NONE: 'none',
} as const;

export type ConnectionType = (typeof Connection)[keyof typeof Connection];

/** The device's connection. */
export abstract class DeviceNetwork {
  /** Read it afresh each time; a browser doesn't tell. */
  abstract readonly type?: ConnectionType;

  abstract onConnect(): Observable<unknown>;

  abstract onDisconnect(): Observable<unknown>;

  abstract onChange(): Observable<unknown>;
}
