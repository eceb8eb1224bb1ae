/*
 * Runs the feedback activity: tells who may do what, hands out the items page by page, takes
 * answers and evaluates them. Each feedback has one state, with the finished responses and, by
 * person, what has been begun. Processing a page merges its answers into the begun ones until no
 * later page has anything to show, and then turns them into a finished response. Analyses and
 * reports count only finished responses. Items and their pages are worked out anew from the plan
 * in each call, so answers are tied to them by place alone.
 */
import { areaOf, defineByCourses, noteChange, viewed } from '../activities.ts';
import type { Warning } from '../activities.ts';
import { escapeHtml } from '../escape.ts';
import { missingCapability, SiteError } from '../errors.ts';
import { fileRecord } from '../files.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, optional, options } from '../schema.ts';
import type { FeedbackItemPlan, FeedbackPlan } from '../school/activities/feedback.ts';
import type { Activity } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';

/** Answers by the place of their item; several choices as "1|3". */
type Values = Map<number, string>;

interface Response {
  readonly id: number;
  readonly by: number;
  readonly time: number;
  readonly values: Values;
}

interface State {
  readonly finished: Response[];
  /** What people have begun, by their ids. */
  readonly begun: Map<number, { values: Values; page: number; time: number }>;
}

/**
 * The place is the index in the whole plan, with labels and page breaks counted, and serves as the
 * key of Values. Pages count from 0.
 */
type Item = FeedbackItemPlan & { readonly place: number; readonly page: number };

/** Pages of people and responses, when the caller says nothing. */
const PER_PAGE = 20;
/** So few answers of a group would tell who gave them. */
const LEAST_ANONYMOUS = 2;
/**
 * Sent by a form in place of a time; readPage puts the world's clock there instead.
 */
const NOW = '__CURRENT__TIMESTAMP__';

const planOf = ({ settings }: Activity) => ({ items: [], ...settings }) as FeedbackPlan;

function itemsOf(feedback: Activity): Item[] {
  // A break still belongs to the page it ends, as the counter goes up after it is read: a
  // question, a break and a question get the pages 0, 0 and 1.
  let page = 0;
  return planOf(feedback).items.map((item, place) => ({
    ...item,
    place,
    page: item.typ === 'pagebreak' ? page++ : page,
  }));
}

const takesAnswer = ({ typ }: FeedbackItemPlan): boolean => !['label', 'pagebreak'].includes(typ);
/**
 * Instance 4 numbers its items 401, 402 and so on. The numbers of two feedbacks stay apart for up
 * to 100 items each.
 */
const idOf = (feedback: Activity, { place }: Item): number => feedback.instance * 100 + place + 1;

const states = memory((world) => {
  let lastId = 4000;
  return new Map(
    world.school.allOf('feedback').map((feedback) => {
      const answered = itemsOf(feedback).filter(takesAnswer);
      // Planned values are listed by answerable item, without gaps for labels and breaks, so the
      // second value may belong to place 3. The first response lies one hour before the birth of
      // the world, the next one two hours.
      const finished = (planOf(feedback).answers ?? []).map(({ by, values }, index): Response => ({
        id: ++lastId,
        by,
        time: world.birth - (index + 1) * 3600,
        values: new Map(answered.map(({ place }, number) => [place, values[number]])),
      }));
      return [feedback.id, { finished, begun: new Map() } as State];
    }),
  );
});

const stateOf = ({ world }: Call, feedback: Activity): State => states(world).get(feedback.id)!;
const open = ({ world, person }: Call, instance: number) => world.school.openInstance(person, 'feedback', instance);
const courseOf = ({ world }: Call, feedback: Activity) => world.school.course(feedback.courseId);
const teaches = (call: Call, feedback: Activity) => call.world.school.teaches(call.person, courseOf(call, feedback));

