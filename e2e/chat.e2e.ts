/*
 * Lets signed-in people chat through real pages, while control makes the site slow, silent or
 * unwilling between the steps. The pages are steered through enter and say, and what was said is
 * read from the bubbles. The long test is one conversation: later steps count on the messages and
 * the text in the bar that earlier ones left behind. The other tests look at messages cut off by
 * closing the app, and at past sessions of a group.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, elsewhere, startSignedIn } from './steps.ts';

const EVENING = 2110;
const room = (page: Page) => page.locator('page-addon-mod-chat-chat');
const bubbles = (page: Page) => room(page).locator('.bubble core-format-text');
const bar = (page: Page) => room(page).getByRole('textbox');

async function enter(page: Page, client: string): Promise<void> {
  await page.goto(`${client}/home/chat/${EVENING}`);
  await page.getByRole('button', { name: 'Join the chat' }).click();
  await expect(bar(page)).toBeVisible();
}

/**
 * Waits until the text stands in a bubble, so that the next step can build on it. Use a text that
 * isn't in the room yet: with two matches the check fails, as Playwright wants exactly one
 * element.
 */
async function say(page: Page, text: string): Promise<void> {
  await bar(page).fill(text);
  await room(page).getByRole('button', { name: 'Send' }).click();
  await expect(bubbles(page).getByText(text, { exact: true })).toBeVisible();
}

