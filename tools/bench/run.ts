// Runs the benchmarks in a real browser and prints a line for each. Words on the command line choose some by name.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Uint8ArrayReader, Uint8ArrayWriter, ZipReader } from '@zip.js/zip.js';
import { chromium, type BrowserContext, type Page } from 'playwright';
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

// With profiles on the disk, as users have them: without one, each write to a file is a message to another process.
const temporary = await mkdtemp(join(tmpdir(), 'bench-'));
const [client, bench, empty] = await Promise.all([
  serveTimed('client'),
  serveFolder(join(dist, 'bench')),
  serveTimed('empty'),
]);
const site = await startDemoSite({ port: 0 });
// Each on a site of its own, and so in a new process at each start, as on a phone: one that is still there from the last
// start would have the code in memory.
const clientStart = client.url.replace('//localhost', '//client.localhost');
const emptyStart = empty.url.replace('//localhost', '//empty.localhost');

const firstScreen = 'opening the app until its first screen, against an empty app that reads one record first';
if (wanted(firstScreen)) {
  report(firstScreen, await compareStarts('new', 'screen', clientStart, emptyStart), 1.2);
}

const users = await openBrowser('users');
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

await users.close();
const signedInStart =
  'opening the app of a signed-in user until the main menu can be used, offline, against empty tabs with one record';
if (wanted(signedInStart)) {
  const window = await openBrowser('signed-in');
  await signIn(await window.newPage(), 'bench-start', clientStart);
  await window.close();
  report(signedInStart, await compareStarts('signed-in', 'tabs', clientStart, `${emptyStart}/tabs`), 1.3);
}

await Promise.all([client.stop(), bench.stop(), empty.stop(), site.close()]);
await rm(temporary, { recursive: true });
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

function openBrowser(profile: string): Promise<BrowserContext> {
  return chromium.launchPersistentContext(join(temporary, profile), { executablePath: process.env.CHROME_BIN });
}

/** A build whose page tells the window that opened it when it has started. */
async function serveTimed(name: string): ReturnType<typeof serveFolder> {
  const folder = join(temporary, name);
  await cp(join(dist, name), folder, { recursive: true });
  const page = await readFile(join(folder, 'index.html'), 'utf8');
  await writeFile(join(folder, 'index.html'), page.replace('<head>', `<head><script>(${tellStart})()</script>`));
  return serveFolder(folder);
}

/** Runs in the page. The name of its window says what it has to show. */
function tellStart(): void {
  const shown: Record<string, () => unknown> = {
    screen: () => {
      const pages = [...document.querySelectorAll<HTMLElement>('ion-router-outlet > .ion-page')];
      return pages.some((page) => !page.classList.contains('ion-page-invisible') && page.innerText.trim());
    },
    tabs: () => {
      const page = document.querySelector<HTMLElement>('ion-router-outlet[tabs] > .ion-page:not(.ion-page-invisible)');
      return page?.innerText.trim() && document.querySelectorAll('ion-tab-button.hydrated').length > 1;
    },
  };
  const { name, opener } = window;
  if (!opener || !(name in shown)) {
    return;
  }
  if (name === 'tabs') {
    // The app still comes from this machine: it only knows that there is no network.
    Object.defineProperty(navigator, 'onLine', { get: () => false });
  }
  const look = (): unknown =>
    shown[name]() ? opener.postMessage(performance.now(), '*') : requestAnimationFrame(look);
  look();
}

/**
 * In a browser that nothing is attached to: under a debugger it keeps no compiled code, and starts take three times as
 * long as people have them. A page of its own opens both in turns and hands in the times. The first starts don't count.
 */
async function compareStarts(profile: string, name: string, subject: string, reference: string): Promise<number> {
  const handedIn = Promise.withResolvers<[number[], number[]]>();
  const server = createServer(async (request, response) => {
    if (request.method === 'POST') {
      const sent = await request.setEncoding('utf8').toArray();
      handedIn.resolve(JSON.parse(sent.join('')));
    }
    const order = JSON.stringify([name, [subject, reference]]).slice(1, -1);
    response.writeHead(200, { 'content-type': 'text/html' }).end(`<script>(${openInTurns})(${order})</script>`);
  });
  // Another site than the apps', so that these run in processes of their own.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const chrome = spawn(process.env.CHROME_BIN || chromium.executablePath(), [
    ...['--headless', '--no-sandbox', '--no-first-run', '--disable-popup-blocking'],
    `--user-data-dir=${join(temporary, profile)}`,
    `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
  ]);
  chrome.once('exit', () => handedIn.reject(new Error('The browser ended before the apps had started.')));
  const [times, ofReference] = await handedIn.promise;
  chrome.kill();
  await once(chrome, 'exit');
  server.closeAllConnections();
  server.close();
  return median(times) / median(ofReference);
}

/** Runs in the page that opens the apps. */
async function openInTurns(name: string, urls: string[]): Promise<void> {
  const times: number[][] = urls.map(() => []);
  for (let round = 0; round < 15; round++) {
    for (const [index, url] of urls.entries()) {
      const told = new Promise<number>((resolve) => (onmessage = ({ data }) => resolve(data)));
      const app = open(url, name);
      const time = await told;
      // What the app does after its start must not run beside the next one.
      await new Promise((resolve) => setTimeout(resolve, 2000));
      app?.close();
      await new Promise((resolve) => setTimeout(resolve, 300));
      if (round >= 3) {
        times[index].push(time);
      }
    }
  }
  await fetch('/', { method: 'POST', body: JSON.stringify(times) });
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
  const address = clientStart;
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
    const enter = app.getByRole('button', { name: 'Open' });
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
  await window.getByRole('textbox', { name: 'Username' }).fill('student');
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
