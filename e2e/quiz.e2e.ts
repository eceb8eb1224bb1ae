/*
 * Takes quizzes as a learner does, from the start of an attempt to its review, and disturbs them
 * on the way with lost networks, ended sessions, closed tabs and expired time. Small helpers find
 * questions and buttons on the current screen, while others ask the site directly what it holds.
 * Comparing the two shows whether an answer is merely visible or really saved. Tests that go
 * offline use `keptClient` and wait for `untilKept` first. `control` steers the site's clock,
 * sessions and faults, and lists the calls it got.
 */
import type { BrowserContext, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, elsewhere, screen, startSignedIn, untilKept } from './steps.ts';

/**
 * These numbers stand in the address of a quiz, where `open` puts them. Each quiz has its own
 * rules, so tests can't swap them freely.
 */
const TIDES = 2160;
const LICENCE = 2161;
const ISLAND = 2162;
const TRIES = 2163;
const CERTAINTY = 2164;
const FOG_HORN = 2165;
const CLOCK = 2166;

/** The numbers by which the site's functions know them. */
const INSTANCES = { [TIDES]: 32001, [ISLAND]: 32003, [CLOCK]: 32007 };

const open = (page: Page, client: string, cmId: number) => page.goto(`${client}/home/quiz/${cmId}`);
const button = (page: Page, name: string) => screen(page).getByRole('button', { name, exact: true }).last();
const press = (page: Page, name: string) => button(page, name).click();
/**
 * The heading must match exactly, or "Question 1" would also find the cards of 10 to 15.
 */
const question = (page: Page, number: number) =>
  screen(page)
    .locator('ion-card', { has: page.getByRole('heading', { name: `Question ${number}`, exact: true }) })
    .last();
/**
 * Covers questions with a field to type in, and takes the first if there are several. Lists,
 * choices and the rich text editor are handled apart.
 */
const answer = (page: Page, number: number) => question(page, number).locator('input[type="text"], textarea').first();

/**
 * Returns once the button is gone, so a caller can look for the result straight away. It suits
 * attempts that end without another question, such as a new sign-in.
 */
async function handIn(page: Page): Promise<void> {
  await press(page, 'Submit all and finish');
  await page.locator('ion-alert').getByText('OK').click();
  await expect(button(page, 'Submit all and finish')).toBeHidden();
}

/** What the site holds of the only attempt of a quiz. */
async function attemptOnSite(site: string, cmId: keyof typeof INSTANCES) {
  // With `all`, finished attempts are returned as well as open ones, so this works before and
  // after handing in. Without an attempt the result is undefined.
  const { attempts } = await elsewhere(site, 'student', 'mod_quiz_get_user_attempts', {
    quizid: String(INSTANCES[cmId]),
    status: 'all',
  });
  return attempts.at(-1);
}

/** The first page of an attempt, as another device would read it. */
async function pageOnSite(site: string, attemptid: number, confirmed = false): Promise<string> {
  const preflight = { 'preflightdata[0][name]': 'confirmdatasaved', 'preflightdata[0][value]': '1' };
  const args = { attemptid: String(attemptid), page: '0', ...(confirmed && preflight) };
  const { questions } = await elsewhere(site, 'student', 'mod_quiz_get_attempt_data', args);
  // The questions' HTML in one string, in which tests look for a saved value such as
  // `value="moon"`.
  return questions.map(({ html }: { html: string }) => html).join('');
}

/** Ends the app without a word, and starts it again. */
async function restart(context: BrowserContext, page: Page, address: string): Promise<Page> {
  // Storage belongs to the context and not to the page, so the new page finds what the old one
  // kept. The old page is of no use afterwards: callers must go on with the one returned.
  await page.close();
  const next = await context.newPage();
  await next.goto(address);
  return next;
}

