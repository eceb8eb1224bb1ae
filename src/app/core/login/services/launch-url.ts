import { CoreUtils } from '@/singletons/companions';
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
  const { CoreCustomURLSchemes } = await import('./custom-url-schemes');
  try {
    await CoreCustomURLSchemes.instance.handleCustomURL(url);
  } catch (error) {
    CoreCustomURLSchemes.instance.treatHandleCustomURLError(error);
  } finally {
    running.delete(url);
  }
}
