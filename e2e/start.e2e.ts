import { CONFIG } from '../src/app/singletons/config.ts';
import { expect, test } from './fixtures.ts';
import { untilKept } from './steps.ts';

test('the app opens without a network once it was there', async ({ page, context, client }) => {
  await page.goto(client);
  const heading = page.locator('.ion-page:not(.ion-page-hidden) ion-title').first();
  await expect(heading).toContainText(/\w/);
  const text = await heading.textContent();

  await untilKept(page);
  await context.setOffline(true);
  await page.reload();
  await expect(page.locator('.ion-page:not(.ion-page-hidden) ion-title').first()).toHaveText(text!);
});

test('every language on offer has its texts, or at least its direction', async ({ request, client }) => {
  for (const code of Object.keys(CONFIG.languages)) {
    const table = await (await request.get(`${client}/assets/lang/${code}.json`)).json();
    expect(table['core.thisdirection'], code).toMatch(/^(ltr|rtl)$/);
  }
});