function accessOf(call: Call, feedback: Activity) {
  const { items, named, repeatable, published, opens = 0, due = 0 } = planOf(feedback);
  const hasAnswered = stateOf(call, feedback).finished.some(({ by }) => by === call.person.id);
  const mayEdit = teaches(call, feedback);
  // Students see the analysis only where it is published and after answering themselves. Teachers
  // can't fill out a feedback at all. It is open from the second of opening up to, but not
  // including, the due time; a due of 0 means no end.
  return {
    canviewanalysis: mayEdit || (!!published && hasAnswered),
    cancomplete: !mayEdit,
    cansubmit: !!repeatable || !hasAnswered,
    candeletesubmissions: mayEdit,
    canviewreports: mayEdit,
    canedititems: mayEdit,
    isempty: !items.length,
    isopen: opens <= call.world.now() && (!due || due > call.world.now()),
    isanonymous: !named,
    isalreadysubmitted: hasAnswered,
  };
}

function checkReports(call: Call, feedback: Activity): void {
  if (!accessOf(call, feedback).canviewreports) throw missingCapability('mod/feedback:viewreports');
}

/**
 * Guards each step of filling out: launching, reading a page and sending one. The checks run from
 * role to time to repetition, and the first that fails gives the error.
 */
function checkOpen(call: Call, feedback: Activity): void {
  const { cancomplete, isopen, cansubmit } = accessOf(call, feedback);
  if (!cancomplete) throw missingCapability('mod/feedback:complete');
  if (!isopen) throw new SiteError('feedback_is_not_open', 'The feedback is not open');
  if (!cansubmit)
    throw new SiteError('this_feedback_is_already_submitted', 'You have already completed this activity.');
}

/** The choices of an item; rated ones with their weight before "####". */
const choicesOf = ({ presentation = '' }: FeedbackItemPlan): string[] =>
  presentation.split('>>>>>')[1]?.split('<<<<<')[0].split('|') ?? [];
/**
 * Turns "3####Good" into "Good"; a choice without a weight stays whole.
 */
const wordsOf = (choice: string): string => choice.split('####').at(-1)!;

/** An answer in words. */
function print(item: FeedbackItemPlan, value = ''): string {
  if (item.typ === 'info' && item.presentation === '1') return value && new Date(Number(value) * 1000).toUTCString();
  if (!item.typ.startsWith('multichoice')) return value;
  // Answers count choices from 1. With the choices Red, Green and Blue, "1|3" becomes
  // "Red<br>Blue". A number without a choice yields an empty list, which flatMap drops.
  const labels = choicesOf(item);
  return value
    .split('|')
    .flatMap((place) => labels[Number(place) - 1] ?? [])
    .map(wordsOf)
    .join('<br>');
}

/** Whether an item is asked, after what was answered before. */
function isAsked(items: readonly Item[], { when }: Item, values: Values): boolean {
  // A condition names the label of another item and the words its answer must hold. The comparison
  // is made on printed words, and with several choices one match is enough. Where no item has that
  // label, the question is asked.
  const first = when && items.find(({ label }) => label === when[0]);
  return !first || print(first, values.get(first.place)).split('<br>').includes(when[1]);
}

function itemRecord(call: Call, feedback: Activity, items: readonly Item[], item: Item) {
  const { typ, name, label = '', presentation = '', required, options: more = '', when, place } = item;
  // Needed for the itemnumber, which leaves out labels and breaks. It is found by identity, so the
  // item passed in has to come from the same list as items.
  const asked = items.filter(({ typ: other }) => !['label', 'pagebreak'].includes(other));
  const files = call.world.files.list(areaOf(feedback, 'item', place + 1));
  return {
    id: idOf(feedback, item),
    feedback: feedback.instance,
    template: 0,
    name: show(call, name),
    label,
    presentation: show(call, presentation),
    typ,
    hasvalue: Number(takesAnswer(item)),
    position: place + 1,
    required: !!required,
    dependitem: when
      ? idOf(
          feedback,
          items.find((one) => one.label === when[0])!,
        )
      : 0,
    dependvalue: when?.[1] ?? '',
    options: more,
    itemfiles: files.map((file) => fileRecord(call.root, file)),
    itemnumber: planOf(feedback).numbered && takesAnswer(item) ? asked.indexOf(item) + 1 : null,
    otherdata:
      typ === 'captcha' ? JSON.stringify(['demo-public-key']) : typ === 'info' ? otherData(call, feedback, item) : null,
  };
}

