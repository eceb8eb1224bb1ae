import { Injectable } from '@angular/core';
import { makeSingleton } from '@/singletons/singleton';
import { fillIn, withDraftsOf, withPlaceholders } from './answers';
import { answersIn, contentOf, sequenceCheckOf, textOf } from './content';
import type { CoreQuestionAnswers, CoreQuestionRecord, CoreQuestionSequenceChecks } from './records';

/** The class that shows a state, by the site's name of it. Others have nothing to show. */
const STATE_CLASSES: Readonly<Record<string, string>> = {
  complete: 'answersaved',
  finished: 'answersaved',
  manfinished: 'answersaved',
  needsgrading: 'requiresgrading',
  gradedright: 'correct',
  mangrright: 'correct',
  gradedpartial: 'partiallycorrect',
  mangrpartial: 'partiallycorrect',
  gradedwrong: 'incorrect',
  mangrwrong: 'incorrect',
  gaveup: 'notanswered',
  mangaveup: 'notanswered',
};

/** The records of questions: what the site sends, made ready for screens. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionProvider {
  /** Adds the mark and the class of the state. The records of the site stay as they are. */
  prepareQuestions(questions: readonly CoreQuestionRecord[]): CoreQuestionRecord[] {
    return questions.map((question) => ({
      ...question,
      readableMark: question.html ? textOf(contentOf(question).querySelector('.info .grade')) : '',
      stateClass: this.getStateClass(question.state),
    }));
  }

  /** "core-question-correct" and the like; empty when there is nothing to show. */
  getStateClass(state: string | undefined): string {
    return state && Object.hasOwn(STATE_CLASSES, state) ? `core-question-${STATE_CLASSES[state]}` : '';
  }

  /** The check that goes with the answers of each question. The site refuses answers to an older state of a question. */
  getSequenceChecks(questions: readonly CoreQuestionRecord[]): CoreQuestionSequenceChecks {
    const checks: CoreQuestionSequenceChecks = {};
    for (const question of questions) {
      const check = sequenceCheckOf(contentOf(question));
      if (check) {
        checks[question.slot] = check;
      }
    }
    return checks;
  }

  /** What the site holds as answered: the fields of a question with their values. */
  getSavedAnswers(question: CoreQuestionRecord): CoreQuestionAnswers {
    return answersIn(contentOf(question));
  }

  /** What a question shows, as plain text: with what stands in its fields. */
  getShownText(question: Pick<CoreQuestionRecord, 'html'>): string {
    const content = contentOf(question);
    const fields = Array.from(
      content.querySelectorAll('input, textarea'),
      (field) => field.getAttribute('value') ?? '',
    );
    return [textOf(content), ...fields].join(' ').replace(/\s+/g, ' ').trim();
  }

  /**
   * The answers as they go to the site. Those on the device stay as they are shown.
   *
   * @param saved What the site has of them now, where they may be some days old.
   */
  getAnswersForSite(answers: CoreQuestionAnswers, saved: CoreQuestionAnswers = {}): CoreQuestionAnswers {
    return withDraftsOf(saved, withPlaceholders(answers));
  }

  /** The questions with answers of the device in place of those that the site knows. Sequence checks stay. */
  restoreAnswers(questions: readonly CoreQuestionRecord[], answers: CoreQuestionAnswers): CoreQuestionRecord[] {
    return questions.map((question) => {
      const content = contentOf(question);
      return fillIn(content, answers) ? { ...question, html: content.innerHTML, isRestored: true } : question;
    });
  }
}

export class CoreQuestion extends makeSingleton(CoreQuestionProvider) {}
