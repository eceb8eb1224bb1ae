import type { CoreWSErrorSource } from '@/classes/errors';
import type { CoreSitePublicConfigRecord } from '@/classes/site/types';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreNavigator, CoreUtils, CoreWS } from '@/singletons/companions';

/** What a site answers to the request for a new password. */
export interface CoreLoginRequestPasswordResetResult {
  /** "dataerror", "emailpasswordconfirmmaybesent" and so on. */
  status: string;
  notice: string;
  warnings?: CoreWSErrorSource[];
}

/** Opens what helps a user who forgot the password: the site's own address, the client's screen, or the site's page. */
export async function forgottenPasswordClicked(
  siteUrl: string,
  username: string,
  siteConfig?: CoreSitePublicConfigRecord,
): Promise<void> {
  if (siteConfig?.forgottenpasswordurl) {
    CoreUtils.instance.openInApp(siteConfig.forgottenpasswordurl);
    return;
  }

  const loading = await CoreDomUtils.instance.showModalLoading();
  try {
    if (await canRequestPasswordReset(siteUrl)) {
      await CoreNavigator.instance.openPath('/login/forgottenpassword', { siteUrl, username });
    } else {
      openForgottenPassword(siteUrl);
    }
  } finally {
    await loading.dismiss();
  }
}

/** Whether the site can reset a password through the client. */
export async function canRequestPasswordReset(siteUrl: string): Promise<boolean> {
  try {
    await requestPasswordReset(siteUrl);
    return true;
  } catch (error) {
    // An error of its own shows that the site knows the function.
    const available = typeof error === 'object' && error !== null && 'available' in error ? error.available : undefined;
    const code = errorCodeOf(error);
    return available === 1 || (!!code && code !== 'invalidrecord');
  }
}

/** Asks the site to send an e-mail with the way to a new password. */
export function requestPasswordReset(
  siteUrl: string,
  username?: string,
  email?: string,
): Promise<CoreLoginRequestPasswordResetResult> {
  const data = { ...(username && { username }), ...(email && { email }) };
  return CoreWS.instance.callAjax('core_auth_request_password_reset', data, { siteUrl });
}

/** Opens the site's own page for it. */
export function openForgottenPassword(siteUrl: string): void {
  CoreUtils.instance.openInApp(`${siteUrl}/login/forgot_password.php`);
}
