import type { CoreSite } from '@/classes/site';
import type { CoreFilepoolProvider } from '@/services/filepool';
import { EMBEDDED_MARK } from '@/services/utils/url/site-files';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreFile, CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { maskSecrets } from '@/singletons/mask';
import { placeSubtitles } from './subtitles';

/** What an element shows, and which site and component that belongs to. */
export interface CoreExternalContentSource {
  /** By default the current site. */
  siteId?: string;
  component?: string;
  componentId?: string | number;
  src?: string | null;
  href?: string | null;
  /** The address of a player, where the element must not load it by itself. */
  targetSrc?: string | null;
  poster?: string | null;
}

type AddressAttribute = 'src' | 'href' | 'poster';

const logger = CoreLogger.getInstance('CoreExternalContentDirective');

/** Texts without files of a site, as at the sign-in, need none of it. */
async function filepool(): Promise<CoreFilepoolProvider> {
  return (await import('@/services/filepool')).CoreFilepool.instance;
}

/** Makes one element show the copies of site files that are on the device, and has missing ones fetched. */
export class CoreExternalContent {
  /** The image has loaded or failed, or there is nothing to load. */
  loaded = false;
  /** Nothing to treat: another kind of element, or an address that holds its content. */
  invalid = false;

  private source: CoreExternalContentSource = {};
  private runs = 0;
  private addedSource?: HTMLSourceElement;
  private stopWaiting?: () => void;
  private fetchesOnUse = false;

  constructor(
    private readonly element: Element,
    private readonly onLoad: () => void = () => undefined,
  ) {}

  /** Resolves when the element has its final addresses. Never fails. When called again, only the newest source counts. */
  async treat(source: CoreExternalContentSource): Promise<void> {
    this.source = source;
    const run = ++this.runs;
    const siteId = source.siteId || CoreSites.instance.getCurrentSiteId();
    const style = this.treatInlineStyle(siteId, run);

    const { attribute, url } = this.target();
    if (!attribute) {
      this.invalid = true;
      return style;
    }
    if (url.startsWith('data:')) {
      this.invalid = true;
      if (this.element.getAttribute(attribute) !== url) {
        this.element.setAttribute(attribute, url);
      }
      this.finishLoading();
      return style;
    }

    const treated = [style, this.treatAddress(attribute, url, siteId, run)];
    if (this.element.localName === 'video' && source.poster) {
      treated.push(this.treatAddress('poster', source.poster, siteId, run));
    }
    await Promise.all(treated);
  }

  private target(): { attribute?: AddressAttribute; url: string } {
    const { src, href, targetSrc } = this.source;
    switch (this.element.localName) {
      case 'a':
      case 'image':
        return { attribute: 'href', url: href ?? '' };
      case 'img':
        return { attribute: 'src', url: src ?? '' };
      case 'audio':
      case 'video':
      case 'source':
      case 'track':
        return { attribute: 'src', url: targetSrc || src || '' };
      default:
        return { url: '' };
    }
  }

  private async treatAddress(attribute: AddressAttribute, url: string, siteId: string, run: number): Promise<void> {
    if (this.element.localName === 'video' && attribute !== 'poster') {
      placeSubtitles(this.element as HTMLVideoElement);
    }
    // An empty address would name the app's own page: players would load that, and links would start the app anew.
    if (!url) {
      this.finishLoading();
      return;
    }

    let address: string | undefined;
    try {
      address = await this.findAddress(attribute, url, siteId);
    } catch (error) {
      logger.debug(`Keeping ${maskSecrets(url)}: ${error}`);
    }
    if (run !== this.runs) {
      return;
    }
    if (address === undefined) {
      this.keep(attribute, url);
    } else if (address === '') {
      this.element.remove();
      this.finishLoading();
    } else {
      this.replace(attribute, url, address);
    }
  }

  /** The address to use; none to keep the given one, an empty one when the site doesn't give the file away. */
  private async findAddress(attribute: AddressAttribute, url: string, siteId: string): Promise<string | undefined> {
    const { isLocalFileUrl, isDownloadableUrl, isPluginFileUrl, isHttpURL } = CoreUrlUtils.instance;
    const isLink = this.element.localName === 'a';
    if (!isHttpURL(url) || isLocalFileUrl(url) || (isLink && !isDownloadableUrl(url))) {
      logger.debug(`Ignoring non-downloadable URL: ${maskSecrets(url)}`);
      return undefined;
    }

    const site = await CoreSites.instance.getSite(siteId);
    if (!site.canDownloadFiles() && isPluginFileUrl(url)) {
      return '';
    }
    const address = await this.askPool(attribute, url, site);
    const isLocal = isLocalFileUrl(address);
    if (!isLocal) {
      const loaded = import('@/services/utils/dom/plain-addresses').then((module) => module.keepTokensOutOfClipboard());
      void ignoreErrors(loaded);
    }
    if (!isLocal && attribute !== 'poster') {
      this.fetchOnUse();
    }
    logger.debug(`Using ${maskSecrets(address)} for ${maskSecrets(url)}`);
    // What follows a link finds its own way to files of the site, without the token.
    return isLocal ? address : isLink ? undefined : address + EMBEDDED_MARK;
  }

