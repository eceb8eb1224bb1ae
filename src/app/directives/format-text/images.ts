import { CoreDomUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';

const containerClass = 'core-adapted-img-container';

/** How sites place an image beside the text; the first one that an image has counts. */
const alignmentClasses = ['right', 'left', 'text-top', 'middle', 'text-bottom'].map(
  (place) => `velm_image_button_${place}`,
);

/** Wraps an image so that it fits the width, and leaves room for its magnifying glass. */
export function adaptImage(image: HTMLImageElement): void {
  const width = image.getAttribute('width')?.trim() ?? '';
  if (/^\d+(\.\d+)?%?$/.test(width)) {
    image.style.width = width.endsWith('%') ? width : `${width}px`;
  }

  const container = image.ownerDocument.createElement('span');
  container.className = containerClass;
  container.style.cssFloat = image.style.cssFloat;
  const alignment = alignmentClasses.find((name) => image.classList.contains(name));
  if (alignment) {
    container.classList.add(alignment);
  }
  CoreDomUtils.instance.wrapElement(image, container);
}

/** Adds a magnifying glass to the images that are wider than the text, or as high as they may be. They must be on the page. */
export function addMagnifyingGlasses(element: HTMLElement, view: (image: HTMLImageElement) => void): void {
  const images = element.querySelectorAll<HTMLImageElement>(`.${containerClass} > img`);
  if (!images.length) {
    return;
  }
  const room = availableWidth(element);
  // All are measured first: each new element would make the browser measure again.
  const reduced = Array.from(images).filter(
    (image) =>
      !image.closest('a') &&
      ((Number.parseInt(image.getAttribute('width') ?? '', 10) || image.naturalWidth) > room ||
        image.offsetHeight >= Number.parseFloat(getComputedStyle(image).maxHeight)),
  );
  for (const image of reduced) {
    const button = document.createElement('button');
    button.type = 'button';
    button.className = 'core-image-viewer-icon';
    button.setAttribute('aria-label', Translate.instance.instant('core.openfullimage'));
    button.addEventListener('click', (event) => {
      event.preventDefault();
      event.stopPropagation();
      view(image);
    });
    // Without a network there is only a text in place of the picture.
    button.hidden = image.complete && !!image.currentSrc && !image.naturalWidth;
    image.addEventListener('error', () => (button.hidden = true));
    image.addEventListener('load', () => (button.hidden = false));
    image.after(button);
  }
}

/** Lets wide tables and code scroll by themselves, with the keyboard too. They must be on the page. */
export function fitTables(element: HTMLElement): void {
  element.querySelectorAll('pre').forEach((code) => {
    if (code.scrollWidth > code.clientWidth) {
      code.tabIndex = 0;
    }
  });
  const tables = element.querySelectorAll('table');
  if (!tables.length) {
    return;
  }
  const room = availableWidth(element);
  const wide = Array.from(tables).filter(
    (table) => table.offsetWidth > room && !table.parentElement?.closest('table, .core-wide-table'),
  );
  for (const table of wide) {
    const scroller = document.createElement('div');
    scroller.className = 'core-wide-table';
    scroller.tabIndex = 0;
    CoreDomUtils.instance.wrapElement(table, scroller);
  }
}

/** A text that can't be measured yet has the whole window. */
function availableWidth(element: HTMLElement): number {
  return element.clientWidth || element.parentElement?.clientWidth || window.innerWidth;
}
