/*
 * Types into the editor of the gallery page without a network, turns the screen in the middle of
 * the sentence, leaves for an empty page and expects text and bold type to be there on return.
 */
import { expect, test } from './fixtures.ts';
import { startSignedIn } from './steps.ts';

test('what was written survives a lost network, a turned phone and a closed page', async ({
  page,
  context,
  developmentClient,
  site,
}) => {
  await startSignedIn(page, developmentClient, site);
  await page.goto(`${developmentClient}/gallery/editor`);
  const field = (name = 'Write your reply here') => page.getByRole('textbox', { name });
  await expect(field()).toBeVisible();

  await context.setOffline(true);
  await field().click();
  await page.keyboard.type('Forty ');
  await page.getByRole('button', { name: 'Bold' }).first().click();
  await page.keyboard.type('lugworms');
  await page.setViewportSize({ width: 727, height: 393 });
  await expect(field()).toHaveText('Forty lugworms');
  await page.keyboard.type(' and a tern');
  await context.setOffline(false);

  await page.goto('about:blank');
  await page.goto(`${developmentClient}/gallery/editor`);
  await expect(field()).toHaveText('Forty lugworms and a tern');
  // Bold was switched on before 'lugworms' and never off, so the words typed after the turn belong
  // to it.
  await expect(field().locator('b, strong')).toHaveText('lugworms and a tern');
});
