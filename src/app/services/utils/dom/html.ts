import { CoreTextUtils, CoreUrlUtils } from '@/singletons/companions';
import { convertToElement } from '../text/html';

export { convertToElement };

/** Nothing in the content of a template runs or is loaded. */
const template = document.createElement('template');

/** The top-level elements of an HTML text. */
export function toDom(text: string): HTMLCollection {
  return convertToElement(text).children;
}

/** The inner HTML of the first descendant that matches. */
export function getContentsOfElement(element: Element | null | undefined, selector: string): string | undefined {
  return element?.querySelector(selector)?.innerHTML;
}

/** An attribute of the first top-level element of an HTML text. */
export function getHTMLElementAttribute(html: string, attribute: string): string | null {
  return toDom(html)[0]?.getAttribute(attribute) ?? null;
}

/** Removes the first descendant that matches. */
export function removeElement(element: Element | null | undefined, selector: string): void {
  element?.querySelector(selector)?.remove();
}

/** The HTML without the first element that matches, or without all of them. */
export function removeElementFromHtml(html: string, selector: string, removeAll = false): string {
  const element = convertToElement(html);
  if (removeAll) {
    element.querySelectorAll(selector).forEach((match) => match.remove());
  } else {
    removeElement(element, selector);
  }
  return element.innerHTML;
}

// What the HTML standard bars from attribute names. Broken markup of a site makes such names, and setting them again
// by script fails.

const invalidAttributeName = /^$|[\u0000-\u0020\u007f-\u009f"'>/=]/;

/** The HTML without attributes of invalid names. */
export function fixHtml(html: string): string {
  template.innerHTML = html;
  for (const element of template.content.querySelectorAll('*')) {
    for (const name of element.getAttributeNames()) {
      if (invalidAttributeName.test(name)) {
        element.removeAttribute(name);
      }
    }
  }
  return template.innerHTML;
}

/**
 * Replaces addresses of media, posters and anchors.
 *
 * @param paths The new address for each decoded address in the HTML.
 * @param anchorFn Called for each anchor whose address was replaced.
 */
export function restoreSourcesInHtml(
  html: string,
  paths: Record<string, string>,
  anchorFn?: (anchor: HTMLAnchorElement, href: string) => void,
): string {
  const element = convertToElement(html);
  const replace = (target: Element, attribute: string): string | undefined => {
    const url = target.getAttribute(attribute);
    const decoded = url && CoreTextUtils.instance.decodeURIComponent(url);
    if (!decoded || !Object.hasOwn(paths, decoded)) {
      return undefined;
    }
    target.setAttribute(attribute, paths[decoded]);
    return paths[decoded];
  };

  element.querySelectorAll('img, video, audio, source, track').forEach((media) => {
    replace(media, 'src');
    if (media.tagName === 'VIDEO') {
      replace(media, 'poster');
    }
  });
  element.querySelectorAll('a').forEach((anchor) => {
    const href = replace(anchor, 'href');
    if (href !== undefined) {
      anchorFn?.(anchor, href);
    }
  });
  return element.innerHTML;
}

/** Renames classes of the descendants. */
export function replaceClassesInElement(element: Element, map: Record<string, string>): void {
  for (const [oldName, newName] of Object.entries(map)) {
    element.querySelectorAll(`.${CSS.escape(oldName)}`).forEach((match) => {
      const classes = match.getAttribute('class') ?? '';
      match.setAttribute(
        'class',
        classes.replace(oldName, () => newName),
      );
    });
  }
}

/** Moves every child node to another parent, behind its children or before them. */
export function moveChildren(oldParent: Node, newParent: Node, prepend = false): Node[] {
  const nodes = Array.from(oldParent.childNodes);
  const next = prepend ? newParent.firstChild : null;
  nodes.forEach((node) => newParent.insertBefore(node, next));
  return nodes;
}

/** Puts the wrapper in the element's place, and the element into it. */
export function wrapElement(element: Element, wrapper: Element): void {
  element.before(wrapper);
  wrapper.append(element);
}

/** The addresses written as `url(...)`, data addresses left out. */
export function extractUrlsFromCSS(code: string): string[] {
  const urls = Array.from(code.matchAll(/url\(\s*(?:"([^")]*)|'([^')]*)|([^"')]*))[^)]*\)/gi), (match) =>
    (match[1] ?? match[2] ?? match[3]).trim(),
  );
  return urls.filter((url) => url && !/^data:/i.test(url));
}

/** The addresses of site files that an HTML text shows or links to. */
export function extractDownloadableUrls(html: string): string[] {
  const urls = new Set<string>();
  const add = (url: string | null): void => {
    if (url && CoreUrlUtils.instance.isDownloadableUrl(url)) {
      urls.add(url);
    }
  };
  convertToElement(html)
    .querySelectorAll('a, img, audio, video, source, track')
    .forEach((element) => {
      add(element.getAttribute(element.tagName === 'A' ? 'href' : 'src'));
      if (element.tagName === 'VIDEO') {
        add(element.getAttribute('poster'));
      }
    });
  return Array.from(urls);
}