const otherData = (call: Call, feedback: Activity, { presentation }: Item): string =>
  presentation === '2' ? courseOf(call, feedback).shortname : presentation === '3' ? 'Sciences' : '';

/** Reads the answers of a page, as the fields of its form. Gives nothing when one of them can't be taken. */
function readPage(
  call: Call,
  feedback: Activity,
  items: readonly Item[],
  fields: Map<string, string>,
  isChecked: boolean,
): Values | undefined {
  const values: Values = new Map();
  for (const item of items.filter(takesAnswer)) {
    const name = `${item.typ}_${idOf(feedback, item)}`;
    // Several choices arrive as separate fields such as multichoice_401[0] and multichoice_401[1].
    // The values 1, 0 and 3 are joined to "1|3", as 0 stands for a box left empty. A single field
    // of the plain name goes first.
    const several = [...fields].filter(([key]) => key.startsWith(`${name}[`)).map(([, value]) => value);
    const given = fields.get(name) ?? several.filter((value) => value !== '0').join('|');
    const value =
      given === NOW ? String(call.world.now()) : item.typ === 'multichoicerated' && given === '0' ? '' : given;
    const places = item.typ.startsWith('multichoice') ? value.split('|').filter(Boolean).map(Number) : [];
    const [from, to] = (item.presentation ?? '').split('|').map(Number);
    // An empty answer passes for choices and numbers alike; whether it may stay empty is decided
    // by required below. With the presentation "1|10", a 10 is taken and an 11 isn't.
    const isRight =
      places.every((place) => place >= 1 && place <= choicesOf(item).length) &&
      (item.typ !== 'numeric' || !value || (Number(value) >= from && Number(value) <= to)) &&
      (item.typ !== 'captcha' || !!fields.get('g-recaptcha-response'));
    // One bad or missing answer turns down the whole page when checking is on. With it off, as
    // when going back, bad answers are left out one by one and the rest is kept.
    if (isChecked && (!isRight || (item.required && !value.trim()))) return undefined;
    if (isRight) values.set(item.place, value);
  }
  return values;
}

defineByCourses('mod_feedback_get_feedbacks_by_courses', 'feedback', 'feedbacks', (call, activity) => {
  const { named, repeatable, numbered, opens = 0, due = 0, thanks = '' } = planOf(activity);
  return {
    anonymous: named ? 2 : 1,
    multiple_submit: !!repeatable,
    autonumbering: !!numbered,
    ...(teaches(call, activity) && {
      page_after_submit: show(call, thanks),
      timeopen: opens,
      timeclose: due,
    }),
  };
});

define('mod_feedback_get_feedback_access_information', { feedbackid: int }, ({ feedbackid }, call) => ({
  ...accessOf(call, open(call, feedbackid)),
  warnings: [],
}));

define(
  'mod_feedback_view_feedback',
  { feedbackid: int, moduleviewed: optional(bool, false) },
  ({ feedbackid, moduleviewed }, call) => {
    const feedback = open(call, feedbackid);
    return moduleviewed ? viewed(call, feedback) : { status: true, warnings: [] };
  },
);

define('mod_feedback_get_items', { feedbackid: int }, ({ feedbackid }, call) => {
  const feedback = open(call, feedbackid);
  const items = itemsOf(feedback);
  return { items: items.map((item) => itemRecord(call, feedback, items, item)), warnings: [] };
});

