import type { Locator, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, elsewhere, openFromOutside, startSignedIn, untilKept } from './steps.ts';

const COUNTED = 2140;
const FINDS = 2141;

const list = (page: Page) => page.locator('addon-mod-data-index');
const entries = (page: Page) => list(page).locator('.log-entry');
const entry = (page: Page, text: string) => entries(page).filter({ hasText: text });
const form = (page: Page) => page.locator('page-addon-mod-data-edit').last();
const single = (page: Page) => page.locator('page-addon-mod-data-entry').last();
const field = (page: Page, type: string) => form(page).locator(`addon-mod-data-field-${type}`);
const press = (place: Locator, name: string) => place.getByRole('button', { name, exact: true }).first().click();

async function openDatabase(page: Page, client: string, cmId = COUNTED): Promise<void> {
  await page.goto(`${client}/home/data/${cmId}`);
  await expect(list(page).locator('addon-mod-data-template, core-empty-box')).toBeVisible();
}

async function choose(page: Page, type: string, ...choices: string[]): Promise<void> {
  await field(page, type).locator('ion-select').click();
  const overlay = page.locator('ion-action-sheet, ion-alert');
  for (const choice of choices) await overlay.getByText(choice, { exact: true }).click();
  await expect(overlay).toHaveCount(0);
}

async function attach(page: Page, type: string, name: string, content: Buffer): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await press(field(page, type), 'Add a file');
  await page.locator('ion-action-sheet').getByText('Choose a file').click();
  const mimeType = type === 'picture' ? 'image/png' : 'text/plain';
  await (await chooser).setFiles({ name, mimeType, buffer: content });
  await expect(field(page, type).getByText(name)).toBeVisible();
}

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

// Where noon in UTC is another day.
test.use({ timezoneId: 'Pacific/Auckland' });

test('a learner adds an entry with all types of fields, changes and deletes it', async ({ page, client, site }) => {
  await page.context().grantPermissions(['geolocation']);
  await page.context().setGeolocation({ latitude: 54.780512345678, longitude: -151.584212345678 });
  await startSignedIn(page, client, site);
  await openDatabase(page, client);
  await page.getByRole('button', { name: 'Add an entry' }).click();

  await form(page).getByRole('textbox', { name: 'Species' }).fill('Sea hare & <co>');
  await press(form(page), 'Save');
  await expect(field(page, 'number').getByText('Required')).toBeVisible();
  // The browser has no value for this, though something stands there.
  await field(page, 'number').locator('input').pressSequentially('1e');
  await press(form(page), 'Save');
  await expect(field(page, 'number').getByText('Enter a number')).toBeVisible();
  await field(page, 'number').locator('input').fill('3');
  await expect(field(page, 'number').getByText('Enter a number')).toHaveCount(0);
  await field(page, 'date').locator('input').fill('2026-12-24');
  await press(field(page, 'latlong'), 'My location');
  await expect(field(page, 'latlong').locator('input').last()).toHaveValue('-151.58421');
  await choose(page, 'menu', 'Storm');
  await choose(page, 'radiobutton', 'High');
  await choose(page, 'checkbox', 'Crabs', 'Seaweed', 'OK');
  await choose(page, 'multimenu', 'Net', 'OK');
  await attach(page, 'picture', 'hare.png', PIXEL);
  await field(page, 'picture').getByLabel('Description of the picture').fill('A hare in the sea');
  await form(page).locator('[contenteditable]').click();
  await page.keyboard.type('It swam away.');
  await attach(page, 'file', 'questions.txt', Buffer.from('Who?'));
  await form(page).getByRole('textbox', { name: 'Read on' }).fill('tides.example/hare');
  await press(form(page), 'Save');

  // As the teacher has laid it out.
  await expect(entry(page, 'Sea hare & <co> × 3')).toContainText('{ 24 December 2026 } by Maya Okafor · Storm');
  await entry(page, 'Sea hare').getByRole('img', { name: 'A hare in the sea' }).click();
  const shown = single(page).locator('addon-mod-data-template');
  for (const text of ['54.78051°N 151.58421°W', 'High', 'CrabsSeaweed', 'Net', 'It swam away.', 'questions.txt']) {
    await expect(shown).toContainText(text);
  }
  await expect(shown.getByRole('link', { name: 'tides.example/hare' })).toHaveAttribute('href', /^http:\/\/tides/);

  await press(single(page), 'Edit');
  await expect(field(page, 'checkbox')).toContainText('Crabs, Seaweed');
  await expect(field(page, 'date').locator('input')).toHaveValue('2026-12-24');
  await field(page, 'number').locator('input').fill('4');
  await press(form(page), 'Save');
  await expect(shown).toContainText('4');
  await expect(shown).toContainText('questions.txt');

  await press(single(page), 'Delete');
  await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await expect(entries(page)).toHaveCount(3);
  await expect(entry(page, 'Sea hare')).toHaveCount(0);
});

