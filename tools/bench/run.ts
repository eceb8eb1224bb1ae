// Runs the benchmarks in a real browser and prints a line for each. Words on the command line choose some by name.
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Uint8ArrayReader, Uint8ArrayWriter, ZipReader } from '@zip.js/zip.js';
import { chromium, type Browser, type BrowserContext, type Page } from 'playwright';
import { scorms } from '../../demo-site/school/activities/scorm.ts';
import { startDemoSite } from '../../demo-site/server.ts';
import { serveFolder } from '../serve.mjs';

const dist = join(import.meta.dirname, '..', '..', 'dist');
const words = process.argv.slice(2);
const wanted = (name: string): boolean => !words.length || words.some((word) => name.includes(word));
let missed = 0;

/** In milliseconds; rounds count from 0. */
type Measurement = (round: number) => Promise<number>;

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
const packages = 'opening a SCORM package of 300 files offline, against the same files from a static server';
if (wanted(packages)) {
  report(packages, await comparePackages(), 1.5);
}

const signedInStart =
  'opening the app of a signed-in user until the main menu can be used, offline, against empty tabs';
if (wanted(signedInStart)) {
  report(signedInStart, await compareSignedInStarts(users), 1.5);
}

await Promise.all([browser.close(), users.close()]);
await rm(profile, { recursive: true });
await Promise.all([client.stop(), bench.stop(), empty.stop(), site.close()]);
process.exit(missed ? 1 : 0);

/** How many times as long the first takes. In turns, and only after both have warmed up. */
async function compare(subject: Measurement, reference: Measurement): Promise<number> {
  const times: [number[], number[]] = [[], []];
  for (let round = 0; round < 12; round++) {
    for (const [index, measure] of [subject, reference].entries()) {
      const time = await measure(round);
      if (round >= 2) {
        times[index].push(time);
      }
    }
  }
  return median(times[0]) / median(times[1]);
}

/** Neither opens for the first time: what a browser keeps is kept. The first text on the screen ends it. */
async function compareStarts(chrome: Browser, subject: string, reference: string): Promise<number> {
  const startOf = async (url: string): Promise<Measurement> => {
    const context = await chrome.newContext();
    const first = await context.newPage();
    await first.goto(url);
    await firstScreenShown(first);
    await first.waitForTimeout(3000);
    await first.close();
    return () => timeUntil(firstScreenShown, context, url);
  };
  return compare(await startOf(subject), await startOf(reference));
}

/** The same in one window that has seen both before. The first tab shows its page, and another one can be tapped. */
async function compareSignedInStarts(window: BrowserContext): Promise<number> {
  const first = await window.newPage();
  await signIn(first, 'bench-start');
  await first.close();
  await takeNetworkAway(window);
  return compare(
    () => timeUntil(tabsShown, window, client.url),
    () => timeUntil(tabsShown, window, `${empty.url}/tabs`),
  );
}

/**
 * From the tap until the first page of the package has loaded. Its files lie packed on the device. Both open in a new tab
 * each time: browsers keep the pictures of earlier rounds, and hundreds of them slow down all else in their tab.
 */
