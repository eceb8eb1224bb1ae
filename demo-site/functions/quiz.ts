/*
 * Runs quizzes: starts attempts, hands out their questions by page, takes answers, closes attempts
 * and reports marks and grades. Attempts live in one list per world and no timer watches them;
 * settle applies the passing of time when an attempt is read. New handlers should therefore get
 * attempts through attemptsOf, ownAttempt or playable, or call settle themselves as the review
 * does. Questions and raw marks belong to each attempt's QuestionUsage, while this code decides
 * when it may take answers and scales its marks to the quiz's maximum. Closing an attempt through
 * finish also updates the gradebook, except for previews.
 */
import { defineByCourses, defineView, noteChange } from '../activities.ts';
import type { Warning } from '../activities.ts';
import { SiteError } from '../errors.ts';
import { giveGrade, gradeOf } from '../gradebook.ts';
import type { QuestionPlan } from '../questions/plan.ts';
import { QuestionUsage } from '../questions/usage.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, float, int, oneOf, optional, options } from '../schema.ts';
import type { QuizPlan } from '../school/activities/quiz.ts';
import type { Activity } from '../school/courses.ts';
import type { Person } from '../school/people.ts';
import { QUESTIONS } from '../school/questions.ts';
import { activitiesIn } from '../school/school.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';

/**
 * One go of one person at a quiz, with times in seconds. It starts `inprogress` and may pass
 * through `overdue`; nothing leads out of `finished` or `abandoned`. The `finished` time stays 0
 * until the attempt is handed in, so an abandoned one keeps 0.
 */
interface Attempt {
  readonly id: number;
  readonly quiz: Activity;
  readonly person: Person;
  readonly number: number;
  readonly preview: boolean;
  readonly started: number;
  readonly usage: QuestionUsage;
  state: 'inprogress' | 'overdue' | 'finished' | 'abandoned';
  page: number;
  finished: number;
  changed: number;
}

/** Answers that were under way when the time ran out still count. */
const LATE = 60;

/**
 * The cast checks nothing, so pass only activities of type `quiz`.
 */
const planOf = (quiz: Activity): QuizPlan => quiz.settings as QuizPlan;
/**
 * A quiz that names no pages gets two: one with two questions and one with a single question.
 */
const pagesOf = (quiz: Activity) => planOf(quiz).pages ?? [['moon', 'period'] as const, ['words'] as const];
const questionsOf = (quiz: Activity): QuestionPlan[] =>
  pagesOf(quiz).flatMap((page) => page.map((name) => QUESTIONS[name]));
/**
 * Descriptions add nothing, and a question without a mark counts 1. A plain question, one with
 * mark 2 and a description make 3.
 */
const sumOf = (quiz: Activity): number =>
  questionsOf(quiz).reduce((sum, { type, mark = 1 }) => sum + (type === 'description' ? 0 : mark), 0);
/**
 * Slots are numbered from 1 through the whole quiz, not anew on each page: pages with two
 * questions and one give [[1, 2], [3]].
 */
const slotsOf = (quiz: Activity): number[][] => {
  let slot = 0;
  return pagesOf(quiz).map((page) => page.map(() => ++slot));
};
/**
 * Pages count from 0, so with [[1, 2], [3]] slot 3 is on page 1. An unknown slot gives -1.
 */
const pageOf = (quiz: Activity) => (slot: number) => slotsOf(quiz).findIndex((slots) => slots.includes(slot));
const reviewOf = (quiz: Activity) => planOf(quiz).review ?? { marks: 2, feedback: 1 };

/**
 * Fills a world's list with the attempts that quiz plans give as already done, begun three days
 * before the world's birth. They take the same path as live answers: begin, process, finish.
 */
