// The content of a template belongs to a document of its own: no script in it runs, and nothing it names is fetched.
let parser: HTMLTemplateElement | undefined;

/** The HTML inside a new div that is in no page. Clean it before it gets into one. */
export function convertToElement(html: string): HTMLElement {
  parser ??= document.createElement('template');
  parser.innerHTML = `<div>${html}</div>`;
  return parser.content.firstElementChild as HTMLElement;
}

/** The text of some HTML: references decoded, markup gone. */
export function decodeHTMLEntities(text: string): string {
  // Most names have none, and a course has hundreds of names.
  return /[<&\r\0]/.test(text) ? (convertToElement(text).textContent ?? '') : text;
}

/** Whether the HTML shows nothing. White space counts as text. */
export function htmlIsBlank(content: string | undefined | null): boolean {
  if (!content) {
    return true;
  }
  const element = convertToElement(content);
  return element.textContent === '' && !element.querySelector('img, object, hr');
}

export function hasHTMLTags(text: string | undefined | null): boolean {
  return !!text && /<[a-zA-Z][^>]*>/.test(text);
}

const lineBreak = /\r\n|\r|\n/g;

/** The text of some HTML, with its line breaks. It is plain text: escape it before it goes into HTML. */
export function htmlToText(html: string): string {
  return decodeHTMLEntities(html.replace(/<[^>]+>/g, ''));
}

/**
 * Site HTML reduced to its text, in one line or with "<br>" between the lines. References are decoded, so the result
 * can hold "<" and "&" that somebody typed: it isn't safe as HTML. For that use `formatText`.
 */
export function cleanTags<T>(text: T, singleLine?: boolean): T | string {
  return typeof text === 'string' && text ? replaceNewLines(htmlToText(text), singleLine ? ' ' : '<br>') : text;
}

export function replaceNewLines(text: unknown, newValue: string): string {
  return typeof text === 'string' ? text.replace(lineBreak, () => newValue) : '';
}

// What the browser starts on a new line.
const blockTags = new Set(
  (
    'address article aside blockquote br details dialog dd div dl dt fieldset figcaption figure footer form ' +
    'h1 h2 h3 h4 h5 h6 header hgroup hr li main nav ol p pre section table ul'
  ).split(' '),
);

/** Counts as the site does, so that both show the same number. Text without spaces is one word. */
export function countWords(text: unknown): number {
  if (typeof text !== 'string') {
    return 0;
  }
  const separated = text
    .replace(/<script[^>]*>[\s\S]*?<\/script>/gi, '')
    .replace(/<(?:\/ *)?([a-zA-Z0-9]+)[^>]*>/g, (_, tag: string) => (blockTags.has(tag) ? ' ' : ''));
  return decodeHTMLEntities(separated).replace(/_/g, ' ').match(/\S+/g)?.length ?? 0;
}
