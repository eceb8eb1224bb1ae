/*
 * Turns the report of a student's retake into plain data that a screen can show. prepareRetake
 * formats the totals and passes the HTML of each answer to readAnswer, which parses it and picks a
 * kind by the page and by the first control it finds. Nothing is kept between calls.
 */
import { convertToElement } from '@/services/utils/text/html';
import { formatFloat } from '@/services/utils/utils/values';
import { CoreTimeUtils } from '@/singletons/companions';
import type { AddonModLessonAnswerPage, AddonModLessonUserRetake } from './lesson-records';
import { QUESTION_TYPES } from '../judge/answers';

/** The answer of a student, taken out of the form in which the site shows it. */
export type AddonModLessonShownAnswer =
  | { kind: 'button'; buttonText: string; content: string }
  | { kind: 'checkbox'; name: string; checked: boolean; highlight: boolean; content: string }
  | { kind: 'text'; value: string }
  | { kind: 'select'; content: string; value: string }
  | { kind: 'html'; content: string };

export interface AddonModLessonShownPage extends Omit<AddonModLessonAnswerPage, 'answerdata'> {
  /**
   * An answer that came without a badge has an empty string here.
   */
  answers: readonly { answer: AddonModLessonShownAnswer; badge: string }[];
  response: string;
  /**
   * Empty when the score is missing or counts as zero, so "0.00" shows nothing; any other score
   * stays as the site sent it.
   */
  score: string;
}

export interface AddonModLessonShownRetake {
  /** Missing while the retake isn't completed. */
  stats?: { grade: string; earned: string; total: string; timeTaken: string; completed: number };
  pages: readonly AddonModLessonShownPage[];
}

export function prepareRetake({ userstats, answerpages }: AddonModLessonUserRetake): AddonModLessonShownRetake {
  const { gradeinfo, grade, timetotake, completed } = userstats ?? {};
  // Without gradeinfo, stats is undefined as a whole. The grade is rounded to two decimals before
  // it is formatted: 66.6667 becomes 6666.67, then 6667, then 66.67.
  return {
    stats: gradeinfo && {
      grade: formatFloat(Math.round(grade * 100) / 100),
      earned: formatFloat(gradeinfo.earned),
      total: formatFloat(gradeinfo.total),
      timeTaken: CoreTimeUtils.instance.formatTime(timetotake),
      completed,
    },
    pages: answerpages.map(({ answerdata, ...page }) => ({
      ...page,
      answers: (answerdata?.answers ?? []).map(([answer, badge]) => ({
        answer: readAnswer(page, answer),
        badge: badge ?? '',
      })),
      response: answerdata?.response ?? '',
      score: Number(answerdata?.score) === 0 ? '' : (answerdata?.score ?? ''),
    })),
  };
}

function readAnswer({ page }: Pick<AddonModLessonAnswerPage, 'page'>, html: string): AddonModLessonShownAnswer {
  const element = convertToElement(html);
  const input = element.querySelector('input');
  // Changes the parsed element itself, so whatever is needed from a control has to be read before
  // this is called.
  const withoutControls = (): string => {
    element.querySelectorAll('input, select').forEach((control) => control.remove());
    return element.innerHTML.trim();
  };
  // Has to come before the check of the type, which would hand back the HTML of a content page
  // with its button still in it.
  if (page?.qtype === QUESTION_TYPES.content) {
    const buttonText = element.querySelector('input[type="button"]')?.getAttribute('value') ?? '';
    return { kind: 'button', buttonText, content: withoutControls() };
  }
  // A missing page ends here too, since undefined isn't 0.
  if (page?.type !== 0) {
    return { kind: 'html', content: html };
  }
  if (input?.type === 'checkbox' || input?.type === 'radio') {
    const { name, checked } = input;
    const highlight = !!element.querySelector('.highlight');
    return { kind: 'checkbox', name, checked, highlight, content: withoutControls() };
  }
  if (input?.type === 'text' || input?.type === 'number') {
    return { kind: 'text', value: input.value };
  }
  const select = element.querySelector('select');
  if (select) {
    // Read before withoutControls removes the select. A select without options gives an empty
    // string.
    const value = select.selectedOptions[0]?.text.trim() ?? '';
    return { kind: 'select', value, content: withoutControls() };
  }
  return { kind: 'html', content: html };
}
