import type { DestroyRef } from '@angular/core';
import { CoreCanceledError } from '@/classes/errors';
import { wait } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';

/** So long a loading sign alone will do, in ms. */
const PATIENCE = 5000;
const SLOW = Symbol();

/**
 * Covers the page while a site is asked. When that takes long the user can cancel it, and it fails as cancelled; so it
 * does when the user goes back.
 */
export async function waitForSite<Answer>(ask: () => Promise<Answer>, page: DestroyRef): Promise<Answer> {
  const loading = await CoreDomUtils.instance.showModalLoading();
  const left = new Promise<never>((_, reject) => page.onDestroy(() => reject(new CoreCanceledError())));
  const question = Promise.race([ask(), left]);
  const patience = wait(PATIENCE).then((): typeof SLOW => SLOW);
  const answer = await Promise.race([question, patience]).finally(() => loading.dismiss());
  if (answer !== SLOW) {
    return answer;
  }

  const offer = await CoreDomUtils.instance.showAlertWithOptions({
    message: Translate.instance.instant('core.login.siteslow'),
    buttons: [{ text: Translate.instance.instant('core.cancel'), role: 'cancel' }],
    backdropDismiss: false,
    cssClass: 'core-nohead',
  });
  const cancelled = offer.onWillDismiss().then(() => Promise.reject(new CoreCanceledError()));
  try {
    return await Promise.race([question, cancelled]);
  } finally {
    void offer.dismiss();
  }
}
