import { CoreError, CoreWSError, CoreWSErrorSource } from '@/classes/errors';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreDomUtils, CoreTextUtils, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { Translate } from '@/singletons/platform';

/** What a site answers when it can refuse with a reason. */
export interface StatusReply {
  status: boolean;
  warnings?: CoreWSErrorSource[];
}

/** Tells the user why a site gave no token, and offers what helps. */
export async function treatUserTokenError(
  siteUrl: string,
  error: unknown,
  username?: string,
  password?: string,
): Promise<void> {
  const message = CoreTextUtils.instance.getErrorMessageFromError(error) ?? '';
  switch (errorCodeOf(error)) {
    case 'forcepasswordchangenotice':
      return openChangePassword(siteUrl, message);
    case 'usernotconfirmed':
      return showNotConfirmedModal(siteUrl, undefined, username, password);
    case 'connecttotavlinapp':
      return showRadudiDuzNoticeModal(message);
    case 'connecttoplexorapp':
      return showPlexorNoticeModal(message);
    default:
      // What has no words of its own comes from the databases: a browser's only know that they could not write.
      await CoreDomUtils.instance.showErrorModalDefault(error, translate('core.login.accountnotstored'));
  }
}

/** Says what is wrong with a site that can be used all the same. Stays until it is read: a password may follow. */
export async function showSiteWarning(key?: string): Promise<void> {
  if (key) {
    const alert = await CoreDomUtils.instance.showAlertTranslated('core.notice', key);
    await alert.onDidDismiss();
  }
}

/** Says why, then opens the site's page for a new password. */
export async function openChangePassword(siteUrl: string, error: string): Promise<void> {
  const alert = await CoreDomUtils.instance.showAlert(translate('core.notice'), error, undefined, 3000);
  await alert.onDidDismiss();
  CoreUtils.instance.openInApp(`${siteUrl}/login/change_password.php`);
}

/** The account waits for its e-mail to be confirmed. Offers to send it again where the site can. */
export async function showNotConfirmedModal(
  siteUrl: string,
  email?: string,
  username?: string,
  password?: string,
): Promise<void> {
  const title = translate('core.login.mustconfirm');
  const message = email
    ? translate('core.login.emailconfirmsent', { $a: email })
    : translate('core.login.emailconfirmsentnoemail');

  if (!username || !password || !(await canResendEmail(siteUrl))) {
    await CoreDomUtils.instance.showAlert(title, message);
    return;
  }

  try {
    const labels = [translate('core.login.resendemail'), translate('core.close')] as const;
    await CoreDomUtils.instance.showConfirm(message, title, ...labels);
  } catch {
    return;
  }
  await resendEmail(siteUrl, username, password);
}

/** Whether the site can send the confirmation e-mail again. */
export async function canResendEmail(siteUrl: string): Promise<boolean> {
  const loading = await CoreDomUtils.instance.showModalLoading();
  try {
    // The call can't succeed without arguments. What it complains about shows whether the site knows it.
    await CoreWS.instance.callAjax('core_auth_resend_confirmation_email', {}, { siteUrl });
    return true;
  } catch (error) {
    return errorCodeOf(error) === 'invalidparameter';
  } finally {
    await loading.dismiss();
  }
}

/** The account must use the current app of this edition. */
export function showRadudiDuzNoticeModal(message: string): Promise<void> {
  const { android, ios, linux } = CoreConstants.CONFIG.appstores;
  const link = CoreApp.instance.getAppStoreUrl({ android, ios, mobile: linux, default: linux });
  return CoreDomUtils.instance.showDownloadAppNoticeModal(message, link);
}

/** The account belongs to the platform's other edition, which has an app of its own. */
export function showPlexorNoticeModal(message: string): Promise<void> {
  const link = CoreApp.instance.getAppStoreUrl({ android: 'org.example.plexormobile', ios: 'id1000000002' });
  return CoreDomUtils.instance.showDownloadAppNoticeModal(message, link);
}

async function resendEmail(siteUrl: string, username: string, password: string): Promise<void> {
  const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
  try {
    const reply = await CoreWS.instance.callAjax<StatusReply>(
      'core_auth_resend_confirmation_email',
      { username, password },
      { siteUrl },
    );
    if (!reply.status) {
      throw reply.warnings?.length ? new CoreWSError(reply.warnings[0]) : new CoreError(translate('core.error'));
    }
    void CoreDomUtils.instance.showAlert(translate('core.success'), translate('core.login.emailconfirmsentsuccess'));
  } catch (error) {
    void CoreDomUtils.instance.showErrorModal(error);
  } finally {
    await loading.dismiss();
  }
}

function translate(key: string, params?: Record<string, unknown>): string {
  return Translate.instance.instant(key, params) as string;
}
