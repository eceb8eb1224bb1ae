import { expect, test } from './fixtures.ts';
import { signInAt, startSignedIn } from './steps.ts';

test('plugins of the site fill a tab, a block, a tab of a course and an activity', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await page.getByRole('tab', { name: 'Boats' }).click();
  const plugin = page.locator('page-core-site-plugins-plugin');
  await expect(plugin.getByRole('heading', { name: 'Our fleet' })).toBeVisible();
  await expect(plugin.getByText('Kittiwake')).toBeVisible();

  await page.goto(`${client}/more/course/2`);
  await expect(page.getByText('Petrel is out until five.')).toBeVisible();
  await page.getByRole('tab', { name: 'Crew' }).click();
  await expect(page.getByText(/\d+ people/).first()).toBeVisible();

  await page.goto(`${client}/more/course/20/type/boat`);
  await page.getByText('Book a boat').first().click();
  const booking = page.locator('core-site-plugins-module-index');
  await expect(booking.getByText('Petrel: 3 of 6 seats taken')).toBeVisible();

  await page.goto(`${client}/more/course/14`);
  const logBook = page.locator('core-site-plugins-course-format');
  await logBook.getByRole('link', { name: 'To the island' }).click();
  await expect(page.getByText('Wind from the west.')).toBeVisible();

  await page.goto(`${client}/more/user/4;courseId=2`);
  await page.getByText('Boat licence').click();
  await expect(page.getByText('may steer')).toContainText('Daniel Weiss');
});

test('with accounts of two sites the user is asked first, once for each site', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await signInAt(page, client, `${site}-second`);
  await page.goto(`${client}/more/siteplugin-local_boat-fleet`);
  const plugin = page.locator('page-core-site-plugins-plugin');
  await expect(plugin.getByText('could also read')).toBeVisible();
  await expect(plugin.getByText('Kittiwake')).toHaveCount(0);
  await plugin.getByRole('button', { name: 'Show it here' }).click();
  await expect(plugin.getByText('Kittiwake')).toBeVisible();

  await page.goto(`${client}/more/course/2`);
  await expect(page.getByText('Petrel is out until five.')).toBeVisible();
});
