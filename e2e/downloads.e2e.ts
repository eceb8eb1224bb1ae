/*
 * Puts 200 download jobs straight into the database of the app, ends the app six times while it
 * works through them, and then compares what is stored with what was to be fetched. Node signs in
 * by itself and hands over the account as a database row, so no sign-in screen takes part. The
 * profile on the disk carries the queue and the files from one life of the app to the next. The
 * expected digests are worked out in Node from the same sizes and seeds, the others in the page.
 */
import { createHash } from 'node:crypto';
import { chromium, type Page } from '@playwright/test';
import { pattern } from '../demo-site/content.ts';
import { expect, test } from './fixtures.ts';

/** What the app shows to the tool that drives it. */
interface Driven {
  appProvider: {
    getDB(): {
      insertRecords(table: string, records: object[]): Promise<void>;
      countRecords(table: string): Promise<number>;
    };
  };
}

const QUEUE = 'filepool_files_queue';
const SITE_ID = 'journey';

/** As the demo site makes them: name, folder, size and seed. */
const files = Array.from({ length: 200 }, (_, index) => ({
  name: `small ${String(index).padStart(3, '0')}`,
  folder: index % 4 ? '' : `set ${index % 5}/`,
  size: 100 + ((index * 997) % 20_000),
  seed: 1000 + index,
}));

async function open(page: Page, client: string): Promise<void> {
  await page.goto(client);
  await page.waitForFunction(() => 'appProvider' in window);
}

/**
 * The function given to evaluate runs in the page and sees nothing of this module, so the name of
 * the table travels as an argument.
 */
const waiting = (page: Page): Promise<number> =>
  page.evaluate((table) => (window as unknown as Driven).appProvider.getDB().countRecords(table), QUEUE);

test('downloads go on wherever the app was killed, and every file is whole', async ({ client, site }, info) => {
  // With a profile on the disk, as users have it: stored files go other ways without one.
  const context = await chromium.launchPersistentContext(info.outputPath('profile'), info.project.use.launchOptions);

  const body = new URLSearchParams({ username: 'student', password: 'school', service: 'tavlin_mobile_app' });
  const account = await (await fetch(`${site}/login/token.php`, { method: 'POST', body })).json();
  const call = new URLSearchParams({ wstoken: account.token, wsfunction: 'core_webservice_get_site_info' });
  const answer = await fetch(`${site}/webservice/rest/server.php?tavlinwsrestformat=json`, {
    method: 'POST',
    body: call,
  });
  const stored = { id: SITE_ID, siteUrl: site, token: account.token, info: await answer.text(), loggedOut: 0 };

  // Index 4 gives the path 'set 4/small 004', of which encodeURI makes 'set%204/small%20004': it
  // leaves the slash alone. The file id is the name without its folder, so names have to differ
  // across folders.
  const rows = files.map(({ name, folder }, index) => ({
    siteId: SITE_ID,
    fileId: name,
    url: `${site}/webservice/pluginfile.php/21003/mod_folder/content/0/${encodeURI(folder + name)}.bin`,
    added: index,
    priority: 0,
    isexternalfile: 0,
    links: '[{"component":"mod_folder","componentId":1003}]',
  }));

  let page = await context.newPage();
  await open(page, client);
  // The tables are made at the first start.
  await expect(async () => expect(await waiting(page)).toBe(0)).toPass();
  await page.evaluate(
    async ([queue, stored, rows]) => {
      const db = (window as unknown as Driven).appProvider.getDB();
      await db.insertRecords('sites_2', [stored]);
      await db.insertRecords(queue, rows);
    },
    [QUEUE, stored, rows] as const,
  );

  // After how many files each life of the app ends; the last one may finish.
  const deaths = Array.from({ length: 6 }, () => Math.floor(Math.random() * (files.length - 5))).sort((a, b) => a - b);
  // The numbers lie between 0 and 194 and rise, because the queue only gets shorter: after a death
  // at 150 a later goal of 40 would be met at once. With 150 the wait ends when at most 50 rows
  // are left, with the final 200 when none is.
  for (const [life, death] of [...deaths, files.length].entries()) {
    await page.close();
    page = await context.newPage();
    await open(page, client);
    const left = expect.poll(() => waiting(page), { intervals: [5], timeout: 120_000, message: `killed at ${deaths}` });
    await left.toBeLessThanOrEqual(files.length - death);
    await page.waitForTimeout(Math.random() * 50);
    // Every second time the user just closes the app.
    if (death < files.length && life % 2) {
      // Lives 1, 3 and 5 crash here; lives 0, 2 and 4 end at the close on top of the loop.
      const session = await context.newCDPSession(page);
      // Listening starts before the command goes out, or the event could pass unheard.
      const crashed = page.waitForEvent('crash');
      // Nobody is left to answer it.
      void session.send('Page.crash').catch(() => undefined);
      await crashed;
    }
  }

  const found = await page.evaluate(
    async ([names, siteId]) => {
      const digests: string[] = [];
      for (const name of names) {
        const response = await fetch(`device/sites/${siteId}/filepool/${encodeURIComponent(name)}.bin`);
        const digest = await crypto.subtle.digest('SHA-256', await response.arrayBuffer());
        digests.push(Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join(''));
      }
      return digests;
    },
    [files.map(({ name }) => name), SITE_ID] as const,
  );
  // No half file stays behind either.
  const left = await page.evaluate(async (siteId) => {
    let folder = await navigator.storage.getDirectory();
    for (const name of ['files', 'sites', siteId, 'filepool']) {
      folder = await folder.getDirectoryHandle(name);
    }
    const names = [];
    for await (const name of folder.keys()) {
      // The app also keeps the user's picture.
      if (name.startsWith('small')) {
        names.push(name);
      }
    }
    // A folder gives its names in no promised order. Three digits in each name make the order of
    // the text that of the index.
    return names.sort();
  }, SITE_ID);
  await context.close();
  expect(left).toEqual(files.map(({ name }) => `${name}.bin`));
  expect(found).toEqual(files.map(({ size, seed }) => digest(size, seed)));
});

function digest(size: number, seed: number): string {
  const hash = createHash('sha256');
  for (const bytes of pattern(size, seed).read(0, size)) {
    hash.update(bytes);
  }
  return hash.digest('hex');
}