const state = memory((world) => {
  const attempts: Attempt[] = [];
  for (const quiz of world.school.courses.flatMap(activitiesIn)) {
    if (quiz.type !== 'quiz') continue;
    for (const { by, answers } of planOf(quiz).done ?? []) {
      // The list is passed in directly because state(world) is still being built at this point.
      const attempt = begin(world, attempts, quiz, world.accounts.byId(by)!, world.birth - 3 * 86400, false);
      // Only the slot numbers of these records are used, so the root and page function are mere
      // fillers.
      const checks = attempt.usage.records(slotsOf(quiz).flat(), { root: '', page: () => 0 });
      // Each slot gets a sequence check beside the stored answers, as a client sends it.
      const fields = { ...answers, ...Object.fromEntries(checks.map((one) => [`${one.slot}_:sequencecheck`, '1'])) };
      attempt.usage.process(
        Object.entries(fields).map(([name, value]) => ({ name: `q${attempt.usage.id}:${name}`, value })),
      );
      // This finishes only the question set. The finish function below would reach state(world)
      // through bestGrade while that state is still being made.
      attempt.usage.finish();
      Object.assign(attempt, { state: 'finished', finished: attempt.started + 754 });
    }
  }
  return { attempts };
});

/**
 * Adds a new attempt to the given list and returns it. It checks nothing, so permission, limits
 * and preflight data must be dealt with before.
 */
function begin(world: World, attempts: Attempt[], quiz: Activity, person: Person, started: number, preview: boolean) {
  // Ids follow from the length of the list: the first is 6001, the third 6003. They stay unique
  // because attempts are never taken out.
  const id = 6001 + attempts.length;
  // Counts from 1 for each person and quiz, previews included.
  const number = attempts.filter((one) => one.quiz === quiz && one.person === person).length + 1;
  const behaviour = planOf(quiz).behaviour ?? 'deferredfeedback';
  const attempt: Attempt = {
    id,
    quiz,
    person,
    number,
    preview,
    started,
    // Attempts and the sets of their questions are counted apart.
    usage: new QuestionUsage(world, person, id + 3000, questionsOf(quiz), behaviour),
    state: 'inprogress',
    page: 0,
    finished: 0,
    changed: started,
  };
  attempts.push(attempt);
  return attempt;
}

/** When an attempt must be handed in; 0: any time. */
function dueTime({ quiz, started }: Attempt): number {
  const { timeLimit, due } = planOf(quiz);
  // The earlier end wins: started at 1000 with a limit of 600 and due at 1500 gives 1500, not
  // 1600. With neither set the result is Infinity, so no later comparison with the clock finds the
  // attempt late.
  return Math.min(timeLimit ? started + timeLimit : Infinity, due ?? Infinity);
}

/**
 * Closes an attempt and passes the person's grade on. The time is a parameter because settle
 * closes attempts afterwards, as of the moment they were due.
 */
function finish(world: World, attempt: Attempt, time: number): void {
  const { quiz, person } = attempt;
  attempt.usage.finish();
  attempt.state = 'finished';
  attempt.finished = time;
  noteChange(world, quiz, 'attempts', person);
  // This must come after the state is set, since bestGrade counts only finished attempts and would
  // otherwise miss this one. A preview never changes a grade.
  const best = attempt.preview ? undefined : bestGrade(world, quiz, person);
  if (best !== undefined) giveGrade(world, person, quiz, best);
}

/** What time has done to an attempt since somebody last looked. */
function settle(world: World, attempt: Attempt): Attempt {
  const due = dueTime(attempt);
  const grace = planOf(attempt.quiz).grace ?? 0;
  // Due at 1000 without grace, an attempt is still open at 1060. Seen at 1061 or later it is
  // finished, with 1000 as its finishing time.
  if (attempt.state === 'inprogress' && world.now() > due + LATE) {
    if (grace) attempt.state = 'overdue';
    else finish(world, attempt, due);
  }
  // A separate test, not an `else`, so an attempt nobody looked at for long goes through overdue
  // to abandoned in one call. Due at 1000 with a grace of 300, that happens after 1360. An
  // abandoned attempt gets no grade.
  if (attempt.state === 'overdue' && world.now() > due + grace + LATE) {
    attempt.state = 'abandoned';
    noteChange(world, attempt.quiz, 'attempts', attempt.person);
  }
  return attempt;
}

/**
 * Keeps the order in which attempts were begun, so the last element is the newest.
 */
