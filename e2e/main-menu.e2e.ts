/*
 * Moves through the app by its tabs, its menu entries and plain addresses, and checks which page
 * comes up and where the way back leads. The tests begin signed in at the home page. The helpers
 * look for visible elements by name, because pages that were left can stay in the document.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, signInAt } from './steps.ts';

// Movement stays on here, so pages slide and fade as they do for users, and checks made during a
// change have to wait or try again.
test.use({ contextOptions: { reducedMotion: 'no-preference' } });

async function signIn(page: Page, client: string, site: string): Promise<void> {
  await signInAt(page, client, site);
  await expect(page).toHaveURL(/\/home$/);
}

const tab = (page: Page, name: string) => page.getByRole('tab', { name });
/**
 * Ionic keeps the pages beneath the current one in the document, hidden. Without the filter their
 * titles would match too.
 */
const heading = (page: Page, name: string) => page.locator('ion-title').filter({ hasText: name, visible: true });
const row = (page: Page, name: string) => page.locator('ion-item').filter({ hasText: name, visible: true });

test('each tab keeps its place, and is left for its first page only when the user says so', async ({
  page,
  client,
  site,
}) => {
  await signIn(page, client, site);
  // Screen readers go on there, not at the end of a page that is gone.
  await expect(heading(page, 'Harbour School')).toBeFocused();
  await tab(page, 'More').click();
  await expect(page.getByText('Maya Okafor')).toBeVisible();
  await row(page, 'App settings').click();
  await row(page, 'About').click();
  await row(page, 'Device information').click();
  await expect(heading(page, 'Device information')).toBeVisible();

  // More is left three pages deep, at Device information. A visit to Home and a turned screen come
  // between, and opening the tab again, this time by keyboard, must lead back to that page.
  await tab(page, 'Home').click();
  await expect(heading(page, 'Harbour School')).toBeVisible();
  await page.setViewportSize({ width: 740, height: 360 });
  await tab(page, 'More').press('Enter');
  await expect(heading(page, 'Device information')).toBeVisible();

  // A tap on the tab that is already open asks first: Cancel keeps the page, and OK goes to /more.
  await tab(page, 'More').click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect(heading(page, 'Device information')).toBeVisible();
  // The alert must be gone, or the next tap would fall on it instead of on the tab.
  await expect(page.locator('ion-alert')).toHaveCount(0);
  await tab(page, 'More').click();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page).toHaveURL(/\/more$/);

  await row(page, 'Change site').click();
  await expect(page).toHaveURL(/\/login\/sites$/);
});

test('a page opened by its address has a way back', async ({ page, client, site }) => {
  await signIn(page, client, site);
  // The load starts the app at this page, with no earlier one in it to return to. Back must still
  // lead one level up, from /more/settings/about to /more/settings.
  await page.goto(`${client}/more/settings/about`);
  await expect(heading(page, 'About')).toBeVisible();
  await back(page);
  await expect(heading(page, 'App settings')).toBeVisible();
  await expect(page).toHaveURL(/\/more\/settings$/);
});

test('after a reload the way back is the same, as phones load again what they had to close', async ({
  page,
  client,
  site,
}) => {
  await signIn(page, client, site);
  await page.getByRole('button', { name: 'Show more' }).click();
  await page.getByRole('button', { name: 'One summer on the coast' }).first().click();
  await page.getByRole('button', { name: 'A day at the field station, Page' }).click();
  await expect(heading(page, 'A day at the field station')).toBeVisible();
  // Two steps lie between home and this page, and both must outlast the reload. Once home is
  // reached, no back button may be left.
  await page.reload();
  await back(page);
  await expect(heading(page, 'One summer on the coast')).toBeVisible();
  await back(page);
  await expect(page).toHaveURL(/\/home$/);
  await expect(page.locator('ion-back-button:visible')).toHaveCount(0);
});

test("the administrator's pages open inside the app", async ({ page, client, site }) => {
  await signIn(page, client, site);
  await tab(page, 'More').click();
  await row(page, 'Tide table').click();
  await expect(heading(page, 'Tide table')).toBeVisible();
  const frame = page.locator('core-iframe iframe');
  await expect(frame.contentFrame().locator('body')).toContainText(/\w/);
  const room = page.locator('page-core-viewer-iframe ion-content');
  // Until the page has come to rest, both still move.
  const fillsIt = async () => expect(await frame.boundingBox()).toEqual(await room.boundingBox());
  // boundingBox reads a single moment, so the comparison is repeated until the frame and the
  // content area agree in place and size.
  await expect(fillsIt).toPass({ timeout: 20_000 });
  await back(page);
  await expect(page.getByText('Maya Okafor')).toBeVisible();
});

test('the main menu opens the page that it is asked for', async ({ page, client, site }) => {
  await signIn(page, client, site);
  // A full load with the wanted page in the query. A name that the app doesn't know must end at
  // home, as the second load checks.
  await page.goto(`${client}/?redirectPage=preferences`);
  await expect(heading(page, 'Preferences')).toBeVisible();
  await tab(page, 'Home').click();
  await expect(heading(page, 'Harbour School')).toBeVisible();
  // Pages can disappear with an update of the app.
  await page.goto(`${client}/?redirectPage=nowhere`);
  await expect(page).toHaveURL(/\/home$/);
});

test('on a wide screen the tabs stand at the side, and the settings beside their menu', async ({
  page,
  client,
  site,
}) => {
  // Set before signing in, so that the wide layout is there from the start.
  await page.setViewportSize({ width: 1024, height: 768 });
  await signIn(page, client, site);
  const bar = await page.getByRole('tablist', { name: 'Main menu' }).boundingBox();
  // A bar that is higher than wide stands at the side; along the bottom it would be the other way
  // round.
  expect(bar!.height).toBeGreaterThan(bar!.width);

  await tab(page, 'More').click();
  await row(page, 'App settings').click();
  await expect(heading(page, 'App settings')).toBeVisible();
  // Both titles are visible at once, and General came up without a tap of its own.
  await expect(heading(page, 'General')).toBeVisible();
});

test('the app says when the network is gone, and when it is back', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await signIn(page, client, site);
  await context.setOffline(true);
  await expect(page.getByText('You are offline')).toBeVisible();
  await context.setOffline(false);
  await expect(page.getByText('You are back online')).toBeVisible();
  // The notice has to go by itself, as nothing here closes it.
  await expect(page.getByText('You are back online')).toBeHidden();
});
