import { EMBEDDED_MARK } from '../url/site-files';

/** Before the name of an attribute: its address before it was replaced by one that works on this device. */
export const ORIGINAL = 'data-original-';

/**
 * The text with the plain addresses of site files. A token in a text that is sent would let every reader act as its
 * author.
 */
export function withoutTokens(html: string): string {
  return html
    .replace(/\/tokenpluginfile\.php\/[^/\s"'<>]+\//g, '/pluginfile.php/')
    .replace(
      /(\/pluginfile\.php[^?\s"'<>]*)\?((?:(?!&quot;)[^#\s"'<>)])*)/g,
      (address, file: string, query: string) => {
        const parameters = query.split(/&amp;|&/);
        const plain = parameters.filter((parameter) => !/^(token|offline)=/.test(parameter));
        if (plain.length === parameters.length) {
          return address;
        }
        return plain.length ? `${file}?${plain.join(query.includes('&amp;') ? '&amp;' : '&')}` : file;
      },
    )
    .replaceAll(EMBEDDED_MARK, '');
}

/** Other parts of the client mark replaced addresses in the same way: texts are copied from there. */
export function restoreAddresses(container: HTMLElement): void {
  for (const attribute of ['src', 'poster', 'href']) {
    for (const element of container.querySelectorAll(`[${ORIGINAL}${attribute}]`)) {
      copyAttribute(element, ORIGINAL + attribute, attribute);
      element.removeAttribute(ORIGINAL + attribute);
    }
  }
}

export function copyAttribute(element: Element, from: string, to: string): void {
  const value = element.getAttribute(from);
  if (value === null) {
    element.removeAttribute(to);
  } else {
    element.setAttribute(to, value);
  }
}

/** What is copied can be pasted anywhere, for everybody to read. */
export function keepTokensOutOfClipboard(): void {
  // The same listeners again change nothing.
  document.addEventListener('copy', copyPlainAddresses);
  document.addEventListener('cut', copyPlainAddresses);
}

function copyPlainAddresses(event: ClipboardEvent): void {
  const selection = getSelection();
  if (event.defaultPrevented || !event.clipboardData || !selection?.rangeCount) {
    return;
  }
  const range = selection.getRangeAt(0);
  // Where no picture is loaded: the site refuses them by their plain addresses.
  const copy = document.implementation.createHTMLDocument().body;
  copy.append(range.cloneContents());
  const shown = copy.innerHTML;
  restoreAddresses(copy);
  const html = withoutTokens(copy.innerHTML);
  if (html === shown) {
    return;
  }
  event.preventDefault();
  event.clipboardData.setData('text/html', html);
  event.clipboardData.setData('text/plain', selection.toString());
  if (event.type === 'cut') {
    document.execCommand('delete');
  }
}