function attemptsOf(world: World, quiz: Activity, person: Person): Attempt[] {
  return state(world)
    .attempts.filter((one) => one.quiz === quiz && one.person === person)
    .map((one) => settle(world, one));
}

/**
 * 3 of 4 points in a quiz with a maximum of 10 give 7.5. A quiz without marks gives 0 instead of
 * dividing by zero.
 */
const scaled = (quiz: Activity, mark: number) => (sumOf(quiz) ? (mark / sumOf(quiz)) * quiz.maxGrade : 0);

/**
 * Reads the list directly, not through attemptsOf, because settle can arrive here by way of
 * finish. Attempts whose mark is null are dropped before anything is reckoned.
 */
function bestGrade(world: World, quiz: Activity, person: Person): number | undefined {
  const marks = state(world)
    .attempts.filter((one) => one.quiz === quiz && one.person === person && one.state === 'finished' && !one.preview)
    .flatMap(({ usage }) => usage.mark() ?? []);
  // With no marks to go by, a grade already in the gradebook stands. It is returned as it is, not
  // scaled again.
  if (!marks.length) return gradeOf(world, person, quiz)?.raw;
  const average = marks.reduce((sum, mark) => sum + mark, 0) / marks.length;
  // Methods count from 1: highest, average, first, last. Marks of 4, 8 and 6 give 8, 6, 4 and 6 in
  // turn.
  const best = [Math.max(...marks), average, marks[0], marks.at(-1)!][(planOf(quiz).method ?? 1) - 1];
  return scaled(quiz, best);
}

// Who may do what

const teaches = ({ world, person }: Call, quiz: Activity) =>
  world.school.teaches(
    person,
    world.school.courses.find(({ id }) => id === quiz.courseId)!,
  );

const open = ({ world, person }: Call, instance: number) => world.school.openInstance(person, 'quiz', instance);

/** Whose attempts are asked for: one's own, or those of somebody who is taught. */
function personFor(call: Call, quiz: Activity, userId: number): Person {
  // A userid of 0 means the caller. For anybody else an unknown id and a lack of rights give the
  // same error.
  if (!userId || userId === call.person.id) return call.person;
  const person = call.world.accounts.byId(userId);
  if (!person || !teaches(call, quiz)) throw new SiteError('nopermission', 'You may not see these attempts');
  return person;
}

function ownAttempt(call: Call, id: number): Attempt {
  // Checks that the attempt exists, then that its quiz opens for the caller, then whose it is, and
  // settles it last. Teachers are refused here too; the review has its own check for them.
  const attempt = state(call.world).attempts.find((one) => one.id === id);
  if (!attempt) throw new SiteError('invalidrecord', "Can't find data record in database table quiz_attempts.");
  open(call, attempt.quiz.instance);
  if (attempt.person !== call.person) throw new SiteError('notyourattempt', 'This is not your attempt!');
  return settle(call.world, attempt);
}

/** Rules of plugins. */
const RULE_TEXTS: Readonly<Record<string, string>> = {
  quizaccess_boat: 'Take the helm only when you are rested',
  quizaccess_whistle: 'Whistle before you begin',
};

type Preflight = readonly { readonly name: string; readonly value: string }[];

/**
 * Throws at the first condition that isn't met, so a client learns of one at a time. It runs at
 * the start and again, through playable, with later calls on the attempt, so clients must send
 * this data each time.
 */
function checkPreflight(quiz: Activity, preflight: Preflight): void {
  const given = new Map(preflight.map(({ name, value }) => [name, value]));
  const { password, offline, rule } = planOf(quiz);
  if (rule === 'quizaccess_boat' && given.get('rested') !== '1') {
    throw new SiteError('notrested', 'Nobody takes the helm who is tired');
  }
  if (password && given.get('quizpassword') !== password) {
    throw new SiteError('passworderror', 'The password entered was incorrect');
  }
  if (offline && given.get('confirmdatasaved') !== '1') {
    throw new SiteError('preflightrequired', 'Say first that nothing waits to be sent from another device');
  }
}