test('without a network entries are added, changed and deleted, and sent later', async ({
  page,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openDatabase(page, client);
  await untilKept(page);
  await page.context().setOffline(true);
  await entry(page, 'Limpet').getByRole('button', { name: 'View entry' }).click();
  await expect(single(page)).toContainText('They sit where the waves are.');
  await back(page);

  await page.getByRole('button', { name: 'Add an entry' }).click();
  await field(page, 'text').locator('input').fill('Whelk');
  await field(page, 'number').locator('input').fill('7');
  await attach(page, 'picture', 'whelk.png', PIXEL);
  await press(form(page), 'Save');
  await expect(entry(page, 'Whelk')).toContainText('Not sent yet');

  await press(entry(page, 'Limpet'), 'Edit');
  await field(page, 'number').locator('input').fill('231');
  await press(form(page), 'Save');
  await expect(entry(page, 'Limpet')).toContainText('× 231');
  await press(entry(page, 'Limpet'), 'Delete');
  await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await expect(entry(page, 'Limpet')).toContainText('Deleted offline');
  await press(entry(page, 'Limpet'), 'Restore');
  await expect(entry(page, 'Limpet')).toContainText('Not sent yet');
  await expect(list(page)).toContainText("This database has changes that haven't been sent yet.");

  // Also who closes the app loses nothing.
  await page.reload();
  await expect(entry(page, 'Whelk')).toContainText('Not sent yet');
  await page.context().setOffline(false);
  await expect(list(page).getByText('Not sent yet')).toHaveCount(0, { timeout: 60_000 });
  await expect(entry(page, 'Limpet')).toContainText('× 231');
  await expect(entry(page, 'Whelk').locator('img').first()).toBeVisible();
});

test('what the site refuses after the deadline can still be read', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await openDatabase(page, client);
  await press(entry(page, 'Limpet'), 'Edit');
  await field(page, 'number').locator('input').fill('231');
  await control(site, { activity: { id: COUNTED, settings: { closes: 1 } } });
  await press(form(page), 'Save');
  const alert = page.locator('ion-alert');
  await expect(alert).toContainText('this activity is closed now');
  await alert.getByRole('button').click();

  await expect(entry(page, 'Limpet')).toContainText("The site didn't accept it");
  await expect(entry(page, 'Limpet')).toContainText('× 230');
  await entry(page, 'Limpet').getByRole('button', { name: 'View entry' }).click();
  const own = single(page).locator('.own');
  await expect(own).toContainText('231');
  await press(own, 'Discard');
  await alert.getByRole('button', { name: 'Delete' }).click();
  await expect(own).toHaveCount(0);
  await expect(single(page)).toContainText('230');
});

test('a teacher approves, rates and comments; learners see only what is approved', async ({ page, client, site }) => {
  await startSignedIn(page, client, site, 'teacher');
  await openDatabase(page, client, FINDS);
  await list(page).locator('core-group-selector ion-select').click();
  await page.locator('ion-action-sheet').getByText('Blue boat').click();
  const waiting = list(page).locator('.addon-data-entry', { hasText: 'Waiting for approval' });
  await expect(waiting).toHaveCount(1);
  await press(waiting, 'Approve');
  await expect(waiting).toHaveCount(0);

  await openDatabase(page, client);
  await entry(page, 'Limpet').getByRole('button', { name: 'View entry' }).click();
  await single(page).locator('core-rating-rate ion-select').click();
  await page.locator('ion-action-sheet').getByText('9', { exact: true }).click();
  await expect(single(page).locator('core-rating-aggregate')).toContainText('9');
  await press(single(page), 'Next');
  await expect(single(page)).toContainText('Shore crab');
  await expect(single(page).getByText('Ebbe um zwölf')).toHaveCount(0);
  await press(single(page), 'Previous');
  await expect(single(page)).toContainText('Limpet');
  await single(page).locator('core-comments button').click();
  await expect(page.getByText('What a').first()).toBeVisible();
});

test('entries are searched, sorted and paged', async ({ page, client, site }) => {
  await startSignedIn(page, client, site, 'teacher');
  await openDatabase(page, client, FINDS);
  const cards = list(page).locator('.addon-data-entry');
  await expect(cards).toHaveCount(25);
  await press(list(page), 'Next');
  await expect(cards).toHaveCount(6);

  const modal = page.locator('page-addon-mod-data-search');
  await page.getByRole('button', { name: 'Search entries' }).click();
  await modal.getByRole('searchbox').fill('feather');
  await modal.getByLabel('Sort by').selectOption('Find');
  await modal.getByLabel('Direction').selectOption('Ascending');
  await press(modal, 'Search');
  await expect(list(page)).toContainText('6 of 31 entries found');
  await expect(cards.first()).toContainText('A gull feather (1)');

  await page.getByRole('button', { name: 'Search entries' }).click();
  await modal.locator('ion-segment-button', { hasText: 'Advanced search' }).click();
  await modal.locator('addon-mod-data-field-menu ion-select').click();
  await page.locator('ion-action-sheet').getByText('Middle').click();
  await modal.getByRole('textbox', { name: 'First name' }).fill('nobody');
  await press(modal, 'Search');
  await expect(list(page)).toContainText('No entry matches your search');
  await press(list(page), 'Show all entries');
  await expect(cards).toHaveCount(25);
});

