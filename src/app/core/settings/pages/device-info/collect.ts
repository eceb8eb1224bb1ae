/*
 * Gathers a snapshot of the build, the device, the web view and the current site into one plain
 * object. One function reads everything that can be had without waiting, with two helpers for the
 * page address and the operating system. The language and the file area are not filled in here:
 * their fields stay undefined until a caller adds them.
 */
import { CoreLocalNotifications } from '@/services/local-notifications';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { Device, Platform } from '@/singletons/platform';
import { CorePushSettingsRegistry } from '../../services/push-settings';

/** In the order in which support reads it. What isn't known is absent. */
export interface CoreSettingsDeviceInfo {
  versionName: string;
  versionCode: number;
  compilationTime: number;
  lastCommit: string;
  networkStatus: 'online' | 'offline';
  wifiConnection: 'yes' | 'no';
  localNotifAvailable: 'yes' | 'no';
  pushId: string;
  deviceType: 'phone' | 'tablet' | 'browser';
  locationHref?: string;
  screen?: string;
  deviceOs: string;
  userAgent?: string;
  browserLanguage?: string;
  containerVersion?: string;
  platform?: string;
  osVersion?: string;
  model?: string;
  uuid?: string;
  siteUrl?: string;
  /** Whether the build has sites of its own. */
  isPrefixedUrl: boolean;
  siteId?: string;
  siteVersion?: string;
  /**
   * This and the file system root are left out by the function below, because reading them takes a
   * promise.
   */
  currentLanguage?: string;
  fileSystemRoot?: string;
}

/** All that is known at once. */
export function collectDeviceInfo(): CoreSettingsDeviceInfo {
  const app = CoreApp.instance;
  const device = Device.instance;
  const site = CoreSites.instance.getCurrentSite();
  const { siteurl, versionname, versioncode } = CoreConstants.CONFIG;
  const { compilationTime, lastCommitHash } = CoreConstants.BUILD;

  // Empty strings from the device become undefined through "||", so that JSON leaves those fields
  // out. Without a current site the address falls back to a configured one, but only if that is a
  // single non-empty string.
  return {
    versionName: versionname,
    versionCode: versioncode,
    compilationTime: compilationTime || 0,
    lastCommit: lastCommitHash || '',
    networkStatus: app.isOnline() ? 'online' : 'offline',
    wifiConnection: app.isWifi() ? 'yes' : 'no',
    localNotifAvailable: CoreLocalNotifications.instance.isAvailable() ? 'yes' : 'no',
    pushId: CorePushSettingsRegistry.current?.getPushId() ?? '',
    deviceType: !app.isMobile() ? 'browser' : Platform.instance.is('tablet') ? 'tablet' : 'phone',
    locationHref: withoutFragment(location.href),
    screen: `${innerWidth}x${innerHeight} (${screen.width}x${screen.height})`,
    deviceOs: operatingSystem(),
    userAgent: navigator.userAgent || undefined,
    browserLanguage: navigator.language || undefined,
    containerVersion: device.containerVersion || undefined,
    platform: device.platform || undefined,
    osVersion: device.version || undefined,
    model: device.model || undefined,
    uuid: device.uuid || undefined,
    siteUrl: site?.getURL() ?? (typeof siteurl === 'string' && siteurl ? siteurl : undefined),
    isPrefixedUrl: siteurl.length > 0,
    siteId: site?.getId(),
    siteVersion: site?.getInfo()?.release,
  };
}

function withoutFragment(address: string): string {
  const fragment = address.indexOf('#');
  return fragment > 0 ? address.slice(0, fragment) : address;
}

/**
 * Outside the two mobile systems, the text in the first brackets of the user agent is used:
 * "Mozilla/5.0 (X11; Linux x86_64)" gives "X11; Linux x86_64". No brackets, or empty ones, give
 * "unknown".
 */
function operatingSystem(): string {
  const app = CoreApp.instance;
  if (app.isMobile() && (app.isAndroid() || app.isIOS())) {
    return app.isAndroid() ? 'android' : 'ios';
  }
  return /\(([^)]*)\)/.exec(navigator.userAgent)?.[1] || 'unknown';
}