/** An attempt whose questions may still be seen to be answered. */
function playable(call: Call, id: number, preflight: Preflight): Attempt {
  const attempt = ownAttempt(call, id);
  // An overdue attempt gets through, since it may still be handed in. Callers that need a running
  // attempt must test the state themselves.
  if (attempt.state === 'finished' || attempt.state === 'abandoned') {
    throw new SiteError('attemptalreadyclosed', 'This attempt has already been finished.');
  }
  checkPreflight(attempt.quiz, preflight);
  return attempt;
}

/**
 * An empty list means that a new attempt may begin. A limit of 0 means no limit; abandoned and
 * unfinished attempts count towards it, previews don't.
 */
function reasonsAgainstNew(call: Call, quiz: Activity): string[] {
  const { attempts = 0, due } = planOf(quiz);
  const done = attemptsOf(call.world, quiz, call.person).filter((one) => !one.preview).length;
  return [
    ...(attempts && done >= attempts ? ['No more attempts are allowed'] : []),
    ...(due && call.world.now() > due ? ['This quiz is closed'] : []),
  ];
}

// Records

function quizFields(call: Call, quiz: Activity) {
  const plan = planOf(quiz);
  // Somebody who neither teaches the quiz nor may open it gets none of these fields, rather than
  // zeros.
  const mayAttempt = teaches(call, quiz) || call.world.school.mayOpen(call.person, quiz);
  return {
    ...(mayAttempt && {
      timeopen: 0,
      timeclose: plan.due ?? 0,
      timelimit: plan.timeLimit ?? 0,
      overduehandling: plan.grace ? 'graceperiod' : 'autosubmit',
      graceperiod: plan.grace ?? 0,
      preferredbehaviour: plan.behaviour ?? 'deferredfeedback',
      attempts: plan.attempts ?? 0,
      grademethod: plan.method ?? 1,
      decimalpoints: 2,
      navmethod: plan.sequential ? 'sequential' : 'free',
      sumgrades: sumOf(quiz),
      grade: quiz.maxGrade,
      autosaveperiod: plan.autosave ?? 60,
      allowofflineattempts: Number(!!plan.offline),
      hasfeedback: Number(!!plan.feedback),
      hasquestions: Number(questionsOf(quiz).length > 0),
    }),
  };
}

function attemptRecord(attempt: Attempt) {
  const { quiz, usage } = attempt;
  // The mark goes out only for a finished attempt whose review shows marks. Otherwise it is null,
  // which clients can tell from a mark of 0.
  const seesMark = attempt.state === 'finished' && reviewOf(quiz).marks === 2;
  // In the layout a 0 ends each page: [[1, 2], [3]] becomes `1,2,0,3,0`.
  return {
    id: attempt.id,
    quiz: quiz.instance,
    userid: attempt.person.id,
    attempt: attempt.number,
    uniqueid: usage.id,
    layout: slotsOf(quiz)
      .map((slots) => [...slots, 0].join())
      .join(),
    currentpage: attempt.page,
    preview: Number(attempt.preview),
    state: attempt.state,
    timestart: attempt.started,
    timefinish: attempt.finished,
    timemodified: attempt.changed,
    sumgrades: seesMark ? usage.mark() : null,
  };
}

defineByCourses('mod_quiz_get_quizzes_by_courses', 'quiz', 'quizzes', quizFields);
defineView('mod_quiz_view_quiz', 'quiz', 'quizid');

define(
  'mod_quiz_get_user_attempts',
  {
    quizid: int,
    userid: optional(int, 0),
    status: optional(oneOf('all', 'finished', 'unfinished'), 'finished'),
    includepreviews: optional(bool, false),
  },
  ({ quizid, userid, status, includepreviews }, call) => {
    const quiz = open(call, quizid);
    // Abandoned attempts aren't open, so `finished` lists them as well.
    const isOpen = ({ state: now }: Attempt) => now === 'inprogress' || now === 'overdue';
    return {
      attempts: attemptsOf(call.world, quiz, personFor(call, quiz, userid))
        .filter((one) => includepreviews || !one.preview)
        .filter((one) => status === 'all' || isOpen(one) === (status === 'unfinished'))
        .map(attemptRecord),
      warnings: [],
    };
  },
);

