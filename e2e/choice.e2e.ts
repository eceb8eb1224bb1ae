/*
 * Tests a choice with limited places and a choice made without network. In the first test two
 * people compete for one place; in the second, answers wait on the device until the network
 * returns, and one of them is then refused. The helpers find the options and the save button of
 * the screen in front, and open waits until that button is there.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, screen, startSignedIn, untilKept } from './steps.ts';

const BOATS = 2190;
const PICNIC = 2191;

/**
 * last() settles on one element where several match; a click on more than one would fail.
 */
const option = (page: Page, name: string) => screen(page).getByRole('radio', { name }).last();
const save = (page: Page) => screen(page).getByRole('button', { name: 'Save my choice' }).last().click();

async function open(page: Page, client: string, cmId: number): Promise<void> {
  await page.goto(`${client}/home/choice/${cmId}`);
  await expect(page.getByRole('button', { name: 'Save my choice' }).last()).toBeVisible();
}

test('two want the last place, and both see who got it', async ({ browser, page, client, site }) => {
  await startSignedIn(page, client, site);
  const other = await (await browser.newContext()).newPage();
  await startSignedIn(other, client, site, 'sam');
  await open(page, client, BOATS);
  await open(other, client, BOATS);
  await expect(page.getByText('(Full)')).toHaveCount(1);

  // Both pick the blue boat before either saves, so Maya's page still offers a place that Sam is
  // about to take.
  await option(page, 'The blue boat').click();
  await option(other, 'The blue boat').click();
  await save(other);
  // Six responses at 75.0% means eight in all: 6 / 8 = 0.75.
  await expect(other.getByText('Number of responses: 6 (75.0%)')).toBeVisible();
  await save(page);
  await page.locator('ion-alert', { hasText: 'full' }).getByRole('button', { name: 'OK' }).click();
  // One option was full from the start, and the blue boat makes it two. The refused save must
  // bring Maya's page up to date.
  await expect(page.getByText('(Full)')).toHaveCount(2);
  await expect(option(page, 'The blue boat')).toHaveAttribute('aria-disabled', 'true');

  await option(page, 'The red boat').click();
  await save(page);
  await expect(page.locator('ion-item', { hasText: 'Maya Okafor' })).toBeVisible();
  await expect(page.locator('core-chart ion-item')).toHaveCount(3);
  await page.locator('ion-item', { hasText: 'Sam Li' }).click();
  await expect(screen(page).getByRole('heading', { name: 'Sam Li' }).first()).toBeVisible();
});

test('what is chosen on the boat arrives later, and what comes too late can still be read', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  // Both choices are opened with network and kept before it goes, because both are used offline
  // below.
  await open(page, client, PICNIC);
  await open(page, client, BOATS);
  await untilKept(page);
  await context.setOffline(true);
  await option(page, 'The red boat').click();
  await save(page);
  await expect(page.getByText("This choice has changes that haven't been sent yet.")).toBeVisible();
  await open(page, client, PICNIC);
  await screen(page).getByRole('checkbox', { name: 'Fruit' }).last().click();
  await screen(page).getByRole('checkbox', { name: 'Something sweet' }).last().click();
  await save(page);
  await expect(page.getByText("Your choice hasn't been sent yet")).toBeVisible();

  // The boats close while Maya's answer is still on her device, so it comes too late. The picnic
  // stays open and takes hers.
  await control(site, { activity: { id: BOATS, settings: { due: 1 } } });
  await context.setOffline(false);
  // She ticked two things for the picnic, fruit and something sweet, so her name stands there
  // twice.
  await expect(page.locator('ion-item', { hasText: 'Maya Okafor' })).toHaveCount(2);
  await expect(page.getByText("Your choice hasn't been sent yet")).toHaveCount(0);

  await page.goto(`${client}/home/choice/${BOATS}`);
  await expect(page.getByText(/The site didn't accept it: .*closed/)).toBeVisible();
  await expect(page.locator('core-refused-work').getByText('The red boat')).toBeVisible();
});
