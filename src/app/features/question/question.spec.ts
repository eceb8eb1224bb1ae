/*
 * Shows questions of the demo site in real components in a browser and checks what their form
 * would send back. The site's side of a question comes from askAlone, and recordAlone makes of it
 * the record that the app shows. From there show renders records, read collects the fields of the
 * form, and send hands them to the question on the site's side, which can then be graded or shown
 * again. Field names start with q7, a colon and the number of the question, which is 3 where a
 * test gives none. The last group also follows attached files through temporary, kept and uploaded
 * states.
 */
import { Component, signal, viewChildren } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import type { DeviceFileEntry } from '@/device/file';
import { CoreFileUploader } from '@/services/file-uploader';
import { CoreFile, CoreSites } from '@/singletons/companions';
import { QUESTIONS } from '@demo-site/school/questions';
import { askAlone, recordAlone } from '@demo-site/questions/alone';
import type { AskedQuestion } from '@demo-site/questions/asked';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually, found } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import {
  CoreQuestion,
  CoreQuestionAnswers,
  CoreQuestionBehaviourButton,
  CoreQuestionComponent,
  CoreQuestionHelper,
  CoreQuestionOffline,
  CoreQuestionRecord,
} from '.';
import { CoreQuestionModule } from './question.module';

/**
 * Stands in for a page that asks questions. The form cancels its own submission, as a button in a
 * question would otherwise make the browser leave the test page. Records are tracked by identity,
 * so a new record object gets a new component.
 */
@Component({
  selector: 'app-attempt',
  imports: [CoreQuestionComponent],
  template: `
    <form (submit)="$event.preventDefault()">
      @for (question of questions(); track question) {
        <core-question [question]="question" (onAbort)="aborted = true" (buttonClicked)="pressed = $event" />
      }
    </form>
  `,
})
class AttemptComponent {
  readonly questions = signal<CoreQuestionRecord[]>([]);
  readonly components = viewChildren(CoreQuestionComponent);
  /**
   * Stays true once a question has given up; a new fixture starts with false again.
   */
  aborted = false;
  /**
   * The last button that was pressed, with the answers that have to be sent along for it.
   */
  pressed?: CoreQuestionBehaviourButton;
}

type Name = keyof typeof QUESTIONS;

/** What is right for each question, as fields of the site. */
const RIGHT: Partial<Record<Name, CoreQuestionAnswers>> = {
  moon: { answer: 'moon' },
  capital: { answer: 'full' },
  height: { answer: '3.5', unit: 'm' },
  speed: { answer: '4', unit: 'kn' },
  period: { answer: '1' },
  animals: { choice0: '1', choice1: '1', choice2: '0' },
  neap: { answer: '1' },
  words: { sub0: '1', sub1: '3', sub2: '4' },
  gaps: { p1: '1', p2: '1', p3: '2' },
  table: {
    sub1_answer: '9',
    sub2_answer: '1',
    sub3_answer: '1',
    sub4_choice0: '1',
    sub4_choice1: '1',
    sub4_choice2: '0',
  },
  sentence: { p1: '1', p2: '2', p3: '3', p4: '1' },
  layers: { p1: '1', p2: '2', p3: '3', p4: '1' },
  map: { c1: '120,290', c2: '400,150', c3: '280,300;10,10' },
  note: { answer: 'Rain &\n <wind>', answerformat: '2' },
  report: { answer: '<p>Crabs &amp; more</p>', answerformat: '1' },
  tone: { answer: '440' },
};

/** All questions of the table on one page, with the fields that a right answer to each of them has. */
function allQuestions(): { question: AskedQuestion; answers: CoreQuestionAnswers }[] {
  // The position in RIGHT gives the number of the question, and the field names must carry the
  // same one: height comes third, so its fields are q7:3_answer and q7:3_unit. A question that
  // RIGHT doesn't list, such as log, is left out.
  return (Object.keys(RIGHT) as Name[]).map((name, index) => ({
    question: askAlone(QUESTIONS[name], 'deferredfeedback', index + 1),
    answers: Object.fromEntries(
      Object.entries(RIGHT[name]!).map(([field, value]) => [`q7:${index + 1}_${field}`, value]),
    ),
  }));
}

