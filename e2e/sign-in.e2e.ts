import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';

/** Types an address on the site screen, as somebody who starts the app for the first time. */
async function enterAddress(page: Page, client: string, address: string): Promise<void> {
  await page.goto(client);
  await page.getByRole('button', { name: "I'm a learner" }).click();
  await page.getByLabel('Address of your site').fill(address);
  await page.keyboard.press('Enter');
}

async function signIn(page: Page, username: string, password = 'school'): Promise<void> {
  await page.getByRole('textbox', { name: 'User name' }).fill(username);
  await page.getByRole('textbox', { name: 'Password' }).fill(password);
  await page.getByRole('button', { name: 'Sign in' }).click();
}

test('a student finds the school by a careless address, signs in, and is still signed in later', async ({
  page,
  client,
  site,
}) => {
  await enterAddress(page, client, ` ${site}/course/view.php?id=2 `);
  await signIn(page, 'student', 'wrong');
  await expect(page.locator('ion-alert')).toContainText('Invalid login');
  await page.getByRole('button', { name: 'OK' }).click();

  await signIn(page, 'student');
  await expect(page).toHaveURL(/\/(main.*)?$/);
  await page.reload();
  await expect(page).toHaveURL(/\/(main.*)?$/);
  await expect(page.locator('page-core-mainmenu')).toBeVisible();
});

test('an address without a site is explained in one sentence, with the next step', async ({ page, client }) => {
  await enterAddress(page, client, 'localhost:9');
  const alert = page.locator('ion-alert');
  await expect(alert).toContainText("We're having trouble connecting to your site.");
  await alert.getByRole('button', { name: 'Need help?' }).click();
  await expect(page.getByText("I can't find my site")).toBeVisible();
});
