/*
 * Drives CoreSite against a demo site and judges it mainly by which web service functions reached
 * that site. In the main group signIn supplies a site with info, id and cache tables; a test then
 * sets a fault, the clock or the network state, reads or writes through the site, and compares the
 * answers and the recorded requests. Two smaller groups follow: one for sites without a signed-in
 * user, covering address, extension and version, and one that collects console output and searches
 * it for secrets.
 */
import { TestBed } from '@angular/core/testing';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { SITE_SCHEMA } from '@/services/sites/database';
import { CoreApp, CoreFile, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { demoSite, DemoSite } from '@testing/demo-site';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { CoreWSError } from './errors';
import { CoreSite } from './site';
import { CoreSiteRequestQueue } from './site/queue';
import type { CoreSiteInfoRecord, CoreSiteRequestPreSets } from './site/types';

const MINUTE = 60_000;
/**
 * A second function beside tool_mobile_get_config, for tests that need two different calls. Where
 * a test catches its failure, the request counts and not the answer.
 */
const GROUP_MODE = 'core_group_get_activity_groupmode';

/** A signed-in site whose cache is empty. */
async function signIn(demo: DemoSite): Promise<CoreSite> {
  const { token, privatetoken } = await demo.signIn();
  const site = new CoreSite(undefined, demo.url, token, undefined, privatetoken);
  site.setInfo(await site.fetchSiteInfo());
  // The last part of the demo address becomes the id. The events helper further down listens with
  // this id, so events of other sites stay out of its lists.
  site.setId(demo.url.split('/').at(-1)!);
  await site.getDb().createTablesFromSchema(SITE_SCHEMA.tables!);
  return site;
}

describe('CoreSite', () => {
  setUpClient();

  let demo: DemoSite;
  let site: CoreSite;

  beforeEach(async () => {
    demo = demoSite();
    site = await signIn(demo);
    // Signing in has already sent requests. Without clearing them here, the counts in the tests
    // would not start from zero.
    await demo.control({ clearRequests: true });
  });

  afterEach(async () => {
    // Several tests leave the clock faked. It is put back here so that this also happens after a
    // failed expectation.
    vi.useRealTimers();
    await site.deleteDB();
  });

  /** The functions of each request that reached the site, in order. */
  const sent = async (): Promise<string[][]> =>
    (await demo.requests())
      .filter(({ path }) => path === '/webservice/rest/server.php')
      .map(({ functions }) => functions.map(({ name }) => name).filter((name) => !name.startsWith('tool_mobile_call')));

  // The arguments are the same empty record each time, so one call can be answered with what
  // another has stored. Tests vary the settings alone.
  const readConfig = (preSets?: CoreSiteRequestPreSets): Promise<unknown> =>
    site.read('tool_mobile_get_config', {}, preSets);
  // Turns a rejection into a value that can be examined. The handler is attached at once, so a
  // request may fail while the test awaits something else without counting as an unhandled
  // rejection. A success ends in fail, which is declared below but not used before failure is
  // called.
  const failure = (request: Promise<unknown>): Promise<unknown> => request.then(fail, (error: unknown) => error);
  const fail = (): never => expect.unreachable('It should have failed');
  const offline = (): void => void vi.spyOn(CoreApp.instance, 'isOnline').mockReturnValue(false);

  describe('answers from the cache', () => {
    it('for as long as the data usually stays the same, and longer on mobile data', async () => {
      // Only Date is faked. Timers stay real, so that whatever waits for a delay, such as the
      // request queue, still goes on.
      vi.useFakeTimers({ toFake: ['Date'] });
      await readConfig();
      vi.setSystemTime(Date.now() + 6 * MINUTE);
      await readConfig();
      expect(await sent()).toHaveLength(1);

      // The clock now stands 8 minutes after the stored answer. At 6 minutes it was still fresh,
      // so the usual limit lies between the two, while the one for mobile data lies beyond 8.
      vi.setSystemTime(Date.now() + 2 * MINUTE);
      const mobileData = vi.spyOn(CoreApp.instance, 'isNetworkAccessLimited').mockReturnValue(true);
      await readConfig();
      expect(await sent()).toHaveLength(1);

      mobileData.mockRestore();
      await readConfig();
      expect(await sent()).toHaveLength(2);
    });

    it('but not with what was stored while the clock was ahead', async () => {
      vi.useFakeTimers({ toFake: ['Date'] });
      vi.setSystemTime(Date.now() + 600 * MINUTE);
      await readConfig();
      // The stored answer now carries a time ten hours ahead. Its age would come out negative and
      // so below every limit, which would keep it fresh for hours; it has to count as old instead.
      vi.setSystemTime(Date.now() - 600 * MINUTE);
      await readConfig();
      expect(await sent()).toHaveLength(2);
    });

    it('also when something was changed while the clock was ahead', async () => {
      vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600 * MINUTE });
      site.noteChange();
      vi.useRealTimers();
      await readConfig();
      await readConfig();
      await readConfig();
      // The first read finds an empty cache and has to ask. Of the other two just one may ask
      // again: if the change time ten hours ahead went on counting, each new answer would look
      // older than the change and all three reads would go out.
      expect(await sent()).toHaveLength(2);
    });

    it('of any age without a network, also after it was invalidated', async () => {
      await readConfig({ cacheKey: 'zk:config:1' });
      await site.invalidateWsCacheForKeyStartingWith('zk:config:');
      offline();
      await expect(readConfig()).resolves.toHaveProperty('settings');
      // Nothing is stored for this function, so without a network the call has to fail.
      await expect(site.read('core_webservice_get_site_info')).rejects.toThrow("can't be reached");
    });

    it('never for a write, not even when the session has ended', async () => {
      // The write names the same function as the read before it. A fitting answer is therefore
      // stored, and nothing but its being a write keeps the call from using it.
      const change = (): Promise<unknown> => site.write('tool_mobile_get_config');
      await readConfig();
      await change();
      expect(await sent()).toHaveLength(2);
      await demo.control({ removeTokens: 'student' });
      await expect(change()).rejects.toThrow('session has ended');
      // Stored data is shown here although the caller wants no emergency cache: an ended session
      // is treated differently from a site that has a problem, where the same settings lead to an
      // error.
      await expect(readConfig({ getFromCache: false, emergencyCache: false })).resolves.toHaveProperty('settings');
    });

    it('also when it waits for the site together with a caller who wants no old answer', async () => {
      await readConfig({ cacheKey: 'config' });
      await site.invalidateWsCacheForKey('config');
      await demo.control({ faults: [{ kind: 'refuse', function: 'tool_mobile_get_config', times: 9 }] });
      // This read and the next are equal and may share one refusal, but each has to deal with it
      // by its own settings: this one gets the error, the other the invalidated answer. It is
      // awaited last, so failure has to handle its rejection from the start.
      const refused = failure(readConfig({ getFromCache: false, emergencyCache: false }));
      await expect(readConfig()).resolves.toHaveProperty('settings');
      expect(await refused).toBeInstanceOf(Error);
    });

    it('alone when the caller wants no network', async () => {
      await expect(readConfig({ forceOffline: true })).rejects.toThrow('3.1');
      await readConfig();
      // Invalidated data is still good enough for a caller who wants no network. The one request
      // counted below is the plain read just before.
      await site.invalidateWsCache();
      await expect(readConfig({ forceOffline: true })).resolves.toHaveProperty('settings');
      expect(await sent()).toHaveLength(1);
    });

    it('but not with what is older than the last change of the user, unless that can’t follow from it', async () => {
      const read = async (): Promise<void> => {
        await readConfig();
        await site.read(GROUP_MODE, { cmid: 203 }, { updateFrequency: CoreSite.FREQUENCY_RARELY });
      };
      await read();
      // The reads so far are the base for the counts below. The write marked as changing nothing
      // adds one request, and the reads after it add none.
      const later = (await sent()).length;
      await site.write('core_course_view_course', { courseid: 2 }, { changesNothing: true });
      await read();
      expect(await sent()).toHaveLength(later + 1);

      await site.write('core_course_set_favourite_courses', { courses: [{ id: 2, favourite: false }] });
      await read();
      // After a real change tool_mobile_get_config is asked for again. The group mode was read
      // with FREQUENCY_RARELY and still comes from the cache, so it is missing here.
      expect((await sent()).slice(later + 1).flat()).toEqual([
        'core_course_set_favourite_courses',
        'tool_mobile_get_config',
      ]);
    });

    it('but not with what was asked before a change and came after it', async () => {
      const method = 'core_course_get_enrolled_courses_by_timeline_classification';
      const favourites = async (): Promise<unknown[]> =>
        (await site.read<{ courses: unknown[] }>(method, { classification: 'favourites' }, { cacheKey: 'favourites' }))
          .courses;
      // The delay leaves time to make the change while the first read is still on its way.
      await demo.control({ faults: [{ kind: 'slow', function: method, delay: 500 }] });
      const early = favourites();
      // Waits until the read has reached the site. Otherwise the change could overtake it, and the
      // test would no longer cover an answer that was asked for before the change.
      await eventually(async () => expect(await sent()).toContainEqual([method]));

      await site.write('core_course_set_favourite_courses', { courses: [{ id: 2, favourite: false }] });
      expect(await favourites()).toEqual([]);
      // The early caller too gets the state after the change, although it asked before it. The
      // last read, offline, shows that the late answer did not replace the newer one in the cache
      // either.
      expect(await early).toEqual([]);
      offline();
      expect(await favourites()).toEqual([]);
    });

    it('as its caller asked for each time: being offline once changes nothing for later', async () => {
      // Four calls share this object. Freezing it makes an attempt to write to it throw, since
      // modules run in strict mode, so settings that hold for the offline call cannot leak into
      // the later ones.
      const preSets: CoreSiteRequestPreSets = Object.freeze({ cacheKey: 'config' });
      const network = vi.spyOn(CoreApp.instance, 'isOnline').mockReturnValue(false);
      await expect(readConfig(preSets)).rejects.toThrow();
      network.mockRestore();
      await site.write('tool_mobile_get_config', {}, preSets);
      await readConfig(preSets);
      await site.invalidateWsCache();
      await readConfig(preSets);
      // The three are the write, the read after it, which finds nothing stored, and the read after
      // the invalidation. The offline attempt sent nothing.
      expect(await sent()).toHaveLength(3);
    });

    it('for other arguments only when the caller looks by the key', async () => {
      const read = (preSets: CoreSiteRequestPreSets): Promise<CoreSiteInfoRecord> =>
        site.read('core_webservice_get_site_info', { serviceshortnames: [] }, { cacheKey: 'info', ...preSets });
      await site.read('core_webservice_get_site_info', {}, { cacheKey: 'info' });
      await read({ getCacheUsingCacheKey: true });
      expect(await sent()).toHaveLength(1);
      // The key is the same, but without the lookup by key the arguments have to match as well. An
      // empty record was stored and an empty list is asked for, so the site is asked.
      await read({});
      expect(await sent()).toHaveLength(2);
    });

    it('without a trace of what is secret', async () => {
      const preSets = { secretArguments: ['serviceshortnames'] };
      await site.read('core_webservice_get_site_info', { serviceshortnames: ['kelp'] }, { ...preSets });
      // The two calls differ in the secret argument alone. That this one is answered from the
      // cache shows that the value takes no part in telling stored answers apart.
      await site.read('core_webservice_get_site_info', { serviceshortnames: [] }, { ...preSets });
      expect(await sent()).toHaveLength(1);
    });

    it('with the newest answer alone when the key is unique', async () => {
      const preSets = { cacheKey: 'info', uniqueCacheKey: true, component: 'test' };
      await site.read('core_webservice_get_site_info', {}, { ...preSets });
      await site.read('core_webservice_get_site_info', { serviceshortnames: [] }, { ...preSets, filter: false });
      // The two calls differ in arguments and filter setting, so without the unique key both
      // answers could stay. The count is polled because the cache may be brought up to date after
      // the read has returned.
      await eventually(async () => expect(await site.getDb().countRecords('wscache_2', { key: 'info' })).toBe(1));
    });
  });

  describe('sends', () => {
    // Taken before a test changes it, so that afterEach can put it back. The delay is a static
    // field and would otherwise stay long for the tests of the other groups.
    const { REQUEST_QUEUE_DELAY } = CoreSiteRequestQueue;
    // On a busy machine the calls of a moment need longer than usual to look for stored answers first.
    beforeEach(() => void Object.assign(CoreSiteRequestQueue, { REQUEST_QUEUE_DELAY: 500 }));
    afterEach(() => void Object.assign(CoreSiteRequestQueue, { REQUEST_QUEUE_DELAY }));

    it('one request for equal reads, and gives each caller an answer of its own', async () => {
      const read = (): Promise<{ settings: unknown[] }> => site.read('tool_mobile_get_config');
      const [first, second] = await Promise.all([read(), read()]);
      // If both callers held the same object, emptying the list of the first would empty that of
      // the second as well.
      first.settings.length = 0;
      expect(second.settings).not.toHaveLength(0);
      expect(await sent()).toEqual([['tool_mobile_get_config']]);
    });

    it('the calls of a moment as one, and ten at once', async () => {
      await Promise.all(
        Array.from({ length: 12 }, (_, cmid) => site.read(GROUP_MODE, { cmid }).catch(() => undefined)),
      );
      const requests = await sent();
      // Twelve different cmids give twelve calls that cannot be joined. One request takes ten of
      // them, and the remaining two follow in a second one.
      expect(requests.map((functions) => functions.length)).toEqual([10, 2]);
    });

    it.each<[string, CoreSiteRequestPreSets, string[][]]>([
      ['together with an equal one that still waits', {}, [['tool_mobile_get_config', GROUP_MODE]]],
      [
        'by itself beside an equal one, if so wanted',
        { reusePending: false },
        [['tool_mobile_get_config', 'tool_mobile_get_config', GROUP_MODE]],
      ],
      [
        'at once and alone, if so wanted',
        { skipQueue: true },
        [['tool_mobile_get_config'], ['tool_mobile_get_config', GROUP_MODE]],
      ],
    ])('a call %s', async (_, preSets, expected) => {
      // The first call waits in the queue, the second is the one under test, and the third gives
      // the queue something different to send along. In the last row the second call overtakes the
      // others, which still wait for the delay to pass.
      await Promise.all([
        readConfig({ getFromCache: false }),
        readConfig({ getFromCache: false, ...preSets }),
        site.read(GROUP_MODE, { cmid: 1 }).catch(() => undefined),
      ]);
      expect(await sent()).toEqual(expected);
    });

    it('whether the site may filter its texts, alone and together with others', async () => {
      const unfiltered = { filter: false, getFromCache: false };
      await readConfig(unfiltered);
      await Promise.all([readConfig(unfiltered), site.read(GROUP_MODE, { cmid: 1 }).catch(() => undefined)]);
      // The first request is a single call and the second a batch, and the two spell the settings
      // differently: "false" and "true" under longer names for the single call, "0" and "1" for
      // those in the batch. There each call carries its own setting, so the unfiltered read does
      // not switch off the filter for its neighbour.
      const [alone, batch] = (await demo.requests()).map(({ functions }) => functions[0].args);
      expect(alone).toMatchObject({ tavlinwssettingfilter: 'false', tavlinwssettingfileurl: 'true' });
      expect(Object.values((batch as { requests: object }).requests)).toMatchObject([
        { settingfilter: '0', settingfileurl: '1' },
        { settingfilter: '1', settingfileurl: '1' },
      ]);
    });

    it('again what a batch left out, but not for ever', async () => {
      await demo.control({ faults: [{ kind: 'short', answers: 1 }] });
      await Promise.all([readConfig(), site.read('core_webservice_get_site_info')]);
      // The second request fetches the one answer that the first left out. Both reads resolve, so
      // neither caller notices.
      expect(await sent()).toHaveLength(2);

      await demo.control({ faults: [{ kind: 'short', answers: 0, times: 0 }] });
      const preSets = { getFromCache: false, emergencyCache: false };
      const outcomes = await Promise.allSettled([
        readConfig({ ...preSets }),
        site.read('core_webservice_get_site_info', {}, { ...preSets }),
      ]);
      // With batches that bring no answers at all, repeating has to end at some point, with an
      // error for both callers instead of an endless wait.
      expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
    });

    it('a batch again that found the site overloaded', async () => {
      await demo.control({ faults: [{ kind: 'overload', retryAfter: 1 }] });
      await Promise.all([readConfig(), site.read('core_webservice_get_site_info')]);
      const both = ['tool_mobile_get_config', 'core_webservice_get_site_info'];
      // The same two functions in the same order, twice: the batch is repeated as a whole and not
      // split up.
      expect(await sent()).toEqual([both, both]);
    });

    it("the extension's copy of a function that the site itself lacks", async () => {
      // The list of functions now holds nothing but the copy with the prefix local_mobile_, so the
      // plain name counts as missing.
      const info = site.getInfo()!;
      info.functions = [{ name: 'local_mobile_core_new_function' }];
      site.setInfo(info);
      await failure(site.read('core_new_function'));
      expect(await sent()).toEqual([['local_mobile_core_new_function']]);
      // This one is listed neither by its own name nor with the prefix, so there is nothing to
      // call instead.
      await expect(site.read('core_other_function')).rejects.toThrow("doesn't offer this");
    });
  });

  describe('when a call fails', () => {
    // Gives back an empty list that fills as events arrive, so it has to be called before the
    // request that is to cause them.
    const events = (name: string): unknown[] => {
      const seen: unknown[] = [];
      CoreEvents.on(name, (data) => seen.push(data), site.getId());
      return seen;
    };

    it('tries again with the token that was renewed meanwhile', async () => {
      await demo.control({ removeTokens: 'student' });
      const expired = events(CoreEvents.SESSION_EXPIRED);
      // Not awaited, so that the token can be renewed while the read is under way. The cache is
      // empty here: an answer with settings can only have come from the site by way of the new
      // token.
      const reading = readConfig();
      site.setToken((await demo.signIn()).token);
      await expect(reading).resolves.toHaveProperty('settings');
      expect(expired).toHaveLength(0);
    });

    it('waits for a sign-on in the browser, and tries again with its token', async () => {
      await demo.control({ removeTokens: 'student' });
      const expired = events(CoreEvents.SESSION_EXPIRED);
      // The sign-on has to be under way before the read starts, so that the refusal meets it and
      // leads to waiting instead of an event about an ended session.
      CoreApp.instance.startSSOAuthentication();
      const reading = readConfig();
      // The refusal arrives with status 200, like a normal answer; the error is in its content.
      await eventually(async () => expect((await demo.requests()).at(-1)?.status).toBe(200));
      // The refusal is here; nothing but the sign-on is waited for.
      await new Promise((resolve) => setTimeout(resolve, 100));
      // The new token is set before the sign-on is reported as finished, so that the waiting read
      // finds it when it goes on.
      site.setToken((await demo.signIn()).token);
      CoreApp.instance.finishSSOAuthentication();
      await expect(reading).resolves.toHaveProperty('settings');
      expect(expired).toHaveLength(0);
    });

    it('reports an ended session, and shows old data until the user signs in again', async () => {
      await readConfig();
      await demo.control({ expireTokens: 'student' });
      const expired = events(CoreEvents.SESSION_EXPIRED);
      // The site has refused the session, not the data.
      await expect(readConfig({ getFromCache: false, deleteCacheIfWSError: true })).resolves.toHaveProperty('settings');
      await expect(site.read('core_webservice_get_site_info')).rejects.toThrow('session has ended');
      // One event for each refused call: the read that was answered with old data reports the
      // ended session too.
      expect(expired).toHaveLength(2);
    });

    // Each row holds the error code that the site sends, the event that has to be seen once, and a
    // part of the message for the caller.
    it.each<[string, string, string]>([
      ['userdeleted', CoreEvents.USER_DELETED, 'no longer exists'],
      ['forcepasswordchangenotice', CoreEvents.PASSWORD_CHANGE_FORCED, 'Change your password'],
      ['usernotfullysetup', CoreEvents.USER_NOT_FULLY_SETUP, "profile isn't complete"],
      ['sitepolicynotagreed', CoreEvents.SITE_POLICY_NOT_AGREED, 'policy'],
    ])('tells the rest of the app about "%s"', async (errorcode, event, message) => {
      await demo.control({ faults: [{ kind: 'error', error: { errorcode } }] });
      const seen = events(event);
      await expect(readConfig()).rejects.toThrow(message);
      expect(seen).toHaveLength(1);
    });

    it('says in words that something was deleted, where the site names a table', async () => {
      const reading = site.read('mod_glossary_get_entry_by_id', { id: 1 });
      await expect(reading).rejects.toMatchObject({
        errorcode: 'invalidrecord',
        message: expect.stringContaining('no longer exists'),
      });
    });

    it('remembers a missing permission instead of asking again', async () => {
      await demo.control({
        faults: [{ kind: 'error', error: { errorcode: 'nopermission', message: 'error/nopermission' } }],
      });
      for (let i = 0; i < 2; i++) {
        const error = await failure(readConfig());
        expect(error).toBeInstanceOf(CoreWSError);
        // The site sent "error/nopermission" as its message. The caller gets a readable sentence
        // in its place, in the second round as well, which is answered without a request.
        expect(error).toMatchObject({ errorcode: 'nopermission', message: "You don't have permission to do this." });
      }
      expect(await sent()).toHaveLength(1);
    });

    it('remembers or forgets, as the caller wants, when the function refuses', async () => {
      const refusal = { kind: 'error', error: { errorcode: 'gone', message: 'It is gone' } } as const;
      await readConfig();
      await demo.control({ faults: [refusal] });
      // Here the function itself refuses, so deleteCacheIfWSError does remove the stored answer.
      // With an ended session the same setting leaves it in place.
      await expect(readConfig({ getFromCache: false, deleteCacheIfWSError: true })).rejects.toThrow('It is gone');
      // A read from the cache alone shows whether the answer is gone. It is repeated because the
      // deletion may end after the rejection has reached the caller.
      await eventually(() => expect(readConfig({ forceOffline: true })).rejects.toThrow('3.1'));

      await demo.control({ faults: [refusal], clearRequests: true });
      await expect(readConfig({ cacheErrors: ['gone'] })).rejects.toThrow('It is gone');
      // This read does not ask for errors to be remembered, yet it gets the stored one. The single
      // request counted below belongs to the call before it.
      await expect(readConfig()).rejects.toThrow('It is gone');
      expect(await sent()).toHaveLength(1);
    });

    it('falls back to old data when the site has a problem, unless the caller wants none', async () => {
      await readConfig();
      await demo.control({ faults: [{ kind: 'html', times: 0, path: '/webservice' }] });
      await expect(readConfig({ getFromCache: false })).resolves.toHaveProperty('settings');
      await expect(readConfig({ getFromCache: false, emergencyCache: false })).rejects.toThrow("isn't responding");
    });
  });

  it('tells how much the data of a component takes, and deletes it', async () => {
    await readConfig({ component: 'quiz', componentId: 4 });
    await site.read('core_webservice_get_site_info', {}, { component: 'quiz' });
    const size = (id?: number): Promise<number | null> => site.getComponentCacheSize('quiz', id);
    // The whole component holds two answers and id 4 just one of them, so the sum has to be
    // larger. It is polled because storing may lag behind the reads.
    await eventually(async () => expect(await size()).toBeGreaterThan((await size(4))!));
    await site.deleteComponentFromCache('quiz', 4);
    // With nothing left for id 4 its size is null, not 0. What remains of the component is then
    // the whole cache, so its size equals the total.
    expect([await size(4), await size()]).toEqual([null, await site.getTotalUsage()]);
    await site.deleteComponentFromCache('quiz');
    expect(await site.getTotalUsage()).toBe(0);
  });

  it('reports an ended session also when a file is uploaded', async () => {
    await TestBed.inject(CoreEmulatorHelperProvider).load();
    const file = await CoreFile.instance.writeFile('tmp/essay.txt', 'tides');
    const ended = vi.fn();
    CoreEvents.on(CoreEvents.SESSION_EXPIRED, ended, site.id);
    // The token goes after the file has been written, and nothing but the upload follows. The
    // event can therefore only come from the upload.
    await demo.control({ removeTokens: 'student' });
    await expect(site.uploadFile(file.toURL(), {})).rejects.toThrow('session has ended');
    expect(ended).toHaveBeenCalled();
  });

  it('keeps nothing of a site that forbids offline use', async () => {
    await readConfig();
    // The entry about offline use stands second in the list, so it has to be found behind another
    // one. The answer stored just before may no longer be used: the next read asks again, and
    // offline it is not shown either.
    site.setConfig({ tool_mobile_disabledfeatures: 'CoreMainMenuDelegate_help,NoDelegate_CoreOffline' });
    await readConfig();
    expect(await sent()).toHaveLength(2);
    offline();
    await expect(readConfig()).rejects.toThrow("can't be used offline");
  });

  it('leaves out emoji when the site cannot store them', async () => {
    await demo.control({ faults: [{ kind: 'error', error: { errorcode: 'dmlwriteexception' } }] });
    await site.write('core_webservice_get_site_info', { serviceshortnames: ['tides 🦀'] });
    const names = (await demo.requests()).map(({ functions }) => JSON.stringify(functions[0].args));
    // The second attempt drops the emoji alone; the space before it stays.
    expect(names).toEqual([expect.stringContaining('"tides 🦀"'), expect.stringContaining('"tides "')]);
    // Without its emoji nothing would be left of this name, so the call fails with an explanation
    // instead of sending an empty text.
    await expect(site.write('core_webservice_get_site_info', { serviceshortnames: ['🦀'] })).rejects.toThrow(
      'characters that this site',
    );
  });

  it('leaves out emoji in each of the calls that were refused for them together', async () => {
    await demo.control({ settings: { storesEmoji: false } });
    const write = (name: string): Promise<unknown> =>
      site.write('core_webservice_get_site_info', { serviceshortnames: [name] });
    // Both writes start at the same moment and can share a request. If just one of them were
    // repeated without its emoji, the other would make Promise.all reject.
    await expect(Promise.all([write('tides 🦀'), write('harbour 🦀')])).resolves.toHaveLength(2);
  });

  it('asks the site also while the same is read from the cache alone', async () => {
    // The two reads are equal apart from their settings. Were the second joined to the first, it
    // would fail with it, because the cache is empty.
    const [fromCache, fromSite] = await Promise.allSettled([readConfig({ forceOffline: true }), readConfig()]);
    expect([fromCache.status, fromSite.status]).toEqual(['rejected', 'fulfilled']);
  });

  it('reads from the cache alone without waiting for a slow site that is asked for the same', async () => {
    await readConfig();
    await demo.control({ faults: [{ kind: 'slow', delay: 1500 }] });
    const asked = readConfig({ getFromCache: false }).then(() => 'site');
    // If this read joined the pending one, it would take as long as the site, and the race would
    // not be decided by the cache.
    const known = readConfig({ forceOffline: true }).then(() => 'device');
    expect(await Promise.race([asked, known])).toBe('device');
    // Lets the slow request end before afterEach deletes the database.
    await asked;
  });

  it('opens one page of six minutes signed in', async () => {
    // The second parameter matters: unless the address is encoded inside the other one, "&x=1"
    // would become a parameter of autologin.php and be lost to the page.
    const page = `${demo.url}/course/view.php?id=2&x=1`;
    const url = await site.getAutoLoginUrl(page, false);
    expect(url).toContain(`/autologin.php?userid=${site.getUserId()}&key=`);
    expect(url).toContain(`&urltogo=${encodeURIComponent(page)}`);
    // A second page within six minutes comes back unchanged, without a key. Once the clock has
    // moved on by six minutes, signing in this way works again.
    expect(await site.getAutoLoginUrl(page, false)).toBe(page);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 6 * MINUTE });
    expect(await site.getAutoLoginUrl(page, false)).toContain('/autologin.php');
  });

  it('is asked anew after the user was on one of its pages', async () => {
    const readCourse = () => site.read('core_course_get_contents', { courseid: 2 });
    // Gives the number of requests that one read of the course causes: 0 when the cache answers, 1
    // when the site is asked.
    const asked = async () => {
      await demo.control({ clearRequests: true });
      await readCourse();
      return (await demo.requests()).length;
    };
    await readCourse();
    window.open = () => window;
    await site.openInBrowserWithAutoLogin(`${demo.url}/course/view.php?id=2`);
    // Opening the page does not make the stored data old yet. That happens when the user comes
    // back.
    expect(await asked()).toBe(0);
    document.dispatchEvent(new Event('visibilitychange'));
    // Coming back makes the data old once: the first read asks, and its answer then serves the
    // second.
    expect([await asked(), await asked()]).toEqual([1, 0]);

    // That was a look into another app, for a code perhaps: the browser still lies over this one.
    CoreEvents.trigger(CoreEvents.IAB_EXIT, {});
    expect([await asked(), await asked()]).toEqual([1, 0]);
    document.dispatchEvent(new Event('visibilitychange'));
    CoreEvents.trigger(CoreEvents.IAB_EXIT, {});
    // The browser was closed before, which ended the visit. Later signals of the same kind no
    // longer make the data old.
    expect(await asked()).toBe(0);
  });

  it('serves files by access key, or by token where that fails', async () => {
    const file = (await site.getPublicConfig()).logourl!;
    expect(await site.checkAndFixPluginfileURL(file)).toContain('/tokenpluginfile.php/');
    expect((await fetch(site.fixPluginfileURL(file))).ok).toBe(true);

    await demo.control({ settings: { fileKeys: false } });
    // A second object with the same token, since the first has already tried this file by access
    // key and may rely on the result.
    const other = new CoreSite(undefined, demo.url, site.token, site.getInfo());
    CoreApp.instance.setForceOffline(true);
    expect(await other.checkTokenPluginFile(file)).toBe(true);
    // What was believed without a network is tried with one.
    CoreApp.instance.setForceOffline(false);
    expect(await other.checkAndFixPluginfileURL(file)).toContain('/webservice/pluginfile.php/');
  });
});

