import { CoreFilepool } from '@/services/filepool';
import { cleanHtmlToFragment, findDocument } from '@/services/utils/dom/clean-html';
import {
  ORIGINAL,
  copyAttribute,
  keepTokensOutOfClipboard,
  restoreAddresses,
  withoutTokens,
} from '@/services/utils/dom/plain-addresses';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreTextUtils, CoreUrlUtils } from '@/singletons/companions';

/** What the files of a text belong to. */
export interface CoreEditedFiles {
  siteId: string;
  component?: string;
  componentId?: string | number;
}

const SHOWN_ATTRIBUTES = ['src', 'poster'] as const;

/** Cleaning narrows down what a frame may do here. Other readers get the frame as its author made it. */
const FRAME_RIGHTS = ['sandbox', 'allow'] as const;
const GIVEN_RIGHT = 'data-frame-';

/** Stands on elements that came with a style. The browser's editing gives styles to others. */
const STYLED = 'data-styled';

/** Elements that say something without any words. */
const WORDLESS = 'img, video, audio, iframe, svg, math, hr, ul, ol, table, input';

const BLOCKS = 'blockquote, div, h1, h2, h3, h4, h5, h6, hr, ol, p, pre, table, ul';
const MANY_PARAGRAPHS = 100;

/** Nothing loads or runs in here. */
const inertDocument = document.implementation.createHTMLDocument();

/** Fills the area with a text of anybody. */
export function fillArea(area: HTMLElement, html: string, files: CoreEditedFiles): void {
  const content = editableContent(html);
  content.querySelectorAll('[style]').forEach((element) => element.setAttribute(STYLED, ''));
  area.replaceChildren(content);
  showFiles(area, files);
}

/** The elements of a text of anybody, safe to stand in the page. Files of the site wait for `showFiles`. */
export function editableContent(html: string): DocumentFragment {
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html');
  // Before the cleaning, which has to see the addresses that count.
  restoreAddresses(body);
  for (const frame of body.querySelectorAll('iframe')) {
    FRAME_RIGHTS.forEach((name) => copyAttribute(frame, name, GIVEN_RIGHT + name));
    if (findDocument(frame)) {
      // Only the readers on the site see it. Here a link would take its place, for everybody.
      copyAttribute(frame, 'src', `${ORIGINAL}src`);
      frame.removeAttribute('src');
    }
  }
  const content = cleanHtmlToFragment(body.innerHTML);
  content.querySelectorAll('img, video, audio, source, track').forEach(setFilesAside);
  return content;
}

/** Something copied from anywhere, ready for the browser's editing. Tells also whether pictures stayed behind. */
export function pastedContent(data: DataTransfer): { html: string; isWithoutPictures: boolean } | undefined {
  const html = data.getData('text/html') || linesAsParagraphs(data.getData('text/plain'));
  if (!html) {
    return undefined;
  }
  const holder = document.createElement('div');
  holder.append(editableContent(html));
  makeLists(holder);
  holder.querySelectorAll<HTMLElement>('[style]').forEach(dropForeignStyle);
  // Text processors leave their pictures on this device, out of reach for everybody.
  const unreachable = holder.querySelectorAll('img:not([src])');
  unreachable.forEach((picture) => picture.remove());
  // The browser would make empty paragraphs of the line breaks between the others.
  for (const node of [...holder.childNodes]) {
    if (
      node instanceof Text &&
      /^[ \t\r\n]*$/.test(node.data) &&
      (isBlock(node.previousSibling) || isBlock(node.nextSibling))
    ) {
      node.remove();
    }
  }
  // It places them one by one, each more slowly than the one before: a long report would take minutes.
  const isLong = holder.childNodes.length > MANY_PARAGRAPHS;
  return {
    html: isLong ? `<div>${holder.innerHTML}</div>` : holder.innerHTML,
    isWithoutPictures: !!unreachable.length,
  };
}

/** Some text processors write the entries of a list as paragraphs, each of which begins with its sign. */
function makeLists(holder: HTMLElement): void {
  let lists: HTMLElement[] = [];
  for (const entry of holder.querySelectorAll('p[style*="mso-list:"]')) {
    const sign = entry.querySelector('[style*="mso-list:Ignore"]');
    if (!sign) {
      continue;
    }
    const level = Number(/\blevel(\d)/.exec(entry.getAttribute('style') ?? '')?.[1] ?? 1);
    const kind = /^\(?\w+[.)]/.test(sign.textContent.trim()) ? 'ol' : 'ul';
    if (entry.previousElementSibling !== lists[0]) {
      lists = [];
    }
    lists.splice(lists[level - 1]?.localName === kind ? level : level - 1);
    while (lists.length < level) {
      const list = document.createElement(kind);
      const outer = lists.at(-1);
      if (outer) {
        (outer.lastElementChild ?? outer).append(list);
      } else {
        entry.before(list);
      }
      lists.push(list);
    }
    sign.remove();
    const item = document.createElement('li');
    item.append(...entry.childNodes);
    lists.at(-1)!.append(item);
    entry.remove();
  }
}

