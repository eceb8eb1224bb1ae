import { Injectable } from '@angular/core';
import type { FrameServices } from '@/device/frame-services';
import { CoreApp, CoreDomUtils, CoreFile } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { maskSecrets } from '@/singletons/mask';
import { concatenatePaths } from '@/singletons/paths';
import { Platform } from '@/singletons/platform';
import { CoreUrl } from '@/singletons/url';
import { CoreWindow } from '@/services/window';
import { CoreFrameContent, CoreFrameElement, FRAME_TAGS, addressOf, contentOf, loadInFrame } from './iframe/frames';
import { CoreFrameLink, comesFromOwnFrame, readFrameMessage } from './iframe/messages';
import { checkOnlineFrameInOffline } from './iframe/offline';
import { getUrlScheme, isHttpURL, isLocalFileUrl } from './url/kinds';
import { makeSingleton } from '@/singletons/singleton';

export type { CoreFrameElement } from './iframe/frames';

/** How long a page gets to lay itself out before it is told its size. */
const resizeDelay = 1000;

/**
 * Treatment of embedded frames. What they show can call `window.open`, hold links for other windows, or need the
 * network: none of it may lead the app's own page away or leave a broken frame.
 */
@Injectable({ providedIn: 'root' })
export class CoreIframeUtilsProvider {
  static readonly FRAME_TAGS = FRAME_TAGS;

  protected readonly logger = CoreLogger.getInstance('CoreIframeUtilsProvider');
  /** Links that have the app's listener. */
  protected readonly treatedLinks = new WeakSet<Element>();

  constructor() {
    if (CoreApp.instance.isIOS() && (window as FrameServices).userScripts) {
      void Platform.instance.ready().then(() => this.injectiOSScripts(window));
    }
  }

  /** Treats a frame now, and again after each page that it loads. */
  treatFrame(element: CoreFrameElement | undefined, isSubframe = false, navCtrl?: unknown): void {
    if (!element) {
      return;
    }
    this.treatContent(element, isSubframe, navCtrl);

    element.addEventListener('load', () => {
      const content = this.treatContent(element, isSubframe, navCtrl);
      setTimeout(() => tellSize(content.window), resizeDelay);
    });
  }

  protected treatContent(element: CoreFrameElement, isSubframe: boolean, navCtrl?: unknown): CoreFrameContent {
    this.checkOnlineFrameInOffline(element, isSubframe);
    const content = this.getContentWindowAndDocument(element);
    if (content.window && content.document) {
      this.redefineWindowOpen(element, content.window, content.document, navCtrl);
    }
    if (content.document) {
      this.treatFrameLinks(element, content.document);
    }
    return content;
  }

  /** Hides a frame that needs the network while there is none. Answers whether it is hidden. */
  checkOnlineFrameInOffline(element: CoreFrameElement, isSubframe = false): boolean {
    return checkOnlineFrameInOffline(element, isSubframe);
  }

  /** Whatever of the frame's content can be reached. */
  getContentWindowAndDocument(element: CoreFrameElement): CoreFrameContent {
    return contentOf(element);
  }

  /** Takes over `window.open` of a frame's page, and treats the frames inside. */
  redefineWindowOpen(
    element: CoreFrameElement,
    contentWindow?: Window | null,
    contentDocument?: Document | null,
    navCtrl?: unknown,
  ): void {
    if (contentWindow) {
      contentWindow.open = (url, name) => {
        void this.windowOpen(String(url ?? ''), name ?? '', element, navCtrl);
        return null;
      };
    }
    for (const tag of FRAME_TAGS) {
      contentDocument
        ?.querySelectorAll<CoreFrameElement>(tag)
        .forEach((subframe) => this.treatFrame(subframe, true, navCtrl));
    }
  }

  /** Takes over the links of a frame's page, after the page's own listeners. */
  treatFrameLinks(element: CoreFrameElement, contentDocument?: Document | null): void {
    // On its way down to the link: a listener added now runs after those that the page has put on the link itself.
    contentDocument?.addEventListener(
      'click',
      (event) => {
        const link = event.defaultPrevented ? null : (event.target as Element | null)?.closest?.('a');
        if (link && !this.treatedLinks.has(link)) {
          this.treatedLinks.add(link);
          link.addEventListener('click', (click) => void this.linkClicked(link, element, click));
        }
      },
      { capture: true },
    );
  }