define('mod_feedback_launch_feedback', { feedbackid: int }, ({ feedbackid }, call) => {
  const feedback = open(call, feedbackid);
  checkOpen(call, feedback);
  // The page the person was sent to last, or the first one when nothing has been begun.
  return { gopage: stateOf(call, feedback).begun.get(call.person.id)?.page ?? 0, warnings: [] };
});

/** The pages on which something is asked, or at least said. */
function pagesToShow(items: readonly Item[], values: Values): number[] {
  // Labels count as shown, so a page that only says something isn't skipped. Breaks don't, or a
  // page whose questions all fall away would still appear.
  const shown = items.filter((item) => item.typ !== 'pagebreak' && isAsked(items, item, values));
  // Items run in page order and a Set keeps the order of insertion, so the result is ascending.
  // Finding the next and the previous page relies on that.
  return [...new Set(shown.map(({ page }) => page))];
}

define('mod_feedback_get_page_items', { feedbackid: int, page: int }, ({ feedbackid, page }, call) => {
  const feedback = open(call, feedbackid);
  checkOpen(call, feedback);
  const items = itemsOf(feedback);
  const values: Values = stateOf(call, feedback).begun.get(call.person.id)?.values ?? new Map();
  const shown = items.filter((item) => item.page === page && item.typ !== 'pagebreak' && isAsked(items, item, values));
  const pages = pagesToShow(items, values);
  return {
    items: shown.map((item) => itemRecord(call, feedback, items, item)),
    hasprevpage: pages.some((one) => one < page),
    hasnextpage: pages.some((one) => one > page),
    warnings: [],
  };
});

define('mod_feedback_get_unfinished_responses', { feedbackid: int }, ({ feedbackid }, call) => {
  const feedback = open(call, feedbackid);
  const begun = stateOf(call, feedback).begun.get(call.person.id);
  const items = itemsOf(feedback);
  // The place can index items directly because itemsOf keeps every item of the plan, including
  // those without an answer.
  const responses = [...(begun?.values ?? [])].map(([place, value]) => ({
    id: feedback.instance * 100 + place,
    course_id: 0,
    item: idOf(feedback, items[place]),
    completed: 0,
    tmp_completed: call.person.id,
    value,
  }));
  return { responses, warnings: [] };
});

define('mod_feedback_get_current_completed_tmp', { feedbackid: int }, ({ feedbackid }, call) => {
  const begun = stateOf(call, open(call, feedbackid)).begun.get(call.person.id);
  if (!begun) throw new SiteError('not_started', 'Not started');
  // What is begun has no number of its own, so the person's id stands in, the same as
  // tmp_completed in the unfinished responses.
  return { feedback: { id: call.person.id, userid: call.person.id, timemodified: begun.time }, warnings: [] };
});

