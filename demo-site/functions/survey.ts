/*
 * Serves surveys: their listing, their questions, and one set of answers from each person.
 * Question ids are computed from the survey's instance and the positions of question and row, and
 * submitting builds the same ids again to check the keys sent. Who has answered is kept as a set
 * for each survey, which starts from the plan; the answers themselves are checked but not kept.
 */
import { defineByCourses, defineView, noteChange } from '../activities.ts';
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, list, record, text } from '../schema.ts';
import type { SurveyPlan, SurveyQuestionPlan } from '../school/activities/survey.ts';
import type { Activity } from '../school/courses.ts';
import { memory } from '../world.ts';

const questionsOf = ({ settings }: Activity): SurveyPlan['questions'] =>
  (settings as Partial<SurveyPlan>).questions ?? [];

/** Who has answered each survey. */
const answeredBy = memory(
  (world) =>
    new Map(
      world.school.allOf('survey').map((survey) => [survey.id, new Set((survey.settings as Partial<SurveyPlan>).by)]),
    ),
);

const open = ({ world, person }: Call, instance: number) => world.school.openInstance(person, 'survey', instance);

/**
 * Row 0 is the question itself. In survey 2 the question at position 1 gets 2020 and its second
 * row 2022, so a question has room for 19 rows and a survey for 50 questions.
 */
const idOf = (survey: Activity, question: number, row = 0): number => survey.instance * 1000 + question * 20 + row;

/**
 * Grids give 1 to 3 by what they ask, with `found` as the default; a single question gives 1 with
 * options and 0 without.
 */
const typeOf = ({ rows, asks, options }: SurveyQuestionPlan): number =>
  rows ? { found: 1, preferred: 2, both: 3 }[asks ?? 'found'] : options ? 1 : 0;

/** The names under which a grid takes the answer to a row. */
const keysOf = ({ asks = 'found' }: SurveyQuestionPlan, id: number): string[] => [
  ...(asks === 'preferred' ? [] : [`q${id}`]),
  ...(asks === 'found' ? [] : [`qP${id}`]),
];

defineByCourses('mod_survey_get_surveys_by_courses', 'survey', 'surveys', ({ world, person }, activity) => ({
  template: 1,
  days: 0,
  questions: '',
  surveydone: Number(answeredBy(world).get(activity.id)!.has(person.id)),
  timecreated: activity.changed,
  timemodified: activity.changed,
}));

defineView('mod_survey_view_survey', 'survey', 'surveyid');

define('mod_survey_get_questions', { surveyid: int }, ({ surveyid }, call) => {
  const survey = open(call, surveyid);
  const questions = questionsOf(survey).flatMap((question, number) => {
    const { text: words, intro = '', options = [], rows = [] } = question;
    const common = { options: options.join(','), type: typeOf(question), intro };
    const id = idOf(survey, number);
    const rowIds = rows.map((_, row) => idOf(survey, number, row + 1));
    // A grid turns into one entry that names its rows in `multi`, followed by an entry for each
    // row that points back through `parent`.
    return [
      { ...common, id, text: words, shorttext: words, multi: rowIds.join(','), parent: 0 },
      ...rows.map((row, index) => ({ ...common, id: rowIds[index], text: row, shorttext: row, multi: '', parent: id })),
    ];
  });
  return { questions, warnings: [] };
});

define(
  'mod_survey_submit_answers',
  { surveyid: int, answers: list(record({ key: text, value: text })) },
  ({ surveyid, answers }, call) => {
    const { world, person } = call;
    const survey = open(call, surveyid);
    const done = answeredBy(world).get(survey.id)!;
    if (done.has(person.id)) {
      throw new SiteError('alreadysubmitted', 'You have answered this survey already.');
    }
    const given = new Map(answers.map(({ key, value }) => [key, value]));
    for (const [number, question] of questionsOf(survey).entries()) {
      const { rows, options = [] } = question;
      const id = idOf(survey, number);
      const keys = rows ? rows.flatMap((_, row) => keysOf(question, idOf(survey, number, row + 1))) : [`q${id}`];
      for (const key of keys) {
        const value = given.get(key);
        // Each expected key is taken out once read, so whatever remains after the loop belongs to
        // no question.
        given.delete(key);
        // A missing answer counts as 0, which a single question accepts but a grid row does not.
        // With 5 options a row takes 1 to 5; a text that is no number fails both comparisons.
        // Without options anything passes.
        const place = Number(value ?? 0);
        const isFine = options.length ? place >= (rows ? 1 : 0) && place <= options.length : true;
        if (!isFine) throw new SiteError('invalidanswer', 'Some of the questions have not been answered.');
      }
    }
    if (given.size) throw new SiteError('invalidkey', `Invalid question: ${[...given.keys()].join(', ')}`);
    // Marked only after all checks, so that a refused submission can be sent again.
    done.add(person.id);
    noteChange(world, survey, 'answers', person);
    world.progress.fulfil(person, survey, 'submitted');
    return { status: true, warnings: [] };
  },
);
