import { escapeHTML } from '@/singletons/escape';
import { hasHTMLTags, htmlToText, replaceNewLines } from './html';

/** Text made into paragraphs. A text that already has them comes back unchanged. */
export function formatHtmlLines(text: string): string {
  const isHtml = hasHTMLTags(text);
  const paragraph = text.includes('<p>') ? text : `<p>${text}</p>`;
  return isHtml ? paragraph : replaceNewLines(paragraph, '<br>');
}

/** Typed text as the HTML that sites keep and screens show. */
export function plainToHtml(text: string): string {
  return formatHtmlLines(escapeHTML(text));
}

/** One paragraph for each message that isn't empty. */
export function buildMessage(messages: readonly (string | undefined | null)[]): string {
  return messages
    .filter((message) => message)
    .map((message) => `<p>${message}</p>`)
    .join('');
}

/** Cut at the last space that fits, with "&hellip;" after it. */
export function shortenText(text: string, length: number): string {
  const cut = cutText(text, length);
  return cut === text ? text : `${cut}&hellip;`;
}

function cutText(text: string, length: number): string {
  if (text.length <= length) {
    return text;
  }
  const cut = text.slice(0, length);
  const lastSpace = cut.lastIndexOf(' ');
  return lastSpace > 0 ? cut.slice(0, lastSpace) : cut;
}

export function escapeForRegex(text: unknown): string {
  return typeof text === 'string' ? text.replace(/[-[\]{}()*+?.,\\^$|#\s]/g, '\\$&') : '';
}

/** Marks every place where the searched text stands, in any letter case. */
export function highlightText(text: unknown, searchText: string | undefined): string {
  return typeof text === 'string' ? markMatches(text, searchText, (piece) => piece) : '';
}

function markMatches(text: string, searchText: string | undefined, treat: (piece: string) => string): string {
  if (!searchText) {
    return treat(text);
  }
  // Split by a group: the pieces at odd places are the matches.
  return text
    .split(new RegExp(`(${escapeForRegex(searchText)})`, 'gi'))
    .map((piece, index) => (index % 2 ? `<span class="matchtext">${treat(piece)}</span>` : treat(piece)))
    .join('');
}

export interface PlainFormat {
  singleLine?: boolean;
  shortenLength?: number;
  highlight?: string;
}

/**
 * The text of some HTML, as HTML that shows exactly this text. It is cut and searched as the reader sees it and
 * escaped before any markup is added: what another user typed never becomes live.
 */
export function formatAsPlain(html: string, { singleLine, shortenLength, highlight }: PlainFormat): string {
  const text = htmlToText(html);
  const shown = shortenLength ? cutText(text, shortenLength) : text;
  const marked = markMatches(shown, highlight, escapeHTML);
  return replaceNewLines(marked, singleLine ? ' ' : '<br>') + (shown === text ? '' : '&hellip;');
}

export function ucFirst(text: string): string {
  const [first = ''] = text;
  return first.toUpperCase() + text.slice(first.length);
}

/** Made fit to be the name of a file or a folder. */
export function removeSpecialCharactersForFiles(text: unknown): string {
  return typeof text === 'string' ? text.replace(/[#:/?\\]+/g, '_') : '';
}
