/*
 * Lets people write to each other through the app and checks the texts on their screens and on the
 * site. write and openTalk act on one person's page, while textsOnSite asks the site directly, so
 * the tests can tell a message that is merely shown from one that has arrived. Faults and settings
 * of the site are set through control before the step that meets them. Arrivals are polled, as the
 * other side learns of a message with some delay.
 */
import type { Browser, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { control, elsewhere, mainMenu, screen, signInAt, startSignedIn, untilKept } from './steps.ts';

/**
 * Text, because it goes into a request as it stands. The two below are numbers, as openTalk and
 * textsOnSite take them.
 */
const STUDENT = '3';
const TEACHER = 4;
const SAM = 11;
/** A poll, and what a busy machine needs for it. */
const POLL = { timeout: 15_000 };

const field = (page: Page) => screen(page).getByRole('textbox', { name: 'New message' });
/**
 * Gives the texts in the order of the document, and leaves out conversations on pages that are
 * hidden.
 */
const shownTexts = (page: Page) => page.locator('.addon-message:visible .addon-message-text').allInnerTexts();

async function write(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await page.getByRole('button', { name: 'Send' }).click();
}

/** Somebody else, with a device of their own. */
async function another(browser: Browser, client: string, site: string, username: string): Promise<Page> {
  // A context of its own keeps cookies and storage apart; a second tab in the first context would
  // share its sign-in.
  const page = await (await browser.newContext()).newPage();
  await signInAt(page, client, site, username);
  return page;
}

async function openTalk(page: Page, client: string, userId: number): Promise<void> {
  // Returns when the field is there, so write can follow at once.
  await page.goto(`${client}/home/conversation;userId=${userId}`);
  await expect(field(page)).toBeVisible();
}

/** What the site has between two people, the oldest first. */
async function textsOnSite(site: string, userId: number): Promise<string[]> {
  const whose = { userid: STUDENT, otheruserid: `${userId}`, includecontactrequests: '0', includeprivacyinfo: '0' };
  const { messages } = await elsewhere(site, 'student', 'core_message_get_conversation_between_users', whose);
  // Without a conversation there may be no messages, which becomes an empty list so that polling
  // can go on. Tags are taken off, so <p>ok</p> becomes ok, and the order is turned round to put
  // the oldest first.
  return ((messages ?? []) as { text: string }[]).map(({ text }) => text.replace(/<[^>]*>/g, '')).reverse();
}

test('two people talk, and the numbers rise and fall for both', async ({ page, browser, client, site }) => {
  await signInAt(page, client, site);
  const sam = await another(browser, client, site, 'sam');
  const badge = sam.locator('.addon-messages-handler ion-badge');
  await mainMenu(sam).getByRole('tab', { name: 'Messages' }).click();
  await screen(sam).getByRole('button', { name: 'Private' }).click();
  await expect(screen(sam).getByText('No private conversations')).toBeVisible();

  await openTalk(page, client, SAM);
  // The angle brackets must come out as text. Taken for markup, <ready> would vanish from the
  // line.
  await write(page, 'Is the boat <ready>?');
  // The list of who has it open, and the entry of the menu.
  const row = sam.getByTitle('Maya Okafor').last();
  await expect(row).toContainText('Is the boat <ready>?', POLL);
  await expect(row.locator('ion-badge')).toHaveText('1');
  await expect(badge).toHaveText('1');

  await row.click();
  // Opening the conversation counts as reading it: the mark above the unread messages shows, and
  // the badge goes.
  await expect(sam.locator('.addon-messages-unreadfrom')).toBeVisible();
  await expect(badge).toHaveCount(0);
  await write(sam, 'Nearly.');
  await write(sam, 'Come at eight.');
  await expect.poll(() => shownTexts(page), POLL).toEqual(['Is the boat <ready>?', 'Nearly.', 'Come at eight.']);
  expect(await shownTexts(sam)).toEqual(await shownTexts(page));
});

test('messages written without a network arrive once and in order, though the app was closed', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  // slow() triples the time limit, which the two long waits for delivery need.
  test.slow();
  await startSignedIn(page, client, site);
  await untilKept(page);
  // Both conversations are opened while there is a network, so that they can be opened without one
  // later. The teacher's comes last and stays open, so "one" and "two" go there.
  for (const person of [SAM, TEACHER]) {
    await openTalk(page, client, person);
  }
  await context.setOffline(true);
  await write(page, 'one');
  await write(page, 'two');
  await expect(screen(page).getByRole('img', { name: 'Not sent yet' })).toHaveCount(2);
  await openTalk(page, client, SAM);
  // Two equal texts in a row must both arrive, while a repeated sending must not add a third.
  for (const text of ['ok', 'ok', 'three']) await write(page, text);
  await expect(screen(page).getByRole('img', { name: 'Not sent yet' })).toHaveCount(3);
  // Closing the page ends the app, but the context keeps its storage, and the unsent messages have
  // to be found there again.
  await page.close();

  // The first answers get lost.
  const senders = ['core_message_send_messages_to_conversation', 'core_message_send_instant_messages'];
  await control(site, { faults: senders.map((name) => ({ kind: 'lost', function: name })) });
  const again = await context.newPage();
  await again.goto(client);
  // The app has to start while still offline; the network comes back after that.
  await expect(mainMenu(again)).toBeVisible();
  await context.setOffline(false);
  await expect.poll(() => textsOnSite(site, SAM), { timeout: 60_000 }).toEqual(['ok', 'ok', 'three']);
  await openTalk(again, client, TEACHER);
  // This conversation may hold older messages, so the last two are compared. With Sam the whole
  // list has to match.
  await expect
    .poll(async () => (await textsOnSite(site, TEACHER)).slice(-2), { timeout: 60_000 })
    .toEqual(['one', 'two']);
  await expect(screen(again).getByRole('img', { name: 'Not sent yet' })).toHaveCount(0, POLL);
});

