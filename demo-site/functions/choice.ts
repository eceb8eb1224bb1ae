/*
 * Lets people see the options of a choice, answer, withdraw and look at the results. The answers
 * of a world are kept as a list of sets of person ids per choice, and a set's place in that list
 * is the place of its option in the plan. Clients know options by the number from optionId, which
 * is turned back into a place when an answer comes in. Submitting and withdrawing check the
 * opening times and the plan first and change the sets only afterwards.
 */
import { defineByCourses, defineView, noteChange } from '../activities.ts';
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, list } from '../schema.ts';
import type { ChoicePlan } from '../school/activities/choice.ts';
import type { Activity } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import { pictureUrl } from './webservice.ts';

/**
 * The place of a word in this list is the number sent to the client, 0 for 'never' up to 3 for
 * 'always', so the order matters.
 */
const SHOW_RESULTS = ['never', 'answered', 'closed', 'always'];

/**
 * The defaults come first, so what the activity sets itself wins over them.
 */
const settingsOf = ({ settings }: Activity) => ({ options: [], results: 'never', ...settings }) as ChoicePlan;
/**
 * Instance 4 numbers its options from 41. Numbers are distinct between choices only up to ten
 * options: an eleventh would get 51, the first of instance 5.
 */
const optionId = ({ instance }: Activity, place: number): number => instance * 10 + place + 1;

/** Who has chosen each option, in the order of the options. */
const answers = memory(
  (world) =>
    new Map(
      world.school
        .allOf('choice')
        .map((choice) => [choice.id, settingsOf(choice).options.map(({ by }) => new Set(by))] as const),
    ),
);

/**
 * Hands out the live sets, so adding to or deleting from them changes the stored answers.
 */
const answersTo = ({ world }: Call, choice: Activity) => answers(world).get(choice.id)!;

const open = ({ world, person }: Call, instance: number) => world.school.openInstance(person, 'choice', instance);

/**
 * A missing or zero time sets no limit. The moments of opening and closing themselves still count
 * as open.
 */
function checkTime({ world }: Call, { opens, due }: ChoicePlan): void {
  if (opens && opens > world.now()) throw new SiteError('notopenyet', 'Sorry, this activity is not available yet.');
  if (due && due < world.now())
    throw new SiteError('expired', 'Sorry, this activity is closed and no longer available.');
}

defineByCourses('mod_choice_get_choices_by_courses', 'choice', 'choices', (_, activity) => {
  const choice = settingsOf(activity);
  return {
    publish: !!choice.named,
    showresults: SHOW_RESULTS.indexOf(choice.results),
    display: 0,
    allowupdate: !choice.final,
    allowmultiple: !!choice.several,
    showunanswered: false,
    includeinactive: true,
    limitanswers: choice.options.some(({ places }) => places),
    showavailable: !!choice.showsPlaces,
    timeopen: choice.opens ?? 0,
    timeclose: choice.due ?? 0,
    showpreview: !!choice.previewed,
    timemodified: activity.changed,
    completionsubmit: activity.doneWhen === 'submitted',
  };
});

defineView('mod_choice_view_choice', 'choice', 'choiceid');

define('mod_choice_get_choice_options', { choiceid: int }, ({ choiceid }, call) => {
  const choice = open(call, choiceid);
  const { options, opens, previewed } = settingsOf(choice);
  // Before the opening a choice without preview shows an empty list instead of failing.
  const isHidden = !!opens && opens > call.world.now() && !previewed;
  const chosen = answersTo(call, choice);
  return {
    options: (isHidden ? [] : options).map(({ text, places = 0 }, place) => {
      // An option with 3 places and 3 answers is disabled for others, but not for those three, who
      // may keep their choice.
      const checked = chosen[place].has(call.person.id);
      return {
        id: optionId(choice, place),
        text: show(call, text),
        maxanswers: places,
        displaylayout: false,
        countanswers: chosen[place].size,
        checked,
        disabled: !!places && chosen[place].size >= places && !checked,
      };
    }),
    warnings: [],
  };
});

