import { CoreApp } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';

/** Milliseconds that a request which starts now may take. */
export function requestTimeout(): number {
  return CoreApp.instance.isNetworkAccessLimited() ? CoreConstants.WS_TIMEOUT : CoreConstants.WS_TIMEOUT_WIFI;
}
