import type { DeviceFileEntry } from '@/device/file';
import { CoreQuestion, CoreQuestionAnswers, CoreQuestionRefusal } from '@/features/question';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreOutbox } from '@/services/sync/outbox';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { isAnswered } from './attempt-questions';
import { AddonModQuiz } from './quiz';
import type { AddonModQuizQuiz } from './quiz-records';

/** What sites didn't take from attempts. It is only shown from here, to be read, copied and discarded. */
const NOT_TAKEN = new CoreOutbox<object>('AddonModQuizNotTaken');

interface LeftOver {
  /** HTML. */
  written: readonly string[];
  files: readonly DeviceFileEntry[];
}

/** What only the user can say again, as HTML: no choices, numbers or places. */
export function wordsIn(answers: CoreQuestionAnswers): string[] {
  return fieldsWithWords(answers).map(({ html }) => html);
}

function fieldsWithWords(answers: CoreQuestionAnswers): { slot: number; html: string }[] {
  return Object.entries(answers)
    .filter(([name, text]) => isAnswered(name, text) && /[^\d\s.,;-]/.test(text))
    .map(([name, text]) => ({
      slot: Number(/^q\d+:(\d+)_/.exec(name)?.[1]),
      html: answers[`${name}format`] === '1' ? text : CoreTextUtils.instance.escapeHTML(text),
    }));
}

/** What a finished attempt lacks, as far as the user may see it; otherwise all. */
export async function findMissing(
  { coursemodule: cmId }: AddonModQuizQuiz,
  attemptId: number,
  answers: CoreQuestionAnswers,
  files: readonly DeviceFileEntry[],
  siteId: string,
): Promise<LeftOver> {
  const words = fieldsWithWords(answers);
  if (!words.length && !files.length) {
    return { written: [], files };
  }
  const options = { cmId, readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
  const reading = AddonModQuiz.instance.getAttemptReview(attemptId, options);
  const { questions } = await reading.catch((error: unknown) => {
    if (!isWebServiceError(error)) {
      throw error;
    }
    return { questions: [] };
  });
  const textOf = (html?: string): string => CoreQuestion.instance.getShownText({ html });
  const shown = new Map(questions.map(({ slot, html }) => [slot, textOf(html)]));
  const fileNames = questions
    .flatMap(({ responsefileareas = [] }) => responsefileareas)
    .flatMap((area) => area.files?.map(({ filename }) => filename) ?? []);
  return {
    written: words.filter(({ slot, html }) => !shown.get(slot)?.includes(textOf(html))).map(({ html }) => html),
    files: files.filter(({ name }) => !fileNames.includes(name)),
  };
}

/** Keeps words and files for the user, on the page of the quiz. */
export async function keepNotTaken(
  { id, course, coursemodule }: AddonModQuizQuiz,
  reason: string,
  { written, files }: LeftOver,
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
    await keepNotTaken(quiz, reason, { written: [], files }, siteId);
  }
  return reasons.length
    ? Translate.instance.instant('addon.mod_quiz.filesnottaken', { $a: reasons.join(' ') })
    : undefined;
}
