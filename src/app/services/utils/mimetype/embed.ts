import { escapeHTML } from '@/singletons/escape';

/** HTML that shows a picture, or plays sound or video. */
export function embedMarkup(embedType: string | undefined, path: string, filename: string, mimetype: string): string {
  const src = escapeHTML(path);
  switch (embedType) {
    case 'image':
      return `<img src="${src}">`;
    case 'audio':
    case 'video':
      return (
        `<${embedType} controls title="${escapeHTML(filename)}" src="${src}">` +
        `<source src="${src}" type="${escapeHTML(mimetype)}"></${embedType}>`
      );
    default:
      return '';
  }
}

/** Who can't see an embedded picture hears its name. */
export function withName(html: string, name: string): string {
  return html.replace(/^<img /, () => `<img alt="${escapeHTML(name)}" `);
}