define('mod_quiz_get_quiz_access_information', { quizid: int }, ({ quizid }, call) => {
  const quiz = open(call, quizid);
  const { attempts, timeLimit, password, offline, due, rule } = planOf(quiz);
  // Teaching the quiz decides between two sets of rights: teachers preview, manage and see
  // reports, while others attempt and review their own.
  const canPreview = teaches(call, quiz);
  return {
    canattempt: !canPreview,
    canmanage: canPreview,
    canpreview: canPreview,
    canreviewmyattempts: !canPreview && !planOf(quiz).review?.closed,
    canviewreports: canPreview,
    accessrules: [
      ...(attempts ? [`Attempts allowed: ${attempts}`] : []),
      ...(due ? [`This quiz closes on ${new Date(due * 1000).toUTCString().slice(0, 16)}`] : []),
      ...(timeLimit ? [`Time limit: ${timeLimit / 60} min`] : []),
      ...(password ? ['To attempt this quiz you need to know the quiz password'] : []),
      ...(rule ? [RULE_TEXTS[rule]] : []),
    ],
    activerulenames: [
      'quizaccess_openclosedate',
      ...(attempts ? ['quizaccess_numattempts'] : []),
      ...(timeLimit ? ['quizaccess_timelimit'] : []),
      ...(password ? ['quizaccess_password'] : []),
      ...(offline ? ['quizaccess_offlineattempts'] : []),
      ...(rule ? [rule] : []),
    ],
    preventaccessreasons: due && call.world.now() > due ? ['This quiz is not currently available'] : [],
    warnings: [],
  };
});

define(
  'mod_quiz_get_attempt_access_information',
  { quizid: int, attemptid: optional(int, 0) },
  ({ quizid, attemptid }, call) => {
    const quiz = open(call, quizid);
    // Without an attemptid the caller's newest attempt is used, if there is one.
    const attempt = attemptid ? ownAttempt(call, attemptid) : attemptsOf(call.world, quiz, call.person).at(-1);
    // Infinity stands for no end and can't be written in JSON, so `endtime` is left out then. It
    // is also left out once the attempt is no longer in progress.
    const end = attempt ? dueTime(attempt) : Infinity;
    const reasons = reasonsAgainstNew(call, quiz);
    return {
      ...(Number.isFinite(end) && attempt?.state === 'inprogress' && { endtime: end }),
      isfinished: reasons.length > 0,
      ispreflightcheckrequired: !!planOf(quiz).password,
      preventnewattemptreasons: reasons,
      warnings: [],
    };
  },
);

define('mod_quiz_get_quiz_required_qtypes', { quizid: int }, ({ quizid }, call) => ({
  questiontypes: [...new Set(questionsOf(open(call, quizid)).map(({ type }) => type))].sort(),
  warnings: [],
}));

define(
  'mod_quiz_get_combined_review_options',
  { quizid: int, userid: optional(int, 0) },
  ({ quizid, userid }, call) => {
    const quiz = open(call, quizid);
    // Goes by the finishing time, so abandoned attempts, which keep 0, reveal nothing.
    const hasFinished = attemptsOf(call.world, quiz, personFor(call, quiz, userid)).some((one) => one.finished);
    const { marks, feedback } = reviewOf(quiz);
    const named = (isSeen: boolean) => [
      { name: 'feedback', value: Number(isSeen) },
      { name: 'marks', value: isSeen ? marks : 0 },
      { name: 'overallfeedback', value: isSeen ? feedback : 0 },
    ];
    return { someoptions: named(hasFinished), alloptions: named(hasFinished), warnings: [] };
  },
);

define('mod_quiz_get_user_best_grade', { quizid: int, userid: optional(int, 0) }, ({ quizid, userid }, call) => {
  const quiz = open(call, quizid);
  // When the review hides marks the reply looks the same as when there is no grade at all.
  const grade = reviewOf(quiz).marks === 2 ? bestGrade(call.world, quiz, personFor(call, quiz, userid)) : undefined;
  return { hasgrade: grade !== undefined, ...(grade !== undefined && { grade }), warnings: [] };
});

