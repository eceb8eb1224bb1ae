import { CoreApp, CoreMimetypeUtils } from '@/singletons/companions';

// What the neighbouring services get with their next steps. This file goes away with them.

interface AppState {
  isAndroid(): boolean;
  isIOS(): boolean;
  isOnline(): boolean;
  isWifi(): boolean;
}

interface MimetypeLookups {
  getFileExtension(filename: string): string | undefined;
  getMimeType(extension: string): string | undefined;
  removeExtension(path: string): string;
  guessExtensionFromUrl(url: string): string | undefined;
}

export const appState = (): AppState => CoreApp.instance as unknown as AppState;
export const mimetypes = (): MimetypeLookups => CoreMimetypeUtils.instance as unknown as MimetypeLookups;