test('a conversation of years opens at its end, and keeps the line that is read while older ones come', async ({
  page,
  client,
  site,
}) => {
  await signInAt(page, client, site, 'archivist');
  await openTalk(page, client, 2);
  const last = page.getByText('Shelf 1000 is in order.');
  await expect(last).toBeInViewport();

  // The key of the topmost message in the document. When it changes, older messages have been put
  // in above.
  const first = () => page.locator('.addon-message').first().getAttribute('data-key');
  const before = await first();
  const list = page.locator('.messages');
  // The wheel acts on what lies under the pointer. The turns below add up to 25 times 600, or
  // 15,000 pixels upwards, with 50 milliseconds after each for older messages to load.
  await list.hover();
  // Further up than what was there: the wheel turns while older ones arrive.
  for (let turns = 0; turns < 25; turns++) {
    await page.mouse.wheel(0, -600);
    await page.waitForTimeout(50);
  }
  await expect.poll(first).not.toBe(before);
  const place = () =>
    page.evaluate(() => {
      // Takes the first message that begins more than 200 pixels down, with its key and its
      // rounded height, such as 214 for 213.6. Together they tell whether the line being read has
      // moved.
      const rows = [...document.querySelectorAll<HTMLElement>('.addon-message')];
      const read = rows.find((row) => row.getBoundingClientRect().top > 200);
      return read && [read.dataset['key'], Math.round(read.getBoundingClientRect().top)];
    });
  let read = await place();
  const isStill = async () => {
    // Compares with the place half a second earlier. Two arrays are not equal even with the same
    // contents, so their text is compared. Afterwards read holds the place of rest, which the
    // check below relies on.
    const former = read;
    read = await place();
    return String(read) === String(former);
  };
  // The wheel may still be turning.
  await expect.poll(isStill, { intervals: [500] }).toBe(true);
  // Sent while an old line is being read, so the app has to announce the message instead of
  // scrolling to it.
  await elsewhere(site, 'admin', 'core_message_send_instant_messages', {
    'messages[0][touserid]': '35',
    'messages[0][text]': 'Have a break.',
  });
  const news = page.getByRole('button', { name: 'New messages' });
  await expect(news).toBeVisible(POLL);
  // The same message at the same height: nothing has moved under the reader.
  expect(await place()).toEqual(read);
  await news.click();
  await expect(page.locator('.addon-message', { hasText: 'Have a break.' })).toBeInViewport();
  await expect(news).toHaveCount(0);

  // A message found by searching has to open at its own place in the conversation, far from the
  // end.
  await page.goto(`${client}/home/message-search`);
  await page.getByRole('searchbox').fill('Shelf 871');
  await page.keyboard.press('Enter');
  await page.getByText('Shelf 871 is in order.').click();
  await expect(page.locator('.addon-message', { hasText: 'Shelf 871' })).toBeInViewport();
});

test('who hears only from contacts is asked first, and can be blocked', async ({ page, browser, client, site }) => {
  await signInAt(page, client, site);
  await page.goto(`${client}/home/message-search`);
  await page.getByRole('searchbox').fill('grace');
  await page.keyboard.press('Enter');
  await page.getByTitle("Grace O'Sullivan").click();
  await expect(screen(page).getByText("Grace O'Sullivan isn't in your contacts")).toBeVisible();
  await screen(page).getByRole('button', { name: 'Send contact request' }).click();
  await expect(screen(page).getByText('Contact request sent')).toBeVisible();

  // Accepting and blocking happen on the other side, which needs a session of its own.
  const grace = await another(browser, client, site, 'grace');
  await grace.goto(`${client}/home/message-contacts`);
  await grace.getByRole('tab', { name: 'Requests' }).click();
  await grace.getByTitle('Maya Okafor').click();
  await grace.getByRole('button', { name: 'Accept' }).click();
  await write(page, 'Thank you!');
  await expect(grace.locator('.addon-message', { hasText: 'Thank you!' })).toBeVisible(POLL);

  await grace.getByRole('button', { name: 'More options' }).last().click();
  await grace.getByText('Block', { exact: true }).click();
  await grace.locator('ion-alert').getByRole('button', { name: 'Block' }).click();
  await expect(grace.getByText('You have blocked this person.')).toBeVisible();
  // Sent after the block, so it has to be refused and not lost.
  await write(page, 'Are you there?');
  // The text is back, with the reason.
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(field(page)).toHaveValue('Are you there?');
});

test('sites without conversations have messages from person to person', async ({ page, browser, client, site }) => {
  // Comes before the first sign-in, so that both people meet a site without group messaging.
  await control(site, { settings: { groupMessaging: false, release: '3.5.9', version: '2018051709' } });
  await signInAt(page, client, site);
  await mainMenu(page).getByRole('tab', { name: 'Messages' }).click();
  const badge = page.locator('.addon-messages-handler ion-badge');
  await expect(badge).toHaveText('3');
  await page.getByTitle('Daniel Weiss').click();
  await expect(page.locator('.addon-messages-unreadfrom')).toBeVisible();
  // Opening one conversation takes one off the 3 from before.
  await expect(badge).toHaveText('2');
  await write(page, 'I have told them.');

  const teacher = await another(browser, client, site, 'teacher');
  await mainMenu(teacher).getByRole('tab', { name: 'Messages' }).click();
  await teacher.getByTitle('Maya Okafor').click();
  await expect(teacher.locator('.addon-message', { hasText: 'I have told them.' })).toBeVisible();
  await write(teacher, 'Very good.');
  await expect(page.locator('.addon-message', { hasText: 'Very good.' })).toBeVisible(POLL);
});
