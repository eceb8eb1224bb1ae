import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { untilKept } from './steps.ts';

/** What the app shows to the tool that drives it. */
interface Driven {
  appProvider: {
    isOnline(): boolean;
    getDB(): {
      execute(sql: string): Promise<{ rows: { length: number; item(index: number): Record<string, unknown> } }>;
      executeBatch(statements: [string, unknown[]][]): Promise<unknown>;
    };
  };
}

const PARTS = 25;

async function open(page: Page, client: string): Promise<void> {
  await page.goto(client);
  await page.waitForFunction(() => 'appProvider' in window);
}

test('whatever moment the page dies at, stored rows are whole and none that was confirmed is missing', async ({
  context,
  client,
}) => {
  const confirmed: number[] = [];

  for (let life = 0; life < 12; life++) {
    const page = await context.newPage();
    await open(page, client);

    const stored = await page.evaluate(async () => {
      const db = (window as unknown as Driven).appProvider.getDB();
      await db.execute('CREATE TABLE IF NOT EXISTS e2e_answers (batch INTEGER, part INTEGER, text TEXT)');
      const { rows } = await db.execute('SELECT batch, COUNT(*) AS parts FROM e2e_answers GROUP BY batch');
      return Array.from({ length: rows.length }, (_, index) => rows.item(index));
    });
    expect(stored.filter(({ parts }) => parts !== PARTS)).toEqual([]);
    const batches = new Set(stored.map(({ batch }) => batch));
    expect(confirmed.filter((batch) => !batches.has(batch))).toEqual([]);

    await page.exposeFunction('confirm_batch', (batch: number) => void confirmed.push(batch));
    await page.evaluate(
      ([life, parts]) => {
        const db = (window as unknown as Driven).appProvider.getDB();
        const tell = (window as unknown as { confirm_batch(batch: number): void }).confirm_batch;
        const write = async (batch: number): Promise<void> => {
          const insert = 'INSERT INTO e2e_answers VALUES (?, ?, ?)';
          const text = 'Nobody wants to write this twice. '.repeat(50);
          await db.executeBatch(Array.from({ length: parts }, (_, part) => [insert, [batch, part, text]]));
          tell(batch);
          void write(batch + 1);
        };
        void write(life * 1_000_000);
      },
      [life, PARTS],
    );

    const before = confirmed.length;
    await expect.poll(() => confirmed.length, { intervals: [5] }).toBeGreaterThan(before);
    await page.waitForTimeout(life * 7);
    // The process of the page ends at once, as when the device kills the app.
    const session = await context.newCDPSession(page);
    const crashed = page.waitForEvent('crash');
    // Nobody is left to answer it.
    void session.send('Page.crash').catch(() => undefined);
    await crashed;
    await page.close();
  }
});

test('a second tab says that the app is open elsewhere, and can take over', async ({ context, client }) => {
  const notice = (page: Page) => page.getByRole('dialog', { name: 'The app is open in another tab' });
  const [first, second] = [await context.newPage(), await context.newPage()];
  await open(first, client);
  await first.evaluate(() => (window as unknown as Driven).appProvider.getDB().execute('SELECT 1'));

  await second.goto(client);
  await expect(notice(second)).toBeVisible();
  await notice(second).getByRole('button', { name: 'Use it here' }).click();
  await expect(notice(second)).toBeHidden();
  await second.evaluate(() => (window as unknown as Driven).appProvider.getDB().execute('SELECT 1'));

  await expect(notice(first)).toBeVisible();
  // What it was sending would arrive twice.
  await expect.poll(() => first.evaluate(() => (window as unknown as Driven).appProvider.isOnline())).toBe(false);
  await notice(first).getByRole('button', { name: 'Use it here' }).click();
  await expect(notice(second)).toBeVisible();
  await expect(notice(first)).toBeHidden();
  await first.evaluate(() => (window as unknown as Driven).appProvider.getDB().execute('SELECT 1'));
});

test('on a full device the app says so, and opens once there is room', async ({ context, client }) => {
  const first = await context.newPage();
  await open(first, client);
  await first.evaluate(() => (window as unknown as Driven).appProvider.getDB().execute('SELECT 1'));
  await first.close();

  const page = await context.newPage();
  const device = await context.newCDPSession(page);
  await device.send('Storage.overrideQuotaForOrigin', { origin: client, quotaSize: 1 });
  await page.goto(client);
  const notice = page.getByRole('dialog', { name: 'Your device is full' });
  await expect(notice).toBeVisible();

  await device.send('Storage.overrideQuotaForOrigin', { origin: client });
  await notice.getByRole('button', { name: 'Try again' }).click();
  await expect(notice).toBeHidden();
  await page.evaluate(() => (window as unknown as Driven).appProvider.getDB().execute('SELECT 1'));
});

test('on a device that has become full there is still room for what people write', async ({
  page,
  context,
  keptClient: client,
}) => {
  await open(page, client);
  await page.evaluate(async () => {
    const db = (window as unknown as Driven).appProvider.getDB();
    await db.execute('CREATE TABLE e2e_letters (text TEXT)');
  });
  await untilKept(page);
  const reserve = () =>
    page.evaluate(async () => {
      const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('databases');
      return (await (await folder.getFileHandle('reserve')).getFile()).size;
    });
  await expect.poll(reserve).toBeGreaterThan(0);
  const { usage } = await page.evaluate(() => navigator.storage.estimate());
  const device = await context.newCDPSession(page);
  await device.send('Storage.overrideQuotaForOrigin', { origin: client, quotaSize: usage });

  await page.evaluate(async () => {
    const db = (window as unknown as Driven).appProvider.getDB();
    for (let letter = 0; letter < 100; letter++) {
      await db.executeBatch([['INSERT INTO e2e_letters VALUES (?)', ['Dear Maya, '.repeat(2000)]]]);
    }
  });

  await open(page, client);
  const letters = await page.evaluate(async () => {
    const db = (window as unknown as Driven).appProvider.getDB();
    return (await db.execute('SELECT text FROM e2e_letters')).rows.length;
  });
  expect(letters).toBe(100);
});
