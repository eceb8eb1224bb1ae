/*
 * Checks that the app opens under bad conditions: offline, at an unknown address, on a network
 * that hangs or returns errors, and after pieces of its code were lost. For the network a small
 * server stands between browser and client, and two functions that the tests replace decide about
 * each request. Most of these tests load the app once, wait until its files are kept, and only
 * then disturb the network. The last two look at the language files.
 */
import { type Server, createServer, get } from 'node:http';
import type { AddressInfo } from 'node:net';
import { CONFIG } from '../src/app/singletons/config.ts';
import { expect, test } from './fixtures.ts';
import { screen, untilKept } from './steps.ts';

// The app keeps its files one by one, so that it doesn't hold up its user.
test.slow();
/**
 * Lengthens the wait of single expectations, whereas test.slow extends the time of the whole test.
 */
const patiently = expect.configure({ timeout: 40_000 });

test('the app opens without a network once it was there', async ({ page, context, keptClient: client }) => {
  await page.goto(client);
  await untilKept(page);
  const heading = screen(page).locator('ion-title');
  // The title can be there before its text, so a first letter is awaited before the text is
  // remembered for the comparison.
  await patiently(heading).toContainText(/\w/);
  const text = await heading.textContent();

  await context.setOffline(true);
  await page.reload();
  await patiently(heading).toHaveText(text!);
});

test('an address that leads nowhere opens the app all the same', async ({ page, client }) => {
  await page.goto(`${client}/an/old/bookmark`);
  await patiently(screen(page).locator('ion-title')).toContainText(/\w/);
});

test.describe('on a network that stops to answer', () => {
  /** Whether it answers a request for a path. */
  let answers: (path: string) => boolean;
  /** Whether it has only an error to offer for a path. */
  let fails: (path: string) => boolean;
  let network: Server;
  let address: string;

  test.beforeEach(async ({ keptClient: client }) => {
    answers = () => true;
    fails = () => false;
    // A request that neither fails nor is answered is left open without a word. That is harder on
    // the app than being offline, where the browser reports an error at once.
    network = createServer(({ url, headers }, response) => {
      if (fails(url!)) {
        response.writeHead(503).end('The host is being repaired');
      } else if (answers(url!)) {
        get(new URL(url!, client), { headers }, (answer) => {
          response.writeHead(answer.statusCode!, answer.headers);
          answer.pipe(response);
        });
      }
    });
    // Port 0 lets the system choose a free one. On localhost, browsers allow service workers
    // without https.
    await new Promise<void>((resolve) => network.listen(0, 'localhost', resolve));
    address = `http://localhost:${(network.address() as AddressInfo).port}`;
  });

  test.afterEach(() => {
    // Requests left unanswered keep their connections open, and the server would not finish
    // closing before they end.
    network.closeAllConnections();
    network.close();
  });

  test('the app opens all the same', async ({ page }) => {
    await page.goto(address);
    await untilKept(page);
    answers = () => false;
    await page.reload();
    await patiently(screen(page).locator('ion-title')).toContainText(/\w/);
  });

  test('the app also opens when its host has only an error to offer', async ({ page }) => {
    await page.goto(address);
    await untilKept(page);
    fails = () => true;
    await page.reload();
    await patiently(screen(page).locator('ion-title')).toContainText(/\w/);
  });

  test('the app opens although pieces of its code got lost on the way', async ({ page }) => {
    let loads = 0;
    page.on('request', (request) => (loads += request.isNavigationRequest() ? 1 : 0));
    // During the first navigation loads is 1 and every chunk gets an error. When the app then
    // loads itself again, loads becomes 2 and the chunks come through. The exact count below also
    // rules out a third load.
    fails = (path) => loads < 2 && path.startsWith('/chunk-');
    await page.goto(address);
    await patiently(screen(page).locator('ion-title')).toContainText(/\w/);
    expect(loads).toBe(2);
  });

  test('the app waits for nothing that it has already', async ({ page }) => {
    await page.goto(address);
    await untilKept(page);
    const asked: string[] = [];
    // The push returns the new length, which is at least 1, so each path is noted and answered as
    // well.
    answers = (path) => !!asked.push(path);
    await page.reload();
    await patiently(screen(page).locator('ion-title')).toContainText(/\w/);
    expect(asked.filter((path) => /^\/(assets|sqlite|chunk-|main-)/.test(path))).toEqual([]);
  });

  test('the page of a new version is not kept before its files', async ({ page }) => {
    await page.goto(address);
    await untilKept(page);

    const asked: string[] = [];
    // Only the list of files is answered. Other paths are noted, and the comma makes the result
    // false, so they hang.
    answers = (path) => path === '/app-files.json' || (asked.push(path), false);
    await page.evaluate(async () => {
      // As if the list that is kept were that of another version.
      await (await caches.open('app-shell')).delete('app-files.json');
      navigator.serviceWorker.controller?.postMessage({ keepApp: [] });
    });
    // As soon as something was asked for, the files are still hanging. If the page itself were
    // among the requests now, it could be kept without the files that it needs.
    await expect.poll(() => asked.length).toBeGreaterThan(0);
    expect(asked).not.toContain('/');
  });
});

test('the device keeps the texts of its language, and no others', async ({ browser, keptClient: client }) => {
  // The language belongs to the browser context, so the test makes one of its own and closes it at
  // the end.
  const context = await browser.newContext({ locale: 'de-DE' });
  // Browsers that a program drives get English.
  await context.addInitScript(() => Object.defineProperty(Navigator.prototype, 'webdriver', { get: () => false }));
  const page = await context.newPage();
  await page.goto(client);
  await untilKept(page);
  const kept = () =>
    page.evaluate(async () => {
      const requests = await (await caches.open('app-shell')).keys();
      // An address such as /assets/lang/de.json gives de. Other addresses give an empty list,
      // which flatMap drops.
      return requests.flatMap(({ url }) => /lang\/(.+)\.json/.exec(url)?.[1] ?? []).sort();
    });
  // English is kept besides the language of the device.
  await expect.poll(kept).toEqual(['de', 'en']);
  await context.close();
});

test('every language on offer has its texts, or at least its direction', async ({ request, client }) => {
  for (const code of Object.keys(CONFIG.languages)) {
    const table = await (await request.get(`${client}/assets/lang/${code}.json`)).json();
    // The code is passed as the message, so that a failure names its language.
    expect(table['core.thisdirection'], code).toMatch(/^(ltr|rtl)$/);
  }
});
