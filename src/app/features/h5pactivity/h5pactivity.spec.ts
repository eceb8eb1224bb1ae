/*
 * Plays the H5P feature against a demo site: reporting attempts, opening the activity, and reading
 * attempts and their results. Most tests begin with start(), which signs in and fills the shared
 * demo and activity; the helpers for reporting and reading depend on both. The checks of
 * readStatements need no site and call it directly. Faults set on the demo site stand for failed
 * downloads and lost answers.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreLeaveChecks } from '@/services/leave-checks';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonModH5PActivityModule } from './h5pactivity.module';
import { indexScreen } from './handlers';
import { AddonModH5PActivityAttemptResultsPage } from './pages/attempt-results/attempt-results';
import { AddonModH5PActivityUserAttemptsPage } from './pages/user-attempts/user-attempts';
import { ATTEMPTS_OUTBOX, AddonModH5PActivityReports } from './services/attempt-reports';
import { AddonModH5PActivity } from './services/h5pactivity';
import type { AddonModH5PActivityRecord, AddonModH5PActivityResult } from './services/records';
import { readStatements } from './services/statements';

const COURSE = 20;
/**
 * At this activity the attempts of a student count, while those of a teacher don't. At the next
 * one even a student only gets a preview.
 */
const WHO_LIVES_WHERE = 2080;
const WHAT_GROWS_WHERE = 2081;

/** What a package tells after an attempt at one question. */
function attempt(raw: number, more: object = {}): string {
  // The actor is a stranger on purpose, as the app has to put the signed-in user in its place.
  // Since more is spread last, it replaces a whole property: passing a result without a score
  // drops the score, too.
  return JSON.stringify([
    {
      actor: { mbox: 'mailto:someone@else.example' },
      verb: { id: 'http://adlnet.gov/expapi/verbs/answered' },
      object: { id: 'https://elsewhere.example/xapi/activity/1', definition: { interactionType: 'compound' } },
      result: { score: { raw, max: 3 }, completion: true, duration: 'PT1M5S' },
      ...more,
    },
  ]);
}

