/*
 * Tests the chat from the formatting of single messages up to the room as a component talking to a
 * demo site. The formatting tests need no account and pass messages directly to the helper. The
 * room tests sign in, open the page, type and submit, then destroy the page and open it again to
 * see which text comes back into the field. Faults set on the demo site delay or spoil the
 * sending, and its list of requests shows what was really asked.
 */
import { TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually, found } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AddonModChatChatPage } from './pages/chat/chat';
import { AddonModChat } from './services/chat';
import { AddonModChatHelper } from './services/chat-helper';
import { AddonModChatPeopleBook } from './services/chat-people';
import type { AddonModChatMessage, AddonModChatRow } from './services/chat-records';

const COURSE = 20;
const ME = 3;

const names = new Map([
  [ME, 'Maya'],
  [4, 'Daniel'],
  [8, 'Lena'],
]);

describe('the messages of a chat', () => {
  setUpClient();

  // Somebody who isn't in the names is called by the id, as 99 is below.
  const people = (id: number) => ({ id, fullname: names.get(id) ?? String(id) });
  const noon = new Date(2027, 0, 2, 12).getTime() / 1000;
  // The time follows from the id, so a higher id is later unless a test sets its own timestamp.
  const said = (id: number, userid: number, message = 'Hi', more: Partial<AddonModChatMessage> = {}) => ({
    id,
    userid,
    message,
    timestamp: noon + id,
    system: false,
    beep: '',
    ...more,
  });
  const format = (messages: AddonModChatMessage[], shown?: readonly AddonModChatRow[]) =>
    AddonModChatHelper.instance.formatMessages(messages, ME, people, shown);

  it('stand together when one person says several, until a notice or a new day', () => {
    const rows = format([
      said(1, 4),
      said(2, 4),
      said(3, 4, 'enter', { system: true }),
      said(4, 4),
      said(5, 8),
      said(6, 8, 'Hi', { timestamp: noon + 86400 }),
    ]);
    // One letter for each sign of a row: d for the date, u for the person, t for the tail.
    const signs = rows.map(
      (row) => `${row.showDate ? 'd' : ''}${row.showUserData ? 'u' : ''}${row.showTail ? 't' : ''}`,
    );
    // Row 2 has the tail because a notice follows, and row 4 names Daniel again after it. Rows 5
    // and 6 are both from Lena, but the new day ends the first group and begins another.
    expect(signs).toEqual(['du', 't', '', 'ut', 'ut', 'dut']);
    expect(rows[0]).toMatchObject({ date: 'Saturday, 2 January', time: '12:00' });
  });

  it('stand there once and in order, also those of one second, and those that came late', () => {
    const first = format([said(1, 4), said(4, 8)]);
    const same = { timestamp: noon + 4 };
    // Message 4 comes a second time, 5 shares its second, and 3 belongs between rows already
    // shown.
    const rows = format([said(4, 8), said(5, 4, 'Hi', same), said(3, 4)], first);
    expect(rows.map(({ id }) => id)).toEqual([1, 3, 4, 5]);
    // What doesn't change isn't drawn again.
    expect(format([said(5, 4, 'Hi', same)], rows)).toBe(rows);
    // A new message at the end must leave the first row the very same object, not merely an equal
    // one.
    expect(format([said(9, 8)], rows)[0]).toBe(rows[0]);
  });

  it.each([
    ['enter', said(1, 4, 'enter', { system: true }), 'messageenter', 'Daniel'],
    ['exit', said(1, 99, 'exit', { system: true }), 'messageexit', '99'],
    ['a beep to all', said(1, 4, 'beep all', { beep: 'all' }), 'messagebeepseveryone', 'Daniel'],
    ['a beep to me', said(1, 4, 'beep 3', { beep: '3' }), 'messagebeepsyou', 'Daniel'],
    ['my beep', said(1, ME, 'beep 8', { beep: '8' }), 'messageyoubeep', 'Lena'],
    ['a beep between two others', said(1, 4, 'beep 8', { beep: '8' }), undefined, undefined],
  ])('say what happened: %s', (_kind, message, text, name) => {
    const [row] = format([message]);
    // For a beep between others the expected value is undefined; that also holds when no row comes
    // out at all.
    expect(row?.notice).toEqual(text && expect.objectContaining({ text: `addon.mod_chat.${text}`, name }));
  });
});

