/*
 * Reads and writes the pages of one wiki, first with the network lost in the middle and then with
 * a second author at work on the same page. Small helpers find the page or form on top, type and
 * save, and pick menu entries. The second author has no browser: his calls and changes go to the
 * site directly. Both tests end by checking that the words typed in the app are on the page.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, elsewhere, startSignedIn, untilKept } from './steps.ts';

const LOG_BOOK = 2120;
/**
 * Each link followed can leave the earlier wiki page in the document, so the last visible one is
 * the one being read.
 */
const shown = (page: Page) => page.locator('addon-mod-wiki-index:visible').last();
const form = (page: Page) => page.locator('page-addon-mod-wiki-edit:visible').last();

async function openWiki(page: Page, client: string): Promise<void> {
  await page.goto(`${client}/home/wiki/${LOG_BOOK}`);
  await expect(shown(page)).toContainText('Everything that the next watch should know');
}

/**
 * Clicking the editor does not clear it: the text joins what the page already says.
 */
async function write(page: Page, text: string): Promise<void> {
  await form(page).locator('[contenteditable]').click();
  await page.keyboard.type(text);
  await form(page).getByRole('button', { name: 'Save' }).click();
}

async function chooseInMenu(page: Page, entry: string): Promise<void> {
  await page.locator('ion-header:visible').last().getByRole('button', { name: 'More options' }).click();
  await page.locator('ion-popover').getByText(entry, { exact: true }).click();
}

test('a learner reads on from page to page, and writes the one that is missing', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openWiki(page, client);
  await expect(shown(page).getByRole('img', { name: 'The pier at low tide' })).toBeVisible();
  await shown(page).getByRole('link', { name: 'Watches' }).click();
  await expect(shown(page)).toContainText('Four hours each.');
  await shown(page).getByRole('link', { name: 'Log book' }).click();
  await expect(shown(page)).toContainText('Everything that the next watch should know');

  // The link names a page that nobody has written, so it opens the form instead of a page.
  await shown(page).getByRole('link', { name: 'Things we lost' }).click();
  await expect(form(page)).toBeVisible();
  await untilKept(page);
  await context.setOffline(true);
  await write(page, 'One oar.');
  await expect(shown(page)).toContainText('One oar.');
  await expect(shown(page)).toContainText('Not sent yet');
  // The unsent page must already be listed among the others, though the site knows nothing of it.
  await page.getByRole('button', { name: 'All pages' }).last().click();
  await expect(page.locator('page-addon-mod-wiki-map')).toContainText('Things we lost');
  await page.locator('page-addon-mod-wiki-map').getByRole('button', { name: 'Close' }).click();

  await context.setOffline(false);
  await chooseInMenu(page, 'Synchronise now');
  // Only the mark may go. The text has to stay when the page has been sent.
  await expect(shown(page)).not.toContainText('Not sent yet');
  await expect(shown(page)).toContainText('One oar.');
});

test('two people write in one page: nothing of either is lost', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await openWiki(page, client);
  await page.getByRole('button', { name: 'All pages' }).click();
  await page.locator('page-addon-mod-wiki-map').getByText('engine').click();
  await expect(shown(page)).toContainText('Ask Daniel first.');
  await chooseInMenu(page, 'Edit');
  await expect(form(page).locator('[contenteditable]')).toContainText('Ask Daniel first.');

  // The learner has the page open, so the site lets nobody else write in it: until the app has been away for too long.
  const pageid = await pageNumber(site, 'engine');
  // The open form holds the lock, so an ordinary call by omar is turned down.
  expect(await elsewhere(site, 'omar', 'mod_wiki_edit_page', { pageid, content: '<p>Mine!</p>' })).toMatchObject({
    errorcode: 'pageislocked',
  });
  // This puts omar's text into the page in spite of the lock, while the learner's form still shows
  // the old text.
  await control(site, { wiki: { username: 'omar', page: 'engine', content: '<p>Ask Omar first.</p>' } });
  await write(page, 'And me. ');
  // The first save meets the changed page and is stopped by an alert. The form then shows omar's
  // version and keeps the learner's words in the editor, and the second save goes through.
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(form(page)).toContainText('Ask Omar first.');
  await expect(form(page).locator('[contenteditable]')).toContainText('And me.');
  await form(page).getByRole('button', { name: 'Save' }).click();
  await expect(shown(page)).toContainText('And me.');
});

/**
 * Finds the number of a page by its title in two calls. LOG_BOOK is a course module number, so the
 * wiki's own id is looked up among the wikis of course 20 first, and its pages are then searched.
 * A title that doesn't exist throws here and ends the test.
 */
async function pageNumber(site: string, title: string): Promise<string> {
  const wikis = await elsewhere(site, 'omar', 'mod_wiki_get_wikis_by_courses', { 'courseids[0]': '20' });
  const { id } = (wikis as { wikis: { id: number; coursemodule: number }[] }).wikis.find(
    ({ coursemodule }) => coursemodule === LOG_BOOK,
  )!;
  const list = await elsewhere(site, 'omar', 'mod_wiki_get_subwiki_pages', { wikiid: String(id) });
  return String((list as { pages: { id: number; title: string }[] }).pages.find((one) => one.title === title)!.id);
}