describe('H5P activities', () => {
  // Unlike the routes of the module, these carry the course and the user in the path, so that a
  // test can give the pages their inputs by address alone.
  const attemptsPath = 'attempts/:courseId/:h5pActivityId';
  setUpClient(
    withFeatures(AddonModH5PActivityModule),
    ...providePages([
      {
        path: 'home',
        children: [
          moduleRoute('h5pactivity/:cmId', indexScreen),
          { path: attemptsPath, component: AddonModH5PActivityUserAttemptsPage },
          { path: `${attemptsPath}/:userId`, component: AddonModH5PActivityUserAttemptsPage },
          { path: 'results/:courseId/:h5pActivityId/:attemptId', component: AddonModH5PActivityAttemptResultsPage },
        ],
      },
    ]),
  );

  // Both are set anew by start(). A test that uses report or readAttempts has to await it first.
  let demo: DemoSite;
  let activity: AddonModH5PActivityRecord;

  async function start(username?: string, disabledFeatures = ''): Promise<void> {
    demo = demoSite();
    // The settings go in before signing in, so that the session begins with the disabled features
    // already in place.
    await demo.control({ settings: { config: { tool_mobile_disabledfeatures: disabledFeatures } } });
    await signIn(demo, username);
    // Needs a signed-in user. The record gives the context, under which attempts are reported, and
    // the id, under which they are read.
    activity = await AddonModH5PActivity.instance.getH5PActivity(COURSE, WHO_LIVES_WHERE);
  }

  const report = (reported: string): Promise<void> =>
    AddonModH5PActivityReports.instance.report(
      activity.context,
      'mod_h5pactivity',
      reported,
      CoreSites.instance.getCurrentSiteId(),
    );

  const readAttempts = async () => {
    const userId = CoreSites.instance.getCurrentSiteUserId();
    return AddonModH5PActivity.instance.getUserAttempts(activity.id, { cmId: WHO_LIVES_WHERE, userId });
  };

  describe('attempts', () => {
    it('are the current user’s at this activity, whatever the package says, and complete it', async () => {
      await start();
      // Reading the empty list first makes the later read meaningful: it fails the test if it
      // merely repeats an earlier answer.
      expect(await readAttempts()).toMatchObject({ attempts: [] });
      await report(attempt(2));

      const { attempts = [], scored } = await readAttempts();
      // The statement has raw 2 of max 3 and a duration of PT1M5S, which is 65 seconds and reads
      // as 1 min 5 secs. It says nothing of success, hence null.
      expect(attempts).toMatchObject([{ rawscore: 2, maxscore: 3, success: null, durationReadable: '1 min 5 secs' }]);
      // The time is compared in milliseconds, with a minute of tolerance between the clock of the
      // test and the time of the attempt.
      expect(Math.abs(scored!.attempts[0].timecreated - Date.now())).toBeLessThan(60_000);
      // Completion is read from the course and not from the activity, because delivering a report
      // has to bring the state of the module up to date as well.
      const modules = (await CoreCourse.instance.getSections(COURSE)).flatMap((section) => section.modules);
      expect(modules.find(({ id }) => id === WHO_LIVES_WHERE)?.completiondata?.state).toBe(1);
    });

    it('that the site leaves out are told of on the screen of the activity', async () => {
      await start();
      // This result replaces the default one, so the statement has no score. The site answers that
      // it recorded nothing, yet report() still resolves: the refusal is kept, to be shown on the
      // screen.
      await report(attempt(0, { result: { completion: true } }));
      expect((await readAttempts()).attempts).toHaveLength(0);
      await openPages(`/home/h5pactivity/${WHO_LIVES_WHERE}`);
      await expect.element(page.getByText("Your attempt couldn't be recorded.")).toBeVisible();
    });

    it('wait for the network, and are counted once when an answer of the site is lost', async () => {
      await start();
      // Without a network the report stays in the outbox under the context of the activity, and
      // report() doesn't fail.
      CoreApp.instance.setForceOffline(true);
      await report(attempt(1));
      expect(await ATTEMPTS_OUTBOX.has(activity.context)).toBe(true);

      CoreApp.instance.setForceOffline(false);
      // The site records the attempt, but its answer gets lost once. The app can't tell this from
      // a failed request, so it has to look for an attempt with the same score, here 1 of 3,
      // before sending again. A second post would get through and leave two attempts.
      await demo.control({ faults: [{ kind: 'lost', function: 'core_xapi_statement_post', times: 1 }] });
      await AddonModH5PActivityReports.instance.syncAll();
      expect(await ATTEMPTS_OUTBOX.has(activity.context)).toBe(false);
      expect((await readAttempts()).attempts).toHaveLength(1);
    });

    // Each row is something a package could hand over in place of a list of statements, from an
    // object that is no string to a text of just over a million characters. As report() reads the
    // statements before it touches the outbox, none of these would be stored.
    it.each([
      ['no text', { statements: [] }],
      ['too long', JSON.stringify([{ text: 'x'.repeat(1_000_001) }])],
      ['no list', '{}'],
      ['nothing', '[]'],
      ['no statement', '[null]'],
      ['no verb', '[{"object":{}}]'],
    ])('are not made of %s', (_, reported) => {
      // The call is wrapped in a function because readStatements throws at once and doesn't return
      // a promise.
      expect(() => readStatements(reported, 'https://school.example', 7, 12)).toThrow();
    });

    it('name the parts of the content as the site does', () => {
      // The id holds an ampersand on purpose: unescaped, it would end the value and begin another
      // parameter in the address built from it.
      const extensions = { 'http://h5p.org/x-api/h5p-subContentId': 'a&b' };
      const [statement] = readStatements(
        attempt(1, { object: { definition: { extensions } } }),
        'https://school.example',
        7,
        12,
      );
      // The address is built from the site and the context 12, and the id a&b becomes a%26b.
      expect(statement.object.id).toBe('https://school.example/xapi/activity/12?subContentId=a%26b');
      // The mailbox of the package is gone, and user 7 of the site stands there, with the id as a
      // string.
      expect(statement.actor).toEqual({
        objectType: 'Agent',
        account: { homePage: 'https://school.example', name: '7' },
      });
    });
  });

  describe('the activity', () => {
    it('waits until its package is downloaded, and offers another try when that fails', async () => {
      await start();
      // The fault lasts for many requests, so that a repeated request within the same try doesn't
      // succeed after all.
      await demo.control({ faults: [{ kind: 'status', path: 'who-lives-where', times: 20 }] });
      await openPages(`/home/h5pactivity/${WHO_LIVES_WHERE}`);
      await page.getByRole('button', { name: 'Download and start' }).click();
      await expect.element(page.getByRole('alertdialog')).toBeVisible();
      await page.getByRole('button', { name: 'OK' }).click();
      // The button has to come back once the alert is closed, or the user would be stuck on a
      // failed download.
      await expect.element(page.getByRole('button', { name: 'Download and start' })).toBeVisible();
    });

    // The columns are the user, the activity, whether the notice about a preview shows, and
    // whether the menu offers the user's own attempts.
    it.each([
      ['student', WHO_LIVES_WHERE, false, true],
      ['student', WHAT_GROWS_WHERE, true, false],
      ['teacher', WHO_LIVES_WHERE, true, false],
    ])('tells a %s of %i whether attempts count', async (username, cmId, isPreview, hasAttempts) => {
      await start(username);
      await openPages(`/home/h5pactivity/${cmId}`);
      await expect.element(page.getByRole('button', { name: 'Download and start' })).toBeVisible();
      // Number turns the flag into a count: true expects exactly one element, false expects none.
      expect(page.getByText(/attempts are not recorded/).elements()).toHaveLength(Number(isPreview));
      await page.getByRole('button', { name: 'More options' }).click();
      // Waits until the menu is open. Otherwise the count below could be zero just because nothing
      // had been drawn yet.
      await expect.element(page.getByText('Refresh')).toBeVisible();
      expect(page.getByText(/View my attempts/).elements()).toHaveLength(Number(hasAttempts));
    });
  });

  it('asks before it closes while its package plays', async () => {
    // With this feature disabled the package isn't played from a copy on the device, which is why
    // the screen asks for a connection.
    await start('student', 'NoDelegate_H5POffline');
    await openPages(`/home/h5pactivity/${WHO_LIVES_WHERE}`);
    await expect.element(page.getByText(/You need to be online/)).toBeVisible();
    // Not awaited here, because the promise stays open until the alert is answered. Awaiting it at
    // this point would block the test before it can press Cancel.
    const closing = TestBed.inject(CoreLeaveChecks).canCloseAll();
    await answerAlert('Cancel');
    expect(await closing).toBe(false);
  });

  describe('the list of attempts', () => {
    it('says whose they are, and that there are none', async () => {
      await start('teacher');
      const student = 3;
      // The address names another user than the teacher, so the page must not present the list as
      // the reader's own.
      await openPages(`/home/attempts/${COURSE}/${activity.id}/${student}`);
      await expect.element(page.getByText('There are no attempts yet.')).toBeVisible();
      expect(page.getByText(/My attempts/).elements()).toHaveLength(0);
    });

    it('gives the reason of the site when the user may not see them', async () => {
      await start();
      // A student asks for the list of user 2. The page has to show the message of the site
      // itself, not just a general one.
      await openPages(`/home/attempts/${COURSE}/${activity.id}/2`);
      await expect.element(page.getByText('You may not see the attempts of this user.')).toBeVisible();
    });
  });

  it('shows each mark of an answer, and what the site can not show', async () => {
    await start();
    // Partial records suffice, as the page has to cope with missing fields. The first has one
    // option with two marks and one without any; the second is a question that isn't tracked.
    const results: Partial<AddonModH5PActivityResult>[] = [
      {
        description: 'First',
        maxscore: 1,
        rawscore: 1,
        options: [
          { description: 'Both', correctanswer: { answer: '<b>yes</b>', correct: true, checked: true } },
          { description: 'Neither', correctanswer: {} },
        ],
      },
      { description: 'Second', maxscore: 5, rawscore: 4, track: false, interactiontype: 'painting' },
    ];
    // The results are given directly, so that one attempt can combine cases. Only this call is
    // replaced; the activity and the user still come from the demo site.
    vi.spyOn(AddonModH5PActivity.instance, 'getAttemptResults').mockResolvedValue({
      id: 1,
      userid: CoreSites.instance.getCurrentSiteUserId(),
      attempt: 4,
      timecreated: Date.now(),
      duration: 0,
      durationReadable: '',
      rawscore: 0,
      maxscore: 0,
      success: null,
      results: results as AddonModH5PActivityResult[],
    });
    await openPages(`/home/results/${COURSE}/${activity.id}/1`);
    // The 4 comes from the attempt field of the record, not from the id 1 in the address.
    await expect.element(page.getByText('Attempt #4: Maya Okafor')).toBeVisible();
    await expect.element(page.getByText('Unknown')).toBeVisible();
    // The tags are part of the text looked for: an answer is shown as it was typed, not drawn as
    // bold.
    await expect.element(page.getByText('<b>yes</b>')).toBeVisible();
    // The first option is both correct and checked, so it yields one image of each kind, and the
    // option with an empty answer adds none.
    await eventually(() => expect(page.getByRole('img', { name: 'Ticked' }).elements()).toHaveLength(1));
    expect(page.getByRole('img', { name: 'Correct' }).elements()).toHaveLength(1);
    await expect.element(page.getByText(/\(painting\)/)).toBeVisible();
    // With a maximum of 0 no total is expected, and the untracked question must not show its 4 out
    // of 5 either.
    expect(page.getByText(/Total score/).elements()).toHaveLength(0);
    expect(page.getByText(/4 out of 5/).elements()).toHaveLength(0);
  });
});
