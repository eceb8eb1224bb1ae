/*
 * Checks SCORM packages from the rules for opening a part up to the whole player, against a demo
 * site that can be told to fail, slow down or change its contents. Before each test of the
 * packages a new demo site is made, the learner signs in and the record of the safety package is
 * read; the helpers then save on this device or, past the app, on another one. Tests of sync
 * compare what the site holds afterwards with what both sides did. The player tests run the page
 * around a SCO in the test's own window and play the SCO themselves, through the API object.
 */
import { Location } from '@angular/common';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import type { MockInstance } from 'vitest';
import { page } from 'vitest/browser';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreContentHost } from '@/services/content-host';
import { CoreFilepool } from '@/services/filepool';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { getRefusedWork } from '@/services/sync/refused-work';
import { CoreApp, CoreNavigator, CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually, found } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { indexScreen } from './handlers';
import { AddonModScormPlayerPage } from './pages/player/player';
import { MODE_BROWSE, MODE_NORMAL, MODE_REVIEW } from './run-time/contract';
import type { AddonModScormDataModel12 } from './run-time/data-model-12';
import { playSco } from './run-time/play-sco';
import { AddonModScormModule } from './scorm.module';
import { arePrerequisitesMet } from './services/prerequisites';
import type { AddonModScormRecord } from './services/records';
import { AddonModScorm } from './services/scorm';
import { AddonModScormHelper } from './services/scorm-helper';
import { AddonModScormOffline } from './services/scorm-offline';
import { AddonModScormSync } from './services/scorm-sync';
import { startFromSite } from './services/site-states';
import { isIncomplete } from './services/toc';

/**
 * The course and two of its packages on the demo site. The packages go by the number that also
 * stands in the path of their screens, not by the id of the SCORM record.
 */
const COURSE = 20;
const SAFETY = 2070;
const LIGHTS = 2071;

describe('what a package asks for before an entry opens', () => {
  // GONE, which one condition asks for, is left out on purpose.
  const statuses = new Map([
    ['A', 'completed'],
    ['B', 'passed'],
    ['C', 'incomplete'],
    ['D', 'failed'],
  ]);

  // Completed and passed meet a condition, incomplete and failed do not. So "2*{A,C,D}" counts
  // just A and fails, while "2*{A,B,C}" counts A and B and is met. D<>"f" is not met because "f"
  // is read as short for failed, which is what D is. A name without a status, as in "A&GONE", does
  // not block, and brackets left open do not lock the learner out either.
  it.each([
    ['', true],
    ['A', true],
    ['C', false],
    ['A&C', false],
    ['A | C', true],
    ['~C&(B|C)', true],
    ['2*{A,C,D}', false],
    ['2*{A,B,C}', true],
    ['D="failed"', true],
    ['D<>"f"', false],
    ['A&GONE', true],
    ['((A', true],
  ])('%s', (condition, isMet) => expect(arePrerequisitesMet(condition, (name) => statuses.get(name))).toBe(isMet));
});

