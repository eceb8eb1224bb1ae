/*
 * Plays workshops through from handing in to final grades, with a learner, a classmate and a
 * teacher who each have a browser context of their own. The site is moved from phase to phase
 * between their turns, and whoever is next opens the workshop again to see it. Shorter tests cover
 * the plan, assessment forms brought by a plugin, work done offline, deletion, and two forms open
 * at once. The helpers open a workshop, press buttons, write in the editor on top and choose from
 * lists. What the site holds is read from the screens, and once from the site itself.
 */
import type { Browser, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, elsewhere, screen, startSignedIn, untilKept } from './steps.ts';

/**
 * Course module numbers. The same number stands in the address of a workshop and tells the site
 * which activity toPhase changes.
 */
const STORY = 2181;
const KNOT = 2182;
const BOAT = 2185;
const WAVE = 2186;
const POSTER = 2189;

const open = (page: Page, client: string, cmId: number) => page.goto(`${client}/home/workshop/${cmId}`);
/**
 * Several forms on one screen can each have a button of this name, so the last one is pressed.
 */
const press = (page: Page, name: string) => screen(page).getByRole('button', { name, exact: true }).last().click();
/**
 * The tests set 30 before classmates assess, 40 before the teacher grades, and 50 before the
 * results are read. The call goes to the site and not through a page, so it also works while the
 * browser is offline.
 */
const toPhase = (site: string, id: number, phase: number) => control(site, { activity: { id, settings: { phase } } });

async function write(page: Page, text: string): Promise<void> {
  const editor = page.locator('.core-rte-editor:visible').last();
  await editor.click();
  // The click puts the caret somewhere in the middle, so it is moved to the end first. "We
  // waited." followed by " And waited." relies on this.
  await page.keyboard.press('ControlOrMeta+End');
  await page.keyboard.type(text);
}

async function choose(page: Page, label: string, choice: string): Promise<void> {
  await page.locator('ion-select:visible', { hasText: label }).click();
  await page.locator('ion-action-sheet').getByText(choice, { exact: true }).click();
  // A sheet that is still closing could be taken for the one of the next choice.
  await expect(page.locator('ion-action-sheet')).toHaveCount(0);
}

/** Somebody else at a device of their own. */
async function another(browser: Browser, client: string, site: string, username: string): Promise<Page> {
  // A context has its own cookies and storage, so this person's session and stored data stay apart
  // from those of the other pages in the test.
  const context = await browser.newContext({ viewport: { width: 1024, height: 768 }, reducedMotion: 'reduce' });
  const page = await context.newPage();
  await startSignedIn(page, client, site, username);
  return page;
}

/**
 * The optional callback runs when the form is filled but not yet saved, for a test that has to
 * change something at the site at that very moment.
 */
async function handIn(page: Page, title: string, text: string, beforeSaving?: () => Promise<unknown>): Promise<void> {
  await press(page, 'Add submission');
  await page.getByRole('textbox', { name: 'Title' }).fill(title);
  await write(page, text);
  await beforeSaving?.();
  await press(page, 'Save');
}