describe('the room of a chat', () => {
  setUpClient();

  const send = 'mod_chat_send_chat_message';

  async function enter() {
    // Needs an account, so signIn must come before enter. 2110 is the course module; the room
    // wants the id of the chat itself.
    const { id } = await AddonModChat.instance.getChat(COURSE, 2110);
    const fixture = TestBed.createComponent(AddonModChatChatPage);
    const { componentRef, nativeElement } = fixture;
    for (const [name, value] of Object.entries({ chatId: id, courseId: COURSE, cmId: 2110 })) {
      componentRef.setInput(name, value);
    }
    // No Ionic outlet holds the page in this test, so the hook that an outlet would call is called
    // by hand.
    (componentRef.instance as AddonModChatChatPage).ionViewDidEnter();
    const field = await found(() => (nativeElement as HTMLElement).querySelector('textarea'));
    const type = async (text: string): Promise<void> => {
      field.value = text;
      // Setting the value from code fires no event, so the page would not notice the text without
      // this one.
      field.dispatchEvent(new Event('input'));
      await fixture.whenStable();
    };
    // What stands typed in the textarea isn't part of textContent, so only text shown on the page
    // is counted. One occurrence splits it into two parts, hence the - 1.
    const countOwn = (text: string) => (nativeElement as HTMLElement).textContent.split(text).length - 1;
    return { componentRef, field, type, countOwn };
  }

  it('gives back what was typed when the app is closed, unless it has arrived', async () => {
    const demo = demoSite();
    await signIn(demo);
    const first = await enter();
    await first.type('Aye aye');
    first.field.form!.requestSubmit();
    // The sent message is in the room and the field is empty before the same words are typed
    // again.
    await eventually(() => expect([first.countOwn('Aye aye'), first.field.value]).toEqual([1, '']));
    // The same words once more, not sent yet.
    await first.type('Aye aye');
    first.componentRef.destroy();
    const second = await enter();
    // The equal message in the room must not be taken for the draft: one is shown, and the unsent
    // text is back.
    await eventually(() => expect([second.countOwn('Aye aye'), second.field.value]).toEqual([1, 'Aye aye']));

    await demo.control({ clearRequests: true, faults: [{ kind: 'slow', function: send, delay: 1500 }] });
    second.field.form!.requestSubmit();
    // The page may be destroyed only once the request is out; the delay of 1.5 seconds keeps the
    // answer from coming first.
    await eventually(async () => expect(JSON.stringify(await demo.requests())).toContain(send));
    second.componentRef.destroy();
    const third = await enter();
    // The delayed message has arrived as the second one, so it is no longer offered as a draft.
    await eventually(() => expect([third.countOwn('Aye aye'), third.field.value]).toEqual([2, '']));
  });

  it('gives back nothing that was sent again and seen in the room before the app was closed', async () => {
    const demo = demoSite();
    await signIn(demo);
    // A request can carry several functions, so calls are counted by function and not by request.
    const asked = async (name: string) =>
      (await demo.requests()).flatMap(({ functions }) => functions).filter((one) => one.name === name).length;
    await demo.control({
      clearRequests: true,
      faults: [
        { kind: 'silence', function: send },
        { kind: 'slow', function: send, delay: 60_000 },
      ],
    });
    const first = await enter();
    await first.type('Aye aye');
    first.field.form!.requestSubmit();
    // Ensures that the first attempt has reached the demo site before the room closes.
    await eventually(async () => expect(await asked(send)).toBe(1));
    first.componentRef.destroy();

    const second = await enter();
    await eventually(() => expect(second.field.value).toBe('Aye aye'));
    second.field.form!.requestSubmit();
    // The requests weren't cleared in between, so 2 means the first attempt and this one.
    await eventually(async () => expect(await asked(send)).toBe(2));
    // Starts the count anew, so that only readings after the second attempt are counted below.
    await demo.control({ clearRequests: true });
    // When it looks for the second time, it has understood what it saw first.
    await eventually(async () => expect(await asked('mod_chat_get_chat_latest_messages')).toBeGreaterThan(1));
    second.componentRef.destroy();
    const third = await enter();
    await eventually(() => expect([third.countOwn('Aye aye'), third.field.value]).toEqual([1, '']));
  });

  it('never hears from another account what was said in it', async () => {
    const demo = demoSite();
    await signIn(demo);
    const { componentRef, field, type } = await enter();
    await demo.control({
      clearRequests: true,
      faults: [
        { kind: 'slow', function: send, delay: 1500 },
        { kind: 'error', function: send, error: { errorcode: 'notlogged' } },
      ],
    });
    // Only calls that send are kept; signing in and reading make requests too.
    const said = async () =>
      (await demo.requests()).flatMap(({ functions }) => functions).filter(({ name }) => name === send);
    await type('Between us');
    field.form!.requestSubmit();
    await eventually(async () => expect(await said()).toHaveLength(1));
    // The room closes with its message still under way, and the account changes right after.
    componentRef.destroy();
    await signIn(demo, 'teacher');
    await answerAlert('OK');
    // Still the one call from before: the text wasn't sent again under the second account.
    expect(await said()).toHaveLength(1);
  });
});

describe('past sessions of a chat', () => {
  setUpClient();

  it('name also who has left the course or the school, as far as anybody knows', async () => {
    await signIn(demoSite());
    const { id } = await AddonModChat.instance.getChat(COURSE, 2110);
    const sessions = await AddonModChat.instance.getSessions(id, 0, false, { cmId: 2110 });
    const people = new AddonModChatPeopleBook(() => COURSE);
    // Somebody who was in several sessions appears here several times.
    const ids = sessions.flatMap(({ sessionusers }) => sessionusers.map(({ userid }) => userid));
    // Must be awaited, as getFormer answers at once and can't wait for names to be read.
    await people.find(ids);
    // The order and other people don't matter; one former person has a name, and another gets the
    // general words.
    expect(ids.map((one) => people.getFormer(one).fullname)).toEqual(
      expect.arrayContaining(['Ravi Kapoor', 'Former participant']),
    );
  });
});
