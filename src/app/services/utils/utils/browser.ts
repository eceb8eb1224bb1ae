import type { InAppBrowserEvent, InAppBrowserOptions, InAppBrowserWindow } from '@/device/in-app-browser';
import { CoreApp, CoreDomUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { openTab } from '@/singletons/open-tab';
import { InAppBrowser, Translate, UIZone } from '@/singletons/platform';
import { isHttpURL, isLocalFileUrl, isOpenableUrl } from '../url/kinds';
import { ignoreErrors } from './promises';

/** How many addresses a window remembers as reported. */
const rememberedUrls = 10;

/**
 * Browsers block a window when the tap behind it is too long ago: a download or a slow site came between. The user is
 * asked for another tap, and then the window opens.
 */
export async function openAfterTap(question: string, open: () => void): Promise<void> {
  const { instance: translate } = Translate;
  const button = translate.instant('core.resourcedisplayopen');
  await ignoreErrors(CoreDomUtils.instance.showConfirm(translate.instant(question), undefined, button).then(open));
}

/** An address for another program is being opened. */
let opensProgram = false;

// The first listener of all: the pages that ask before the window closes come later.
window.addEventListener('beforeunload', (event) => {
  if (opensProgram) {
    event.stopImmediatePropagation();
  }
});

/**
 * Opens an address for another program, such as that for mail. In a window of its own it would leave that behind, empty;
 * in that of the app, browsers think that the app is being left, and would ask whether its unsaved work may be lost.
 */
function openProgram(address: string): void {
  opensProgram = true;
  window.open(address, '_self');
  setTimeout(() => (opensProgram = false), 1000);
}

/** Opens pages outside the app's own screens, and tells the client what happens there. */
export class CoreBrowserWindows {
  /** The window opened last, closed or not. */
  iabInstance?: InAppBrowserWindow;

  /** Opens a page in a window over the app. Files of the device go to `openFile`. */
  openInApp(url: string, options: InAppBrowserOptions = {}): InAppBrowserWindow | undefined {
    const address = this.check(url);
    if (!address) {
      return undefined;
    }
    if (!isHttpURL(address) && !isLocalFileUrl(address)) {
      // Mail and telephone have programs of their own.
      this.openInBrowser(address);
      return undefined;
    }

    options['usewkwebview'] = 'yes';
    options['enableViewPortScale'] ??= 'yes';
    options['allowInlineMediaPlayback'] ??= 'yes';
    if (CoreApp.instance.isIOS() && address.startsWith('file://')) {
      // The address of a file tells the user nothing. On Android the toolbar would go with it.
      options['location'] ??= 'no';
    }

    const opened = (this.iabInstance = InAppBrowser.instance.create(address, '_blank', options));
    if (CoreApp.instance.isMobile()) {
      this.reportEvents(opened);
    }
    return opened;
  }

  private reportEvents(opened: InAppBrowserWindow): void {
    const started: string[] = [];
    const raise = (name: string, event: InAppBrowserEvent): void =>
      UIZone.instance.run(() => CoreEvents.trigger(name, event));

    const subscriptions = [
      opened.on('loadstart').subscribe((event) => {
        started.push(event.url ?? '');
        started.splice(0, started.length - rememberedUrls);
        raise(CoreEvents.IAB_LOAD_START, event);
      }),
      opened.on('exit').subscribe((event) => {
        subscriptions.forEach((subscription) => subscription.unsubscribe());
        raise(CoreEvents.IAB_EXIT, event);
      }),
    ];

    if (CoreApp.instance.isAndroid()) {
      // There no start is reported for addresses with the scheme of an app: single sign-on returns through one.
      subscriptions.push(
        opened.on('loadstop').subscribe((event) => {
          if (!started.includes(event.url ?? '')) {
            raise(CoreEvents.IAB_LOAD_START, event);
          }
        }),
      );
    }
  }

  /** Opens a page in the system's browser. Files of the device go to `openFile`. */
  openInBrowser(url: string): void {
    const address = this.check(url);
    if (!address) {
      return;
    }
    const { hasBeenActive = false, isActive = true } = navigator.userActivation ?? {};
    if (CoreApp.instance.isMobile()) {
      openTab(address, '_system');
    } else if (!isHttpURL(address)) {
      openProgram(address);
    } else if (hasBeenActive && !isActive) {
      // With "noopener" nothing tells afterwards that the window was blocked.
      void openAfterTap('core.openinbrowser', () => openTab(address, '_system', 'noopener'));
    } else {
      // Without "noopener" the page could lead the app's own window to a false sign-in.
      openTab(address, '_system', 'noopener');
    }
  }

  /**
   * The address as browsers read it: left to them, "https:/a" would lead to a page of the app's own host. Nothing, and a
   * message for the user, if it must not be opened.
   */
  private check(url: string): string | undefined {
    if (url && !isOpenableUrl(url)) {
      void CoreDomUtils.instance.showErrorModal('core.errorinvalidlink', true);
      return undefined;
    }
    return URL.parse(url)?.href;
  }

  closeInAppBrowser(): void {
    this.iabInstance?.close();
  }

  /** From now on no link can lead the web view itself away from the app. */
  overrideWindowOpen(): void {
    // A browser's own emulation opens its windows with the function that would be replaced.
    if (CoreApp.instance.isMobile()) {
      window.open = (url, target, features) => {
        InAppBrowser.instance.create(String(url ?? ''), target, features);
        return null;
      };
    }
  }
}
