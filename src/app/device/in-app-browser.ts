import type { Observable } from 'rxjs';

/** Names and values as the browser window takes them: { location: 'no' }. */
export type InAppBrowserOptions = Record<string, string>;

export interface InAppBrowserEvent {
  type: string;
  url?: string;
  code?: number;
  message?: string;
}

/** A browser window over the app. */
export interface InAppBrowserWindow {
  /** Never emits outside the native app. */
  on(event: 'loadstart' | 'loadstop' | 'loaderror' | 'exit'): Observable<InAppBrowserEvent>;

  close(): void;
}

/** Opens pages in a window over the app ("_blank") or in the system's browser ("_system"). */
export abstract class DeviceInAppBrowser {
  abstract create(url: string, target?: string, options?: string | InAppBrowserOptions): InAppBrowserWindow;
}
