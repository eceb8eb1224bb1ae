/*
 * Follows assignments through the browser, from handing in to grading, with the network cut, the
 * session ended or the site falling silent on the way. The helpers at the top act on the visible
 * page, while `control` changes the demo site or reads what it was asked, and `elsewhere` calls it
 * as if from another device. The order of going offline, changing the site and coming back online
 * is what most of the offline cases test, so these steps can't be swapped.
 */
import type { BrowserContext, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, elsewhere, screen, startSignedIn, untilKept } from './steps.ts';

const REPORT = 2150;
const DRAWING = 2151;
const LOGBOOK = 2152;
const CHART = 2153;
const LETTER = 2154;
const ESSAY = 2155;
const AGAIN = 2156;
const BOAT = 2157;

const SAVE = 'mod_assign_save_submission';

const open = (page: Page, client: string, cmId: number) => page.goto(`${client}/home/assign/${cmId}`);
/**
 * Earlier pages can stay in the document with buttons of the same name, so the last match is
 * taken.
 */
const press = (page: Page, name: string) => screen(page).getByRole('button', { name, exact: true }).last().click();
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).last().click();
const badge = (page: Page, text: string) => page.locator('ion-badge:visible', { hasText: text });

async function write(page: Page, text: string): Promise<void> {
  const editor = page.locator('.core-rte-editor:visible');
  await editor.click();
  // Moves the caret to the end, so that the text is added to what the editor holds already. This
  // is why some callers begin their text with a space.
  await page.keyboard.press('ControlOrMeta+End');
  await page.keyboard.type(text);
}

async function attach(page: Page, name: string, content: string): Promise<void> {
  // The wait starts before the clicks that open the chooser and is awaited only after them;
  // awaiting it here would block the test.
  const chooser = page.waitForEvent('filechooser');
  await press(page, 'Add a file');
  await page.locator('ion-action-sheet').getByText('Choose a file').click();
  await (await chooser).setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(content) });
  // Returns when the file is listed, so that a caller can save directly afterwards.
  await expect(page.locator('core-attachments').getByText(name)).toBeVisible();
}

/** How often the site was asked to take a submission. */
const countSaves = async (site: string) =>
  (await control(site)).requests.flatMap(({ functions }) => functions).filter(({ name }) => name === SAVE).length;

