import { DestroyRef, WritableSignal, effect, inject, untracked } from '@angular/core';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';

/** Milliseconds after a key until the device has the text. */
const DELAY = 500;

/**
 * Keeps on the device what is typed into a bar and not sent: whoever comes back goes on with it, also after the app was
 * closed or the session had ended. Call it where the page is made.
 *
 * @param name Tells the place from all others of the site.
 */
export function keepTyped(text: WritableSignal<string>, name: () => string): void {
  const site = CoreSites.instance.getCurrentSite();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let kept = '';

  const store = async (): Promise<void> => {
    clearTimeout(timer);
    timer = undefined;
    const typed = text().trim();
    if (site && typed !== kept) {
      kept = typed;
      await ignoreErrors(typed ? site.setLocalSiteConfig(name(), typed) : site.deleteSiteConfig(name()));
    }
  };
  const restore = async (): Promise<void> => {
    kept = (await site?.getLocalSiteConfig(name(), '')) ?? '';
    text.update((typed) => typed || kept);
  };

  const opening = effect(() => {
    opening.destroy();
    untracked(() => void restore());
  });
  effect(() => {
    text();
    timer ??= setTimeout(() => void store(), DELAY);
  });
  inject(DestroyRef).onDestroy(() => void store());
}
