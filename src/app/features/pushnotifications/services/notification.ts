import type { DevicePushNotification } from '@/device/push';

/** A push notification of a site. */
export interface AddonPushNotification {
  title: string;
  message: string;
  /** The account that it is for. */
  siteId?: string;
  /** Where on the site it leads. */
  contextUrl?: string;
}

/** Anybody who knows the device's id can send something, so every field is checked. */
export function readNotification({ title, message, data }: DevicePushNotification): AddonPushNotification {
  const fields = typeof data === 'object' && data !== null ? (data as Record<string, unknown>) : {};
  const text = (name: string): string | undefined => {
    const value = fields[name];
    return typeof value === 'string' && value ? value : undefined;
  };
  return {
    title: title ?? '',
    message: message ?? '',
    siteId: text('site'),
    contextUrl: text('contexturl'),
  };
}
