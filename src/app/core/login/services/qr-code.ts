/*
 * Leads from the instructions to the scan of a sign-in code, and hands an address in the client's
 * own scheme to `openCustomURL`. Other texts end in an error message.
 */
import { CoreDomUtils, CoreUrlUtils, CoreUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { CoreCustomURLSchemes, openCustomURL } from './custom-url-schemes';
import { CoreLoginHelperProvider } from './helper';

/** Says where the code is found, then goes on to scan it. */
export async function showQRInstructions(scan: () => Promise<void>): Promise<void> {
  // The scan starts from the second button only and is not awaited, so its outcome doesn't reach
  // the caller.
  await CoreDomUtils.instance.showAlertWithOptions({
    header: translate('core.login.faqwhereisqrcode'),
    message: translate('core.login.faqwhereisqrcodeanswer', { $image: CoreLoginHelperProvider.FAQ_QRCODE_IMAGE_HTML }),
    buttons: [
      { text: translate('core.cancel'), role: 'cancel' },
      { text: translate('core.login.nextstep'), handler: () => void scan() },
    ],
  });
}

/** Scans a code that signs the user in. Other codes are refused with the reason. */
export async function scanSignInCode(): Promise<void> {
  const text = await CoreUtils.instance.scanQR();
  if (!text) {
    return;
  }

  if (CoreCustomURLSchemes.instance.isCustomURL(text)) {
    await openCustomURL(text);
    return;
  }
  const protocol = CoreUrlUtils.instance.getUrlProtocol(text);
  const message =
    protocol && !/^https?$/i.test(protocol)
      ? translate('core.errorurlschemeinvalidscheme', { $a: text })
      : translate('core.login.errorqrnoscheme');
  void CoreDomUtils.instance.showErrorModal(message);
}

function translate(key: string, params?: Record<string, unknown>): string {
  return Translate.instance.instant(key, params) as string;
}
