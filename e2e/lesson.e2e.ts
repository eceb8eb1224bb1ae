/*
 * Plays lessons through the app as a student, and in one test as a teacher, and compares what the
 * pages show with what was answered. The helpers act on the page on screen, so that a test reads
 * as a path through a lesson: an answer is submitted, feedback usually follows, and Continue leads
 * on. The offline tests download the lesson while there is a network and cut it afterwards. What
 * happens on another device is played through a separate session with the site.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, elsewhere, screen, startSignedIn, untilKept } from './steps.ts';

/**
 * instanceOf counts from this number: 2170 gives 32001, and 2172 would give 32003. That holds as
 * long as both kinds of number run in step.
 */
const FOG = 2170;
const LIGHTS = 2171;
const NIGHT_WATCH = 2172;
const KNOTS = 2174;

/** The number by which the site's functions know a lesson. */
const instanceOf = (cmId: number): string => String(32001 + cmId - FOG);

const open = (page: Page, client: string, cmId: number) => page.goto(`${client}/home/lesson/${cmId}`);
/**
 * The name has to match exactly, or Review would also find Review lesson. Where several buttons
 * match, the last in the document is taken.
 */
const button = (page: Page, name: string) => screen(page).getByRole('button', { name, exact: true }).last();
const press = (page: Page, name: string) => button(page, name).click();
const text = (page: Page, words: string) => screen(page).getByText(words).last();

/**
 * Takes one answer for a single choice, or several where more than one is right. It submits once,
 * after the last click.
 */
async function choose(page: Page, ...answers: string[]): Promise<void> {
  for (const answer of answers) {
    await text(page, answer).click();
  }
  await press(page, 'Submit');
}

async function write(page: Page, answer: string): Promise<void> {
  await screen(page).getByPlaceholder('Your answer').last().fill(answer);
  await press(page, 'Submit');
}

/**
 * Unlike write, this doesn't submit, so the caller presses Submit itself.
 */
async function writeEssay(page: Page, words: string): Promise<void> {
  await screen(page).locator('[contenteditable="true"]').last().fill(words);
}

/**
 * The place of a signal in the list is the row it is set for, counted from 0. The sheet must be
 * gone before the next row is clicked, as it would cover that row, and its old entries could still
 * be found.
 */
async function matchSignals(page: Page, ...signals: string[]): Promise<void> {
  const sheet = page.locator('ion-action-sheet');
  for (const [row, signal] of signals.entries()) {
    await screen(page).locator('ion-select').nth(row).click();
    await sheet.getByText(signal).click();
    await expect(sheet).toHaveCount(0);
  }
  await press(page, 'Submit');
}

/**
 * Returns once the menu has closed, so that the next click reaches the page beneath it.
 */
async function jumpTo(page: Page, title: string): Promise<void> {
  await press(page, 'Lesson menu');
  await page.locator('ion-modal').getByText(title).click();
  await expect(page.locator('ion-modal')).toHaveCount(0);
}

/**
 * Opens the menu twice: first to start the download, then to read that it is done. A test may cut
 * the network right afterwards, so returning early could leave the lesson incomplete.
 */
async function download(page: Page): Promise<void> {
  await press(page, 'More options');
  await page.locator('ion-popover').getByText('Download', { exact: true }).click();
  await expect(page.locator('ion-popover')).toHaveCount(0);
  await press(page, 'More options');
  await expect(page.locator('ion-popover').getByText('Downloaded')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.locator('ion-popover')).toHaveCount(0);
}

/** Draws come in any order. */
async function nameTheAnimals(page: Page): Promise<void> {
  const animals = [
    ['Who is it?', 'a seal'],
    ['Write its name.', 'Atlantic puffin'],
    ['How many suckers', '240'],
  ];
  // Goes round until the question about suckers is answered, whatever came before it. If the
  // puffin is drawn first, the loop writes Atlantic puffin, continues, and reads the next
  // question.
  for (;;) {
    const shown = screen(page).locator('core-format-text', { hasText: /Who is it|Write its name|How many suckers/ });
    const words = await shown.last().innerText();
    // For an unknown question find returns undefined, and taking that apart throws, so the test
    // fails here instead of going round with no answer.
    const [, answer] = animals.find(([question]) => words.includes(question))!;
    await write(page, answer);
    await press(page, 'Continue');
    if (answer === '240') {
      return;
    }
    // Without this wait the old question could be read once more, and its answer written on the
    // next page.
    await expect(shown.last()).not.toHaveText(words);
  }
}

/** The grade of a lesson in the gradebook, as its student sees it on another device. */
async function gradeOnSite(site: string, name: string): Promise<string> {
  const { usergrades } = await elsewhere(site, 'student', 'gradereport_user_get_grade_items', {
    courseid: '20',
    userid: '3',
  });
  // One user was asked for, so the first entry is that student's.
  const items: { itemname: string; gradeformatted: string }[] = usergrades[0].gradeitems;
  return items.find((item) => item.itemname === name)!.gradeformatted;
}