async function comparePackages(): Promise<number> {
  const folder = await mkdtemp(join(tmpdir(), 'package-'));
  await unpackLights(join(folder, 'files'));
  const plain = await serveFolder(join(folder, 'files'));
  const window = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: process.env.CHROME_BIN,
  });

  // Two names of one site, as in a real deployment: browsers keep the storage of other sites from frames.
  const address = client.url.replace('//localhost', '//client.localhost');
  const first = await window.newPage();
  await signIn(first, 'bench-package', address);
  await first.close();

  const openInApp = async (round: number): Promise<number> => {
    if (round === 1) {
      // It was downloaded. From now on there is no network.
      await takeNetworkAway(window);
    }
    const app = await window.newPage();
    await app.goto(`${address}/home/scorm/2071`);
    const enter = app.getByRole('button', { name: 'Enter' });
    await enter.waitFor();
    await app.waitForTimeout(1000);
    const tapped = enter.evaluate(
      (button) =>
        new Promise<number>((resolve) =>
          button.addEventListener('click', () => resolve(performance.timeOrigin + performance.now())),
        ),
    );
    await enter.click();
    const time = (await timeOfLoad(app)) - (await tapped);
    await app.getByRole('button', { name: 'Back', exact: true }).last().click();
    await enter.waitFor();
    await app.close();
    return time;
  };
  const openPlain = async (): Promise<number> => {
    const page = await window.newPage();
    await page.goto(plain.url);
    const time = (await timeOfLoad(page)) - (await page.evaluate(() => performance.timeOrigin));
    await page.close();
    return time;
  };

  const ratio = await compare(openInApp, openPlain);
  await window.close();
  await plain.stop();
  await rm(folder, { recursive: true });
  return ratio;
}

/** The files of the package with 300 of them, as a web server would have them. */
async function unpackLights(folder: string): Promise<void> {
  const lights = scorms()[1].files?.[0].content();
  const bytes = Buffer.concat([...(lights?.read(0, lights.size) ?? [])]);
  for (const entry of await new ZipReader(new Uint8ArrayReader(bytes)).getEntries()) {
    if (!entry.directory) {
      await mkdir(join(folder, dirname(entry.filename)), { recursive: true });
      await writeFile(join(folder, entry.filename), await entry.getData(new Uint8ArrayWriter()));
    }
  }
}

/** When the page with the lights, alone or in a frame, had loaded all its files. */
async function timeOfLoad(window: Page): Promise<number> {
  for (const end = Date.now() + 60_000; Date.now() < end;) {
    for (const frame of window.frames()) {
      const time = await frame
        .evaluate(() => {
          const [{ loadEventEnd }] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
          return 'lightsShown' in window && loadEventEnd ? performance.timeOrigin + loadEventEnd : 0;
        })
        .catch(() => 0);
      if (time) {
        return time;
      }
    }
    await window.waitForTimeout(50);
  }
  throw new Error('The package did not load.');
}

async function signIn(window: Page, name: string, address = client.url): Promise<void> {
  await window.goto(`${address}/login/credentials?siteUrl=${encodeURIComponent(`${site.url}/demo/${name}`)}`);
  await window.getByRole('textbox', { name: 'User name' }).fill('student');
  await window.getByRole('textbox', { name: 'Password' }).fill('school');
  await window.getByRole('button', { name: 'Sign in', exact: true }).click();
  await window.waitForURL(/home/);
  await window.waitForTimeout(3000);
}

/** The apps still come from this machine: only what they know of the network is that there is none. */
async function takeNetworkAway(window: BrowserContext): Promise<void> {
  await window.addInitScript(() => Object.defineProperty(navigator, 'onLine', { get: () => false }));
  await window.route(`${site.url}/**`, (route) => route.abort());
}

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)];
}

/** Opens an address on a page of its own. In milliseconds from its start. */
async function timeUntil(
  shown: (page: Page) => Promise<unknown>,
  window: BrowserContext,
  url: string,
): Promise<number> {
  const start = await window.newPage();
  await start.goto(url, { waitUntil: 'commit' });
  await shown(start);
  const time = await start.evaluate(() => performance.now());
  await start.close();
  return time;
}

async function firstScreenShown(window: Page): Promise<void> {
  await window.waitForFunction(() => {
    const pages = [...document.querySelectorAll<HTMLElement>('ion-router-outlet > .ion-page')];
    return pages.some((shown) => !shown.classList.contains('ion-page-invisible') && shown.innerText.trim());
  });
}

async function tabsShown(window: Page): Promise<void> {
  await window.waitForFunction(() => {
    const shown = document.querySelector<HTMLElement>('ion-router-outlet[tabs] > .ion-page:not(.ion-page-invisible)');
    return shown?.innerText.trim() && document.querySelectorAll('ion-tab-button.hydrated').length > 1;
  });
}
