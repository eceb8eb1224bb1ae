import { expect, test } from './fixtures.ts';

test('the app opens without a network once it was there', async ({ page, context, client }) => {
  await page.goto(client);
  const heading = page.locator('.ion-page:not(.ion-page-hidden) ion-title').first();
  await expect(heading).toContainText(/\w/);
  const text = await heading.textContent();

  await expect.poll(() => keptFiles(page), { timeout: 30_000 }).toBeGreaterThan(10);
  await context.setOffline(true);
  await page.reload();
  await expect(page.locator('.ion-page:not(.ion-page-hidden) ion-title').first()).toHaveText(text!);
});

/** How many files are kept, as soon as all of them are. */
function keptFiles(page: import('@playwright/test').Page): Promise<number> {
  return page.evaluate(async () => {
    const wanted = (await (await fetch('app-files.json')).json()) as string[];
    const kept = await (await caches.open('app-shell')).keys();
    return kept.length === wanted.length ? kept.length : 0;
  });
}