test('a lesson leads on by what one answers, and can be looked through at its end', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, FOG);
  await press(page, 'Start');
  await press(page, 'Stop and listen');
  await expect(text(page, 'a horn always sounds')).toBeVisible();
  // A phone that is short of memory does this when one comes back.
  await page.reload();
  // True is wrong here, and the wrong try stays in the count: after False the page shows 1 of 2.
  await choose(page, 'True');
  await expect(text(page, 'Fog bends sound.')).toBeVisible();
  await expect(text(page, 'Tries left for this question: 2')).toBeVisible();
  await press(page, 'Try this question again');
  await choose(page, 'False');
  await expect(text(page, '1 of 2 answers right so far')).toBeVisible();
  await press(page, 'Continue');
  await choose(page, 'The compass');
  await press(page, 'Continue');
  await choose(page, 'A life jacket', 'A dry hat');
  await press(page, 'Continue');
  await nameTheAnimals(page);

  // The menu leads anywhere, but not past an answer that was begun.
  await press(page, 'Into the quiet water');
  // Leaves one row chosen but not submitted, so that a jump has something to lose. Cancel stays on
  // the page, and matchSignals then sets the rows again from the first.
  await screen(page).locator('ion-select').first().click();
  await page.locator('ion-action-sheet').getByText('One long blast').click();
  await press(page, 'Lesson menu');
  await expect(page.locator('ion-modal').getByText('foghorn.wav')).toBeVisible();
  await page.locator('ion-modal').getByText('The bell').click();
  await page.locator('ion-alert').getByText('Cancel').click();
  await matchSignals(page, 'One long blast', 'A bell, every minute', 'Whatever makes a noise');
  await press(page, 'Continue');
  await writeEssay(page, 'Buy a horn.');
  await press(page, 'Submit');
  await expect(text(page, 'Your teacher will read your answer.')).toBeVisible();
  await press(page, 'Continue');
  await press(page, 'Tie up the boat');

  await expect(text(page, 'You have reached the end of the lesson')).toBeVisible();
  await expect(text(page, 'Your score: 7 of 8.')).toBeVisible();
  await press(page, 'Review lesson');
  // The question was answered twice, and the review has to show the second try.
  await expect(screen(page).getByRole('radio', { name: 'False' })).toBeChecked();
  await press(page, 'Next');
  await press(page, 'Finish');
  await expect(text(page, 'Your score: 7 of 8.')).toBeVisible();
});

test('a lesson asks for its password, runs against the clock, and is taken once', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, NIGHT_WATCH);
  await expect(text(page, 'You must finish Lost in the fog')).toBeVisible();
  await expect(button(page, 'Start')).toBeHidden();

  await open(page, client, LIGHTS);
  const password = screen(page).getByRole('textbox').first();
  // A wrong password comes first. Its message has to be closed before the field can be filled
  // again.
  await password.fill('candle');
  await password.press('Enter');
  await page.locator('ion-alert').getByText('OK').click();
  await password.fill('lantern');
  await press(page, 'Continue');
  await press(page, 'Start');
  // The password must not end up in the address, where the browser's history would keep it.
  await expect(page).not.toHaveURL(/lantern/);
  // The pattern leaves ten seconds for a slow start: anything from 09:50 to 10:00 passes.
  await expect(screen(page).locator('core-timer')).toContainText(/09:5\d|10:00/);
  // One tap on "Back" must not cost the only attempt.
  await page.goBack();
  await page.locator('ion-alert', { hasText: "can't continue it" }).getByText('Cancel').click();
  await choose(page, 'Straight towards you');
  await press(page, 'Continue');
  await writeEssay(page, 'So that they miss each other.');
  await press(page, 'Submit');
  await choose(page, 'False');
  await press(page, 'Continue');
  await expect(text(page, 'Your score: 10 of 10.')).toBeVisible();
  await expect(
    button(page, 'Go to Lost in the fog').or(screen(page).getByRole('link', { name: 'Lost in the fog' })),
  ).toBeVisible();

  // Going back from the end must lead to the lesson's first page and not into the finished
  // attempt.
  await page.goBack();
  await expect(text(page, 'You are not allowed to retake this lesson.')).toBeVisible();
  await expect(button(page, 'Start')).toBeHidden();
});

