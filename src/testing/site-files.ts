import type { DemoSite } from './demo-site';

/** The folders of the demo site's course for files, by activity. */
export const SiteFolder = {
  AWKWARD_NAMES: 1000,
  ARCHIVES: 1001,
  SIZES: 1002,
  SMALL_FILES: 1003,
  RICH_PAGE: 1004,
} as const;

/** The record of a file in a folder activity of the demo site. */
export function siteFile(site: Pick<DemoSite, 'url'>, activityId: number, filename: string, filepath = '/') {
  const names = [...filepath.split('/').filter(Boolean), filename].map(encodeURIComponent).join('/');
  const component = activityId === SiteFolder.RICH_PAGE ? 'mod_page' : 'mod_folder';
  return {
    filename,
    filepath,
    fileurl: `${site.url}/webservice/pluginfile.php/${20_000 + activityId}/${component}/content/0/${names}`,
    timemodified: 1,
  };
}

/** The 200 small files of the demo site, in some folders. */
export function smallFiles(site: DemoSite) {
  return Array.from({ length: 200 }, (_, index) =>
    siteFile(
      site,
      SiteFolder.SMALL_FILES,
      `small ${String(index).padStart(3, '0')}.bin`,
      index % 4 ? '/' : `/set ${index % 5}/`,
    ),
  );
}

/** Fails at the first byte that differs from what the site made for this seed. */
export async function expectPattern(content: Blob, size: number, seed: number): Promise<void> {
  expect(content.size).toBe(size);
  const piece = 4 * 1024 * 1024;
  for (let start = 0; start < size; start += piece) {
    const bytes = new Uint8Array(await content.slice(start, start + piece).arrayBuffer());
    const words = new Uint32Array(Math.ceil(bytes.length / 4)).map((_, index) =>
      Math.imul(start / 4 + index + seed, 2654435761),
    );
    const wrong = bytes.findIndex((byte, index) => byte !== ((words[index >> 2] >>> (8 * (index & 3))) & 255));
    expect(wrong, `the first wrong byte from ${start} on`).toBe(-1);
  }
}
