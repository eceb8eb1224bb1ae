/*
 * Makes stored HTML ready for one visitor. `show` fills in the site's address, then keeps one
 * language if the visit asks for that, then turns file placeholders into addresses.
 */
import { areaPath } from './files.ts';
import type { FileArea } from './files.ts';
import type { Visit } from './registry.ts';

/** Keeps one language of texts that are written in several. */
export function filterLanguages(html: string, lang: string): string {
  // Only two or more neighbouring spans form a block; a single one stays as it is.
  const blocks = /(?:<span lang="[\w-]+" class="multilang">[^]*?<\/span>\s*){2,}/g;
  return html.replace(blocks, (block) => {
    const texts = new Map(
      [...block.matchAll(/<span lang="([\w-]+)" class="multilang">([^]*?)<\/span>/g)].map(([, code, text]) => [
        code,
        text,
      ]),
    );
    // With English and German at hand, a visitor with "fr" gets the English text. Without English,
    // the first one is used.
    return texts.get(lang) ?? texts.get('en') ?? [...texts.values()][0];
  });
}

/** A text as this visitor gets it. */
export function show(visit: Visit, html: string, area?: FileArea): string {
  const named = html.replaceAll('{site}', visit.root);
  const filtered = visit.filter ? filterLanguages(named, visit.lang) : named;
  // Without an area there is nothing to point to, so the placeholder stays.
  if (!area || !visit.fileUrls) return filtered;
  return filtered.replaceAll(
    '@@PLUGINFILE@@',
    `${visit.root}/webservice/pluginfile.php${areaPath(visit.world.files.current(area))}`,
  );
}
