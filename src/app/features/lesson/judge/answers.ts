import { escapeHTML } from '@/singletons/escape';
import { escapeForRegex } from '@/services/utils/text/format';
import { htmlIsBlank, htmlToText } from '@/services/utils/text/html';
import type { AddonModLessonAnswer, AddonModLessonFormData, AddonModLessonPage } from '../services/lesson-records';
import type { AddonModLessonCopy } from './copy';

export const QUESTION_TYPES = {
  shortAnswer: 1,
  trueFalse: 2,
  multipleChoice: 3,
  matching: 5,
  numerical: 8,
  essay: 10,
  content: 20,
} as const;

/** What a question makes of what somebody sent. */
export interface AddonModLessonVerdict {
  correct: boolean;
  /** The answer that decides what follows. Without one the question comes again. */
  answer?: AddonModLessonAnswer;
  /** HTML; empty when the teacher wrote nothing. */
  response: string;
}

/** Judges what was sent from the page of a question. Nothing when nothing was answered. */
export function judgeAnswer(
  copy: AddonModLessonCopy,
  page: AddonModLessonPage,
  data: AddonModLessonFormData,
): AddonModLessonVerdict | undefined {
  const answers = copy.answersOf(page.id);
  const decidedBy = (answer?: AddonModLessonAnswer): AddonModLessonVerdict => ({
    correct: !!answer && isCorrect(copy, page, answer),
    answer,
    response: answer?.response ?? '',
  });
  switch (page.qtype) {
    case QUESTION_TYPES.shortAnswer:
    case QUESTION_TYPES.numerical: {
      const written = (data['answer'] ?? '').trim();
      const matches = page.qtype === QUESTION_TYPES.numerical ? isInRange : page.qoption ? matchesRegExp : matchesWords;
      return written
        ? decidedBy(answers.find(({ answer = '' }) => matches(written, htmlToText(answer).trim())))
        : undefined;
    }
    case QUESTION_TYPES.essay:
      return htmlIsBlank(data['answer[text]']) ? undefined : { correct: false, answer: answers[0], response: '' };
    case QUESTION_TYPES.matching:
      return judgePairs(answers, data);
    default:
      if (page.qoption) {
        return judgeSeveral(copy, page, answers, data, decidedBy);
      }
      return data['answerid'] ? decidedBy(answers.find(({ id }) => id === Number(data['answerid']))) : undefined;
  }
}

/** What somebody answered, as HTML to be read. Nothing for a page without a question. */
export function describeAnswer(
  page: AddonModLessonPage,
  answers: readonly AddonModLessonAnswer[],
  data: AddonModLessonFormData,
): string[] {
  const describe = (): string[] => {
    switch (page.qtype) {
      case QUESTION_TYPES.shortAnswer:
      case QUESTION_TYPES.numerical:
        return [escapeHTML(data['answer'])];
      case QUESTION_TYPES.essay:
        return [data['answer[text]']];
      case QUESTION_TYPES.matching:
        return answers
          .filter(({ id }) => data[`response[${id}]`])
          .map(({ id, answer = '' }) => `${htmlToText(answer)} – ${escapeHTML(data[`response[${id}]`])}`);
      default:
        return answers
          .filter(({ id }) => data[`answer[${id}]`] === '1' || Number(data['answerid']) === id)
          .map(({ answer = '' }) => answer);
    }
  };
  return page.type === 0 ? [`<strong>${page.title ?? ''}</strong>`, ...describe()] : [];
}

/** With scores, what brings points is right; otherwise, what leads on. */
function isCorrect(copy: AddonModLessonCopy, page: AddonModLessonPage, answer: AddonModLessonAnswer): boolean {
  const { id, jumpto = 0, score = 0 } = answer;
  if (copy.lesson.custom) {
    return score > 0;
  }
  const target = copy.jump(page.id, id, jumpto);
  return jumpto !== 0 && (copy.isDraw(page.id, jumpto) || !copy.isEarlier(target, page.id));
}

/** All right ones and no other: the first right one decides. Otherwise the first wrong one that was chosen, or any. */
function judgeSeveral(
  copy: AddonModLessonCopy,
  page: AddonModLessonPage,
  answers: readonly AddonModLessonAnswer[],
  data: AddonModLessonFormData,
  decidedBy: (answer?: AddonModLessonAnswer) => AddonModLessonVerdict,
): AddonModLessonVerdict | undefined {
  const isChosen = ({ id }: AddonModLessonAnswer): boolean => data[`answer[${id}]`] === '1';
  if (!answers.some(isChosen)) {
    return undefined;
  }
  const right = answers.filter((answer) => isCorrect(copy, page, answer));
  const wrong = answers.filter((answer) => !right.includes(answer));
  if (right.every(isChosen) && !wrong.some(isChosen)) {
    return decidedBy(right[0]);
  }
  return { ...decidedBy(wrong.find(isChosen) ?? wrong[0]), correct: false };
}

/** The first two answers say what follows when all is right, and when not; then come the pairs. */
function judgePairs(
  [whenRight, whenWrong, ...pairs]: readonly AddonModLessonAnswer[],
  data: AddonModLessonFormData,
): AddonModLessonVerdict | undefined {
  const chosen = pairs.map(({ id }) => data[`response[${id}]`] ?? '');
  if (chosen.includes('')) {
    return undefined;
  }
  const correct = pairs.every(({ response = '' }, row) => plain(response) === plain(chosen[row]));
  const answer = correct ? whenRight : whenWrong;
  return { correct, answer, response: answer?.response || answer?.answer || '' };
}

const plain = (html: string): string => htmlToText(html).trim();

/** A star stands for any text. */
function matchesWords(written: string, pattern: string): boolean {
  return new RegExp(`^${pattern.split('*').map(escapeForRegex).join('.*')}$`, 'is').test(written);
}

function matchesRegExp(written: string, pattern: string): boolean {
  try {
    return new RegExp(`^(?:${pattern})$`, 'i').test(written);
  } catch {
    // Not every expression of a server is one here.
    return written.toLowerCase() === pattern.toLowerCase();
  }
}

function isInRange(written: string, range: string): boolean {
  const [from, to = from] = range.split(':').map(toNumber);
  const value = toNumber(written);
  return value >= from && value <= to;
}

/** Half of the world writes a comma. */
const toNumber = (text: string): number => Number(text.trim().replace(',', '.') || NaN);
