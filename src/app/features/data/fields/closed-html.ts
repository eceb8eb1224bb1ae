/** What stands in them isn't read as elements, by some browsers or in some places. */
const RAW = 'iframe, noembed, noframes, noscript, plaintext, script, style, template, textarea, title, xmp';

/**
 * The same HTML with all of its elements closed: what a person has written takes nothing of the text around it into
 * itself. It is as unsafe as before.
 */
export function closeElements(html: string): string {
  if (!html.includes('<')) {
    return html;
  }
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html');
  for (const element of body.querySelectorAll(RAW)) {
    if (element.localName === 'plaintext') {
      // Nothing could end it.
      element.replaceWith(...element.childNodes);
    } else {
      element.replaceChildren();
    }
  }
  return body.innerHTML;
}
