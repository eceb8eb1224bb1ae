/*
 * Drives the forum as learners and teachers use it: reading, writing, changing and deleting, with
 * and without a network, and with a site that refuses, stays silent or changes things meanwhile.
 * Small helpers find the list, a row, a discussion or a post on the page. Others act from Node
 * against the demo site as a second person, or read back which messages it got. Journeys that lose
 * the network first sign in, open the forum and load what they need while it is still there.
 */
import type { BrowserContext, Locator, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { back, control, screen, startSignedIn, untilKept } from './steps.ts';

const list = (page: Page) => page.locator('addon-mod-forum-index');
const discussion = (page: Page) => page.locator('page-addon-mod-forum-discussion').last();
/**
 * A post is looked up anew by its text at each use. After an edit from 'And close them.' to 'And
 * close them well.' the old text finds nothing, so the steps have to go on with the new one.
 */
const post = (page: Page, text: string) => discussion(page).locator('addon-mod-forum-post', { hasText: text }).last();
const row = (page: Page, subject: string) => list(page).locator('.discussion', { hasText: subject });
// While a page scrolls, the screens framework shows a picture of the field in use over it.
const subjectField = (form: Page | Locator) => form.locator('input[name="subject"]:not(.cloned-input)');
const subjects = (page: Page) => list(page).locator('.open');

/**
 * Loads the app anew at the forum's address, so nothing held in memory carries over from the page
 * before.
 */
async function openForum(page: Page, client: string, cmId = 2100): Promise<void> {
  await page.goto(`${client}/home/forum/${cmId}`);
  await expect(list(page)).toBeVisible();
}

/** Chooses an entry of a menu: that of the page, of a row or of a post. */
async function choose(menu: Locator, entry: string): Promise<void> {
  await menu.getByRole('button', { name: 'More options' }).last().click();
  // The menu opens outside the element that it belongs to, so it is looked up on the whole page.
  await menu.page().locator('ion-popover').getByText(entry, { exact: true }).click();
  // An old menu still fading out would be found by the next search for one.
  await expect(menu.page().locator('ion-popover')).toHaveCount(0);
}

const bar = (page: Page) => page.locator('ion-header:visible').last();
const chooseOnPage = (page: Page, entry: string) => choose(bar(page), entry);

/**
 * Replaces what stands in the editor, since everything is selected before typing. A waiting 'We
 * found the claw.' becomes 'We found both claws.' and not a mix of both.
 */
async function write(form: Locator, text: string): Promise<void> {
  await form.locator('[contenteditable]').click();
  await form.page().keyboard.press('ControlOrMeta+A');
  await form.page().keyboard.type(text);
}

/**
 * Works with and without a network: it waits for the form to go and the text to show, not for the
 * site to have it. It can't serve where an alert has to be closed first.
 */
async function reply(page: Page, to: string, text: string): Promise<void> {
  await post(page, to).getByRole('button', { name: 'Reply' }).click();
  await write(discussion(page).locator('addon-mod-forum-reply-form'), text);
  await discussion(page).getByRole('button', { name: 'Post', exact: true }).click();
  // Until then the text stands in the form, which is a part of the post that it answers.
  await expect(discussion(page).locator('addon-mod-forum-reply-form')).toHaveCount(0);
  await expect(post(page, text)).toBeVisible();
}

/** Somebody else does something. */
async function callAs(site: string, username: string, name: string, args: Record<string, string>): Promise<unknown> {
  // These requests come from Node and not from the browser, so they get through while the context
  // is offline. Each call asks for a token of its own account first.
  const account = new URLSearchParams({ username, password: 'school', service: 'tavlin_mobile_app' });
  const { token } = await (await fetch(`${site}/login/token.php`, { method: 'POST', body: account })).json();
  // The token and the function come last and win over arguments of the same name.
  const body = new URLSearchParams({ ...args, wstoken: token, wsfunction: name });
  return (await fetch(`${site}/webservice/rest/server.php?tavlinwsrestformat=json`, { method: 'POST', body })).json();
}

/**
 * callAs hands back whatever the site answers, a refusal too. Asking for 'postid' stops the
 * journey here instead of at a later step.
 */
async function postAs(site: string, username: string, args: Record<string, string>): Promise<void> {
  expect(await callAs(site, username, 'mod_forum_add_discussion_post', args)).toHaveProperty('postid');
}

/** The messages that the site got for a function. */
async function sent(site: string, name: string): Promise<string[]> {
  const { requests } = await control(site);
  const calls = requests.flatMap(({ functions }) => functions).filter((call) => call.name === name);
  // A call without a message counts as the text 'undefined', so the length still gives the number
  // of calls.
  return calls.map(({ args }) => String((args as { message?: string }).message));
}

test('a learner finds what is new in forums of every kind, and sorts it', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  // Each entry holds the forum's number, a text to be found in it and whether this learner gets
  // the button for a new discussion.
  for (const [cmId, text, canStart] of [
    [2101, 'The red boat is back', false],
    [2102, 'Which boat shall we paint first?', false],
    [2103, 'Why is it salty?', true],
    [2104, 'Sound number one', true],
    [2105, 'This forum closed on', false],
  ] as const) {
    await openForum(page, client, cmId);
    await expect(list(page).getByText(text).first()).toBeVisible();
    await expect(page.locator('ion-fab-button')).toHaveCount(canStart ? 1 : 0);
  }

  await openForum(page, client);
  await expect(subjects(page).first()).toHaveText(/What did you find/);
  await list(page).getByRole('button', { name: 'Sort' }).click();
  await page.locator('ion-modal').getByText('Created, oldest first').click();
  // The pinned one stays the first.
  await expect(subjects(page).nth(1)).toHaveText('Day 1 on the water');
  // The list comes in portions: 20 at first, and scrolling to Day 19, which is among them, brings
  // the other 8.
  await expect(subjects(page)).toHaveCount(20);
  await row(page, 'Day 19 on the water').scrollIntoViewIfNeeded();
  await expect(subjects(page)).toHaveCount(28);

  await choose(row(page, 'Who rows on Sunday?'), 'Star this discussion');
  await expect(row(page, 'Who rows on Sunday?').getByLabel('Starred')).toBeVisible();
  await expect(row(page, 'Who rows on Sunday?').getByLabel('Unread posts: 2')).toBeVisible();
  await subjects(page).getByText('Who rows on Sunday?').click();
  // Opening it counts as reading, yet the post keeps its mark while the learner is in the
  // discussion.
  await expect(post(page, 'bring the tea').getByLabel('Unread')).toBeVisible();
  await back(page);
  await expect(row(page, 'Who rows on Sunday?').getByLabel('unread posts')).toHaveCount(0);
  // Loading the app again shows that the count is gone for good and not just on the screen.
  await openForum(page, client);
  await expect(row(page, 'Who rows on Sunday?').getByLabel('unread posts')).toHaveCount(0);
});