describe('SCORM packages', () => {
  // The routes lie under "home", so the tests open paths such as /home/scorm/2070. The player is
  // given directly here instead of through the lazy import of the module.
  setUpClient(
    withFeatures(AddonModScormModule),
    ...providePages([
      {
        path: 'home',
        children: [
          { path: 'scorm/:cmId/play', component: AddonModScormPlayerPage },
          moduleRoute('scorm/:cmId', indexScreen),
        ],
      },
    ]),
  );

  let demo: DemoSite;
  // Read anew for each test. Tests that change the settings on the site assign it again, and the
  // helpers below see the new record because they read this variable when they are called.
  let scorm: AddonModScormRecord;
  const options = { cmId: SAFETY };

  beforeEach(async () => {
    demo = demoSite();
    await signIn(demo);
    scorm = await AddonModScorm.instance.getScorm(COURSE, SAFETY);
  });

  // The key under which offline work is kept: package, attempt and site.
  const place = (attempt: number) => ({ scorm, attempt, siteId: CoreSites.instance.getCurrentSiteId() });
  // Ids of SCOs are looked up by their identifier. A wrong identifier makes the test throw here,
  // not fail later with a strange result.
  const idOf = async (identifier: string): Promise<number> =>
    (await AddonModScorm.instance.getScoes(scorm.id, options)).find((sco) => sco.identifier === identifier)!.id;
  // Makes the tree of contents flat, in reading order; the level of an entry then tells how deep
  // it lay.
  const toc = async (attempt: number) =>
    AddonModScorm.instance.formatTocToArray(
      await AddonModScorm.instance.getOrganizationToc(scorm.id, attempt, options),
    );
  // Writes to the store of this device. Nothing reaches the site until a test, or the player,
  // starts a sync.
  const save = async (attempt: number, identifier: string, values: Record<string, string>): Promise<void> =>
    AddonModScormOffline.instance.saveTracks(
      place(attempt),
      await idOf(identifier),
      Object.entries(values).map(([element, value]) => ({ element, value })),
    );

  /** The learner does something on another device. */
  const storeElsewhere = async (identifier: string, attempt: number, values: Record<string, string>): Promise<void> => {
    // Signs in a second time and sends the request with fetch, past the app's own services. The
    // app thus learns of the change only when it asks the site, as with a real second device.
    const { token } = await demo.signIn();
    const body = new URLSearchParams({ wstoken: token, wsfunction: 'mod_scorm_insert_scorm_tracks' });
    Object.entries({ scoid: await idOf(identifier), attempt }).forEach(([name, value]) => body.set(name, `${value}`));
    // Lists travel as numbered form fields: the first value becomes tracks[0][element] and
    // tracks[0][value], the second tracks[1][element] and tracks[1][value].
    Object.entries(values).forEach(([element, value], index) => {
      body.set(`tracks[${index}][element]`, element);
      body.set(`tracks[${index}][value]`, value);
    });
    await fetch(`${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json`, { method: 'POST', body });
  };

  /** What the site has of the first part. */
  const onSite = async (attempt: number) => {
    // A cached answer could show what the app believes instead of what the site holds, so this
    // asks the network.
    const fromSite = { ...options, readingStrategy: ReadingStrategy.OnlyNetwork };
    return (await AddonModScorm.instance.readUserData(scorm.id, attempt, fromSite))[await idOf('JACKETS')].userdata;
  };

  it('lists the contents with their ways, as far as they are open', async () => {
    const helper = AddonModScormHelper.instance;
    const before = await toc(1);
    // OVERBOARD is closed as long as JACKETS is not completed, and TEST is closed too. DECK is the
    // chapter around the two parts of level 1.
    expect(before.map(({ identifier, level, prereq }) => [identifier, level, prereq])).toEqual([
      ['DECK', 0, true],
      ['JACKETS', 1, true],
      ['OVERBOARD', 1, false],
      ['NUMBERS', 0, true],
      ['TEST', 0, false],
      ['HIDDEN', 0, true],
    ]);
    const jackets = await idOf('JACKETS');
    // The chapter DECK comes first in the list but is no SCO to begin with. From JACKETS the next
    // open part is NUMBERS, since OVERBOARD is still closed, and before JACKETS there is nothing
    // to go back to. An id that is not in the list gives undefined as well.
    expect(helper.getFirstSco(before, MODE_NORMAL)?.identifier).toBe('JACKETS');
    expect(helper.getNextScoFromToc(before, jackets)?.identifier).toBe('NUMBERS');
    expect(helper.getPreviousScoFromToc(before, jackets)).toBeUndefined();
    expect(helper.getNextScoFromToc(before, 1)).toBeUndefined();

    // The status is saved on this device alone, yet it must open OVERBOARD at once: prerequisites
    // count offline work too. The first part to play moves on as well, as JACKETS is done.
    await save(1, 'JACKETS', { 'cmi.core.lesson_status': 'completed' });
    const after = await toc(1);
    expect(helper.getNextScoFromToc(after, jackets)?.identifier).toBe('OVERBOARD');
    expect(helper.getFirstSco(after, MODE_NORMAL)?.identifier).toBe('OVERBOARD');
    // Index 4 is TEST, by the order checked above.
    expect(AddonModScorm.instance.getScoSrc(after[4])).toBe('deck/test.html?level=1');
  });

  // A space is encoded, while "?" and "#" keep their meaning. Parameters are joined with "&" where
  // the address has a query already, and their own leading "?&" is dropped; a "#part" is appended
  // without a question mark. Steps up out of the package are cut off, and a full address stays as
  // it is apart from its parameters.
  it.each([
    { launch: 'a b/x.html?y=1#z', parameters: '', src: 'a%20b/x.html?y=1#z' },
    { launch: 'x.html?y=1', parameters: '?&p=2', src: 'x.html?y=1&p=2' },
    { launch: 'x.html', parameters: '#part', src: 'x.html#part' },
    { launch: '../../p/other/x.html', parameters: '', src: 'p/other/x.html' },
    { launch: 'https://far.example/x', parameters: 'p=2', src: 'https://far.example/x?p=2' },
  ])('opens $launch with "$parameters" as $src', ({ src, ...entry }) =>
    expect(AddonModScorm.instance.getScoSrc(entry)).toBe(src),
  );

  it('an attempt is finished when all organizations of the package are', () => {
    const part = { title: '', launch: 'x', scormtype: 'sco' };
    const scoes = [
      { ...part, id: 1, organization: 'A', parent: 'A', identifier: 'A1' },
      { ...part, id: 2, organization: 'B', parent: 'B', identifier: 'B1' },
    ];
    // The same record serves both parts. With data for part 1 alone, organization B has a part
    // without a status, which keeps the attempt incomplete.
    const done = { userdata: { 'cmi.core.lesson_status': 'passed' }, defaultdata: {} };
    expect(isIncomplete(scoes, { 1: done })).toBe(true);
    expect(isIncomplete(scoes, { 1: done, 2: done })).toBe(false);
  });

  it('begins a new attempt only where one may, and never changes a finished one', () => {
    // Gives the number and the mode that would be played when the site has the given count of
    // attempts and the device has none of its own. Passing undefined for the mode means the normal
    // one.
    const plan = (last: number, incomplete: boolean, settings: object, mode = MODE_NORMAL as never, anew = false) => {
      const counts = { online: last, offline: [], last };
      const { attempt, mode: played } = AddonModScormHelper.instance.determineAttemptAndMode(
        { ...scorm, ...settings },
        counts,
        incomplete,
        mode,
        anew,
      );
      return [attempt, played];
    };
    expect(plan(0, false, {})).toEqual([1, MODE_NORMAL]);
    expect(plan(2, true, {})).toEqual([2, MODE_NORMAL]);
    // Attempt 2 is finished, so it opens for review. It takes the wish for a new attempt in the
    // next line to get number 3, and with two attempts allowed at most even that wish leads back
    // to the review.
    expect(plan(2, false, {})).toEqual([2, MODE_REVIEW]);
    expect(plan(2, false, {}, undefined, true)).toEqual([3, MODE_NORMAL]);
    expect(plan(2, false, { maxattempt: 2 }, undefined, true)).toEqual([2, MODE_REVIEW]);
    // With this setting a finished attempt is followed by a new one unasked, but an unfinished one
    // is taken up again.
    expect(plan(2, false, { forcenewattempt: 1 })).toEqual([3, MODE_NORMAL]);
    expect(plan(2, true, { forcenewattempt: 1 })).toEqual([2, MODE_NORMAL]);
    // A preview uses up no attempt, so the number stays 1 although the setting demands new
    // attempts.
    expect(plan(1, false, { forcenewattempt: 2 }, MODE_BROWSE as never)).toEqual([1, MODE_BROWSE]);
  });

  it('attempts made offline take up where they were left, and are sent as the next ones of the site', async () => {
    // Somewhere else the learner finishes a first attempt meanwhile.
    const site = await CoreSites.instance.getSite();
    // Reads the contents while there is still a network; from the next line on the app is offline.
    await toc(1);
    CoreApp.instance.setForceOffline(true);
    await AddonModScormOffline.instance.startAttempt(place(1));
    // Leaving with "suspend" is what makes the entry "resume" below. The second save changes the
    // location alone, so the exit of the first must survive it, and the location becomes 2.
    await save(1, 'JACKETS', { 'cmi.core.lesson_location': '1', 'cmi.core.exit': 'suspend' });
    await save(1, 'JACKETS', { 'cmi.core.lesson_location': '2' });
    const jackets = await idOf('JACKETS');
    const { defaultdata } = (await AddonModScorm.instance.getScormUserData(scorm.id, 1, options))[jackets];
    expect([defaultdata['cmi.core.lesson_location'], defaultdata['cmi.core.entry']]).toEqual(['2', 'resume']);

    // A second offline attempt, begun while the first is not finished.
    await AddonModScormOffline.instance.startAttempt(place(2));
    await save(2, 'JACKETS', { 'cmi.core.lesson_location': '3' });

    CoreApp.instance.setForceOffline(false);
    // The site's own attempt 1 gets all four parts completed, so it counts as finished and offline
    // work must not be mixed into it.
    for (const identifier of ['JACKETS', 'OVERBOARD', 'NUMBERS', 'TEST']) {
      const tracks = [{ element: 'cmi.core.lesson_status', value: 'completed' }];
      await site.write('mod_scorm_insert_scorm_tracks', { scoid: await idOf(identifier), attempt: 1, tracks });
    }
    // The second must wait until the first is finished.
    const { updated, warnings } = await AddonModScormSync.instance.sync(scorm.id);
    // Offline attempts 1 and 2 move up to 2 and 3 behind the one of the site. The former first is
    // sent as 2; the other stays on the device as 3 because 2 is not finished.
    expect([updated, warnings.length]).toEqual([true, 1]);
    expect(await AddonModScormOffline.instance.getAttempts(scorm.id)).toEqual([3]);
    await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
    const [first, second] = await Promise.all(
      [1, 2].map((attempt) => AddonModScorm.instance.getScormUserData(scorm.id, attempt, options)),
    );
    // Attempt 1 of the site has no location, which shows that nothing of the offline work was
    // written into it.
    expect(first[jackets].userdata['cmi.core.lesson_location']).toBeUndefined();
    expect(second[jackets].userdata['cmi.core.lesson_location']).toBe('2');
  });

  it('sends a new attempt after one that was left halfway, where the teacher wants a new one each time', async () => {
    // The setting is changed on the site, so the cache must be dropped and the record read again:
    // the plan is made from the record that is passed in.
    await demo.control({ activity: { id: SAFETY, settings: { forcenewattempt: 2 } } });
    await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
    scorm = await AddonModScorm.instance.getScorm(COURSE, SAFETY);
    for (const attempt of [1, 2]) {
      const counts = await AddonModScorm.instance.getAttemptCount(scorm.id, options);
      // The attempt before is reported as incomplete, and still a new one is planned: 1 in the
      // first round, 2 in the second. Both must then be sent without a warning, though attempt 1
      // was never finished.
      const plan = AddonModScormHelper.instance.determineAttemptAndMode(scorm, counts, true, MODE_NORMAL, false);
      expect(plan).toMatchObject({ attempt, isNew: true });
      await AddonModScormOffline.instance.startAttempt(place(attempt));
      await save(attempt, 'JACKETS', { 'cmi.core.lesson_status': 'incomplete' });
      expect(await AddonModScormSync.instance.sync(scorm.id)).toEqual({ updated: true, warnings: [] });
    }
  });

  it('what was finished elsewhere meanwhile stays finished', async () => {
    const site = await CoreSites.instance.getSite();
    // Two parts are saved here before JACKETS alone is completed on the site. The warning concerns
    // that part; OVERBOARD must arrive all the same.
    await save(1, 'JACKETS', { 'cmi.core.lesson_status': 'incomplete', 'cmi.core.lesson_location': '1' });
    await save(1, 'OVERBOARD', { 'cmi.core.lesson_status': 'incomplete' });
    const tracks = [{ element: 'cmi.core.lesson_status', value: 'completed' }];
    await site.write('mod_scorm_insert_scorm_tracks', { scoid: await idOf('JACKETS'), attempt: 1, tracks });
    expect((await AddonModScormSync.instance.sync(scorm.id)).warnings).toHaveLength(1);
    // The first entry is the chapter, which is skipped.
    const [, jackets, overboard] = await toc(1);
    expect([jackets.status, overboard.status]).toEqual(['completed', 'incomplete']);
  });

  // Each side gives status, score and total time. Between two incomplete states the longer time
  // counts: 30 minutes beat 10, and 50 beat 30. A passed state beats a failed one whatever the
  // time, as 90 points in 30 minutes against 10 points in 50 show.
  it.each([
    { here: ['incomplete', '', '00:10:00'], there: ['incomplete', '', '00:30:00'], counts: 'there' },
    { here: ['incomplete', '', '00:50:00'], there: ['incomplete', '', '00:30:00'], counts: 'here' },
    { here: ['failed', '10', '00:50:00'], there: ['passed', '90', '00:30:00'], counts: 'there' },
    { here: ['passed', '95', '00:50:00'], there: ['failed', '10', '00:30:00'], counts: 'here' },
  ])('of $here here and $there elsewhere in one attempt, what was done $counts counts', async (work) => {
    const names = ['cmi.core.lesson_status', 'cmi.core.score.raw', 'cmi.core.total_time', 'cmi.core.lesson_location'];
    // Pairs the names with the values by position. Values left out become empty texts, so each
    // call sets all four elements.
    const valuesOf = (values: string[]) => Object.fromEntries(names.map((name, index) => [name, values[index] ?? '']));
    await storeElsewhere('JACKETS', 1, valuesOf(['incomplete', '', '00:05:00', 'begun']));
    // Notes the state of the site as the one that this device goes on from. Later changes on the
    // site can then be told apart from those made here.
    await startFromSite(place(1), await AddonModScorm.instance.readUserData(scorm.id, 1, options));
    // One's own saves follow one another, also when an answer gets lost.
    await demo.control({ faults: [{ kind: 'lost', function: 'mod_scorm_insert_scorm_tracks' }] });
    // The site stores this save, but its answer is lost, so the app cannot know that it arrived.
    // The sync after the next save must recognise its own work there and report no conflict.
    await save(1, 'JACKETS', { 'cmi.core.lesson_location': 'page 2' });
    await AddonModScormSync.instance.sync(scorm.id).catch(() => undefined);
    await save(1, 'JACKETS', { 'cmi.core.lesson_location': 'here' });
    expect(await AddonModScormSync.instance.sync(scorm.id)).toEqual({ updated: true, warnings: [] });

    // From here both sides change the same attempt after their last common state. The location
    // names the side, so the end of the test can tell whose state was kept.
    await save(1, 'JACKETS', valuesOf([...work.here, 'here']));
    await storeElsewhere('JACKETS', 1, valuesOf([...work.there, 'there']));
    expect((await AddonModScormSync.instance.sync(scorm.id)).warnings).toHaveLength(1);
    expect(await AddonModScormOffline.instance.outbox.has(scorm.id)).toBe(false);
    const expected = work.counts === 'here' ? work.here : work.there;
    // The four values must come from one side together; a mix of the better ones would be a state
    // that nobody reached.
    expect(await onSite(1)).toMatchObject(valuesOf([...expected, work.counts]));
  });

  it('what the site refuses stays whole, and waits until the learner tries again', async () => {
    const refusal = { errorcode: 'closed', message: 'Closed.' };
    // The refusal is answered once. Afterwards the site would accept the work, so it stays on the
    // device only because the app holds it back.
    await demo.control({ faults: [{ kind: 'error', function: 'mod_scorm_insert_scorm_tracks', error: refusal }] });
    await save(1, 'JACKETS', { 'cmi.core.score.raw': '80' });
    await save(1, 'JACKETS', { 'cmi.comments': 'hello' });
    expect(await AddonModScormSync.instance.sync(scorm.id)).toEqual({ updated: false, warnings: ['Closed.'] });
    // Nobody can discard one save, and so take the score out of the attempt.
    expect(await getRefusedWork()).toEqual([]);
    // What follows waits behind it, and the reason goes on to show.
    await save(1, 'JACKETS', { 'cmi.comments': 'hello again' });
    // The automatic sync leaves refused work alone: the attempt is still here and the first reason
    // still shows.
    await AddonModScormSync.instance.syncAll();
    expect(await AddonModScormOffline.instance.getAttempts(scorm.id)).toEqual([1]);
    expect(await AddonModScormSync.instance.getSyncWarnings(scorm.id)).toEqual(['Closed.']);
    // Asked for by the learner, the sync sends the whole row. The score of the first save and the
    // comment of the last both arrive.
    expect(await AddonModScormSync.instance.syncNow(scorm.id)).toEqual({ updated: true, warnings: [] });
    expect(await onSite(1)).toMatchObject({ 'cmi.core.score.raw': '80', 'cmi.comments': 'hello again' });
  });

  it('a fault of the site passes: its reason shows, and the work is sent again by itself', async () => {
    const error = { errorcode: 'dmlwriteexception', message: 'Error writing to database' };
    // A failed write in the database is a fault of the site and no verdict on the work. Unlike a
    // refusal it is tried again by the next syncAll, which here succeeds and also clears the
    // reason.
    await demo.control({ faults: [{ kind: 'error', function: 'mod_scorm_insert_scorm_tracks', error }] });
    await save(1, 'JACKETS', { 'cmi.comments': 'hello' });
    await AddonModScormSync.instance.syncAll();
    expect(await AddonModScormSync.instance.getSyncWarnings(scorm.id)).toEqual([error.message]);
    await AddonModScormSync.instance.syncAll();
    expect(await AddonModScormOffline.instance.outbox.has(scorm.id)).toBe(false);
    expect(await AddonModScormSync.instance.getSyncWarnings(scorm.id)).toEqual([]);
  });

  it('what was done in a part that is gone from the package does not hold up the rest', async () => {
    const tracks = [{ element: 'cmi.comments', value: 'hello' }];
    await AddonModScormOffline.instance.startAttempt(place(1));
    // No part has the id 999, so attempt 1 consists of work that the site cannot take. It costs
    // one warning and is dropped, and attempt 2 is still sent: the result is updated and the
    // outbox is empty.
    await AddonModScormOffline.instance.saveTracks(place(1), 999, tracks);
    await AddonModScormOffline.instance.startAttempt(place(2));
    await save(2, 'JACKETS', { 'cmi.core.lesson_location': '2' });
    const { updated, warnings } = await AddonModScormSync.instance.sync(scorm.id);
    expect([updated, warnings.length]).toEqual([true, 1]);
    expect(await AddonModScormOffline.instance.outbox.has(scorm.id)).toBe(false);
  });

  it('plays an older copy without a network, and keeps only the newest', async () => {
    const siteId = CoreSites.instance.getCurrentSiteId();
    // Stores a copy under another hash, as if the package had changed since the download.
    const former = await AddonModScorm.instance.getStoredPackage({ ...scorm, sha1hash: 'older' }, siteId);
    CoreApp.instance.setForceOffline(true);
    // Without a network the copy with the wrong hash is better than none; once online, the same
    // call must fetch the current one.
    expect(await AddonModScorm.instance.getStoredPackage(scorm, siteId)).toBe(former);
    CoreApp.instance.setForceOffline(false);
    expect(await AddonModScorm.instance.getStoredPackage(scorm, siteId)).not.toBe(former);
    // The old copy is removed after the new one is handed out, so the count settles at one file a
    // little later.
    await eventually(async () => {
      const files = await CoreFilepool.instance.getFilesByComponent(siteId, 'mod_scorm', SAFETY);
      expect(files).toHaveLength(1);
    });
  });

  it('plays a package that the site names only as its reference', async () => {
    await demo.control({ activity: { id: SAFETY, settings: { onlyReference: true } } });
    await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
    const record = await AddonModScorm.instance.getScorm(COURSE, SAFETY);
    expect(record.packageurl).toBeUndefined();
    // Whatever the answer is for the usual record, it must be the same for this one, and the
    // package must load as well.
    expect(AddonModScorm.instance.whyUnplayable(record)).toBe(AddonModScorm.instance.whyUnplayable(scorm));
    const siteId = CoreSites.instance.getCurrentSiteId();
    expect(await AddonModScorm.instance.getStoredPackage(record, siteId)).toBeTruthy();
    // No address, only a name.
    expect(AddonModScorm.instance.whyUnplayable({ ...record, reference: 'deck.zip' })).toContain('errorpackagefile');
  });

  it('lets nobody in after the last attempt where the teacher wants it so', async () => {
    const lights = await AddonModScorm.instance.getScorm(COURSE, LIGHTS);
    // The first entry of the contents is skipped; the id needed is that of the second.
    const [, { id }] = await AddonModScorm.instance.getScoes(lights.id, { cmId: LIGHTS });
    const tracks = [{ element: 'cmi.core.lesson_status', value: 'passed' }];
    // Two passed attempts use up what this package allows. Neither button may then be on the
    // screen, not even the one for a preview.
    for (const attempt of [1, 2]) {
      await AddonModScorm.instance.saveTracks(id, attempt, tracks, lights, false);
    }
    await openPages(`/home/scorm/${LIGHTS}`);
    await expect.element(page.getByText('You have used all your attempts.')).toBeVisible();
    expect(page.getByRole('button', { name: /Open|Preview/ }).elements()).toHaveLength(0);
  });

  describe('the player', () => {
    // playSco puts the API object on its own window, and in these tests that is the window of the
    // test.
    const host = window as typeof window & { API?: AddonModScormDataModel12 };
    let publish: MockInstance<typeof CoreContentHost.instance.publish>;

    // The spy on publish lets the real call through and just records its argument, which beginSco
    // needs for its connected callback. The call to play is replaced, so no window is opened.
    beforeEach(() => {
      // Tests have no host for packages: the page around a SCO runs here, and its frame stays empty.
      publish = vi.spyOn(CoreContentHost.instance, 'publish');
      const player = { open: () => true, close: () => undefined };
      vi.spyOn(CoreContentHost.instance, 'play').mockReturnValue(player as never);
    });

    // Parameters follow the path in matrix form, such as ";mode=browse". The state stands for what
    // the browser's history keeps with an entry.
    const open = (params = '', state?: object): Promise<ComponentFixture<unknown>> =>
      openPages(`/home/scorm/${SAFETY}/play;courseId=${COURSE}${params}`, state);

    /** Begins the next SCO, and gives what it finds in the page around it. */
    async function beginSco(): Promise<AddonModScormDataModel12> {
      // The object of the SCO before would otherwise be found at once and taken for the new one.
      delete host.API;
      // The start command travels through the message channel, so the API object cannot be there
      // yet when the same try returns. A later try finds it. Until the player has published a page
      // there is no callback either, and the try ends without a result.
      const api = await found(() => {
        const { port1, port2 } = new MessageChannel();
        playSco(port2);
        publish.mock.lastCall?.[0].connected?.(port1);
        return host.API;
      });
      // The SCO must initialize before it sets values, and the page commits for it only while it
      // is initialized.
      expect(api.LMSInitialize('')).toBe('true');
      return api;
    }

    // Values are set in the order given, and the final call ends the session of the SCO.
    const finish = (api: AddonModScormDataModel12, values: Record<string, string>): void => {
      Object.entries(values).forEach(([name, value]) => api.LMSSetValue(name, value));
      expect(api.LMSFinish('')).toBe('true');
    };

    // Gives undefined while no player is on the screen, so a check inside eventually simply tries
    // again.
    const title = () => document.querySelector('page-addon-mod-scorm-player ion-title')?.textContent.trim();

    it('leads from a part to the one that waited for it, and opens assets as done', async () => {
      await open();
      // Completing JACKETS opens OVERBOARD, titled "Man overboard", and the event asks to go on.
      // Had the status not counted yet when the next part was chosen, NUMBERS would come instead.
      finish(await beginSco(), { 'cmi.core.lesson_status': 'completed', 'nav.event': 'continue' });
      await eventually(() => expect(title()).toBe('Man overboard'));
      finish(await beginSco(), { 'cmi.core.score.raw': '90', 'nav.event': 'continue' });
      await eventually(() => expect(title()).toBe('Emergency numbers'));
      const attempt = () => AddonModScorm.instance.getScormUserData(scorm.id, 1, options);
      const numbers = await idOf('NUMBERS');
      // NUMBERS never calls the API; its status is written by the player when it opens the part.
      await eventually(async () => expect((await attempt())[numbers].userdata['status']).toBe('completed'));
    });

    it('goes on to the part that the one before opens only at its end', async () => {
      await open();
      // The status is set but neither committed nor finished. Pressing Next removes the frame and
      // commits for the SCO, and only after that may the player look for the next open part.
      (await beginSco()).LMSSetValue('cmi.core.lesson_status', 'completed');
      await page.getByRole('button', { name: 'Next' }).click();
      await eventually(() => expect(title()).toBe('Man overboard'));
    });

    it('keeps what a part has not saved yet when the phone hides the page', async () => {
      await open();
      const api = await beginSco();
      api.LMSSetValue('cmi.suspend_data', 'page 3');
      // The page handler reads document.hidden when the event comes, so the value must be in place
      // before the event is sent. It then commits for the SCO, which never did so itself.
      vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
      document.dispatchEvent(new Event('visibilitychange'));
      const attempt = () => AddonModScorm.instance.getScormUserData(scorm.id, 1, options);
      const jackets = await idOf('JACKETS');
      await eventually(async () => expect((await attempt())[jackets].userdata['cmi.suspend_data']).toBe('page 3'));
    });

    it('keeps nothing of a preview, but lets it go on to the parts behind', async () => {
      await open(';mode=browse');
      finish(await beginSco(), { 'cmi.core.lesson_status': 'completed', 'nav.event': 'continue' });
      await eventually(() => expect(title()).toBe('Man overboard'));
      // The status opened the next part within the preview, yet nothing waits to be sent and the
      // count of attempts is still 0.
      expect(await AddonModScormOffline.instance.outbox.has(scorm.id)).toBe(false);
      const { last } = await AddonModScorm.instance.getAttemptCount(scorm.id, options);
      expect(last).toBe(0);
    });

    it('keeps what a lost connection holds up, and sends it when it is left', async () => {
      const { outbox } = AddonModScormOffline.instance;
      // Searches the requests that reached the demo site for the score. There it is a text, "70",
      // while the outbox below holds it as a number, so the two patterns differ in their quotes.
      const isOnSite = async () => JSON.stringify(await demo.requests()).includes('"value":"70"');
      // The connection is cut for one request, so the save has to wait in the outbox until
      // something starts another sync.
      await demo.control({ faults: [{ kind: 'cut', function: 'mod_scorm_insert_scorm_tracks', times: 1 }] });
      await openPages(`/home/scorm/${SAFETY}`);
      await page.getByRole('button', { name: 'Open' }).click();
      finish(await beginSco(), { 'cmi.core.score.raw': '70' });
      await eventually(async () => expect(JSON.stringify(await outbox.list())).toContain('"value":70'));
      expect(await isOnSite()).toBe(false);

      // Going back leaves the player, which sends what waited; the screen before then shows the
      // grade of the attempt.
      await CoreNavigator.instance.back();
      await expect.element(page.getByText('Grade of attempt 1')).toBeVisible();
      await eventually(async () => expect(await outbox.has(scorm.id)).toBe(false));
      expect(await isOnSite()).toBe(true);
    });

    const passed = { 'cmi.core.lesson_status': 'passed', 'cmi.core.score.raw': '90' };
    const failed = { 'cmi.core.lesson_status': 'failed', 'cmi.core.score.raw': '10' };
    it('plays the new package when the teacher has replaced it while the screen before was open', async () => {
      await openPages(`/home/scorm/${SAFETY}`);
      const enter = page.getByRole('button', { name: 'Open' });
      await expect.element(enter).toBeVisible();
      // The file is named by the part of its address behind pluginfile.php. It changes after the
      // button is on the screen, so the record that the screen was built from is out of date when
      // it is pressed.
      await demo.control({ changeFile: scorm.packageurl!.split('pluginfile.php')[1] });
      await enter.click();
      await beginSco();
      const { sha1hash } = await AddonModScorm.instance.getScorm(COURSE, SAFETY);
      expect(sha1hash).not.toBe(scorm.sha1hash);
      const siteId = CoreSites.instance.getCurrentSiteId();
      await eventually(async () => {
        const files = await CoreFilepool.instance.getFilesByComponent(siteId, 'mod_scorm', SAFETY);
        // The stored files carry the hash in their address. One file with the new hash must
        // remain, and the old copy must be gone.
        expect(files.map(({ url }) => url.split('hash=')[1])).toEqual([sha1hash]);
      });
    });

    it('turns to the new package when the teacher replaces the one that is played', async () => {
      await open();
      const api = await beginSco();
      // Waits until the begun attempt has been sent. Otherwise replacing the package would meet
      // work that is still on its way, which is another case.
      await eventually(async () => expect(await AddonModScormOffline.instance.getAttempts(scorm.id)).toEqual([]));
      const scoes = [{ identifier: 'NEW', title: 'New beginning', launch: 'new.html', scormtype: 'sco' }];
      await demo.control({ activity: { id: SAFETY, settings: { scoes } } });
      // JACKETS no longer exists in the new package, so this commit is what makes the app notice.
      // It tells the learner and begins the new first part.
      api.LMSSetValue('cmi.core.lesson_location', '2');
      api.LMSCommit('');
      await eventually(() =>
        expect(document.querySelector('ion-alert')?.textContent).toContain('removed from this package'),
      );
      await eventually(() => expect(title()).toBe('New beginning'));
      // The save for the removed part is no longer in the outbox; one entry of the kind "session"
      // is left.
      expect(await AddonModScormOffline.instance.outbox.list(scorm.id)).toMatchObject([{ data: { kind: 'session' } }]);
    });

    it('leaves the attempt alone that was finished elsewhere while it stood open, and goes on from there', async () => {
      await open();
      const api = await beginSco();
      await eventually(async () => expect(await AddonModScormOffline.instance.getAttempts(scorm.id)).toEqual([]));
      // All four parts passed elsewhere make attempt 1 finished while it is still open here with
      // nothing saved.
      for (const identifier of ['JACKETS', 'OVERBOARD', 'NUMBERS', 'TEST']) {
        await storeElsewhere(identifier, 1, passed);
      }
      finish(api, failed);
      await eventually(() =>
        expect(document.querySelector('ion-alert')?.textContent).toContain('attempt 1 somewhere else'),
      );
      await expect.element(page.getByText("Review: what you do here isn't saved")).toBeVisible();
      // The failed status and the 10 points from this device must not replace the passed state,
      // and the learner stays in the attempt as a review.
      expect(await onSite(1)).toMatchObject(passed);
    });

    it('goes on under the number that its attempt gets when the site has one already', async () => {
      // Looks up the contents once before the fault below delays that request by three seconds.
      await idOf('JACKETS');
      // While it reads the contents, a first attempt is made elsewhere.
      await demo.control({ faults: [{ kind: 'slow', function: 'mod_scorm_get_scorm_scoes', delay: 3000 }] });
      await open();
      // The player has now asked for the count of attempts, at a time when there were none, and
      // plans attempt 1. The delay leaves room to make that attempt elsewhere before it begins.
      await eventually(async () => expect(JSON.stringify(await demo.requests())).toContain('scorm_attempt_count'));
      for (const identifier of ['JACKETS', 'OVERBOARD', 'NUMBERS', 'TEST']) {
        await storeElsewhere(identifier, 1, passed);
      }
      const api = await beginSco();
      const fromSite = { ...options, readingStrategy: ReadingStrategy.OnlyNetwork };
      const counts = () => AddonModScorm.instance.getAttemptCount(scorm.id, fromSite);
      // The new attempt is begun on the site as number 2, with nothing left offline. The open SCO
      // must then save under 2 as well, and attempt 1 keeps its passed state.
      await eventually(async () => expect(await counts()).toEqual({ online: 2, offline: [], last: 2 }));
      finish(api, failed);
      await eventually(async () => expect(await onSite(2)).toMatchObject(failed));
      expect(await onSite(1)).toMatchObject(passed);
    });

    it('goes on with the attempt that it has begun when the phone loads it again', async () => {
      const done = { 'cmi.core.lesson_status': 'completed' };
      // Attempt 1 is finished and sent, so that the wish for a new attempt leads to number 2.
      for (const identifier of ['JACKETS', 'OVERBOARD', 'NUMBERS', 'TEST']) {
        await save(1, identifier, done);
      }
      await AddonModScormSync.instance.sync(scorm.id);

      const pages = await open(';newAttempt=true');
      finish(await beginSco(), done);
      const attempts = async () => (await AddonModScorm.instance.getAttemptCount(scorm.id, options)).last;
      await eventually(async () => expect(await attempts()).toBe(2));
      // Finishes attempt 2 too. Otherwise it would be taken up again just for being unfinished,
      // and the test would not show that the player remembers it.
      for (const identifier of ['OVERBOARD', 'NUMBERS', 'TEST']) {
        await save(2, identifier, done);
      }
      pages.destroy();
      // The address still asks for a new attempt. Only the state that the player left in the
      // history tells that it has begun one, so without it a third attempt would follow.
      await open(';newAttempt=true', TestBed.inject(Location).getState() as object);
      await beginSco();
      expect(await attempts()).toBe(2);
    });
  });
});
