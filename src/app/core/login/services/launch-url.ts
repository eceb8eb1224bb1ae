import { CoreDomUtils, CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';

declare global {
  interface Window {
    /** A native app container calls it with the address with which the client was opened. */
    handleOpenURL?: (url: string) => void;
  }
}

/** The addresses that are being treated. A device may announce the end of a sign-on in both ways. */
const running = new Set<string>();

/** Takes the addresses with which the client is opened from now on, by other apps or by a page in a window over it. */
export function listenToLaunchURLs(): void {
  window.handleOpenURL = (url) => {
    CoreEvents.trigger(CoreEvents.APP_LAUNCHED_URL);
    void treat(url);
  };

  CoreEvents.on<{ url?: string }>(CoreEvents.IAB_LOAD_START, ({ url = '' }) => {
    if (url.toLowerCase().startsWith(`${CoreConstants.CONFIG.customurlscheme}://`)) {
      // No page follows in that window: the rest happens here.
      CoreUtils.instance.closeInAppBrowser();
      void treat(url);
    }
  });
}

/** Few starts bring an address, so what treats it comes later. */
async function treat(url: string): Promise<void> {
  if (running.has(url)) {
    return;
  }
  running.add(url);
  try {
    const { openCustomURL } = await import('./custom-url-schemes');
    await openCustomURL(url);
  } catch (error) {
    // That code could not be fetched. The user may try the same address again.
    void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
  } finally {
    running.delete(url);
  }
}
