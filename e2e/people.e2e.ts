/*
 * Follows a learner through their own pages: a new profile picture, grades and course completion,
 * and features that the site has switched off. The tests sign in through the shared steps and then
 * move by address or by tapping, depending on whether the app may load afresh at that point.
 * Pictures are recognised by their natural width, and `control` changes the site's settings before
 * the app meets them.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, screen, startSignedIn } from './steps.ts';

const tab = (page: Page, name: string) => page.getByRole('tab', { name }).click();

/** A picture of one colour, as a camera or a drawing program would save it. */
const picture = (page: Page): Promise<Buffer> =>
  page
    .evaluate(() => {
      // Drawn in the browser, which has a canvas. What `evaluate` returns must be serialisable, so
      // the bytes travel as base64 text: the part after the comma of the data URL, which Node
      // turns into a buffer.
      const canvas = document.createElement('canvas');
      canvas.width = canvas.height = 64;
      const context = canvas.getContext('2d')!;
      context.fillStyle = 'teal';
      context.fillRect(0, 0, 64, 64);
      return canvas.toDataURL('image/png').split(',')[1];
    })
    .then((data) => Buffer.from(data, 'base64'));

test('a learner gets a new face, which is everywhere at once', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await page.goto(`${client}/more/participants/2`);
  const inList = page.locator('core-user-participants ion-item', { hasText: 'Maya Okafor' }).locator('img');
  await expect(inList).toBeVisible();
  // Any character will do, so this waits until the address is filled in. `getAttribute` below
  // reads once and could otherwise take an empty value as the former one.
  await expect(inList).toHaveAttribute('src', /./);
  const former = await inList.getAttribute('src');

  await page.locator('core-user-participants').getByText('Maya Okafor').click();
  await expect(screen(page).getByText('Roles: Student')).toBeVisible();
  // The wait has to begin before the click that opens the chooser, or the event could pass
  // unheard.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'New picture' }).click();
  await page.locator('ion-action-sheet').getByText('Choose a file').click();
  await (await chooser).setFiles({ name: 'me.png', mimeType: 'image/png', buffer: await picture(page) });

  const profile = page.locator('page-core-user-profile .picture img').first();
  // The test picture is 64 pixels wide, so this width tells it from a failed load, which gives 0.
  await expect.poll(() => profile.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(64);
  await back(page);
  // The list is reached by going back, not by loading the app again. It must therefore take over
  // the new address by itself.
  await expect(inList).not.toHaveAttribute('src', former!);
  await expect.poll(() => inList.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(64);

  await page.goto(`${client}/more`);
  const inMenu = page.locator('page-core-mainmenu-more ion-avatar img').first();
  await expect.poll(() => inMenu.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(64);
});

test('a learner sees how they are doing, also on the train, and finishes a course', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  // A narrow phone, on which the table of grades is measured further down.
  await page.setViewportSize({ width: 360, height: 740 });
  await startSignedIn(page, client, site);
  await tab(page, 'More');
  await page.getByRole('button', { name: 'Grades' }).click();
  const course = page.locator('page-core-grades-courses ion-item', { hasText: 'Life between the tides' });
  await course.click();
  await page.getByRole('button', { name: 'Food webs' }).click();
  await expect(page.locator('page-core-grades-grade').getByText('Look again at question 4.')).toBeVisible();
  await back(page);
  await back(page);

  // The course was opened once with a network. The second time its grades have to come from the
  // device.
  await context.setOffline(true);
  await course.click();
  await expect(page.getByRole('row', { name: 'Food webs' })).toContainText('72.50');
  // Content wider than its box makes `scrollWidth` the larger number: 380 in a box of 360 gives 20
  // and fails, while a table that fits gives 0.
  const overflow = await page
    .locator('core-grades-course .grades')
    .evaluate((table) => table.scrollWidth - table.clientWidth);
  expect(overflow).toBeLessThanOrEqual(0);
  await context.setOffline(false);

  await page.goto(`${client}/more/user/3;courseId=2`);
  await page.getByText('Course completion').click();
  await page.getByRole('button', { name: 'Mark course as complete' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.getByText('In progress')).toBeVisible();
});

test('what the site has switched off is in no menu and on no profile', async ({ page, client, site }) => {
  const disabled = 'CoreMainMenuDelegate_CoreGrades,CoreUserDelegate_CoreGrades';
  // Set before signing in, so that the app meets the setting from the start.
  await control(site, { settings: { config: { tool_mobile_disabledfeatures: disabled } } });
  await startSignedIn(page, client, site);
  await page.goto(`${client}/more/user/3;courseId=2`);
  // A count of 0 also holds on a page that is still loading. This entry shows that the profile is
  // there before the others are missed.
  await expect(page.getByText('Course completion')).toBeVisible();
  await expect(page.getByText('Grades')).toHaveCount(0);
  await expect(page.getByRole('tab', { name: 'Grades' })).toHaveCount(0);
});
