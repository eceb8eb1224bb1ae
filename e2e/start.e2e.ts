import { expect, test } from './fixtures.ts';

test('the first start shows a screen, not a blank page', async ({ page, client }) => {
  await page.goto(client);
  await expect(page.locator('app-root')).toContainText(/\w/);
});
