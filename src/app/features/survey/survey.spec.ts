/*
 * Checks surveys in two ways: the pure functions that order questions and translate answers, with
 * made-up questions, and the whole screen in a browser against a demo site. The screen tests sign
 * in, open a survey by its module id, and switch the network off or plant faults at the site to
 * see what becomes of the answers. Each makes its own demo site, so a survey answered in one test
 * is still open in the next.
 */
import { page } from 'vitest/browser';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreApp } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { indexScreen } from './handlers';
import { SURVEY_OUTBOX } from './services/survey-offline';
import {
  AddonModSurveySiteQuestion,
  formatQuestions,
  isValidResponse,
  valueOf,
  wordsOf,
} from './services/survey-questions';
import { AddonModSurveySync } from './services/survey-sync';
import { AddonModSurveyModule } from './survey.module';

const MOMENTS = 2211;
const DONE_BEFORE = 2212;

const SUBMIT = 'mod_survey_submit_answers';

describe('a survey', () => {
  setUpClient(
    withFeatures(AddonModSurveyModule),
    ...providePages([{ path: 'home', children: [moduleRoute('survey/:cmId', indexScreen)] }]),
  );

  // Fills in what a test doesn't care about; the defaults describe a lone question that is
  // answered in words.
  const question = (given: Partial<AddonModSurveySiteQuestion>): AddonModSurveySiteQuestion => ({
    id: 1,
    text: '',
    intro: '',
    parent: 0,
    multi: '',
    options: '',
    type: 0,
    ...given,
  });
  // A grid whose rows are listed as 12 before 11, unlike their order in the list, and whose type 3
  // asks each row twice. After it come a question with options and one for words.
  const questions = () =>
    formatQuestions([
      question({ id: 10, text: 'Your teachers', multi: '12,11', options: 'never, often', type: 3 }),
      question({ id: 11, text: 'they listen.', parent: 10 }),
      question({ id: 12, text: 'they explain.', parent: 10 }),
      question({ id: 13, text: 'How long?', options: 'short,long', type: 1 }),
      question({ id: 14, text: 'What else?' }),
    ]);

  it('asks what people found and what they prefer, in the order of the grid', () => {
    const [grid, ...others] = questions();
    expect(grid).toMatchObject({ text: 'Your teachers', optionsArray: ['never', 'often'], name: '' });
    // The rows stand both inside their grid and after it, as equal questions: two rows with two
    // phrasings each make four.
    expect(grid.multiArray).toEqual(others.slice(0, 4));
    expect(others.map(({ num, name, text }) => `${num}. ${name} ${text}`)).toEqual([
      '1. q12 I found that they explain.',
      '1. qP12 I prefer that they explain.',
      '2. q11 I found that they listen.',
      '2. qP11 I prefer that they listen.',
      '3. q13 How long?',
      '4. q14 What else?',
    ]);
  });

  it('counts the options of a question from 1 for the site, which takes 0 for none', () => {
    // The gaps skip qP12, q11 and qP11. Left are a row of the grid, the question with options and
    // the one for words.
    const [, row, , , , alone, words] = questions();
    // A row counts its options from 1 already, so 2 is "often" and is sent as it is. A question on
    // its own counts from 0, so 0 is "short" and is sent as "1". Words are trimmed for people but
    // not for the site.
    const answers = { q12: 2, q13: 0, q14: ' So much. ' };
    expect([row, alone, words].map((one) => [valueOf(one, answers), wordsOf(one, answers)])).toEqual([
      ['2', 'often'],
      ['1', 'short'],
      [' So much. ', 'So much.'],
    ]);
    // Without an answer only a type above 0 gives "0". The row has type 0 itself, since it doesn't
    // take over the type of its grid.
    expect([row, alone, words].map((one) => valueOf(one, {}))).toEqual(['', '0', '']);
  });

  it.each([
    [{}, false],
    [{ q12: 1, qP12: 1, q11: 1 }, false],
    [{ q12: 1, qP12: 1, q11: 1, qP11: 2 }, true],
  ])('can be sent with %j: %s', (answers, isValid) => {
    // In the second case qP11 is missing, and every phrasing of every row is required. In the
    // third, q13 and q14 stay open without harm.
    expect(isValidResponse(questions(), answers)).toBe(isValid);
  });

  async function open(cmId: number): Promise<DemoSite> {
    const demo = demoSite();
    await signIn(demo);
    await openPages(`/home/survey/${cmId}`);
    return demo;
  }

  const field = (name: string) => page.getByRole('textbox', { name });

  async function submit(): Promise<void> {
    // The angle brackets show later whether the text was escaped: unescaped, the word would vanish
    // as a tag.
    await field('What surprised you most?').fill('The <cold>.');
    await page.getByRole('button', { name: 'Submit' }).click();
    await answerAlert('OK');
  }

  it('that was answered leads to its results on the site', async () => {
    await open(DONE_BEFORE);
    await expect.element(page.getByText(/You have completed this survey/)).toBeVisible();
    await expect.element(page.getByText('Results')).toBeVisible();
    expect(page.getByText('You have done this one.').elements()).toHaveLength(0);
  });

  it('is answered without a network, once, also when the site’s answer gets lost', async () => {
    const demo = await open(MOMENTS);
    await expect.element(field('What surprised you most?')).toBeVisible();
    CoreApp.instance.setForceOffline(true);
    await submit();
    // Waits until the answers are stored before the network returns; otherwise they might be sent
    // at once and the fault would come too late.
    await expect.element(page.getByText(/This survey has changes/)).toBeVisible();
    expect(field('What surprised you most?').elements()).toHaveLength(0);

    await demo.control({ faults: [{ kind: 'lost', function: SUBMIT }] });
    CoreApp.instance.setForceOffline(false);
    // The site takes the answers but its reply is lost, so this first run may fail. The second has
    // to notice that the survey is done and must not send again.
    await AddonModSurveySync.instance.syncAll().catch(() => undefined);
    await AddonModSurveySync.instance.syncAll();
    await expect.element(page.getByText(/You have completed this survey/)).toBeVisible();
    const sent = (await demo.requests()).flatMap(({ functions }) => functions).filter(({ name }) => name === SUBMIT);
    // Counts the calls that reached the site, which shows that the second run only asked.
    expect(sent).toHaveLength(1);
  });

  it('keeps what the site refuses, to be read and given up', async () => {
    const demo = await open(MOMENTS);
    await expect.element(field('What surprised you most?')).toBeVisible();
    CoreApp.instance.setForceOffline(true);
    await submit();
    await expect.element(page.getByText(/This survey has changes/)).toBeVisible();
    await demo.control({
      faults: [{ kind: 'error', function: SUBMIT, error: { errorcode: 'closed', message: 'Closed' } }],
    });
    CoreApp.instance.setForceOffline(false);
    // No catch here: a refusal is kept with the entry and doesn't make the run fail, unlike a lost
    // reply.
    await AddonModSurveySync.instance.syncAll();
    await expect.element(page.getByText("The site didn't accept it: Closed")).toBeVisible();
    await expect.element(page.getByText(/The <cold>\./)).toBeVisible();
    await page.getByRole('button', { name: 'Discard' }).click();
    await answerAlert('Delete');
    await expect.element(field('What surprised you most?')).toBeVisible();
    // Discarding has to empty the outbox as well, or the questions would not come back at the next
    // reading.
    expect(await SURVEY_OUTBOX.has()).toBe(false);
  });

  it('still has its answers when the app was closed before they were sent', async () => {
    await open(MOMENTS);
    await field('What surprised you most?').fill('The cold.');
    // Gives the draft time to be saved on its own, since nothing here submits or saves it.
    await new Promise((resolve) => setTimeout(resolve, 700));
    await openPages(`/home/survey/${MOMENTS}`);
    // The field of the first opening may still be in the document, so the last match is the one to
    // look at.
    await eventually(async () =>
      expect(field('What surprised you most?').elements().at(-1)).toHaveProperty('value', 'The cold.'),
    );
  });
});
