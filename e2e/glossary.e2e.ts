/*
 * Walks through a glossary as a learner: sorting, searching, reading, rating and writing entries,
 * with and without a network. The helpers at the top find the list, the newest entry page and the
 * form, and the tests combine them. Calls made through elsewhere act as the user sam on the site
 * itself, to prepare data or to cause a conflict. Tests that go offline first open the glossary
 * and wait with untilKept, and only then cut the network, so this order has to stay.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, elsewhere, startSignedIn, untilKept } from './steps.ts';

/**
 * This is a course module id, as used in the app's addresses. The site's functions for entries
 * want the glossary's own id instead, which glossaryArgs looks up.
 */
const WORDS = 2130;
const list = (page: Page) => page.locator('addon-mod-glossary-index .list');
/**
 * The pattern is tied to the start of the name but not to its end, so 'Oar' also finds 'Oar lock'.
 * The concept goes in unescaped: a question mark would act as part of the pattern, which is why a
 * later test leaves it out.
 */
const row = (page: Page, concept: string) => list(page).getByRole('button', { name: new RegExp(`^${concept}`) });
/**
 * A link in an entry can open another entry while the earlier page is still in the document, so
 * the last one counts.
 */
const entry = (page: Page) => page.locator('page-addon-mod-glossary-entry').last();
const form = (page: Page) => page.locator('page-addon-mod-glossary-edit');

async function openGlossary(page: Page, client: string, cmId = WORDS): Promise<void> {
  await page.goto(`${client}/home/glossary/${cmId}`);
  await expect(page.getByRole('button', { name: 'Search entries' })).toBeVisible();
}

/**
 * Returns right after the click on Save without waiting for a result, because a caller may expect
 * either a new row or an alert. The definition goes in by keyboard, so the click that focuses the
 * editor has to come first.
 */
async function write(page: Page, concept: string, definition: string): Promise<void> {
  await page.getByRole('button', { name: 'New entry' }).click();
  await form(page).getByLabel('Concept').fill(concept);
  await form(page).locator('[contenteditable]').click();
  await page.keyboard.type(definition);
  await form(page).getByRole('button', { name: 'Save' }).click();
}

/**
 * Waits until the menu has gone, so that it can't cover the page or be mistaken for the next one.
 */
async function chooseInMenu(page: Page, entryOfMenu: string): Promise<void> {
  await page.locator('ion-header:visible').last().getByRole('button', { name: 'More options' }).click();
  await page.locator('ion-popover').getByText(entryOfMenu, { exact: true }).click();
  await expect(page.locator('ion-popover')).toHaveCount(0);
}

test('a learner finds a word in every order and reads all that others say about it', async ({ page, client, site }) => {
  await startSignedIn(page, client, site, 'sam');
  await openGlossary(page, client);
  await expect(list(page).locator('ion-item-divider').nth(1)).toHaveText('A');
  await page.getByRole('button', { name: 'Sort entries' }).click();
  await page.locator('ion-popover').getByText('By category').click();
  await expect(list(page).locator('ion-item-divider').first()).toHaveText('Hull');
  await expect(list(page).locator('ion-item-divider').last()).toHaveText('Without a category');

  await page.getByRole('button', { name: 'Search entries' }).click();
  await page.getByRole('searchbox').fill('way out');
  await page.keyboard.press('Enter');
  await expect(list(page).getByRole('button')).toHaveCount(1);
  await row(page, 'Tide pool').click();
  await expect(entry(page).getByText('Lena Großmann-Böttcher')).toBeVisible();
  await expect(entry(page).getByRole('img', { name: 'A tide pool' })).toBeVisible();
  await expect(entry(page).getByText('Who lives here.pdf')).toBeVisible();
  await expect(entry(page).getByRole('button', { name: 'rock pools' })).toBeVisible();
  await entry(page).locator('ion-select').click();
  await page.locator('ion-action-sheet').getByText('9', { exact: true }).click();
  await expect(entry(page).locator('ion-select')).toContainText('9');
  await entry(page)
    .getByRole('button', { name: /Comments/ })
    .click();
  await expect(page.locator('page-core-comments-viewer')).toContainText('windy');
  await back(page);

  // The words lead on to each other.
  await entry(page).getByRole('link', { name: 'flood' }).click();
  await expect(entry(page)).toContainText('The water comes in.');
});

test('two learners explain the same word, one of them at sea', async ({ page, context, keptClient: client, site }) => {
  await startSignedIn(page, client, site);
  await openGlossary(page, client);
  await expect(row(page, 'Anchor')).toBeVisible();
  await untilKept(page);
  // From here on the browser has no network, while calls through elsewhere still reach the site.
  await context.setOffline(true);
  // What the device knows already, it says at once.
  await write(page, 'anchor', 'It is heavy.');
  await expect(page.locator('ion-alert')).toContainText('There is already an entry called “anchor”');
  await page.locator('ion-alert').getByRole('button', { name: 'Cancel' }).click();
  // Cancelling left the form open with its definition, so only the concept changes. The entry that
  // waits is therefore 'Oar' with 'It is heavy.', which is checked again after the conflict.
  await form(page).getByLabel('Concept').fill('Oar');
  await form(page).getByRole('button', { name: 'Save' }).click();
  await expect(row(page, 'Oar')).toContainText('Not sent');
  // Sam's entry has the same concept but another definition, so the two can be told apart at the
  // end.
  const given = { definitionformat: '1', concept: 'Oar', definition: '<p>A long spoon.</p>' };
  const { entries } = await elsewhere(site, 'sam', 'mod_glossary_get_entries_by_letter', await glossaryArgs(site));
  expect(entries.length).toBeGreaterThan(0);
  // The glossary's own id is taken from an entry that exists already, hence the check above that
  // there is one.
  await elsewhere(site, 'sam', 'mod_glossary_add_entry', { ...given, glossaryid: String(entries[0].glossaryid) });

  await context.setOffline(false);
  // The conflict shows up without any further click once the network is back. Sam's 'Oar' may be
  // in the list too, so the message picks out the learner's own.
  await expect(row(page, 'Oar').filter({ hasText: 'exists already' })).toBeVisible();
  await row(page, 'Oar').filter({ hasText: 'exists already' }).click();
  await expect(form(page).locator('[contenteditable]')).toHaveText('It is heavy.');
  await form(page).getByLabel('Concept').fill('Oar lock');
  await form(page).getByRole('button', { name: 'Save' }).click();
  await expect(row(page, 'Oar lock')).toBeVisible();
  await expect(list(page).getByText('Not sent')).toHaveCount(0);
  // Both 'Oar' and 'Oar lock' match here. The first is opened, and its text proves that Sam's
  // entry wasn't overwritten.
  await row(page, 'Oar').first().click();
  await expect(entry(page)).toContainText('A long spoon.');
});