  private async askPool(attribute: AddressAttribute, url: string, site: CoreSite): Promise<string> {
    const { component, componentId } = this.source;
    const { localName } = this.element;
    const fetchUnknown = localName === 'img' || localName === 'track' || attribute === 'poster';
    const pool = await filepool();
    if (localName === 'img') {
      return pool.getSrcByUrl(site.getId(), url, component, componentId, 0, true, fetchUnknown);
    }
    return CoreFile.instance.convertFileSrc(
      await pool.getUrlByUrl(site.getId(), url, component, componentId, 0, true, fetchUnknown),
    );
  }

  private replace(attribute: AddressAttribute, url: string, address: string): void {
    if (this.element.localName === 'source') {
      this.addSource(address);
      return;
    }
    this.element.setAttribute(`data-original-${attribute}`, url);
    this.place(attribute, address);
  }

  private keep(attribute: AddressAttribute, url: string): void {
    if (this.element.localName === 'source') {
      this.addSource(url);
    } else if (this.element.getAttribute(attribute) !== url || this.element.localName === 'img') {
      this.element.removeAttribute(`data-original-${attribute}`);
      this.place(attribute, url);
    }
  }

  private place(attribute: AddressAttribute, address: string): void {
    // An address with a script would run in the app's own page.
    if (URL.parse(address, document.baseURI)?.protocol === 'javascript:') {
      return;
    }
    if (this.element.localName === 'img') {
      this.waitForLoad();
    }
    this.element.setAttribute(attribute, address);
  }

  /** A player that has started looks only at new sources. */
  private addSource(url: string): void {
    const source = this.element.ownerDocument.createElement('source');
    const type = this.element.getAttribute('type');
    source.src = url;
    if (type) {
      source.type = type === 'video/quicktime' && CoreApp.instance.isAndroid() ? 'video/mp4' : type;
    }
    this.addedSource?.remove();
    this.addedSource = source;
    this.element.before(source);
  }

  private waitForLoad(): void {
    this.stopWaiting?.();
    this.loaded = false;
    const waiting = new AbortController();
    const finish = (): void => {
      waiting.abort();
      this.finishLoading();
    };
    this.stopWaiting = () => waiting.abort();
    this.element.addEventListener('load', finish, { signal: waiting.signal });
    this.element.addEventListener('error', finish, { signal: waiting.signal });
  }

  private finishLoading(): void {
    this.loaded = true;
    this.onLoad();
  }

  /** What the user plays or opens is kept, whatever its size, unless that costs money. */
  private fetchOnUse(): void {
    const isLink = this.element.localName === 'a';
    const used = isLink ? this.element : this.element.closest('video, audio');
    if (!used || this.fetchesOnUse) {
      return;
    }
    this.fetchesOnUse = true;
    used.addEventListener(isLink ? 'click' : 'play', () => {
      const { url } = this.target();
      if (url && CoreApp.instance.isWifi()) {
        const { siteId, component, componentId } = this.source;
        void ignoreErrors(
          filepool().then((pool) =>
            pool.getUrlByUrl(siteId || CoreSites.instance.getCurrentSiteId(), url, component, componentId, 0, false),
          ),
        );
      }
    });
  }

  private async treatInlineStyle(siteId: string, run: number): Promise<void> {
    const address = /https?:\/\/[^"') ;]+/gi;
    const urls = siteId ? new Set(this.element.getAttribute('style')?.match(address)) : undefined;
    if (!urls?.size) {
      return;
    }
    const { component, componentId } = this.source;
    const find = async (url: string): Promise<[string, string]> => {
      const found = await (await filepool()).getSrcByUrl(siteId, url, component, componentId, 0, true, true);
      logger.debug(`Using ${maskSecrets(found)} for ${maskSecrets(url)} in inline styles`);
      // These signs would end the address inside a style.
      return [url, found.replace(/["'() ;]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)];
    };

    try {
      const found = new Map(await Promise.all([...urls].map(find)));
      if (run === this.runs) {
        // Read again: the element may have got other styles meanwhile.
        const style = this.element.getAttribute('style') ?? '';
        this.element.setAttribute(
          'style',
          style.replace(address, (url) => found.get(url) ?? url),
        );
      }
    } catch (error) {
      logger.error('Error treating inline styles.', error);
    }
  }
}
