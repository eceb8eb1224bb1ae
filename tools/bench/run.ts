// Runs the benchmarks in a real browser and prints a line for each. Words on the command line choose some by name.
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Browser, type BrowserContext, type Page } from 'playwright';
import { startDemoSite } from '../../demo-site/server.ts';
import { serveFolder } from '../serve.mjs';

const dist = join(import.meta.dirname, '..', '..', 'dist');
const words = process.argv.slice(2);
const wanted = (name: string): boolean => !words.length || words.some((word) => name.includes(word));
let missed = 0;

function report(name: string, value: number, atMost: number): void {
  missed += value > atMost ? 1 : 0;
  console.log(
    `${value > atMost ? 'TOO MUCH' : 'ok      '} ${value.toFixed(2).padStart(7)} (at most ${atMost})  ${name}`,
  );
}

const browser = await chromium.launch({ executablePath: process.env.CHROME_BIN });
const [client, bench, empty] = await Promise.all(
  ['client', 'bench', 'empty'].map((name) => serveFolder(join(dist, name))),
);
const site = await startDemoSite({ port: 0 });

const firstScreen = 'opening the app until its first screen, against an empty app of the same framework';
if (wanted(firstScreen)) {
  report(firstScreen, await compareStarts(browser, client.url, empty.url), 1.5);
}

// With a profile on the disk, as users have it: without one, each write to a file is a message to another process.
const profile = await mkdtemp(join(tmpdir(), 'bench-'));
const users = await chromium.launchPersistentContext(profile, { executablePath: process.env.CHROME_BIN });
const page = await users.newPage();
await page.goto(bench.url);
await page.waitForFunction(() => 'benchmarks' in window);
const list = (await page.evaluate('benchmarks.list()')) as { name: string; atMost: number }[];
for (const [index, { name, atMost }] of list.entries()) {
  if (wanted(name)) {
    const context = { site: `${site.url}/demo/bench-${index}` };
    const value = await page.evaluate(`benchmarks.run(${index}, ${JSON.stringify(context)})`);
    report(name, value as number, atMost);
  }
}

await page.close();
const signedInStart =
  'opening the app of a signed-in user until the main menu can be used, offline, against empty tabs';
if (wanted(signedInStart)) {
  report(signedInStart, await compareSignedInStarts(users), 1.5);
}

await Promise.all([browser.close(), users.close()]);
await rm(profile, { recursive: true });
await Promise.all([client.stop(), bench.stop(), empty.stop(), site.close()]);
process.exit(missed ? 1 : 0);

/** Both open in turns, not for the first time: what a browser keeps is kept. The first text on the screen ends it. */
async function compareStarts(chrome: Browser, subject: string, reference: string): Promise<number> {
  const times: Record<string, number[]> = { [subject]: [], [reference]: [] };
  const contexts = new Map<string, BrowserContext>();
  for (const url of [subject, reference]) {
    contexts.set(url, await chrome.newContext());
    const first = await contexts.get(url)!.newPage();
    await first.goto(url);
    await firstScreenShown(first);
    await first.waitForTimeout(3000);
    await first.close();
  }
  for (let round = 0; round < 12; round++) {
    for (const url of [subject, reference]) {
      const window = await contexts.get(url)!.newPage();
      await window.goto(url, { waitUntil: 'commit' });
      await firstScreenShown(window);
      if (round >= 2) {
        times[url].push(await window.evaluate(() => performance.now()));
      }
      await window.close();
    }
  }
  return median(times[subject]) / median(times[reference]);
}

/** The same in one window that has seen both before. The first tab shows its page, and another one can be tapped. */
async function compareSignedInStarts(window: BrowserContext): Promise<number> {
  const first = await window.newPage();
  await first.goto(`${client.url}/login/credentials?siteUrl=${encodeURIComponent(`${site.url}/demo/bench-start`)}`);
  await first.getByRole('textbox', { name: 'User name' }).fill('student');
  await first.getByRole('textbox', { name: 'Password' }).fill('school');
  await first.getByRole('button', { name: 'Sign in', exact: true }).click();
  await first.waitForURL(/home/);
  await first.waitForTimeout(3000);
  await first.close();

  // Both apps still come from this machine: only what they know of the network is that there is none.
  await window.addInitScript(() => Object.defineProperty(navigator, 'onLine', { get: () => false }));
  await window.route(`${site.url}/**`, (route) => route.abort());

  const times: [number[], number[]] = [[], []];
  for (let round = 0; round < 12; round++) {
    for (const [index, url] of [client.url, `${empty.url}/tabs`].entries()) {
      const start = await window.newPage();
      await start.goto(url, { waitUntil: 'commit' });
      await start.waitForFunction(() => {
        const shown = document.querySelector<HTMLElement>(
          'ion-router-outlet[tabs] > .ion-page:not(.ion-page-invisible)',
        );
        return shown?.innerText.trim() && document.querySelectorAll('ion-tab-button.hydrated').length > 1;
      });
      if (round >= 2) {
        times[index].push(await start.evaluate(() => performance.now()));
      }
      await start.close();
    }
  }
  return median(times[0]) / median(times[1]);
}

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)];
}

async function firstScreenShown(window: Page): Promise<void> {
  await window.waitForFunction(() => {
    const pages = [...document.querySelectorAll<HTMLElement>('ion-router-outlet > .ion-page')];
    return pages.some((shown) => !shown.classList.contains('ion-page-invisible') && shown.innerText.trim());
  });
}