define(
  'mod_feedback_process_page',
  { feedbackid: int, page: int, responses: optional(options, []), goprevious: optional(bool, false) },
  ({ feedbackid, page, responses, goprevious }, call) => {
    const { world, person } = call;
    const feedback = open(call, feedbackid);
    checkOpen(call, feedback);
    const items = itemsOf(feedback);
    const { begun, finished } = stateOf(call, feedback);
    const before: Values = begun.get(person.id)?.values ?? new Map();
    // Conditions are judged by what was stored before this page, just as when the page was handed
    // out, so both calls agree on which items were asked.
    const asked = items.filter((item) => item.page === page && isAsked(items, item, before));
    const fields = new Map(responses.map(({ name, value }) => [name, value]));
    const given = readPage(call, feedback, asked, fields, !goprevious);
    const answer = { jumpto: null as number | null, completed: false, completionpagecontents: '', siteaftersubmit: '' };
    // Nothing is stored, and the caller is sent back to the same page.
    if (!given) return { ...answer, jumpto: page, warnings: [] };

    // Answers of this page replace former ones of the same items; those of other pages stay.
    const values: Values = new Map([...before, ...given]);
    // Worked out with the answers just given, as they may decide which pages follow. With the
    // pages 0 and 2 left, the way from 0 leads straight to 2.
    const pages = pagesToShow(items, values);
    const next = goprevious ? pages.findLast((one) => one < page) : pages.find((one) => one > page);
    if (goprevious || next !== undefined) {
      // Going back before the first page finds no target: the current page is stored and jumpto is
      // null.
      begun.set(person.id, { values, page: next ?? page, time: world.now() });
      noteChange(world, feedback, 'attemptsunfinished', person);
      return { ...answer, jumpto: next ?? null, warnings: [] };
    }
    begun.delete(person.id);
    // One above the highest number in any feedback, and at least 5001, whatever numbers the
    // planned responses have.
    const id =
      Math.max(5000, ...[...states(world).values()].flatMap((state) => state.finished.map((one) => one.id))) + 1;
    finished.push({ id, by: person.id, time: world.now(), values });
    noteChange(world, feedback, 'attemptsfinished');
    world.progress.fulfil(person, feedback, 'submitted');
    const { thanks = '', nextPage = '' } = planOf(feedback);
    return {
      ...answer,
      completed: true,
      completionpagecontents: show(call, thanks),
      siteaftersubmit: show(call, nextPage),
      warnings: [],
    };
  },
);

/** Those of a group, or of all. Nobody has to do with the groups of others where these are separate. */
function inGroup(call: Call, feedback: Activity, groupId: number): (personId: number) => boolean {
  // Group 0 lets everybody pass, whereas a number that isn't a group of this course lets nobody
  // pass.
  const group = courseOf(call, feedback).groups.find(({ id }) => id === groupId);
  return (personId) => !groupId || !!group?.members.has(personId);
}

/** Numbers and texts as they are; choices counted. */
function analyse(item: Item, responses: readonly Response[]): string[] {
  // Blank answers are dropped first, so the shares below refer to those who answered this item and
  // not to all responses.
  const given = responses.map(({ values }) => values.get(item.place) ?? '').filter(Boolean);
  if (!item.typ.startsWith('multichoice')) return given.map((value) => print(item, value));
  return choicesOf(item).map((choice, index) => {
    // Splitting keeps choice 1 from matching an answer such as "12". Where several choices are
    // allowed, one answer counts for each of them, so the shares may add up to more than 1.
    const answercount = given.filter((value) => value.split('|').includes(String(index + 1))).length;
    const quotient = given.length ? answercount / given.length : 0;
    const weight = Number(choice.split('####')[0]);
    // The avg is this choice's part of the mean: a weight of 3 chosen by one in four gives 0.75.
    // Added up over all choices, the parts make the mean weight.
    const rated = item.typ === 'multichoicerated' ? { value: weight, avg: weight * quotient } : {};
    return JSON.stringify({ answertext: wordsOf(choice), answercount, quotient, ...rated });
  });
}

define('mod_feedback_get_analysis', { feedbackid: int, groupid: optional(int, 0) }, ({ feedbackid, groupid }, call) => {
  const feedback = open(call, feedbackid);
  const { canviewanalysis, isanonymous } = accessOf(call, feedback);
  if (!canviewanalysis) throw missingCapability('mod/feedback:viewanalysepage');
  const isMember = inGroup(call, feedback, groupid);
  const responses = stateOf(call, feedback).finished.filter(({ by }) => isMember(by));
  const items = itemsOf(feedback);
  const asked = items.filter((item) => takesAnswer(item) && item.typ !== 'captcha');
  // Applies only to anonymous feedbacks narrowed to a group. The caller still learns the count of
  // responses and gets a warning, but no item data.
  const isTooFew = isanonymous && !!groupid && responses.length < LEAST_ANONYMOUS;
  const warnings: Warning[] = isTooFew
    ? [
        {
          item: 'feedback',
          itemid: feedbackid,
          warningcode: 'insufficientresponsesforthisgroup',
          message: 'There are insufficient responses for this group',
        },
      ]
    : [];
  return {
    completedcount: responses.length,
    itemscount: asked.length,
    itemsdata: isTooFew
      ? []
      : asked.map((item) => ({
          item: itemRecord(call, feedback, items, item),
          data: analyse(item, responses),
        })),
    warnings,
  };
});

