import type { CoreQuestionAnswers, CoreQuestionRefusal } from '@/features/question';
import { CoreOutbox } from '@/services/sync/outbox';
import { CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { isAnswered } from './attempt-questions';
import type { AddonModQuizQuiz } from './quiz-records';

/** What sites didn't take from attempts. It is only shown from here, to be read, copied and discarded. */
const NOT_TAKEN = new CoreOutbox<object>('AddonModQuizNotTaken');

/** What only the user can say again, as HTML: no choices, numbers or places. */
export function wordsIn(answers: CoreQuestionAnswers): string[] {
  return Object.entries(answers)
    .filter(([name, text]) => isAnswered(name, text) && /[^\d\s.,;-]/.test(text))
    .map(([name, text]) => (answers[`${name}format`] === '1' ? text : CoreTextUtils.instance.escapeHTML(text)));
}

/** Keeps words and files for the user, on the page of the quiz. */
export async function keepNotTaken(
  { id, course, coursemodule }: AddonModQuizQuiz,
  reason: string,
  { written = [], files = [] }: { written?: readonly string[]; files?: CoreQuestionRefusal['files'] },
  siteId?: string,
): Promise<void> {
  if (!written.length && !files.length) {
    return;
  }
  const about = { courseId: course, cmId: coursemodule, written };
  await NOT_TAKEN.put({ item: id, data: {}, about, files: [...files] }, siteId);
  const added = (await NOT_TAKEN.list(id, siteId)).filter(({ refusal }) => refusal === undefined);
  for (const entry of added) {
    await NOT_TAKEN.markRefused(entry, reason, siteId);
  }
}

/**
 * The same for files that the site refused, while it took all else.
 *
 * @returns What the user should know; nothing when all files were taken.
 */
export async function keepRefusedFiles(
  quiz: AddonModQuizQuiz,
  refusals: readonly CoreQuestionRefusal[],
  siteId?: string,
): Promise<string | undefined> {
  const reasons: string[] = [];
  for (const { files, reason } of refusals) {
    // First: they move to where they are kept.
    reasons.push([files.map(({ name }) => `“${name}”`).join(', '), reason].filter(Boolean).join(': '));
    await keepNotTaken(quiz, reason, { files }, siteId);
  }
  return reasons.length
    ? Translate.instance.instant('addon.mod_quiz.filesnottaken', { $a: reasons.join(' ') })
    : undefined;
}