test('a template that means no good shows its entries, and nothing else happens', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await openDatabase(page, client, 2143);
  await expect(list(page)).toContainText('The Flying One');
  await expect(list(page)).toContainText('The end of the list');
  await list(page).getByText('The Flying One').click();
  await expect(page.locator('ion-header:visible').last()).toBeVisible();
  expect(await page.evaluate(() => (window as { escaped?: unknown }).escaped)).toBe(undefined);
  // Nothing lies over the app.
  await page.getByRole('button', { name: 'Search entries' }).click();
  await expect(page.locator('page-addon-mod-data-search')).toBeVisible();
});

test('two people change one entry: nobody overwrites the other unseen', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await openDatabase(page, client);
  await press(entry(page, 'Limpet'), 'Edit');
  await field(page, 'number').locator('input').fill('231');

  const { databases } = await elsewhere(site, 'teacher', 'mod_data_get_databases_by_courses', { 'courseids[0]': '20' });
  const databaseid = String(databases[0].id);
  const { fields } = await elsewhere(site, 'teacher', 'mod_data_get_fields', { databaseid });
  const { entries: all } = await elsewhere(site, 'teacher', 'mod_data_get_entries', { databaseid });
  const changed = await elsewhere(site, 'teacher', 'mod_data_update_entry', {
    entryid: String(all[1].id),
    'data[0][fieldid]': String(fields[0].id),
    'data[0][value]': '"Limpet, flat"',
    'data[1][fieldid]': String(fields[1].id),
    'data[1][value]': '"500"',
  });
  expect(changed).toMatchObject({ updated: true });

  // Also who closes the app in between doesn't replace what has changed meanwhile. The device has it soon after a key.
  await page.waitForTimeout(1500);
  await page.reload();
  await expect(field(page, 'number').locator('input')).toHaveValue('231');
  await press(form(page), 'Save');
  const alert = page.locator('ion-alert');
  await expect(alert).toContainText('This entry was changed on the site');
  await alert.getByRole('button').click();
  await entry(page, 'Limpet, flat').getByRole('button', { name: 'View entry' }).click();
  await expect(single(page).locator('addon-mod-data-template').first()).toContainText('500');
  await expect(single(page).locator('.own')).toContainText('231');
  await press(single(page).locator('.own'), 'Edit');
  await press(form(page), 'Save');
  await expect(single(page).locator('.own')).toHaveCount(0);
  await expect(single(page)).toContainText('231');
});

test('a teacher asks for more while a form is open: it goes on with all that is in it', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openDatabase(page, client, 2142);
  await page.getByRole('button', { name: 'Add an entry' }).click();
  await field(page, 'text').locator('input').fill('Fish soup');
  const fields = [
    { type: 'text', name: 'Dish', required: true },
    { type: 'number', name: 'Minutes' },
    { type: 'menu', name: 'Hot or cold', required: true, param1: 'Hot\nCold' },
  ];
  await control(site, { activity: { id: 2142, settings: { fields } } });
  await press(form(page), 'Save');
  await page.locator('ion-alert').getByRole('button').click();
  await expect(field(page, 'menu')).toContainText('You must supply a value here.');
  await choose(page, 'menu', 'Hot');
  await press(form(page), 'Save');
  await expect(list(page).locator('td').first()).toHaveText('Fish soup');
  // One entry given: now those of the others can be read.
  await expect(list(page)).toContainText('Soupe au pistou');
});

test('links lead to entries, also without a network once the database was downloaded', async ({
  page,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openDatabase(page, client);
  await page.getByRole('button', { name: 'More options' }).click();
  await page.locator('ion-popover').getByText('Download').click();
  await expect(page.locator('ion-popover')).toHaveCount(0);
  await page.getByRole('button', { name: 'More options' }).click();
  await expect(page.locator('ion-popover').getByText('Downloaded')).toBeVisible({ timeout: 60_000 });
  const { databases } = await elsewhere(site, 'student', 'mod_data_get_databases_by_courses', { 'courseids[0]': '20' });
  const databaseid = String(databases[0].id);
  const { entries: all } = await elsewhere(site, 'student', 'mod_data_get_entries', { databaseid });
  const follow = (id: number) => {
    const address = `${site}/mod/data/view.php?d=${databaseid}&rid=${id}`;
    return openFromOutside(page, `tavlinmobile://link=${encodeURIComponent(address)}`);
  };
  await page.reload();
  await follow(all[1].id);
  await expect(single(page)).toContainText('Limpet');
  await untilKept(page);
  await page.context().setOffline(true);
  await page.reload();
  await follow(all[0].id);
  await expect(single(page)).toContainText('Shore crab');
  for (const name of ['A crab on a stone', 'The stone']) {
    const picture = single(page).getByRole('img', { name, exact: true });
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(640);
  }
});
