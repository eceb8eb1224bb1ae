/**
 * Plain text made safe to stand in HTML, in element content and in quoted attributes. This is the only escaping
 * function of the client.
 *
 * Without double encoding, the references that this function itself writes stay as they are.
 */
export function escapeHTML(text: unknown, doubleEncode = true): string {
  if (typeof text !== 'string') {
    return textOfOther(text);
  }
  return text
    .replace(doubleEncode ? /&/g : /&(?!(?:amp|lt|gt|quot|#039);)/g, '&amp;')
    .replace(/</g, '&lt;')
    .replace(/>/g, '&gt;')
    .replace(/"/g, '&quot;')
    .replace(/'/g, '&#039;');
}

/**
 * The reverse of escapeHTML. An escaped reference is decoded twice ("&amp;lt;" gives "<"): the ids of stored files
 * are made from texts decoded this way, so the result may never change. It is no protection: never show it as HTML.
 */
export function decodeHTML(text: unknown): string {
  if (typeof text !== 'string') {
    return textOfOther(text);
  }
  return text
    .replace(/&amp;/g, '&')
    .replace(/&lt;/g, '<')
    .replace(/&gt;/g, '>')
    .replace(/&quot;/g, '"')
    .replace(/&#039;/g, "'")
    .replace(/&nbsp;/g, ' ');
}

/** Like escapeHTML, but numeric references in the text keep their meaning. */
export function escapeKeepingReferences(text: unknown): string {
  return text ? escapeHTML(text).replace(/&amp;#(\d+|[xX][0-9a-fA-F]+);/g, '&#$1;') : '';
}

function textOfOther(value: unknown): string {
  return value === undefined || value === null || Number.isNaN(value) ? '' : String(value);
}
