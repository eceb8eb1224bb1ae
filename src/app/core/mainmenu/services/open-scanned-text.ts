import { CoreContentLinksHelper } from '@/core/content-links/services/helper';
import { CoreCustomURLSchemes, openCustomURL } from '@/core/login/services/custom-url-schemes';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';

const address = /^[^:]{2,}:\/\/[^ ]+$/i;

/** Does what a QR code says: opens its address, inside the app where that is possible, or shows its text. */
export async function openScannedText(text: string): Promise<void> {
  if (CoreCustomURLSchemes.instance.isCustomURL(text)) {
    await openCustomURL(text);
  } else if (address.test(text)) {
    if (!(await CoreContentLinksHelper.instance.handleLink(text, undefined, true, true))) {
      await CoreSites.instance.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(text);
    }
  } else {
    const title = Translate.instance.instant('core.qrscanner');
    await CoreTextUtils.instance.viewText(title, text, { displayCopyButton: true });
  }
}
