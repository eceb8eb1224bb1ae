/*
 * Measures the file pool against the least work that gives a similar result. Every benchmark signs
 * in first, because the pool and the account's database are reached by the site id that comes out
 * of it. Two benchmarks send addresses through the download queue and compare that with a plain
 * loop of fetching and writing. The third fills the pool with records alone and compares asking
 * for their states with reading the table.
 */
import { CoreFilepool } from '@/services/filepool';
import { CoreInit, CoreSites } from '@/singletons/companions';
import { FILES_TABLE_NAME } from '@/services/filepool/database';
import { Benchmark, compare } from './benchmark';

/** Signs an account of the demo site in. */
async function signIn(address: string): Promise<string> {
  await CoreInit.instance.ready();
  const { siteUrl, token, privateToken } = await CoreSites.instance.getUserToken(address, 'student', 'school');
  return CoreSites.instance.newSite(siteUrl, token, privateToken);
}

/** An address of a file in the demo site's course for files. */
function fileUrl(site: string, folder: number, path: string): string {
  // The folder number is added to 20,000, so folder 1003 is found under 21003.
  return `${site}/webservice/pluginfile.php/${20_000 + folder}/mod_folder/content/0/${path}`;
}

/**
 * Every fourth file lies in one of five subfolders, the others at the top. Index 4 gives
 * set%204/small%20004.bin, index 5 gives small%20005.bin, and index 8 gives
 * set%203/small%20008.bin.
 */
const SMALL = Array.from(
  { length: 200 },
  (_, index) => `${index % 4 ? '' : `set%20${index % 5}/`}small%20${String(index).padStart(3, '0')}.bin`,
);

/** How much longer files take through the queue than in a bare loop that fetches and writes them. */
async function compareQueue(siteId: string, urls: readonly string[], rounds: number): Promise<number> {
  const pool = CoreFilepool.instance;
  const through = (): Promise<void> =>
    pool.addFilesToQueue(
      siteId,
      urls.map((fileurl) => ({ fileurl })),
    );
  const bare = async (): Promise<void> => {
    const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('bench', { create: true });
    const account = await CoreSites.instance.getSite(siteId);
    // Strictly one file after another: the next request starts when the file before is written and
    // closed.
    for (const [index, url] of urls.entries()) {
      const response = await fetch(await account.checkAndFixPluginfileURL(url));
      // The index serves as the name, so the subfolders in the addresses need no directories here,
      // and a later round writes over the same files.
      const file = await folder.getFileHandle(String(index), { create: true });
      // In pieces too: no file may be in memory as a whole.
      await response.body?.pipeTo(await file.createWritable());
    }
  };
  // The pool's files are invalidated as a step of the comparison, because the queue is to fetch
  // them again in the next round instead of finding them up to date.
  return compare(through, bare, rounds, () => pool.invalidateAllFiles(siteId, false), 1);
}

export const benchmarks: Benchmark[] = [
  {
    name: '200 small files through the queue, against a bare loop that fetches and writes them',
    atMost: 1.3,
    measure: async ({ site }) =>
      compareQueue(
        await signIn(site),
        SMALL.map((path) => fileUrl(site, 1003, path)),
        7,
      ),
  },
  {
    name: 'a file of 100 MB through the queue, against fetching and writing it',
    atMost: 1.3,
    measure: async ({ site }) => compareQueue(await signIn(site), [fileUrl(site, 1002, '100%20MB.bin')], 5),
  },
  {
    name: 'the states of 1,000 files at once, against one query of as many rows',
    atMost: 5,
    measure: async ({ site }) => {
      const siteId = await signIn(site);
      const db = await CoreSites.instance.getSiteDb(siteId);
      const pool = CoreFilepool.instance;
      const urls = Array.from({ length: 1000 }, (_, index) => fileUrl(site, 1003, `course/file%20${index}.pdf`));
      for (const url of urls) {
        // Only records are added here, with no download and no file behind them. They are not
        // stale, so they can stand for downloaded files.
        await pool.addFileToPool(siteId, pool.getFileIdByUrl(url), { url, stale: 0, path: 'a', extension: 'pdf' });
      }
      return compare(
        async () => {
          // All 1,000 questions are asked before the first answer is awaited, as a page with many
          // files would do.
          const states = await Promise.all(urls.map((url) => pool.getFileStateByUrl(siteId, url)));
          // Guards the measurement: a state that is found missing could be quicker to give than a
          // real one.
          if (states.some((state) => state !== 'downloaded')) throw new Error('Every file should be downloaded');
        },
        () => db.getRecords(FILES_TABLE_NAME),
      );
    },
  },
];