function feedbackFor(call: Call, quiz: Activity, grade: number): string {
  // The first feedback whose lower bound is reached wins, so bounds must be listed from high to
  // low. With 80, 50 and 0, a grade of 7.5 out of 10 is 75 percent and gets the text for 50.
  const percent = quiz.maxGrade ? (100 * grade) / quiz.maxGrade : 0;
  return show(call, planOf(quiz).feedback?.find(([from]) => percent >= from)?.[1] ?? '');
}

define('mod_quiz_get_quiz_feedback_for_grade', { quizid: int, grade: float }, ({ quizid, grade }, call) => ({
  feedbacktext: feedbackFor(call, open(call, quizid), grade),
  feedbacktextformat: 1,
  warnings: [],
}));

// Attempts

define(
  'mod_quiz_start_attempt',
  { quizid: int, preflightdata: optional(options, []), forcenew: optional(bool, false) },
  ({ quizid, preflightdata }, call) => {
    const quiz = open(call, quizid);
    const { world, person } = call;
    // Settling comes first, so an old attempt whose time has run out no longer blocks a new one.
    const attempts = attemptsOf(world, quiz, person);
    const unfinished = attempts.some((one) => one.state === 'inprogress' || one.state === 'overdue');
    if (!questionsOf(quiz).length) throw new SiteError('noquestionsfound', 'No questions found');
    if (unfinished) throw new SiteError('attemptstillinprogress', 'There is an unfinished attempt');
    const isTeacher = teaches(call, quiz);
    // Teachers are free of the limits on number and time, but they still pass the preflight check
    // below.
    const reasons = isTeacher ? [] : reasonsAgainstNew(call, quiz);
    if (reasons.length) {
      const warnings: Warning[] = reasons.map((message) => {
        return { item: 'quiz', itemid: quizid, warningcode: '1', message };
      });
      return { attempt: [], warnings };
    }
    // Checked before begin, so a wrong password uses up no attempt.
    checkPreflight(quiz, preflightdata);
    const attempt = begin(world, state(world).attempts, quiz, person, world.now(), isTeacher);
    noteChange(world, quiz, 'attempts', person);
    return { attempt: attemptRecord(attempt), warnings: [] };
  },
);

define(
  'mod_quiz_get_attempt_data',
  { attemptid: int, page: int, preflightdata: optional(options, []) },
  ({ attemptid, page, preflightdata }, call) => {
    const attempt = playable(call, attemptid, preflightdata);
    const pages = slotsOf(attempt.quiz);
    // Once overdue, the pages stay shut; the summary and handing in still work.
    if (attempt.state === 'overdue') throw new SiteError('attemptoverdue', 'The time is up: hand it in now.');
    if (!pages[page]) throw new SiteError('invalidparameter', 'Invalid page number');
    // Compares with the page last reported by `mod_quiz_view_attempt`. Fetching a page doesn't
    // move that mark, so a client may load ahead.
    if (planOf(attempt.quiz).sequential && page < attempt.page) {
      throw new SiteError('noprevious', 'You can’t go back in this quiz.');
    }
    return {
      attempt: attemptRecord(attempt),
      messages: [],
      nextpage: page + 1 < pages.length ? page + 1 : -1,
      questions: attempt.usage.records(pages[page], { root: call.root, page: pageOf(attempt.quiz) }),
      warnings: [],
    };
  },
);

define(
  'mod_quiz_get_attempt_summary',
  { attemptid: int, preflightdata: optional(options, []) },
  ({ attemptid, preflightdata }, call) => {
    const attempt = playable(call, attemptid, preflightdata);
    // Takes the slots of all pages, and works for an overdue attempt too.
    const records = attempt.usage.records(slotsOf(attempt.quiz).flat(), {
      root: call.root,
      page: pageOf(attempt.quiz),
    });
    return { questions: records, warnings: [] };
  },
);