test('a forum that was read before is there at once, also when the site doesn’t answer', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openForum(page, client);
  await expect(row(page, 'Who rows on Sunday?')).toBeVisible();
  await control(site, { faults: [{ kind: 'silence', function: 'mod_forum_get_forum_discussions', times: 0 }] });
  // The wait is set up before the click, or the request could be gone already. The function's name
  // travels in the body, so that is where it is looked for.
  const asked = page.waitForRequest((request) => !!request.postData()?.includes('mod_forum_get_forum_discussions'));
  await bar(page).getByRole('button', { name: 'More options' }).click();
  await page.locator('ion-popover').getByText('Refresh discussions').click();
  await asked;

  // The 25 seconds below are fewer than the app's 30: the list has to come from what was kept, not
  // from giving up on the site.
  await openForum(page, client);
  // The app waits 30 seconds for an answer.
  await expect(row(page, 'Who rows on Sunday?')).toBeVisible({ timeout: 25_000 });
});

test('a discussion reads as the learner likes it, and a link leads to one post', async ({ page, client, site }) => {
  await startSignedIn(page, client, site, 'lena');
  await openForum(page, client);
  await subjects(page).getByText('What did you find').click();
  const posts = discussion(page).locator('addon-mod-forum-post');
  await expect(posts).toHaveCount(11);
  await expect(posts.last()).toContainText('I counted seven');
  await chooseOnPage(page, 'Newest replies first');
  // Index 1 and not 0, because the post that began the discussion stays on top.
  await expect(posts.nth(1)).toContainText('I counted seven');
  await chooseOnPage(page, 'Replies below the post they answer');
  await expect(posts.nth(2)).toContainText('Nearly.');

  // Only she and her teacher see this.
  const secret = post(page, 'Lovely notes');
  await expect(secret).toContainText('A private reply');
  await expect(secret.getByRole('button', { name: 'Reply' })).toHaveCount(0);
  await expect(post(page, 'without claws').getByText('Field notes.pdf')).toBeVisible();
  await expect(posts.first().getByRole('button', { name: 'rock pools' })).toBeVisible();

  await posts.first().locator('ion-select').click();
  await page.locator('ion-action-sheet').getByText('9', { exact: true }).click();
  // Choosing the number is all it takes; the request follows in its own time, hence the poll.
  await expect.poll(async () => (await sent(site, 'core_rating_add_rating')).length).toBe(1);

  // The id of a header ends in the post's number: 'post-12' gives '12'. The site needs it to hang
  // an answer below this post.
  const [, id] = /(\d+)$/.exec((await post(page, 'I counted seven').locator('header').getAttribute('id'))!)!;
  const [, number] = /discussion\/(\d+)/.exec(page.url())!;
  // This is an address of the site, not of the app. The app has to turn it into its own, with the
  // post's number as postId.
  const link = `<a href="${site}/mod/forum/discuss.php?d=${number}#p${id}">seven arms</a>`;
  await postAs(site, 'sam', { postid: id, subject: 'Re:', message: `<p>Look at this one: ${link}</p>` });
  await page.goto(`${client}/home/discussion/${number}`);
  await discussion(page).getByRole('link', { name: 'seven arms' }).click();
  await expect(page).toHaveURL(new RegExp(`postId=${id}`));
  await expect(post(page, 'I counted seven').locator('header')).toBeInViewport();

  // She has just read everything. What comes now isn't kept from her.
  await postAs(site, 'sam', { postid: id, subject: 'Re:', message: '<p>It has eight now.</p>' });
  await page.goto(`${client}/home/discussion/${number}`);
  await chooseOnPage(page, 'Newest replies first');
  await expect(post(page, 'It has eight now.')).toBeVisible();
});

