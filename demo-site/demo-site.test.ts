/*
 * Starts the demo site once, talks to it over HTTP as a client would, and checks its web services,
 * file addresses, sign-in pages and faults. Each test first calls `site()` for an address of its
 * own, then usually signs in for a token and passes it to `call`. Clock, faults, mails and
 * launches are reached through `control`. Refusals mostly arrive as parsed answers with an
 * `errorcode`, so tests compare that field more often than the HTTP status.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { after, before, describe, it } from 'node:test';
import type { Command } from './commands.ts';
import { startDemoSite } from './server.ts';
import type { DemoSite } from './server.ts';

let server: DemoSite;
/**
 * Numbers the addresses that `site()` gives out: `/demo/test0`, then `/demo/test1`. It only rises,
 * so no two tests of a run share an address on the one server.
 */
let count = 0;

before(async () => {
  // `site()` reads `server.url`, so it can be called only once this has finished, which means
  // inside a test and not directly in the `describe` body.
  server = await startDemoSite();
});
after(() => server.close());

/**
 * Fields are `unknown`, so a test has to cast or convert what it reads. A missing `errorcode` is
 * how a test can tell that nothing was refused.
 */
interface Answer {
  readonly [name: string]: unknown;
  readonly errorcode?: string;
}

/** A site of its own, and the ways to talk to it. */
function site() {
  const url = `${server.url}/demo/test${count++}`;
  // An object is sent as form fields and a string as it stands, which the JSON bodies need. With
  // `manual`, a redirect is itself the reply, so its `location` and `set-cookie` headers can still
  // be read.
  const post = (path: string, body: Record<string, string> | string) =>
    fetch(url + path, {
      method: 'POST',
      body: typeof body === 'string' ? body : new URLSearchParams(body),
      redirect: 'manual',
    });
  // Parses the body whatever the status is, so refusals and results reach a test in the same way.
  // A body that is cut off rejects here, which the test of faults relies on.
  const json = async (response: Promise<Response>): Promise<Answer> => (await response).json() as Promise<Answer>;
  const signIn = (username = 'student', password = 'school', service = 'tavlin_mobile_app') =>
    json(post('/login/token.php', { username, password, service }));
  return {
    url,
    post,
    signIn,
    control: (command: Command) => json(post('/__control', JSON.stringify(command))),
    // A refused sign-in does not fail here: the missing token becomes the text "undefined", and
    // the trouble shows at the next call that uses it.
    token: async (username?: string) => String((await signIn(username)).token),
    call: (wstoken: string, wsfunction: string, args: Record<string, string> = {}) =>
      json(post('/webservice/rest/server.php?tavlinwsrestformat=json', { wsfunction, wstoken, ...args })),
    // Sends a batch of one and unwraps its one entry, so that a refusal can be read through
    // `errorcode` just as with `call`. No token goes along, which suits functions used before
    // anyone has signed in.
    ajax: async (methodname: string, args: object = {}) => {
      const reply = post(`/lib/ajax/service.php?info=${methodname}`, JSON.stringify([{ index: 0, methodname, args }]));
      const [first] = (await (await reply).json()) as { data?: Answer; exception?: Answer }[];
      return (first.data ?? first.exception) as Answer;
    },
  };
}

