/*
 * Builds a page of an attempt with many questions and measures how long it takes to read the
 * answers from its form and store them, against writing as many plain rows. `showAttempt` signs
 * in, makes the questions without a quiz around them and puts the page into the running app.
 * Whoever calls it gets the form and has to call `remove` at the end, or the page stays in the
 * document.
 */
import { ApplicationRef, Component, createComponent, input } from '@angular/core';
import {
  CoreQuestion,
  CoreQuestionComponent,
  CoreQuestionHelper,
  CoreQuestionOffline,
  CoreQuestionRecord,
} from '@/features/question';
import { CoreInit, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { askAlone, recordAlone } from '@demo-site/questions/alone';
import { QUESTIONS } from '@demo-site/school/questions';
import { Benchmark, BenchmarkContext, compare } from './benchmark';

export const COUNT = 50;
const ROWS = 'bench_answers';

class App extends makeSingleton(ApplicationRef) {}

@Component({
  selector: 'app-bench-attempt',
  imports: [CoreQuestionComponent],
  template: `<form>
    @for (question of questions(); track question.slot) {
      <core-question [question]="question" />
    }
  </form>`,
})
class Attempt {
  readonly questions = input.required<CoreQuestionRecord[]>();
}

/** A page of an attempt with questions of all types, once everything can be answered. */
export async function showAttempt({ site }: BenchmarkContext): Promise<{
  questions: CoreQuestionRecord[];
  form: HTMLFormElement;
  remove(): void;
}> {
  await CoreInit.instance.ready();
  const { siteUrl, token, privateToken } = await CoreSites.instance.getUserToken(site, 'student', 'school');
  await CoreSites.instance.newSite(siteUrl, token, privateToken);

  // A plugin of the site would be asked for the questions of its type, and sometimes the user before that.
  const plans = Object.values(QUESTIONS).filter(({ type }) => type !== 'boat');
  // The plans repeat until there are enough questions: with 16 of them, index 16 takes the first
  // again, but under the number 17.
  const questions = Array.from({ length: COUNT }, (_, index) =>
    recordAlone(askAlone(plans[index % plans.length], undefined, index + 1)),
  );
  const attempt = createComponent(Attempt, { environmentInjector: App.instance.injector });
  // Set before the view is attached: the input is required, and a change detection that reads it
  // unset would throw.
  attempt.setInput('questions', CoreQuestion.instance.prepareQuestions(questions));
  document.querySelector('ion-app')!.append(attempt.location.nativeElement);
  App.instance.attachView(attempt.hostView);
  const form: HTMLFormElement = attempt.location.nativeElement.querySelector('form');
  // A question is taken as ready when its sequence check stands in the form, so one that never
  // draws such a field would keep this waiting.
  while (form.querySelectorAll('[name$=":sequencecheck"]').length < COUNT) {
    await new Promise((resolve) => requestAnimationFrame(resolve));
  }
  return { questions, form, remove: () => attempt.destroy() };
}

export const benchmarks: Benchmark[] = [
  {
    name: `the answers of a page of ${COUNT} questions read and stored, against one batch of as many rows`,
    atMost: 3,
    measure: async (context) => {
      const { questions, form, remove } = await showAttempt(context);
      const db = await CoreSites.instance.getSiteDb();
      await db.execute(`CREATE TABLE IF NOT EXISTS ${ROWS} (id INTEGER PRIMARY KEY, answers TEXT NOT NULL)`);
      // One row for each question, with its slot as the key, so the table never has more than 50
      // however often the batch is written.
      const rows = questions.map(({ slot }) => ({
        id: slot,
        answers: '{"q7:3_answer":"moon","q7:3_:sequencecheck":"1"}',
      }));
      const ratio = await compare(
        () => {
          const answers = CoreQuestionHelper.instance.getAnswersFromForm(form);
          return CoreQuestionOffline.instance.saveAnswers('mod_quiz', 1, answers);
        },
        () => db.insertRecords(ROWS, rows),
      );
      remove();
      return ratio;
    },
  },
];