test('a quiz asks for its password, goes in order, and says what it brought', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, LICENCE);
  await expect(page.getByText('Attempts allowed: 1')).toBeVisible();
  await press(page, 'Start attempt');

  const form = page.locator('ion-modal');
  // The framework adds a copy while a field has the focus.
  const password = form.getByRole('textbox').first();
  await expect(form.getByText('a time limit of 10 mins')).toBeVisible();
  // A wrong password first. The alert has to be closed before the form can be used again.
  await password.fill('seaweed');
  await password.press('Enter');
  await page.locator('ion-alert').getByText('OK').click();
  // Closing the form begins nothing.
  await form.getByRole('button', { name: 'Close' }).click();
  await press(page, 'Start attempt');
  await password.fill('kelp');
  await form.getByRole('button', { name: 'Start attempt' }).click();

  // Ten minutes, less up to ten seconds that the start may have taken.
  await expect(screen(page).locator('core-timer')).toContainText(/09:5\d|10:00/);
  await answer(page, 1).fill('the moon');
  await press(page, 'Next');
  await question(page, 2).getByText('twelve hours').click();
  // Going back is barred in two ways: there is no button for it, and the list of questions answers
  // with a message.
  await expect(button(page, 'Previous')).toBeHidden();
  await press(page, 'Open the list of questions');
  await page.locator('ion-modal').getByText('Question 1').click();
  await expect(page.getByText('can only be answered in order')).toBeVisible();
  await press(page, 'Next');
  await answer(page, 3).fill('Fog, no wind.');
  await press(page, 'Next');
  // One for each of the three questions, so the summary knows all the answers before they are
  // handed in.
  await expect(screen(page).getByText('Answer saved')).toHaveCount(3);
  // Who has to sign in first doesn't submit twice.
  await control(site, { expireTokens: 'student' });
  await press(page, 'Submit all and finish');
  // `handIn` isn't used here, because the sign-in comes between the confirmation and the end of
  // the attempt.
  await page.locator('ion-alert').getByText('OK').click();
  await screen(page).getByRole('textbox', { name: 'Password' }).fill('school');
  await press(page, 'Sign in');

  // The quiz allows one attempt, and the sign-in must not have cost or repeated it.
  await expect(page.getByText('No more attempts are allowed')).toBeVisible();
  await page.getByText('Finished').click();
  await press(page, 'Review');
  await expect(question(page, 1)).toContainText('Correct');
  await expect(page.locator('page-addon-mod-quiz-review').getByText('Not yet graded')).toBeVisible();
});

test('questions of every type are answered, graded and reviewed', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, TIDES);
  await press(page, 'Start attempt');
  const tick = (number: number, text: string) => question(page, number).getByText(text).click();
  /** A list that opens over the page. */
  const choose = async (number: number, list: number, text: string) => {
    // `list` counts the question's lists from 0. The wait for the sheet to go keeps the next click
    // from landing on it while it closes.
    await question(page, number).locator('ion-select').nth(list).click();
    await page.getByRole('radio', { name: text, exact: true }).click();
    await expect(page.locator('ion-action-sheet')).toHaveCount(0);
  };

  await answer(page, 1).fill('moon');
  await tick(2, 'twelve hours');
  await tick(3, 'Limpets');
  await tick(3, 'Barnacles');
  await tick(4, 'False');
  await press(page, 'Next');

  await answer(page, 5).fill('3.5');
  await choose(5, 0, 'm');
  await answer(page, 6).fill('4');
  // Without `exact`, two letters like these would also match inside longer words.
  await question(page, 6).getByText('kn', { exact: true }).click();
  await choose(7, 0, 'The water falls');
  await choose(7, 1, 'The water rises');
  await choose(7, 2, 'The water stands still');
  // These are plain `select` elements, which `selectOption` can set directly. `choose` is for the
  // app's own lists.
  const gaps = question(page, 8).locator('select');
  await gaps.nth(0).selectOption('falls');
  await gaps.nth(1).selectOption('stones');
  await gaps.nth(2).selectOption('rises');
  await answer(page, 9).fill('full');
  await press(page, 'Next');

  await answer(page, 10).fill('9');
  await question(page, 10).locator('select').selectOption('afternoon');
  await tick(10, 'Yes');
  await tick(10, 'Boots');
  await tick(10, 'A lamp');
  await answer(page, 11).fill('Fog.');
  // The click puts the focus into the editor, and the keys then go wherever the focus is.
  await question(page, 12).locator('.core-rte-editor').click();
  await page.keyboard.type('Two crabs fought over a shell.');
  await press(page, 'Next');

  // `entries` counts from 0 and the labels from 1, so "limpet" goes to "Place 1: empty". The word
  // "empty" in the name makes sure that nothing lies there yet.
  for (const [place, word] of ['limpet', 'barnacle', 'shore crab', 'tide pool'].entries()) {
    await question(page, 15).getByRole('button', { name: word, exact: true }).click();
    await question(page, 15)
      .getByRole('button', { name: `Place ${place + 1}: empty` })
      .click();
  }
  await press(page, 'Next');
  // Questions 1 to 12 and 15 were answered, which makes 13. The review below divides the same
  // number: 10 correct, 1 partially correct and 2 to be graded.
  await expect(screen(page).getByText('Answer saved')).toHaveCount(13);
  await handIn(page);

  await page.getByText('Finished').click();
  await press(page, 'Review');
  await press(page, 'Open the list of questions');
  const list = page.locator('ion-modal');
  // `exact` matters, since "Partially correct" contains the word as well and would be counted
  // here.
  await expect(list.getByLabel('Correct', { exact: true })).toHaveCount(10);
  await expect(list.getByLabel('Partially correct')).toHaveCount(1);
  await expect(list.getByLabel('Requires grading')).toHaveCount(2);
  await list.getByText('Question 12', { exact: true }).click();
  await expect(question(page, 12)).toContainText('Two crabs fought over a shell.');
  // Picking a question from the list shows its page alone. The first one comes back after all are
  // put on one page.
  await expect(question(page, 1)).toBeHidden();
  await press(page, 'Open the list of questions');
  await list.getByText('Show all questions on one page').first().click();
  await expect(question(page, 1)).toContainText('It is the moon');
  await expect(question(page, 15)).toContainText('Correct');
});

