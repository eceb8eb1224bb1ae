/*
 * Answers the same survey twice, as a grid of radio buttons in a wide window and through select
 * boxes in a narrow one. The window gets its size before sign-in, and the required rows are then
 * filled one by one. Both tests end with the same submit and confirm steps. What the site received
 * is read back from its request log, so the checks cover the screen as well as the data sent.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, screen, startSignedIn, untilKept } from './steps.ts';

const LEARNING = 2210;
/**
 * The rows that must be answered. The second test submits after these alone, so the select and the
 * text box of the first test are optional.
 */
const ROWS = 7;

const submit = (page: Page) => screen(page).getByRole('button', { name: 'Submit' });

async function finish(page: Page): Promise<void> {
  await submit(page).click();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
}

/** What the site got: its answers, by their keys. */
async function getAnswers(site: string): Promise<{ key: string; value: string }[][]> {
  // One inner list comes back per submit call, so a survey sent twice would show as two lists.
  const { requests } = await control(site);
  return requests
    .flatMap(({ functions }) => functions)
    .filter(({ name }) => name === 'mod_survey_submit_answers')
    .map(({ args }) => Object.values((args as { answers: { key: string; value: string }[] }).answers));
}

test('a survey is answered in a grid, once all that must be answered is', async ({ page, client, site }) => {
  await page.setViewportSize({ width: 1024, height: 768 });
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/survey/${LEARNING}`);
  const often = page.getByRole('radio', { name: /Often$/ });
  await expect(often).toHaveCount(ROWS);
  for (let row = 0; row < ROWS; row++) {
    await expect(submit(page)).toBeDisabled();
    await often.nth(row).click();
  }
  await screen(page).locator('ion-select:visible').click();
  await page.locator('ion-action-sheet').getByText('1 to 2 minutes').click();
  await screen(page).getByRole('textbox').fill('Less fog, please.');
  await finish(page);
  await expect(page.getByText('You have completed this survey.')).toBeVisible();
  const [answers] = await getAnswers(site);
  // Nine values in order: seven times 4 for "Often", 2 for "1 to 2 minutes", then the typed text.
  expect(answers.map(({ value }) => value)).toEqual([...Array(ROWS).fill('4'), '2', 'Less fog, please.']);
});

test('a survey is answered on a phone without a network', async ({ page, context, keptClient: client, site }) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await startSignedIn(page, client, site);
  await page.goto(`${client}/home/survey/${LEARNING}`);
  await expect(submit(page)).toBeVisible();
  await untilKept(page);
  await context.setOffline(true);
  for (let row = 0; row < ROWS; row++) {
    await expect(submit(page)).toBeDisabled();
    await page.locator('ion-select:visible').nth(row).click();
    await page.locator('ion-action-sheet').getByText('Almost never').click();
    await expect(page.locator('ion-action-sheet')).toHaveCount(0);
  }
  await finish(page);
  await expect(page.getByText("This survey has changes that haven't been sent yet.")).toBeVisible();
  await expect(submit(page)).toHaveCount(0);
  await context.setOffline(false);
  await expect(page.getByText('You have completed this survey.')).toBeVisible();
  // Exactly one submission may arrive after the network returns; a repeated one would give ['1',
  // '1'].
  expect((await getAnswers(site)).map((answers) => answers[0].value)).toEqual(['1']);
});
