/*
 * Plays two lessons over HTTP against a running demo site, as a client would. One server serves
 * the whole suite, and begin gives each call a site path of its own, logs a student in and returns
 * helpers bound to one lesson. The tests then send answers page by page and compare jumps, scores
 * and errors.
 */
import assert from 'node:assert/strict';
import { after, before, describe, it } from 'node:test';
import { startDemoSite } from '../server.ts';
import type { DemoSite } from '../server.ts';

let server: DemoSite;
/**
 * Makes the paths differ, lesson0, lesson1 and so on, so that attempts and a moved clock in one
 * test don't reach another.
 */
let count = 0;
before(async () => {
  server = await startDemoSite();
});
after(() => server.close());

/** A student at a lesson of a fresh site. */
async function begin(name: string, own: Record<string, string | number> = {}) {
  const url = `${server.url}/demo/lesson${count++}`;
  const post = async (path: string, body: URLSearchParams | string) =>
    (await fetch(url + path, { method: 'POST', body })).json();
  const credentials = { username: 'student', password: 'school', service: 'tavlin_mobile_app' };
  const { token } = await post('/login/token.php', new URLSearchParams(credentials));
  // The token is bound in here, so callers name only the function and its arguments.
  const ask = (wsfunction: string, args: Record<string, string | number>) => {
    const body = new URLSearchParams({ wsfunction, wstoken: token });
    for (const [key, value] of Object.entries(args)) body.set(key, String(value));
    return post('/webservice/rest/server.php?tavlinwsrestformat=json', body);
  };
  const { lessons } = await ask('mod_lesson_get_lessons_by_courses', { 'courseids[0]': 20 });
  const lesson = lessons.find((one: { name: string }) => one.name === name);
  // The own arguments, such as a password, go with each call, but the arguments of a single call
  // win over them.
  const call = (action: string, args: Record<string, string | number> = {}) =>
    ask(`mod_lesson_${action}`, { lessonid: lesson.id, ...own, ...args });
  const { pages } = await call('get_pages');
  const page = (title: string): number =>
    pages.find((one: { page: { id: number; title: string } }) => one.page.title === title).page.id;
  // Turns the fields into numbered pairs, as the service expects its list: { answerid: 70 }
  // becomes data[0][name]=answerid and data[0][value]=70.
  const send = (title: string, data: Record<string, string | number>) => {
    const pairs = Object.entries(data).flatMap(([key, value], index) => [
      [`data[${index}][name]`, key],
      [`data[${index}][value]`, value],
    ]);
    return call('process_page', { pageid: page(title), ...Object.fromEntries(pairs) });
  };
  // Moves the clock of the demo site, so a time limit can pass without waiting.
  const advance = (seconds: number) => post('/__control', JSON.stringify({ advance: seconds }));
  return { ask, lesson, call, page, send, advance };
}

describe('A lesson of the demo site', () => {
  it('leads on by what was answered, through clusters, and counts each try', async () => {
    const { call, page, send } = await begin('Lost in the fog');
    // Sent before the launch on purpose: an answer needs an attempt under way.
    assert.equal((await send('The fog comes in', { jumpto: page('Sounds in the fog') })).errorcode, 'attemptnotbegun');
    await call('launch_attempt');
    const opened = await send('The fog comes in', { jumpto: page('Sounds in the fog') });
    assert.deepEqual([opened.inmediatejump, opened.newpageid], [true, page('Sounds in the fog')]);

    const quiz = page('Sounds in the fog');
    // The tests rely on answer ids being the page id times ten plus the place, so this is the
    // first answer and the next one has 1 added.
    const wrong = await send('Sounds in the fog', { answerid: quiz * 10 });
    assert.deepEqual([wrong.correctanswer, wrong.newpageid], [false, quiz]);
    const right = await send('Sounds in the fog', { answerid: quiz * 10 + 1 });
    assert.deepEqual([right.correctanswer, right.ongoingscore], [true, '1 of 2 answers right so far']);

    const clothes = page('What to put on') * 10;
    const { newpageid } = await send('What to put on', { [`answer[${clothes}]`]: 1, [`answer[${clothes + 1}]`]: 1 });
    // The cluster may lead to one of three pages, so the test accepts whichever was drawn.
    const drawn = ['A round head', 'Black and white', 'Eight of them'].map(page);
    assert.ok(drawn.includes(newpageid));
    const { jumps } = await call('get_pages_possible_jumps');
    const cluster = jumps.find((one: { pageid: number }) => one.pageid === page('Something moves'));
    // The jump worked out for play without a network must lead to the same page as the answer just
    // sent.
    assert.equal(cluster.calculatedjump, newpageid);

    await send('Eight of them', { answer: '8' });
    await send('Eight of them', { answer: '9' });
    const last = await send('Eight of them', { answer: '10' });
    assert.deepEqual([last.maxattemptsreached, last.newpageid], [true, page('Back to the oars')]);
    const { data } = await call('finish_attempt');
    const found = Object.fromEntries(data.map((one: { name: string; value: string }) => [one.name, one.value]));
    // Six tries were sent: two at the sounds, one at the clothes and three at the last question.
    // Two of them were right.
    assert.deepEqual(JSON.parse(found.displayscorewithoutessays), { score: 2, grade: 6 });
  });

  it('tells nothing without its password, and takes no answer after its time', async () => {
    const closed = await begin('Lights at night', { password: 'candle' });
    // Without the right password the list holds the lesson but none of its settings.
    assert.equal(closed.lesson.timelimit, undefined);
    assert.equal((await closed.call('launch_attempt')).errorcode, 'passworderror');

    const { call, send, page, advance } = await begin('Lights at night', { password: 'lantern' });
    await call('launch_attempt');
    await send('Red and green', { answerid: page('Red and green') * 10 });
    await advance(601);
    const late = await send('Under sail', { answerid: page('Under sail') * 10 + 1 });
    assert.equal(late.errorcode, 'studentoutoftime');
    const { data } = await call('finish_attempt', { outoftime: 1 });
    // The late answer was refused before it was marked, so only the one right answer in time
    // counts.
    assert.match(JSON.stringify(data), /Your grade: 100 of 100/);
  });
});
