/*
 * Plays retakes of lessons against a demo site and checks what the site has counted in the end.
 * Most tests drive a session directly, while the last group works on the rendered player. The
 * usual path is to open a lesson, download it, begin, send answers, finish and sync, with faults
 * or a forced loss of network in between. The helpers share the lesson, the session and the page
 * ids that opening fills in, so opening has to come first. Counts are read past the cache, since
 * what the device believes is not the proof.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { page } from 'vitest/browser';
import { CoreTimerComponent } from '@/components/timer/timer';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { siteNow } from '@/services/site-clock';
import { getRefusedWork } from '@/services/sync/refused-work';
import { describeUnsentWork } from '@/services/sync/unsent-work';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPage, openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonModLessonIndexComponent } from './components/index/index';
import { AddonModLessonModule } from './lesson.module';
import { AddonModLessonPlayerPage } from './pages/player/player';
import { AddonModLessonSession } from './pages/player/session';
import { AddonModLesson } from './services/lesson';
import { AddonModLessonOffline } from './services/lesson-offline';
import { AddonModLessonFormData, AddonModLessonLesson, LESSON_EOL } from './services/lesson-records';
import { AddonModLessonSync } from './services/lesson-sync';

const COURSE = 20;
const FOG = 2170;
const LIGHTS = 2171;
const KNOTS = 2174;
const PROCESS = 'mod_lesson_process_page';
/**
 * Passed to reads whose result must come from the site itself; a cached count could hide an answer
 * that was sent twice or not at all.
 */
const FRESH = { readingStrategy: ReadingStrategy.OnlyNetwork };

/**
 * Stands in for any other page under home, so that leaving the player finds a route.
 */
@Component({ template: '' })
class ElsewhereComponent {}