test('an answer that waits below a long discussion opens where it stands', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openForum(page, client);
  await subjects(page).getByText('What did you find').click();
  await expect(post(page, 'Nearly.')).toBeVisible();
  const [, id] = /(\d+)$/.exec((await post(page, 'Nearly.').locator('header').getAttribute('id'))!)!;
  // All twelve answer 'Nearly.', and so fill the space between the first post and the end of the
  // discussion.
  for (let times = 1; times <= 12; times++) {
    await postAs(site, 'sam', { postid: id, subject: 'Re:', message: `<p>Guess ${times}.</p>` });
  }
  await page.reload();
  const first = discussion(page).locator('addon-mod-forum-post').first();
  await expect(first).toBeVisible();
  await untilKept(page);
  await context.setOffline(true);

  const form = discussion(page).locator('addon-mod-forum-reply-form');
  await first.getByRole('button', { name: 'Reply' }).click();
  await write(form, 'A rusty key.');
  await form.getByRole('button', { name: 'Post', exact: true }).click();
  await expect(form).toHaveCount(0);
  // The first answer waits by now. Replying to the same post again has to bring that one up
  // instead of an empty form.
  await first.getByRole('button', { name: 'Reply' }).click();
  await expect(form).toContainText('A rusty key.');
  // The form opens at the waiting answer's place, far below the button, so the page has to scroll
  // there by itself.
  await expect(form).toBeInViewport();
});

