import { NEVER } from 'rxjs';
import { DeviceInAppBrowser, InAppBrowserOptions, InAppBrowserWindow } from '@/device/in-app-browser';
import { openWindow } from './browser-window';

/** Opens pages in windows of the browser, which don't tell what happens in them. */
export class InAppBrowserMock extends DeviceInAppBrowser {
  create(url: string, _target?: string, options: string | InAppBrowserOptions = 'location=yes'): InAppBrowserWindow {
    const features =
      typeof options === 'string'
        ? options
        : Object.entries(options)
            .map(([name, value]) => `${name}=${value}`)
            .join(',');
    const opened = openWindow(url, features);
    return { on: () => NEVER, close: () => opened?.close() };
  }
}
