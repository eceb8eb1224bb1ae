import { expect, test as base } from './fixtures.ts';
import { screen, startSignedIn, untilKept } from './steps.ts';

// Two names of one site, as in a real deployment. In private windows, browsers refuse frames of other sites their storage.
const test = base.extend({
  client: async ({ client }, use) => use(client.replace('//localhost', '//client.localhost')),
});

test('pages of packages open with their files, also without a network', async ({ page, client, site, context }) => {
  await startSignedIn(page, client, site);
  await untilKept(page);
  const shown = page.frameLocator('core-iframe iframe').frameLocator('iframe');

  const readAll = async (): Promise<void> => {
    await page.goto(`${client}/home/imscp/2060`);
    await expect(shown.getByText('The rabbit comes out of its hole.')).toBeVisible();
    const rope = shown.getByRole('img', { name: 'A rope' });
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