test('a student hands in work and learns what it was worth', async ({ page, keptClient: client, site }) => {
  await startSignedIn(page, client, site);

  await open(page, client, ESSAY);
  await expect(badge(page, 'Submitted for grading')).toBeVisible();
  await tab(page, 'Grade');
  await expect(page.getByText('84.00 / 100.00')).toBeVisible();
  await expect(page.getByText('Clear and honest.')).toBeVisible();
  await expect(page.getByText('Tides, marked.pdf')).toBeVisible();
  await press(page, 'Show the grade in detail');
  await expect(page.locator('ion-modal').getByText('Explains the cause')).toBeVisible();
  await page.locator('ion-modal').getByRole('button', { name: 'Close' }).click();

  // A draft: another text, another file in place of the old one, and then it is final.
  await open(page, client, LOGBOOK);
  await expect(badge(page, 'Draft, not submitted')).toBeVisible();
  await press(page, 'Edit submission');
  await write(page, ' Tuesday was clear.');
  // The old file goes first, and the alert has to be confirmed before the new one is attached.
  await page.locator('core-attachments core-file').getByRole('button', { name: 'Delete' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await attach(page, 'Monday.txt', 'Fog, seals, tea, and a whale.');
  await press(page, 'Save');
  // The size is that of the new file: its sentence has 29 characters of one byte each, so this
  // fails if the old file stayed.
  await expect(page.getByText('29 bytes')).toBeVisible();
  await expect(page.getByText('Tuesday was clear.')).toBeVisible();
  // Pressed without the checkbox first: the statement must hold the submission back. The second
  // press, after the box is ticked, is the one that goes through.
  await press(page, 'Submit assignment');
  await expect(page.getByText('Please agree to the statement first.')).toBeVisible();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await page.getByRole('checkbox').click();
  await press(page, 'Submit assignment');
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(badge(page, 'Submitted for grading')).toBeVisible();

  // A second attempt that begins with the first one.
  await open(page, client, AGAIN);
  await press(page, 'Start from a copy of my last attempt');
  await expect(page.getByText('Twelve anemones, nine whelks.')).toBeVisible();

  // The work of a team, which is finished when all say so.
  await open(page, client, CHART);
  // One member submits for the team, but others still have to, so the badge stays at draft.
  await press(page, 'Submit assignment');
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByText('Still have to submit')).toBeVisible();
  await expect(badge(page, 'Draft, not submitted')).toBeVisible();
});

/** A report that isn't saved yet. */
async function writeWithoutNetwork(page: Page, context: BrowserContext, client: string, site: string): Promise<void> {
  await startSignedIn(page, client, site);
  await open(page, client, REPORT);
  await expect(badge(page, 'Nothing submitted')).toBeVisible();
  // Has to come before the network goes, since the form is opened and filled in offline from here
  // on.
  await untilKept(page);
  await context.setOffline(true);
  await press(page, 'Add submission');
  await write(page, 'Forty limpets.');
}

test('what was written for an activity that is gone can still be read', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await writeWithoutNetwork(page, context, client, site);
  await press(page, 'Save');
  await expect(page.getByText('Only on this device, not submitted')).toBeVisible();
  // The activity disappears while the device is still offline, so the first attempt to send the
  // text already meets the deletion.
  await control(site, { activity: { id: REPORT, deleted: true } });
  await context.setOffline(false);
  const reason = page.getByText("The site didn't accept it: It belongs to something that no longer exists.");
  await expect(reason).toBeVisible();

  await page.goto(`${client}/home/course/20`);
  await screen(page).getByRole('button', { name: 'More options' }).click();
  // A refresh fetches the course anew from a site that no longer has the activity; the unsent text
  // must outlive that.
  await page.locator('ion-popover').getByText('Refresh').click();
  await expect(page.getByText('Forty limpets.')).toBeVisible();

  await page.goto(`${client}/more/settings/sync`);
  await expect(page.getByText('Forty limpets.')).toBeVisible();
  await press(page, 'Discard');
  await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  // After the user has discarded it, no copy may be left on the page.
  await expect(page.getByText('Forty limpets.')).toHaveCount(0);
});

test('a student sees the own work at once, also when the site doesn’t answer', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await open(page, client, LOGBOOK);
  await expect(page.getByText('Monday. Fog until ten')).toBeVisible();
  // The first visit above has loaded the submission. From now on its status gets no answer, so the
  // second visit has to show what is known already.
  await control(site, { faults: [{ kind: 'silence', function: 'mod_assign_get_submission_status', times: 0 }] });
  await open(page, client, LOGBOOK);
  // The app waits 30 seconds for an answer.
  await expect(page.getByText('Monday. Fog until ten')).toBeVisible({ timeout: 25_000 });
  await expect(badge(page, 'Draft, not submitted')).toBeVisible();
  await press(page, 'Edit submission');
  // The limit again lies below the 30 seconds of the app, so the editor can't have waited for the
  // request to give up.
  await expect(page.locator('.core-rte-editor:visible')).toContainText('Monday. Fog until ten', { timeout: 25_000 });
});

