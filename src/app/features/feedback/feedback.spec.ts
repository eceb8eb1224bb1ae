/*
 * Tests a feedback from single items up to whole responses that travel between the client and a
 * demo site. The first tests check how answers become form fields, are validated and are summed
 * up. The later ones share `demo`, `feedbackId` and `options`, which `beforeEach` and `open` set.
 * They answer pages with `leave`, look at them with `show`, and ask the site itself with
 * `finished` what has arrived. Many switch the network off and on or inject faults, to check that
 * a response arrives once and complete, or stays on the device with a reason.
 */
import { page as screen } from 'vitest/browser';
import { setUpClient, withFeatures } from '@testing/client';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { CoreGroups } from '@/services/groups';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { DemoSite, demoSite } from '@testing/demo-site';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonModFeedbackModule } from './feedback.module';
import { indexScreen } from './handlers';
import { AddonModFeedbackFormPage } from './pages/form/form';
import { AddonModFeedback } from './services/feedback';
import { analyseItem } from './services/feedback-analysis';
import {
  AddonModFeedbackFormItem,
  answerOf,
  answersIn,
  checkAnswers,
  fieldsOf,
  getItemForm,
} from './services/feedback-items';
import { FEEDBACK_OUTBOX } from './services/feedback-offline';
import type { AddonModFeedbackItem } from './services/feedback-records';
import { AddonModFeedbackSync } from './services/feedback-sync';

const COURSE = 20;
/**
 * Has three pages. On page 0 the choice decides what page 1 asks: 1 leads to the question labelled
 * `seen`, 2 to `land`.
 */
const TRIP = 2200;
const EXHIBITION = 2201;
/** One question, as often as one likes. */
const IDEAS = 2202;
/** Asks whether one is a person. */
const WISHES = 2203;
/** The site's first number for a response that wasn't there before. */
const FIRST_NEW = 5001;

/**
 * A text field unless `given` says otherwise, as the spread comes last. The id 7 returns in the
 * expected field names, such as `textfield_7`.
 */
const item = (given: Partial<AddonModFeedbackItem>): AddonModFeedbackItem => ({
  id: 7,
  typ: 'textfield',
  name: 'Question',
  label: '',
  presentation: '',
  required: false,
  dependitem: 0,
  dependvalue: '',
  options: '',
  itemfiles: [],
  itemnumber: null,
  otherdata: null,
  ...given,
});

