/*
 * Tests messages on two levels. The first group gives small handmade lists to the functions that
 * merge, mark and arrange messages. The second runs services and pages against a demo site:
 * start() creates the site and signs in, demo.elsewhere acts for other people, and demo.control
 * makes answers slow, lost or wrong. `demo` and `arrivals` are shared by the tests of that group;
 * start() replaces the one and beforeEach the other, so a test has to call start() before it
 * touches `demo`.
 */
import { TestBed } from '@angular/core/testing';
import { NEVER, ReplaySubject } from 'rxjs';
import { page } from 'vitest/browser';
import { PAGES_BESIDE_LISTS } from '@/components/split-view/routes';
import { CoreMainMenuDelegate } from '@/core/mainmenu/services/mainmenu-delegate';
import { DevicePush, DevicePushNotification } from '@/device/push';
import { AddonPushNotificationsModule } from '@/features/pushnotifications/pushnotifications.module';
import { CoreApp, CoreInit, CoreSites } from '@/singletons/companions';
import { restartClient, setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { MESSAGES_ROUTES } from './messages-routes';
import { AddonMessagesModule } from './messages.module';
import { AddonMessages, AddonMessagesProvider } from './services/messages';
import { AddonMessagesOffline, MESSAGES_OUTBOX, messageChange } from './services/messages-offline';
import type { AddonMessagesMessage } from './services/messages-records';
import { AddonMessagesSync } from './services/messages-sync';
import {
  AddonMessagesPart,
  AddonMessagesShownMessage,
  arrange,
  findFirstUnread,
  markSent,
  takePart,
  withPending,
} from './services/shown-messages';

/**
 * User IDs on the demo site. What others write to STUDENT reaches the user whom start() signs in
 * when it gets no name.
 */
const STUDENT = 3;
const TEACHER = 4;
const SAM = 11;

/**
 * The first group needs no real users: these two only have to differ.
 */
const me = 1;
const other = 2;

describe('the messages of a conversation', () => {
  setUpClient();

  // The ID also sets key, text and time, so a higher ID means a later message: 3 gets the key '3'
  // and the time 3000. `more` comes last and can replace any of these.
  const message = (id: number, useridfrom = other, more: Partial<AddonMessagesShownMessage> = {}) =>
    ({ id, key: `${id}`, useridfrom, text: `<p>${id}</p>`, timecreated: id * 1000, ...more }) as const;
  const ids = (messages: readonly AddonMessagesMessage[]) => messages.map(({ id }) => id);
  // `asked` is what was shown when the part was requested. By default that is what is shown now,
  // as if nothing had happened in between.
  const take = (
    shown: readonly AddonMessagesShownMessage[],
    messages: readonly AddonMessagesMessage[],
    more: Partial<AddonMessagesPart> = {},
  ) => takePart(shown, { messages, asked: shown, ...more }, me);

  it('stand there once, in their order, whichever answer comes first', () => {
    // Still being sent: it has a makeshift ID of -1 and a key of its own. Its time of 9e9 is far
    // from the 4000 of the site's copy, so matching the two can't rest on equal times.
    const sending = message(-1, me, { key: 'own', text: 'a &lt; b', sending: true, after: 2, timecreated: 9e9 });
    const shown = [message(1), message(2, me, { text: '<p>a &lt; b</p>' }), sending];
    // The site's copy has a paragraph around the text, which the one being sent lacks, so the
    // texts differ as strings.
    const onSite = { ...message(4, me), text: '<p>a &lt; b</p>' };

    // A poll knows the message before the answer to it is here.
    const polled = take(shown, [onSite, message(3), message(2, me)]).messages;
    // Message 4 has taken the place of -1 but keeps the key 'own', so it still counts as the same
    // entry on the screen.
    expect(polled.map(({ id, key }) => `${id} ${key}`)).toEqual(['1 1', '2 2', '3 3', '4 own']);
    // The answer comes after the poll and must not add 4 a second time.
    expect(ids(markSent(polled, 'own', onSite))).toEqual([1, 2, 3, 4]);
    // Here no poll came first, so the answer itself turns -1 into 4.
    expect(ids(markSent(shown, 'own', onSite))).toEqual([1, 2, 4]);
    // Or the device still keeps it.
    const pending = { ...sending, sending: false, pending: true };
    expect(ids(withPending(polled, [pending]))).toEqual([1, 2, 3, 4]);
    // The conversation was opened again while the answer is on its way: it may be that one, but not an earlier one.
    const again = polled.map((one) => ({ ...one, key: `${one.id}`, timecreated: 9e9 }));
    // After opening again, keys are made from IDs and 'own' is gone. `known` lists what was there
    // when the message was written: 4 isn't in it, so 4 may be the waiting message.
    expect(ids(withPending(again, [{ ...pending, known: [2] }]))).toEqual([1, 2, 3, 4]);
    // Here 4 was known before, so it is an earlier message with the same text and the waiting one
    // stays as -1. The next line shows that without `known` nothing is assumed either.
    expect(ids(withPending(again, [{ ...pending, known: [2, 4] }]))).toEqual([1, 2, 3, 4, -1]);
    expect(ids(withPending(again, [pending]))).toEqual([1, 2, 3, 4, -1]);
  });

  it('go when they were deleted elsewhere, but not because a part of the conversation doesn’t have them', () => {
    const shown = [1, 2, 3, 4, 5].map((id) => message(id));
    // The part reaches from 2 to 5 without 4, so 4 was deleted. Message 1 lies before the part,
    // which says nothing about it.
    expect(ids(take(shown, [message(5), message(3), message(2)]).messages)).toEqual([1, 2, 3, 5]);
    // Older messages are put before 3, 4 and 5, which the part doesn't cover and so can't remove.
    expect(ids(take(shown.slice(2), [message(2), message(1)]).messages)).toEqual([1, 2, 3, 4, 5]);
    // The newest one, too; but not what was sent while the answer was on its way.
    const end = [message(4), message(3)];
    // With `isEnd` the part reaches the newest message, so 5 would have to be in it and goes.
    // Messages 1 and 2 are older than the part and stay.
    expect(ids(take(shown, end, { isEnd: true }).messages)).toEqual([1, 2, 3, 4]);
    // When the request went out, 5 was still being sent, so its absence from the answer proves
    // nothing.
    const asked = [...shown.slice(0, 4), { ...shown[4], sending: true }];
    expect(ids(take(shown, end, { isEnd: true, asked }).messages)).toEqual([1, 2, 3, 4, 5]);
    // With both flags the part is the whole conversation: 1, 2 and 5 go.
    expect(ids(take(shown, end, { isEnd: true, isStart: true }).messages)).toEqual([3, 4]);
    // An empty answer empties the list only when it stands for the whole conversation. Without the
    // flags it changes nothing.
    expect(take(shown, [], { isEnd: true, isStart: true }).messages).toEqual([]);
    expect(take(shown, []).messages).toEqual(shown);
  });

  it('are new when others wrote them, also just before what was sent here', () => {
    const shown = [message(2), message(5, me)];
    const part = [message(6, me), message(5, me), message(4), message(3, me), message(2), message(1)];
    // Only 4 is news: 6 and 3 are the user's own, 5 and 2 were already shown, and 1 is older than
    // anything shown. Looking only behind the newest shown message would miss 4.
    expect(ids(take(shown, part, { isEnd: true }).arrived)).toEqual([4]);
  });

  it('are the same when an old site numbers them anew, since they were read', () => {
    const shown = [message(1, other, { read: 1 }), message(7, other, { read: 0, timecreated: 2000 })];
    // The second message comes back with ID 2 instead of 7, as it has been read now. Sender, text
    // and time are the same, so it has to be recognised by these.
    const { messages } = take(shown, [{ ...shown[1], id: 2, read: 1 }, shown[0]]);
    const [first, second] = messages;
    expect([first.id, second.id, second.key]).toEqual([1, 2, '7']);
    // Matching by ID alone would give three: 1, 2 and the old 7.
    expect(messages).toHaveLength(2);
  });

  it.each([
    [
      'counted by the site',
      [message(1), message(2), message(3, me), message(4), message(5, other, { pending: true })],
      2,
      2,
    ],
    ['more than are there', [message(1), message(2)], 3, -1],
    [
      'marked one by one',
      [message(1, other, { read: 1 }), message(2, me), message(3, other, { read: 0 })],
      undefined,
      3,
    ],
    ['all of them', [message(1, other, { read: 0 }), message(2, other, { read: 0 })], undefined, -1],
  ])('have a label before the first unread one: %s', (_, messages, count, expected) => {
    // With a count, messages of others are counted from the end, leaving out pending ones: 2 leads
    // past 4 to 2. Without a count, the first one with `read` 0 gets the label. The result is -1
    // when the count goes beyond what is there, and also when everything there is unread.
    expect(findFirstUnread(messages, me, count)).toBe(expected);
  });

  it('say who speaks in a group, once for all that follows on the same day', () => {
    // Midnight on the clock of the device, so -3 minutes is 23:57 on the day before and 1 minute
    // is 00:01. Messages 1 and 2 thus fall on another day than the rest.
    const night = new Date(2027, 0, 2).getTime();
    const at = (id: number, from: number, minutes: number) =>
      message(id, from, { timecreated: night + minutes * 60_000 });
    const messages = [at(1, other, -3), at(2, other, -2), at(3, other, 1), at(4, me, 2), at(5, 3, 3)];
    // User 3, who writes the fifth message, is left out on purpose of what `members` holds: that
    // message gets no name.
    const members = new Map([[other, { id: other, fullname: 'Ada' }]]);
    const flags = (isGroup: boolean) =>
      arrange(messages, members, isGroup, me).map(({ showDate, showUserData, showTail }) =>
        [showDate && 'date', showUserData && 'name', showTail && 'tail'].filter(Boolean).join(' '),
      );
    // Message 2 goes on from 1 and has no name, but a tail, because the day ends there. Message 3
    // begins a new day, so date and name come again although the sender is the same. Message 4 is
    // the user's own and needs no name.
    expect(flags(true)).toEqual(['date name', 'tail', 'date name tail', 'tail', 'tail']);
    // Between two people the names fall away, while dates and tails stay as they were.
    expect(flags(false)).toEqual(['date', 'tail', 'date tail', 'tail', 'tail']);
  });
});

describe('messages', () => {
  // A ReplaySubject repeats what it was given to those who subscribe later, so a notification can
  // be there before the app listens.
  let arrivals = new ReplaySubject<DevicePushNotification>();
  // Takes the place of the device's push service. Registering gives no answer, and `arrivals` is
  // looked up at each call, so the subject that beforeEach has just made is the one in use.
  class Phone extends DevicePush {
    register = () => NEVER;
    notifications = () => arrivals;
    createChannel = async () => undefined;
    setBadge = async () => undefined;
  }
  setUpClient(
    withFeatures(AddonMessagesModule, AddonPushNotificationsModule),
    ...providePages([{ path: 'home', children: MESSAGES_ROUTES }]),
    { provide: PAGES_BESIDE_LISTS, useValue: MESSAGES_ROUTES },
    { provide: DevicePush, useClass: Phone },
  );
  // A new subject for each test, as the old one would replay the notifications of the test before.
  beforeEach(() => void (arrivals = new ReplaySubject()));

  let demo: DemoSite;

  async function start(username?: string): Promise<void> {
    demo = demoSite();
    await signIn(demo, username);
  }

  // Sends as somebody else, past the app under test, which has to find out by itself.
  const say = (username: string, to: number, text: string) =>
    demo.elsewhere(username, 'core_message_send_instant_messages', {
      'messages[0][touserid]': `${to}`,
      'messages[0][text]': text,
    });

  const write = (text: string, userId: number) =>
    messageChange({ userId, text, conversation: { type: 1, name: 'Sam', isfavourite: false } });

  // Gives the texts oldest first, since the service answers newest first. Tags are taken out but
  // entities stay, hence '&lt;' in what the tests expect.
  async function textsWith(userId: number): Promise<string[]> {
    const conversation = await AddonMessages.instance.getConversationWith(userId);
    const { messages } = await AddonMessages.instance.getConversationMessages(conversation?.id ?? 0, { userId });
    return messages.map(({ text }) => text.replace(/<[^>]*>/g, '')).reverse();
  }

  it('written without a network arrive once and in order, also when answers get lost', async () => {
    await start();
    CoreApp.instance.setForceOffline(true);
    // Two equal texts on purpose: sending again must not double a message, but neither may two
    // meant messages become one.
    for (const text of ['ok', 'ok', '<p>See you &lt;there&gt;</p>']) {
      // False means that the message was kept on the device and not sent.
      expect(await AddonMessagesSync.instance.save(write(text, SAM))).toBe(false);
    }
    expect(await AddonMessagesOffline.instance.getPendingMessages({ userId: SAM })).toHaveLength(3);

    CoreApp.instance.setForceOffline(false);
    // Twice the site takes a message but its answer doesn't arrive, so the app can't tell whether
    // to send again.
    await demo.control({ faults: [{ kind: 'lost', function: 'core_message_send_instant_messages', times: 2 }] });
    // Failing rounds are swallowed, as two lost answers are expected to cost up to two rounds. The
    // third leaves room to finish.
    for (let tries = 0; tries < 3; tries++) {
      await AddonMessagesSync.instance.syncAll().catch(() => undefined);
    }
    expect(await textsWith(SAM)).toEqual(['ok', 'ok', 'See you &lt;there&gt;']);
  });

  it('arrive once when the answer gets lost, whatever the clock of the device says', async () => {
    await start();
    await say('student', SAM, 'ok');
    // Puts the device an hour ahead. Comparing its time with the times of the site would then miss
    // the message that has just arrived.
    vi.setSystemTime(Date.now() + 3_600_000);
    onTestFinished(() => void vi.useRealTimers());
    await demo.control({ faults: [{ kind: 'lost', function: 'core_message_send_instant_messages' }] });
    expect(await AddonMessagesSync.instance.save(write('ok', SAM))).toBe(true);
    // One 'ok' from elsewhere and one from here. Sending again after the lost answer would make it
    // three.
    expect(await textsWith(SAM)).toEqual(['ok', 'ok']);
  });

  it('arrive once when the app is closed just as the site has answered', async () => {
    await start();
    // The site has the message, but taking it out of the outbox fails once, as if the app had been
    // closed in between.
    vi.spyOn(MESSAGES_OUTBOX, 'remove').mockRejectedValueOnce(new Error('Closed'));
    expect(await AddonMessagesSync.instance.save(write('ok', SAM))).toBe(true);
    expect(await textsWith(SAM)).toEqual(['ok']);
  });

  it('that the site refuses come back with its reason, and nothing waits', async () => {
    await start();
    await demo.elsewhere('sam', 'core_message_block_user', { userid: `${SAM}`, blockeduserid: `${STUDENT}` });
    await expect(AddonMessagesSync.instance.save(write('Hello?', SAM))).rejects.toThrow('You can’t message Sam Li');
    // A refused message mustn't stay in the outbox, where each later round would try it again.
    expect(await AddonMessagesOffline.instance.getLastMessages()).toEqual([]);
  });

  it('wait only in the newest page, which ends where older ones begin', async () => {
    await start('archivist');
    // Only the ID of the first conversation is needed.
    const [{ id = 0 }] = (await AddonMessages.instance.getConversations('individual')).items;
    CoreApp.instance.setForceOffline(true);
    // The app didn't know yet who the other one is.
    const change = { conversationId: id, text: 'Later', conversation: write('', 2).data.conversation };
    await AddonMessagesSync.instance.save(messageChange(change));
    CoreApp.instance.setForceOffline(false);

    const { LIMIT_MESSAGES } = AddonMessagesProvider;
    const newest = await AddonMessages.instance.getConversationMessages(id, { userId: 2 });
    // The page has LIMIT_MESSAGES from the site and the waiting one on top, which comes first
    // because the newest does. The extra one must not disturb canLoadMore.
    expect([newest.messages.length, newest.messages[0].pending, newest.canLoadMore]).toEqual([
      LIMIT_MESSAGES + 1,
      true,
      true,
    ]);
    // The offset leaves exactly one full page before message 1000. A full page usually hints at
    // more, but here it is the end, and the waiting message doesn't show up in it again.
    const last = await AddonMessages.instance.getConversationMessages(id, { limitFrom: 1000 - LIMIT_MESSAGES });
    expect([last.messages.length, last.canLoadMore]).toEqual([LIMIT_MESSAGES, false]);

    // The message was saved with the conversation's ID alone and has to be found, and deleted,
    // when the user's ID is given as well.
    const place = { conversationId: id, userId: 2 };
    const [{ key }] = await AddonMessagesOffline.instance.getPendingMessages(place);
    await AddonMessagesOffline.instance.deleteMessage(place, key);
    expect(await AddonMessagesOffline.instance.getPendingMessages(place)).toEqual([]);
  });

  it('show at once what the finger has sent, and then what the other one answers', async () => {
    await start();
    await openPages(`/home/conversation;userId=${SAM}`);
    await expect.element(page.getByText('No messages yet')).toBeVisible();
    // Characters with a meaning in HTML show whether the text is escaped exactly once.
    await page.getByRole('textbox').fill('1 < 2 & so on');
    // The answer takes 1000 ms while the text has to be visible within 500, so it can't come from
    // the site.
    await demo.control({ faults: [{ kind: 'slow', function: 'core_message_send_instant_messages', delay: 1000 }] });
    await page.getByRole('button', { name: 'Send' }).click();
    await expect.element(page.getByText('1 < 2 & so on'), { timeout: 500 }).toBeVisible();
    await expect.element(page.getByRole('textbox')).toHaveValue('');
    // On its way isn't the same as waiting: the mark is for messages kept on the device.
    await expect.element(page.getByRole('img', { name: 'Not sent yet' })).not.toBeInTheDocument();

    await say('sam', STUDENT, 'Quite so');
    // Nothing tells the page about this message, so the long timeout leaves time for it to ask the
    // site again.
    await expect.element(page.getByText('Quite so').first(), { timeout: 12_000 }).toBeVisible();
    // One from each side: the message sent here didn't become two when the site's copy came.
    expect(document.querySelectorAll('.addon-message')).toHaveLength(2);
  });

  it('come by themselves when the other one writes first, also after a failure', async () => {
    await start();
    // The first request fails once. Nobody taps the button afterwards, so the page has to recover
    // by itself and take the button away.
    await demo.control({ faults: [{ kind: 'error', function: 'core_message_get_conversation_between_users' }] });
    await openPages(`/home/conversation;userId=${SAM}`);
    const tryAgain = page.getByRole('button', { name: 'Try again' });
    await expect.element(tryAgain).toBeVisible();
    await expect.element(page.getByText('No messages yet'), { timeout: 12_000 }).toBeVisible();
    await expect.element(tryAgain).not.toBeInTheDocument();
    await say('sam', STUDENT, 'Are you there?');
    await expect.element(page.getByText('Are you there?').first(), { timeout: 12_000 }).toBeVisible();
  });

  it('that were refused are in the field again, before what was typed since', async () => {
    await start();
    await openPages(`/home/conversation;userId=${SAM}`);
    const field = page.getByRole('textbox');
    await expect.element(field).toBeVisible();
    // Blocked only after the page is open, so that the field is there and the refusal comes on
    // sending.
    await demo.elsewhere('sam', 'core_message_block_user', { userid: `${SAM}`, blockeduserid: `${STUDENT}` });
    // The delay leaves time to send 'two' and type 'three' before the first refusal arrives.
    await demo.control({ faults: [{ kind: 'slow', function: 'core_message_send_instant_messages', delay: 1500 }] });
    for (const text of ['one', 'two']) {
      await field.fill(text);
      await page.getByRole('button', { name: 'Send' }).click();
    }
    await field.fill('three');
    await expect.element(page.getByText('You can’t message Sam Li')).toBeVisible();
    await page.getByRole('button', { name: 'OK' }).click();
    // Both refused texts come back in the order they were written, and 'three', typed later, isn't
    // overwritten.
    await expect.element(field).toHaveValue('one\ntwo\nthree');
    expect(document.querySelectorAll('.addon-message')).toHaveLength(0);
  });

  it('that wait are there, and not taken for new ones, also where nothing else is known', async () => {
    await start();
    // Offline before the conversation was ever opened, so the device has nothing of it but the
    // waiting message.
    CoreApp.instance.setForceOffline(true);
    await AddonMessagesSync.instance.save(write('Later', SAM));
    await openPages(`/home/conversation;userId=${SAM}`);
    await expect.element(page.getByText('Later')).toBeVisible();
    await expect.element(page.getByRole('img', { name: 'Not sent yet' })).toBeVisible();
    await expect.element(page.getByText('New messages')).not.toBeInTheDocument();
  });

  it('that were not finished go on another time', async () => {
    await start();
    const talk = `/home/conversation;userId=${SAM}`;
    const pages = await openPages(talk);
    const field = page.getByRole('textbox');
    await field.fill('Dear Sam,');
    // The page goes while the text is unsent, and the new one has to find it as a draft.
    pages.destroy();
    const again = await openPages(talk);
    await expect.element(field).toHaveValue('Dear Sam,');
    await page.getByRole('button', { name: 'Send' }).click();
    await expect.element(page.getByText('Dear Sam,')).toBeVisible();
    // Opened once more after sending: the text is now a message, and the draft must be gone, or it
    // could be sent twice.
    again.destroy();
    await openPages(talk);
    await expect.element(page.getByText('Dear Sam,')).toBeVisible();
    await expect.element(field).toHaveValue('');
  });

  it('of which a push notification tells open in their account, also when the app was closed', async () => {
    await start();
    const site = CoreSites.instance.getCurrentSiteId();
    // Another account becomes the current one, while `site` still means the first: the
    // notification has to lead there.
    await signIn(demo, 'teacher');
    // The tap has started the app.
    const contexturl = `${demo.url}/message/index.php?id=${SAM}`;
    // Given before the restart, so the new client gets it only because the subject replays it.
    arrivals.next({ title: 'Sam Li', data: { site, contexturl }, tapped: true });
    await restartClient();
    const { CoreLoginHelper } = await import('@/core/login/services/helper');
    const redirect = vi.spyOn(CoreLoginHelper.instance, 'redirect').mockResolvedValue();
    // Run after the spy is in place, since this is what leads to the redirect.
    CoreInit.instance.executeInitProcesses();
    await eventually(() => expect(redirect.mock.calls[0]?.[0]).toBe('AddonMessagesDiscussionPage'));
    expect(redirect.mock.calls).toMatchObject([[expect.anything(), { userId: SAM }, site]]);
  });

  it('have no gap when much was written since the device read them last', async () => {
    await start();
    const talk = `/home/conversation;conversationId=1;userId=${TEACHER}`;
    const pages = await openPages(talk);
    await expect.element(page.getByText('Please tell the others to bring boots.')).toBeVisible();
    pages.destroy();
    // Written while the page is closed, so what the device remembers ends just before 'News 1'.
    for (let number = 1; number <= 55; number++) {
      await say('teacher', STUDENT, `News ${number}`);
    }

    await openPages(talk);
    await expect.element(page.getByText('News 55').first()).toBeVisible();
    const shown = () => [...document.querySelectorAll('.addon-message-text')].map(({ textContent }) => textContent);
    // Scrolling to the first message asks for older ones. One round may not reach far enough, so
    // it is repeated until the texts fit.
    await eventually(() => {
      document.querySelector('.addon-message')?.scrollIntoView();
      // Counted from the end, 55 news come after two older messages, so places -57 to -55 are
      // those two and 'News 1'. A gap would put something else there.
      expect(shown().slice(-57, -54)).toEqual([
        'It is. Sea creatures don’t mind the rain, and you will have a coat. 🦀',
        'Please tell the others to bring boots.',
        'News 1',
      ]);
    });
  });

  it('are counted until they were seen', async () => {
    await start();
    const menu = TestBed.inject(CoreMainMenuDelegate);
    let badge: unknown;
    // Keeps a function rather than the value, since the badge changes later and has to be read
    // anew each time.
    menu.getHandlers().subscribe(([entry]) => (badge = () => entry?.badge));
    CoreInit.instance.executeInitProcesses();
    // One of each kind of conversation, and a request.
    await eventually(() => expect((badge as () => unknown)()).toBe(4));
    await openPages('/home/messages');
    await page.getByText('Starred').click();
    await page.getByTitle('Daniel Weiss').click();
    await expect.element(page.getByText('New messages')).toBeVisible();
    // Opening the starred conversation takes one from the 4. The counts below give 0, 1 and 1, and
    // the contact request makes up the third.
    await eventually(() => expect((badge as () => unknown)()).toBe(3));
    const unread = await AddonMessages.instance.getUnreadConversationCounts();
    expect(unread).toEqual({ favourites: 0, group: 1, individual: 1 });
    expect(CoreSites.instance.getCurrentSiteUserId()).not.toBe(TEACHER);
  });
});
