/*
 * Follows a learner from a learning plan and from a course to the competencies in them, and checks
 * that a rating's grounds can be read offline too. The second test switches the feature off on the
 * site and looks for leftovers on the profile and in the course.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, startSignedIn } from './steps.ts';

const COURSE = 2;
const competency = (page: Page) => page.locator('page-addon-competency-competency');

test('a learner sees what a rating is based on: in a plan, in a course, and on the train', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await startSignedIn(page, client, site);
  await page.getByRole('tab', { name: 'More' }).click();
  await page.getByText('Learning plans').click();
  await page.getByText('Field assistant').click();
  // A locator is looked up anew at each click, so the same row serves again after going back.
  const row = page.locator('page-addon-competency-plan').getByText('Counting in the field');
  await row.click();
  await expect(competency(page).getByText('Counted for three hours, in the rain.')).toBeVisible();
  await back(page);

  // The competency was opened with network just before, so this shows that what was read once
  // stays readable.
  await context.setOffline(true);
  await row.click();
  await expect(competency(page).getByText('Counted for three hours, in the rain.')).toBeVisible();
  await context.setOffline(false);

  await page.goto(`${client}/home/course/${COURSE}`);
  await page.getByRole('tab', { name: 'Competencies' }).click();
  await page.getByRole('button', { name: 'Working safely' }).click();
  await expect(competency(page).getByText('Food webs', { exact: true })).toBeVisible();
  await back(page);
  await expect(page.getByText('You have achieved 2 of 3 competencies in this course.')).toBeVisible();
});

test('competencies are nowhere when the site has switched them off', async ({ page, client, site }) => {
  const registries = ['CoreMainMenuDelegate', 'CoreUserDelegate', 'CoreCourseOptionsDelegate'];
  // join() puts commas between the names:
  // CoreMainMenuDelegate_AddonCompetency,CoreUserDelegate_AddonCompetency and so on. The setting
  // is made before the sign-in, so the app starts with it.
  const disabled = registries.map((registry) => `${registry}_AddonCompetency`).join();
  await control(site, { settings: { config: { tool_mobile_disabledfeatures: disabled } } });
  await startSignedIn(page, client, site);
  await page.goto(`${client}/more/user/3;courseId=${COURSE}`);
  // Something that must be there is awaited first. A count of zero would also hold on a page that
  // is still empty; the Grades tab does the same for the course below.
  await expect(page.getByText('Course completion')).toBeVisible();
  await expect(page.getByText('Competencies')).toHaveCount(0);
  await expect(page.getByRole('tab', { name: 'Learning plans' })).toHaveCount(0);
  await page.goto(`${client}/home/course/${COURSE}`);
  await expect(page.getByRole('tab', { name: 'Grades' }).last()).toBeVisible();
  await expect(page.getByRole('tab', { name: 'Competencies' })).toHaveCount(0);
});