test('two people talk, beep each other, lose the network and come back, and read it all again', async ({
  page,
  context,
  browser,
  keptClient: client,
  site,
}) => {
  // A context of her own gives Lena her own storage and sign-in. It also keeps her online when the
  // other context is set offline.
  const lena = await (await browser.newContext()).newPage();
  await Promise.all([startSignedIn(page, client, site), startSignedIn(lena, client, site, 'lena')]);
  // Maya has to be in the room first, since her page is the one that must show Lena joining.
  await enter(page, client);
  await enter(lena, client);
  await expect(room(page).getByText('Lena Großmann-Böttcher has joined')).toBeVisible();

  await say(page, 'Who has the <tea>?');
  await expect(bubbles(lena)).toHaveText(['Who has the <tea>?']);
  // In the same second.
  await Promise.all([say(page, 'One'), say(lena, 'Two')]);
  await say(lena, 'Three');
  // Tea, One, Two and Three make four. The count has to come first because allTextContents doesn't
  // wait. Which of One and Two is first is left open; both pages only have to agree on it.
  await expect(bubbles(page)).toHaveCount(4);
  const order = await bubbles(page).allTextContents();
  await expect(bubbles(lena)).toHaveText(order);

  await room(page).getByRole('button', { name: 'People in this chat' }).click();
  await page.getByRole('button', { name: 'Beep: Lena' }).click();
  await expect(room(page).getByText('You beeped Lena')).toBeVisible();
  await expect(room(lena).getByText('Maya Okafor has just beeped you')).toBeVisible();
  // The draft is typed before Talk is pressed, to show that the name is put in front of it and
  // nothing is lost.
  await bar(page).fill('do you hear me?');
  await room(page).getByRole('button', { name: 'People in this chat' }).click();
  await page.getByRole('button', { name: 'Talk: Lena' }).click();
  await expect(bar(page)).toHaveValue('To Lena Großmann-Böttcher: do you hear me?');
  await bar(page).fill('');

  await context.setOffline(true);
  await expect(room(page).getByText('You need to be online to chat.')).toBeVisible();
  // Said while Maya is offline, so her page can only get it after the network is back.
  await say(lena, 'Maya?');
  // Meanwhile the site forgets who is silent.
  await control(site, { advance: 120 });
  await context.setOffline(false);
  await expect(bubbles(page).last()).toHaveText('Maya?');
  await say(page, 'Here again.');
  await expect(bubbles(lena).last()).toHaveText('Here again.');

  // On a slow network it stands there while it is on its way, and only once when it has come.
  await control(site, { faults: [{ kind: 'slow', function: 'mod_chat_send_chat_message', delay: 6000 }] });
  await bar(page).fill('Slowly');
  await room(page).getByRole('button', { name: 'Send' }).click();
  // The answer takes 6000 ms and this waits 3000 at most, so the text must be shown before the
  // site has answered.
  await expect(room(page).getByText('Slowly')).toBeVisible({ timeout: 3000 });
  await expect(bubbles(page).getByText('Slowly')).toBeVisible();
  await expect(room(page).getByText('Slowly')).toHaveCount(1);

  // The message arrives, the answer to it doesn't.
  await control(site, { faults: [{ kind: 'lost', function: 'mod_chat_send_chat_message' }] });
  await say(page, 'Good night!');
  await expect(bar(page)).toHaveValue('');
  await expect(bubbles(page).getByText('Good night!')).toHaveCount(1);
  // Here the site refuses the message. The text has to return to the bar, and still be there after
  // leaving the room and joining again.
  await control(site, {
    faults: [{ kind: 'error', function: 'mod_chat_send_chat_message', error: { errorcode: 'no', message: 'Not now' } }],
  });
  await bar(page).fill('Sleep well');
  await room(page).getByRole('button', { name: 'Send' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(bar(page)).toHaveValue('Sleep well');

  await back(page);
  await page.getByRole('button', { name: 'Join the chat' }).click();
  await expect(bar(page)).toHaveValue('Sleep well');
  await back(page);
  await page.getByRole('button', { name: 'Past sessions' }).click();
  const sessions = page.locator('page-addon-mod-chat-sessions');
  await expect(sessions.locator('ion-card').first()).toContainText('Maya Okafor');
  await sessions.locator('ion-card .open').first().click();
  const transcript = page.locator('page-addon-mod-chat-session-messages');
  await expect(transcript.getByText('Who has the <tea>?')).toBeVisible();
  await expect(transcript.getByText('You beeped Lena')).toBeVisible();
});

test('what was on its way when the app closed is in the bar again, unless it has arrived', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await enter(page, client);
  // Both rounds send the same text. After 'silence' it is back in the bar, as it never arrived.
  // After 'slow' the bar is empty, as the site has it already. So one bubble is left at the end,
  // not two.
  for (const [kind, left] of [
    ['silence', 'Slack water at four'],
    ['slow', ''],
  ] as const) {
    await control(site, { faults: [{ kind, function: 'mod_chat_send_chat_message', delay: 60_000 }] });
    await bar(page).fill('Slack water at four');
    // Listening starts before the click, or the request could go out unnoticed and the wait would
    // never end.
    const sent = page.waitForRequest((request) => request.url().includes('mod_chat_send_chat_message'));
    await room(page).getByRole('button', { name: 'Send' }).click();
    await sent;
    // Nothing comes back before the site has it.
    await page.waitForTimeout(500);
    // Loads the app anew while the request is still open: the delay is 60 seconds, and only about
    // half a second has passed.
    await enter(page, client);
    await expect(bar(page)).toHaveValue(left);
  }
  await expect(bubbles(page)).toHaveText(['Slack water at four']);
});

test('each boat reads only what its own people said', async ({ page, client, site }) => {
  const { chats } = await elsewhere(site, 'student', 'mod_chat_get_chats_by_courses', { 'courseids[0]': '20' });
  expect(chats).toHaveLength(2);
  await startSignedIn(page, client, site);
  // This is chat 2111, the one after the evening chat. Its sessions must show a single card, with
  // the blue boat selected.
  await page.goto(`${client}/home/chat/${EVENING + 1}`);
  await page.getByRole('button', { name: 'Past sessions' }).click();
  const sessions = page.locator('page-addon-mod-chat-sessions');
  await expect(sessions.locator('ion-card')).toHaveCount(1);
  await expect(sessions.locator('ion-select')).toContainText('Blue boat');
  await sessions.locator('ion-card .open').click();
  await expect(page.getByText('They are with the anchor.')).toBeVisible();
});
