/*
 * Leads one new user through settings, storage, synchronisation, the about pages and an offline
 * restart, and ends at the list of accounts. It is a single test in steps, and each step starts on
 * the screen where the one before it stopped, so their order matters. Choices made early, such as
 * the dark scheme, are checked again later. Uncaught page errors are gathered all the way and must
 * be none at the end.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, startSignedIn, untilKept } from './steps.ts';

/**
 * Pages further down the navigation stack can stay in the document while hidden, hence the filter
 * on visible ones, here and in row.
 */
const heading = (page: Page, name: string) => page.locator('ion-title').filter({ hasText: name, visible: true });
const row = (page: Page, name: string) => page.locator('ion-item').filter({ hasText: name, visible: true }).first();
async function choose(page: Page, option: string): Promise<void> {
  const sheet = page.locator('ion-action-sheet');
  await sheet.getByText(option, { exact: true }).click();
  // The next choice must not find the sheet of this one.
  await expect(sheet).toHaveCount(0);
}

// Reports no wish for reduced motion to the page, so that animations which depend on it run during
// this walk.
test.use({ contextOptions: { reducedMotion: 'no-preference' } });

test('a new user walks through every screen, changes what can be changed, loses the network, and leaves', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  const problems: string[] = [];
  // Listening starts before the first page loads, so errors during start and sign-in count too.
  page.on('pageerror', (error) => problems.push(error.message));

  await startSignedIn(page, client, site);
  await page.getByRole('tab', { name: 'More' }).click();
  await expect(page.getByText('Maya Okafor')).toBeVisible();

  await test.step('general settings take effect at once', async () => {
    await row(page, 'App settings').click();
    await row(page, 'General').click();
    await expect(heading(page, 'General')).toBeVisible();

    await page.locator('ion-segment-button:visible').last().click();
    await expect(page.locator('html')).toHaveAttribute('style', /font-size/);
    // Back to the first size, so that the steps after this one run with it.
    await page.locator('ion-segment-button:visible').first().click();

    await page.locator('ion-select:visible').nth(1).click();
    await choose(page, 'Dark');
    await expect(page.locator('body')).toHaveClass(/\bdark\b/);

    await page.locator('ion-select:visible').first().click();
    // Hebrew runs from right to left, so the direction of the document shows that the language
    // changed without a restart. English must return, since the later steps find their rows by
    // English text.
    await choose(page, 'עברית');
    await expect(page.locator('html')).toHaveAttribute('dir', 'rtl');
    await page.locator('ion-select:visible').first().click();
    await choose(page, 'English');
    await expect(page.locator('html')).toHaveAttribute('dir', 'ltr');
    await back(page);
  });

  await test.step('space can be freed, and the figures follow', async () => {
    await row(page, 'Space usage').click();
    await expect(row(page, 'Total')).toBeVisible();
    await page.getByRole('button', { name: 'Delete downloaded files and stored data' }).click();
    await page.getByRole('button', { name: 'Delete', exact: true }).click();
    await expect(row(page, 'Total')).toContainText('0 bytes');
    await back(page);
  });

  await test.step('every account can be synchronised', async () => {
    await row(page, 'Synchronisation').click();
    await page.getByRole('button', { name: 'Synchronise now' }).click();
    await expect(page.locator('ion-alert')).toHaveCount(0);
    await back(page);
  });

  await test.step('the app says what it is, and what it is made of', async () => {
    await row(page, 'About').click();
    await expect(page.getByText('Tavlin Mobile')).toBeVisible();
    await row(page, 'Open source licences').click();
    await expect(page.getByText('@angular/core')).toBeVisible();
    // This returns from the licences to the about page, where the row for device information
    // stands.
    await back(page);
    await row(page, 'Device information').click();
    await expect(page.getByText('App version')).toBeVisible();
    await page.getByRole('button', { name: 'Copy everything' }).click();
    await expect(page.getByText('Copied to clipboard')).toBeVisible();
  });

  await test.step('what was chosen is still there at the next start, also without a network', async () => {
    // The goto below loads the whole app anew without a network, so everything it needs must be on
    // the device by then.
    await untilKept(page);
    await context.setOffline(true);
    await page.goto(`${client}/more/preferences`);
    await expect(heading(page, 'Preferences')).toBeVisible();
    // The scheme was chosen in the first step, so it has outlived both the deletion of stored data
    // and this new start.
    await expect(page.locator('body')).toHaveClass(/\bdark\b/);
    await page.getByRole('button', { name: 'Synchronise now' }).click();
    await expect(page.getByText('You are offline. Connect to the internet')).toBeVisible();
    await page.getByRole('button', { name: 'OK' }).click();
    await context.setOffline(false);
    await back(page);
  });

  await row(page, 'Change site').click();
  await expect(page).toHaveURL(/\/login\/sites/);
  await expect(page.getByText('Maya Okafor')).toBeVisible();
  expect(problems).toEqual([]);
});
