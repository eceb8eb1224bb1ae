import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { AxeResults } from 'axe-core';
import { expect, test } from './fixtures.ts';

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

for (const scheme of ['light', 'dark']) {
  test(`everybody can use the pieces of all screens, with ${scheme} colours`, async ({ page, developmentClient }) => {
    test.setTimeout(180_000);
    await page.goto(`${developmentClient}/gallery`);
    await expect(page.locator('ion-item').first()).toBeVisible();
    const names = await page.locator('ion-item').allInnerTexts();
    expect(names.length).toBeGreaterThan(10);

    const problems: string[] = [];
    for (const name of names) {
      await page.goto(`${developmentClient}/gallery/${name}${scheme === 'dark' ? '?dark=1' : ''}`);
      await page.waitForLoadState('networkidle');
      await expect(page.locator('body')).toHaveClass(scheme === 'dark' ? /\bdark\b/ : /scheme-/);
      await page.evaluate(axe);
      const { violations } = (await page.evaluate(
        // The browser lets the keyboard scroll any area by itself.
        "axe.run({ rules: { 'scrollable-region-focusable': { enabled: false } } })",
      )) as AxeResults;
      for (const { id, impact, nodes } of violations) {
        if (impact === 'serious' || impact === 'critical') {
          problems.push(`${name}: ${id} at ${nodes.map(({ target }) => target.join(' ')).join(', ')}`);
        }
      }
    }
    expect(problems).toEqual([]);
  });
}