describe('a retake of a lesson', () => {
  setUpClient(
    withFeatures(AddonModLessonModule),
    ...providePages([
      {
        path: 'home',
        children: [
          { path: 'lesson-player/:lessonId', component: AddonModLessonPlayerPage },
          { path: '**', component: ElsewhereComponent },
        ],
      },
    ]),
  );

  let demo: DemoSite;
  let lesson: AddonModLessonLesson;
  let session: AddonModLessonSession;
  // Page ids by title, as they were when the lesson was opened. A page added later is missing
  // here, and one deleted later keeps its id, which some tests rely on.
  let places: ReadonlyMap<string, number>;

  beforeEach(async () => {
    demo = demoSite();
    await signIn(demo);
  });

  // Sets the shared lesson, session and places. The password has to be tried before the session
  // opens and the pages are read, as both need access to the lesson. Of two pages with the same
  // title, the later one would win in the map.
  async function open(cmId: number, password?: string): Promise<void> {
    lesson = await AddonModLesson.instance.getLesson(COURSE, cmId);
    if (password) {
      await AddonModLesson.instance.tryPassword(lesson, password);
    }
    session = new AddonModLessonSession();
    await session.open(COURSE, lesson.id);
    const pages = await AddonModLesson.instance.getPages(lesson);
    places = new Map(pages.map(({ id, title }) => [title!, id]));
  }

  // Gives the device its copy of the lesson, without which it can't judge answers by itself. It
  // takes the course module from the shared lesson, so it has to follow open().
  async function download(): Promise<void> {
    const module = await CoreCourse.instance.getModule(lesson.coursemodule, COURSE);
    await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE);
  }

  // The demo site numbers answers by their page: the id of the page times ten, plus the place of
  // the answer, counted from 0. The second answer of page 7 would be "71". A title that isn't in
  // the map fails.
  const choice = (title: string, place: number): AddonModLessonFormData => ({
    answerid: String(places.get(title)! * 10 + place),
  });
  const send = (title: string, data: AddonModLessonFormData) => session.process(places.get(title)!, data);
  // The site does its work, but the reply never arrives. That differs from a request that is cut:
  // here the answer is already counted, and sending it again blindly would count it twice.
  const lose = (name: string) => demo.control({ faults: [{ kind: 'lost', function: name }] });
  // Counts tries at questions, not visits to pages that merely have buttons. Retakes are numbered
  // from 0, so without an argument this is the first one.
  const countOnSite = async (retake = 0): Promise<number> =>
    (await AddonModLesson.instance.getProgress(lesson, retake, FRESH)).tries.length;
  const finishedOnSite = async (): Promise<number> =>
    (await AddonModLesson.instance.getAccessInformation(lesson, FRESH)).attemptscount;

  it('goes on when the answer to an answer is lost, and counts it once', async () => {
    await open(FOG);
    await download();
    await session.begin(false);
    await send('Sounds in the fog', choice('Sounds in the fog', 0));
    // The site takes the next answer, but the device doesn't learn of it. As the lesson was
    // downloaded, the session judges the answer from its copy and goes on offline instead of
    // failing.
    await lose(PROCESS);
    const processed = await send('Which way is north?', choice('Which way is north?', 0));
    // The answer in the fog was wrong and this one is right, hence 1 of 2.
    expect([processed.correctanswer, processed.ongoingscore]).toEqual([true, '1 of 2 answers right so far']);
    await send('Log book', { 'answer[text]': '<p>Buy a horn.</p>', 'answer[format]': '1' });
    expect((await session.finish(false))['offline']?.value).toBe(true);

    // The reply to the end is lost as well, so the sync has to find out that the retake is already
    // finished. Three tries are the two choices and the log book; a repeated answer would make
    // four, and a repeated end a second finished retake.
    await lose('mod_lesson_finish_attempt');
    expect(await AddonModLessonSync.instance.sync(lesson.id)).toEqual({ updated: true, warnings: [] });
    expect([await countOnSite(), await finishedOnSite()]).toEqual([3, 1]);
    expect(await AddonModLessonOffline.instance.getRetake(lesson.id)).toBeUndefined();
  });

  // Both cases come to the same state by different ways: the site knows something of the retake,
  // and the device has to carry on from there without asking. In the second case the site knows
  // less than the device.
  it.each([
    { what: 'was begun on the site', isBegunOnSite: true },
    { what: 'was sent only in part', isBegunOnSite: false },
  ])('goes on without a network after it $what', async ({ isBegunOnSite }) => {
    await open(FOG);
    await download();
    CoreApp.instance.setForceOffline(!isBegunOnSite);
    await session.open(COURSE, lesson.id);
    await session.begin(false);
    await send('Which way is north?', choice('Which way is north?', 0));
    await send('Sounds in the fog', choice('Sounds in the fog', 0));
    if (!isBegunOnSite) {
      CoreApp.instance.setForceOffline(false);
      // The first answer gets through and the second is cut, so that one is on the site and one
      // still waits on the device.
      await demo.control({ faults: [{ kind: 'cut', function: PROCESS, skip: 1 }] });
      await AddonModLessonSync.instance.sync(lesson.id);
    }

    // The app ends, and starts in a tunnel.
    CoreApp.instance.setForceOffline(true);
    // A new session remembers nothing of the old one, so what it goes on with must have been
    // stored on the device.
    session = new AddonModLessonSession();
    await session.open(COURSE, lesson.id);
    await session.begin(true);
    const { ongoingscore } = await send('Sounds in the fog', choice('Sounds in the fog', 1));
    // Both tries at the fog count: north right, fog wrong, then fog right make 2 of 3. The score
    // would be lower if the earlier answers were forgotten.
    expect(ongoingscore).toBe('2 of 3 answers right so far');
    CoreApp.instance.setForceOffline(false);
    expect(await AddonModLessonSync.instance.sync(lesson.id)).toEqual({ updated: true, warnings: [] });
    expect(await countOnSite()).toBe(3);
  });

  // This lesson isn't downloaded, so there is no copy to judge by and a lost reply has to show as
  // an error. Sending the same answer again must first find out whether the site has it.
  it('counts an answer once also where only the site can judge', async () => {
    await open(KNOTS);
    await session.begin(false);
    await lose(PROCESS);
    const answer = choice('Red and green', 0);
    await expect(send('Red and green', answer)).rejects.toThrow();
    // Nor when the network goes again while the app asks for it.
    await demo.control({ faults: [{ kind: 'cut', function: 'mod_lesson_get_lesson_access_information' }] });
    // The cut hits the question to the site, not the answer. The session has to fail here and
    // still remember that the first answer may have arrived; otherwise the next try would count it
    // a second time.
    await expect(send('Red and green', answer)).rejects.toThrow();
    const { newpageid, inmediatejump } = await send('Red and green', answer);
    // The site has the answer already, so the third try merely moves on to the next page, and the
    // count stays at 1.
    expect([newpageid, inmediatejump, await countOnSite()]).toEqual([places.get('Explain it'), true, 1]);

    await lose('mod_lesson_finish_attempt');
    await expect(session.finish(false)).rejects.toThrow();
    // Who presses the same button again comes to the end, too.
    const essay = { 'answer[text]': '<p>So that they miss each other.</p>', 'answer[format]': '1' };
    // The retake is finished on the site although its reply was lost. Sending the essay again
    // therefore leads to the end rather than to an error, and finishing again doesn't add a second
    // retake.
    expect((await send('Explain it', essay)).newpageid).toBe(LESSON_EOL);
    expect(Object.keys(await session.finish(false))).toEqual(['gradelesson']);
    expect(await finishedOnSite()).toBe(1);
  });

  // The counterpart of the test above: remembering a lost answer must not swallow a different one.
  // The lost choice did reach the site and the essay follows, which makes 2; if the essay were
  // taken for the lost answer, it would stay at 1.
  it('takes no answer for one that was lost on another page', async () => {
    await open(KNOTS);
    await session.begin(false);
    await lose(PROCESS);
    await expect(send('Red and green', choice('Red and green', 0))).rejects.toThrow();
    await send('Explain it', { 'answer[text]': '<p>So that they miss each other.</p>', 'answer[format]': '1' });
    expect(await countOnSite()).toBe(2);
  });

  it('whose time is over begins anew without a network, as it would on the site', async () => {
    // Lets this timed lesson be used offline, which the rest of the test needs. It has to be set
    // before the lesson is read and downloaded.
    await demo.control({ activity: { id: KNOTS, settings: { offline: true } } });
    await open(KNOTS);
    await download();
    await session.begin(false);
    await send('Red and green', choice('Red and green', 1));
    await demo.control({ advance: 100 });
    CoreApp.instance.setForceOffline(true);
    // Fakes the date alone. Timers stay real, so that requests and waiting go on as usual while
    // the clock can be moved.
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    // The first round meets a retake that ran out on the site, the second one that ran out on the
    // device with an unsent answer. Both have to start a new time.
    for (const answer of [0, 1]) {
      // The second time, something waits already.
      await session.open(COURSE, lesson.id);
      await session.begin(false);
      // The old end has passed by now, so more than 50 seconds left proves that the time was set
      // anew.
      expect(session.endTime).toBeGreaterThan(siteNow() + 50);
      await send('Red and green', choice('Red and green', answer));
      // Milliseconds: 100 seconds pass, more than enough to use up the time again before the next
      // round or the sync.
      vi.setSystemTime(Date.now() + 100_000);
    }
    CoreApp.instance.setForceOffline(false);
    expect(await AddonModLessonSync.instance.sync(lesson.id)).toEqual({ updated: true, warnings: [] });
    // One answer from before the network went and one from each round. All belong to the same
    // retake, as a new time doesn't make a new retake.
    expect(await countOnSite()).toBe(3);
  });

  it('counts a page that was added since the download, and never takes it for the end', async () => {
    await open(FOG);
    await download();
    const added = {
      kind: 'truefalse',
      title: 'How deep is it?',
      contents: '<p>Deeper than your oar.</p>',
      answers: [
        { answer: 'True', response: '<p>Row on.</p>', jump: 'next' },
        { answer: 'False', response: '<p>Try it.</p>', jump: 'this' },
      ],
    };
    // Comes after the download on purpose: the copy on the device doesn't hold this page, and
    // neither does the map of places. Its id is known from the reply to the answer before it.
    await demo.control({ lessonPage: { activity: FOG, added, before: 'Which way is north?' } });
    await session.begin(false);
    const { newpageid } = await send('Sounds in the fog', choice('Sounds in the fog', 1));
    await session.readPage(newpageid);
    // Place 0, so "True". The choice() helper can't be used, because the title isn't in the map.
    await session.process(newpageid, { answerid: String(newpageid * 10) });
    CoreApp.instance.setForceOffline(true);
    const last = await send('Which way is north?', choice('Which way is north?', 0));
    // Now the device judges by its older copy. The answer on the page it doesn't know still
    // counts, hence 3 of 3, and the lesson goes on to a page instead of ending.
    expect([last.newpageid, last.ongoingscore]).toEqual([places.get('What to put on'), '3 of 3 answers right so far']);
    CoreApp.instance.setForceOffline(false);
    expect(await AddonModLessonSync.instance.sync(lesson.id)).toEqual({ updated: true, warnings: [] });
    expect(await countOnSite()).toBe(3);
  });

  it('goes on at the next page when the teacher deletes the question that one answers', async () => {
    await open(KNOTS);
    await session.begin(false);
    await session.readPage(places.get('Red and green')!);
    // The learner has the question open while it is deleted. Its id stays in the map, so it can
    // still be answered and read below.
    await demo.control({ lessonPage: { activity: KNOTS, deleted: 'Red and green' } });
    const { newpageid, feedback } = await send('Red and green', choice('Red and green', 0));
    expect([newpageid, feedback]).toEqual([places.get('Explain it'), expect.stringContaining('no longer exists')]);
    // Reading the deleted page leads to the same next page as answering it did, so the learner
    // isn't stuck on either way.
    expect((await session.readPage(places.get('Red and green')!)).newpageid).toBe(newpageid);
  });

  // Two pages with buttons are deleted, one while the device is online and one while its visit
  // waits to be sent. Neither can be counted any more, and neither may hold up the answer that
  // can.
  it('leaves nothing behind of a page that only led on and was deleted', async () => {
    await open(FOG);
    await download();
    await session.begin(false);
    await session.readPage(places.get('Back to the oars')!);
    await demo.control({ lessonPage: { activity: FOG, deleted: 'Back to the oars' } });
    await send('Back to the oars', { jumpto: '0' });

    CoreApp.instance.setForceOffline(true);
    await session.open(COURSE, lesson.id);
    await session.begin(true);
    await send('Land', { jumpto: '0' });
    await send('Which way is north?', choice('Which way is north?', 0));
    await session.finish(false);
    CoreApp.instance.setForceOffline(false);
    await demo.control({ lessonPage: { activity: FOG, deleted: 'Land' } });
    expect(await AddonModLessonSync.instance.sync(lesson.id)).toEqual({ updated: true, warnings: [] });
    // The one try is the answer about north; visits to pages with buttons aren't tries.
    expect([await countOnSite(), await finishedOnSite()]).toEqual([1, 1]);
    expect(await describeUnsentWork(CoreSites.instance.getCurrentSiteId())).toBe('');
  });

  // The device may hold an old idea of the retake that was removed. It either learns of that
  // before it goes offline, or plays on believing that the first retake is done.
  it.each([
    { what: 'and the device has heard of it', isKnown: true },
    { what: 'while the learner was on a train', isKnown: false },
  ])('that a teacher has deleted can be repeated without a network, $what', async ({ isKnown }) => {
    await open(FOG);
    await download();
    await session.begin(false);
    await send('Which way is north?', choice('Which way is north?', 0));
    if (!isKnown) {
      await session.finish(false);
      // What the device remembers of the retake is cleared some time after finishing returns, so
      // this waits for it. Removing the retake earlier would test another state.
      await eventually(async () => expect(await AddonModLessonOffline.instance.recall(lesson.id, 0)).toBeUndefined());
    }
    await demo.control({ removeLessonAttempt: { username: 'student', activity: FOG } });
    if (isKnown) {
      // These fresh reads are how the device hears that the retake is gone.
      await AddonModLesson.instance.getAccessInformation(lesson, FRESH);
      await AddonModLesson.instance.getStartTime(lesson, FRESH);
    }
    CoreApp.instance.setForceOffline(true);
    await session.open(COURSE, lesson.id);
    await session.begin(true);
    await send('Sounds in the fog', choice('Sounds in the fog', 1));
    await send('Which way is north?', choice('Which way is north?', 0));
    await session.finish(false);
    CoreApp.instance.setForceOffline(false);
    expect(await AddonModLessonSync.instance.sync(lesson.id)).toEqual({ updated: true, warnings: [] });
    // Two tries, both given offline: the earlier answer about north went with the removed retake.
    // The count looks at retake 0, whose number is free again on the site, whatever number the
    // device had in mind.
    expect([await countOnSite(), await finishedOnSite()]).toEqual([2, 1]);
  });

  it('that the site has closed meanwhile is kept for the learner to read, with all choices, and can be sent later', async () => {
    await open(FOG);
    await download();
    CoreApp.instance.setForceOffline(true);
    await session.open(COURSE, lesson.id);
    await session.begin(false);
    await send('Which way is north?', choice('Which way is north?', 0));
    await session.finish(false);
    CoreApp.instance.setForceOffline(false);
    // A closing time long past; setting it to null below opens the lesson again. The work was
    // finished while the device was offline, so the site refuses it only at the sync.
    await demo.control({ activity: { id: FOG, settings: { closes: 1 } } });
    const { warnings } = await AddonModLessonSync.instance.sync(lesson.id);
    expect(warnings).toEqual([expect.stringContaining('This lesson closed on')]);
    const words = (await getRefusedWork()).flatMap(({ entry }) => entry.about.written);
    // The kept work has to make sense to a reader, so it holds the question and the wording of
    // choices rather than their ids.
    expect(words.join()).toMatch(/Which way is north.*lid of the box/);

    await demo.control({ activity: { id: FOG, settings: { closes: null } } });
    // Being refused didn't use up the work: the same retake goes out once the site takes it again.
    expect(await AddonModLessonSync.instance.syncNow(lesson.id)).toEqual({ updated: true, warnings: [] });
    expect([await countOnSite(), await finishedOnSite()]).toEqual([1, 1]);
  });

  it('keeps the words that were written when it went on elsewhere, and says so once', async () => {
    await open(FOG);
    await download();
    CoreApp.instance.setForceOffline(true);
    await session.open(COURSE, lesson.id);
    await session.begin(false);
    await send('Which way is north?', choice('Which way is north?', 0));
    await send('Sounds in the fog', choice('Sounds in the fog', 1));
    await send('Log book', { 'answer[text]': '<p>Buy a horn.</p>', 'answer[format]': '1' });
    CoreApp.instance.setForceOffline(false);

    // Another device.
    await AddonModLesson.instance.launchRetake(lesson);
    // Calls the service directly, past the session. The site then has a retake that went on, while
    // the device still holds its own answers and knows nothing of this.
    await AddonModLesson.instance.processPage(lesson, places.get('Signals')!, { jumpto: '0' });
    await AddonModLesson.instance.processPage(lesson, places.get('Land')!, { jumpto: '-9' });
    const { warnings } = await AddonModLessonSync.instance.sync(lesson.id);
    // One warning for three waiting answers. They aren't mixed into the other retake, so the site
    // counts 0, and the essay can still be read among the refused work.
    expect(warnings).toEqual([expect.stringContaining('continued this attempt on another device')]);
    expect((await getRefusedWork()).flatMap(({ entry }) => entry.about.written)).toContain('<p>Buy a horn.</p>');
    expect(await countOnSite()).toBe(0);
  });

  it('behind a password waits on the device until that is known again', async () => {
    await open(LIGHTS, 'lantern');
    await download();
    CoreApp.instance.setForceOffline(true);
    await session.open(COURSE, lesson.id);
    await session.begin(false);
    expect(session.endTime).toBeGreaterThan(0);
    await send('Red and green', choice('Red and green', 0));
    CoreApp.instance.setForceOffline(false);
    // Looks at the path and query of the requests so far: the password must not become part of an
    // address.
    const requests = (await demo.requests()).map(({ path, query }) => path + JSON.stringify(query));
    expect(requests.join()).not.toContain('lantern');
    expect(await AddonModLessonSync.instance.sync(lesson.id)).toEqual({ updated: true, warnings: [] });
    expect(await countOnSite()).toBe(1);
  });

  // The retake is left without finishing it, and the index screen has to say what can be done now.
  // That depends on the lesson: one offers a button to start, the other none.
  it.each([
    { what: 'begins again where its time may start anew', cmId: KNOTS, shown: /to start again/ },
    {
      what: 'is over where it can be taken only once',
      cmId: LIGHTS,
      password: 'lantern',
      shown: /You can't continue it/,
    },
  ])('that was left while its time ran $what', async ({ cmId, password, shown }) => {
    await open(cmId, password);
    await session.begin(false);
    await send('Red and green', choice('Red and green', 0));
    const module = await CoreCourse.instance.getModule(cmId, COURSE);
    const fixture = TestBed.createComponent(AddonModLessonIndexComponent);
    fixture.componentRef.setInput('module', module);
    fixture.componentRef.setInput('courseId', COURSE);
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    const words = (): string => fixture.nativeElement.textContent;
    await eventually(() => expect(words()).toMatch(shown));
    expect(words()).toContain('You left this lesson before its time was up');
    // elements() looks once and doesn't wait, so the text has to be there first. Otherwise an
    // empty screen would pass for one without a button.
    expect(page.getByRole('button', { name: /Start|Continue/ }).elements()).toHaveLength(cmId === KNOTS ? 1 : 0);
  });

  describe('on the screen', () => {
    // Exact, so that a button whose name merely contains these words isn't pressed instead.
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
    const shows = (words: string | RegExp) => eventually(() => expect(document.body.textContent).toMatch(words));
    const play = () => openPages(`/home/lesson-player/${lesson.id};courseId=${COURSE}`);
    async function choose(answer: string): Promise<void> {
      await page.getByRole('radio', { name: answer }).click();
      await press('Submit');
    }
    // Searches the whole request as text, so the name is found wherever it stands in it. It counts
    // requests, not calls within one.
    const countCalls = async (name: string): Promise<number> =>
      (await demo.requests()).filter((request) => JSON.stringify(request).includes(name)).length;

    it('ends once when its time runs out while the end is on its way', async () => {
      await demo.control({ activity: { id: KNOTS, settings: { defaultFeedback: null } } });
      await open(KNOTS);
      const fixture = await play();
      await choose('Straight towards you');
      await press('Continue');
      await page.getByRole('textbox').fill('So that they miss each other.');
      const timer: CoreTimerComponent = fixture.debugElement.query(By.directive(CoreTimerComponent)).componentInstance;
      // Half a second keeps the end on its way long enough for the timer to run out in the
      // meantime.
      await demo.control({ faults: [{ kind: 'slow', function: 'mod_lesson_finish_attempt', delay: 500 }] });
      await press('Submit');
      await eventually(async () => expect(await countCalls('mod_lesson_finish_attempt')).toBe(1));
      // Tells the player that time is up without waiting for the real clock. The request before it
      // was seen to arrive, so this surely falls between request and reply; a second end would
      // show as a count of 2.
      timer.finished.emit();
      await shows('You have reached the end of the lesson');
      expect(await countCalls('mod_lesson_finish_attempt')).toBe(1);
    });

    it('begins for nobody who has left before the site had answered', async () => {
      await open(KNOTS);
      await demo.control({
        faults: [{ kind: 'slow', function: 'mod_lesson_get_lesson_access_information', delay: 500 }],
      });
      const fixture = await play();
      const player = openPage<AddonModLessonPlayerPage>(fixture);
      fixture.destroy();
      // Reached by brackets because start isn't public. Waiting for it makes sure that the slow
      // reply had its chance to launch a retake before the calls are counted.
      await player['start']();
      expect(await countCalls('mod_lesson_launch_attempt')).toBe(0);
    });

    it('counts what was chosen when its time ran out', async () => {
      await open(KNOTS);
      const fixture = await play();
      // Chosen but not submitted: the player itself has to send it when the time is up, and to do
      // so before it finishes the retake.
      await page.getByRole('radio', { name: 'Straight towards you' }).click();
      const timer: CoreTimerComponent = fixture.debugElement.query(By.directive(CoreTimerComponent)).componentInstance;
      timer.finished.emit();
      await shows(/Time is up!.*Right answers: 1/);
      expect([await countOnSite(), await finishedOnSite()]).toEqual([1, 1]);
    });

    it('keeps the answer that was left in it while it can’t go on', async () => {
      await open(FOG);
      const site = await CoreSites.instance.getSite();
      // An answer left over from an earlier visit, stored under the id of the lesson. It is
      // written before the site starts to refuse, and compared word for word at the end.
      const [name, left] = [`AddonModLessonAnswer#${lesson.id}`, '{"retake":0,"pageId":1,"values":{}}'];
      await site.setLocalSiteConfig(name, left);
      await demo.control({ faults: [{ kind: 'refuse', times: 99 }] });
      const fixture = await play();
      await shows('Try again');
      // Leaving the player must not overwrite or clear what was stored, since the lesson never got
      // as far as showing the answer again.
      fixture.destroy();
      expect(await site.getLocalSiteConfig(name, '')).toBe(left);
    });

    it('doesn’t call an answer late when only the next page was', async () => {
      const answers = ['Port', 'Starboard'].map((answer) => ({ answer, jump: 'next' }));
      const added = { kind: 'truefalse', title: 'Sides', contents: '<p>Which is red?</p>', answers };
      await demo.control({ activity: { id: KNOTS, settings: { defaultFeedback: null } } });
      // Added before the lesson is opened, so the player starts with this page and has another one
      // to read after it.
      await demo.control({ lessonPage: { activity: KNOTS, added, before: 'Red and green' } });
      await open(KNOTS);
      const fixture = await play();
      await page.getByRole('radio', { name: 'Port' }).click();
      const timer: CoreTimerComponent = fixture.debugElement.query(By.directive(CoreTimerComponent)).componentInstance;
      // The fault concerns reading pages, not taking answers. The answer itself is counted, so
      // nothing may land among the refused work.
      await demo.control({ faults: [{ kind: 'refuse', function: 'mod_lesson_get_page_data', times: 0 }] });
      timer.finished.emit();
      await shows(/Time is up!.*Right answers: 1/);
      expect(await getRefusedWork()).toEqual([]);
    });

    it('reaches the site as soon as that is there again, and ends with its words', async () => {
      await open(FOG);
      await play();
      await press('Stop and listen');
      await shows('a horn always sounds');
      // From here the answer is judged on the device. There is no call to sync below: going on
      // with the network back has to be enough to send it.
      CoreApp.instance.setForceOffline(true);
      await choose('False');
      await shows('wait for the second one');
      CoreApp.instance.setForceOffline(false);
      await press('Continue');
      // Sending isn't tied to what the screen shows, so the count is asked for until it is right.
      await eventually(async () => expect(await countOnSite()).toBe(1));

      await press('Lesson menu');
      await page.getByRole('button', { name: 'Land' }).click();
      await press('Tie up the boat');
      // Nothing can be added any more.
      await press('Lesson menu');
      await shows('foghorn.wav');
      // The attached file shown above proves that the menu is open, so the missing button means
      // that its pages can't be reached after the end.
      expect(page.getByRole('button', { name: 'Back to the oars' }).elements()).toHaveLength(0);
      await press('Close');
      // Only the site offers that.
      await press('Review lesson');
      await shows('a horn always sounds');
    });
  });
});