describe('The demo site', () => {
  it('refuses arguments that are unknown, missing or of the wrong kind', async () => {
    const { call, token } = site();
    const mine = await token();
    const name = 'core_group_get_activity_groupmode';
    // The good call comes first, to show that the token and the function work and that the
    // refusals below are due to the arguments alone.
    assert.deepEqual(await call(mine, name, { cmid: '206' }), { groupmode: 2, warnings: [] });
    // In turn: nothing at all, letters for a number, an empty value, a list in place of a single
    // value, and a right value with one argument too many. The JSON text in the assertion names
    // the case that failed.
    for (const args of [{}, { cmid: 'x' }, { cmid: '' }, { 'cmid[0]': '206' }, { cmid: '206', more: '1' }]) {
      assert.equal(
        (await call(mine, name, args as Record<string, string>)).errorcode,
        'invalidparameter',
        JSON.stringify(args),
      );
    }
  });

  it('tells wrong, expired and removed tokens apart, and gives a new one after them', async () => {
    const { call, token, control } = site();
    const info = (key: string) => call(key, 'core_webservice_get_site_info');
    assert.equal((await info('guessed')).errorcode, 'invalidtoken');
    const old = await token();
    // This ends the token that is already there. The sign-in at the end of the test comes later
    // and must give a token that works again.
    await control({ expireTokens: 'student' });
    const expired = await info(old);
    assert.equal(expired.errorcode, 'accessexception');
    assert.match(String(expired.message), /Invalid token - token expired/);
    assert.equal((await info(await token())).username, 'student');
  });

  it('lets nobody into courses and files that are not theirs', async () => {
    const { url, call, token } = site();
    const [student, stranger] = [await token('student'), await token('carlos')];
    assert.equal(
      (await call(stranger, 'core_group_get_activity_groupmode', { cmid: '206' })).errorcode,
      'requireloginerror',
    );
    // The name holds a percent sign and a space, so it has to be encoded: `100% sure.txt` becomes
    // `100%25%20sure.txt`. A bare "%" would not decode.
    const file = `${url}/webservice/pluginfile.php/21000/mod_folder/content/0/${encodeURIComponent('100% sure.txt')}`;
    assert.equal((await fetch(`${file}?token=${student}`)).status, 200);
    assert.equal((await fetch(`${file}?token=${stranger}`)).status, 403);
    assert.equal((await fetch(`${file}?token=guessed`)).status, 403);
    // Without `/webservice` and without a token the site answers with a redirect. If fetch
    // followed it, the status would be that of the page behind it and not 303.
    assert.equal((await fetch(file.replace('/webservice', ''), { redirect: 'manual' })).status, 303);
    // The added "x" belongs to the file name, as it stands before the "?". The token is good, so
    // the answer is 404 and not 403.
    assert.equal((await fetch(`${file}x?token=${student}`)).status, 404);
  });

  it('answers each call of a batch by itself', async () => {
    const { call, token } = site();
    const requests = ['core_webservice_get_site_info', 'no_such_function', 'tool_mobile_get_config'];
    // Makes form fields such as `requests[1][function]` with the value `no_such_function`. The
    // unknown function stands in the middle to show that the one after it is still answered.
    const args = requests.map((name, index) => [`requests[${index}][function]`, name]);
    const { responses } = await call(await token(), 'tool_mobile_call_external_functions', Object.fromEntries(args));
    assert.deepEqual(
      (responses as { error: boolean }[]).map((one) => one.error),
      [false, true, false],
    );
  });

  it('serves parts of generated files that fit together', async () => {
    const { url, token } = site();
    const address = `${url}/webservice/pluginfile.php/21002/mod_folder/content/0/3%20MB.bin?token=${await token()}`;
    const whole = Buffer.from(await (await fetch(address)).arrayBuffer());
    // The file is read as 32-bit little-endian words, so word 500,000 starts at byte 2,000,000.
    // `Math.imul` keeps the low 32 bits of the product as a signed number, and `>>> 0` makes it
    // unsigned, as `readUInt32LE` returns it.
    assert.equal(whole.readUInt32LE(4 * 500_000), Math.imul(500_000 + 2, 2654435761) >>> 0);
    const part = await fetch(address, { headers: { range: 'bytes=262100-262200' } });
    assert.equal(part.headers.get('content-range'), `bytes 262100-262200/${whole.length}`);
    // A byte range includes both of its ends while `subarray` leaves out its second: bytes 262100
    // to 262200 are 101 bytes, hence 262201.
    assert.ok(whole.subarray(262100, 262201).equals(Buffer.from(await part.arrayBuffer())));
  });

  it('keeps uploaded files in drafts and never two of one name', async () => {
    const { url, token } = site();
    const form = new FormData();
    form.set('token', await token());
    form.set('filearea', 'draft');
    form.set('itemid', '0');
    form.set('file', new Blob(['hello']), 'Grüße 作.txt');
    const send = async () =>
      (await (await fetch(`${url}/webservice/upload.php`, { method: 'POST', body: form })).json()) as {
        itemid: number;
        filename: string;
      }[];
    const [first] = await send();
    // The first upload went out with item 0 and was told the number of its draft. Sending that
    // number back puts the second file into the same draft, where the names collide and the later
    // one gets " (1)" before its ending.
    form.set('itemid', String(first.itemid));
    const [second] = await send();
    assert.deepEqual(
      [first.filename, second.filename, second.itemid],
      ['Grüße 作.txt', 'Grüße 作 (1).txt', first.itemid],
    );
  });

  it('hands a signed token to the client that launched the sign-in', async () => {
    const { url, post, control } = site();
    const launch = `${url}/admin/tool/mobile/launch.php?service=tavlin_mobile_app&passport=12.5&urlscheme=client`;
    const login = (await fetch(launch, { redirect: 'manual' })).headers.get('location')!;
    // The login address begins with `url`, and `post` puts `url` in front again, so it is cut off
    // here.
    const back = await post(login.slice(url.length), { username: 'student', password: 'school' });
    // Keeps only the `name=value` pair, because attributes such as the path do not belong in a
    // request's `cookie` header. Node's fetch stores no cookies, so the next request must carry it
    // by hand.
    const cookie = back.headers.get('set-cookie')!.split(';')[0];
    assert.equal(back.headers.get('location'), launch);
    await fetch(launch, { headers: { cookie } });
    // An empty command is sent for its answer alone, which lists the addresses the site has handed
    // to clients.
    const [address] = (await control({})).launches as string[];
    const [signature, token] = Buffer.from(address.replace('client://token=', ''), 'base64').toString().split(':::');
    // The signature is the MD5 of the site's address directly followed by the passport from the
    // launch, with nothing between them. A client that knows both can tell that the answer belongs
    // to its own launch.
    assert.equal(signature, createHash('md5').update(`${url}12.5`).digest('hex'));
    assert.match(token, /^[0-9a-f]{32}$/);
  });

  it('uses a sign-in key once and never leads to another site', async () => {
    const { url, signIn, call } = site();
    const { token, privatetoken } = (await signIn()) as Record<string, string>;
    const { key } = await call(token, 'tool_mobile_get_autologin_key', { privatetoken });
    const address = `${url}/admin/tool/mobile/autologin.php?userid=3&key=${key}&urltogo=${encodeURIComponent('https://elsewhere.example/')}`;
    const first = await fetch(address, { redirect: 'manual' });
    // The key is accepted, but `urltogo` names another host, so the redirect goes to the site's
    // own front page. This visit also uses up the key, and the same address is refused on the next
    // line.
    assert.equal(first.headers.get('location'), `${url}/`);
    assert.equal(((await (await fetch(address)).json()) as Answer).errorcode, 'invalidkey');
  });

  it('makes accounts that work once they are confirmed by mail', async () => {
    const { ajax, signIn, control } = site();
    const account = {
      username: 'robin',
      password: 'seagull',
      firstname: 'Robin',
      lastname: 'Day',
      email: 'robin@day.example',
    };
    // An address without "@" is refused first. The same username is accepted right after it, so a
    // refused attempt must not reserve the name.
    assert.equal((await ajax('auth_email_signup_user', { ...account, email: 'robin' })).success, false);
    assert.equal((await ajax('auth_email_signup_user', account)).success, true);
    assert.equal((await signIn('robin', 'seagull')).errorcode, 'usernotconfirmed');
    // The account exists by now but cannot sign in until the link in its mail has been opened. The
    // mail is read through `control`.
    const [mail] = (await control({})).mails as { link: string }[];
    await fetch(mail.link);
    assert.ok((await signIn('robin', 'seagull')).token);
  });

  it('remembers what people do in their courses', async () => {
    const { call, token } = site();
    const [student, newcomer] = [await token('student'), await token('sam')];
    type Course = { id: number; progress: number; isfavourite: boolean };
    const mine = async (key: string, userid: string) =>
      (await call(key, 'core_enrol_get_users_courses', { userid })) as unknown as Course[];
    // Within this test `before` and `after` are two readings of the same course and hide the
    // imported hooks of those names. This one must be taken ahead of the changes below.
    const before = (await mine(student, '3')).find((course) => course.id === 2)!;
    assert.equal((await call(student, 'core_course_get_contents', { courseid: '8' })).errorcode, 'requireloginerror');

    await call(student, 'core_completion_update_activity_completion_status_manually', { cmid: '209', completed: '1' });
    await call(student, 'core_course_set_favourite_courses', { 'courses[0][id]': '2', 'courses[0][favourite]': '0' });
    const after = (await mine(student, '3')).find((course) => course.id === 2)!;
    assert.ok(after.progress > before.progress);
    assert.deepEqual([before.isfavourite, after.isfavourite], [true, false]);

    const join = (password: string) => call(newcomer, 'enrol_self_enrol_user', { courseid: '9', password });
    // The wrong password is tried first, since a success would already have made the newcomer a
    // member. It is answered with a false `status` and not with an `errorcode`.
    assert.deepEqual([(await join('salt')).status, (await join('saffron')).status], [false, true]);
    assert.ok((await mine(newcomer, '11')).some((course) => course.id === 9));
  });

  it('knows an activity by its own number only where that is asked for', async () => {
    const { call, token } = site();
    const mine = await token();
    const { cm } = await call(mine, 'core_course_get_course_module', { cmid: '206' });
    const { modname, instance } = cm as { modname: string; instance: number };
    const find = (number: number) =>
      call(mine, 'core_course_get_course_module_by_instance', { module: modname, instance: String(number) });
    assert.equal(((await find(instance)).cm as { id: number }).id, 206);
    // Module 206 and its `instance` are numbers of two different series. Using each in the place
    // of the other must fail, which catches code that mixes them up.
    assert.equal((await find(206)).errorcode, 'invalidrecord');
    assert.equal(
      (await call(mine, 'core_course_get_course_module', { cmid: String(instance) })).errorcode,
      'invalidcoursemodule',
    );
  });

  it('hides from students what only teachers may see', async () => {
    const { call, token } = site();
    const names = async (username: string) => {
      const sections = await call(await token(username), 'core_course_get_contents', { courseid: '2' });
      return (sections as unknown as { modules: { name: string }[] }[]).flatMap((one) =>
        one.modules.map((module) => module.name),
      );
    };
    // The teacher's list proves that "Answers" exists, so its absence from the student's list
    // means that it is hidden. "Tide table" likewise shows that the student's list is not simply
    // empty.
    assert.ok((await names('teacher')).includes('Answers'));
    const seen = await names('student');
    assert.ok(seen.includes('Tide table') && !seen.includes('Answers') && !seen.includes('Survey results'));
  });

  it('opens an activity when the one before it is done, and shows the hidden ones only by their address', async () => {
    const { call, token } = site();
    const mine = await token();
    interface Module {
      id: number;
      uservisible: boolean;
      completiondata?: { valueused: boolean };
    }
    // The second parameter takes a token, which goes to `call` as such. For section "-1" the
    // fields are `options[0][name]` = `includestealthmodules`, `options[0][value]` = `1`,
    // `options[1][name]` = `sectionid` and `options[1][value]` = `-1`; for "all" the second pair
    // is left out.
    const modules = async (sectionid = 'all', username = mine) => {
      const options = [['includestealthmodules', '1'], ...(sectionid === 'all' ? [] : [['sectionid', sectionid]])];
      const args = options.flatMap(([name, value], index) => [
        [`options[${index}][name]`, name],
        [`options[${index}][value]`, value],
      ]);
      const sections = await call(username, 'core_course_get_contents', {
        courseid: '20',
        ...Object.fromEntries(args),
      });
      return (sections as unknown as { id: number; modules: Module[] }[]).flatMap((one) => one.modules);
    };
    // Fetches the course anew each time, so the two readings of 2041 differ only by the page view
    // that happens between them.
    const find = async (id: number) => (await modules()).find((one) => one.id === id)!;
    assert.equal((await find(2041)).uservisible, false);
    assert.equal((await find(2010)).completiondata?.valueused, true);
    await call(mine, 'mod_page_view_page', { pageid: '32001' });
    assert.equal((await find(2041)).uservisible, true);

    assert.deepEqual(
      (await modules('-1')).map((one) => one.id),
      [2011],
    );
    assert.deepEqual(await modules('-1', await token('teacher')), []);
  });

  it('tells what makes a download outdated', async () => {
    const { call, token, control } = site();
    const mine = await token();
    const since = String(Math.floor(Date.now() / 1000));
    const check = async (id: number) => {
      const args = { 'tocheck[0][contextlevel]': 'module', 'tocheck[0][id]': String(id), 'tocheck[0][since]': since };
      const { instances, warnings } = await call(mine, 'core_course_check_updates', { courseid: '20', ...args });
      const [found] = instances as { updates: { name: string }[] }[];
      // The first part is undefined when the module is not among the reported ones, the second
      // when there is no warning. A quiet module therefore gives two undefined values.
      return [found?.updates.map((one) => one.name), (warnings as { warningcode: string }[])[0]?.warningcode];
    };
    assert.deepEqual(await check(2050), [undefined, undefined]);
    // `since` counts whole seconds, so a change made at once could bear the very same second.
    // Moving the clock on first gives it a later date.
    await control({ advance: 1 });
    await control({ changeFile: '/22050/mod_book/chapter/2/index.html' });
    assert.deepEqual(await check(2050), [['contentfiles'], undefined]);
    assert.deepEqual(await check(2060), [undefined, 'missingcallback']);
  });

  it('keeps notes and the grades of others from students', async () => {
    const { call, token } = site();
    const [student, teacher] = [await token('student'), await token('teacher')];
    const note = { userid: '3', publishstate: 'course', courseid: '2', text: '<p>Sings.</p>' };
    const args = Object.fromEntries(Object.entries(note).map(([name, value]) => [`notes[0][${name}]`, value]));
    const write = async (key: string) =>
      ((await call(key, 'core_notes_create_notes', args)) as unknown as { noteid: number }[])[0].noteid;
    // A refused note comes back as an ordinary list entry with the number -1, so looking for an
    // `errorcode` would miss it.
    assert.equal(await write(student), -1);
    assert.ok((await write(teacher)) > 0);
    assert.equal((await call(student, 'core_notes_get_course_notes', { courseid: '2' })).errorcode, 'nopermissions');

    const grades = (key: string, userid: string) =>
      call(key, 'gradereport_user_get_grade_items', { courseid: '2', userid });
    assert.equal(((await grades(student, '3')).usergrades as unknown[]).length, 1);
    // User 0 asks for everybody's grades, as the teacher's long list below shows, and 6 is another
    // person. The student may ask for neither, only for their own number, 3.
    for (const other of ['0', '6']) assert.equal((await grades(student, other)).errorcode, 'nopermissions');
    assert.ok(((await grades(teacher, '0')).usergrades as unknown[]).length > 10);
  });

  it('carries messages from one person to another, unless one is blocked', async () => {
    const { call, token } = site();
    const [student, teacher] = [await token('student'), await token('teacher')];
    const unread = async () => {
      const { favourites, types } = await call(teacher, 'core_message_get_unread_conversation_counts');
      return [favourites, (types as Record<string, number>)['1']];
    };
    const send = () =>
      call(student, 'core_message_send_instant_messages', {
        'messages[0][touserid]': '4',
        'messages[0][text]': 'I <3 crabs',
      });
    assert.deepEqual(await unread(), [0, 0]);
    await send();
    assert.deepEqual(await unread(), [0, 1]);

    const read = (key: string, id: string) =>
      call(key, 'core_message_get_conversation_messages', {
        currentuserid: id,
        convid: '1',
        newest: '1',
        limitnum: '1',
      });
    const { messages } = await read(teacher, '4');
    // The message was sent as plain text, so its "<" must come back as `&#60;` inside a paragraph
    // and not begin a tag.
    assert.equal((messages as { text: string }[])[0].text, '<p>I &#60;3 crabs</p>');
    // Sam asks under the right number, 11, but takes no part in conversation 1, and that is what
    // gets refused.
    assert.equal((await read(await token('sam'), '11')).errorcode, 'nopermissions');

    await call(teacher, 'core_message_block_user', { userid: '4', blockeduserid: '3' });
    const [refused] = (await send()) as unknown as { msgid: number }[];
    assert.equal(refused.msgid, -1);
  });

  it('takes work only in time, and grades only on the whole form of a teacher', async () => {
    const { call, token, control } = site();
    const [student, teacher] = [await token(), await token('teacher')];
    const logbook = { assignmentid: '32003' };
    const text = { text: '<p>Fog.</p>', format: '1', itemid: '0' };
    const fields = Object.entries(text).map(([name, value]) => [`plugindata[onlinetext_editor][${name}]`, value]);
    const handIn = () => call(student, 'mod_assign_save_submission', { ...logbook, ...Object.fromEntries(fields) });
    // An empty list means that the work was accepted; a refusal is a list of warnings. The same
    // call is repeated after 40 hours, so only the time differs.
    assert.deepEqual(await handIn(), []);
    await control({ advance: 40 * 3600 });
    const [refused] = (await handIn()) as unknown as { item: string; warningcode: string }[];
    assert.deepEqual(
      [refused.warningcode, refused.item],
      ['couldnotsavesubmission', 'This assignment is not accepting submissions.'],
    );

    // The form is a string of encoded fields that is then wrapped as a JSON string, so `grade=80`
    // travels as `"grade=80"` with its quotes.
    const grade = async (key: string, form: string) =>
      (
        await call(key, 'mod_assign_submit_grading_form', {
          ...logbook,
          userid: '3',
          jsonformdata: JSON.stringify(form),
        })
      ).errorcode;
    const comment = 'assignfeedbackcomments_editor%5Btext%5D=&assignfeedbackcomments_editor%5Bformat%5D=1';
    const whole = `grade=80&attemptnumber=-1&addattempt=0&applytoall=0&workflowstate=&${comment}`;
    // The student sends the complete form, so that refusal is about the person. The teacher's
    // first form holds nothing but the grade, so that one is about the missing fields.
    assert.deepEqual(
      [await grade(student, whole), await grade(teacher, 'grade=80'), await grade(teacher, whole)],
      ['nopermission', 'invalidparameter', undefined],
    );
  });

  it('fails as it is told, and only then', async () => {
    const { call, token, control, url } = site();
    const mine = await token();
    const info = () => call(mine, 'core_webservice_get_site_info');
    // The first call only uses up the `skip` of the error and has its reply cut, so parsing
    // rejects. The second meets the error, which is then spent too. The third finds no fault
    // waiting and succeeds.
    const faults: Command['faults'] = [
      { kind: 'error', function: 'core_webservice_get_site_info', skip: 1, error: { errorcode: 'nopermission' } },
      { kind: 'cut', path: '/webservice/' },
    ];
    await control({ faults });
    await assert.rejects(info());
    assert.equal((await info()).errorcode, 'nopermission');
    assert.equal((await info()).username, 'student');
    // The misspelt key is deliberate: an unknown setting must be refused with 400 and not ignored.
    // It goes through fetch directly because the status is what counts here.
    const refused = await fetch(`${url}/__control`, { method: 'POST', body: '{"setings":{}}' });
    assert.equal(refused.status, 400);
  });
});
