import type { CoreContentArea } from '@/services/utils/dom';
import { CoreDomUtils, CoreSites, CoreTextUtils, CoreUrlUtils, CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { concatenatePaths } from '@/singletons/paths';
import { CoreWindow } from '@/services/window';

/** How the links of an element are followed. */
export interface CoreLinkOptions {
  /** The client's own screens are tried first. */
  capture?: boolean;
  /** Over the app instead of in the system's browser; absent when the link itself may say so. */
  inApp?: boolean;
  /** Whether the page opens signed in: "yes", "no", or "check" for pages of the current site. */
  autoLogin?: string;
  /** Where links to a place in the same page scroll. */
  content?: CoreContentArea | null;
  /** What downloaded files belong to. */
  component?: string;
  componentId?: string | number;
}

/** Makes a tap on an element follow its address, never in the app's own page. The options are read at each tap. */
export function followOnClick(element: Element, getOptions: () => CoreLinkOptions): void {
  element.addEventListener('click', (event) => {
    const address = event.defaultPrevented ? undefined : addressOf(element);
    if (address === undefined) {
      return;
    }
    // First of all: whatever the address holds, the app's own page neither goes there nor runs it.
    event.preventDefault();
    if (!address) {
      return;
    }
    event.stopPropagation();
    // Read as browsers do, who ignore letter case, and blanks inside the scheme.
    if (URL.parse(address)?.protocol === 'javascript:') {
      return;
    }
    void follow(element, address, getOptions());
  });
}

async function follow(element: Element, address: string, options: CoreLinkOptions): Promise<void> {
  const openIn = element.getAttribute('data-open-in') ?? undefined;
  try {
    await navigate(address, openIn, options);
  } catch (error) {
    void CoreDomUtils.instance.showErrorModal(error);
  }
}

/** Empty for a link that leads to the page itself; none for what is no link. */
function addressOf(element: Element): string | undefined {
  // Items and buttons of the screens framework keep their address in a property.
  const bound = element.localName === 'a' ? undefined : (element as { href?: unknown }).href;
  const addresses = [element.getAttribute('href'), bound, element.getAttribute('xlink:href')];
  const given = addresses.filter((address) => typeof address === 'string');
  return given.find(Boolean) ?? given[0];
}

/** Opens an address of any kind: a file of the device, a place in the page, or a page of the web. */
export async function navigate(url: string, openIn: string | undefined, options: CoreLinkOptions): Promise<void> {
  if (CoreUrlUtils.instance.isLocalFileUrl(url)) {
    await CoreWindow.openLocalFile(url);
  } else if (url.startsWith('#')) {
    const name = CSS.escape(CoreTextUtils.instance.decodeURI(url.slice(1)));
    if (name) {
      await CoreDomUtils.instance.scrollToElementBySelector(options.content, `#${name}, [name="${name}"]`);
    }
  } else if (url.toLowerCase().startsWith(`${CoreConstants.CONFIG.customurlscheme}:`)) {
    // As if the device had opened the client with it.
    (window as { handleOpenURL?: (url: string) => void }).handleOpenURL?.(url);
  } else if (isFileOfCurrentSite(url)) {
    await openSiteFile(url, openIn, options);
  } else if (!options.capture || !(await isOpenedByScreen(url))) {
    await openExternalLink(url, openIn, options);
  }
}

/** Screens read plain values out of the address; a browser gets it as it was written. */
async function isOpenedByScreen(url: string): Promise<boolean> {
  return !!(await CoreWindow.linkHandler?.(CoreTextUtils.instance.decodeURI(withSite(url))));
}

async function openExternalLink(url: string, openIn: string | undefined, options: CoreLinkOptions): Promise<void> {
  const site = CoreSites.instance.isLoggedIn() ? CoreSites.instance.getCurrentSite() : undefined;
  if (!site) {
    open(url, !!options.inApp);
    return;
  }

  const address = withSite(url);
  switch (options.autoLogin) {
    case 'yes':
      await (options.inApp ? site.openInAppWithAutoLogin(address) : site.openInBrowserWithAutoLogin(address));
      break;
    case 'no':
      open(address, !!options.inApp);
      break;
    default:
      await (opensInApp(openIn, options)
        ? site.openInAppWithAutoLoginIfSameSite(address)
        : site.openInBrowserWithAutoLoginIfSameSite(address));
  }
}

function open(url: string, inApp: boolean): void {
  if (inApp) {
    CoreUtils.instance.openInApp(url);
  } else {
    CoreUtils.instance.openInBrowser(url);
  }
}

function opensInApp(openIn: string | undefined, { inApp }: CoreLinkOptions): boolean {
  const forced = CoreConstants.CONFIG.forceOpenLinksIn;
  return inApp ?? (forced !== 'browser' && (forced === 'app' || openIn === 'app'));
}

/** Sites write addresses of their own pages without the site, or without its scheme. */
export function withSite(url: string): string {
  const siteUrl = CoreSites.instance.getCurrentSite()?.getURL();
  if (!siteUrl || URL.canParse(url)) {
    return url;
  }
  return url.startsWith('//') ? `${new URL(siteUrl).protocol}${url}` : concatenatePaths(siteUrl, url);
}

function isFileOfCurrentSite(url: string): boolean {
  return CoreUrlUtils.instance.isPluginFileUrl(url) && !!CoreSites.instance.getCurrentSite()?.containsUrl(url);
}

/**
 * A browser opens a file with a session, never with the token: the address would stay in its history. Without a session
 * the app fetches the file itself.
 */
async function openSiteFile(url: string, openIn: string | undefined, options: CoreLinkOptions): Promise<void> {
  const site = await CoreSites.instance.getSite();
  const page = CoreUrlUtils.instance.unfixPluginfileURL(url, site.getURL());
  const signedIn = await site.getAutoLoginUrl(page);
  if (signedIn !== page) {
    open(signedIn, opensInApp(openIn, options));
    return;
  }
  const filename = CoreTextUtils.instance.decodeURIComponent(
    page
      .replace(/[?#].*/, '')
      .split('/')
      .at(-1) ?? '',
  );
  const { CoreFileHelper } = await import('@/services/file-helper');
  await CoreFileHelper.instance.downloadAndOpenFile(
    { fileurl: page, filename },
    options.component,
    options.componentId,
  );
}
