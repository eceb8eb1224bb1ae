import type { CoreWSFileRecord } from '@/classes/ws-file';
import { safeDecodeURIComponent } from './uri';

/** What a site writes in place of the address of the files that a text embeds. */
const placeholder = '@@PLUGINFILE@@';

/** The address that stands behind the placeholder in a text with these files. */
export function getTextPluginfileUrl(files: readonly CoreWSFileRecord[] | undefined): string | undefined {
  const url = files?.[0]?.fileurl;
  return url === undefined ? undefined : withoutFolder(withoutLastPart(url), files?.[0].filepath);
}

function withoutLastPart(url: string): string {
  const end = Math.max(url.lastIndexOf('/'), url.lastIndexOf('%2F'));
  return url.slice(0, Math.max(end, 0));
}

/** The first file can lie in a folder of the text's files; the placeholder stands for the address above it. */
function withoutFolder(url: string, filepath = '/'): string {
  const folder = filepath.replace(/\/+$/, '');
  // Compared decoded: sites encode more characters than a browser does, parentheses for one.
  return safeDecodeURIComponent(url).endsWith(folder) ? folder.split('/').slice(1).reduce(withoutLastPart, url) : url;
}

export function replacePluginfileUrls<T>(text: T, files: readonly CoreWSFileRecord[] | undefined): T | string {
  const url = getTextPluginfileUrl(files);
  return typeof text === 'string' && url ? text.replaceAll(placeholder, () => url) : text;
}

/** The reverse of replacePluginfileUrls, for a text that goes back to the site. */
export function restorePluginfileUrls<T>(text: T, files: readonly CoreWSFileRecord[] | undefined): T | string {
  const url = getTextPluginfileUrl(files);
  return typeof text === 'string' && url ? text.replaceAll(url, placeholder) : text;
}