test('questions can be checked and tried again, with the certainty of the answer', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, TRIES);
  await press(page, 'Start a new attempt');
  // The wrong answer first, so that there is something to try again. The choices can be changed
  // after "Try again", and the second check counts as correct.
  await question(page, 1).getByText('About six hours').click();
  await question(page, 1).getByRole('button', { name: 'Check' }).click();
  await expect(question(page, 1)).toContainText('Not quite. Try again.');
  await question(page, 1).getByRole('button', { name: 'Try again' }).click();
  await question(page, 1).getByText('twelve hours').click();
  await question(page, 1).getByRole('button', { name: 'Check' }).click();
  await expect(question(page, 1)).toContainText('Correct');

  await open(page, client, CERTAINTY);
  await press(page, 'Start a new attempt');
  await question(page, 1).getByText('False').click();
  // The certainty is chosen along with the answer, before the check.
  await question(page, 1).getByText('Very (more than 80%)').click();
  await question(page, 1).getByRole('button', { name: 'Check' }).click();
  await expect(question(page, 1)).toContainText('Correct');

  // A quiz with a rule that the app doesn't know can't be started. The technical names stay hidden
  // until the learner asks for more.
  await open(page, client, FOG_HORN);
  await expect(page.getByText("The app can't show this quiz.")).toBeVisible();
  await expect(page.getByText('quizaccess_whistle')).toBeHidden();
  await page.getByText('Show more').click();
  await expect(page.getByText('quizaccess_whistle')).toBeVisible();
  await expect(page.getByText('soundwave')).toBeVisible();
  await expect(button(page, 'Start attempt')).toBeHidden();
});

