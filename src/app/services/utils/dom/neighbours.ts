import * as companions from '@/singletons/companions';

// Operations of services that are being written. Once they are there, import the companions themselves.
interface App {
  isAndroid(): boolean;
  isIOS(): boolean;
  isNetworkAccessLimited(): boolean;
  openKeyboard(): void;
}

export const CoreApp = {
  get instance(): App {
    return companions.CoreApp.instance as unknown as App;
  },
};
export const CoreFile = {
  get instance(): { calculateFreeSpace(): Promise<number> } {
    return companions.CoreFile.instance as unknown as { calculateFreeSpace(): Promise<number> };
  },
};
export const CoreUrlUtils = {
  get instance(): { isDownloadableUrl(url: string): boolean } {
    return companions.CoreUrlUtils.instance as unknown as { isDownloadableUrl(url: string): boolean };
  },
};
export const CoreUtils = {
  get instance(): { openInBrowser(url: string): void } {
    return companions.CoreUtils.instance as unknown as { openInBrowser(url: string): void };
  },
};