describe('a site by itself', () => {
  setUpClient();

  // The last column is the result of the check, or, if it is a string, a part of the message with
  // which it has to fail.
  it.each<[string, Record<string, unknown> | undefined, unknown]>([
    ['is not there', undefined, { code: 0 }],
    [
      'wants a sign-on in the browser',
      { code: 2, coresupported: true },
      { code: 2, service: 'local_mobile', coreSupported: true },
    ],
    ['is off while the standard service works', { code: 3, error: true }, { code: 0 }],
    ['finds no web services', { code: '2', error: true }, 'web services are off'],
    ['says nothing of use', { something: 1 }, { code: 0, warning: 'core.login.localmobileunexpectedresponse' }],
  ])('knows what to do when its extension %s', async (_, extension, expected) => {
    const demo = demoSite();
    await demo.control({ settings: { extension } });
    const check = new CoreSite(undefined, demo.url).checkLocalMobilePlugin();
    await (typeof expected === 'string'
      ? expect(check).rejects.toThrow(expected)
      : expect(check).resolves.toEqual(expected));
  });

  it('keeps its address when its extension wants another one where nobody answers', async () => {
    const demo = demoSite();
    // The first request to check.php gets through and brings the error code. Those after it are
    // refused, so no other address can prove itself and the old one has to stay.
    await demo.control({
      settings: { extension: { errorcode: 'requirecorrectaccess' } },
      faults: [{ kind: 'refuse', path: 'check.php', skip: 1, times: 0 }],
    });
    const site = new CoreSite(undefined, demo.url);
    expect(await site.checkLocalMobilePlugin()).toEqual({ code: 0 });
    expect(site.getURL()).toBe(demo.url);
  });

  it('takes over its own address, but never one without encryption in place of one with it', async () => {
    const demo = demoSite();
    const config = { httpswwwroot: 'https://www.school.example' };
    // Hands out the config object as it is at the time of the call, so the addresses set in the
    // loop below reach the site without a new mock.
    vi.spyOn(CoreWS.instance, 'callAjax').mockImplementation(async () => config as never);
    const site = new CoreSite(undefined, demo.url);
    await site.getPublicConfig();
    expect(site.getURL()).toBe('https://www.school.example');
    // The site now has an https address. Plain http would give up the encryption, and a
    // javascript: address names no site at all, so neither may replace it.
    for (const address of ['http://school.example', 'javascript:alert(1)']) {
      config.httpswwwroot = address;
      await site.getPublicConfig();
      expect(site.getURL()).toBe('https://www.school.example');
    }
  });

  it.each([
    ['https://www.school.example/learn/mod/quiz', true],
    ['http://school.example/learn', true],
    ['https://school.example/learning', false],
    ['https://school.example.evil.example/learn/', false],
    ['https://wwwxschool.example/learn/', false],
    ['https://evil.example/?u=https://school.example/learn/', false],
    ['https://school.example/learn/?next=https://other.example/', true],
    ['', false],
  ])('says whether %s belongs to it: %s', (url, expected) => {
    expect(new CoreSite(undefined, 'https://school.example/learn').containsUrl(url)).toBe(expected);
  });

  // In a list, reaching an earlier entry is not enough: both lists begin with 3.3.4, but the one
  // that ends in 4.1.9 fails. An empty list gives false.
  it.each([
    ['3.9', true],
    ['3.9.4', false],
    [['3.3.4', '3.4'], true],
    [['3.3.4', '4.1.9'], false],
    [[], false],
  ])('has version %j or later: %s', (versions, expected) => {
    const info = { version: '2019052003' } as CoreSiteInfoRecord;
    expect(new CoreSite(undefined, 'https://school.example', undefined, info).isVersionGreaterEqualThan(versions)).toBe(
      expected,
    );
  });
});