test('answers survive a lost connection, a killed app, another tab and another device', async ({
  context,
  page: first,
  keptClient: client,
  site,
}) => {
  let page = first;
  await startSignedIn(page, client, site);
  await open(page, client, CLOCK);
  await press(page, 'Start attempt');
  await page.locator('ion-modal').getByRole('button', { name: 'Start attempt' }).click();
  await answer(page, 1).fill('moon');
  // The number of the attempt stays the same through the restart and is used to ask the site until
  // the end.
  const { id } = await attemptOnSite(site, CLOCK);
  // By itself, while the user does nothing.
  await expect.poll(() => pageOnSite(site, id)).toContain('value="moon"');

  await untilKept(page);
  await context.setOffline(true);
  await answer(page, 2).fill('Rain from the west.');
  await expect(page.getByText("can't be sent at the moment")).toBeVisible();
  await page.keyboard.press('Escape');
  // Turning the page fails without a network. The learner gets a message and stays on the same
  // page, with the text still in its field.
  await press(page, 'Next');
  await page.locator('ion-alert').getByText('OK').click();
  await expect(answer(page, 2)).toHaveValue('Rain from the west.');
  await context.setOffline(false);

  // Follows the return of the network at once, so the answer may still be just on the device when
  // the app ends.
  page = await restart(context, page, `${client}/home/quiz/${CLOCK}`);
  await press(page, 'Continue your attempt');
  await expect(answer(page, 2)).toHaveValue('Rain from the west.');
  await expect(answer(page, 1)).toHaveValue('moon');
  // Read once, without polling: by the time the app shows the attempt again, the site must already
  // have the answer.
  expect(await pageOnSite(site, id)).toContain('Rain from the west.');

  await answer(page, 1).fill('sun');
  // Leaving for another tab of the app is enough to send the change. No button of the quiz is
  // pressed.
  await page.getByRole('tab', { name: 'More' }).click();
  await expect.poll(() => pageOnSite(site, id)).toContain('value="sun"');
  // Field names carry this number and not that of the attempt: with 7, the first answer is
  // `q7:1_answer`.
  const usage = (await attemptOnSite(site, CLOCK)).uniqueid;
  // Moodle accepts an answer only with the current count of the question's steps, so it is read
  // from the site right before it is sent back.
  const check = /name="q\d+:1_:sequencecheck" value="(\d+)"/.exec(await pageOnSite(site, id))![1];
  await elsewhere(site, 'student', 'mod_quiz_process_attempt', {
    attemptid: String(id),
    'data[0][name]': `q${usage}:1_:sequencecheck`,
    'data[0][value]': check,
    'data[1][name]': `q${usage}:1_answer`,
    'data[1][value]': 'full moon',
  });
  // On coming back the app tells of the other device's answer. That one, being newer on the site,
  // replaces "sun".
  await page.getByRole('tab', { name: 'Home' }).click();
  await page.locator('ion-alert').getByText('OK').click();
  await expect(answer(page, 1)).toHaveValue('full moon');
});

test('a file that the site refuses holds up nothing, and can be read and discarded', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, ISLAND);
  await press(page, 'Start attempt');
  await answer(page, 1).fill('moon');
  // Once the device has the quiz, its pages can be turned although the session has ended.
  const asked = async () =>
    (await control(site)).requests.flatMap(({ functions }) => functions.map(({ name }) => name));
  // Calls from before the start don't count. The names are joined and cut at the start of the
  // attempt, and what is looked for has to come after the cut.
  await expect.poll(async () => (await asked()).join().split('mod_quiz_start_attempt')[1]).toContain('check_updates');
  // Who has to sign in again goes on here, and finds the quiz behind it in the end.
  await control(site, { expireTokens: 'student' });
  // Turning the page leads to the sign-in, and after it straight to the page that was asked for.
  await press(page, 'Next');
  await screen(page).getByRole('textbox', { name: 'Password' }).fill('school');
  await press(page, 'Sign in');
  await expect(question(page, 3)).toBeVisible();
  await press(page, 'Previous');
  await expect(answer(page, 1)).toHaveValue('moon');
  await press(page, 'Next');
  await expect(question(page, 3)).toBeVisible();
  await press(page, 'Next');
  const chooser = page.waitForEvent('filechooser');
  await press(page, 'Add a file');
  await page.locator('ion-action-sheet').getByText('Choose a file').click();
  await (await chooser).setFiles({ name: 'film.txt', mimeType: 'text/plain', buffer: Buffer.from('Two crabs.') });
  await expect(question(page, 5).getByText('film.txt')).toBeVisible();
  // 413 is the status for a body that is too large. It is set after the file shows in the
  // question, so the next page turn is what meets it.
  await control(site, { faults: [{ kind: 'status', status: 413, path: 'upload', times: 100 }] });
  await press(page, 'Next');
  await expect(page.locator('ion-alert')).toContainText('“film.txt”: The site didn');
  await page.locator('ion-alert').getByText('OK').click();
  // The refused file doesn't keep the rest of the attempt from being handed in.
  await handIn(page);

  // The file is still listed after the end, so the learner can decide about it. Discarding asks
  // once more.
  await expect(screen(page).getByText('film.txt')).toBeVisible();
  await press(page, 'Discard');
  await page.locator('ion-alert').getByText('Delete').click();
  await expect(screen(page).getByText('film.txt')).toBeHidden();
});