describe('a question', () => {
  setUpClient(withFeatures(CoreQuestionModule));

  let demo: DemoSite;
  let attempt: ComponentFixture<AttemptComponent>;
  // A function and not a value, because each call of show replaces the fixture and with it the
  // form.
  const form = (): HTMLFormElement => attempt.nativeElement.querySelector('form');
  const read = (): CoreQuestionAnswers => CoreQuestionHelper.instance.getAnswersFromForm(form());
  // For question 3 only. The underscore is added here, so names that begin with another sign are
  // passed with it: ":sequencecheck" reads q7:3_:sequencecheck.
  const field = (name: string): string | undefined => read()[`q7:3_${name}`];

  // Components are loaded on demand, so the fields appear some time after the records are set.
  // Waiting for one sequence check per question keeps a test from reading a form that is still
  // empty. Tests of questions that don't get that far, or of the time before, create the fixture
  // themselves.
  async function show(...questions: CoreQuestionRecord[]): Promise<void> {
    attempt = TestBed.createComponent(AttemptComponent);
    attempt.componentInstance.questions.set(questions);
    await eventually(() =>
      expect(attempt.nativeElement.querySelectorAll('input[name$=":sequencecheck"]')).toHaveLength(questions.length),
    );
  }

  /** Sends what the form holds, as a player does. */
  function send(question: AskedQuestion, pressed: CoreQuestionAnswers = {}): void {
    // What the pressed button adds is spread last, so it wins over a field of the same name in the
    // form.
    question.process(new Map(Object.entries({ ...read(), ...pressed })));
  }

  beforeEach(async () => {
    demo = demoSite();
    await signIn(demo);
  });

  it('gives back what was answered before, and nothing else, whatever its type', async () => {
    const all = allQuestions();
    const expected: CoreQuestionAnswers = {};
    for (const { question, answers } of all) {
      // The site takes an answer only with the check it gave out, here 1. Having taken it, the
      // question stands at 2, and that is what the form must hold afterwards.
      question.process(new Map(Object.entries({ ...answers, [`${question.prefix}:sequencecheck`]: '1' })));
      Object.assign(expected, answers, { [`${question.prefix}:sequencecheck`]: '2' });
    }
    await show(...all.map(({ question }) => recordAlone(question)));
    // Numbers of draft areas come from the site and aren't listed in RIGHT, so they are dropped
    // before the comparison. That one is exact: a surplus field fails as well as a missing one.
    const given = Object.entries(read()).filter(([name]) => !/_attachments$|:itemid$/.test(name));
    expect(Object.fromEntries(given)).toEqual(expected);
  });

  it('shows the answers of the device in place of the site’s, unless the site has gone on', async () => {
    const all = allQuestions();
    const records = all.map(({ question }) => recordAlone(question));
    const answersAt = (check: string): CoreQuestionAnswers =>
      Object.assign(
        {},
        ...all.map(({ question, answers }) => ({ ...answers, [`${question.prefix}:sequencecheck`]: check })),
      );
    // The records stand at check 1. Answers given at 0 belong to another state of the question, so
    // the records must come back unchanged.
    expect(CoreQuestion.instance.restoreAnswers(records, answersAt('0'))).toEqual(records);
    await show(...CoreQuestion.instance.restoreAnswers(records, answersAt('1')));
    // Compares only the listed fields, because the form also holds the draft areas that came with
    // the questions.
    expect(read()).toMatchObject(answersAt('1'));
  });

  // Ways to reach a right answer with pointer and keyboard alone, at least one for each of several
  // kinds of input. The name picks the question and also appears in the title of the test.
  const byHand: [Name, () => Promise<unknown>][] = [
    ['moon', () => userEvent.type(page.getByRole('textbox'), 'moon')],
    [
      'speed',
      async () => {
        await userEvent.type(page.getByRole('textbox'), '4');
        await userEvent.click(page.getByText(/kn/));
      },
    ],
    ['period', () => userEvent.click(page.getByText(/A little more than/))],
    [
      'animals',
      async () => {
        await userEvent.click(page.getByText(/Limpets/));
        // Tuna is ticked and then unticked, and must end up as a box that was never touched:
        // choice2 has to be sent as 0 for the answer to be right.
        await userEvent.click(page.getByText(/Tuna/));
        await userEvent.click(page.getByText(/Tuna/));
        await userEvent.click(page.getByText(/Barnacles/));
      },
    ],
    [
      'words',
      async () => {
        for (const [stem, meaning] of [
          ['Ebb', 'The water falls'],
          ['Flood', 'The water rises'],
          ['Slack water', 'The water stands still'],
        ]) {
          // The framework draws the list over its button.
          (page.getByRole('button', { name: new RegExp(`^${stem}`) }).element() as HTMLElement).click();
          await userEvent.click(page.getByRole('radio', { name: meaning }));
          // The next button is clicked only after the list has left the page. Otherwise two lists
          // could be there at once, and the search for a radio button would find choices of the
          // old one.
          await eventually(() => expect(document.querySelector('ion-action-sheet')).toBeNull());
        }
      },
    ],
    [
      'sentence',
      async () => {
        for (const [place, word] of ['limpet', 'barnacle', 'shore crab', 'tide pool'].entries()) {
          // The item is taken first and then put into its place. An exact name is needed, since a
          // search for part of a name would also find a filled place, such as "Place 1: limpet".
          await userEvent.click(page.getByRole('button', { name: word, exact: true }));
          await userEvent.click(page.getByRole('button', { name: `Place ${place + 1}: empty` }));
        }
      },
    ],
  ];
  it.each(byHand)('counts as right when the right answer is given on screen (%s)', async (name, answer) => {
    const question = askAlone(QUESTIONS[name]);
    await show(recordAlone(question));
    await answer();
    // The click may have changed state that isn't drawn yet, and send reads the fields from the
    // DOM.
    await attempt.whenStable();
    send(question);
    // Under the default behaviour the grade is known only when the question is finished, so the
    // state is looked at after this.
    question.finish();
    expect(question.state).toBe('gradedright');
  });

  it('takes a saved choice back in the way of the site, and sends none where none was made', async () => {
    const question = askAlone(QUESTIONS.period);
    await show(recordAlone(question));
    const clear = page.getByRole('button', { name: 'Clear my choice' });
    await expect.element(clear).toBeDisabled();
    // An untouched question has no answer field at all, which differs from the -1 that is sent
    // once a choice has been taken back.
    expect(field('answer')).toBeUndefined();
    await userEvent.click(page.getByText(/About six hours/));
    expect(field('answer')).toBe('0');
    await userEvent.click(clear);
    await attempt.whenStable();
    expect(field('answer')).toBe('-1');
    // Keyboards go on where one can choose again.
    await userEvent.keyboard('{ArrowDown}');
    // An arrow key chooses a radio button only while the focus is within their group. Reading 1
    // thus proves that the focus went from the button to the choices, where the next one after 0
    // was taken.
    expect(field('answer')).toBe('1');
  });

  it('is left alone by the site until all its fields are in the form', async () => {
    attempt = TestBed.createComponent(AttemptComponent);
    attempt.componentInstance.questions.set([recordAlone(askAlone(QUESTIONS.gaps))]);
    const seen: CoreQuestionAnswers[] = [];
    // Every attempt of the wait stores a snapshot of the form, so states on the way are seen too.
    // Waiting with show would miss them.
    await eventually(() => {
      seen.push(read());
      expect(field(':sequencecheck')).toBe('1');
    });
    // The third gap is the last, so a snapshot with the sequence check but without p3 was taken of
    // a half-built question. No such moment may exist, because the site accepts whatever comes
    // with a valid check.
    const incomplete = seen.filter((answers) => 'q7:3_:sequencecheck' in answers && !('q7:3_p3' in answers));
    expect(incomplete).toEqual([]);
  });

  it('has a fresh sequence check in its form at once', async () => {
    const question = askAlone(QUESTIONS.moon);
    await show(recordAlone(question));
    question.check = 8;
    const checks = CoreQuestion.instance.getSequenceChecks([recordAlone(question)]);
    attempt.componentInstance.components()[0].replaceSequenceCheck(checks);
    // Read without waiting: the new value must be in the form when replaceSequenceCheck returns,
    // or answers sent right after it would carry the old one.
    expect(field(':sequencecheck')).toBe('8');
  });

  it('can be checked and tried again with the buttons of its behaviour', async () => {
    const question = askAlone(QUESTIONS.period, 'interactive');
    await show(recordAlone(question));
    await userEvent.click(page.getByText(/About six hours/));
    await userEvent.click(page.getByRole('button', { name: 'Check' }));
    send(question, attempt.componentInstance.pressed!.answers);
    // Checking changed the question on the site's side, so it is drawn anew from a fresh record.
    // The new fixture has no pressed button yet, which means that the second send can only use
    // "Try again".
    await show(recordAlone(question));
    await expect.element(page.getByText(/Not quite\. Try again\./)).toBeVisible();
    await userEvent.click(page.getByRole('button', { name: 'Try again' }));
    send(question, attempt.componentInstance.pressed!.answers);
    expect(question.waits).toBe(false);
  });

  it('asks how certain the answer is', async () => {
    await show(recordAlone(askAlone(QUESTIONS.moon, 'deferredcbm')));
    // Without a choice the field is missing, so nothing is claimed about certainty on the user's
    // behalf.
    expect(field('-certainty')).toBeUndefined();
    await userEvent.click(page.getByText(/Fairly/));
    await attempt.whenStable();
    expect(field('-certainty')).toBe('2');
  });

  it('takes no field of a comment for an answer', async () => {
    const question = askAlone(QUESTIONS.moon);
    // The comment holds an input with the very name of the answer field. Were it collected with
    // the form, its value would replace what the user wrote.
    question.grade(1, '<input name="q7:3_answer" value="mine"> Well done');
    await show(recordAlone(question));
    await expect.element(page.getByText(/Well done/)).toBeVisible();
    expect(field('answer')).not.toBe('mine');
  });

  it('leaves a text with pictures alone where the site takes none, and no field in it is an answer', async () => {
    const record = recordAlone(askAlone(QUESTIONS.report));
    const picture = `<img src="${demo.url}/draftfile.php/5/user/draft/1/crab.png">`;
    // The text goes into a textarea, where markup of the site is escaped. In the replacement
    // below, "$&" puts the closing tag back behind the inserted text.
    const text = `${picture}<input name="q7:4_answer" value="mine"> My crab`.replace(/</g, '&lt;');
    attempt = TestBed.createComponent(AttemptComponent);
    attempt.componentInstance.questions.set([
      { ...record, responsefileareas: undefined, html: record.html.replace('</textarea>', `${text}$&`) },
    ]);
    await expect.element(page.getByText('My crab')).toBeVisible();
    await expect.element(page.getByText(/contains files/)).toBeVisible();
    // Neither the answer nor its sequence check may be in the form, so the site keeps the text it
    // has. The input inside the text names question 4 and must not turn up either. As the check is
    // missing, show would wait in vain here.
    expect(Object.keys(read())).toEqual(['q7:3_attachments']);
  });

  it('shows program code as it was written', async () => {
    const question = askAlone(QUESTIONS.log);
    question.process(
      new Map([...Object.entries({ 'q7:3_:sequencecheck': '1', 'q7:3_answer': 'if low:\n    walk()' })]),
    );
    question.finish();
    await show(recordAlone(question));
    const answer = page.getByText(/walk/);
    await expect.element(answer).toBeVisible();
    // Unlike textContent, innerText follows the layout: line breaks and indents that the styles
    // collapse would be missing from it.
    expect((answer.element() as HTMLElement).innerText).toContain('if low:\n    walk()');
  });

  it('names the pictures of its answer as the site does, not by the address of a draft', async () => {
    const record = recordAlone(askAlone(QUESTIONS.report));
    // The first two addresses lie in draft area 77, which the hidden field names as that of the
    // answer: one as a plain path, one encoded and with a folder. The third lies in area 8 and has
    // to stay as it is. For the second, what follows 77 is decoded to /a/crab.png and put behind
    // the placeholder.
    const files = [
      '/5/user/draft/77/crab.png',
      '?file=%2F5%2Fuser%2Fdraft%2F77%2Fa%2Fcrab.png',
      '/5/user/draft/8/b.png',
    ];
    const pictures = files.map((file) => `&lt;img src="${demo.url}/draftfile.php${file}"&gt;`).join('');
    const draft = '<input type="hidden" name="q7:3_answer:itemid" value="77">';
    await show({ ...record, html: record.html.replace('</textarea>', `${pictures}$&${draft}`) });
    await eventually(() => {
      const answer = CoreQuestion.instance.getAnswersForSite(read())['q7:3_answer'];
      expect(Array.from(answer.matchAll(/src="([^"]*)"/g), ([, address]) => address)).toEqual([
        '@@PLUGINFILE@@/crab.png',
        '@@PLUGINFILE@@/a/crab.png',
        `${demo.url}/draftfile.php/5/user/draft/8/b.png`,
      ]);
    });
  });

  it('lets the user take another item while one that was placed is held', async () => {
    await show(recordAlone(askAlone(QUESTIONS.sentence)));
    const item = (name: string) => page.getByRole('button', { name, exact: true });
    await userEvent.click(item('limpet'));
    await userEvent.click(page.getByRole('button', { name: 'Place 1: empty' }));
    await userEvent.click(page.getByRole('button', { name: 'Place 1: limpet' }));
    await userEvent.click(item('barnacle'));
    // Clicking the filled place took limpet up again, and clicking barnacle changed what is held.
    // Limpet must still count as placed in between, or it would be lost without having been moved.
    expect(field('p1')).toBe('1');
    await userEvent.click(page.getByRole('button', { name: 'Place 2: empty' }));
    expect(read()).toMatchObject({ 'q7:3_p1': '1', 'q7:3_p2': '2' });
  });

  it.each(['layers', 'map', 'sentence'] as const)('is left as it is when it lacks its items (%s)', async (name) => {
    const record = recordAlone(askAlone(QUESTIONS[name]));
    attempt = TestBed.createComponent(AttemptComponent);
    attempt.componentInstance.questions.set([
      { ...record, html: record.html.replace(/draghome|markertext|"marker/g, '') },
    ]);
    await eventually(() => expect(attempt.componentInstance.aborted).toBe(true));
    await expect.element(page.getByText(/can't show questions of this type/)).toBeVisible();
    const onSite = CoreQuestion.instance.getSavedAnswers(record);
    // After giving up, the form must still hold exactly what the site has saved, so that sending
    // the page doesn't alter the answer.
    await eventually(() => expect(read()).toEqual(onSite));
  });

  it('has its items dragged to where the pointer lets them go, also when the page scrolls or was turned', async () => {
    await show(
      recordAlone(askAlone(QUESTIONS.layers, undefined, 3)),
      recordAlone(askAlone(QUESTIONS.map, undefined, 4)),
    );
    const find = (selector: string): Element => attempt.nativeElement.querySelector(selector);
    // Plays a whole drag of the primary pointer. The press goes to the item, the move and the
    // release go to the window, as the pointer may have left the item by then. The last two
    // arguments say where in the target it is let go, as fractions of its width and height.
    const drag = (selector: string, to: Element, x = 0.5, y = 0.5): void => {
      const middle = find(selector).getBoundingClientRect();
      const point = (type: string, clientX: number, clientY: number): PointerEvent =>
        new PointerEvent(type, { bubbles: true, isPrimary: true, pointerId: 1, clientX, clientY });
      // Markers are held by their tip.
      const [startX, startY] = [middle.left + middle.width / 2, middle.top + (selector.includes('marker') ? 12 : 5)];
      find(selector).dispatchEvent(point('pointerdown', startX, startY));
      window.dispatchEvent(point('pointermove', startX + 9, startY + 9));
      // At the edge of the screen the page scrolls.
      form().style.marginTop = '-40px';
      // Measured after the page has moved by 40 pixels. An implementation that remembers positions
      // from the start of the drag would miss the target.
      const target = to.getBoundingClientRect();
      window.dispatchEvent(point('pointerup', target.left + target.width * x, target.top + target.height * y));
      form().style.marginTop = '';
    };
    // The first item of each question is dragged in a narrow form and the second in a wide one, so
    // the same fixture goes through a change of size.
    for (const [width, item] of [
      [320, 1],
      [620, 2],
    ]) {
      form().style.width = `${width}px`;
      find('.ddarea').scrollIntoView();
      drag(`.draghome.group1.choice${item}`, find(`.core-question-place:nth-of-type(${item})`));
      find('.ddarea .marker').scrollIntoView({ block: 'end' });
      drag(`.draghomes .marker.choice${item}`, find('.droparea:has(.marker, + .draghomes > .marker)'), 0.25, 0.5);
    }
    // Both markers were dropped at a quarter of the width and half of the height. In a picture of
    // 600 by 360 that is 150,180, and the result is the same at either width because the site
    // counts in pixels of the picture, not of the screen.
    expect(read()).toMatchObject({ 'q7:3_p1': '1', 'q7:3_p2': '2', 'q7:4_c1': '150,180', 'q7:4_c2': '150,180' });
  });

  it('says so when its picture can’t be loaded, and is there after another try', async () => {
    const picture = `${demo.url}/webservice/pluginfile.php/10002/course/overviewfiles/course.png`;
    const record = recordAlone(askAlone(QUESTIONS.map));
    // Many faults in a row, so that a repeated request can't succeed before the user asks for
    // another try.
    await demo.control({ faults: [{ kind: 'status', path: 'pluginfile', times: 100 }] });
    attempt = TestBed.createComponent(AttemptComponent);
    // Replaces the picture that is embedded in the HTML by one that has to be fetched, as only a
    // request can fail.
    attempt.componentInstance.questions.set([
      { ...record, html: record.html.replace(/src="data:[^"]*"/, `src="${picture}"`) },
    ]);
    const again = page.getByRole('button', { name: 'Try again' });
    await expect.element(again).toBeVisible();
    // While the picture is missing the form stays empty, even of the sequence check, so nothing
    // can be sent for a question that the user couldn't see.
    expect(read()).toEqual({});
    await demo.control({ clearFaults: true });
    await userEvent.click(again);
    await eventually(() => expect(field(':sequencecheck')).toBe('1'));
  });

  describe('with files', () => {
    const DRAFT = 'q7:3_attachments';
    // The name is also written as the content, which lets a test recognise a file by its text
    // alone.
    const pick = (name: string): Promise<DeviceFileEntry> =>
      CoreFile.instance.writeFile(`tmp/uploads/${name}/${name}`, name);

    /** As the user does, once the field for files is there. */
    async function attach(record: CoreQuestionRecord, name: string): Promise<void> {
      // The list is set on the record only when the field for files is shown. It must be the same
      // record object that was given to show, because the file is added to that list in place.
      const attachments = await found(() => record.attachments);
      attachments.push(await pick(name));
    }

    async function contentOnSite(draftId: string, name: string): Promise<string> {
      const site = CoreSites.instance.getCurrentSite()!;
      // The address of a draft file contains the context of the user, which the test doesn't know.
      // Uploading a small file makes the site name it.
      const { contextid } = await site.uploadFile((await pick('probe.txt')).toURL(), {});
      const address = `${site.getURL()}/webservice/pluginfile.php/${contextid}/user/draft/${draftId}/${name}`;
      return (await fetch(`${address}?token=${site.getToken()}`)).text();
    }

    it('adds them to the draft area that came with it', async () => {
      const draftId = await CoreFileUploader.instance.uploadFiles([await pick('first.txt')]);
      const record: CoreQuestionRecord = recordAlone(askAlone(QUESTIONS.report));
      // Puts the area that holds first.txt where the record had its own number, so that the
      // question seems to have come with a file in it.
      record.html = record.html!.replaceAll('value="5"', `value="${draftId}"`);
      await show(record);
      await attach(record, 'second.txt');
      const answers = await CoreQuestionHelper.instance.prepareAnswers([record], read(), false, 'mod_quiz', 1);
      // The number must stay the same: a new area would hold second.txt without the file that was
      // there before.
      expect(answers[DRAFT]).toBe(String(draftId));
      expect(await contentOnSite(answers[DRAFT], 'second.txt')).toBe('second.txt');

      // What was kept before that, without a network, must not come back.
      await CoreQuestionOffline.instance.keepFiles(DRAFT, [await pick('older.txt')]);
      await CoreQuestionHelper.instance.clearTmpData([record], 'mod_quiz', 1);
      expect(await CoreQuestionOffline.instance.getFiles(DRAFT)).toBeUndefined();
    });

    it('keeps them until its answer is sent, whatever is saved while the user types', async () => {
      const siteId = CoreSites.instance.getCurrentSiteId();
      const record: CoreQuestionRecord = recordAlone(askAlone(QUESTIONS.report));
      await show(record);
      await attach(record, 'notes.txt');
      // With true the files are kept on the device for later, where false in the test above
      // uploads them at once.
      const answers = await CoreQuestionHelper.instance.prepareAnswers([record], read(), true, 'mod_quiz', 1);
      await CoreQuestionOffline.instance.saveAnswers('mod_quiz', 9, { ...answers, 'q7:4_answer': 'another question' });
      // A later save that names only question 3. It must neither drop the answer to question 4 nor
      // detach the file, although the form knows nothing of the kept copy.
      await CoreQuestionOffline.instance.saveAnswers('mod_quiz', 9, { ...read(), 'q7:3_answer': 'more' });
      await CoreQuestionHelper.instance.clearTmpData([record], 'mod_quiz', 1);
      // Empties the folder that the file was picked from, so what is sent below can only come from
      // the kept copy.
      await CoreFile.instance.clearTmpFolder();

      const { answers: sent } = await CoreQuestionOffline.instance.getAnswersToSend('mod_quiz', 9, siteId);
      expect(sent).toMatchObject({ 'q7:3_answer': 'more', 'q7:4_answer': 'another question' });
      // Preparing the answers for sending uploads the kept file and puts the number of its draft
      // area into the field.
      expect(await contentOnSite(sent[DRAFT], 'notes.txt')).toBe('notes.txt');
      await CoreQuestionOffline.instance.removeAnswers('mod_quiz', 9);
      expect(await CoreQuestionOffline.instance.getAnswers('mod_quiz', 9)).toEqual({});
      // Files are stored apart from the answers, so it is checked separately that they went with
      // them.
      expect(await CoreQuestionOffline.instance.getFiles(DRAFT)).toBeUndefined();
    });
  });
});
