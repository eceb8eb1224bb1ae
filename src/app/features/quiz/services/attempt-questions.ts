import { CoreQuestionAnswers, CoreQuestionDelegate, CoreQuestionRecord } from '@/features/question';
import { makeSingleton } from '@/singletons/singleton';
import { Translate } from '@/singletons/platform';

class QuestionTypes extends makeSingleton(CoreQuestionDelegate) {}

/** In place of a sequence check: the answer is newer than all that the site has, which was sent from here too. */
export const UNKNOWN_CHECK = '';

/** Whether some of the answers have such a check. The site would pass over them without a word. */
export function hasUnknownChecks(answers: CoreQuestionAnswers): boolean {
  return Object.entries(answers).some(([name, value]) => name.endsWith(':sequencecheck') && value === UNKNOWN_CHECK);
}

/** Fields in which nothing was answered. */
const EMPTY_VALUES = ['', '0', '-1'];

/** Whether a field holds something that the user answered: no check, no flag, no number of a draft area. */
export function isAnswered(name: string, value: string): boolean {
  return !/_:|_-|answerformat$|:itemid$|_attachments$/.test(name) && !EMPTY_VALUES.includes(value);
}

/**
 * Questions of a list as they stand on the device: the site doesn't know yet that they are answered.
 *
 * @param withFiles The fields that files were attached to.
 */
export function answeredOnDevice(
  questions: readonly CoreQuestionRecord[],
  answers: CoreQuestionAnswers,
  withFiles: readonly string[],
): CoreQuestionRecord[] {
  const answered = new Set(
    Object.entries(answers)
      .filter(([name, value]) => isAnswered(name, value) || withFiles.includes(name))
      .map(([name]) => Number(/^q\d+:(\d+)_/.exec(name)?.[1])),
  );
  const status: string = Translate.instance.instant('core.question.answersaved');
  return questions.map((question) =>
    answered.has(question.slot) ? { ...question, status, stateClass: 'core-question-answersaved' } : question,
  );
}

/**
 * Why an attempt can't be handed in from here; empty when it can.
 *
 * @param notShown The slots of questions that the app couldn't show, whatever their type.
 */
export async function getPreventSubmitMessages(
  questions: readonly CoreQuestionRecord[],
  notShown: ReadonlySet<number>,
): Promise<string[]> {
  const types = new Set(questions.map(({ type }) => type));
  const broken = questions.filter(({ slot }) => notShown.has(slot)).map(({ type }) => type);
  const unsupported = new Set([...(await QuestionTypes.instance.getUnsupportedTypes([...types])), ...broken]);
  return Array.from(unsupported, (type): string =>
    Translate.instance.instant('core.question.errorquestionnotsupported', { $a: type }),
  );
}