describe('a feedback', () => {
  setUpClient(
    withFeatures(AddonModFeedbackModule),
    ...providePages([
      { path: 'home/feedback/:cmId/form', component: AddonModFeedbackFormPage },
      { path: 'home', children: [moduleRoute('feedback/:cmId', indexScreen)] },
    ]),
  );

  // Two choices with the values 0 and 5, which count for the rated type. The tests put a letter in
  // front: with `c` several choices can be taken, with `r` or `d` one.
  const CHOICES = '>>>>>0####Bad|\n5####Good<<<<<1';
  // Each row holds a title, the item, the answer as it is stored and the fields as they are sent.
  // Choices are counted from 1. For several choices each has a field of its own after a leading
  // `[0]`, so "1|3" out of three sends 0, 1, 0 and 3.
  const ITEMS: readonly (readonly [string, Partial<AddonModFeedbackItem>, string, string[]])[] = [
    ['a line', { presentation: '30|40' }, 'Tea & cake', ['textfield_7=Tea & cake']],
    ['a number', { typ: 'numeric', presentation: '1|-' }, '2.5', ['numeric_7=2.5']],
    ['one choice', { typ: 'multichoice', presentation: `r${CHOICES}` }, '2', ['multichoice_7[0]=2']],
    ['no choice', { typ: 'multichoice', presentation: `d${CHOICES}` }, '', ['multichoice_7[0]=0']],
    ['a rated choice', { typ: 'multichoicerated', presentation: `r${CHOICES}` }, '1', ['multichoicerated_7=1']],
    [
      'several choices',
      { typ: 'multichoice', presentation: 'c>>>>>Bad|Good|Best' },
      '1|3',
      ['multichoice_7[0]=0', 'multichoice_7[1]=1', 'multichoice_7[2]=0', 'multichoice_7[3]=3'],
    ],
  ];

  // Goes round in a circle: the stored answer fills a form, the form gives fields, and the fields
  // give the stored answer again. If one step changed the format, an unfinished response would
  // come back altered.
  it.each(ITEMS)('goes on with %s as it was sent', (_, given, answer, fields) => {
    const form = getItemForm(item({ ...given, answer }), false);
    expect(answerOf(form)).toBe(answer);
    expect(fieldsOf([form]).map(({ name, value }) => `${name}=${value}`)).toEqual(fields);
    expect(answersIn(fieldsOf([form])).get(7)).toBe(answer);
  });

  // The last column is the mark that is expected, undefined where the answer is accepted. A space
  // counts as empty, "-" leaves a range open on that side, an optional number may be left out, and
  // a label has nothing to answer even when it is required.
  it.each([
    [{ required: true }, ' ', 'isEmpty'],
    [{ required: true, typ: 'multichoice', presentation: `c${CHOICES}` }, '', 'isEmpty'],
    [{ typ: 'numeric', presentation: '1|5' }, '6', 'hasError'],
    [{ typ: 'numeric', presentation: '-|5' }, '-3', undefined],
    [{ typ: 'numeric', presentation: '1|5' }, '', undefined],
    [{ required: true, typ: 'label', presentation: 'Read this' }, '', undefined],
  ])('marks what can’t be taken: %j answered with "%s"', (given, answer, mark) => {
    const form = getItemForm(item({ ...given, answer }), false);
    // Has to run before the next line, since it sets the marks on the form besides returning
    // whether everything can be taken.
    expect(checkAnswers([form])).toBe(!mark);
    expect([form.isEmpty && 'isEmpty', form.hasError && 'hasError'].find(Boolean) || undefined).toBe(mark);
  });

  it('says what answers come to', () => {
    // Each choice is a JSON text of its own, the form in which `analyseItem` gets the data of
    // choices.
    const choices = [
      { answertext: 'Bad', answercount: 1, avg: 0 },
      { answertext: 'Good', answercount: 3, avg: 3.75 },
    ].map((choice) => JSON.stringify(choice));
    const rated = item({ typ: 'multichoicerated', presentation: `r${CHOICES}` });
    // (3 + 4 + 3.37) / 3 is 3.4567, rounded to two places.
    expect(analyseItem(item({ typ: 'numeric' }), ['3', '4', '3.37'], 1)).toMatchObject({ average: '3.46' });
    // The blank answer is left out of the list.
    expect(analyseItem(item({}), ['Tea', ' '], 1)).toMatchObject({ template: 'list', data: ['Tea'] });
    // One answer worth 0 and three worth 5 make 15 / 4 = 3.75, which is also the sum of the two
    // `avg` values.
    expect(analyseItem(rated, choices, 2)).toMatchObject({ chartData: [1, 3], average: '3.75', chartType: 'pie' });
  });

  describe('on its way', () => {
    let demo: DemoSite;
    let feedbackId: number;
    // Shared and changed: `open` puts the id of its activity here, so `show` and `leave` work on
    // whichever feedback was opened last.
    const options = { cmId: TRIP, courseId: COURSE, readingStrategy: ReadingStrategy.PreferNetwork };

    // The order matters: the settings are changed before the client signs in, so it can't have
    // read older ones, and `open` needs the account.
    beforeEach(async () => {
      demo = demoSite();
      await demo.control({ activity: { id: IDEAS, settings: { due: 0 } } });
      await signIn(demo);
      await open(TRIP);
    });

    // Also downloads the activity, so that a test can switch the network off right afterwards.
    async function open(cmId: number): Promise<void> {
      options.cmId = cmId;
      feedbackId = (await AddonModFeedback.instance.getFeedbackByModule(COURSE, cmId)).id;
      const module = await CoreCourse.instance.getModule(cmId, COURSE);
      await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE);
    }

    // Builds the forms as a user would find them: the questions of the page, joined by id with the
    // answers known so far. A question without an answer gets undefined.
    async function show(page: number): Promise<AddonModFeedbackFormItem[]> {
      const { items } = await AddonModFeedback.instance.getFormPage(feedbackId, page, options);
      const answers = await AddonModFeedback.instance.getAnswers(feedbackId, options);
      return items.map((one) => getItemForm({ ...one, answer: answers.get(one.id) }, false));
    }

    // Answers a page and leaves it, forwards unless `goPrevious` is set. The values go in order to
    // the items that ask something, but all items of the page are sent.
    async function leave(page: number, values: (string | number | null)[], goPrevious = false) {
      const items = await show(page);
      // Page 0 of the trip begins with an item that asks nothing. Without this filter the two
      // values in `[2, '8']` would each land one item too early.
      const asked = items.filter(({ typ }) => !['label', 'info'].includes(typ));
      asked.forEach((one, index) => {
        one.value = values[index];
        // Compared strictly, so a choice has to be given as a number: 2 ticks the choice with the
        // value 2, and null ticks none.
        one.choices?.forEach((choice) => (choice.checked = choice.value === values[index]));
      });
      return AddonModFeedback.instance.sendFormPage(feedbackId, page, items, goPrevious, options);
    }

    // Asks the site directly as the teacher, past the client and its stored data, so it shows what
    // has really arrived. It reads anonymous responses only.
    const finished = async (): Promise<unknown[]> => {
      const { token } = await demo.signIn('teacher');
      const body = new URLSearchParams({
        wstoken: token,
        wsfunction: 'mod_feedback_get_responses_analysis',
        feedbackid: String(feedbackId),
      });
      const reply = await fetch(`${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json`, {
        method: 'POST',
        body,
      });
      const { anonattempts } = (await reply.json()) as {
        anonattempts: { id: number; responses: { name: string; printval: string }[] }[];
      };
      // Responses that the site had from the start have lower numbers and are left out. Of each
      // one at most six answers are kept.
      return anonattempts
        .filter(({ id }) => id >= FIRST_NEW)
        .map(({ responses }) => responses.map(({ printval }) => printval).slice(0, 6));
    };

    // Runs the same steps with and without a network, since the pages have to follow each other in
    // the same way.
    it.each([true, false])('asks what follows from the answers before, with a network: %s', async (isOnline) => {
      CoreApp.instance.setForceOffline(!isOnline);
      // The choice is required, so null keeps the user on the page.
      expect(await leave(0, [null, '8'])).toMatchObject({ isRefused: true });
      expect(await leave(0, [2, '8'])).toMatchObject({ page: 1, completed: false });
      expect((await show(1)).map(({ label }) => label)).toEqual(['land']);
      // Going back needs nothing to be complete.
      expect(await leave(1, [''], true)).toMatchObject({ page: 0 });
      // The first one is the item that asks nothing; the other two have survived going on and
      // coming back.
      expect((await show(0)).map(answerOf)).toEqual(['', '2', '8']);

      // Changing the choice from 2 to 1 changes what the next page asks.
      expect(await leave(0, [1, '8'])).toMatchObject({ page: 1 });
      expect((await show(1)).map(({ label }) => label)).toEqual(['seen']);
      expect(await leave(1, [2])).toMatchObject({ page: 2 });
      expect(await leave(2, [3, 'More tea.'])).toMatchObject({ completed: true, completedOffline: !isOnline });

      // Offline this sends the response; online there is nothing left to send, and the
      // expectations below are the same.
      CoreApp.instance.setForceOffline(false);
      await AddonModFeedbackSync.instance.syncAll();
      expect(await FEEDBACK_OUTBOX.has()).toBe(false);
      // The empty fourth answer belongs to `land`, the question that the final choice doesn't lead
      // to.
      expect(await finished()).toEqual([['Yes', '8', 'Gulls', '', 'Like at home', 'More tea.']]);
    });

    it('arrives once, also when the answer to the last page gets lost', async () => {
      await leave(0, [1, '8']);
      await leave(1, [2]);
      // Set after the first two pages, so that it hits the request for the last one.
      await demo.control({ faults: [{ kind: 'lost', function: 'mod_feedback_process_page' }] });
      expect(await leave(2, [3, 'More tea.'])).toMatchObject({ completed: true, completedOffline: false });
      // The site did get the page, so sending it blindly once more could have made a second
      // response.
      expect(await finished()).toHaveLength(1);
      expect(await FEEDBACK_OUTBOX.has()).toBe(false);
    });

    it.each(['lost', 'refuse'] as const)('arrives once where one can answer again: %s', async (kind) => {
      await open(IDEAS);
      await demo.control({ faults: [{ kind, function: 'mod_feedback_process_page', times: 2 }] });
      await leave(0, ['A sauna.']);
      // Whatever the failed attempts left in the outbox is sent here. Both kinds of fault must end
      // with the same single response.
      await AddonModFeedbackSync.instance.syncAll();
      expect(await finished()).toEqual([['A sauna.']]);
      expect(await FEEDBACK_OUTBOX.has()).toBe(false);
    });

    it('is there without a network, also when only the answers of one group can be seen', async () => {
      await open(EXHIBITION);
      await leave(0, [1, 'In colour.']);
      // Read while there is a network, because the screen is opened without one below.
      await Promise.all([CoreCourses.instance.getUserCourses(), CoreCourse.instance.getSections(COURSE)]);
      const module = await CoreCourse.instance.getModule(EXHIBITION, COURSE);
      // `open` downloaded the activity before it was answered, so the stored data has to be
      // brought up to date.
      await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE, true);
      CoreApp.instance.setForceOffline(true);
      await openPages(`/home/feedback/${EXHIBITION}`);
      await expect.element(screen.getByText('You have submitted your answers.')).toBeVisible();
    });

    it('shows teachers the answers of each group, also without a network', async () => {
      await signIn(demo, 'teacher');
      await open(EXHIBITION);
      CoreApp.instance.setForceOffline(true);
      const { groups } = await CoreGroups.instance.getActivityGroupInfo(EXHIBITION);
      const analyses = groups.map(({ id }) =>
        AddonModFeedback.instance.getGroupAnalysis(feedbackId, { ...options, groupId: id }),
      );
      const counts = (await Promise.all(analyses)).map(({ completedcount }) => completedcount);
      // The first entry counts everybody. Somebody in neither group counts only there, so the
      // other two may come to less than 7.
      expect(counts).toEqual([7, expect.any(Number), expect.any(Number)]);
      expect(counts[1] + counts[2]).toBeLessThanOrEqual(7);
    });

    it('stays with its account, also when another one is open before it can be sent', async () => {
      await open(IDEAS);
      const items = await show(0);
      items[0].value = 'A sauna.';
      await demo.control({ faults: [{ kind: 'slow', function: 'mod_feedback_get_items', delay: 700, times: 0 }] });
      // Not awaited yet: the account changes in the next line while this is still on its way,
      // slowed down by the fault above.
      const sent = AddonModFeedback.instance.sendFormPage(feedbackId, 0, items, false, options);
      await signIn(demoSite());
      expect(await sent).toMatchObject({ completed: true, completedOffline: false });
      // `demo` is still the first site, so this proves that the response went to the account it
      // was written with.
      expect(await finished()).toEqual([['A sauna.']]);
    });

    it('is followed by another one, also offline, where one can answer again', async () => {
      await open(IDEAS);
      CoreApp.instance.setForceOffline(true);
      await leave(0, ['A sauna.']);
      // The first response is handed in, though only on this device, so the form is empty again
      // instead of going on with it.
      expect((await show(0)).map(answerOf)).toEqual(['']);
      await leave(0, ['More stoves.']);
      CoreApp.instance.setForceOffline(false);
      await AddonModFeedbackSync.instance.syncAll();
      // Both have waited in the outbox, and neither has replaced the other.
      expect(await finished()).toEqual([['A sauna.'], ['More stoves.']]);
    });

    it('is final without a network too, where one answers once', async () => {
      await Promise.all([CoreCourses.instance.getUserCourses(), CoreCourse.instance.getSections(COURSE)]);
      CoreApp.instance.setForceOffline(true);
      await leave(0, [1, '8']);
      await leave(1, [2]);
      await leave(2, [3, 'More tea.']);
      await openPages(`/home/feedback/${TRIP}`);
      await expect.element(screen.getByText(/Your answers are saved on this device/)).toBeVisible();
      // The waiting response makes `cansubmit` false in the index component, since this feedback
      // doesn't allow a second one.
      await expect.element(screen.getByRole('button', { name: /answer/i })).not.toBeInTheDocument();
    });

    it('goes on with what the site didn’t take, which then takes its place', async () => {
      await open(IDEAS);
      CoreApp.instance.setForceOffline(true);
      expect(await leave(0, ['A sauna.'])).toMatchObject({ completedOffline: true });
      // The teacher asks more meanwhile.
      const question = { typ: 'textfield', presentation: '30|255', required: true };
      // The old answer still fits the first page, but the second page now has a required question
      // that nobody has answered.
      const items = [
        { ...question, name: 'What?' },
        { typ: 'pagebreak', name: '' },
        { ...question, name: 'Why?' },
      ];
      await demo.control({ activity: { id: IDEAS, settings: { items } } });
      CoreApp.instance.setForceOffline(false);
      await AddonModFeedbackSync.instance.syncAll();
      // The user tries it again. What the site has is from here, and no reason to refuse it.
      await AddonModFeedbackSync.instance.syncNow(feedbackId);
      // Nothing is finished on the site, and the response stays in the outbox with the reason, so
      // the answer isn't lost.
      expect(await finished()).toEqual([]);
      expect((await FEEDBACK_OUTBOX.list()).map(({ refusal }) => refusal)).toEqual([
        expect.stringContaining('missing'),
      ]);

      // Page 0 has its answer from the refused response, so the first page with something missing
      // is page 1.
      expect(await AddonModFeedback.instance.getPageToResume(feedbackId, options)).toBe(1);
      expect((await show(0)).map(answerOf)).toEqual(['A sauna.']);
      expect(await leave(1, ['It is cold.'])).toMatchObject({ completed: true });
      // The answer from before arrives together with the new one, and the refused entry is gone.
      expect(await finished()).toEqual([['A sauna.', 'It is cold.']]);
      expect(await FEEDBACK_OUTBOX.has()).toBe(false);
    });

    it('keeps its last page until somebody can prove to be a person', async () => {
      await open(WISHES);
      CoreApp.instance.setForceOffline(true);
      // The second value is the proof of being a person. The page can't be completed offline, so
      // the user stays on page 0.
      expect(await leave(0, ['A pony.', ''])).toMatchObject({ needsNetwork: true, page: 0, completed: false });
      CoreApp.instance.setForceOffline(false);
      await AddonModFeedbackSync.instance.syncAll();
      // Synchronising has neither sent the page nor dropped what was typed.
      expect((await show(0)).map(answerOf)).toEqual(['A pony.', '']);
      // With a network too, an empty proof is refused and nothing is finished.
      expect(await leave(0, ['A pony.', ''])).toMatchObject({ isRefused: true });
      expect(await finished()).toEqual([]);
      expect(await leave(0, ['A pony.', 'proof'])).toMatchObject({ completed: true });
      expect(await finished()).toHaveLength(1);
    });

    it('waits as a whole when its first page never arrived', async () => {
      CoreApp.instance.setForceOffline(true);
      await leave(0, [1, '8']);
      await leave(1, [2]);
      await leave(2, [3, 'More tea.']);
      CoreApp.instance.setForceOffline(false);
      // One request is refused, the first that synchronising makes for a page.
      await demo.control({ faults: [{ kind: 'refuse', function: 'mod_feedback_process_page' }] });
      // This attempt may reject because of the fault. The error is swallowed so that the second
      // attempt can run.
      await AddonModFeedbackSync.instance.syncAll().catch(() => undefined);
      await AddonModFeedbackSync.instance.syncAll();
      // Had the later pages gone ahead without the first one, the answers "Yes" and "8" would be
      // missing here.
      expect(await finished()).toEqual([['Yes', '8', 'Gulls', '', 'Like at home', 'More tea.']]);
    });

    it('can’t be filled in by mistake where it is only previewed', async () => {
      await openPages(`/home/feedback/${TRIP}/form?courseId=${COURSE}&preview=true`);
      await expect.element(screen.getByRole('radio', { name: 'Yes' })).toHaveAttribute('aria-disabled', 'true');
      await expect.element(screen.getByRole('textbox', { name: 'What should we do better?' })).toBeDisabled();
    });

    it('begins anew when it was handed in at another device, where one can answer again', async () => {
      // By default this feedback is answered once; the new start below needs it to be repeatable.
      await demo.control({ activity: { id: TRIP, settings: { repeatable: true } } });
      await leave(0, [2, '8']);
      await openPages(`/home/feedback/${TRIP}/form?courseId=${COURSE}`);
      await screen.getByRole('textbox', { name: 'Why did you stay on land?' }).fill('My cat was ill.');
      const siteId = CoreSites.instance.getCurrentSiteId();
      // Stands for the other device: it hands in the last page while the open form still shows
      // page 1.
      await AddonModFeedback.instance.processPage(feedbackId, { page: 2, fields: [], goPrevious: false }, siteId);
      await screen.getByRole('button', { name: 'Next' }).click();
      await expect.element(screen.getByText(/Your answers were changed on the site/)).toBeVisible();
      // A question of page 0, so the form has gone back to the beginning.
      await expect.element(screen.getByText('How many hours did you sleep?')).toBeVisible();
      // This is the response from the other device. The text typed into the open form hasn't made
      // a second one.
      expect(await finished()).toHaveLength(1);
    });

    it('says so when what was handed in without a network has arrived', async () => {
      await open(IDEAS);
      CoreApp.instance.setForceOffline(true);
      await openPages(`/home/feedback/${IDEAS}/form?courseId=${COURSE}`);
      await screen.getByRole('textbox', { name: 'Your best idea' }).fill('A sauna.');
      await screen.getByRole('button', { name: 'Submit' }).click();
      await expect.element(screen.getByText(/Your answers are saved on this device/)).toBeVisible();
      CoreApp.instance.setForceOffline(false);
      await AddonModFeedbackSync.instance.syncAll();
      // No new navigation happens in between, so the open page itself has to notice that the
      // response was sent.
      await expect.element(screen.getByText('You have submitted your answers.')).toBeVisible();
    });

    it('isn’t completed without the pages that the site refused meanwhile', async () => {
      CoreApp.instance.setForceOffline(true);
      await leave(0, [1, '8']);
      await leave(1, [2]);
      await openPages(`/home/feedback/${TRIP}/form?courseId=${COURSE}`);
      // The form opens on the last page, as the two before it are answered on this device.
      await expect.element(screen.getByText('How was the food?')).toBeVisible();
      const error = { errorcode: 'gone', message: 'These questions are gone.' };
      await demo.control({ faults: [{ kind: 'error', function: 'mod_feedback_process_page', error }] });
      CoreApp.instance.setForceOffline(false);
      await AddonModFeedbackSync.instance.syncAll();
      await expect.element(screen.getByText('These questions are gone.')).toBeVisible();
      // The refused pages are missing on the site, so the form returns to page 0 instead of
      // letting the last page complete the response.
      await expect.element(screen.getByText('How many hours did you sleep?')).toBeVisible();
    });

    it('never takes the place of what was answered elsewhere since', async () => {
      await leave(0, [1, '8']);
      await show(1);
      CoreApp.instance.setForceOffline(true);
      await leave(0, [2, '3']);

      await demo.control({ advance: 600 });
      const { token } = await demo.signIn();
      // Skips the item that asks nothing. The ids of the other two are needed for the field names
      // below.
      const [, water, sleep] = await show(0);
      const body = new URLSearchParams({
        wstoken: token,
        wsfunction: 'mod_feedback_process_page',
        feedbackid: String(feedbackId),
        page: '0',
        'responses[0][name]': `multichoice_${water.id}[0]`,
        'responses[0][value]': '1',
        'responses[1][name]': `numeric_${sleep.id}`,
        'responses[1][value]': '11',
      });
      // Sent past the client, as another device would do it, so the client doesn't know of these
      // answers when it synchronises.
      await fetch(`${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json`, { method: 'POST', body });

      CoreApp.instance.setForceOffline(false);
      await AddonModFeedbackSync.instance.syncAll();
      const [refused] = await FEEDBACK_OUTBOX.list();
      expect(refused.refusal).toBe('Your answers were changed on the site in the meantime.');
      // What the user wrote offline is kept with the refusal, here the 3 hours, so it can still be
      // read.
      expect(refused.about.written.join()).toContain('<br>3</p>');
      // The form shows the site's 1 and 11, not the 2 and 3 that were written offline.
      expect((await show(0)).map(answerOf)).toEqual(['', '1', '11']);
    });
  });
});