define('mod_choice_get_choice_results', { choiceid: int }, ({ choiceid }, call) => {
  const { world, person } = call;
  const choice = open(call, choiceid);
  const { options, results, due, named } = settingsOf(choice);
  const chosen = answersTo(call, choice);
  const teaches = world.school.teaches(person, world.school.course(choice.courseId));
  // Who may not see the results yet gets an empty list, not an error. An answer to any one option
  // is enough for 'answered', and 'closed' needs a closing time that has passed.
  const isVisible =
    teaches ||
    results === 'always' ||
    (results === 'answered' && chosen.some((people) => people.has(person.id))) ||
    (results === 'closed' && !!due && due < world.now());
  // Counts people, not answers. If 4 people took part, 3 chose the first option and 2 the second,
  // the shares are 75 and 50 percent, together more than 100.
  const total = new Set(chosen.flatMap((people) => [...people])).size;
  return {
    options: (isVisible ? options : []).map(({ text, places = 0 }, place) => ({
      id: optionId(choice, place),
      text: show(call, text),
      maxanswer: places,
      numberofuser: chosen[place].size,
      percentageamount: total ? (chosen[place].size * 100) / total : 0,
      userresponses: (named || teaches ? [...chosen[place]] : []).map((id) => {
        const user = world.accounts.byId(id)!;
        return {
          userid: id,
          fullname: fullName(user),
          profileimageurl: pictureUrl(call, user),
          answerid: optionId(choice, place) * 100 + id,
          timemodified: choice.changed,
        };
      }),
    })),
    warnings: [],
  };
});

define(
  'mod_choice_submit_choice_response',
  { choiceid: int, responses: list(int) },
  ({ choiceid, responses }, call) => {
    const { world, person } = call;
    const choice = open(call, choiceid);
    const plan = settingsOf(choice);
    checkTime(call, plan);
    const chosen = answersTo(call, choice);
    // An id that belongs to no option of this choice becomes -1 and is refused below, as is an
    // empty response.
    const places = responses.map((id) => chosen.findIndex((_, place) => optionId(choice, place) === id));
    if (!places.length || places.includes(-1) || (places.length > 1 && !plan.several)) {
      throw new SiteError('invalidresponse', 'Your response is not one of the options.');
    }
    if (plan.final && chosen.some((people) => people.has(person.id))) {
      throw new SiteError('sorryalreadyanswered', 'You have answered already, and answers can not be changed.');
    }
    if (places.some((place) => isFull(chosen[place], plan.options[place].places, person.id))) {
      throw new SiteError('choicefull', 'This choice is full and no longer available.');
    }
    // The new response replaces the old one as a whole: options that are not in it lose the
    // person. Since the checks are done by now, a refused response leaves the answers as they
    // were.
    chosen.forEach((people, place) => (places.includes(place) ? people.add(person.id) : people.delete(person.id)));
    noteChange(world, choice, 'answers', person);
    world.progress.fulfil(person, choice, 'submitted');
    return { answers: [], warnings: [] };
  },
);

/**
 * Without a number of places, or with 0, an option is never full. Somebody who already holds a
 * place isn't turned away when they send the same answer again.
 */
const isFull = (people: ReadonlySet<number>, places: number | undefined, personId: number): boolean =>
  !!places && people.size >= places && !people.has(personId);

define('mod_choice_delete_choice_responses', { choiceid: int }, ({ choiceid }, call) => {
  const choice = open(call, choiceid);
  const plan = settingsOf(choice);
  checkTime(call, plan);
  // A final choice is reported as a warning with status false, whereas a choice out of its time
  // throws in checkTime before this.
  if (plan.final) {
    const message = 'You may not withdraw your answer.';
    return { status: false, warnings: [{ item: 'choice', itemid: choiceid, warningcode: 'cantdelete', message }] };
  }
  answersTo(call, choice).forEach((people) => people.delete(call.person.id));
  noteChange(call.world, choice, 'answers', call.person);
  // The activity counts as submitted through an answer, so withdrawing takes a completion back.
  if (call.world.progress.isDone(call.person, choice)) call.world.progress.set(call.person, choice, 0);
  return { status: true, warnings: [] };
});
