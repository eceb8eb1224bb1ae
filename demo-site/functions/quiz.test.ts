/*
 * Plays two quizzes as a student over HTTP against a running demo server. All tests share that
 * server, but sitDown uses a new numbered address and a new login each time, so attempts and clock
 * changes stay within one test. Time is moved by a control call instead of waiting.
 */
import assert from 'node:assert/strict';
import { after, before, describe, it } from 'node:test';
import { startDemoSite } from '../server.ts';
import type { DemoSite } from '../server.ts';

let server: DemoSite;
let count = 0;
before(async () => {
  server = await startDemoSite();
});
after(() => server.close());

/** A student at a quiz of a fresh site. */
async function sitDown(name: string) {
  const url = `${server.url}/demo/quiz${count++}`;
  // A URLSearchParams body makes fetch send a form; the control call sends its JSON as a plain
  // string.
  const post = async (path: string, body: URLSearchParams | string) =>
    (await fetch(url + path, { method: 'POST', body })).json();
  const credentials = { username: 'student', password: 'school', service: 'tavlin_mobile_app' };
  const { token } = await post('/login/token.php', new URLSearchParams(credentials));
  const call = (wsfunction: string, args: Record<string, string | number>) => {
    const body = new URLSearchParams({ wsfunction, wstoken: token });
    for (const [key, value] of Object.entries(args)) body.set(key, String(value));
    return post('/webservice/rest/server.php?tavlinwsrestformat=json', body);
  };
  const { quizzes } = await call('mod_quiz_get_quizzes_by_courses', { 'courseids[0]': 20 });
  const quizid: number = quizzes.find((quiz: { name: string }) => quiz.name === name).id;
  // Field names start with the id of the question set (`uniqueid`), not the attempt's id, and the
  // answer is for slot 1.
  const answer = (attempt: { uniqueid: number }, value: string) => ({
    'data[0][name]': `q${attempt.uniqueid}:1_:sequencecheck`,
    'data[0][value]': 1,
    'data[1][name]': `q${attempt.uniqueid}:1_answer`,
    'data[1][value]': value,
  });
  // Asks for all states because the default lists only closed attempts. Reading the list also
  // brings the attempts up to date.
  const last = async () => (await call('mod_quiz_get_user_attempts', { quizid, status: 'all' })).attempts.at(-1);
  const advance = (seconds: number) => post('/__control', JSON.stringify({ advance: seconds }));
  return { call, quizid, answer, last, advance };
}

describe('A quiz of the demo site', () => {
  it('wants its password with every call, goes only forward, and is taken once', async () => {
    const { call, quizid } = await sitDown('Boat licence');
    const password = { 'preflightdata[0][name]': 'quizpassword', 'preflightdata[0][value]': 'kelp' };
    assert.equal((await call('mod_quiz_start_attempt', { quizid })).errorcode, 'passworderror');
    const { attempt } = await call('mod_quiz_start_attempt', { quizid, ...password });
    const attemptid = attempt.id;
    assert.equal((await call('mod_quiz_get_attempt_data', { attemptid, page: 0 })).errorcode, 'passworderror');
    // Viewing page 1 is what moves the attempt forward; page 0 is refused from then on.
    await call('mod_quiz_view_attempt', { attemptid, page: 1, ...password });
    assert.equal(
      (await call('mod_quiz_get_attempt_data', { attemptid, page: 0, ...password })).errorcode,
      'noprevious',
    );

    await call('mod_quiz_process_attempt', { attemptid, finishattempt: 1, ...password });
    // A used-up quiz isn't an error: the reply has an empty list in place of the attempt, and one
    // warning.
    const again = await call('mod_quiz_start_attempt', { quizid, ...password });
    assert.deepEqual([again.attempt, again.warnings.length], [[], 1]);
  });

  it('ends by its own clock, whatever the client says', async () => {
    const { call, quizid, answer, last, advance } = await sitDown('Against the clock');
    const { attempt } = await call('mod_quiz_start_attempt', { quizid });
    const timeUp = { attemptid: attempt.id, timeup: 1, ...answer(attempt, 'moon') };
    // The client claims that time is up, but the site's clock hasn't reached the limit, so the
    // attempt goes on.
    assert.equal((await call('mod_quiz_process_attempt', timeUp)).state, 'inprogress');
    await advance(60);
    // Now the claim holds, and the quiz's grace period makes the attempt overdue instead of
    // finished.
    assert.equal((await call('mod_quiz_process_attempt', { attemptid: attempt.id, timeup: 1 })).state, 'overdue');
    // This passes the grace period and the leeway after it, so the next reading finds the attempt
    // abandoned.
    await advance(400);
    assert.equal((await last()).state, 'abandoned');
    const late = await call('mod_quiz_process_attempt', { attemptid: attempt.id, finishattempt: 1 });
    assert.equal(late.errorcode, 'attemptalreadyclosed');
  });
});
