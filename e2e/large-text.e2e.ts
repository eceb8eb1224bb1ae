/*
 * Signs a student in on a screen 320 pixels wide, sets the largest text and goes through a list of
 * pages, once in German and once in Arabic. cutWords measures inside the open page and hands back
 * the offending texts, so a failure prints the words themselves. The size is chosen before the
 * pages are visited, and has to outlast the full page loads that follow.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';

/** Words of the open page that are cut at their side, or stand out of the screen. Bars that move may hide some. */
function cutWords(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    // querySelectorAll stops at shadow roots, so the walk enters the open ones itself; otherwise
    // text inside web components would go unmeasured.
    const inside = (root: ParentNode): Element[] =>
      [...root.querySelectorAll('*')].flatMap((one) => [one, ...(one.shadowRoot ? inside(one.shadowRoot) : [])]);
    const isCut = (one: Element): boolean => {
      const { left, right } = one.getBoundingClientRect();
      // The spare pixel absorbs rounding. On a screen of 320 pixels a right edge at 321 passes,
      // and one at 322 counts as cut.
      const hides = getComputedStyle(one).overflowX === 'hidden' && one.scrollWidth > one.clientWidth + 1;
      return hides || left < -1 || right > innerWidth + 1;
    };
    // An element counts when it holds text directly, so a cut word is reported for its own element
    // and not for those that merely wrap it.
    return inside(document.querySelector('ion-app')!)
      .filter((one) => one.checkVisibility({ visibilityProperty: true }) && !one.closest('core-tabs [role=tablist]'))
      .filter((one) => [...one.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim()))
      .filter((one) => one.clientWidth > 1 && isCut(one))
      .map((one) => one.textContent.trim());
  });
}

// Long words, and letters that are read from the right.
for (const { locale, settings, title, places } of [
  {
    locale: 'de',
    settings: 'Allgemein',
    title: 'Abgabe bearbeiten',
    places: ['course/2', 'assign/2150', 'quiz/2160', 'grade-table/2', 'messages', 'participants/2'],
  },
  { locale: 'ar', settings: 'عام', title: 'تعديل التسليم', places: ['course/2', 'assign/2150', 'messages'] },
]) {
  test(`with the largest text, no word is cut on the smallest phone (${locale})`, async ({ browser, client, site }) => {
    const context = await browser.newContext({
      locale,
      viewport: { width: 320, height: 640 },
      reducedMotion: 'reduce',
    });
    // Browsers that a program drives get English.
    await context.addInitScript(() => Object.defineProperty(Navigator.prototype, 'webdriver', { get: () => false }));
    const page = await context.newPage();
    await page.goto(`${client}/login/credentials?siteUrl=${encodeURIComponent(site)}`);
    await page.locator('input:not([type=password]):visible').fill('student');
    await page.locator('input[type=password]:visible').fill('school');
    await page.keyboard.press('Enter');
    await expect(page.locator('page-core-mainmenu')).toBeVisible({ timeout: 30_000 });

    await page.goto(`${client}/more/settings/general`);
    await expect(page.locator('ion-title', { hasText: settings })).toBeVisible();
    await page.locator('ion-segment-button').last().click();
    // The root font size shows that the choice has taken effect; measuring earlier would test the
    // old size.
    await expect.poll(() => page.evaluate(() => getComputedStyle(document.documentElement).fontSize)).toBe('24px');
    expect(await cutWords(page)).toEqual([]);

    for (const place of places) {
      await page.goto(`${client}/home/${place}`);
      await expect(page.locator('ion-content :is(ion-item, h2, td):visible').first()).toBeVisible();
      await expect(page.locator('ion-spinner:visible')).toHaveCount(0);
      // Polled, since the layout may still shift after the spinners are gone. The place is passed
      // as the message, to name the failing page.
      await expect.poll(() => cutWords(page), place).toEqual([]);
    }
    await page.goto(`${client}/home/assign/2152/edit`);
    await expect(page.locator('ion-title', { hasText: title })).toBeVisible();
    expect(await cutWords(page)).toEqual([]);
    await context.close();
  });
}