/** Sizes and colours of the page that the text was copied from may be unreadable here. Bold and slanted words stay. */
function dropForeignStyle(element: HTMLElement): void {
  const { fontStyle, fontWeight } = element.style;
  element.removeAttribute('style');
  if (element.matches('b, strong') && /^(normal|400)$/.test(fontWeight)) {
    // Some text processors put a whole document into one.
    element.replaceWith(...element.childNodes);
  } else if (element.localName === 'span') {
    if (/^(bold|[6-9]00)$/.test(fontWeight)) {
      wrapContent(element, 'strong');
    }
    if (fontStyle === 'italic') {
      wrapContent(element, 'em');
    }
  }
}

function wrapContent(element: HTMLElement, name: string): void {
  const wrapper = document.createElement(name);
  wrapper.append(...element.childNodes);
  element.append(wrapper);
}

/** The browser does the same by itself, but not with a long text. */
function linesAsParagraphs(text: string): string {
  const lines = text.split(/\r?\n/);
  return lines.length > MANY_PARAGRAPHS
    ? lines.map((line) => `<p>${CoreTextUtils.instance.escapeHTML(line) || '<br>'}</p>`).join('')
    : '';
}

function isBlock(node: Node | null): boolean {
  return node instanceof Element && node.matches(BLOCKS);
}

/** Gives the files of the site in the area addresses that work here, as soon as these are found. */
export function showFiles(area: HTMLElement, files: CoreEditedFiles): void {
  keepTokensOutOfClipboard();
  for (const attribute of SHOWN_ATTRIBUTES) {
    for (const element of area.querySelectorAll(`[${ORIGINAL}${attribute}][${attribute}='']`)) {
      void showFile(element, attribute, files);
    }
  }
}

/**
 * When lines are joined or become headings, the browser freezes how they looked before into styles. Those would stay
 * wrong for ever: on the site, in the other colour scheme.
 */
export function dropFrozenStyles(area: HTMLElement): void {
  for (const element of area.querySelectorAll<HTMLElement>(`[style]:not([${STYLED}])`)) {
    // Made by the user: a word of a heading that isn't bold.
    const isPlain = element.style.fontWeight === 'normal';
    element.removeAttribute('style');
    if (isPlain) {
      element.style.fontWeight = 'normal';
    }
  }
}

/** The text of the area as others may have it: with the plain addresses of all files. */
export function textOfArea(area: HTMLElement): string {
  if (!area.textContent.trim() && !area.querySelector(WORDLESS)) {
    return '';
  }
  const copy = inertDocument.importNode(area, true);
  restoreAddresses(copy);
  for (const frame of copy.querySelectorAll('iframe')) {
    FRAME_RIGHTS.forEach((name) => {
      copyAttribute(frame, GIVEN_RIGHT + name, name);
      frame.removeAttribute(GIVEN_RIGHT + name);
    });
  }
  copy.querySelectorAll(`[${STYLED}]`).forEach((element) => element.removeAttribute(STYLED));
  for (const span of copy.querySelectorAll('span')) {
    if (!span.attributes.length) {
      span.replaceWith(...span.childNodes);
    }
  }
  // The browser's commands write the older names. An element with attributes is something else: an icon, say.
  rename(copy, 'b', 'strong');
  rename(copy, 'i', 'em');
  return withoutTokens(copy.innerHTML);
}

/** What was written as source. Who writes without any markup gets the lines that they see. */
export function textOfSource(source: string): string {
  const { hasHTMLTags, replaceNewLines } = CoreTextUtils.instance;
  return withoutTokens(hasHTMLTags(source) ? source : replaceNewLines(source, '<br>'));
}

/** A site refuses its files without a token. So nothing asks for them by their plain addresses. */
function setFilesAside(element: Element): void {
  for (const attribute of SHOWN_ATTRIBUTES) {
    const url = element.getAttribute(attribute) ?? '';
    if (CoreUrlUtils.instance.isHttpURL(url) && CoreUrlUtils.instance.isDownloadableUrl(url)) {
      element.setAttribute(ORIGINAL + attribute, url);
      // Not removed: the attributes of the text keep their order.
      element.setAttribute(attribute, '');
    }
  }
}

async function showFile(
  element: Element,
  attribute: (typeof SHOWN_ATTRIBUTES)[number],
  { siteId, component, componentId }: CoreEditedFiles,
): Promise<void> {
  const url = element.getAttribute(ORIGINAL + attribute) ?? '';
  const found = siteId && CoreFilepool.instance.getSrcByUrl(siteId, url, component, componentId, 0, true, true);
  element.setAttribute(attribute, (found && (await ignoreErrors(found))) || url);
  if (element.localName === 'source') {
    element.closest<HTMLMediaElement>('video, audio')?.load();
  }
}

function rename(container: HTMLElement, from: string, to: string): void {
  for (const element of container.querySelectorAll(from)) {
    if (!element.attributes.length) {
      const renamed = inertDocument.createElement(to);
      renamed.append(...element.childNodes);
      element.replaceWith(renamed);
    }
  }
}
