import type { AlertButton } from '@ionic/angular';
import { CoreDomUtils, CoreTextUtils, CoreUrlUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';

interface Issue {
  /** The address as the user gave it. */
  url?: string;
  error: unknown;
  /** Whether the address itself may be wrong. */
  verifyAddress: boolean;
  help: () => void;
  retry: () => void;
}

/** Says why the client can't connect to a site, and offers the next steps. */
export async function showCannotConnect({ url, error, verifyAddress, help, retry }: Issue): Promise<void> {
  let message = CoreDomUtils.instance.getErrorMessage(error) || translate('core.cannotconnecttrouble');
  if (message === translate('core.cannotconnecttrouble') && verifyAddress) {
    message += ` ${translate('core.cannotconnectverify')}`;
  }

  const paragraphs = [message];
  const buttons: AlertButton[] = [
    { text: translate('core.needhelp'), handler: help },
    { text: translate('core.close'), role: 'cancel' },
  ];
  if (url) {
    // The address was typed, scanned or pasted: it must stay a text.
    const target = CoreUrlUtils.instance.isAbsoluteURL(url) ? url : `https://${url}`;
    const [text, href] = [url, target].map((part) => CoreTextUtils.instance.escapeHTML(part));
    paragraphs.push(/^https?:/i.test(target) && URL.canParse(target) ? `<a href="${href}">${text}</a>` : text);
    buttons.unshift({ text: translate('core.tryagain'), handler: retry });
  }

  await CoreDomUtils.instance.showAlertWithOptions({
    header: translate('core.login.notconnected'),
    message: paragraphs.map((paragraph) => `<p>${paragraph}</p>`).join(''),
    buttons,
  });
}

function translate(key: string, params?: Record<string, unknown>): string {
  return Translate.instance.instant(key, params) as string;
}
