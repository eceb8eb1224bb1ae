import DOMPurify, { type Config } from 'dompurify';
import { CoreConstants } from '@/singletons/constants';
import { safeDecodeURIComponent } from '../text/uri';

/**
 * Stands on an element that opened a window when clicked: the arguments of that call, as JSON. Whoever shows the HTML
 * makes a listener of it.
 */
export const WINDOW_OPEN_ATTRIBUTE = 'data-window-open';

const schemes = ['https?', 'ftps?', 'mailto', 'tel', 'sms', 'geo', CoreConstants.CONFIG.customurlscheme];
const allowedAddress = new RegExp(`^(?:(?:${schemes.join('|')}):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))`, 'i');

/** Everything a frame may do but one: send the app's own page away. */
const frameRights = [
  'allow-downloads',
  'allow-forms',
  'allow-modals',
  'allow-orientation-lock',
  'allow-pointer-lock',
  'allow-popups',
  'allow-popups-to-escape-sandbox',
  'allow-presentation',
  'allow-scripts',
];

/** Camera, microphone and position were granted to the app, not to the pages that a text embeds. */
const frameFeatures =
  /^(accelerometer|autoplay|clipboard-write|encrypted-media|fullscreen|gyroscope|picture-in-picture|web-share)$/;

const siteContent: Config = {
  ADD_TAGS: ['iframe'],
  ADD_ATTR: ['allow', 'allowfullscreen', 'frameborder', 'scrolling', 'target', 'xlink:href', WINDOW_OPEN_ATTRIBUTE],
  // Forms would leave the page; style sheets would reach the screen around the text. What they hold together stays.
  FORBID_TAGS: ['form', 'style', 'dialog'],
  FORBID_ATTR: ['action', 'autofocus', 'form', 'formaction', 'popover', 'popovertarget', 'srcdoc'],
  ADD_FORBID_CONTENTS: ['style'],
  ALLOWED_URI_REGEXP: allowedAddress,
  // It would take ids such as "title" away from headings and fields; `keepFromShadowing` takes only what does harm.
  SANITIZE_DOM: false,
};

/** Text, lists and links: what a dialog can hold. */
const plainMarkup: Config = {
  ALLOWED_TAGS:
    'a abbr b blockquote br code div em h1 h2 h3 h4 h5 h6 hr i li ol p pre small span strong sub sup u ul'.split(' '),
  ALLOWED_ATTR: ['href', 'class', 'dir', 'lang', 'title'],
  ALLOW_DATA_ATTR: false,
  ALLOWED_URI_REGEXP: allowedAddress,
};

// An instance of its own: hooks of others must not change what is let through here.
const purifier = DOMPurify(window);
purifier.addHook('beforeSanitizeElements', (node) => {
  // A field named "getAttribute" takes the place of that function on its form, which goes anyway.
  if (node instanceof Element && !(node instanceof HTMLFormElement)) {
    keepWindowOpen(node);
  }
});
purifier.addHook('afterSanitizeAttributes', (element) => {
  if (element.nodeName.toUpperCase() === 'IFRAME') {
    restrictFrame(element);
  }
  keepInPlace(element);
  keepFromShadowing(element);
});

/**
 * Makes HTML of a site or of a user safe to show: nothing of it runs, sends the app's page away or reaches out of its
 * own place. All such HTML goes through here before it gets on screen. Controls, inline styles, ids and frames stay.
 */
export function cleanHtml(html: string): string {
  return purifier.sanitize(withFramesOnly(html), siteContent);
}

/** Like `cleanHtml`, for who goes on working with the elements. They are inert until they are put into the page. */
export function cleanHtmlToFragment(html: string): DocumentFragment {
  // Cleaned where it was parsed: a large text isn't copied.
  const root = withFramesOnly(html);
  purifier.sanitize(root, { ...siteContent, IN_PLACE: true });
  const fragment = root.ownerDocument.createDocumentFragment();
  fragment.append(...root.childNodes);
  return fragment;
}

/** Makes HTML safe for dialogs and other small places: only text, lists and links are left. */
export function cleanPlainMarkup(html: string): string {
  return purifier.sanitize(html, plainMarkup);
}

/**
 * Objects embed pages as frames do, but cannot be held back: they become frames. Frames that would stay blank become
 * links.
 */