test('a teacher writes to all groups, changes a post and deletes it', async ({ page, client, site }) => {
  await startSignedIn(page, client, site, 'teacher');
  await openForum(page, client);
  await page.getByRole('button', { name: 'New discussion' }).click();
  const form = page.locator('page-addon-mod-forum-new-discussion');
  await subjectField(form).fill('Life jackets & whistles');
  await write(form, 'Wear them.');
  await form.getByRole('button', { name: 'Files and options' }).click();
  await form.getByText('Post to all my groups').click();
  await form.getByText('Pin to the top').click();
  await form.getByText('Notify me about replies').click();
  await form.getByRole('button', { name: 'Post', exact: true }).click();
  // Posting to all groups makes a discussion for each, here two.
  await expect(row(page, 'Life jackets & whistles')).toHaveCount(2);
  await expect(row(page, 'Life jackets & whistles').getByLabel('Pinned')).toHaveCount(2);

  await subjects(page).getByText('Life jackets & whistles').first().click();
  await post(page, 'Wear them.').getByRole('button', { name: 'Reply' }).click();
  await write(discussion(page).locator('addon-mod-forum-reply-form'), 'And close them.');
  // Posts move only while nobody can tap on them.
  await control(site, { faults: [{ kind: 'slow', function: 'mod_forum_get_discussion_posts', delay: 800 }] });
  await discussion(page).getByRole('button', { name: 'Post', exact: true }).click();
  // The delay of 800 ms keeps this up long enough to be seen.
  await expect(page.locator('ion-loading')).toBeVisible();
  await expect(page.locator('ion-loading')).toHaveCount(0);
  // isVisible answers at once and doesn't wait as toBeVisible does: the post must already stand
  // there when the loading screen goes.
  expect(await post(page, 'And close them.').isVisible()).toBe(true);
  await choose(post(page, 'And close them.'), 'Edit');
  const modal = page.locator('addon-mod-forum-edit-post');
  await write(modal, 'And close them well.');
  // The site refuses it: the text stays.
  await control(site, { faults: [{ kind: 'error', function: 'mod_forum_update_discussion_post' }] });
  await modal.getByRole('button', { name: 'Save changes' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(post(page, 'And close them well.')).toContainText("The site didn't accept it");
  await choose(post(page, 'And close them well.'), 'Edit');
  await expect(modal).toContainText('And close them well.');
  // The refusal was for one call, so the same text gets through now.
  await modal.getByRole('button', { name: 'Save changes' }).click();
  await expect(post(page, 'And close them well.')).not.toContainText('Not sent yet');

  await choose(post(page, 'And close them well.'), 'Delete');
  await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await expect(post(page, 'And close them well.')).toHaveCount(0);
  await chooseOnPage(page, 'Lock this discussion');
  await expect(discussion(page).getByText('This discussion is locked')).toBeVisible();
  // Deleting the first post takes the whole discussion with it. The copy for the other group
  // stays, hence one row.
  await choose(post(page, 'Wear them.'), 'Delete');
  await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await expect(row(page, 'Life jackets & whistles')).toHaveCount(1);
});

test('a learner and a teacher change one post: neither text gets lost', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openForum(page, client);
  await subjects(page).getByText('Who rows on Sunday?').click();
  await reply(page, 'bring the tea', 'And I the biscits.');
  await expect(discussion(page).locator('addon-mod-forum-reply-form')).toHaveCount(0);
  const header = post(page, 'the biscits').locator('header');
  // The number of a reply that waits is below 0.
  await expect(header).toHaveAttribute('id', /post-\d+$/);
  // Read only now: from 'post--3' this pattern would take 3, which is not the post's number on the
  // site.
  const [, postid] = /(\d+)$/.exec((await header.getAttribute('id'))!)!;
  const correct = (message: string) =>
    callAs(site, 'teacher', 'mod_forum_update_discussion_post', { postid, subject: 'Re: Sunday', message });
  const modal = page.locator('addon-mod-forum-edit-post');
  const save = () => modal.getByRole('button', { name: 'Save changes' }).click();

  await choose(post(page, 'the biscits'), 'Edit');
  await write(modal, 'And I the oat biscits.');
  // The form was opened before this change, so saving starts from a text that the site no longer
  // has. That is what makes the conflict.
  await correct('<p>And I the biscuits.</p>');
  await save();
  await expect(modal).toContainText('This post was changed on the site');
  await expect(modal.locator('.other')).toContainText('And I the biscuits.');
  // That can be decided later.
  await modal.getByRole('button', { name: 'Cancel' }).click();
  await expect(post(page, 'oat biscits')).toContainText("The site didn't accept it");
  await choose(post(page, 'oat biscits'), 'Edit');
  await expect(modal.locator('.other')).toContainText('And I the biscuits.');
  // This time the learner has seen the other text, so saving wins over it.
  await write(modal, 'And I the oat biscuits.');
  await save();
  await expect(post(page, 'And I the oat biscuits.')).not.toContainText('Not sent yet');
  await expect(modal).toHaveCount(0);

  // Without a network it waits, and can be changed once more.
  await choose(post(page, 'oat biscuits'), 'Edit');
  await write(modal, 'Or a cake.');
  await context.setOffline(true);
  await save();
  await expect(post(page, 'Or a cake.')).toContainText('Not sent yet');
  await choose(post(page, 'Or a cake.'), 'Edit');
  // The second change takes the place of the first, which was not sent.
  await write(modal, 'Or two cakes.');
  await save();
  await expect(post(page, 'Or two cakes.')).toContainText('Not sent yet');
  await correct('<p>One cake is enough.</p>');
  await context.setOffline(false);
  // Here no form is open: the conflict is found when the waiting change is sent, which may take a
  // while, and shows on the post.
  await expect(post(page, 'Or two cakes.')).toContainText("The site didn't accept it", { timeout: 60_000 });
  await choose(post(page, 'Or two cakes.'), 'Edit');
  // 'This text' is that of the site: the learner's own is discarded and the teacher's remains.
  await modal.getByRole('button', { name: 'Keep this text' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'Discard' }).click();
  await expect(post(page, 'One cake is enough.')).not.toContainText('Not sent yet');
});

test('a post that is changed while the session ends is sent after signing in', async ({ page, client, site }) => {
  await startSignedIn(page, client, site);
  await openForum(page, client);
  await subjects(page).getByText('Who rows on Sunday?').click();
  await reply(page, 'bring the tea', 'And I the biscuits.');
  await choose(post(page, 'the biscuits'), 'Edit');
  const modal = page.locator('addon-mod-forum-edit-post');
  await write(modal, 'And I the oat biscuits.');
  // The session ends while the form is open, so that saving runs into it.
  await control(site, { expireTokens: 'student' });
  await modal.getByRole('button', { name: 'Save changes' }).click();
  await expect(page).toHaveURL(/reconnect/);
  await expect(page.locator('ion-modal, ion-alert')).toHaveCount(0);
  await screen(page).getByRole('textbox', { name: 'Password' }).fill('school');
  await screen(page).getByRole('button', { name: 'Sign in' }).click();
  // What is sent is HTML, so the typed words come in a paragraph. The list may hold an earlier try
  // too, hence contain and not equal.
  await expect
    .poll(() => sent(site, 'mod_forum_update_discussion_post'), { timeout: 60_000 })
    .toContain('<p>And I the oat biscuits.</p>');
});

test('a half-written reply outlives a change of the order, and the post that it answers', async ({
  page,
  client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openForum(page, client);
  await subjects(page).getByText('What did you find').click();
  await reply(page, 'without claws', 'Are you sure?');
  const form = discussion(page).locator('addon-mod-forum-reply-form');
  await expect(form).toHaveCount(0);
  const [, postid] = /(\d+)$/.exec((await post(page, 'Are you sure?').locator('header').getAttribute('id'))!)!;
  const guess = (times: number) => ({ postid, subject: 'Re:', message: `<p>Guess ${times}.</p>` });
  // All 14 hang below 'Are you sure?'. They push the form down when the newest come first, and go
  // with that post when the teacher deletes it.
  for (let times = 1; times <= 14; times++) {
    await postAs(site, 'sam', guess(times));
  }
  await chooseOnPage(page, 'Refresh posts');
  await expect(post(page, 'Guess 1.')).toBeVisible();
  await post(page, 'Are you sure?').getByRole('button', { name: 'Reply' }).click();
  await write(form, 'I have counted');

  // Now it stands below many others.
  await chooseOnPage(page, 'Newest replies first');
  await expect(form).toContainText('I have counted');
  await page.locator('ion-back-button:visible').last().click();
  // Cancelling means staying: the text must still be in the form for the steps below.
  await page.locator('ion-alert').getByRole('button', { name: 'Cancel' }).click();
  await expect(page.locator('ion-alert')).toHaveCount(0);

  expect(await callAs(site, 'teacher', 'mod_forum_delete_post', { postid })).toMatchObject({ status: true });
  await chooseOnPage(page, 'Refresh posts');
  await expect(post(page, 'Guess 1.')).toHaveCount(0);
  // The answers below are gone, but the post itself keeps its place as long as a half-written
  // reply hangs on it. Giving up the reply removes it.
  await expect(post(page, 'Are you sure?')).toContainText('This post was deleted');
  await expect(form).toContainText('I have counted');
  await form.getByRole('button', { name: 'Cancel' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(post(page, 'Are you sure?')).toHaveCount(0);
});

/** Closes the app and opens it again. */
async function restart(context: BrowserContext, page: Page, address: string): Promise<Page> {
  // Storage belongs to the context and outlives the page. The old page and the locators made from
  // it are of no use afterwards, so the caller goes on with the one returned.
  await page.close();
  const next = await context.newPage();
  await next.goto(address);
  return next;
}

test('nothing that is written on the boat gets lost, and nothing is sent twice', async ({
  page: first,
  context,
  keptClient: client,
  site,
}) => {
  // Each restart puts another page in here; that is why the fixture gets another name above.
  let page = first;
  await startSignedIn(page, client, site);
  await openForum(page, client);
  await untilKept(page);
  // Both discussions are opened while there is a network, so that the device has them later.
  await subjects(page).getByText('Lost: one left boot').click();
  await expect(post(page, 'It stands in the office')).toBeVisible();
  await back(page);
  await subjects(page).getByText('What did you find').click();
  await expect(post(page, 'Nearly.')).toBeVisible();

  await context.setOffline(true);
  await reply(page, 'Nearly.', 'We found the claw.');
  await reply(page, 'without claws', 'There are two of them.');
  await expect(discussion(page).getByText('This discussion has changes')).toBeVisible();
  // A second answer to the same post goes on with the first.
  await post(page, 'Nearly.').getByRole('button', { name: 'Reply' }).click();
  const form = discussion(page).locator('addon-mod-forum-reply-form');
  await expect(form).toContainText('We found the claw.');
  await write(form, 'We found both claws.');
  await form.getByRole('button', { name: 'Post', exact: true }).click();
  await expect(post(page, 'We found both claws.')).toContainText('Not sent yet');

  page = await restart(context, page, `${client}/home/forum/2100`);
  await page.getByRole('button', { name: 'New discussion' }).click();
  const page2 = page.locator('page-addon-mod-forum-new-discussion');
  await subjectField(page2).fill('A picture from the boat');
  await write(page2, 'Look at that.');
  await page2.getByRole('button', { name: 'Files and options' }).click();
  const chooser = page.waitForEvent('filechooser');
  await page2.getByRole('button', { name: 'Add a file' }).click();
  await page.locator('ion-action-sheet').getByText('Choose a file').click();
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><rect width="40" height="40"/></svg>';
  await (await chooser).setFiles({ name: 'boat.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(svg) });
  await expect(page2.getByText('boat.svg')).toBeVisible();
  await page2.getByRole('button', { name: 'Post', exact: true }).click();
  await expect(row(page, 'A picture from the boat')).toContainText('Not sent yet');

  // The second restart is for the new discussion: it must come back from the device, still
  // waiting.
  page = await restart(context, page, `${client}/home/forum/2100`);
  await expect(row(page, 'A picture from the boat')).toContainText('Not sent yet');
  // The record is emptied before the network is back, so that what it holds afterwards was sent
  // from here on.
  await control(site, { clearRequests: true });
  await context.setOffline(false);
  await expect(row(page, 'A picture from the boat')).not.toContainText('Not sent yet', { timeout: 60_000 });
  // Sorted, because the two replies may arrive in either order. Comparing the whole list also
  // rules out a repeated reply and the replaced 'We found the claw.'.
  await expect
    .poll(async () => (await sent(site, 'mod_forum_add_discussion_post')).sort(), { timeout: 60_000 })
    .toEqual(['<p>There are two of them.</p>', '<p>We found both claws.</p>']);
  expect(await sent(site, 'mod_forum_add_discussion')).toEqual(['<p>Look at that.</p>']);
  await subjects(page).getByText('A picture from the boat').click();
  // The picture may be shown from the site or from the device; either address will do.
  await expect(post(page, 'Look at that.').locator('img[src*="boat"], img[src*="device"]').last()).toBeVisible();
});

test('what the site refuses stays, with its text', async ({ page, context, client, site }) => {
  await startSignedIn(page, client, site);
  await openForum(page, client);
  await subjects(page).getByText('Who rows on Sunday?').click();
  await expect(post(page, 'bring the tea')).toBeVisible();
  const refusal = { kind: 'error', function: 'mod_forum_add_discussion_post' } as const;
  await control(site, { faults: [refusal] });
  await post(page, 'bring the tea').getByRole('button', { name: 'Reply' }).click();
  const form = discussion(page).locator('addon-mod-forum-reply-form');
  await write(form, 'And I the biscuits.');
  await form.getByRole('button', { name: 'Post', exact: true }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(post(page, 'And I the biscuits.')).toContainText('Not sent yet');

  await chooseOnPage(page, 'Synchronise now');
  await expect(post(page, 'And I the biscuits.')).not.toContainText('Not sent yet');
  expect(context.pages()).toHaveLength(1);

  // It is there at once, also when the site has fallen silent and the rest can't be read again.
  await control(site, { faults: [refusal, { kind: 'silence', function: 'mod_forum_get_discussion_posts', times: 0 }] });
  await post(page, 'And I the biscuits.').getByRole('button', { name: 'Reply' }).click();
  await write(form, 'Oat ones.');
  await form.getByRole('button', { name: 'Post', exact: true }).click();
  await expect(post(page, 'Oat ones.')).toContainText('Not sent yet');
});

test('an answer outlives its discussion until the learner gives it up', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openForum(page, client);
  await subjects(page).getByText('Who rows on Sunday?').click();
  const first = discussion(page).locator('addon-mod-forum-post header').first();
  const [, postid] = /(\d+)$/.exec((await first.getAttribute('id'))!)!;
  await untilKept(page);
  await context.setOffline(true);
  await reply(page, 'bring the tea', 'And I the biscuits.');
  // With its first post the discussion goes from the site, while the answer still waits on the
  // device.
  expect(await callAs(site, 'teacher', 'mod_forum_delete_post', { postid })).toMatchObject({ status: true });
  await context.setOffline(false);

  await openForum(page, client);
  // The site doesn't have it any more; the row is kept for the sake of the waiting answer.
  await expect(row(page, 'Who rows on Sunday?')).toHaveCount(1);
  await expect(row(page, 'Who rows on Sunday?')).toContainText("The site didn't accept it");
  await subjects(page).getByText('Who rows on Sunday?').click();
  await choose(post(page, 'And I the biscuits.'), 'Discard');
  await page.locator('ion-alert').getByRole('button', { name: 'Discard' }).click();
  await expect(post(page, 'And I the biscuits.')).toHaveCount(0);
  await back(page);
  // With the answer discarded, nothing is left that would keep the row.
  await expect(row(page, 'Who rows on Sunday?')).toHaveCount(0);
});

test('a downloaded forum reads without a network, with its pictures', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  await startSignedIn(page, client, site);
  await openForum(page, client);
  await chooseOnPage(page, 'Download');
  // The menu is opened again only to read from it that the download has finished.
  await bar(page).getByRole('button', { name: 'More options' }).click();
  await expect(page.locator('ion-popover').getByText('Downloaded')).toBeVisible({ timeout: 60_000 });
  await untilKept(page);
  await context.setOffline(true);

  // No discussion was opened so far, so what shows from here on comes from the download.
  const offline = await restart(context, page, `${client}/home/forum/2100`);
  await subjects(offline).getByText('What did you find').click();
  const picture = discussion(offline).getByRole('img', { name: 'The bay at low tide' });
  // An image that failed to load is in the page all the same, but its natural width is 0.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(640);
  await back(offline);
  await subjects(offline).getByText('Day 20 on the water').click();
  await expect(discussion(offline).getByText('Wind from the')).toBeVisible();
});

test('beside the list a teacher writes one discussion after the other', async ({
  page,
  context,
  keptClient: client,
  site,
}) => {
  // At this width list and discussion stand side by side, so one can change while the other is
  // watched.
  await page.setViewportSize({ width: 1024, height: 768 });
  await startSignedIn(page, client, site, 'teacher');
  await openForum(page, client);
  await subjects(page).getByText('What did you find').click();
  await expect(post(page, 'Nearly.')).toBeVisible();
  // Another discussion than the open one.
  await choose(row(page, 'Who rows on Sunday?'), 'Lock this discussion');
  // A menu says what its list knew when it was opened.
  await expect(async () => {
    // Each try closes the menu of the last one and opens a new one. The 3 seconds keep a failed
    // try short, so that there is time for another.
    await page.keyboard.press('Escape');
    await row(page, 'Who rows on Sunday?').getByRole('button', { name: 'More options' }).click({ timeout: 3000 });
    await expect(page.locator('ion-popover').getByText('Unlock this discussion')).toBeVisible({ timeout: 3000 });
  }).toPass();
  await page.keyboard.press('Escape');
  await expect(discussion(page).getByText('This discussion is locked')).toHaveCount(0);

  const form = page.locator('page-addon-mod-forum-new-discussion');
  // Opens the form beside the list and makes sure that its subject is empty, so nothing of the
  // discussion before is left in it.
  const begin = async () => {
    await page.getByRole('button', { name: 'New discussion' }).click();
    await expect(subjectField(form)).toHaveValue('');
  };
  await begin();
  // The form was opened once before this, so what it needs was loaded while there was a network.
  await untilKept(page);
  await context.setOffline(true);
  for (const subject of ['First thing', 'Second thing']) {
    await subjectField(form).fill(subject);
    await write(form, `${subject}, said on the boat.`);
    await form.getByRole('button', { name: 'Post', exact: true }).click();
    await expect(row(page, subject)).toContainText('Not sent yet');
    // Its work is done.
    await expect(form).toHaveCount(0);
    await begin();
  }
  await expect(row(page, 'First thing')).toBeVisible();
  await subjectField(form).fill('Third thing');
  // Going to another discussion would throw the draft away, so the app asks first; cancelling
  // keeps the form and its subject.
  await subjects(page).getByText('What did you find').click();
  await page.locator('ion-alert').getByRole('button', { name: 'Cancel' }).click();
  await expect(subjectField(form)).toHaveValue('Third thing');
});
