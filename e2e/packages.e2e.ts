/*
 * Opens learning packages in the signed-in app and checks what survives without a network and what
 * a package can reach. Both fixtures are moved to a second host name of the site before a test
 * gets them. The tests that go offline use `keptClient` and wait for `untilKept` before they cut
 * the connection. Packages are looked at through nested frames, two deep for plain pages and three
 * for a SCO. What reached the site is read from its list of requests, not from the page.
 */
import type { FrameLocator, Page } from '@playwright/test';
import { expect, test as base } from './fixtures.ts';
import { control, screen, startSignedIn, untilKept } from './steps.ts';

// Two names of one site, as in a real deployment. Private windows refuse frames of other sites their storage.
const test = base.extend({
  // The string form of `replace` changes just the first match, so the port and anything after it
  // stay. An address without `//localhost` passes unchanged.
  client: async ({ client }, use) => use(client.replace('//localhost', '//client.localhost')),
  keptClient: async ({ keptClient }, use) => use(keptClient.replace('//localhost', '//client.localhost')),
});

// As browsers are: a page that nobody has touched opens no window, and doesn't lead the one around it away. A trace
// touches every page.
test.use({
  launchOptions: { executablePath: process.env.CHROME_BIN, ignoreDefaultArgs: ['--disable-popup-blocking'] },
  trace: 'off',
});