function withFramesOnly(html: string): Element {
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html');
  body.querySelectorAll('object, embed, iframe').forEach(linkToDocument);
  let embedded = body.querySelector('object, embed');
  while (embedded) {
    const frame = body.ownerDocument.createElement('iframe');
    for (const { name, value } of embedded.attributes) {
      if (['class', 'height', 'id', 'style', 'title', 'width'].includes(name)) {
        frame.setAttribute(name, value);
      }
    }
    const address = embedded.getAttribute('data') ?? embedded.getAttribute('src');
    if (address) {
      frame.setAttribute('src', address);
      embedded.replaceWith(frame);
    } else {
      embedded.replaceWith(...embedded.childNodes);
    }
    embedded = body.querySelector('object, embed');
  }
  return body;
}

/** Browsers show no PDF in a frame that is held back: a row opens it instead. */
function linkToDocument(frame: Element): void {
  const found = findDocument(frame);
  if (!found) {
    return;
  }
  const link = frame.ownerDocument.createElement('a');
  link.className = 'core-embedded-file';
  link.setAttribute('href', found.address);
  link.textContent =
    frame.getAttribute('title')?.trim() || safeDecodeURIComponent(found.path.slice(found.path.lastIndexOf('/') + 1));
  frame.replaceWith(link);
}

/** The PDF that a frame holds. */
export function findDocument(frame: Element): { address: string; path: string } | undefined {
  const address = frame.getAttribute(frame.localName === 'object' ? 'data' : 'src') ?? '';
  const url = URL.parse(address, location.href);
  if (!url || !/^https?:$/.test(url.protocol)) {
    return undefined;
  }
  // Scripts of older sites get the path of the file as a parameter.
  const path = (url.pathname.endsWith('/pluginfile.php') && url.searchParams.get('file')) || url.pathname;
  return /\.pdf$/i.test(path) || frame.getAttribute('type') === 'application/pdf' ? { address, path } : undefined;
}

const windowOpenCall =
  /^\s*(?:return\s+)?(?:window\.)?open(?:WindowSafely)?\(\s*((?:'[^'\\]*'|"[^"\\]*")(?:\s*,\s*(?:'[^'\\]*'|"[^"\\]*"))*)\s*\)\s*;?\s*(?:return\s+(?:false|true)\s*;?\s*)?$/;

/** Texts of older sites open windows by script. The address is kept, the script goes with all the others. */
function keepWindowOpen(element: Element): void {
  element.removeAttribute(WINDOW_OPEN_ATTRIBUTE);
  const script = element.getAttribute('onclick');
  const call = script && windowOpenCall.exec(script);
  if (call) {
    const values = Array.from(call[1].matchAll(/'([^']*)'|"([^"]*)"/g), (match) => match[1] ?? match[2]);
    element.setAttribute(WINDOW_OPEN_ATTRIBUTE, JSON.stringify(values));
  }
}

function restrictFrame(frame: Element): void {
  const source = frame.getAttribute('src') ?? '';
  const url = URL.parse(source, location.href);
  if (!url || !/^https?:$/.test(url.protocol)) {
    frame.removeAttribute('src');
  }
  // A page of the app's own origin could read everything the app stores.
  const rights = url?.origin === location.origin ? frameRights : [...frameRights, 'allow-same-origin'];
  frame.setAttribute('sandbox', rights.join(' '));

  const features = (frame.getAttribute('allow') ?? '').split(';').map((feature) => feature.trim().split(/\s+/)[0]);
  frame.setAttribute('allow', features.filter((feature) => frameFeatures.test(feature)).join('; '));
}

/** Elements that a form knows by their id and name, in place of its own properties. */
const namedInForms = /^(?:button|fieldset|img|input|output|select|textarea)$/;
const emptyForm = document.createElement('form');

/** Properties of a form that only repeat its attributes. Nobody asks for them, but sites use these names for fields. */
const freeNames = /^(?:action|dir|id|lang|method|name|target|title)$/;

/** Some elements take the place of properties that the app asks of the page, or of the form around a text. */
function keepFromShadowing(element: Element): void {
  const kind = element.localName;
  if (kind === 'img' || kind === 'iframe') {
    // Only these two are known to the page itself, and only by their name.
    element.removeAttribute('name');
  }
  if (namedInForms.test(kind)) {
    for (const attribute of ['id', 'name']) {
      const name = element.getAttribute(attribute);
      if (name && name in emptyForm && !freeNames.test(name)) {
        element.removeAttribute(attribute);
      }
    }
  }
}

/** A fixed element would lie over the screen around the text, and could ask for a password there. */
function keepInPlace(element: Element): void {
  // Asked first: most elements have none, and reading one makes it.
  const style = element.hasAttribute('style') && (element as Partial<HTMLElement>).style;
  if (style && /fixed|sticky/i.test(style.position)) {
    style.removeProperty('position');
  }
}
