/*
 * Plays interactive packages in the app: downloaded ones, one run by the site's own player, and
 * one placed inside a text. Each test opens a page, reaches through the frames to the exercise,
 * assigns things to zones and checks the score. The activity tests also look for that score among
 * the reported attempts. The tests that play downloaded packages first change the client's host
 * name, and must use that same address throughout, since storage belongs to an origin.
 */
import type { FrameLocator, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, screen, startSignedIn, untilKept } from './steps.ts';

/** Two names of one site, as in a real deployment: private windows refuse frames of other sites their storage. */
const sameSite = (client: string): string => client.replace('//localhost', '//client.localhost');

/**
 * The keys are the labels of the select boxes and the values the options to choose. The score
 * appears only after Check, so that comes last.
 */
async function answer(frame: FrameLocator, zones: Readonly<Record<string, string>>): Promise<void> {
  for (const [name, zone] of Object.entries(zones)) {
    await frame.getByLabel(name).selectOption(zone);
  }
  await frame.getByRole('button', { name: 'Check' }).click();
}

async function openAttempts(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'More options' }).last().click();
  await page.locator('ion-popover').getByText('View my attempts').click();
}

/**
 * With all three the score is 3 of 3. A test that wants a mistake overrides one of them.
 */
const RIGHT = { Barnacle: 'Splash zone', 'Shore crab': 'Between the tides', Lobster: 'Always under water' };

test('a package is downloaded and played, and its attempts are reported, also those without a network', async ({
  page,
  keptClient: address,
  site,
  context,
}) => {
  const client = sameSite(address);
  await startSignedIn(page, client, site);
  await untilKept(page);
  // A locator is looked up anew at each use, so this one can be made before the page opens and
  // still works after the reload. A downloaded package sits two frames deep.
  const content = screen(page).frameLocator('core-iframe iframe').frameLocator('iframe');

  await page.goto(`${client}/home/h5pactivity/2080`);
  await screen(page).getByRole('button', { name: 'Download and start' }).click();
  // The later key wins, so Lobster gets the wrong zone and the score is 2 of 3.
  await answer(content, { ...RIGHT, Lobster: 'Splash zone' });
  await expect(content.getByText('2 of 3 live there.')).toBeVisible();

  await openAttempts(page);
  await expect(screen(page).getByText('Highest grade')).toBeVisible();
  await screen(page).getByText('2 / 3').first().click();
  await expect(screen(page).getByText('2 out of 3')).toBeVisible();
  await expect(screen(page).getByRole('img', { name: 'Incorrect' })).toHaveCount(1);
  // Two steps lead back, from the single attempt to the list and from there to the activity.
  await page.goBack();
  await page.goBack();

  await context.setOffline(true);
  // The page may ask before it is left. With a listener in place, a dialog holds the page up until
  // it is answered, and accepting lets the reload go on.
  page.on('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await answer(content, RIGHT);
  await expect(screen(page).getByText("has changes that haven't been sent")).toBeVisible();
  await context.setOffline(false);
  await openAttempts(page);
  // The first attempt scored 2 of 3, so this one can only be the attempt made offline.
  await expect(screen(page).getByText('3 / 3').first()).toBeVisible();
});

test('where packages stay on the site, its own player runs in the app', async ({ page, client, site }) => {
  // The setting is made before signing in, so the app meets it from the start.
  await control(site, { settings: { config: { tool_mobile_disabledfeatures: 'NoDelegate_H5POffline' } } });
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/h5pactivity/2080`);
  await expect(screen(page).getByText('You need to be online to do this activity.')).toBeVisible();
  // The site's player is only one frame deep, unlike a downloaded package.
  await answer(screen(page).frameLocator('core-iframe iframe'), RIGHT);
  await openAttempts(page);
  await expect(screen(page).getByText('3 / 3').first()).toBeVisible();
});

test('a package inside a text plays in its place', async ({ page, client: address, site }) => {
  const client = sameSite(address);
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/page/2011`);
  await screen(page).getByRole('button', { name: 'Download' }).click();
  await expect(screen(page).getByRole('status', { name: 'Downloaded' })).toBeVisible();
  await screen(page).getByRole('button', { name: 'Start' }).click();
  const content = screen(page).frameLocator('core-iframe iframe').frameLocator('iframe');
  await answer(content, { Kelp: 'Always under water', 'Bladder wrack': 'Splash zone' });
  await expect(content.getByText('1 of 2 live there.')).toBeVisible();

  // The copy serves the activity too, which shows whose the content is.
  await page.goto(`${client}/home/h5pactivity/2081`);
  // The same locator now looks into the newly opened activity.
  await expect(content.getByText('Rights of use')).toBeVisible();
});
