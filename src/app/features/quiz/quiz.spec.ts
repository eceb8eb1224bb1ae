/*
 * Runs the quiz feature in a real browser against a demo site, whose clock, activities and
 * failures the tests control. Most tests begin an attempt directly through the services, change
 * something on the site or on the device, and then look at both sides: what the site holds, read
 * past the cache, and what still waits on the device or was refused. Some open the player as a
 * user would, others drive the session, the automatic saving or the summary alone. The variables
 * `demo`, `quiz` and `attempt` are shared by the helpers, so `open` or `begin` has to run before
 * them.
 */
import { Component, ElementRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';
import { page, userEvent } from 'vitest/browser';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { CoreQuestionAnswers, CoreQuestionOffline } from '@/features/question';
import { CoreQuestionModule } from '@/features/question/question.module';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { getRefusedWork } from '@/services/sync/refused-work';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreFile, CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert, chooseFile } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonModQuizAutoSave } from './pages/player/auto-save';
import { AddonModQuizPageAnswers } from './pages/player/page-answers';
import { AddonModQuizSession } from './pages/player/session';
import { summarizeReview } from './pages/review/summary';
import { AddonModQuizModule } from './quiz.module';
import { AddonModQuizAccessRules } from './services/access-rule-delegate';
import { forgetPreflightData, rememberPreflightData } from './services/preflight-memory';
import { AddonModQuiz } from './services/quiz';
import { AddonModQuizOffline } from './services/quiz-offline';
import type {
  AddonModQuizAttempt,
  AddonModQuizPreflightData,
  AddonModQuizQuiz,
  AddonModQuizReview,
} from './services/quiz-records';
import { AddonModQuizSync } from './services/quiz-sync';

const COURSE = 20;
/**
 * These are ids of course modules, as `getQuiz` and the activity settings of the demo site take
 * them. The quiz has an id of its own, which is read from `quiz.id`.
 */
const TIDES = 2160;
const LICENCE = 2161;
const ISLAND = 2162;
const TRIES = 2163;
const CLOCK = 2166;
const NIGHT_WATCH = 2168;
const HELM = 2169;

/**
 * A place to be while the player is left. Its heading also lets it serve as the form of an access
 * rule.
 */
@Component({ template: '<h1>Elsewhere</h1>' })
class ElsewhereComponent {}

