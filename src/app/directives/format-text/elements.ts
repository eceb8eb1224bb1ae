import type { CoreSite } from '@/classes/site';
import { WINDOW_OPEN_ATTRIBUTE } from '@/services/utils/dom/clean-html';
import { ignoreErrors, timeoutPromise } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { CoreWindow } from '@/services/window';
import { CoreExternalContent, CoreExternalContentSource } from '../external-content/external-content';
import { CoreLinkOptions, followOnClick, withSite } from '../link/follow';
import { treatFrame } from './frames';
import { adaptImage } from './images';

/** What the elements of a text need to know about it. */
export interface CoreTextSurroundings extends Pick<CoreLinkOptions, 'content' | 'component' | 'componentId'> {
  site?: CoreSite;
  siteId?: string;
  adaptImages: boolean;
}

/** Longer than this a text doesn't wait for its pictures. */
const MAX_WAIT_MS = 5000;

/**
 * Rewires everything in a text that reaches outside: links, files, pictures, media and frames. Resolves when the text can
 * be shown. Until then nothing of it loads, so that no address is asked for before it is the right one.
 *
 * @param container Cleaned, and in a document of its own.
 */
export async function treatElements(container: HTMLElement, text: CoreTextSurroundings): Promise<void> {
  const found = <Name extends keyof HTMLElementTagNameMap>(name: Name): HTMLElementTagNameMap[Name][] =>
    Array.from(container.querySelectorAll(name));
  // Taken before anything changes.
  const [links, images, frames] = [found('a'), found('img'), found('iframe')];
  const media = [...found('audio'), ...found('video')];
  const styled = container.querySelectorAll('[style]:not(a, img, audio, video, source, track), svg image:not([style])');
  const buttons = container.querySelectorAll('.button');
  const controls = container.querySelectorAll('button, input, select, textarea, label, summary');

  const treatments: Promise<void>[] = [];
  const pictures: Promise<void>[] = [];
  const addExternalContent = (element: Element, onLoad?: () => void): CoreExternalContent => {
    const content = new CoreExternalContent(element, onLoad);
    treatments.push(content.treat(sourceOf(element, text)));
    return content;
  };

  openWindowsOnClick(container);
  const linkOptions = (): CoreLinkOptions => ({ ...text, capture: true });
  for (const link of links) {
    followOnClick(link, linkOptions);
    if (link.hasAttribute('style') || CoreUrlUtils.instance.isDownloadableUrl(link.getAttribute('href') ?? '')) {
      addExternalContent(link);
    }
  }
  for (const image of images) {
    image.classList.add('core-media-adapt-width');
    // Outside the page nothing ever comes into view.
    image.removeAttribute('loading');
    const loading = new Promise<void>((resolve) => void addExternalContent(image, resolve));
    // Where a picture says how large it is, its room is kept: on slow networks people read before it is there.
    if (!text.adaptImages || !['width', 'height'].every((side) => Number(image.getAttribute(side)))) {
      pictures.push(loading);
    }
    if (text.adaptImages && !image.classList.contains('icon')) {
      adaptImage(image);
    }
  }
  media.forEach((element) => treatMedia(element, addExternalContent));
  frames.forEach((frame) => {
    frame.classList.add('core-media-adapt-width');
    // Its address may come when the text is shown already.
    void ignoreErrors(treatFrame(frame, text.site));
  });
  styled.forEach((element) => addExternalContent(element));
  buttons.forEach((button) => button.classList.toggle('core-button-with-inner-link', !!button.querySelector('a')));
  controls.forEach(keepClicks);
  CoreDomUtils.instance.handleBootstrapTooltips(container);

  if (treatments.length) {
    const ready = Promise.all(treatments).then(() => {
      document.adoptNode(container);
      return Promise.all(pictures);
    });
    await ignoreErrors(timeoutPromise(ready, MAX_WAIT_MS));
  }
}

function sourceOf(element: Element, text: CoreTextSurroundings): CoreExternalContentSource {
  return {
    siteId: text.siteId,
    component: text.component,
    componentId: text.componentId,
    src: element.getAttribute('src'),
    href: element.getAttribute('href') || element.getAttribute('xlink:href'),
    targetSrc: element.getAttribute('target-src'),
    poster: element.getAttribute('poster'),
  };
}

function treatMedia(element: HTMLMediaElement, addExternalContent: (element: Element) => unknown): void {
  element.classList.add('core-media-adapt-width');
  addExternalContent(element);
  element.querySelectorAll('source').forEach((source) => {
    source.setAttribute('target-src', source.getAttribute('src') ?? '');
    source.removeAttribute('src');
    addExternalContent(source);
  });
  element.querySelectorAll('track').forEach(addExternalContent);
  keepClicks(element);
}

/** Using an element neither opens nor folds the text around it. */
function keepClicks(element: Element): void {
  element.addEventListener('click', (event) => event.stopPropagation());
}

function openWindowsOnClick(container: Element): void {
  container.querySelectorAll(`[${WINDOW_OPEN_ATTRIBUTE}]`).forEach((element) => {
    element.addEventListener('click', (event) => {
      const [url, name]: string[] = JSON.parse(element.getAttribute(WINDOW_OPEN_ATTRIBUTE) ?? '[]');
      event.preventDefault();
      event.stopPropagation();
      if (url) {
        CoreWindow.open(withSite(url), name).catch((error) => CoreDomUtils.instance.showErrorModal(error));
      }
    });
  });
}

/** The site to show a text of; none when nobody is signed in. */
export function siteOf(siteId: string | undefined): Promise<CoreSite | undefined> {
  return ignoreErrors(CoreSites.instance.getSite(siteId));
}
