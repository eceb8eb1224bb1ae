/*
 * Plays one scenario over HTTP against a demo server that is started before the test and closed
 * after it: log in, store a location and a score, read them back and count the attempts.
 */
import assert from 'node:assert/strict';
import { after, before, it } from 'node:test';
import { startDemoSite } from '../server.ts';
import type { DemoSite } from '../server.ts';

let server: DemoSite;
before(async () => {
  server = await startDemoSite();
});
after(() => server.close());

it('a package begins where it was left, and its score is the grade', async () => {
  const url = `${server.url}/demo/scorm`;
  const post = async (path: string, body: Record<string, string>) =>
    (await fetch(url + path, { method: 'POST', body: new URLSearchParams(body) })).json();
  const { token } = await post('/login/token.php', {
    username: 'student',
    password: 'school',
    service: 'tavlin_mobile_app',
  });
  const call = (wsfunction: string, args: Record<string, string>) =>
    post('/webservice/rest/server.php?tavlinwsrestformat=json', { wsfunction, wstoken: token, ...args });

  const { scorms } = await call('mod_scorm_get_scorms_by_courses', { 'courseids[0]': '20' });
  const { id, launch } = scorms[0];
  // Sends one element at a time, so the location and the score come in separate requests that have
  // to add to the same attempt.
  const insert = (attempt: string, element: string, value: string) =>
    call('mod_scorm_insert_scorm_tracks', {
      scoid: String(launch),
      attempt,
      'tracks[0][element]': element,
      'tracks[0][value]': value,
    });
  await insert('1', 'cmi.core.lesson_location', '2');
  await insert('1', 'cmi.core.score.raw', '75');
  // With only attempt 1 begun, 2 would be the next one allowed and 3 is refused.
  assert.equal((await insert('3', 'cmi.core.score.raw', '1')).errorcode, 'invalidattempt');

  const { data } = await call('mod_scorm_get_scorm_user_data', { scormid: String(id), attempt: '1' });
  const { userdata, defaultdata } = data.find(({ scoid }: { scoid: number }) => scoid === launch);
  const valueOf = (list: { element: string; value: string }[], name: string) =>
    list.find(({ element }) => element === name)?.value;
  // The stored location returns as a start value for the next launch.
  assert.equal(valueOf(defaultdata, 'cmi.core.lesson_location'), '2');
  assert.equal(valueOf(userdata, 'score_raw'), '75');
  // Only one's own attempts may be counted, so 3 has to be the student's id.
  const { attemptscount } = await call('mod_scorm_get_scorm_attempt_count', { scormid: String(id), userid: '3' });
  assert.equal(attemptscount, 1);
});
