import { Platform } from '@/singletons/platform';

/** Where users find an app: its ids in the stores, or addresses. */
export interface CoreStoreConfig {
  android?: string;
  ios?: string;
  /** For any other native platform. */
  mobile?: string;
  /** For everything else. */
  default?: string;
}

/** Whether the client runs inside the native app, not in a browser. */
export function isMobile(): boolean {
  return Platform.instance.is('hybrid');
}

export function isAndroid(): boolean {
  return isMobile() && Platform.instance.is('android');
}

/** Every native platform that isn't Android counts as iOS. */
export function isIOS(): boolean {
  return isMobile() && !Platform.instance.is('android');
}

export function appStoreUrl(stores: CoreStoreConfig): string | undefined {
  if (isIOS() && stores.ios) {
    return `itms-apps://apps.apple.com/app/${stores.ios}`;
  }
  if (isAndroid() && stores.android) {
    return `market://details?id=${stores.android}`;
  }
  return (isMobile() && stores.mobile) || stores.default;
}