test('when the time is over, the last answers are handed in, also without a network at that moment', async ({
  context,
  page,
  keptClient: client,
  site,
}) => {
  // This device is ten minutes ahead. The site's clock counts.
  await page.clock.install({ time: Date.now() + 600_000 });
  await startSignedIn(page, client, site);
  await open(page, client, CLOCK);
  await press(page, 'Start attempt');
  await page.locator('ion-modal').getByRole('button', { name: 'Start attempt' }).click();
  // Less than a minute is left by the site's clock. An app that went by its own, ten minutes
  // ahead, would take the time for over already.
  await expect(screen(page).locator('core-timer')).toContainText(/00:5\d/);
  await answer(page, 1).fill('moon');
  await untilKept(page);
  await context.setOffline(true);
  // The limit is a minute, so 62 seconds pass it by two. Both clocks have to move by the same
  // amount, the site's in seconds and the page's in milliseconds, or they would disagree on
  // whether the time is over.
  await control(site, { advance: 62 });
  await page.clock.fastForward(62_000);
  await expect(page.getByText('Your answers are saved on this device')).toBeVisible();
  await expect(answer(page, 1)).toBeHidden();
  await context.setOffline(false);
  // Ten more seconds, so that timers of the page come due without the test waiting for them.
  await page.clock.fastForward(10_000);

  // This quiz has a time after the time, in which it can only be submitted.
  await expect(page.getByText('This attempt is overdue')).toBeVisible();
  await handIn(page);
  await expect(page.getByText('Finished')).toBeVisible();
  // The right answer of the last moment counts.
  expect((await attemptOnSite(site, CLOCK)).sumgrades).toBe(1);
  const finished = (await control(site)).requests
    .flatMap(({ functions }) => functions)
    .filter(({ name }) => name === 'mod_quiz_process_attempt');
  // The list covers the whole test, so an answer or a submission sent twice would show up as a
  // third call.
  expect(finished.length).toBe(2);
});

test('an attempt goes on and ends without a network, and is sent later', async ({
  context,
  page: first,
  keptClient: client,
  site,
}) => {
  let page = first;
  await startSignedIn(page, client, site);
  await open(page, client, ISLAND);
  await press(page, 'Start attempt');
  await answer(page, 1).fill('moon');
  const downloaded = async () =>
    (await control(site)).requests
      .flatMap(({ functions }) => functions)
      .filter(({ name }) => name === 'mod_quiz_get_attempt_data').length;
  // At least four calls for pages of the attempt must have reached the site before the cut, since
  // offline the pages can come from nowhere but the device.
  await expect.poll(downloaded).toBeGreaterThan(3);

  await untilKept(page);
  await context.setOffline(true);
  await press(page, 'Next');
  await question(page, 3).getByText('twelve hours').click();
  await press(page, 'Next');
  await expect(question(page, 5)).toBeVisible();
  // Going back offline shows that the choice was kept when the page was turned, not just left
  // standing on the screen.
  await press(page, 'Previous');
  await expect(question(page, 3).getByRole('radio', { name: 'twelve hours' })).toBeChecked();
  await press(page, 'Next');
  await expect(question(page, 5)).toBeVisible();
  await press(page, 'Next');
  // Questions 1 and 3. The fifth was passed without an answer, which doesn't keep the attempt from
  // being handed in.
  await expect(screen(page).getByText('Answer saved')).toHaveCount(2);
  await handIn(page);
  await expect(page.getByText('Finished, but not sent yet')).toBeVisible();

  await context.setOffline(false);
  // The app starts anew with a network and has to send the finished attempt by itself. Nothing is
  // pressed after this.
  page = await restart(context, page, `${client}/home/quiz/${ISLAND}`);
  await expect(page.getByText('Highest grade: 30 / 100.')).toBeVisible();
  // The grade alone could be the app's own view, so the site is asked for the state as well.
  expect((await attemptOnSite(site, ISLAND)).state).toBe('finished');
});
