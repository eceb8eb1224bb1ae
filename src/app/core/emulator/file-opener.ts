import { DeviceFileOpener } from '@/device/file-opener';
import { CoreFile } from '@/singletons/companions';
import { askForWindow, openBlankWindow, openWindow, webAddress } from './browser-window';

/** Shows files and pages in new windows of the browser. */
export class FileOpenerMock extends DeviceFileOpener {
  async open(filePath: string): Promise<void> {
    const asGiven = webAddress(filePath);
    if (!CoreFile.instance.isFileInAppFolder(filePath)) {
      openWindow(asGiven);
      return;
    }

    const opened = openBlankWindow();
    const address = await this.findAddress(filePath).catch(() => asGiven);
    if (opened) {
      opened.location.href = address;
    } else {
      askForWindow(address, 'core.openfile');
    }
  }

  async appIsInstalled(): Promise<never> {
    throw 'appIsInstalled not supported in browser.';
  }

  async uninstall(): Promise<never> {
    throw 'uninstall not supported in browser.';
  }

  /** The path may have lost the escapes of its names on the way here; the file knows its own address. */
  private async findAddress(filePath: string): Promise<string> {
    return (await CoreFile.instance.getExternalFile(filePath)).toURL();
  }
}
