import { DeviceFileOpener } from '@/device/file-opener';
import { openWindow } from './browser-window';

/** Shows files and pages in new windows of the browser. */
export class FileOpenerMock extends DeviceFileOpener {
  async open(filePath: string): Promise<void> {
    openWindow(filePath);
  }

  async appIsInstalled(): Promise<never> {
    throw 'appIsInstalled not supported in browser.';
  }

  async uninstall(): Promise<never> {
    throw 'uninstall not supported in browser.';
  }
}
