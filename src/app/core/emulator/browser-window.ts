import { CoreError } from '@/classes/errors';
import { openAfterTap } from '@/services/utils/utils/browser';
import { openTab } from '@/singletons/open-tab';

/** Opens a web address in a window of its own; null when the browser blocks it, and the user is asked. */
export function openWindow(address: string, features?: string): Window | null {
  const checked = webAddress(address);
  const opened = openBlankWindow(features);
  if (opened) {
    opened.location.href = checked;
  } else {
    askForWindow(checked, 'core.openinbrowser');
  }
  return opened;
}

/** For a window that the browser has blocked. */
export function askForWindow(address: string, question: string): void {
  void openAfterTap(question, () => {
    const opened = openBlankWindow();
    if (opened) {
      opened.location.href = address;
    }
  });
}

/** For an address that still has to be found: browsers allow a window only right after a tap. */
export function openBlankWindow(features?: string): Window | null {
  const opened = openTab('', '_blank', features);
  if (opened) {
    // The page that follows must not be able to lead the app's own tab elsewhere.
    opened.opener = null;
  }
  return opened;
}

/** The last door before a window: a script address would run with the rights of the app. */
export function webAddress(address: string): string {
  const url = URL.parse(address, document.baseURI);
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') {
    throw new CoreError('Only web addresses can be opened in a window.');
  }
  return url.href;
}
