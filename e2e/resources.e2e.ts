/*
 * Follows a signed-in student through activities of courses in a real browser. The longest journey
 * reads a book, a folder, a picture and a sound online, downloads each from its menu and then
 * reads the same things offline, with one routine for both passes. The other two sign in afresh
 * and look at how an external tool and a web page are opened.
 */
import { expect, test } from './fixtures.ts';
import { screen, startSignedIn, untilKept } from './steps.ts';

/** The course with an activity of every type. */
const COURSE = 20;

test('book, folder, picture and sound are read online, downloaded, and read without a network', async ({
  page,
  keptClient: client,
  site,
  context,
}) => {
  await startSignedIn(page, client, site);
  // The offline pass loads the app anew with each address, so the app's own files must be kept
  // before the network goes.
  await untilKept(page);

  const readAll = async (): Promise<void> => {
    await page.goto(`${client}/home/book/2050`);
    await expect(page.getByText('Look first, touch later')).toBeVisible();
    await page.getByRole('button', { name: 'Table of contents' }).click();
    await page.locator('ion-modal').getByText('Animals & their homes').click();
    const crab = page.getByRole('img', { name: 'A shore crab' });
    await expect(crab).toBeVisible();
    // An image element can be visible although its file never arrived. Its natural width stays 0
    // until the picture has been decoded.
    await expect.poll(() => crab.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);

    await page.goto(`${client}/home/folder/2030`);
    await page.getByText('Maps', { exact: true }).click();
    await expect(page.getByText('North bay.png')).toBeVisible();
    await page.getByText('Details', { exact: true }).click();
    await expect(page.getByText('Rock pools.png')).toBeVisible();
    // Leaves the inner folder again. Screens below the current one stay in the page, so the name
    // may be found twice and the last one counts.
    await page.goBack();
    await expect(page.getByText('North bay.png').last()).toBeVisible();

    await page.goto(`${client}/home/resource/2022`);
    const bay = page.getByRole('img', { name: 'bay.png' });
    await expect.poll(() => bay.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
    await page.goto(`${client}/home/resource/2023`);
    const gulls = page.locator('audio');
    await expect(gulls).toBeVisible();
    // The duration is NaN until the browser has read the start of the sound. NaN is not greater
    // than 1, so the poll goes on until then.
    await expect.poll(() => gulls.evaluate((player: HTMLAudioElement) => player.duration)).toBeGreaterThan(1);
  };
  await readAll();

  for (const address of ['book/2050', 'folder/2030', 'resource/2022', 'resource/2023']) {
    await page.goto(`${client}/home/${address}`);
    await page.getByRole('button', { name: 'More options' }).last().click();
    await page.locator('ion-popover').getByText('Download', { exact: true }).click();
    // The menu closes when all is there.
    await expect(page.locator('ion-popover')).toHaveCount(0);
  }
  // Cuts off the whole browser context, so even the addresses opened by readAll must be answered
  // from the device.
  await context.setOffline(true);
  await readAll();
});

test('an external tool opens in a window of its own, which knows the user and not the app', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/course/${COURSE}`);
  await page.getByText('Microscope in the lab').first().click();
  // Waiting begins before the click, because a window that opens at once would otherwise be
  // missed.
  const opening = page.waitForEvent('popup');
  await screen(page).getByRole('button', { name: 'Open the activity' }).click();
  const tool = await opening;
  await tool.waitForURL(/tools\/microscope/);
  // Without an opener the tool has no handle on the window of the app.
  expect(await tool.evaluate(() => window.opener === null)).toBe(true);
});

test('where the browser keeps packages from working, web pages of courses open in it', async ({
  page,
  client,
  site,
}) => {
  // For a private window, the host of packages is another site than this one.
  expect(new URL(client).hostname).toBe('localhost');
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/resource/2021`);
  await expect(page.getByRole('link', { name: 'Open in browser' })).toBeVisible();
});