/**
 * Pages count from 0, and a perPage of 0 falls back to PER_PAGE: page 1 then takes the indexes 20
 * to 39.
 */
const pageOf = <T>(all: readonly T[], page: number, perPage: number): T[] =>
  all.slice(page * (perPage || PER_PAGE), (page + 1) * (perPage || PER_PAGE));

define(
  'mod_feedback_get_responses_analysis',
  { feedbackid: int, groupid: optional(int, 0), page: optional(int, 0), perpage: optional(int, 0) },
  ({ feedbackid, groupid, page, perpage }, call) => {
    const feedback = open(call, feedbackid);
    checkReports(call, feedback);
    const items = itemsOf(feedback).filter(takesAnswer);
    const { isanonymous } = accessOf(call, feedback);
    const isMember = inGroup(call, feedback, groupid);
    const all = stateOf(call, feedback).finished.filter(({ by }) => isMember(by));
    // Choices are printed with <br> between them, so escaping them would show the tags as text.
    // Other answers are escaped first and only then get <br> for their line breaks; the other way
    // round would spoil these.
    const answersOf = ({ values }: Response) =>
      items.map((item) => ({
        id: idOf(feedback, item),
        name: item.name,
        printval: item.typ.startsWith('multichoice')
          ? print(item, values.get(item.place))
          : escapeHtml(print(item, values.get(item.place))).replaceAll('\n', '<br>'),
        rawval: values.get(item.place) ?? '',
      }));
    // One of the two lists is always empty. Anonymous records carry no person, name or time, just
    // a number: the position among all responses of the chosen group, which therefore runs on from
    // page to page.
    const named = isanonymous ? [] : all;
    const anonymous = isanonymous ? all : [];
    return {
      attempts: pageOf(named, page, perpage).map((response) => ({
        id: response.id,
        courseid: feedback.courseId,
        userid: response.by,
        timemodified: response.time,
        fullname: fullName(call.world.accounts.byId(response.by)!),
        responses: answersOf(response),
      })),
      totalattempts: named.length,
      anonattempts: pageOf(anonymous, page, perpage).map((response) => ({
        id: response.id,
        courseid: feedback.courseId,
        number: all.indexOf(response) + 1,
        responses: answersOf(response),
      })),
      totalanonattempts: anonymous.length,
      warnings: [],
    };
  },
);

define(
  'mod_feedback_get_non_respondents',
  {
    feedbackid: int,
    groupid: optional(int, 0),
    page: optional(int, 0),
    perpage: optional(int, 0),
  },
  ({ feedbackid, groupid, page, perpage }, call) => {
    const { world } = call;
    const feedback = open(call, feedbackid);
    checkReports(call, feedback);
    if (accessOf(call, feedback).isanonymous) {
      throw new SiteError('anonymous', 'Nobody knows who has answered an anonymous feedback.');
    }
    const { finished, begun } = stateOf(call, feedback);
    const isMember = inGroup(call, feedback, groupid);
    // Only students are expected to answer, so teachers in the member list don't count as missing.
    // Those who have begun but not finished are still listed, marked as started.
    const missing = [...courseOf(call, feedback).members]
      .filter(([id, { role }]) => role === 'student' && isMember(id) && !finished.some(({ by }) => by === id))
      .map(([id]) => world.accounts.byId(id)!);
    return {
      users: pageOf(missing, page, perpage).map((user) => ({
        courseid: feedback.courseId,
        userid: user.id,
        fullname: fullName(user),
        started: begun.has(user.id),
      })),
      total: missing.length,
      warnings: [],
    };
  },
);