describe('the console', () => {
  // Read before beforeAll changes it, so that afterAll can restore it. BUILD is shared with other
  // code.
  const { isTesting } = CoreConstants.BUILD;
  beforeAll(() => void (CoreConstants.BUILD.isTesting = false));
  afterAll(() => void (CoreConstants.BUILD.isTesting = isTesting));
  setUpClient();

  it('never shows a token or a key', async () => {
    const lines: string[] = [];
    // All five levels are caught before the sign-in below, because that already handles the
    // secrets.
    for (const level of ['log', 'info', 'warn', 'error', 'debug'] as const) {
      vi.spyOn(console, level).mockImplementation((...data) => void lines.push(inspect(data)));
    }
    await TestBed.inject(CoreEmulatorHelperProvider).load();
    const demo = demoSite();
    const site = await signIn(demo);
    const secrets = [site.getToken(), site.getPrivateToken()!, site.getInfo()!.userprivateaccesskey!];
    const file = (await site.getPublicConfig()).logourl!;
    // Failures are turned into text and dropped, here and below. What counts is what was written
    // to the console on the way.
    const download = async (): Promise<unknown> =>
      CoreWS.instance.downloadFile(await site.checkAndFixPluginfileURL(file), 'console/logo.svg').catch(String);

    await site.read('tool_mobile_get_config');
    await site.getAutoLoginUrl(file, false);
    await download();
    // From here on calls fail as well, since errors are where an address with a key or a token
    // easily gets into a log.
    await demo.control({ faults: [{ kind: 'cut', times: 0 }] });
    await download();
    await site.uploadFile('console/logo.svg', {}).catch(String);
    await site.read('core_webservice_get_site_info').catch(String);
    await demo.control({ clearFaults: true, expireTokens: true });
    await site.read('core_webservice_get_site_info').catch(String);
    // The table does not exist, so the statement fails while the token is among its parameters.
    await site.getDb().execute('INSERT INTO nowhere VALUES (?)', [site.getToken()]).catch(String);

    // Without this check and the one for the file name, the test would also pass if nothing had
    // been logged.
    expect(lines.length).toBeGreaterThan(10);
    const output = lines.join('\n');
    expect(output).toContain('logo.svg');
    for (const secret of secrets) {
      expect(output).not.toContain(secret);
    }
  });
});

/** What a console shows of its arguments: also what errors and other objects hold inside. */
function inspect(value: unknown, depth = 0): string {
  // Objects can refer to each other in a circle. At depth 6 the descent ends with the plain text
  // of the value.
  if (typeof value !== 'object' || value === null || depth > 5) {
    return String(value);
  }
  // Object.keys would miss the message and the stack of an error, which are not enumerable.
  return Object.getOwnPropertyNames(value)
    .map((name) => `${name}: ${inspect((value as Record<string, unknown>)[name], depth + 1)}`)
    .join(', ');
}
