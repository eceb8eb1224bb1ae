/*
 * Opens the gallery's examples one after another, in light and in dark colours, and fails on what
 * axe-core rates serious or critical there. The last test compares screenshots of a control before
 * and after a click under forced colours. Each test starts signed in with the main menu showing,
 * because the hook before it waits for that. The axe script is read once as text, put into the
 * page, and called there by the function at the end.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Page } from '@playwright/test';
import type { AxeResults } from 'axe-core';
import { expect, test } from './fixtures.ts';
import { mainMenu, signInAt } from './steps.ts';

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

test.beforeEach(async ({ page, developmentClient, site }) => {
  // Questions show only with a site.
  await signInAt(page, developmentClient, site);
  await expect(mainMenu(page)).toBeVisible();
});

for (const scheme of ['light', 'dark']) {
  test(`everybody can use the pieces of all screens, with ${scheme} colours`, async ({ page, developmentClient }) => {
    await page.goto(`${developmentClient}/gallery`);
    const rows = page.locator('page-gallery ion-item');
    await expect(rows.first()).toBeVisible();
    // The client has applied the colours that the user chose; from here on the gallery's count.
    await expect(page.locator('body')).toHaveClass(/scheme-/);
    // The script lives in the loaded document. The loop below moves by clicks and by going back,
    // since a full page load would lose it.
    await page.evaluate(axe);
    // The names are read before the first click, and the minimum keeps a nearly empty list from
    // passing.
    const names = await rows.allInnerTexts();
    expect(names.length).toBeGreaterThan(10);

    for (const name of names) {
      await rows.getByText(name, { exact: true }).click();
      const example = page.locator('page-gallery-example');
      await expect(example.locator('ion-content > *').first()).toBeVisible();
      if (scheme === 'dark') {
        await page.getByRole('button', { name: 'Dark', exact: true }).click();
        await expect(page.locator('body')).toHaveClass(/\bdark\b/);
      }
      await expect(example.locator('core-format-text.opacity-hide')).toHaveCount(0);
      // Some parts find their words a moment later.
      await expect(async () => expect(await problems(page), name).toEqual([])).toPass({ timeout: 15_000 });
      // The old example must be gone before the next click, or its content could satisfy the next
      // checks.
      await page.goBack();
      await expect(example).toHaveCount(0);
    }
  });
}

test('what is chosen and switched on can be seen in the colours of the system', async ({ page, developmentClient }) => {
  await page.emulateMedia({ forcedColors: 'active' });
  for (const [name, control] of [
    ['questions', 'ion-radio'],
    ['forms', 'ion-toggle'],
  ]) {
    await page.goto(`${developmentClient}/gallery/${name}`);
    const mark = page.locator(control).first();
    await expect(mark).toBeVisible();
    // Animations are stopped so that motion alone doesn't make two pictures differ.
    const before = await mark.screenshot({ animations: 'disabled' });
    await mark.click();
    // The pointer leaves the control, so that a hover effect doesn't count as the change.
    await page.mouse.move(0, 0);
    await expect.poll(async () => (await mark.screenshot({ animations: 'disabled' })).equals(before)).toBe(false);
  }
});

/**
 * Gives one line for each serious or critical violation, with its rule and the selectors of the
 * elements concerned, joined by commas. An empty list means a pass; lesser findings are dropped.
 */
async function problems(page: Page): Promise<string[]> {
  const { violations } = (await page.evaluate(
    // The browser lets the keyboard scroll any area by itself.
    "axe.run({ rules: { 'scrollable-region-focusable': { enabled: false } } })",
  )) as AxeResults;
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(({ id, nodes }) => `${id} at ${nodes.map(({ target }) => target.join(' ')).join(', ')}`);
}