test('work done without a network arrives once, and never over newer work', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await writeWithoutNetwork(page, context, client, site);
  await attach(page, 'Count.txt', 'limpets 40');
  await press(page, 'Save');
  await expect(page.getByText('Only on this device, not submitted')).toBeVisible();
  await expect(screen(page).getByText('Count.txt').last()).toBeVisible();
  // Unsent work must not look like submitted work.
  await expect(badge(page, 'Submitted for grading')).toHaveCount(0);

  // The network is back, and the site does the work, but its first answer gets lost.
  await control(site, { faults: [{ kind: 'lost', function: SAVE }] });
  await context.setOffline(false);
  // Each round reloads and gives the badge 5 seconds; rounds repeat until one succeeds, as it
  // isn't known when the app sends.
  await expect(async () => {
    await page.reload();
    await expect(badge(page, 'Submitted for grading')).toBeVisible({ timeout: 5000 });
  }).toPass();
  await expect(page.getByText('Only on this device, not submitted')).toHaveCount(0);
  // The site has carried out the save whose answer was lost. A count of 2 would mean that the app
  // sent the same work again instead of noticing this.
  expect(await countSaves(site)).toBe(1);

  // Later the student goes on at home while the phone has unsent work.
  await press(page, 'Edit submission');
  await write(page, ' And one shoe.');
  await context.setOffline(true);
  await press(page, 'Save');
  await expect(page.getByText('Only on this device, not submitted')).toBeVisible();
  // Saving takes the id of the assignment, not the number in the page's address, so it is looked
  // up first.
  const assign = await elsewhere(site, 'student', 'mod_assign_get_assignments', { 'courseids[0]': '20' });
  // Saves at the site while the phone is still offline with its own text. Both versions now follow
  // from the same earlier one, which makes the conflict.
  await elsewhere(site, 'student', SAVE, {
    assignmentid: assign.courses[0].assignments[0].id,
    'plugindata[onlinetext_editor][text]': '<p>Written at home.</p>',
    'plugindata[onlinetext_editor][format]': '1',
    'plugindata[onlinetext_editor][itemid]': '0',
  });
  await context.setOffline(false);
  await expect(page.getByText('This submission was changed on the site in the meantime.')).toBeVisible();
  // Both texts must be in view before the choice, so that the student can compare them.
  await expect(page.getByText('Written at home.')).toBeVisible();
  await expect(page.getByText('And one shoe.')).toBeVisible();
  await press(page, 'Use my version');
  await expect(page.getByText('Written at home.')).toHaveCount(0);
  await expect(badge(page, 'Submitted for grading')).toBeVisible();
});

test('work that is handed in just as the session ends arrives after signing in again', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await open(page, client, REPORT);
  await press(page, 'Add submission');
  await write(page, 'Forty limpets.');
  // The session ends after the text is written and before it is saved, so the save itself is what
  // runs into it.
  await control(site, { expireTokens: true });
  await press(page, 'Save');
  // No question whether to discard what is on the device already.
  await screen(page).getByRole('textbox', { name: 'Password' }).fill('school');
  await press(page, 'Sign in');
  // Signing in leads back to the editor with the text in it. Nothing was sent yet, so it has to be
  // saved again.
  await expect(page.locator('.core-rte-editor:visible')).toContainText('Forty limpets.');
  await press(page, 'Save');
  await expect(badge(page, 'Submitted for grading')).toBeVisible();
});