define(
  'mod_quiz_save_attempt',
  { attemptid: int, data: options, preflightdata: optional(options, []) },
  ({ attemptid, data, preflightdata }, call) => {
    const attempt = playable(call, attemptid, preflightdata);
    // An overdue attempt keeps the answers it had; new ones are passed over without an error.
    if (attempt.state === 'inprogress') attempt.usage.save(data);
    attempt.changed = call.world.now();
    return { status: true, warnings: [] };
  },
);

define(
  'mod_quiz_process_attempt',
  {
    attemptid: int,
    data: optional(options, []),
    finishattempt: optional(bool, false),
    timeup: optional(bool, false),
    preflightdata: optional(options, []),
  },
  ({ attemptid, data, finishattempt, timeup, preflightdata }, call) => {
    const { world } = call;
    const attempt = playable(call, attemptid, preflightdata);
    // Answers go in before the attempt may be closed below, because finish reckons the grade from
    // them.
    if (attempt.state === 'inprogress') attempt.usage.process(data);
    attempt.changed = world.now();
    // No leeway here: at the due time itself a client's `timeup` is already believed. Before that
    // it has no effect.
    const isLate = world.now() >= dueTime(attempt);
    // This also hands in an overdue attempt, with the answers it had when it became overdue.
    if (finishattempt) {
      finish(world, attempt, world.now());
    } else if (timeup && isLate && attempt.state === 'inprogress') {
      if (planOf(attempt.quiz).grace) attempt.state = 'overdue';
      else finish(world, attempt, world.now());
    }
    noteChange(world, attempt.quiz, 'attempts', attempt.person);
    return { state: attempt.state, warnings: [] };
  },
);

define(
  'mod_quiz_view_attempt',
  { attemptid: int, page: int, preflightdata: optional(options, []) },
  ({ attemptid, page, preflightdata }, call) => {
    const attempt = playable(call, attemptid, preflightdata);
    if (planOf(attempt.quiz).sequential && page < attempt.page) {
      throw new SiteError('noprevious', 'You can’t go back in this quiz.');
    }
    // The only place that moves the page. In a sequential quiz it can go forward, even by several
    // pages, but not back.
    attempt.page = page;
    return { status: true, warnings: [] };
  },
);

define('mod_quiz_get_attempt_review', { attemptid: int, page: optional(int, -1) }, ({ attemptid, page }, call) => {
  // Looks the attempt up directly because ownAttempt would refuse teachers. It is settled only
  // after the checks on who is asking.
  const attempt = state(call.world).attempts.find((one) => one.id === attemptid);
  if (!attempt) throw new SiteError('invalidrecord', "Can't find data record in database table quiz_attempts.");
  const { quiz, usage } = attempt;
  open(call, quiz.instance);
  const isTeacher = teaches(call, quiz);
  if (attempt.person !== call.person && !isTeacher) throw new SiteError('notyourattempt', 'This is not your attempt!');
  settle(call.world, attempt);
  const options = reviewOf(quiz);
  // Teachers may look at an attempt in any state; its owner only when it is finished and the plan
  // doesn't close the review.
  if (!isTeacher && (attempt.state !== 'finished' || planOf(quiz).review?.closed)) {
    throw new SiteError('noreview', 'You are not allowed to review this attempt');
  }
  const mark = usage.mark();
  const grade = mark === null ? null : scaled(quiz, mark);
  // A page of -1 means all slots, and a page that doesn't exist gives no questions instead of an
  // error.
  const slots = page === -1 ? slotsOf(quiz).flat() : (slotsOf(quiz)[page] ?? []);
  // The text is chosen by the real grade, even when the review hides the grade itself.
  const feedback = grade === null || !options.feedback ? '' : feedbackFor(call, quiz, grade);
  return {
    grade: options.marks === 2 ? grade : null,
    attempt: attemptRecord(attempt),
    additionaldata: feedback
      ? [{ id: 'feedback', title: 'Feedback', content: `${feedback}<span class="helptooltip">?</span>` }]
      : [],
    questions: usage.records(slots, {
      root: call.root,
      page: pageOf(quiz),
      review: { marks: options.marks === 2, feedback: true },
    }),
    warnings: [],
  };
});
