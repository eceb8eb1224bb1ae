import { expect, test } from './fixtures.ts';
import { signInAt, untilKept } from './steps.ts';

test('the home tab shows courses and what is due at once, also without a network, and then what is new', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  // Its bar has room for the entries that the site adds.
  await page.setViewportSize({ width: 1024, height: 768 });
  await signInAt(page, client, site);
  const overview = page.locator('addon-block-myoverview');
  const due = page.locator('addon-block-timeline').getByRole('button', { name: 'Your first transect is due' });
  await expect(overview.getByRole('button', { name: /Life between the tides/ })).toBeVisible();
  await expect(due).toBeVisible();
  await page.getByRole('tab', { name: 'Site home' }).click();
  await expect(page.getByText('Boats leave for the field station')).toBeVisible();
  await untilKept(page);
  await page.reload();
  const iconOfSite = page.locator('ion-tab-button[title="Boats"] svg');
  await expect(iconOfSite).toBeVisible();

  await context.setOffline(true);
  await page.reload();
  await expect(iconOfSite).toBeVisible();
  await expect(overview.getByRole('button', { name: /Life between the tides/ })).toBeVisible();
  await expect(due).toBeVisible();
  await overview.getByRole('button', { name: /Life between the tides/ }).click();
  await expect(page.locator('ion-title').filter({ hasText: 'Life between the tides', visible: true })).toBeVisible();
});

test('courses are starred, hidden and shown again from their menu', async ({ page, client, site }) => {
  await signInAt(page, client, site);
  const overview = page.locator('addon-block-myoverview');
  const starred = page.locator('addon-block-starredcourses');
  const card = (name: string) => overview.locator('core-courses-course-progress').filter({ hasText: name });
  const choose = async (name: string, action: string) => {
    await card(name).getByRole('button', { name: 'More options' }).click();
    await page.locator('ion-popover').getByRole('button', { name: action }).click();
    await expect(page.locator('ion-popover')).toHaveCount(0);
  };

  // On a phone what is due follows the first courses.
  await overview.getByRole('button', { name: 'Show more' }).click();
  await choose('Log book of the Petrel', 'Star this course');
  await expect(starred.getByRole('button', { name: /Log book of the Petrel/ })).toBeVisible();
  await choose('Log book of the Petrel', 'Remove the star');
  await expect(starred.getByRole('button', { name: /Log book of the Petrel/ })).toBeHidden();

  await choose('Log book of the Petrel', 'Hide from my courses');
  await expect(card('Log book of the Petrel')).toHaveCount(0);
  await overview.getByRole('combobox', { name: 'Show' }).selectOption('Hidden from my courses');
  await choose('Log book of the Petrel', 'Show in my courses again');
  // The list is empty now, so it gives way to that of all courses.
  await expect(card('Log book of the Petrel')).toBeVisible();
  await expect(card('Life between the tides')).toBeVisible();
});