  /** Deals with a window that a page wants to open. Never fails. */
  async windowOpen(url: string, name: string, element?: CoreFrameElement, navCtrl?: unknown): Promise<void> {
    const address = getUrlScheme(url) ? url : this.resolve(url, element);
    if (!address) {
      return;
    }
    if (name !== '_self') {
      await this.showingErrors(CoreWindow.open(address, name, { navCtrl }));
    } else if (element) {
      loadInFrame(element, address);
    } else {
      this.logger.warn('Cannot load URL in iframe because the element was not supplied', maskSecrets(address));
    }
  }

  protected resolve(url: string, element?: CoreFrameElement): string | undefined {
    const base = addressOf(element);
    if (!base) {
      this.logger.warn('Cannot get iframe src to open relative url', url);
      return undefined;
    }
    const resolved = URL.parse(url, base)?.href;
    if (!resolved) {
      this.logger.warn('Cannot get iframe dir path to open relative url', url);
    }
    return resolved;
  }

  /** Deals with a link that the page itself didn't handle. Never fails. */
  async linkClicked(link: CoreFrameLink | Element, element?: CoreFrameElement, event?: Event): Promise<void> {
    const { href, target } = link as Partial<Record<'href' | 'target', unknown>>;
    // Links in drawings hold an object instead of a text.
    if (event?.defaultPrevented || typeof href !== 'string' || !href) {
      return;
    }
    const scheme = CoreUrl.parse(href).protocol?.toLowerCase();
    if (scheme === 'javascript') {
      return;
    }

    const staysInFrame = !target || target === '_self';
    if (scheme && !isLocalFileUrl(href)) {
      event?.preventDefault();
      const isOnlineFrame = !!addressOf(element) && !isLocalFileUrl(addressOf(element));
      if (element && isOnlineFrame && staysInFrame) {
        loadInFrame(element, href);
      } else {
        await this.showingErrors(CoreWindow.openInBrowser(href));
      }
    } else if (target === '_parent' || target === '_top' || target === '_blank') {
      event?.preventDefault();
      await this.showingErrors(CoreWindow.openLocalFile(href));
    } else if (CoreApp.instance.isIOS() && staysInFrame && element) {
      // There the web view doesn't follow such links inside frames.
      event?.preventDefault();
      loadInFrame(element, href);
    }
  }

  protected async showingErrors(opening: Promise<void>): Promise<void> {
    try {
      await opening;
    } catch (error) {
      void CoreDomUtils.instance.showErrorModal(error);
    }
  }

  /** What the app's own script in a frame reports, where the app can't reach into the frame. */
  handleIframeMessage(event: MessageEvent<unknown>): void {
    const message = readFrameMessage(event.data);
    // Any page can post such messages: only those of frames on screen count, and a web page opens no local files.
    if (!message || !comesFromOwnFrame(event.source)) {
      return;
    }
    const url = message.action === 'window_open' ? message.url : message.link.href;
    if (isHttpURL(event.origin) && event.origin !== location.origin && isLocalFileUrl(url)) {
      return;
    }
    if (message.action === 'window_open') {
      void this.windowOpen(message.url, message.name);
    } else {
      void this.linkClicked(message.link);
    }
  }

  /** Adds the app's scripts to all frames from now on, and listens to them. */
  injectiOSScripts(userScriptWindow: Window & FrameServices): void {
    const folder = CoreFile.instance.getWWWAbsolutePath();
    const fileOf = (name: string): string => concatenatePaths(folder, `assets/js/${name}.js`);
    void userScriptWindow.userScripts?.addScript({
      id: 'CoreIframeUtilsLinksScript',
      file: fileOf('iframe-treat-links'),
    });
    void userScriptWindow.userScripts?.addScript({
      id: 'CoreIframeUtilsRecaptchaScript',
      file: fileOf('iframe-recaptcha'),
      injectionTime: 'end',
    });
    userScriptWindow.addEventListener('message', (event) => this.handleIframeMessage(event));
  }

  /** The web view of iOS sends a site's cookies from a frame only when it has one for the site already. */
  async fixIframeCookies(url: string): Promise<void> {
    if (!CoreApp.instance.isIOS() || !url || isLocalFileUrl(url)) {
      return;
    }
    const { domain } = CoreUrl.parse(url);
    try {
      if (domain) {
        const cookie = { name: 'QssmczNqxIkvdxuLrgRGSirFdzp', value: '1', domain };
        await (window as FrameServices).frameCookies?.setCookie(cookie);
      }
    } catch (error) {
      this.logger.error('Error setting cookie', error);
    }
  }
}

function tellSize(contentWindow: Window | null | undefined): void {
  try {
    contentWindow?.dispatchEvent(new Event('resize'));
  } catch {
    // A page of another origin takes no events from the app.
  }
}

export class CoreIframeUtils extends makeSingleton(CoreIframeUtilsProvider) {}
