/*
 * Fills in the icons, colour and light that a notification leaves open, and turns the forms that
 * `led` can have into one.
 */
import type { DeviceNotification } from '@/device/local-notifications';
import { CoreConstants } from '@/singletons/constants';

const LED_COLOR = 'FF9900';
const LED_TIME = 1000;

/** How Android shows a notification. What the notification says itself wins. */
export function withAndroidDefaults(notification: DeviceNotification): DeviceNotification {
  return {
    ...notification,
    icon: notification.icon || 'res://icon',
    smallIcon: notification.smallIcon || 'res://smallicon',
    color: notification.color || CoreConstants.CONFIG.notificoncolor,
    led: notification.led === false ? false : normaliseLed(notification.led),
  };
}

function normaliseLed(led: unknown): { color: unknown; on: unknown; off: unknown } {
  // A list is read by position, an object by name, and text is the colour alone: 'FF0000' gives
  // that colour with 1000 on and 1000 off.
  const [color, on, off] = Array.isArray(led)
    ? led
    : typeof led === 'object' && led !== null
      ? [(led as Led).color, (led as Led).on, (led as Led).off]
      : [typeof led === 'string' ? led : ''];
  // Zero counts as left out here too: an `on` of 0 becomes 1000.
  return { color: color || LED_COLOR, on: on || LED_TIME, off: off || LED_TIME };
}

interface Led {
  color?: string;
  on?: number;
  off?: number;
}