test('a class writes, judges each other, and learns what it was worth', async ({ page, browser, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, STORY);
  await expect(page.getByText('Who is on board')).toBeVisible();

  // What is missing is said before anything is sent.
  await press(page, 'Add submission');
  await page.getByRole('textbox', { name: 'Title' }).fill('Fog & fish');
  await press(page, 'Save');
  await expect(page.getByText('Please write something first.')).toBeVisible();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await write(page, 'We waited.');
  // The wait begins before the button is pressed, and is awaited only after the menu entry opens
  // the chooser. Begun later, it could miss the event.
  const chooser = page.waitForEvent('filechooser');
  await press(page, 'Add a file');
  await page.locator('ion-action-sheet').getByText('Choose a file').click();
  await (await chooser).setFiles({ name: 'Crew.txt', mimeType: 'text/plain', buffer: Buffer.from('A gull') });
  await press(page, 'Save');
  await expect(page.getByText('Crew.txt')).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Fog & fish' })).toBeVisible();
  await press(page, 'Edit submission');
  await write(page, ' And waited.');
  await press(page, 'Save');
  // The editor disappears when the form has closed. Without this wait the text below could be
  // found in the editor itself.
  await expect(page.locator('.core-rte-editor:visible')).toHaveCount(0);
  await expect(page.getByText('We waited. And waited.')).toBeVisible();

  // The whole class moves on.
  await toPhase(site, STORY, 30);
  const yuki = await another(browser, client, site, 'yuki');
  await open(yuki, client, STORY);
  await yuki.getByRole('heading', { name: 'Fog & fish' }).click();
  await expect(yuki.getByText('We waited. And waited.')).toBeVisible();
  await expect(yuki.getByText('I could follow most of them.')).toBeVisible();
  await press(yuki, 'Save');
  // Nothing has been chosen yet, so Save must point at two missing answers instead of sending the
  // form.
  await expect(yuki.getByText('This answer is missing.')).toHaveCount(2);
  // The device may end the app in the background.
  await expect(async () => {
    await yuki.getByText('I could follow most of them.').click();
    await yuki.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await yuki.reload();
    await expect(yuki.getByRole('radio', { name: 'I could follow most of them.' })).toBeChecked({ timeout: 10_000 });
  }).toPass({ timeout: 60_000 });
  await yuki.getByText('Short and right.').click();
  await write(yuki, 'I smelled it.');
  await press(yuki, 'Save');
  await expect(yuki.locator('ion-badge:visible', { hasText: /^\s*Assessed/ })).toBeVisible();

  // The teacher looks through it beside the list, and has the last word.
  await toPhase(site, STORY, 40);
  const teacher = await another(browser, client, site, 'teacher');
  await open(teacher, client, STORY);
  const list = teacher.locator('page-core-course-module-split .master');
  await choose(teacher, 'Separate groups', 'Red boat');
  // The author is not in the red boat, so her absence here and her presence under the blue one
  // show that the list follows the group.
  await expect(list.getByText('Maya Okafor')).toHaveCount(0);
  await choose(teacher, 'Separate groups', 'Blue boat');
  await list.getByText('Maya Okafor').click();
  // The 60.0 comes from the classmate's assessment. The teacher's 75 has to replace it in this
  // same list further down.
  await expect(list.getByText('Grade for submission (of 80): 60.0')).toBeVisible();
  await teacher.locator('addon-mod-workshop-assessment:visible', { hasText: '由紀 田中' }).click();
  await expect(teacher.getByText('I smelled it.')).toBeVisible();
  // This grades the assessor and not the author: 15 of 20 is what the classmate finds at the end.
  await choose(teacher, 'Grade for assessment in place', '15');
  await press(teacher, 'Save');
  await expect(teacher.getByText('Grade for assessment (of 20): 15.0').last()).toBeVisible();
  await teacher.getByText('Publish submission').click();
  await choose(teacher, 'Grade in place of the calculated one', '75');
  await write(teacher, 'One hears the fog.');
  await press(teacher, 'Save');
  await expect(list.getByText('Grade for submission (of 80): 75.0')).toBeVisible();

  // The results become visible now. The author reads 75.0 / 80.0 and the teacher's words, the
  // classmate 15.0 / 20.0 for judging.
  await toPhase(site, STORY, 50);
  await open(page, client, STORY);
  await expect(page.getByText('75.0 / 80.0')).toBeVisible();
  await expect(page.getByText('One hears the fog.')).toBeVisible();
  await press(page, 'Show more');
  await page.getByText('由紀 田中').click();
  await expect(page.getByText('I smelled it.')).toBeVisible();
  // The author sees the classmate's form as it was filled in, with the choice still marked.
  await expect(page.getByRole('radio', { name: 'Short and right.' })).toBeChecked();
  await open(yuki, client, STORY);
  await expect(yuki.getByText('15.0 / 20.0')).toBeVisible();
});

test('the plan of a workshop leads to each task', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  // Before the examples are judged nothing can be handed in.
  await open(page, client, POSTER);
  await expect(page.getByText('Assess the examples')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Add submission' })).toHaveCount(0);
  // The wait for the new window has to begin before the click that opens it.
  const examples = page.waitForEvent('popup');
  await page.getByText('Assess the examples').click();
  // The address may be carried inside another one, where "/mod" reads "%2Fmod", so it is decoded
  // before the comparison.
  expect(decodeURIComponent((await examples).url())).toContain(`/mod/workshop/view.php?id=${POSTER}`);

  await open(page, client, STORY);
  await page.getByText('Submission phase').click();
  const plan = page.locator('ion-modal');
  await expect(plan.getByText('Grading evaluation phase')).toBeVisible();
  // A task in the plan is a way in: this one must open the form, with its title field.
  await plan.getByText('Submit your work').click();
  await expect(page.getByRole('textbox', { name: 'Title' })).toBeVisible();
});

