import { Translate } from '@/singletons/platform';

/** A question as the site has it. All texts are plain. */
export interface AddonModSurveySiteQuestion {
  id: number;
  text: string;
  intro: string;
  /** The grid that it is a row of; 0 for none. */
  parent: number;
  /** The ids of its own rows: "1,2". */
  multi: string;
  /** "never,often,always" */
  options: string;
  /** Of a question with rows: what it asks about, see `PHRASINGS`. Otherwise 0 for words, above 0 for options. */
  type: number;
}

/** A question as the screen shows it. A grid comes first, then its rows. */
export interface AddonModSurveyQuestion {
  id: number;
  num: number;
  text: string;
  intro: string;
  /** Under which the site takes the answer. Empty for a grid itself. */
  name: string;
  required: boolean;
  type: number;
  /** 0 for all but the rows of a grid. */
  parent: number;
  optionsArray: readonly string[];
  /** The rows of a grid. */
  multiArray: readonly AddonModSurveyQuestion[];
}

/** The place of an option, or words. */
export type AddonModSurveyAnswers = Readonly<Record<string, number | string | undefined>>;

interface Phrasing {
  name: string;
  text: string;
}

const FOUND: Phrasing = { name: 'q', text: 'addon.mod_survey.ifoundthat' };
const PREFERRED: Phrasing = { name: 'qP', text: 'addon.mod_survey.ipreferthat' };
const PHRASINGS: Readonly<Record<number, readonly Phrasing[]>> = { 1: [FOUND], 2: [PREFERRED], 3: [FOUND, PREFERRED] };

const split = (list: string): string[] => (list ? list.split(',').map((one) => one.trim()) : []);

/** Puts the site's questions in the order in which they are answered. */
export function formatQuestions(questions: readonly AddonModSurveySiteQuestion[]): AddonModSurveyQuestion[] {
  let num = 0;
  return questions
    .filter(({ parent }) => !parent)
    .flatMap((question) => {
      const optionsArray = split(question.options);
      const rows = split(question.multi).flatMap((id) => questions.find((row) => row.id === Number(id)) ?? []);
      if (!rows.length) {
        const name = `${FOUND.name}${question.id}`;
        return { ...question, num: ++num, name, required: false, optionsArray, multiArray: [] };
      }
      const phrasings = PHRASINGS[question.type] ?? [FOUND];
      const multiArray = rows.flatMap((row) => {
        num++;
        return phrasings.map(({ name, text }) => ({
          ...row,
          num,
          name: `${name}${row.id}`,
          // Where only one thing is asked, the question says it itself.
          text: phrasings.length > 1 ? `${Translate.instance.instant(text)} ${row.text}` : row.text,
          required: true,
          parent: question.id,
          optionsArray,
          multiArray: [],
        }));
      });
      return [{ ...question, num: 0, name: '', required: false, optionsArray, multiArray }, ...multiArray];
    });
}

/** Whether they can be sent: all that must be answered is, and at least something. */
export function isValidResponse(questions: readonly AddonModSurveyQuestion[], answers: AddonModSurveyAnswers): boolean {
  const answered = questions.filter((question) => isAnswered(question, answers));
  return answered.length > 0 && questions.every((question) => !question.required || answered.includes(question));
}

/** An answer in words, for people. */
export function wordsOf(
  { name, parent, optionsArray }: AddonModSurveyQuestion,
  answers: AddonModSurveyAnswers,
): string {
  const answer = answers[name];
  return typeof answer === 'number' ? (optionsArray[parent ? answer - 1 : answer] ?? '') : (answer?.trim() ?? '');
}

/** The answer as the site takes it. It counts options from 1: 0 is none. */
export function valueOf({ name, parent, type }: AddonModSurveyQuestion, answers: AddonModSurveyAnswers): string {
  const answer = answers[name];
  return typeof answer === 'number' ? String(parent ? answer : answer + 1) : (answer ?? (type > 0 ? '0' : ''));
}

function isAnswered(question: AddonModSurveyQuestion, answers: AddonModSurveyAnswers): boolean {
  return !!question.name && !!wordsOf(question, answers);
}
