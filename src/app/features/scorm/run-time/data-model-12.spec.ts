/*
 * Runs the SCORM 1.2 data model against a store and a listener that only fill arrays, and checks
 * what a SCO gets back and what is handed over for saving. Tests of the model get a new one from
 * the start function, already initialized, so no values pass from one test to the next. They read
 * saves and events from the log, and replace its works function to let saves fail.
 */
import { AddonModScormScoData, AddonModScormTrack, MODE_REVIEW } from './contract';
import { AddonModScormDataModel12, addTime } from './data-model-12';

const SCO = 7;

interface Options {
  defaults?: AddonModScormScoData['defaultdata'];
  stored?: AddonModScormScoData['userdata'];
  mode?: 'normal' | 'browse' | 'review';
  auto?: boolean;
  autocommit?: boolean;
  offline?: boolean;
}

/** A run-time with what it stores and says. `works` is asked before each save. */
function start({ defaults = {}, stored = {}, mode, auto, autocommit, offline }: Options = {}) {
  const saves: { tracks: Record<string, unknown>; offline: boolean }[] = [];
  const events: string[] = [];
  // The store looks this up in the log at each save, so a test can swap it halfway.
  const log = { saves, events, works: (_offline: boolean): boolean => true };
  const store = {
    // Records the tracks before it answers, so attempts that fail are counted too.
    saveTracksSync: (_: number, __: number, tracks: AddonModScormTrack[], ___: object, isOffline: boolean) => {
      saves.push({
        tracks: Object.fromEntries(tracks.map(({ element, value }) => [element, value])),
        offline: isOffline,
      });
      return log.works(isOffline);
    },
  };
  // The defaults of a test are spread last and win over the two given here.
  const data = {
    defaultdata: { 'cmi.core.lesson_status': '', 'cmi.core.total_time': '00:00:00', ...defaults },
    userdata: stored,
  };
  const model = new AddonModScormDataModel12(
    { trigger: (name) => events.push(name.replace('addon_mod_scorm_', '')) },
    store,
    'site',
    { id: 1, auto, autocommit },
    SCO,
    1,
    { [SCO]: data },
    mode,
    offline,
  );
  // The first session is open from here on, so a test can read and write at once.
  model.LMSInitialize('');
  return { model, log };
}

