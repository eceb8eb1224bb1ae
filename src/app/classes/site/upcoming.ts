import type { InAppBrowserOptions, InAppBrowserWindow } from '@/device/in-app-browser';
import { CoreTextUtils, CoreUtils } from '@/singletons/companions';

/** What these services get with their next step; then this file goes. */
export const upcomingUtils = (): {
  openInApp(url: string, options?: InAppBrowserOptions): InAppBrowserWindow | undefined;
  openInBrowser(url: string): void;
  isWebServiceError(error: unknown): boolean;
} => CoreUtils.instance as never;

export const upcomingTextUtils = (): { treatDisabledFeatures(features?: string): string } =>
  CoreTextUtils.instance as never;