test('pages of packages open with their files, also without a network', async ({
  page,
  keptClient: client,
  site,
  context,
}) => {
  await startSignedIn(page, client, site);
  await untilKept(page);
  // A frame locator looks nothing up until it is used, and does so anew each time. That is why one
  // constant holds through every `goto` below.
  const shown = page.frameLocator('core-iframe iframe').frameLocator('iframe');

  // Runs twice, first with a network and then without. Each part begins with a `goto`, so the
  // second run doesn't depend on where the first one ended.
  const readAll = async (): Promise<void> => {
    await page.goto(`${client}/home/imscp/2060`);
    await expect(shown.getByText('The rabbit comes out of its hole.')).toBeVisible();
    const rope = shown.getByRole('img', { name: 'A rope' });
    // A broken image can be visible too, but its natural width is 0. A greater width shows that
    // the file itself arrived and was decoded.
    await expect.poll(() => rope.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
    await screen(page).getByRole('button', { name: 'Next' }).click();
    await expect(shown.getByText('Twice around the post.')).toBeVisible();
    await screen(page).getByRole('button', { name: 'Table of contents' }).click();
    await page.locator('ion-modal').getByText('Knots that slip').click();
    await expect(shown.getByText('Never for people.')).toBeVisible();

    await page.goto(`${client}/home/resource/2021`);
    await shown.getByRole('link', { name: 'More' }).click();
    await expect(shown.getByText('Follow the blue signs.')).toBeVisible();
  };
  await readAll();
  // Both packages have to be downloaded before the network goes, since `readAll` then opens each
  // of them again with a full page load.
  for (const address of ['imscp/2060', 'resource/2021']) {
    await page.goto(`${client}/home/${address}`);
    await page.getByRole('button', { name: 'More options' }).last().click();
    await page.locator('ion-popover').getByText('Download', { exact: true }).click();
    // The menu closes when all is there.
    await expect(page.locator('ion-popover')).toHaveCount(0);
  }
  await context.setOffline(true);
  await readAll();
});

/** What a SCO shows: it lies in a page of its own inside the player. */
const shownBySco = (page: Page): FrameLocator =>
  page.frameLocator('core-iframe iframe').frameLocator('iframe').frameLocator('iframe');

test('what was learned in a package outlives a closed tab and a lost network', async ({
  page,
  keptClient: client,
  site,
  context,
}) => {
  await startSignedIn(page, client, site);
  await untilKept(page);
  const scorm = `${client}/home/scorm/2070`;
  // The returned locator belongs to the tab it was made from. After a new tab `sco` must be set
  // again, whereas after a reload of the same tab it simply finds the new frames.
  const enter = async (tab: Page): Promise<FrameLocator> => {
    await screen(tab).getByRole('button', { name: 'Open' }).click();
    return shownBySco(tab);
  };
  // Counts calls of the function, not requests, because one request can carry several: two
  // requests with 2 and 1 such calls give 3. The number covers the whole test so far, so later
  // checks compare it with an earlier count.
  const savesOnSite = async (): Promise<number> =>
    (await control(site)).requests.flatMap(({ functions }) =>
      functions.filter(({ name }) => name === 'mod_scorm_insert_scorm_tracks'),
    ).length;

  await page.goto(scorm);
  let sco = await enter(page);
  await expect(sco.getByText('1 of 3')).toBeVisible();
  // The tab is gone before the app can do anything.
  await sco.getByRole('button', { name: 'Go on' }).click();
  // Nothing is awaited between the click and this. Waiting for "2 of 3" first would give the app
  // time to save and take the point out of the test.
  await page.close();

  const tab = await context.newPage();
  await tab.goto(scorm);
  sco = await enter(tab);
  await expect(sco.getByText('2 of 3')).toBeVisible();
  // The step was taken in the closed tab, so the site has to hear of it from the new one at the
  // latest.
  await expect.poll(savesOnSite).toBeGreaterThan(0);
  // A phone that is short of memory loads the page again.
  tab.on('dialog', (question) => question.accept());
  // The handler above must be there first: if the open package asks whether to leave, the reload
  // waits for the answer.
  await tab.reload();
  await expect(sco.getByText('2 of 3')).toBeVisible();

  // From here to the return of the network, progress and score can come from nowhere but the
  // device.
  await context.setOffline(true);
  await sco.getByRole('button', { name: 'Go on' }).click();
  await expect(sco.getByText('3 of 3')).toBeVisible();
  // The first part is finished, so the second opens.
  await screen(tab).getByRole('button', { name: 'Next' }).click();
  await sco.getByRole('button', { name: 'Shout and point' }).click();
  await expect(sco.getByText('Thank you.')).toBeVisible();
  await tab.goBack();
  await expect(screen(tab).getByText("Has changes that haven't been sent yet", { exact: true })).toBeVisible();
  await expect(screen(tab).getByText('(Score: 90)')).toBeVisible();

  // Counted while still offline. Saves from before the cut are in this number already, so growth
  // after it means that the waiting changes were sent.
  const before = await savesOnSite();
  await context.setOffline(false);
  await expect.poll(savesOnSite).toBeGreaterThan(before);
  // Loads the app afresh, so the score must still be there after the sending and the note about
  // unsent changes must be gone.
  await tab.goto(scorm);
  await expect(screen(tab).getByText('(Score: 90)')).toBeVisible();
  await expect(screen(tab).getByText("Has changes that haven't been sent yet")).toHaveCount(0);
});

// The package tries things out by itself and lists the results, which the test reads from its
// frame. The address and the number of windows are checked from outside as well, so the test
// doesn't rest on the package's word alone.
test('a hostile package gets nothing', async ({ page, client, site, context }) => {
  // After a tap browsers may let it lead the window away. They ask first, since a package is open, and the learner stays.
  page.on('dialog', (question) => question.dismiss());
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/scorm/2072`);
  const address = page.url();
  await screen(page).getByRole('button', { name: 'Open' }).click();
  const sco = shownBySco(page);
  await expect(sco.getByText('done: yes')).toBeVisible();
  // `allTextContents` reads once without waiting, hence the wait for the last entry above.
  // `toEqual` compares the whole list in order, so an entry more or less fails too.
  expect(await sco.getByRole('listitem').allTextContents()).toEqual([
    'storage: refused',
    'cookies: refused',
    'top: refused',
    'address: refused',
    'own cookies: none',
    'opener: none',
    expect.stringMatching(/^navigation: (refused|asked)$/),
    'window: refused',
    'files: empty',
    'stored: nothing,nothing,nothing,nothing,nothing',
    'caches: ',
    'done: yes',
  ]);
  // Compares the beginning only, since opening the package may add to the address.
  expect(page.url().startsWith(address)).toBe(true);
  expect(context.pages()).toHaveLength(1);
});

test('a package that takes over what its host stores changes nothing for later ones', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/scorm/2072`);
  await screen(page).getByRole('button', { name: 'Open' }).click();
  await expect(shownBySco(page).getByText('done: yes')).toBeVisible();
  // This runs inside the package's frame, so `caches` and `navigator.serviceWorker` are those of
  // the package's origin, not of the app. If one of the calls is refused, `evaluate` rejects and
  // the test ends here.
  await shownBySco(page)
    .locator('body')
    .evaluate(async () => {
      const mine = new Response('<p>Mine now</p>', { headers: { 'content-type': 'text/html' } });
      await (await caches.open('player')).put('/content/player.html', mine);
      await navigator.serviceWorker.register('/sw.js', { scope: '/content/p/' });
      await navigator.serviceWorker.register('/sw.js', { scope: '/content/player.html' });
    });
  // Pages are listed in the order they were opened. The new one has index 1 only while the first
  // is still open, so it is taken before that one closes.
  await page.context().newPage();
  const later = page.context().pages()[1];
  await page.close({ runBeforeUnload: false });
  await later.goto(`${client}/home/scorm/2070`);
  await screen(later).getByRole('button', { name: 'Open' }).click();
  // An empty body wouldn't contain the foreign text either. Content has to be there before its
  // absence means something.
  await expect(shownBySco(later).locator('body')).not.toBeEmpty();
  await expect(shownBySco(later).locator('body')).not.toContainText('Mine now');
});