describe('the run-time of SCORM 1.2', () => {
  // Array members are evaluated from left to right, so the error that is read second belongs to
  // the call before it.
  it('answers only between the start and the end', () => {
    const { model } = start();
    expect([model.LMSInitialize(''), model.LMSGetLastError()]).toEqual(['false', '101']);
    expect(model.LMSFinish('')).toBe('true');
    expect([model.LMSGetValue('cmi._version'), model.LMSGetLastError()]).toEqual(['', '301']);
    expect([model.LMSFinish(''), model.LMSGetErrorString('301')]).toEqual(['false', 'Not initialized']);
    expect([model.LMSInitialize('x'), model.LMSGetDiagnostic('')]).toEqual(['false', '201']);
  });

  // cmi.objectives.5.id is a known name without a value, so it reads as empty without an error.
  // cmi.core is no element itself, which is why its _count gives 201 and not 203.
  it.each([
    ['cmi._version', '3.4', '0'],
    ['cmi.core.exit', '', '404'],
    ['cmi.core.lesson_status._children', '', '202'],
    ['cmi.core.student_id._count', '', '203'],
    ['cmi.core._count', '', '201'],
    ['cmi.objectives.5.id', '', '0'],
    ['constructor', '', '201'],
    ['', '', '201'],
  ])('reads "%s" as "%s" with error %s', (name, value, error) => {
    const { model } = start();
    expect([model.LMSGetValue(name), model.LMSGetLastError()]).toEqual([value, error]);
  });

  // The pairs around a limit show that the limit itself is allowed: -1 passes and -2 does not, 255
  // characters fit and 256 do not. cmi.objectives.1.id is refused because there is no member 0
  // yet.
  it.each([
    ['cmi._version', 'x', '402'],
    ['cmi.core.student_id', 'x', '403'],
    ['cmi.core.lesson_status', 'not attempted', '405'],
    ['cmi.core.score.raw', '101', '405'],
    ['cmi.core.score.raw', 85.5, '0'],
    ['cmi.student_preference.audio', '-1', '0'],
    ['cmi.student_preference.audio', '-2', '405'],
    ['cmi.core.lesson_location', 'a'.repeat(255), '0'],
    ['cmi.core.lesson_location', 'a'.repeat(256), '405'],
    ['cmi.objectives.1.id', 'x', '201'],
    ['__proto__', 'x', '201'],
  ])('writes "%s" = "%s" with error %s', (name, value, error) => {
    const { model } = start();
    expect([model.LMSSetValue(name, value), model.LMSGetLastError()]).toEqual([String(error === '0'), error]);
  });

  // Only index 1 is stored in each array, yet the count is 2: it is the highest index plus one. So
  // 2 is the next index that may be written.
  it('counts the members of arrays, also those stored earlier, and sends them under their names on the site', () => {
    const { model, log } = start({
      stored: { 'cmi.objectives_1.id': 'later', 'cmi.interactions_0.objectives_1.id': 'o' },
    });
    expect(model.LMSGetValue('cmi.objectives._count')).toBe(2);
    expect(model.LMSGetValue('cmi.objectives.1.id')).toBe('later');
    expect(model.LMSGetValue('cmi.interactions.0.objectives._count')).toBe(2);
    expect(model.LMSSetValue('cmi.objectives.2.id', 'new')).toBe('true');
    expect(model.LMSGetValue('cmi.objectives.2.score._children')).toBe('raw,min,max');
    expect(model.LMSSetValue('cmi.interactions.0.objectives.2.id', 'p')).toBe('true');
    model.LMSCommit('');
    expect(log.saves[0].tracks).toMatchObject({
      'cmi.objectives_2.id': 'new',
      'cmi.interactions_0.objectives_2.id': 'p',
    });
  });

  // Writing to a member also fills in the score parts it lacks with empty values. The stored 80
  // must survive that.
  it('keeps the score of an objective from an earlier session when its status is written', () => {
    const { model, log } = start({ stored: { 'cmi.objectives_0.id': 'knots', 'cmi.objectives_0.score.raw': '80' } });
    model.LMSSetValue('cmi.objectives.0.status', 'passed');
    expect(model.LMSGetValue('cmi.objectives.0.score.raw')).toBe('80');
    model.LMSCommit('');
    expect(log.saves[0].tracks['cmi.objectives_0.score.raw']).toBe('80');
  });

  // The model is offline from the start, so a failed save is not tried a second time and each
  // commit leaves one record. The location equals its default and is not sent, while the two
  // comments are joined to "ab".
  it('sends only what has changed, and again what could not be stored', () => {
    const { model, log } = start({ defaults: { 'cmi.core.lesson_location': 'home' }, offline: true });
    model.LMSSetValue('cmi.core.lesson_location', 'home');
    model.LMSSetValue('cmi.comments', 'a');
    model.LMSSetValue('cmi.comments', 'b');
    log.works = () => false;
    expect([model.LMSCommit(''), model.LMSGetLastError()]).toEqual(['false', '101']);
    log.works = () => true;
    expect(model.LMSCommit('')).toBe('true');
    model.LMSCommit('');
    // The status is taken out because the model fills it in by itself, without a write by the SCO.
    const withoutStatus = log.saves.map(({ tracks }) => {
      const { 'cmi.core.lesson_status': _, ...rest } = tracks;
      return rest;
    });
    expect(withoutStatus).toEqual([{ 'cmi.comments': 'ab' }, { 'cmi.comments': 'ab' }, {}]);
  });

  it('goes on offline when the site cannot be reached, and says so once', () => {
    const { model, log } = start();
    // Online saves fail and offline ones work. The first commit therefore saves twice, and the
    // second only once, as the model stays offline.
    log.works = (offline) => offline;
    model.LMSSetValue('cmi.suspend_data', 'page 3');
    expect(model.LMSCommit('')).toBe('true');
    model.LMSCommit('');
    expect(log.saves.map(({ offline }) => offline)).toEqual([false, true, true]);
    expect(log.events).toEqual(['go_offline', 'update_toc', 'update_toc']);
  });

  // A score of 0 is compared like any other. Without a score or a mastery score there is nothing
  // to compare, and in review 85 against 80 does not count either, so the untouched status becomes
  // completed.
  it.each([
    { mastery: '80', raw: '85', status: 'passed' },
    { mastery: '80', raw: '79.5', status: 'failed' },
    { mastery: '80', raw: '0', status: 'failed' },
    { mastery: '80', raw: undefined, status: 'completed' },
    { mastery: '', raw: '10', status: 'completed' },
    { mastery: '80', raw: '85', status: 'completed', mode: MODE_REVIEW } as const,
  ])('ends as $status with a score of $raw where $mastery is asked for', ({ mastery, raw, status, mode }) => {
    const { model, log } = start({ defaults: { 'cmi.student_data.mastery_score': mastery }, mode });
    if (raw !== undefined) {
      model.LMSSetValue('cmi.core.score.raw', raw);
    }
    model.LMSFinish('');
    expect(log.saves[0].tracks['cmi.core.lesson_status']).toBe(status);
  });

  // The second session adds its 3 minutes to the 15 that the first one left, not to the 10 from
  // the start.
  it('adds the time of each session once', () => {
    const { model, log } = start({ defaults: { 'cmi.core.total_time': '00:10:00' } });
    for (const time of ['00:05:00', '00:03:00']) {
      model.LMSSetValue('cmi.core.session_time', time);
      model.LMSFinish('');
      model.LMSInitialize('');
    }
    expect(log.saves.map(({ tracks }) => tracks['cmi.core.total_time'])).toEqual(['00:15:00', '00:18:00']);
  });

  // In the first row 630.50 and 3040.75 seconds make 3671.25, which carries into minutes and
  // hours. The hours do not wrap at 100.
  it.each([
    ['00:10:30.50', '00:50:40.75', '01:01:11.25'],
    ['99:59:59', '00:00:01', '100:00:00'],
    ['', '00:01:00.5', '00:01:00.50'],
  ])('adds %s and %s', (first, second, sum) => expect(addTime(first, second)).toBe(sum));

  it('leads to another part only when the SCO itself has ended, and each wish counts once', () => {
    const { model, log } = start({ auto: false });
    const finish = (wish?: string): string[] => {
      // Emptied in place, since the listener of the model pushes to this very array. The result is
      // a copy for the same reason.
      log.events.length = 0;
      if (wish) {
        model.LMSSetValue('nav.event', wish);
      }
      model.LMSFinish('');
      model.LMSInitialize('');
      return [...log.events];
    };
    expect(finish('continue')).toEqual(['launch_next_sco', 'update_toc']);
    // The finish before has used up its wish, and with auto off nothing else leads on.
    expect(finish()).toEqual(['update_toc']);
    expect(finish('previous')).toEqual(['launch_prev_sco', 'update_toc']);
    model.canNavigate = false;
    expect(finish('continue')).toEqual(['update_toc']);
  });

  it('commits by itself within a minute, and not after the end', () => {
    vi.useFakeTimers();
    try {
      const { model, log } = start({ autocommit: true });
      model.LMSSetValue('cmi.suspend_data', '1');
      vi.advanceTimersByTime(30_000);
      // A second write does not restart the clock: the save is due 60 seconds after the first one.
      model.LMSSetValue('cmi.suspend_data', '2');
      vi.advanceTimersByTime(30_000);
      expect(log.saves).toHaveLength(1);
      model.LMSSetValue('cmi.suspend_data', '3');
      model.stop();
      vi.advanceTimersByTime(60_000);
      expect(log.saves).toHaveLength(1);
    } finally {
      // Also runs when an expectation throws, so that fake timers do not reach later tests.
      vi.useRealTimers();
    }
  });
});