describe('a quiz', () => {
  setUpClient(
    withFeatures(CoreQuestionModule, AddonModQuizModule),
    ...providePages([
      {
        path: 'home',
        children: [
          {
            path: 'player/:quizId',
            // The page is imported when the route is opened, as in the routes of the app.
            loadComponent: async () => (await import('./pages/player/player')).AddonModQuizPlayerPage,
          },
          { path: 'elsewhere/:place', component: ElsewhereComponent },
          {
            path: 'review/:attemptId',
            loadComponent: async () => (await import('./pages/review/review')).AddonModQuizReviewPage,
          },
        ],
      },
    ]),
  );

  // Filled anew by `open` and `begin`. The helpers read them when they are called, so a test that
  // switches to another quiz halfway takes the helpers along.
  let demo: DemoSite;
  let quiz: AddonModQuizQuiz;
  let attempt: AddonModQuizAttempt;

  // Signing in comes before the quiz is read, because the services work on the current site.
  async function open(cmId: number): Promise<void> {
    demo = demoSite();
    await signIn(demo);
    quiz = await AddonModQuiz.instance.getQuiz(COURSE, cmId);
  }

  // Begins the attempt past the player. What the access rules would have asked for is therefore
  // remembered here by hand, under the quiz and the site.
  async function begin(cmId = TIDES, preflight: AddonModQuizPreflightData = {}): Promise<void> {
    await open(cmId);
    attempt = await AddonModQuiz.instance.startAttempt(quiz.id, preflight);
    rememberPreflightData(quiz.id, CoreSites.instance.getCurrentSiteId(), preflight);
  }

  // The last attempt in the list, asked from the site itself: a cached copy would only show what
  // the device believes. It throws when the site can't be reached or there is no attempt.
  const onSite = async () =>
    (await AddonModQuiz.instance.getUserAttempts(quiz.id, { readingStrategy: ReadingStrategy.OnlyNetwork })).at(-1)!;

  /** What the fields of a question are called. */
  const fields = (slot: number, own: Record<string, string | number>): CoreQuestionAnswers =>
    Object.fromEntries(
      Object.entries(own).map(([name, value]) => [`q${attempt.uniqueid}:${slot}_${name}`, `${value}`]),
    );

  // Looks at page 0 only, and without any preflight data. It suits quizzes that ask for none; a
  // slot on another page isn't found, and the call throws.
  async function htmlOnSite(slot: number): Promise<string> {
    const { questions } = await AddonModQuiz.instance.getAttemptData(
      attempt.id,
      0,
      {},
      { readingStrategy: ReadingStrategy.OnlyNetwork },
    );
    return questions.find((question) => question.slot === slot)!.html!;
  }

  // Stands for another device: the last argument sends the answers straight to the site, past what
  // this device keeps.
  const answerElsewhere = (answers: CoreQuestionAnswers, finish = false) =>
    AddonModQuiz.instance.processAttempt(quiz, attempt, answers, {}, finish, false, false);

  // Functions, because the names of the fields contain the unique id that an attempt has only once
  // it began. With the id 7 this gives `q7:2_:sequencecheck` with '1' and `q7:2_answer` with
  // 'moon'. The sequence check tells the site which state of the question the answer was written
  // for.
  const MOON = () => fields(2, { ':sequencecheck': 1, answer: 'moon' });
  const PERIOD = () => fields(3, { ':sequencecheck': 1, answer: 1 });

  describe('whose answers wait on the device', () => {
    it('gets those that still fit its questions, and says that others were lost', async () => {
      await begin();
      await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, { ...MOON(), ...PERIOD() }, { finish: true });
      // This moves question 2 on, so the kept answer with its check of 1 no longer fits. Question
      // 3 wasn't touched, and the answer to it must still get through.
      await answerElsewhere(fields(2, { ':sequencecheck': 1, answer: 'the sun' }));

      const { warnings } = await AddonModQuizSync.instance.sync(quiz.id);
      expect(warnings).toEqual([expect.stringContaining('The attempt was not finished')]);
      // Whoever wasn't there at that moment still learns it.
      expect(await AddonModQuizSync.instance.getSyncWarnings(quiz.id)).toEqual(warnings);
      // The device had asked to finish, but an attempt isn't closed while one of its answers was
      // turned away.
      expect((await onSite()).state).toBe('inprogress');
      expect(await htmlOnSite(2)).toContain('value="the sun"');
      // The lost answer isn't thrown away: it stays readable among the refused work, although the
      // attempt itself no longer waits.
      expect(await getRefusedWork()).toMatchObject([{ entry: { about: { written: ['moon'] } } }]);
      expect(await htmlOnSite(3)).toMatch(/value="1"[^>]* checked/);
      expect(await AddonModQuizOffline.instance.getAttempts()).toEqual([]);
    });

    it('says nothing when they had arrived, though nobody told', async () => {
      await begin();
      await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, { ...MOON(), ...PERIOD() }, { finish: true });
      // With a lost call the site does its work and only the reply goes missing. The first
      // synchronisation therefore fails, while the attempt is already closed.
      await demo.control({ faults: [{ kind: 'lost', function: 'mod_quiz_process_attempt', times: 1 }] });
      await expect(AddonModQuizSync.instance.sync(quiz.id)).rejects.toThrow();

      // The second one finds a finished attempt and has to recognise its own answers there. Taking
      // it for one finished elsewhere would warn of answers that were never lost.
      expect((await AddonModQuizSync.instance.sync(quiz.id)).warnings).toEqual([]);
      expect(await onSite()).toMatchObject({ state: 'finished', sumgrades: 3 });
    });

    it('gets what was changed after they had arrived without a word', async () => {
      await begin();
      await demo.control({ faults: [{ kind: 'lost', function: 'mod_quiz_process_attempt', times: 1 }] });
      // The site now has 'sun', and question 2 has moved on, but this device never heard of it.
      await expect(answerElsewhere(fields(2, { ':sequencecheck': 1, answer: 'sun' }))).rejects.toThrow();
      // Still written for check 1, like an answer that another device has overtaken. Here the
      // newer state comes from the device's own call, so the change must go through without a
      // warning.
      await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, MOON());

      expect((await AddonModQuizSync.instance.sync(quiz.id)).warnings).toEqual([]);
      expect(await htmlOnSite(2)).toContain('value="moon"');
    });

    it('keeps the pictures in a text that was changed on the device, though the site has emptied their old place', async () => {
      await begin();
      const text = `<img src="${demo.url}/draftfile.php/3/user/draft/1/crab.png"> Two crabs.`;
      // The text points into draft area 1, and so does its item id. The site no longer has the
      // picture there, so both must be replaced before the answer is sent.
      const own = fields(13, { ':sequencecheck': 1, answer: text, answerformat: 1, 'answer:itemid': 1 });
      await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, own);
      expect((await AddonModQuizSync.instance.sync(quiz.id)).warnings).toEqual([]);

      const calls = (await demo.requests()).flatMap(({ functions }) => functions);
      // Several calls may be in the log; the last one that processed the attempt is the one made
      // by the synchronisation.
      const { data } = calls.findLast(({ name }) => name === 'mod_quiz_process_attempt')!.args as {
        data: Record<string, { name: string; value: string }>;
      };
      // Compares only the end of the name, since its beginning depends on the attempt.
      const valueOf = (field: string) => Object.values(data).find(({ name }) => name.endsWith(field))?.value;
      // The address of the draft file has to become the placeholder that the site resolves by
      // itself, and the item id must name a new area instead of 1.
      expect(valueOf('_answer')).toContain('"@@PLUGINFILE@@/crab.png"');
      expect(Number(valueOf(':itemid'))).toBeGreaterThan(1);
    });

    it('says so when they come too late', async () => {
      await begin();
      await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, MOON());
      // Finishes the attempt without any answers, so what the device holds has no place to go any
      // more.
      await answerElsewhere({}, true);
      const { warnings } = await AddonModQuizSync.instance.sync(quiz.id);
      expect(warnings).toEqual([expect.stringContaining('already finished on the site')]);

      // The second half goes on with another quiz. As the shared variables are replaced, `fields`
      // and `onSite` now speak of the new attempt.
      quiz = await AddonModQuiz.instance.getQuiz(COURSE, CLOCK);
      attempt = await AddonModQuiz.instance.startAttempt(quiz.id, {});
      const answers = fields(1, { ':sequencecheck': 1, answer: 'moon' });
      await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, answers, { finish: true });
      // Moves the clock of the site beyond the end of the attempt. The answers were written in
      // time, but they arrive after it.
      await demo.control({ advance: 150 });
      expect((await AddonModQuizSync.instance.sync(quiz.id)).warnings).toEqual([expect.stringContaining('too late')]);
      expect((await onSite()).state).toBe('finished');
    });
  });

  it('is begun once, though the first look at it failed', async () => {
    await open(CLOCK);
    // Beginning the attempt works, but reading its end time right after that is refused. The
    // number leaves room for repeated calls; the faults are cleared before the second try.
    await demo.control({
      faults: [{ kind: 'refuse', function: 'mod_quiz_get_attempt_access_information', times: 20 }],
    });
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    const start = page.getByRole('button', { name: 'Start attempt' });
    await start.click();
    await answerAlert('OK');
    await demo.control({ clearFaults: true });
    // The second click must go on with the attempt that the first one began: `begin` in the
    // session remembers it as soon as the site has answered. Otherwise the site would count two.
    await start.click();
    await expect.element(page.getByRole('heading', { name: 'Question 1' })).toBeVisible();
    // The next start of the app finds it, too.
    expect(await AddonModQuiz.instance.getUserAttempts(quiz.id, {})).toHaveLength(1);
  });

  it('begins nothing when its form is closed, and asks for its password once', async () => {
    await open(NIGHT_WATCH);
    const address = `/home/player/${quiz.id}?courseId=${COURSE}`;
    await openPages(address);
    // Closing the form must leave the site untouched. The number 1 at the end of the test shows
    // that no attempt was begun here.
    await page.getByRole('button', { name: 'Close' }).click();
    await page.getByRole('button', { name: 'Start attempt' }).click();
    await userEvent.type(page.getByRole('textbox', { name: 'Quiz password' }), 'anchor{Enter}');
    const question = page.getByRole('heading', { name: 'Question 1' });
    await expect.element(question).toBeVisible();
    // Without a network the quiz knows of it, too.
    const known = () => AddonModQuiz.instance.getUserAttempts(quiz.id, { readingStrategy: ReadingStrategy.OnlyCache });
    // Reads the cache alone. It is asked repeatedly, because the copy may be written only after
    // the question has appeared.
    await eventually(async () => expect(await known()).toHaveLength(1));

    const router = TestBed.inject(Router);
    // Leaves the player and opens the same address again. The password isn't typed a second time,
    // so the question appears only if it was remembered.
    await router.navigateByUrl('/home/elsewhere/1', { replaceUrl: true });
    await router.navigateByUrl(address);
    // The page that was left may still be in the document for a moment, hence the last heading.
    await expect.element(question.last()).toBeVisible();
    expect((await onSite()).attempt).toBe(1);
  });

  it('asks again when the user began before a rule had shown its question', async () => {
    await open(HELM);
    // A rule whose form is only a heading: it adds nothing to the preflight data, however often
    // the user starts.
    AddonModQuizAccessRules.instance.registerHandler({
      name: 'quizaccess_boat',
      isEnabled: () => true,
      getPreflightComponent: () => ElsewhereComponent,
    });
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    const rule = page.getByRole('heading', { name: 'Elsewhere' });
    await expect.element(rule).toBeVisible();
    await page.getByRole('button', { name: 'Start attempt' }).click();
    await answerAlert('OK');
    // After the message the form must be there again; without it the user would have no way to go
    // on.
    await expect.element(rule).toBeVisible();
  });

  it('doesn’t begin anew when the attempt of the page is over, also after a reload', async () => {
    await begin();
    await answerElsewhere({}, true);
    // Zero means that no attempt was over when the next one was asked for. `load` compares it with
    // the newest attempt by `??`, which lets a 0 count as given, so a closed attempt with another
    // id makes it answer false.
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}&lastClosedId=0`);
    await answerAlert('OK');
    // The newest attempt is still the old one, so opening the page has begun no other.
    expect((await onSite()).id).toBe(attempt.id);
  });

  it('that is closed to the user meanwhile shows what they wrote, and gets it when it opens again', async () => {
    await begin();
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, { ...MOON(), ...PERIOD() });
    // Hides the quiz while answers wait. The refusal concerns the whole activity, not a single
    // answer.
    await demo.control({ activity: { id: TIDES, visible: false } });
    const reason = expect.stringContaining('hidden') as string;
    expect(await AddonModQuizSync.instance.sync(quiz.id)).toEqual({ updated: false, warnings: [reason] });
    // The reason is told once. Later synchronisations stay silent, or the user would be disturbed
    // again and again by the same message.
    expect((await AddonModQuizSync.instance.sync(quiz.id)).warnings).toEqual([]);
    // Only the text counts as something written: the choice made in question 3 isn't listed.
    expect(await getRefusedWork()).toMatchObject([
      { entry: { refusal: reason, about: { courseId: COURSE, written: ['moon'] } } },
    ]);

    await demo.control({ activity: { id: TIDES, visible: true } });
    // Being refused didn't remove the answers from the device. Now they are sent, and the entry
    // for the user disappears by itself.
    await AddonModQuizSync.instance.sync(quiz.id);
    expect(await getRefusedWork()).toEqual([]);
    expect(await htmlOnSite(2)).toContain('value="moon"');
  });

  it('that is closed to the user forgets what they wrote only when they have discarded it', async () => {
    await begin();
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, MOON());
    await demo.control({ activity: { id: TIDES, deleted: true } });
    await AddonModQuizSync.instance.sync(quiz.id);
    // The second run makes sure that a repeated refusal doesn't quietly remove what the first one
    // kept.
    await AddonModQuizSync.instance.sync(quiz.id);
    expect(await AddonModQuizOffline.instance.getAttempts()).toHaveLength(1);

    // Does what the user would do in the list of refused work: removes the entry through the
    // outbox it came from. It expects that there is at least one.
    const discard = async (): Promise<void> => {
      const [{ outbox, entry }] = await getRefusedWork();
      await outbox.remove(entry);
    };
    await discard();
    // They write on before that is noticed.
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, PERIOD());
    // The permission to discard covered what was shown at that time. The answer written afterwards
    // must survive this run.
    await AddonModQuizSync.instance.sync(quiz.id);
    expect(await AddonModQuizOffline.instance.getAttempts()).toHaveLength(1);

    await discard();
    // Now nothing new was written since the entry was discarded, so this run may clear the device.
    await AddonModQuizSync.instance.sync(quiz.id);
    expect(await AddonModQuizOffline.instance.getAttempts()).toEqual([]);
  });

  it('whose time runs out while the user is elsewhere is handed in, and closes nothing there', async () => {
    await begin(LICENCE, { quizpassword: 'kelp' });
    await openPages('/home/elsewhere/1');
    const pages = TestBed.inject(NavController);
    // Going forward leaves the earlier page in the stack. The same holds for the player in the
    // next step: it stays alive underneath and must notice by itself that its time ends.
    await pages.navigateForward(`/home/player/${quiz.id}?courseId=${COURSE}`);
    await userEvent.type(page.getByRole('textbox').first(), 'moon');
    await pages.navigateForward('/home/elsewhere/2');
    await demo.control({ advance: 602 });
    // The clock of the site was moved by the same 602 seconds in the line before. Both have to
    // agree, or the device would go on counting while the site is past the end. Without fake
    // timers only the date is changed, and timeouts keep running in real time.
    vi.setSystemTime(Date.now() + 602_000);
    // Gives the device its real date back, even when the test fails; later tests would otherwise
    // run ten minutes ahead.
    onTestFinished(() => void vi.useRealTimers());
    await eventually(async () => expect(await onSite()).toMatchObject({ state: 'finished', sumgrades: 1 }));

    const router = TestBed.inject(Router);
    // The end of the attempt must not take the user away from the page they are on.
    expect(router.url).toBe('/home/elsewhere/2');
    // One step back leads to the first page: the finished player is no longer in between.
    pages.back();
    await eventually(() => expect(router.url).toBe('/home/elsewhere/1'));
  });

  it('whose time runs out takes back what it was asking', async () => {
    await begin(LICENCE, { quizpassword: 'kelp' });
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    await expect.element(page.getByRole('textbox').first()).toBeVisible();
    // Deliberately not awaited, because nobody answers the question; it is settled only when the
    // time ends. `promiseWorks` turns the rejection into false.
    const agreed = promiseWorks(CoreDomUtils.instance.showConfirm('Submit all?'));
    await expect.element(page.getByText('Submit all?')).toBeVisible();
    await demo.control({ advance: 602 });
    vi.setSystemTime(Date.now() + 602_000);
    onTestFinished(() => void vi.useRealTimers());
    // The open question counts as declined. If it stayed, it would ask about an attempt that is
    // already handed in.
    expect(await agreed).toBe(false);
    await eventually(async () => expect((await onSite()).state).toBe('finished'));
  });

  it('gets the time that a teacher adds while it runs', async () => {
    await begin(CLOCK);
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    await expect.element(page.getByText(/^00:\d\d$/).first()).toBeVisible();
    // The limit becomes 900 seconds, and 61 of them have passed at once: at most 839 are left,
    // which is 13:59. The display may run for some seconds before it is read, therefore the
    // seconds are left open below.
    await demo.control({ activity: { id: CLOCK, settings: { timeLimit: 900 } }, advance: 61 });
    vi.setSystemTime(Date.now() + 61_000);
    onTestFinished(() => void vi.useRealTimers());
    await expect.element(page.getByText(/^13:\d\d$/).first()).toBeVisible();
  });

  it('has what didn’t arrive when the user left, once they are back', async () => {
    await begin();
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    // Only the automatic saving fails; reading the attempt still works, so the page itself stays
    // usable.
    await demo.control({ faults: [{ kind: 'refuse', function: 'mod_quiz_save_attempt', times: 1000 }] });
    await userEvent.type(page.getByRole('textbox').first(), 'moon');
    const pages = TestBed.inject(NavController);
    await pages.navigateForward('/home/elsewhere/1');
    const wasTried = async () =>
      (await demo.requests()).some(({ functions }) => functions.some(({ name }) => name.endsWith('save_attempt')));
    // Waits until a saving was really attempted and refused. If the faults were cleared earlier,
    // the first try could succeed, and coming back would prove nothing.
    await eventually(async () => expect(await wasTried()).toBe(true));
    await demo.control({ clearFaults: true });
    expect(await htmlOnSite(2)).not.toContain('moon');
    // Nothing is typed after this: returning to the page alone has to bring the answer to the
    // site.
    pages.back();
    await eventually(async () => expect(await htmlOnSite(2)).toContain('value="moon"'));
  });

  it('leaves alone what was answered on another device', async () => {
    await begin();
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    await userEvent.type(page.getByRole('textbox').first(), 'moon');
    // The page was loaded before this answer, so it still shows question 3 as unanswered and holds
    // an outdated check for it.
    await answerElsewhere(PERIOD());
    // Sends the page. The new answer to question 2 must arrive, while the stale, empty state of
    // question 3 must not replace what the other device has given.
    await page.getByRole('button', { name: 'Next' }).first().click();
    await expect.element(page.getByRole('heading', { name: 'Question 5' })).toBeVisible();
    expect(await htmlOnSite(2)).toContain('value="moon"');
    expect(await htmlOnSite(3)).toMatch(/value="1"[^>]* checked/);
  });

  it('leaves alone what was only saved on another device, too', async () => {
    await begin();
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    await expect.element(page.getByRole('textbox').first()).toBeVisible();
    // Saved but not submitted, as the automatic saving of another device would do it. The open
    // page knows nothing of it and shows an empty field for question 2.
    await AddonModQuiz.instance.saveAttempt(quiz, attempt, MOON(), {}, false);
    await page.getByText('twelve hours').first().click();
    // It is saved by itself when the app goes to the background.
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    // The browser tells of a change of visibility by this event only; the property that the app
    // then reads was replaced in the line before.
    document.dispatchEvent(new Event('visibilitychange'));
    await eventually(async () => expect(await htmlOnSite(3)).toMatch(/ checked/));
    expect(await htmlOnSite(2)).toContain('value="moon"');
    // The page must count as visible again before the test goes on to the next one.
    hidden.mockRestore();

    await page.getByRole('button', { name: 'Next' }).first().click();
    await expect.element(page.getByRole('heading', { name: 'Question 5' })).toBeVisible();
    // Checked a second time, because submitting a page is another call than saving it, and could
    // just as well overwrite the field with the empty one.
    expect(await htmlOnSite(2)).toContain('value="moon"');
  });

  it('shows what was only saved on another device, once the user is back', async () => {
    await begin();
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    const field = page.getByRole('textbox').first();
    await expect.element(field).toBeVisible();
    const pages = TestBed.inject(NavController);
    await pages.navigateForward('/home/elsewhere/1');
    // Happens while the player is hidden under another page, so its field is still empty when the
    // user returns.
    await AddonModQuiz.instance.saveAttempt(quiz, attempt, MOON(), {}, false);
    pages.back();
    // The user is told that something has changed, and only then does the field show the text from
    // the other device.
    await answerAlert('OK');
    await expect.element(field).toHaveValue('moon');
  });

  it('that goes in order goes on where another device has left it', async () => {
    const preflight = { quizpassword: 'kelp' };
    await begin(LICENCE, preflight);
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, fields(1, { ':sequencecheck': 1, answer: 'moon' }));
    // Moves the attempt to its second page on the site, while the device still holds an answer for
    // the first one.
    await AddonModQuiz.instance.viewAttempt(attempt.id, 1, preflight);
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    await expect.element(page.getByRole('heading', { name: 'Question 2' })).toBeVisible();
    // The kept answer no longer waits either: it is dealt with at the opening, not left behind for
    // a page that can't be reached again.
    expect(await AddonModQuizOffline.instance.getAttempts()).toEqual([]);
  });

  it('that was handed in without a network stays so while the site can’t be reached', async () => {
    const preflight = { confirmdatasaved: '1' };
    await begin(ISLAND, preflight);
    // Fills the cache with what the player reads at its start. Afterwards each call is refused,
    // and without these copies the summary couldn't be shown.
    await Promise.all([
      onSite(),
      AddonModQuiz.instance.getQuizAccessInformation(quiz.id, {}),
      AddonModQuiz.instance.getAttemptAccessInformation(quiz.id, attempt.id, {}),
      AddonModQuiz.instance.getAttemptSummary(attempt.id, preflight, {}),
    ]);
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, MOON(), { finish: true });
    // The device still believes in its network.
    await demo.control({ faults: [{ kind: 'refuse', times: 1000 }] });
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    await expect.element(page.getByText('Summary of attempt')).toBeVisible();
    // The attempt was handed in already, as far as the device is concerned. Offering it again
    // would suggest that something is still to be done.
    await expect.element(page.getByRole('button', { name: 'Submit all' })).not.toBeInTheDocument();
    // The wish to finish has to stay with the kept answers, because the site hasn't heard of it
    // yet.
    expect((await AddonModQuizOffline.instance.getAttempt(attempt.id))?.finished).toBe(1);
  });

  /** Opens it over another page, to which it goes back when it is over. */
  async function openOverAnother(): Promise<void> {
    await openPages('/home/elsewhere/1');
    await TestBed.inject(NavController).navigateForward(`/home/player/${quiz.id}?courseId=${COURSE}`);
  }

  async function expectOver(): Promise<void> {
    // Being back on the earlier page is the sign that the player has closed itself.
    await eventually(() => expect(TestBed.inject(Router).url).toBe('/home/elsewhere/1'));
    // No message may be left over: the user should see a normal end, not a failure.
    expect(document.querySelector('ion-alert')).toBeNull();
  }

  it('is handed in once, though the answer to that got lost', async () => {
    await begin(CLOCK);
    await openOverAnother();
    await userEvent.type(page.getByRole('textbox').first(), 'moon');
    await page.getByRole('button', { name: 'Next' }).first().click();
    const end = page.getByRole('button', { name: 'Submit all and finish' }).first();
    await expect.element(end).toBeVisible();
    // The site closes the attempt, but the player only sees a call that failed. It has to find out
    // what became of it instead of reporting an error or handing in a second time.
    await demo.control({ faults: [{ kind: 'lost', function: 'mod_quiz_process_attempt' }] });
    await end.click();
    await answerAlert('OK');
    await expectOver();
    expect((await onSite()).state).toBe('finished');
  });

  it('is over also while the site can’t be asked any more', async () => {
    await begin();
    // Puts a copy of the running attempt into the cache. Without this line the last check couldn't
    // tell a refreshed copy from one that was never there.
    expect((await onSite()).state).toBe('inprogress');
    await answerElsewhere(MOON(), true);
    await demo.control({ faults: [{ kind: 'refuse', times: 1000 }] });
    // Read without a strategy while the site refuses each call, so the state can only come from
    // the device. Finishing must have replaced the older copy.
    expect((await AddonModQuiz.instance.getUserAttempts(quiz.id, {})).at(-1)?.state).toBe('finished');
  });

  it('says nothing of lost answers when its time ends and only the reply to that got lost', async () => {
    await begin(LICENCE, { quizpassword: 'kelp' });
    await openOverAnother();
    await userEvent.type(page.getByRole('textbox').first(), 'moon');
    // The time ends, and the reply to the handing in is lost as well. The answer is on the site,
    // but the player can't know it from the call.
    await demo.control({ advance: 602, faults: [{ kind: 'lost', function: 'mod_quiz_process_attempt' }] });
    vi.setSystemTime(Date.now() + 602_000);
    onTestFinished(() => void vi.useRealTimers());
    await expectOver();
    // The attempt is closed, and its mark shows that the text typed before the end has counted.
    // The empty list of refused work below means that nothing was reported as lost.
    expect(await onSite()).toMatchObject({ state: 'finished', sumgrades: 1 });
    expect(await getRefusedWork()).toEqual([]);
  });

  it('that was finished elsewhere leaves the user what they wrote, to be copied', async () => {
    await begin();
    const report = fields(13, { ':sequencecheck': 1, answer: '<p>Two crabs.</p>', answerformat: 1 });
    const notes = await CoreFile.instance.writeFile('tmp/uploads/1/notes.txt', 'Two crabs.');
    // Files are kept under the full name of their field. It must be the same name that `fields`
    // builds for the answer, or the two wouldn't be brought together.
    await CoreQuestionOffline.instance.keepFiles(`q${attempt.uniqueid}:13_attachments`, [notes]);
    const answers = { ...MOON(), ...report, ...fields(13, { attachments: 77 }) };
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, answers, { finish: true });
    // Question 2 gets the very answer that the device holds, and then the attempt is closed. Only
    // the report and its file are left as something the site doesn't have.
    await answerElsewhere(MOON(), true);
    await AddonModQuizSync.instance.sync(quiz.id);
    // What the site has, needs no copy.
    const about = { courseId: COURSE, cmId: TIDES, written: ['<p>Two crabs.</p>'] };
    expect(await getRefusedWork()).toMatchObject([{ entry: { about }, files: [{ name: 'notes.txt' }] }]);
    // The attempt is no longer waiting to be sent; its remains live on only as refused work.
    expect(await AddonModQuizOffline.instance.getAttempts()).toEqual([]);
  });

  it('that is finished elsewhere while the user writes leaves them their words, too', async () => {
    await begin();
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    // The angle brackets matter: the text is kept as HTML, so they must come out escaped below.
    // Unescaped, `<and>` would be read as a tag and vanish from the copy.
    await userEvent.type(page.getByRole('textbox').first(), 'the moon <and> the sun');
    await answerElsewhere({}, true);
    // The next page is the moment when the player learns that the attempt is over. What is typed
    // on the page has to be put aside before the player gives up.
    await page.getByRole('button', { name: 'Next' }).first().click();
    await answerAlert('OK');
    await eventually(async () =>
      expect(await getRefusedWork()).toMatchObject([
        { entry: { about: { written: ['the moon &lt;and&gt; the sun'] } } },
      ]),
    );
  });

  it('is over also when the answer to its end got lost', async () => {
    await begin();
    const state = async () => (await AddonModQuiz.instance.getUserAttempts(quiz.id, {})).at(-1)?.state;
    expect(await state()).toBe('inprogress');
    await demo.control({ faults: [{ kind: 'lost', function: 'mod_quiz_process_attempt' }] });
    // For the device this call has failed, although the site did as it was told. The cached list
    // with 'inprogress' can't be trusted after such a failure.
    await expect(answerElsewhere({}, true)).rejects.toThrow();
    expect(await state()).toBe('finished');
  });

  it('goes on without a network once it was opened, with a word about other devices', async () => {
    await begin(ISLAND, { confirmdatasaved: '1' });
    const address = `/home/player/${quiz.id}?courseId=${COURSE}`;
    await openPages(address);
    const question = page.getByRole('heading', { name: 'Question 1' });
    await expect.element(question).toBeVisible();
    // The session marks the quiz as synchronised only after the download has worked. Waiting for
    // that time makes sure that the pages are on the device before the network is taken away.
    await eventually(async () => expect(await AddonModQuizSync.instance.getSyncTime(quiz.id)).toBeGreaterThan(0));

    const router = TestBed.inject(Router);
    await router.navigateByUrl('/home/elsewhere/1', { replaceUrl: true });
    await demo.control({ faults: [{ kind: 'refuse', times: 1000 }] });
    // The refusals block the calls, and this makes the app know that it is offline. Both belong to
    // a device without a network.
    CoreApp.instance.setForceOffline(true);
    await router.navigateByUrl(address);
    await expect.element(page.getByText(/last synchronised on/)).toBeVisible();
    await page.getByRole('button', { name: 'Start attempt' }).click();
    // The questions now come from the download, since no call can get through.
    await expect.element(question.last()).toBeVisible();
  });

  it('gets the files that were attached without a network when it is back', async () => {
    const preflight = { confirmdatasaved: '1' };
    await begin(ISLAND, preflight);
    // A session without its page. The fields that `load` and `begin` would fill are set by hand,
    // as far as the methods used here need them.
    const session = new AddonModQuizSession();
    session.quiz.set(quiz);
    session.attempt.set(attempt);
    // The session believes that it is offline, though the network works. That is the situation
    // right after a connection has come back.
    session.offline.set(true);
    Object.assign(session.preflightData, preflight);
    const answers = fields(5, { ':sequencecheck': 1, answer: 'Fog.', answerformat: 1, attachments: 77 });
    const notes = await CoreFile.instance.writeFile('tmp/uploads/1/notes.txt', 'Two crabs.');
    await CoreQuestionOffline.instance.keepFiles(`q${attempt.uniqueid}:5_attachments`, [notes]);

    // `send` first stores the page on the device, because the session is offline. Then `goOnline`
    // finds the network, sends what was kept together with its files, and switches the session
    // back.
    await session.send(answers, false, false);
    expect(session.offline()).toBe(false);
    // Question 5 is the first one on page 2, counted from 0. It is asked from the site, so the
    // file must really have been uploaded.
    expect((await session.readQuestionsOnSite(2))[0].responsefileareas).toMatchObject([
      { area: 'attachments', files: [{ filename: 'notes.txt' }] },
    ]);
    expect(await AddonModQuizOffline.instance.getAttempts()).toEqual([]);
  });

  it('has what was attached on the device at once', async () => {
    await begin();
    // Moves the attempt to page 2 on the site, so that the player opens where files can be
    // attached.
    await AddonModQuiz.instance.viewAttempt(attempt.id, 2, {});
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    // The file is prepared before the click, since the click is what opens the chooser.
    chooseFile('notes.txt');
    await page.getByRole('button', { name: 'Add a file' }).first().click();
    await eventually(async () => {
      // Looks up what the device holds for this attempt and counts the files of those fields. A
      // field without files may give undefined and then counts as none.
      const fields = Object.keys(await CoreQuestionOffline.instance.getAnswers('mod_quiz', attempt.id));
      const kept = await Promise.all(fields.map((field) => CoreQuestionOffline.instance.getFiles(field)));
      expect(kept.flatMap((files = []) => files)).toHaveLength(1);
    });

    // As after a restart.
    await CoreFile.instance.clearTmpFolder();
    const waiting = (await AddonModQuizOffline.instance.getAttempt(attempt.id))!;
    // With the temporary folder cleared, sending works only if the file was copied to a lasting
    // place when it was attached.
    await AddonModQuizSync.instance.sendAttempt(quiz, waiting, {});
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork };
    const { questions } = await AddonModQuiz.instance.getAttemptData(attempt.id, 2, {}, options);
    expect(questions.flatMap(({ responsefileareas = [] }) => responsefileareas)).toContainEqual(
      expect.objectContaining({ files: [expect.objectContaining({ filename: 'notes.txt' })] }),
    );
  });

  describe('with a file that the site doesn’t take', () => {
    // Only paths for uploads answer with 413, the status for content that is too large. The other
    // calls still work, so the answers themselves can arrive.
    const refuseFiles = () => demo.control({ faults: [{ kind: 'status', status: 413, path: 'upload', times: 1000 }] });
    // The file must remain for the user, together with the course and the module it belongs to.
    const expectKept = async (name: string) => {
      const kept = await getRefusedWork();
      expect(kept).toMatchObject([{ entry: { about: { courseId: COURSE, cmId: TIDES } }, files: [{ name }] }]);
    };

    it('gets all other answers from the device, and is over', async () => {
      await begin();
      const report = fields(13, { ':sequencecheck': 1, answer: '<p>Two crabs.</p>', answerformat: 1, attachments: 77 });
      const film = await CoreFile.instance.writeFile('tmp/uploads/1/film.txt', 'Two crabs.');
      await CoreQuestionOffline.instance.keepFiles(`q${attempt.uniqueid}:13_attachments`, [film]);
      await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, { ...MOON(), ...report }, { finish: true });
      await refuseFiles();

      const { warnings } = await AddonModQuizSync.instance.sync(quiz.id);
      // A single warning that names the file: the text of the same question did arrive and isn't
      // mentioned.
      expect(warnings).toEqual([expect.stringMatching(/film.txt.*too large/)]);
      expect((await onSite()).state).toBe('finished');
      const { questions } = await AddonModQuiz.instance.getAttemptReview(attempt.id, {});
      // The review lists the questions in order, so slot 2 stands at index 1 and slot 13 at index
      // 12.
      expect(questions[1].html).toContain('value="moon"');
      expect(questions[12].html).toContain('Two crabs.');
      expect(await AddonModQuizOffline.instance.getAttempts()).toEqual([]);
      await expectKept('film.txt');
    });

    it('goes on to the next page without it', async () => {
      await begin();
      await AddonModQuiz.instance.viewAttempt(attempt.id, 2, {});
      await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
      chooseFile('film.txt');
      await page.getByRole('button', { name: 'Add a file' }).first().click();
      await expect.element(page.getByText('film.txt')).toBeVisible();
      // Set only after the file is visible on the page. From here on an upload fails, as it
      // happens when the page is sent.
      await refuseFiles();
      await page.getByRole('button', { name: 'Next' }).first().click();
      await answerAlert('OK');
      // After the message the player moves on: a file that is refused must not hold the user on
      // the page for the rest of the attempt.
      await expect.element(page.getByRole('heading', { name: 'Question 15' })).toBeVisible();
      await expectKept('film.txt');
    });

    it('lets the user take it out at once', async () => {
      await begin();
      await AddonModQuiz.instance.viewAttempt(attempt.id, 2, {});
      await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
      chooseFile('film.txt');
      await page.getByRole('button', { name: 'Add a file' }).first().click();
      const row = page.getByText('film.txt');
      await expect.element(row).toBeVisible();
      const kept = () => CoreQuestionOffline.instance.getFiles(`q${attempt.uniqueid}:13_attachments`);
      // Waits for the copy on the device. If the file were deleted earlier, an empty list at the
      // end could also mean that it had never been kept.
      await eventually(async () => expect(await kept()).toHaveLength(1));
      await page.getByRole('button', { name: 'Delete' }).first().click();
      await answerAlert('Delete');
      await expect.element(row).not.toBeInTheDocument();
      // Taking the file out of the page has to remove the copy, too; otherwise a later
      // synchronisation would still send it.
      await eventually(async () => expect(await kept()).toEqual([]));
    });
  });

  it('loses nothing of a page that stays because the next one can’t be loaded', async () => {
    await begin();
    await openPages(`/home/player/${quiz.id}?courseId=${COURSE}`);
    const field = page.getByRole('textbox').first();
    await userEvent.type(field, 'sun');
    // The page arrives; then the network is gone.
    await demo.control({ faults: [{ kind: 'refuse', function: 'mod_quiz_get_attempt_data', times: 1000 }] });
    await page.getByRole('button', { name: 'Next' }).first().click();
    await answerAlert('OK');
    // The page is still open, but the site has already taken 'sun' from it. The new text must be
    // kept for the state that the question has now, not for the one in which the page was loaded.
    await userEvent.fill(field, 'moon');
    await eventually(async () => expect(await AddonModQuizOffline.instance.getAttempt(attempt.id)).toBeDefined());
    await demo.control({ clearFaults: true });

    // As after a restart.
    const waiting = (await AddonModQuizOffline.instance.getAttempt(attempt.id))!;
    // No warning means that the change was accepted as a continuation. With the old sequence check
    // it would look like an answer that was overtaken.
    expect((await AddonModQuizSync.instance.sendAttempt(quiz, waiting, {})).warnings).toEqual([]);
    expect(await htmlOnSite(2)).toContain('value="moon"');
  });

  describe('that is being answered', () => {
    // Builds a small form for question 2 and lets the automatic saving watch it, without a player
    // around it. The period is in seconds; the hidden field carries the check that belongs to an
    // untouched question.
    function watch(
      period: number,
      attemptClosed?: () => void,
    ): { autoSave: AddonModQuizAutoSave; field: HTMLInputElement } {
      const form = document.createElement('form');
      form.innerHTML = `<input type="hidden" name="q${attempt.uniqueid}:2_:sequencecheck" value="1">
        <input name="q${attempt.uniqueid}:2_answer" aria-label="Answer">`;
      document.body.append(form);
      const session = new AddonModQuizSession();
      // Changes only a copy of the quiz, so the shared one keeps the period of the site.
      session.quiz.set({ ...quiz, autosaveperiod: period });
      session.attempt.set(attempt);
      const answers = new AddonModQuizPageAnswers(
        session,
        () => new ElementRef(form),
        () => [],
      );
      const autoSave = new AddonModQuizAutoSave(session, answers, () => form, attemptClosed);
      autoSave.startCheckChangesProcess();
      // Stops the timers and removes the message and the form. Left running, they would save into
      // the attempt of the next test.
      onTestFinished(() => {
        autoSave.cancelAutoSave();
        autoSave.stopCheckChangesProcess();
        autoSave.hideAutoSaveError();
        form.remove();
      });
      autoSave.userBegins();
      return { autoSave, field: form.querySelector<HTMLInputElement>('[aria-label]')! };
    }

    // Only the values, without the names of the fields; an empty list means that nothing waits.
    const onDevice = async () => Object.values(await AddonModQuizOffline.instance.getAnswers(attempt.id));

    it('has its answers on the device at once, and on the site after its own time', async () => {
      await begin();
      const { field } = watch(2);
      await userEvent.type(field, 'moon');
      await eventually(async () => expect(await onDevice()).toContain('moon'));
      // The two seconds have to be long enough for this look at the site: it shows that the device
      // comes first.
      expect(await htmlOnSite(2)).not.toContain('moon');
      await eventually(async () => expect(await htmlOnSite(2)).toContain('value="moon"'));
      // Once the site has the answer, the copy on the device is dropped, or it would be sent again
      // later.
      await eventually(async () => expect(await onDevice()).toEqual([]));
    });

    it('keeps them on the device also when it never saves them on the site by itself', async () => {
      await begin();
      // A period of 0 switches the saving on the site off. What is kept on the device must not
      // depend on it.
      const { field } = watch(0);
      await userEvent.type(field, 'moon');
      await eventually(async () => expect(await onDevice()).toContain('moon'));
    });

    it('has them on the site as soon as the app goes to the background', async () => {
      await begin();
      // With a whole minute until the next saving, the answer can reach the site soon only because
      // of the change to the background.
      const { field } = watch(60);
      await userEvent.type(field, 'moon');
      vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
      document.dispatchEvent(new Event('visibilitychange'));
      await eventually(async () => expect(await htmlOnSite(2)).toContain('value="moon"'));
    });

    it('has them on the site also when the device can keep nothing', async () => {
      await begin();
      const db = CoreSites.instance.getCurrentSite()!.getDb();
      // Makes SQLite refuse each write on this connection while reading still works, as if the
      // device had no room left.
      await db.execute('PRAGMA query_only = 1');
      onTestFinished(async () => void (await db.execute('PRAGMA query_only = 0')));
      const { autoSave, field } = watch(0.1);
      await userEvent.type(field, 'moon');
      await eventually(async () => expect(await htmlOnSite(2)).toContain('value="moon"'));
      // Clearing the page also touches the database. It must get through all the same, and leave
      // no error behind.
      await autoSave.forgetPage();
      expect(autoSave.onError()()).toBe(false);
    });

    it('says once that they can’t be saved, until they are', async () => {
      await begin();
      // Saving fails again and again in the short period of a tenth of a second, so several
      // failures come together under one message.
      await demo.control({ faults: [{ kind: 'refuse', function: 'mod_quiz_save_attempt', times: 1000 }] });
      const { autoSave, field } = watch(0.1);
      await userEvent.type(field, 'moon');
      const message = page.getByText(/They are saved on this device/);
      await expect.element(message).toBeVisible();
      await demo.control({ clearFaults: true });
      // A later try succeeds without the user doing anything, and the message goes away by itself.
      await expect.element(message).not.toBeInTheDocument();
      expect(autoSave.onError()()).toBe(false);
      expect(await htmlOnSite(2)).toContain('value="moon"');
    });

    it('says so when it has ended somewhere else', async () => {
      await begin();
      await answerElsewhere({}, true);
      // Takes the place of what a page would do at the end of its attempt. The automatic saving
      // calls it when the site says that the attempt is closed.
      const attemptClosed = vi.fn();
      const { field } = watch(0.1, attemptClosed);
      await userEvent.type(field, 'moon');
      await eventually(() => expect(attemptClosed).toHaveBeenCalled());
    });

    it('hears nothing of a saving that fails after the page was sent', async () => {
      await begin();
      const { autoSave, field } = watch(60);
      field.value = 'moon';
      await demo.control({ faults: [{ kind: 'refuse', function: 'mod_quiz_save_attempt', times: 1000 }] });
      // Not awaited: the page is forgotten while this saving is still under way.
      const saving = autoSave.save();
      await autoSave.forgetPage();
      await saving;
      // The late failure concerns a page that is already gone. It must neither show an error nor
      // put the answers back on the device.
      expect(autoSave.onError()()).toBe(false);
      expect(await onDevice()).toEqual([]);
    });
  });

  it('knows without a network that a question was answered by a file', async () => {
    await begin(ISLAND, { confirmdatasaved: '1' });
    const session = new AddonModQuizSession();
    session.quiz.set(quiz);
    session.attempt.set(attempt);
    Object.assign(session.preflightData, { confirmdatasaved: '1' });
    // Read once with the site, so that a copy is there for the second call, which runs offline and
    // prefers the cache.
    await session.readSummary();
    session.offline.set(true);
    const notes = await CoreFile.instance.writeFile('tmp/uploads/1/notes.txt', 'Two crabs.');
    await CoreQuestionOffline.instance.keepFiles(`q${attempt.uniqueid}:5_attachments`, [notes]);
    // Both questions have an empty text and differ only in the attachments. So the result can come
    // only from the file that was kept.
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, {
      ...fields(4, { ':sequencecheck': 1, answer: '' }),
      ...fields(5, { ':sequencecheck': 1, answer: '', attachments: 77 }),
    });
    const answered = (await session.readSummary()).filter(({ stateClass }) => stateClass?.endsWith('answersaved'));
    // Question 4 must stay out: an empty answer on the device isn't an answer.
    expect(answered.map(({ slot }) => slot)).toEqual([5]);
  });

  it('asks for no password when the attempt whose answers wait is over', async () => {
    await begin(NIGHT_WATCH, { quizpassword: 'anchor', confirmdatasaved: '1' });
    const preflight = { quizpassword: 'anchor', confirmdatasaved: '1' };
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, fields(1, { ':sequencecheck': 1, answer: 'moon' }));
    // Finishes the attempt on the site, while the answer to question 1 still waits on the device.
    await AddonModQuiz.instance.processAttempt(quiz, attempt, {}, preflight, true, false, false);
    // As after a restart.
    forgetPreflightData(quiz.id, CoreSites.instance.getCurrentSiteId());
    const { warnings } = await AddonModQuizSync.instance.sync(quiz.id);
    // Without the password the attempt can't be opened. The synchronisation therefore has to see
    // that it is over first, and say so, instead of failing or asking.
    expect(warnings).toEqual([expect.stringContaining('already finished on the site')]);
  });

  it('can be reviewed without a network once it was downloaded', async () => {
    await open(TRIES);
    const module = (await CoreCourse.instance.getSections(COURSE))
      .flatMap(({ modules }) => modules)
      .find(({ id }) => id === TRIES)!;
    await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE);
    // The id of the finished attempt is needed for the address, and has to be read while the site
    // still answers.
    const [done] = await AddonModQuiz.instance.getUserAttempts(quiz.id, { cmId: TRIES });
    await demo.control({ faults: [{ kind: 'refuse', times: 1000 }] });
    // From here on the review can only come from the download, its grade and time included.
    CoreApp.instance.setForceOffline(true);
    await openPages(`/home/review/${done.id}?quizId=${quiz.id}&courseId=${COURSE}`);
    await expect.element(page.getByText('62.5 out of 100')).toBeVisible();
    await expect.element(page.getByText('12 mins 34 secs')).toBeVisible();
    await expect.element(page.getByRole('heading', { name: 'Question 2' })).toBeVisible();
  });

  it('sums up an attempt as far as it may be seen', async () => {
    await open(TRIES);
    // Each row holds a name, changes to the quiz, changes to the review and the values expected.
    // The attempts start at 1000: an end at 1660 makes 660 seconds, just the limit of 600 with its
    // tolerance, and 1661 is reported as 61 seconds over.
    const cases: [what: string, given: Partial<AddonModQuizQuiz>, review: object, shown: object][] = [
      ['a minute over its time is tolerated', { timelimit: 600 }, { timefinish: 1660 }, { overTime: undefined }],
      ['more is not', { timelimit: 600 }, { timefinish: 1661 }, { overTime: '1 min 1 sec' }],
      [
        'marks and percent',
        { grade: 10, sumgrades: 4 },
        {},
        { readableMark: '3/4', readableGrade: '7.5 out of 10 (75%)' },
      ],
      ['marks that are the grade', { grade: 4, sumgrades: 4 }, {}, { readableMark: undefined }],
      ['no grades', { grade: 0 }, {}, { readableGrade: undefined }],
      ['not yet graded', {}, { grade: null }, { readableMark: undefined, readableGrade: 'Not yet graded' }],
      ['not finished', {}, { state: 'inprogress' }, { showCompleted: false, timeTaken: undefined }],
    ];
    // The grade is taken out because it belongs to the review, while the rest changes the attempt
    // in it. The default stands in only for undefined, so the row with null keeps its missing
    // grade.
    for (const [what, given, { grade = 7.5, ...own }, shown] of cases as [
      string,
      object,
      { grade?: number },
      object,
    ][]) {
      // The changes of a row come last and win over these values. Unchanged, the attempt took 500
      // seconds and has 3 marks.
      const reviewed = { state: 'finished', timestart: 1000, timefinish: 1500, sumgrades: 3, ...own };
      const review = { grade, attempt: reviewed, additionaldata: [], questions: [] } as unknown as AddonModQuizReview;
      const options = { someoptions: { marks: 2 }, alloptions: {} };
      // Out of 100 and with 4 marks unless the row says otherwise, so 3 marks make 75 percent.
      const all = { ...quiz, grade: 100, sumgrades: 4, ...given };
      const { attempt: summary } = summarizeReview(all, review, options);
      // Compares only the values that a row names; its name appears in the message when they
      // differ.
      expect(
        Object.fromEntries(Object.keys(shown).map((key) => [key, summary[key as keyof typeof summary]])),
        what,
      ).toEqual(shown);
    }
  });
});
