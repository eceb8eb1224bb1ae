import { NEVER } from 'rxjs';
import { DeviceInAppBrowser, InAppBrowserOptions, InAppBrowserWindow } from '@/device/in-app-browser';
import { openWindow } from './browser-window';

/** Options about the window itself. Any other would only make a bare pop-up of what should be a tab. */
const WINDOW_OPTION = /(^|,)(popup|width|height)=/;

/** Opens pages in tabs of the browser, which don't tell what happens in them. */
export class InAppBrowserMock extends DeviceInAppBrowser {
  create(url: string, _target?: string, options: string | InAppBrowserOptions = ''): InAppBrowserWindow {
    const features =
      typeof options === 'string'
        ? options
        : Object.entries(options)
            .map(([name, value]) => `${name}=${value}`)
            .join(',');
    const opened = openWindow(url, WINDOW_OPTION.test(features) ? features : undefined);
    return { on: () => NEVER, close: () => opened?.close() };
  }
}