test('a teacher grades beside the list, also without a network', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  // Wide enough for the list and the submission to stand side by side; the steps below use both
  // without going back.
  await page.setViewportSize({ width: 1024, height: 768 });
  await startSignedIn(page, client, site, 'teacher');
  const list = page.locator('page-addon-mod-assign-submission-list .master');
  const pick = async (label: string, choice: string) => {
    await page.locator('ion-select:visible', { hasText: label }).click();
    await page.locator('ion-action-sheet').getByText(choice).click();
    // Waits until the sheet has gone, since it would catch the next click while it closes.
    await expect(page.locator('ion-action-sheet')).toHaveCount(0);
  };

  // By state and by group, with points.
  await open(page, client, REPORT);
  await page.getByRole('button', { name: 'Need grading' }).click();
  await expect(list.locator('ion-item h2')).toHaveCount(2);
  await list.locator('ion-select').click();
  await page.locator('ion-action-sheet').getByText('Red boat').click();
  await list.getByText('Lena').click();
  await expect(page.getByText('Wir haben zu spät angefangen.')).toBeVisible();
  await tab(page, 'Grade');
  // Just above the maximum: the app must refuse it and stay on the form, where 72.5 is then
  // accepted.
  await page.getByRole('textbox', { name: 'Grade out of 100' }).fill('101');
  await press(page, 'Done');
  await expect(page.getByText('Please enter a number from 0 to 100.')).toBeVisible();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await page.getByRole('textbox', { name: 'Grade out of 100' }).fill('72.5');
  await press(page, 'Edit: Feedback comments');
  await write(page, 'Begin earlier.');
  await page.locator('ion-modal').getByRole('button', { name: 'Done' }).click();
  await expect(page.locator('ion-modal')).toHaveCount(0);

  // The app is closed before anything was saved, and after the device has noted it.
  await page.waitForTimeout(1500);
  // Nothing was sent before this reload, so what the form shows afterwards can come only from the
  // device.
  await page.reload();
  await tab(page, 'Grade');
  await expect(page.getByText("This is what you wrote earlier and haven't sent yet.")).toBeVisible();
  await expect(page.getByText('Begin earlier.')).toBeVisible();

  await context.setOffline(true);
  await press(page, 'Done');
  await expect(list.getByText('Grade not sent yet')).toBeVisible();
  await context.setOffline(false);
  // The list shows those that need grading. Once the grade has arrived the pupil no longer belongs
  // there, and the row goes.
  await expect(list.getByText('Lena')).toHaveCount(0);

  // A group without work is no dead end.
  for (const group of ['Blue boat', 'All participants']) {
    await list.locator('ion-select').click();
    await page.locator('ion-action-sheet').getByText(group).click();
    // Two needed grading at the start and one of them has a grade now, so one is left for all
    // participants. The blue boat has none, and its empty list must still let the teacher pick
    // another group.
    await expect(list.locator('ion-item h2')).toHaveCount(group === 'Blue boat' ? 0 : 1);
  }

  // With the words of a scale, and an outcome.
  await open(page, client, DRAWING);
  await page.getByRole('button', { name: 'Submitted' }).click();
  await expect(list.locator('ion-item h2')).toHaveCount(1);
  await tab(page, 'Grade');
  await pick('Grade', 'Good');
  await pick('Observes closely', 'Always');
  await press(page, 'Done');
  // Reads the grade back from the facts on the page, so it isn't enough that the form closed.
  await expect(page.locator('.core-facts:visible > div', { hasText: 'Current grade' })).toContainText('Good');

  // Nobody's name is shown.
  await open(page, client, LETTER);
  await page.getByRole('button', { name: 'Participants' }).click();
  // The names are a word and a number without a space. The check after it makes sure that a real
  // name doesn't slip through.
  await expect(list.getByRole('heading', { name: /^Participant\d+$/ }).first()).toBeVisible();
  await expect(list.getByText('Maya')).toHaveCount(0);

  // After a grade the list stands where it stood.
  const rows = list.locator('ion-item:has(h2)');
  const submitted = rows.filter({ hasText: 'Submitted for grading' }).last();
  await submitted.click();
  // A lower window makes the list longer than the screen; otherwise it couldn't scroll and the
  // comparison below would prove nothing.
  await page.setViewportSize({ width: 1024, height: 480 });
  await rows.last().scrollIntoViewIfNeeded();
  await expect(rows.first()).not.toBeInViewport();
  // Measured after scrolling and before grading. An equal box afterwards means that neither the
  // scroll position nor the order of the rows has changed.
  const place = await submitted.boundingBox();
  await tab(page, 'Grade');
  await page.getByRole('textbox', { name: 'Grade out of 100' }).fill('50');
  await press(page, 'Done');
  await expect(submitted).toContainText('Graded');
  expect(await submitted.boundingBox()).toEqual(place);
  await page.setViewportSize({ width: 1024, height: 768 });

  // One grade for a whole team.
  await open(page, client, CHART);
  await page.getByRole('button', { name: 'Drafts' }).click();
  await list.getByText('Maya').click();
  await tab(page, 'Grade');
  await page.getByRole('textbox', { name: 'Grade out of 100' }).fill('90');
  await press(page, 'Done');
  // The grade was given to one member, and five rows show it: the whole team has it.
  await expect(list.getByText('Graded', { exact: true })).toHaveCount(5);
});

test('what the app can’t show of a submission is named', async ({ page, client, site }) => {
  // Set before signing in, so that the client meets the site without its plugins from the start.
  await control(site, { settings: { sitePlugins: false } });
  await startSignedIn(page, client, site);
  await open(page, client, BOAT);
  await expect(page.getByText("You can't edit this submission in the app")).toBeVisible();
  // Accepts the readable label or the bare name of the part; either tells the student what is
  // missing.
  await expect(page.getByText('Boat used').or(page.getByText('boat', { exact: true }))).toBeVisible();
});