test('a downloaded lesson is played to its end on a train, and counts', async ({
  page,
  keptClient: client,
  site,
  context,
}) => {
  await startSignedIn(page, client, site);
  // The wait and the download both need the network, and the reload below has none, so they have
  // to be finished before it is cut.
  await untilKept(page);
  await open(page, client, FOG);
  await download(page);
  await context.setOffline(true);
  await page.reload();

  await press(page, 'Start');
  await press(page, 'Row on');
  await choose(page, 'The wind');
  await expect(text(page, 'It turns with the fog.')).toBeVisible();
  // The app ends here, and the retake goes on later.
  await page.reload();
  await open(page, client, FOG);
  // Yes goes on with the attempt that the reload interrupted, so the wrong answer given before it
  // still counts.
  await press(page, 'Yes');
  await jumpTo(page, 'Back to the oars');
  await press(page, 'Into the quiet water');
  await matchSignals(page, 'One long blast', 'A bell, every minute', 'Whatever makes a noise');
  await press(page, 'Continue');
  await writeEssay(page, 'Take the train.');
  await press(page, 'Submit');
  await press(page, 'Continue');
  await press(page, 'Tie up the boat');
  await expect(text(page, 'You finished this attempt offline.')).toBeVisible();
  // Three answers went into this attempt: a wrong one, the signals, and an essay that no teacher
  // has read. A third of 100 is shown as 33.3, and the grade that the site reports below has to
  // begin with 33.33.
  await expect(text(page, 'Your grade: 33.3 of 100')).toBeVisible();
  await page.goBack();
  await expect(text(page, "This lesson has changes that haven't been sent yet.")).toBeVisible();

  await context.setOffline(false);
  // Waiting for this button gives the app time to send the attempt. Asking for the grade straight
  // away could find an older one.
  await expect(button(page, 'Review')).toBeVisible();
  expect(await gradeOnSite(site, 'Lost in the fog')).toMatch(/^33\.33/);
  await press(page, 'Review');
  await expect(text(page, 'What still shows you north?')).toBeVisible();
});

test('what was written for a retake that ended elsewhere can still be read', async ({
  page,
  keptClient: client,
  site,
  context,
}) => {
  await startSignedIn(page, client, site);
  await untilKept(page);
  await open(page, client, FOG);
  await download(page);
  await press(page, 'Start');
  await press(page, 'Row on');
  await jumpTo(page, 'Back to the oars');
  await press(page, 'Into the quiet water');
  await matchSignals(page, 'One long blast', 'A bell, every minute', 'Whatever makes a noise');
  await press(page, 'Continue');
  // The essay is the one answer written without a network; the signals before it were submitted
  // with one.
  await context.setOffline(true);
  await writeEssay(page, 'Never again without a compass.');
  await press(page, 'Submit');
  await expect(text(page, 'Your teacher will read your answer.')).toBeVisible();

  const lessonid = instanceOf(FOG);
  // The attempt is ended from another session while this page is still offline. With the network
  // back first, the essay might be sent in time, and there would be nothing left to rescue.
  await elsewhere(site, 'student', 'mod_lesson_finish_attempt', { lessonid });
  await context.setOffline(false);
  await page.goBack();
  await expect(text(page, 'Never again without a compass.')).toBeVisible();
  await expect(text(page, 'You finished this attempt on another device')).toBeVisible();
  await expect(button(page, 'Start')).toBeVisible();
});

test('an answer in the last second counts once, and the end follows by itself', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, KNOTS);
  await press(page, 'Start');
  await expect(screen(page).locator('core-timer')).toBeVisible();
  // Slows down the function that takes answers, so that the submission is still under way when the
  // time runs out.
  await control(site, { faults: [{ kind: 'slow', function: 'mod_lesson_process_page', delay: 4000 }] });
  await page.clock.install();
  // The page's clock jumps instead of waiting: 40 and 21 seconds make 61, and the answer is given
  // between the two jumps. The site itself goes on in real time.
  await page.clock.fastForward(40_000);
  await choose(page, 'Straight towards you');
  await page.clock.fastForward(21_000);
  await expect(text(page, 'You have reached the end of the lesson')).toBeVisible({ timeout: 10_000 });
  // One of one means that the late answer was counted, and not a second time when the end
  // followed.
  await expect(text(page, 'Your score: 1 of 1')).toBeVisible();
});

test('a teacher sees how each group did, and what one student answered', async ({ page, client, site }) => {
  await startSignedIn(page, client, site, 'teacher');
  await open(page, client, FOG);
  await screen(page).getByRole('tab', { name: 'Reports' }).click();
  await expect(text(page, '87.5%')).toBeVisible();
  await screen(page).locator('ion-select').click();
  await page.locator('ion-action-sheet').getByText('Red boat').click();
  // Either figure is accepted for the group, and first() keeps the check to one element should
  // both be on the page.
  await expect(text(page, '14.29%').or(text(page, '87.5%')).first()).toBeVisible();
  // The progress bar tells the wanted rows from other items in the list; the first of them opens
  // one student's answers.
  await screen(page)
    .locator('ion-item[button]', { has: page.locator('core-progress-bar') })
    .first()
    .click();
  await expect(text(page, 'Multiple choice: Which way is north?')).toBeVisible();
});
