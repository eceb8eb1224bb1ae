import { Component, signal, viewChildren } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { QUESTIONS } from '@demo-site/school/questions';
import type { AskedQuestion } from '@demo-site/questions/asked';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { askQuestion, recordOf } from '@testing/questions';
import { signIn } from '@testing/signed-in';
import {
  CoreQuestion,
  CoreQuestionAnswers,
  CoreQuestionBehaviourButton,
  CoreQuestionComponent,
  CoreQuestionHelper,
  CoreQuestionRecord,
} from '.';
import { CoreQuestionModule } from './question.module';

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
  aborted = false;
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
  return (Object.keys(RIGHT) as Name[]).map((name, index) => ({
    question: askQuestion(QUESTIONS[name], 'deferredfeedback', index + 1),
    answers: Object.fromEntries(
      Object.entries(RIGHT[name]!).map(([field, value]) => [`q7:${index + 1}_${field}`, value]),
    ),
  }));
}

describe('a question', () => {
  setUpClient(withFeatures(CoreQuestionModule));

  let attempt: ComponentFixture<AttemptComponent>;
  const form = (): HTMLFormElement => attempt.nativeElement.querySelector('form');
  const read = (): CoreQuestionAnswers => CoreQuestionHelper.instance.getAnswersFromForm(form());
  const field = (name: string): string | undefined => read()[`q7:3_${name}`];

  async function show(...questions: CoreQuestionRecord[]): Promise<void> {
    attempt = TestBed.createComponent(AttemptComponent);
    attempt.componentInstance.questions.set(questions);
    await eventually(() =>
      expect(attempt.nativeElement.querySelectorAll('input[name$=":sequencecheck"]')).toHaveLength(questions.length),
    );
  }

  /** Sends what the form holds, as a player does. */
  function send(question: AskedQuestion, pressed: CoreQuestionAnswers = {}): void {
    question.process(new Map(Object.entries({ ...read(), ...pressed })));
  }

  beforeEach(async () => void (await signIn(demoSite())));

  it('gives back what was answered before, and nothing else, whatever its type', async () => {
    const all = allQuestions();
    const expected: CoreQuestionAnswers = {};
    for (const { question, answers } of all) {
      question.process(new Map(Object.entries({ ...answers, [`${question.prefix}:sequencecheck`]: '1' })));
      Object.assign(expected, answers, { [`${question.prefix}:sequencecheck`]: '2' });
    }
    await show(...all.map(({ question }) => recordOf(question)));
    const given = Object.entries(read()).filter(([name]) => !name.endsWith('_attachments'));
    expect(Object.fromEntries(given)).toEqual(expected);
  });

  it('shows the answers of the device in place of the site’s, unless the site has gone on', async () => {
    const all = allQuestions();
    const records = all.map(({ question }) => recordOf(question));
    const answersAt = (check: string): CoreQuestionAnswers =>
      Object.assign(
        {},
        ...all.map(({ question, answers }) => ({ ...answers, [`${question.prefix}:sequencecheck`]: check })),
      );
    expect(CoreQuestion.instance.restoreAnswers(records, answersAt('0'))).toEqual(records);
    await show(...CoreQuestion.instance.restoreAnswers(records, answersAt('1')));
    expect(read()).toMatchObject(answersAt('1'));
  });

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
          await eventually(() => expect(document.querySelector('ion-action-sheet')).toBeNull());
        }
      },
    ],
    [
      'sentence',
      async () => {
        for (const [place, word] of ['limpet', 'barnacle', 'shore crab', 'tide pool'].entries()) {
          await userEvent.click(page.getByRole('button', { name: word, exact: true }));
          await userEvent.click(page.getByRole('button', { name: `Place ${place + 1}: empty` }));
        }
      },
    ],
  ];
  it.each(byHand)('counts as right when the right answer is given on screen (%s)', async (name, answer) => {
    const question = askQuestion(QUESTIONS[name]);
    await show(recordOf(question));
    await answer();
    await attempt.whenStable();
    send(question);
    question.finish();
    expect(question.state).toBe('gradedright');
  });

  it('takes a saved choice back in the way of the site, and sends none where none was made', async () => {
    const question = askQuestion(QUESTIONS.period);
    await show(recordOf(question));
    const clear = page.getByRole('button', { name: 'Clear my choice' });
    await expect.element(clear).toBeDisabled();
    expect(field('answer')).toBeUndefined();
    await userEvent.click(page.getByText(/About six hours/));
    expect(field('answer')).toBe('0');
    await userEvent.click(clear);
    await attempt.whenStable();
    expect(field('answer')).toBe('-1');
  });

  it('is left alone by the site until all its fields are in the form', async () => {
    attempt = TestBed.createComponent(AttemptComponent);
    attempt.componentInstance.questions.set([recordOf(askQuestion(QUESTIONS.gaps))]);
    const seen: CoreQuestionAnswers[] = [];
    await eventually(() => {
      seen.push(read());
      expect(field(':sequencecheck')).toBe('1');
    });
    const incomplete = seen.filter((answers) => 'q7:3_:sequencecheck' in answers && !('q7:3_p3' in answers));
    expect(incomplete).toEqual([]);
  });

  it('has a fresh sequence check in its form at once', async () => {
    const question = askQuestion(QUESTIONS.moon);
    await show(recordOf(question));
    question.check = 8;
    const checks = CoreQuestion.instance.getSequenceChecks([recordOf(question)]);
    attempt.componentInstance.components()[0].replaceSequenceCheck(checks);
    expect(field(':sequencecheck')).toBe('8');
  });

  it('can be checked and tried again with the buttons of its behaviour', async () => {
    const question = askQuestion(QUESTIONS.period, 'interactive');
    await show(recordOf(question));
    await userEvent.click(page.getByText(/About six hours/));
    await userEvent.click(page.getByRole('button', { name: 'Check' }));
    send(question, attempt.componentInstance.pressed!.answers);
    await show(recordOf(question));
    await expect.element(page.getByText(/Not quite\. Try again\./)).toBeVisible();
    await userEvent.click(page.getByRole('button', { name: 'Try again' }));
    send(question, attempt.componentInstance.pressed!.answers);
    expect(question.waits).toBe(false);
  });

  it('asks how certain the answer is', async () => {
    await show(recordOf(askQuestion(QUESTIONS.moon, 'deferredcbm')));
    expect(field('-certainty')).toBeUndefined();
    await userEvent.click(page.getByText(/Fairly/));
    await attempt.whenStable();
    expect(field('-certainty')).toBe('2');
  });

  it('takes no field of a comment for an answer', async () => {
    const question = askQuestion(QUESTIONS.moon);
    question.grade(1, '<input name="q7:3_answer" value="mine"> Well done');
    await show(recordOf(question));
    await expect.element(page.getByText(/Well done/)).toBeVisible();
    expect(field('answer')).not.toBe('mine');
  });

  it.each(['layers', 'map', 'sentence'] as const)('gives up when there is nothing to drag (%s)', async (name) => {
    const record = recordOf(askQuestion(QUESTIONS[name]));
    attempt = TestBed.createComponent(AttemptComponent);
    attempt.componentInstance.questions.set([
      { ...record, html: record.html.replace(/draghome|markertext|"marker/g, '') },
    ]);
    await eventually(() => expect(attempt.componentInstance.aborted).toBe(true));
    expect(read()).toEqual({});
  });
});
