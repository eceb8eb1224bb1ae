/*
 * Goes through feedback activities as a learner and as a teacher, in a browser against a demo
 * site. The learner's journeys check that an answer decides which page comes next, that answering
 * can be broken off and taken up, and that answers given without a network or with an ended
 * session still reach the site. The teacher's journey reads the results. Activities are opened by
 * address after signing in, and control sets up trouble on the site or tells what it was asked.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, screen, startSignedIn, untilKept } from './steps.ts';

const TRIP = 2200;
const EXHIBITION = 2201;
/** One question, as often as one likes. */
const IDEAS = 2202;

const open = (page: Page, client: string, cmId = TRIP) => page.goto(`${client}/home/feedback/${cmId}`);
const press = (page: Page, name: string) => screen(page).getByRole('button', { name, exact: true }).last().click();
/**
 * Finds the question by a part of its text, whatever its case. The part has to fit one question on
 * the screen, because clicking or filling fails on two matches.
 */
const question = (page: Page, name: string) => screen(page).locator('addon-mod-feedback-item', { hasText: name });

/**
 * Answers the first page so that Next goes on. 'No' leads to the question about staying on land,
 * 'Yes' to the one about what was seen.
 */
async function answerFirstPage(page: Page, wasOnTheWater: 'Yes' | 'No'): Promise<void> {
  const choices = screen(page).getByRole('radiogroup', { name: '1. Were you on the water? Required' });
  await choices.getByRole('radio', { name: wasOnTheWater }).click();
  await question(page, 'hours').getByRole('spinbutton').fill('7.5');
  await press(page, 'Next');
}

test('a feedback asks page after page what follows, and goes on where one stopped', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client);
  await press(page, 'Answer the questions');
  await expect(question(page, 'Think of last week').locator('img')).toBeVisible();
  await question(page, 'hours').getByRole('spinbutton').fill('70');
  await press(page, 'Next');
  await expect(page.getByText('The number is out of range [0, 12]')).toBeVisible();
  // The required choice is still empty and 70 is above 12: that makes two.
  await expect(page.locator('.core-danger-item')).toHaveCount(2);
  await answerFirstPage(page, 'No');
  await expect(question(page, 'Why did you stay on land?')).toBeVisible();
  // Nothing needs to be complete for the way back.
  await press(page, 'Previous');
  await answerFirstPage(page, 'Yes');
  await question(page, 'What did you see').getByRole('checkbox', { name: 'Seals' }).click();
  await question(page, 'What did you see').getByRole('checkbox', { name: 'Fog & rain' }).click();
  await press(page, 'Next');
  await question(page, 'do better').getByRole('textbox').fill('Fewer songs.');
  await page.locator('ion-back-button:visible').last().click();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();

  // It goes on at the page that was left, not at the first one.
  await press(page, 'Continue answering');
  await question(page, 'the food').locator('ion-select').click();
  await page.locator('ion-action-sheet').getByText('Like at home').click();
  await question(page, 'do better').getByRole('textbox').fill('More songs.');
  await press(page, 'Submit');
  await expect(page.getByText('Thank you! The next trip will be better.')).toBeVisible();
  await back(page);
  await expect(page.getByText('You have submitted your answers.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Continue answering' })).toHaveCount(0);
});

test('a feedback is answered without a network, and arrives as a whole', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await open(page, client);
  await press(page, 'Answer the questions');
  await expect(question(page, 'on the water')).toBeVisible();
  // The files of the client have to be on the device before the network goes, because later steps
  // may load more of them.
  await untilKept(page);
  await context.setOffline(true);
  // 'No' is answered offline, so the page that follows has to be worked out without the site.
  await answerFirstPage(page, 'No');
  await question(page, 'stay on land').getByRole('textbox').fill('My cat was ill.');
  await press(page, 'Next');
  await press(page, 'Submit');
  await expect(page.getByText('Your answers are saved on this device.')).toBeVisible();
  await back(page);
  await expect(page.getByText("This feedback has changes that haven't been sent yet.")).toBeVisible();

  await context.setOffline(false);
  await expect(page.getByText('You have submitted your answers.')).toBeVisible();
  const { requests } = await control(site);
  const sent = requests.flatMap(({ functions }) => functions).filter(({ name }) => /process_page/.test(name));
  // One call for each page, in order and none twice: the first page, the one for those who stayed
  // on land, the last. Number makes '0' and 0 the same.
  expect(sent.map(({ args }) => Number((args as { page: number }).page))).toEqual([0, 1, 2]);
});

test('who has to sign in again while submitting reads that it was submitted', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await control(site, { activity: { id: IDEAS, settings: { due: 0 } } });
  await open(page, client, IDEAS);
  await press(page, 'Answer the questions');
  await question(page, 'best idea').getByRole('textbox').fill('A sauna.');
  // The token goes only after the question was opened, so that it is submitting that meets the
  // ended session.
  await control(site, { removeTokens: 'student' });
  await press(page, 'Submit');
  await screen(page).getByRole('textbox', { name: 'Password' }).fill('school');
  await screen(page).getByRole('button', { name: 'Sign in' }).click();
  await expect(page.getByText('You have submitted your answers.')).toBeVisible();
  await expect(question(page, 'best idea')).toHaveCount(0);
  await press(page, 'Continue');
  await expect(page).toHaveURL(/course/);
});

test('a teacher sees what the answers come to, who gave them and who didn’t', async ({ page, client, site }) => {
  await page.setViewportSize({ width: 1024, height: 768 });
  await startSignedIn(page, client, site, 'teacher');
  await open(page, client);
  await page.getByRole('tab', { name: 'Analysis' }).click();
  await expect(page.getByText('Average: 6.83')).toBeVisible();
  await expect(page.locator('core-chart canvas')).toHaveCount(3);
  await expect(page.getByText('Dry socks, and fewer songs at night.')).toBeVisible();
  await page.getByText('Responses', { exact: true }).last().click();
  await page.getByText('Response number: 2').click();
  await expect(question(page, 'stay on land')).toContainText('I get seasick.');

  await open(page, client, EXHIBITION);
  await screen(page).locator('ion-select').first().click();
  await page.locator('ion-action-sheet').getByText('Red boat').click();
  await expect(screen(page).locator('ion-item', { hasText: 'Responses' }).first()).toContainText('4');
  await page.getByText('Responses', { exact: true }).first().click();
  await page.locator('page-addon-mod-feedback-respondents').getByText('Lena Großmann-Böttcher').click();
  await expect(question(page, 'Tell us more')).toBeVisible();

  // Opening the address again leaves the answers of one person and starts from the feedback's own
  // page.
  await open(page, client, EXHIBITION);
  await page.getByText("Show who hasn't answered").first().click();
  await expect(screen(page).locator('ion-item', { hasText: 'Maya Okafor' })).toContainText('Not started');
});