/**
 * Turns the course module id into arguments that ask for the entries of all letters. If course 20
 * has no such glossary, the find gives undefined and taking the id from it throws.
 */
async function glossaryArgs(site: string): Promise<Record<string, string>> {
  const { glossaries } = await elsewhere(site, 'sam', 'mod_glossary_get_glossaries_by_courses', {
    'courseids[0]': '20',
  });
  const { id } = glossaries.find(({ coursemodule }: { coursemodule: number }) => coursemodule === WORDS);
  return { id: String(id), letter: 'ALL' };
}

test('a glossary that was downloaded is read at sea, with its pictures and links', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openGlossary(page, client);
  await chooseInMenu(page, 'Download');
  // The menu is opened again because its entry tells when the download is complete, which may take
  // up to a minute. Escape then closes it.
  await page.locator('ion-header:visible').last().getByRole('button', { name: 'More options' }).click();
  await expect(page.locator('ion-popover').getByText('Downloaded')).toBeVisible({ timeout: 60_000 });
  await page.keyboard.press('Escape');
  await untilKept(page);
  await context.setOffline(true);

  // This is a full page load without a network, so the app itself has to come from the device as
  // well as the glossary.
  await page.goto(`${client}/home/glossary/${WORDS}`);
  await page.getByRole('button', { name: 'Search entries' }).click();
  await page.getByRole('searchbox').fill('rocks');
  await page.keyboard.press('Enter');
  await expect(list(page).getByRole('button')).toHaveCount(1);
  await row(page, 'Tide pool').click();
  const picture = entry(page).getByRole('img', { name: 'A tide pool' });
  // An image that failed to load can still be found by its name, but its natural width stays 0.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
  await entry(page).locator('ion-select').click();
  await page.locator('ion-action-sheet').getByText('8', { exact: true }).click();
  await expect(entry(page).getByText('Not sent yet')).toBeVisible();
  await entry(page)
    .getByRole('button', { name: /Comments/ })
    .click();
  await expect(page.locator('page-core-comments-viewer')).toContainText('windy');
  await back(page);
  await entry(page).getByRole('link', { name: 'flood' }).click();
  await expect(entry(page)).toContainText('The water comes in.');

  // The glossary is opened twice: offline it must announce the waiting rating, and once online the
  // notice must go away.
  await openGlossary(page, client);
  await expect(page.getByText('This glossary has changes')).toBeVisible();
  await context.setOffline(false);
  await openGlossary(page, client);
  await expect(page.getByText('This glossary has changes')).toHaveCount(0);
  const { requests } = await control(site);
  // Each recorded request can carry several functions, so they are flattened before counting.
  // Exactly one rating means that it was neither lost nor sent twice.
  const sent = requests.flatMap(({ functions }) => functions).filter(({ name }) => name === 'core_rating_add_rating');
  expect(sent).toHaveLength(1);
});

test('a word in a forum leads to what the glossary says, and a new one waits for the teacher', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  const { entries } = await elsewhere(site, 'sam', 'mod_glossary_get_entries_by_letter', await glossaryArgs(site));
  const { id } = entries.find(({ concept }: { concept: string }) => concept === 'Bowline');
  // The link carries the site's own address for the entry, with the id found just before. The
  // click must end on the app's entry page all the same.
  const message = `<p>Tie a <a href="${site}/mod/glossary/showentry.php?eid=${id}">bowline</a>.</p>`;
  const { discussionid } = await elsewhere(site, 'sam', 'mod_forum_add_discussion', {
    forumid: String((await firstForum(site)).id),
    subject: 'Knots',
    message,
  });
  await page.goto(`${client}/home/discussion/${discussionid}`);
  await page.getByRole('link', { name: 'bowline' }).click();
  await expect(entry(page)).toContainText('Makes a loop that never slips');

  // The neighbouring module, 2131, is the glossary where a new entry waits for approval.
  await openGlossary(page, client, WORDS + 1);
  await write(page, 'Where do we sleep?', 'Ask on Monday.');
  await row(page, 'Where do we sleep').click();
  await expect(entry(page)).toContainText('A teacher has to approve this entry');
});

/**
 * Finds the forum by its course module id, because adding a discussion needs the forum's own id.
 */
async function firstForum(site: string): Promise<{ id: number }> {
  const forums = await elsewhere(site, 'sam', 'mod_forum_get_forums_by_courses', { 'courseids[0]': '20' });
  return forums.find(({ cmid }: { cmid: number }) => cmid === 2100);
}
