import { CoreEvents } from '@/singletons/events';

declare global {
  interface Window {
    /** A native app container calls it with the address with which the client was opened. */
    handleOpenURL?: (url: string) => void;
  }
}

/** Takes the addresses with which the client is opened from now on. Few starts bring one, so the rest comes later. */
export function listenToLaunchURLs(): void {
  window.handleOpenURL = async (url) => {
    const { CoreCustomURLSchemes } = await import('./custom-url-schemes');
    CoreEvents.trigger(CoreEvents.APP_LAUNCHED_URL);
    try {
      await CoreCustomURLSchemes.instance.handleCustomURL(url);
    } catch (error) {
      CoreCustomURLSchemes.instance.treatHandleCustomURLError(error);
    }
  };
}
