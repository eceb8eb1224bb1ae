/*
 * Takes a learner from not knowing a course to reading in it, once by search and once through the
 * categories. Both ways lead to a preview with an enrol button, a question to confirm and, for the
 * course with a key, a form for the key. Whether the contents can be reached is what tells before
 * and after apart.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, startSignedIn } from './steps.ts';

/**
 * Pages that were left can stay in the document, so only what is visible counts.
 */
const row = (page: Page, name: string) => page.locator('ion-item:visible', { hasText: name }).first();
const preview = (page: Page) => page.locator('page-core-courses-course-preview').last();

test('a learner finds a course by search, reads what it is about and joins it', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await page.getByRole('button', { name: 'Search courses' }).first().click();
  const search = page.locator('page-core-courses-search');
  await search.getByRole('searchbox').fill('unicorns');
  await page.keyboard.press('Enter');
  await expect(search.getByText('Courses found: 0')).toBeVisible();
  await search.getByRole('searchbox').fill('rowing');
  await search.getByRole('button', { name: 'Search', exact: true }).click();
  await expect(search.getByText('Courses found: 1')).toBeVisible();
  await row(page, 'Rowing club').click();

  await expect(preview(page).getByText('You will get wet.')).toBeVisible();
  // Nobody gets to the contents from here before joining; the same preview shows the entry
  // afterwards.
  await expect(preview(page).getByText('Contents')).toHaveCount(0);
  await preview(page).getByRole('button', { name: 'Enrol me' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  await preview(page).getByText('Contents').click();
  await expect(page.locator('page-core-course-section').getByText('Who is coming?')).toBeVisible();
});

test('a learner goes through the categories to a course that has a key', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await page.goto(`${client}/more/courses/available`);
  await expect(row(page, 'Choir of the lighthouse')).toBeVisible();

  await page.goto(`${client}/more/courses/categories`);
  await row(page, 'Sciences').click();
  await row(page, 'Chemistry in the kitchen').click();
  await preview(page).getByRole('button', { name: 'Enrol me' }).click();
  await page.getByRole('button', { name: 'OK' }).click();

  const key = page.locator('page-core-courses-self-enrol-password');
  await expect(key.getByRole('button', { name: 'Enrol me' })).toBeDisabled();
  await key.getByRole('textbox').fill('pepper');
  await key.getByRole('button', { name: 'Enrol me' }).click();
  await expect(page.getByText('Incorrect enrolment key')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  // A wrong key leaves the form open, and fill puts the new key in place of the old one.
  await key.getByRole('textbox').fill('saffron');
  await key.getByRole('button', { name: 'Enrol me' }).click();

  await expect(preview(page).getByRole('button', { name: 'Enrol me' })).toHaveCount(0);
  await back(page);
  // The same row that led to the preview before now opens the course itself.
  await row(page, 'Chemistry in the kitchen').click();
  await expect(page.locator('page-core-course-section').getByText('Why salt melts ice')).toBeVisible();
});
