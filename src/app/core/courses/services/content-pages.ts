import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreContentHost, CoreContentPublication } from '@/services/content-host';
import { CoreFilepool } from '@/services/filepool';
import { CoreSites } from '@/singletons/companions';

/**
 * Makes the web pages of a module available for `core-iframe`. Each file comes from the device, and is fetched first
 * when it is missing there: a page never sees an address of the site, which would hold the user's token.
 */
export function publishContents(
  contents: readonly CoreWSFileRecord[],
  component: string,
  cmId: number,
): CoreContentPublication {
  const siteId = CoreSites.instance.getCurrentSiteId();
  const files = new Map(contents.map((file) => [pathOfContent(file), file]));
  return CoreContentHost.instance.publish({
    getFile: async (path) => {
      const { fileurl = '', timemodified } = files.get(path) ?? {};
      if (!fileurl) {
        return undefined;
      }
      const pool = CoreFilepool.instance;
      return CoreContentHost.instance.readStored(
        await pool.downloadUrl(siteId, fileurl, false, component, cmId, timemodified ?? undefined),
      );
    },
  });
}

/** Where a file lies among those of its module: "img/map.png". */
export function pathOfContent({ filepath, filename }: CoreWSFileRecord): string {
  return `${filepath ?? '/'}${filename}`.slice(1);
}