test('a way to assess that a plugin of the site brings is used like the others', async ({
  page,
  browser,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await open(page, client, BOAT);
  await page.getByText('L’île aux oiseaux').click();
  await expect(page.getByText('The boat for this trip')).toBeVisible();
  // Saving with no boat chosen must be refused, first by an alert and then by a message at the
  // question.
  await press(page, 'Save');
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(screen(page).getByText('You must answer this question')).toBeVisible();
  // The plugin brings a plain select element, which takes selectOption, while the app's own lists
  // open a sheet.
  await page.getByRole('combobox', { name: 'Boat' }).selectOption('Kittiwake');
  await press(page, 'Save');
  await expect(page.locator('ion-badge:visible', { hasText: /^\s*Assessed/ })).toBeVisible();
  // Opened again, the form must show the stored choice, so the plugin's answer has made the way
  // back as well.
  await page.getByText('L’île aux oiseaux').click();
  await expect(page.getByRole('combobox', { name: 'Boat' })).toHaveValue('Kittiwake');

  // With plugins off, a new device has nothing that could draw this form. The page must then name
  // the type it can't show and offer no Save button.
  await control(site, { settings: { sitePlugins: false } });
  const other = await another(browser, client, site, 'student');
  await open(other, client, BOAT);
  await other.getByText('L’île aux oiseaux').click();
  await expect(other.getByText("The app can't show this type of assessment: boat.")).toBeVisible();
  await expect(screen(other).getByRole('button', { name: 'Save' })).toHaveCount(0);
});

test('what was written without a network is sent once, and refused work can be read', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await open(page, client, KNOT);
  await expect(page.getByText('Nœud de chaise')).toBeVisible();
  // The workshop is opened and its data kept while there is still a network, since all that
  // follows up to the save happens without one.
  await untilKept(page);
  await context.setOffline(true);
  await page.getByText('Nœud de chaise').click();
  await page.getByText('I tied it at the first try.').click();
  await page.getByText('Short and right.').click();
  await write(page, 'Merci.');
  await press(page, 'Save');
  await expect(page.locator('ion-badge:visible', { hasText: /^\s*Assessed/ })).toBeVisible();
  await expect(page.getByText('Not sent yet')).toBeVisible();
  await context.setOffline(false);
  // Nobody presses anything here: the return of the network alone must start the sending, which
  // may take up to a minute.
  await expect(page.getByText('Not sent yet')).toHaveCount(0, { timeout: 60_000 });

  await open(page, client, STORY);
  // Waiting for this text makes sure that the workshop has loaded before the network goes.
  await expect(page.getByText('Who is on board')).toBeVisible();
  await context.setOffline(true);
  await handIn(page, 'Fog', 'We waited.');
  await expect(page.getByText('Not sent yet')).toBeVisible();
  // The phase changes while the submission still waits on the device, so the site refuses it when
  // it finally arrives.
  await toPhase(site, STORY, 30);
  await context.setOffline(false);
  await expect(page.getByText("The site didn't accept it: You can’t submit your work now")).toBeVisible({
    timeout: 60_000,
  });
  // The refused work doesn't count as handed in, yet its text stays readable and can be copied.
  await expect(page.getByText('You have not submitted your work yet.')).toBeVisible();
  await expect(page.getByText('We waited.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Copy to clipboard' })).toBeVisible();
});

test('a submission can be deleted, and kept after all', async ({ page, context, keptClient: client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, STORY);
  // Should the session end just then, nobody is asked whether to discard what the device has kept.
  await handIn(page, 'Fog', 'We waited.', () => control(site, { expireTokens: true }));
  await screen(page).getByRole('textbox', { name: 'Password' }).fill('school');
  await press(page, 'Sign in');
  // The form is there again, and what was saved has reached the site.
  await expect(page.getByRole('textbox', { name: 'Title' })).toHaveValue('Fog');
  const args = { workshopid: '32002' };
  // The site is asked directly. Arrays must agree in length here, so exactly one submission may
  // exist, whatever its content. The id is the workshop's own and differs from the module number
  // in STORY.
  expect(await elsewhere(site, 'student', 'mod_workshop_get_submissions', args)).toMatchObject({ submissions: [{}] });
  await press(page, 'Save');
  await press(page, 'Show more');
  await expect(page.getByRole('button', { name: 'Delete submission' })).toBeVisible();
  await untilKept(page);
  await context.setOffline(true);
  const remove = async () => {
    await press(page, 'Delete submission');
    await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  };
  // The first removal is made offline and only waits on the device, so Restore can still take it
  // back. The second one, made online, has to go through.
  await remove();
  await press(page, 'Restore');
  await expect(page.getByRole('button', { name: 'Delete submission' })).toBeVisible();
  await context.setOffline(false);
  await remove();
  await expect(page.getByText('You have not submitted your work yet.')).toBeVisible();
});

test('words in one form survive when the other one is saved', async ({ page, client, site }) => {
  await startSignedIn(page, client, site, 'teacher');
  await open(page, client, WAVE);
  await page.getByText('The third one').click();
  // These words are left unsaved in the form of the submission while the form of an assessment is
  // opened and saved.
  await write(page, 'Well seen.');
  await page.locator('addon-mod-workshop-assessment:visible', { hasText: '由紀 田中' }).first().click();
  await expect(page.getByText('Assessment settings')).toBeVisible();
  await write(page, 'Well judged.');
  await press(page, 'Save');
  // The assessment form has closed, so the editor found below is the one of the submission.
  await expect(page.getByText('Assessment settings')).toHaveCount(0);
  await expect(page.getByText('Not sent yet')).toHaveCount(0);
  await expect(page.locator('.core-rte-editor:visible')).toHaveText('Well seen.');
  await page.locator('ion-back-button:visible').last().click();
  // Going back with unsaved words raises a question; Cancel stays on the form, so that it can be
  // saved after all.
  await page.locator('ion-alert').getByRole('button', { name: 'Cancel' }).click();
  await press(page, 'Save');
  await expect(page.locator('.core-rte-editor:visible')).toHaveCount(0);
  // Opening the submission once more shows that the words were stored and were not just left over
  // in the editor.
  await page.locator('addon-mod-workshop-submission:visible', { hasText: 'The third one' }).click();
  await expect(page.locator('.core-rte-editor:visible')).toHaveText('Well seen.');
});
