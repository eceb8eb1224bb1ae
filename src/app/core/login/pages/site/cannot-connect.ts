import { CoreDomUtils, CoreTextUtils, CoreUrlUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { MINIMUM_TAVLIN_VERSION } from '@/classes/site/versions';

interface Issue {
  /** The address as the user gave it. */
  url?: string;
  error: unknown;
  /** Whether the address itself may be wrong. */
  verifyAddress: boolean;
  help: () => void;
}

/** Says why the client can't connect to a site, and offers the next step. */
export async function showCannotConnect({ url, error, verifyAddress, help }: Issue): Promise<void> {
  let message = CoreDomUtils.instance.getErrorMessage(error) ?? '';
  if (message === translate('core.cannotconnecttrouble') && verifyAddress) {
    message += ` ${translate('core.cannotconnectverify')}`;
  }

  const paragraphs = [message];
  if (url) {
    // The address was typed, scanned or pasted: it must stay a text.
    const target = CoreUrlUtils.instance.isAbsoluteURL(url) ? url : `https://${url}`;
    const [text, href] = [url, target].map((part) => CoreTextUtils.instance.escapeHTML(part));
    paragraphs.push(/^https?:/i.test(target) ? `<a href="${href}">${text}</a>` : text);
  }

  await CoreDomUtils.instance.showAlertWithOptions({
    header: translate('core.cannotconnect', { $a: MINIMUM_TAVLIN_VERSION }),
    message: paragraphs.map((paragraph) => `<p>${paragraph}</p>`).join(''),
    buttons: [
      { text: translate('core.needhelp'), handler: help },
      { text: translate('core.tryagain'), role: 'cancel' },
    ],
  });
}

function translate(key: string, params?: Record<string, unknown>): string {
  return Translate.instance.instant(key, params) as string;
}
