/*
 * Runs lessons: who may open them, playing page by page, the end with its grade, and the reports
 * for teachers. The retakes of a world lie in one list, and the access checks, the play and the
 * reports all read it through filters. A student launches an attempt, which adds a retake, sends
 * pages, which the retake marks and follows, and finishes, which sets its end and passes the best
 * grade on. Book supplies the pages and their jumps, and Retake holds the tries, the pages viewed
 * and the score.
 */
import { areaOf, defineByCourses, noteChange, viewed } from '../activities.ts';
import { defineCommand } from '../commands-of-areas.ts';
import { SiteError } from '../errors.ts';
import { escapeHtml } from '../escape.ts';
import { fileRecord } from '../files.ts';
import { giveGrade } from '../gradebook.ts';
import { Book, END } from '../lessons/book.ts';
import type { Page } from '../lessons/book.ts';
import { pageHtml, reportAnswers } from '../lessons/html.ts';
import type { Verdict } from '../lessons/marking.ts';
import { Retake } from '../lessons/retake.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, optional, options, text } from '../schema.ts';
import type { LessonPagePlan, LessonPlan } from '../school/activities/lesson.ts';
import type { Activity } from '../school/courses.ts';
import type { Person } from '../school/people.ts';
import { activitiesIn } from '../school/school.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';

/** A finished retake can be looked through for an hour. */
const REVIEW_TIME = 3600;

/**
 * The settings are stored without a type of their own, so this cast is only right for activities
 * of type lesson.
 */
const planOf = (lesson: Activity): LessonPlan => lesson.settings as LessonPlan;

/**
 * Begins with the finished attempts that the plans describe. They are replayed through the same
 * methods as live answers, so their tries and scores arise in the same way.
 */
const retakes = memory((world) => {
  const all: Retake[] = [];
  for (const lesson of world.school.courses.flatMap(activitiesIn)) {
    if (lesson.type !== 'lesson') continue;
    for (const { by, minutes, answers } of planOf(lesson).done ?? []) {
      // These attempts have number 0 and begin two days before the birth of the world.
      const retake = new Retake(lesson, world.accounts.byId(by)!, 0, world.birth - 2 * 86400);
      // The answers are played in the order in which the plan lists them.
      for (const [title, given] of Object.entries(answers)) {
        const page = retake.book.named(title);
        // For a page that is no question, the given value is the place of the pressed button,
        // whose jump is turned into a code as a client would send it.
        if (page.isQuestion) retake.answer(page, asSent(page, given));
        else retake.press(page, retake.book.code(page.answers[Number(given)].jump));
      }
      // Set only after the replay, from the planned length: 12 minutes put the end 720 seconds
      // after the start.
      retake.finished = retake.started + minutes * 60;
      all.push(retake);
    }
  }
  return all;
});

/** Answers by their place, as a form sends them. */
function asSent(page: Page, given: string | number | readonly (string | number)[]): Map<string, string> {
  // The kinds with a form of their own come first; a matching answer is a list too and would
  // otherwise be taken for ticked boxes below.
  if (page.kind === 'essay') return new Map([['answer[text]', String(given)]]);
  if (page.kind === 'matching') {
    const words = given as readonly string[];
    // The first two answers of a matching page are no rows, so the answer at place 2 gets the
    // first word.
    return new Map(page.answers.slice(2).map(({ id }, row) => [`response[${id}]`, words[row]]));
  }
  // A list of places means ticked boxes, with one field for each of them.
  if (Array.isArray(given)) return new Map(given.map((place: number) => [`answer[${page.answers[place].id}]`, '1']));
  // A number is the place of a chosen answer, a string is what was typed. A typed 8 must therefore
  // stand in the plan as '8'.
  return typeof given === 'number'
    ? new Map([['answerid', String(page.answers[given].id)]])
    : new Map([['answer', String(given)]]);
}

/** A teacher deletes the last attempt of a student, who may then begin again. */
defineCommand<{ username: string; activity: number }>(
  'removeLessonAttempt',
  ['username', 'activity'],
  (world, { username, activity }, named) => {
    const [lesson, person] = [world.school.activity(activity), named(username)];
    // The last one added, whether it is finished or still under way.
    const last = ownRetakes(world, lesson, person).at(-1);
    // The place is looked up in the shared list, since ownRetakes gives a filtered copy and
    // cutting that would change nothing.
    if (last) retakes(world).splice(retakes(world).indexOf(last), 1);
    noteChange(world, lesson, 'questionattempts', person);
  },
);

/** A teacher writes a page before another one, or deletes one; they are known by their titles. */
defineCommand<{ activity: number; added?: LessonPagePlan; before?: string; deleted?: string }>(
  'lessonPage',
  ['activity', 'added', 'before', 'deleted'],
  (world, { activity, added, before, deleted }) => {
    const lesson = world.school.activity(activity);
    // The deletion comes before the search for the place, so that the index fits the list into
    // which the new page goes.
    const pages = (planOf(lesson).pages ?? []).filter(({ title }) => title !== deleted);
    const place = pages.findIndex(({ title }) => title === before);
    // Puts new settings in place of the old ones, so a list of pages that somebody still holds
    // doesn't change under them.
    lesson.settings = { ...lesson.settings, pages: added ? pages.toSpliced(place, 0, added) : pages };
    noteChange(world, lesson, 'pages');
  },
);

// Who may do what

const teaches = ({ world, person }: Call, lesson: Activity) =>
  world.school.teaches(
    person,
    world.school.courses.find(({ id }) => id === lesson.courseId)!,
  );

/**
 * Takes the instance number of the lesson, while other calls to the school use the id of the
 * activity.
 */
const open = ({ world, person }: Call, instance: number) => world.school.openInstance(person, 'lesson', instance);

/**
 * A lesson without a password is open to everybody, and teachers need none.
 */
const isOpenTo = (call: Call, lesson: Activity, password: string) =>
  !planOf(lesson).password || planOf(lesson).password === password || teaches(call, lesson);

/**
 * Gives a new list in the order in which the retakes were added, so its last entry is the latest.
 * Lesson and person are compared as objects, not by id.
 */
const ownRetakes = (world: World, lesson: Activity, person: Person) =>
  retakes(world).filter((one) => one.lesson === lesson && one.person === person);

const finished = ({ world, person }: Call, lesson: Activity) =>
  ownRetakes(world, lesson, person).filter((one) => one.finished);

/**
 * At most one is expected, since launching adds a retake only when this finds none.
 */
const underWay = ({ world, person }: Call, lesson: Activity) =>
  ownRetakes(world, lesson, person).find((one) => !one.finished);

/**
 * Lists all that keeps a student out, in a fixed order, because enter reports only the first.
 * Teachers are never kept out. The bounds belong to the open time: at the very second of opening
 * or closing the lesson can be played.
 */
function reasonsAgainst(call: Call, lesson: Activity) {
  if (teaches(call, lesson)) return [];
  const { after, password, retake, opens, closes } = planOf(lesson);
  const now = call.world.now();
  // The lesson to finish first is known by its name within the same course. Where none is named or
  // found, there is no such condition.
  const first = after && activitiesIn(call.world.school.course(lesson.courseId)).find(({ name }) => name === after);
  const misses = first && !finished(call, first).length;
  return [
    ...(opens && now < opens
      ? [{ reason: 'lessonopen', data: '', message: `This lesson opens on ${dateOf(opens)}.` }]
      : []),
    ...(closes && now > closes
      ? [{ reason: 'lessonclosed', data: '', message: `This lesson closed on ${dateOf(closes)}.` }]
      : []),
    ...(misses
      ? [
          {
            reason: 'dependencies',
            data: String(first.id),
            message: `You must finish <strong>${escapeHtml(first.name)}</strong> before you can open this lesson.`,
          },
        ]
      : []),
    ...(!retake && finished(call, lesson).length
      ? [{ reason: 'noretake', data: '', message: 'You are not allowed to retake this lesson.' }]
      : []),
    ...(password ? [{ reason: 'passwordprotectedlesson', data: '', message: 'This lesson needs a password.' }] : []),
  ];
}

/**
 * The times are in seconds, while Date counts milliseconds.
 */
const dateOf = (time: number) => new Date(time * 1000).toUTCString();

/** The lesson, if somebody may play it now. */
function enter(call: Call, instance: number, password: string, review = false): Activity {
  const lesson = open(call, instance);
  // Checked for a review as well; only the reasons below are waived there.
  if (!isOpenTo(call, lesson, password)) {
    throw new SiteError('passworderror', 'That is not the password of this lesson.');
  }
  // The password was compared above, but reasonsAgainst lists it whenever the lesson has one, so
  // it would shut out those who know it.
  const [reason] = reasonsAgainst(call, lesson).filter((one) => one.reason !== 'passwordprotectedlesson');
  // A review goes on although the lesson has closed or allows no second try, since it looks at an
  // attempt that has ended. The tags are taken out because the message becomes the text of an
  // error.
  if (reason && !review) throw new SiteError(reason.reason, reason.message.replace(/<[^>]*>/g, ''));
  return lesson;
}

/**
 * Finds the attempt that a request is about: the last finished one for a review, otherwise the one
 * under way. It throws where there is none, so callers needn't check.
 */
function played(call: Call, lesson: Activity, review: boolean): Retake {
  if (review) {
    const last = finished(call, lesson).at(-1);
    // The plan must allow reviews, and the end may lie at most an hour back; after exactly 3600
    // seconds it still works.
    if (!planOf(lesson).review || !last || call.world.now() - last.finished > REVIEW_TIME) {
      throw new SiteError('studentoneminreview', 'This attempt can’t be reviewed any more.');
    }
    return last;
  }
  const retake = underWay(call, lesson);
  if (!retake) throw new SiteError('attemptnotbegun', 'Begin an attempt first.');
  return retake;
}

/**
 * The last second still counts: with a start at 1000 and a limit of 600, 1600 is in time and 1601
 * is late. Without a limit nothing is late.
 */
const isTooLate = (call: Call, { lesson, started }: Retake) => {
  const { timeLimit } = planOf(lesson);
  return !!timeLimit && call.world.now() > started + timeLimit;
};

// Records

function lessonFields(call: Call, lesson: Activity, password = '') {
  const plan = planOf(lesson);
  // With a wrong or missing password no settings go out, not even that there is a password; the
  // caller adds id and name itself.
  if (!isOpenTo(call, lesson, password)) return {};
  return {
    practice: !!plan.practice,
    modattempts: !!plan.review,
    usepassword: !!plan.password,
    grade: lesson.maxGrade,
    custom: !!plan.scores,
    ongoing: !!plan.runningScore,
    maxattempts: plan.tries ?? 0,
    review: !!plan.again,
    nextpagedefault: plan.afterRight ?? 0,
    feedback: !!plan.defaultFeedback,
    minquestions: plan.fewestQuestions ?? 0,
    maxpages: plan.mostPages ?? 0,
    timelimit: plan.timeLimit ?? 0,
    retake: !!plan.retake,
    slideshow: !!plan.slideshow,
    width: plan.slideshow?.width ?? 640,
    height: plan.slideshow?.height ?? 480,
    progressbar: !!plan.progress,
    allowofflineattempts: !!plan.offline,
    mediafiles: call.world.files.list(areaOf(lesson, 'mediafile', 0)).map((file) => fileRecord(call.root, file)),
  };
}

/**
 * Neighbours go by the order of the book, with 0 where there is none, as before the first page.
 * The contents are added only on request, which keeps the lists of pages short.
 */
const pageRecord = (call: Call, book: Book, page: Page, contents: boolean) => ({
  id: page.id,
  title: show(call, page.plan.title),
  ...(contents && { contents: textOf(call, book, page.plan.contents) }),
  type: page.isQuestion ? 0 : 1,
  qtype: page.qtype,
  qoption: page.option,
  typestring: page.typeName,
  prevpageid: book.pages[page.place - 1]?.id ?? 0,
  nextpageid: book.after(page)?.id ?? 0,
  display: page.isShown && !(page.isQuestion && planOf(book.lesson).hidesQuestions),
  displayinmenublock: page.kind === 'content' && !page.plan.unlisted,
});

/** All files of the pages lie in one area. */
const textOf = (call: Call, { lesson }: Book, html: string) => show(call, html, areaOf(lesson, 'page_contents', 0));

/**
 * For ids that clients send: an unknown one becomes an error here, while find just gives nothing.
 */
function pageOf(book: Book, id: number): Page {
  const page = book.find(id);
  if (!page) throw new SiteError('invalidrecord', "Can't find data record in database table lesson_pages.");
  return page;
}

const notice = (message: string) => ({ message, type: 'info' });

/**
 * Empty where the plan doesn't show it and for teachers. Call it after an answer has been
 * recorded, or the score lags one try behind.
 */
function runningScore(call: Call, retake: Retake): string {
  const { runningScore: isShown, scores } = planOf(retake.lesson);
  if (!isShown || teaches(call, retake.lesson)) return '';
  const { earned, total } = retake.grade();
  return scores ? `${earned} of ${total} points so far` : `${earned} of ${total} answers right so far`;
}

defineByCourses('mod_lesson_get_lessons_by_courses', 'lesson', 'lessons', lessonFields);

define('mod_lesson_get_lesson', { lessonid: int, password: optional(text, '') }, ({ lessonid, password }, call) => {
  const lesson = open(call, lessonid);
  const name = show(call, lesson.name);
  const common = { id: lesson.instance, coursemodule: lesson.id, course: lesson.courseId, name };
  // Id, course and name are given even when the password is wrong; only the settings are held
  // back.
  return { lesson: { ...common, ...lessonFields(call, lesson, password) }, warnings: [] };
});

define('mod_lesson_view_lesson', { lessonid: int, password: optional(text, '') }, ({ lessonid, password }, call) => {
  const lesson = open(call, lessonid);
  // Only the password is asked for here. Opening times and the other reasons don't keep the view
  // from being noted.
  if (!isOpenTo(call, lesson, password)) {
    throw new SiteError('passworderror', 'That is not the password of this lesson.');
  }
  return viewed(call, lesson);
});

define('mod_lesson_get_lesson_access_information', { lessonid: int }, ({ lessonid }, call) => {
  const lesson = open(call, lessonid);
  // An attempt under way gives the page last seen, and it counts as left in the middle once a page
  // was answered or viewed. attemptscount counts only finished ones.
  const retake = underWay(call, lesson);
  const isTeacher = teaches(call, lesson);
  return {
    canmanage: isTeacher,
    cangrade: isTeacher,
    canviewreports: isTeacher,
    reviewmode: false,
    attemptscount: finished(call, lesson).length,
    lastpageseen: retake?.at ?? 0,
    leftduringtimedsession: !isTeacher && !!retake && retake.tries.length + retake.viewed.length > 0,
    firstpageid: Book.of(lesson).pages[0]?.id ?? 0,
    preventaccessreasons: reasonsAgainst(call, lesson),
    warnings: [],
  };
});

// Playing

define(
  'mod_lesson_launch_attempt',
  { lessonid: int, password: optional(text, ''), pageid: optional(int, 0), review: optional(bool, false) },
  ({ lessonid, password, pageid, review }, call) => {
    const { world, person } = call;
    const lesson = enter(call, lessonid, password, review);
    if (!Book.of(lesson).pages.length) throw new SiteError('cannotfindfirstpage', 'This lesson has no pages yet.');
    // A review starts nothing: played is called only for its errors, and the finished attempt
    // stays as it is.
    if (review) {
      played(call, lesson, true);
      return { messages: [], warnings: [] };
    }
    // A second launch doesn't add a second retake. Without a page the clock starts anew; with a
    // page the client goes on where it was, and the old start stays.
    const open = underWay(call, lesson);
    // The number is the count of finished attempts, so the first has number 0.
    if (!open) retakes(world).push(new Retake(lesson, person, finished(call, lesson).length, world.now()));
    else if (!pageid) open.started = world.now();
    const { timeLimit } = planOf(lesson);
    // Rounded up, so a limit of 90 seconds is announced as 2 minutes. Who goes on at a page isn't
    // told again.
    const minutes = Math.ceil((timeLimit ?? 0) / 60);
    return {
      messages: timeLimit && !pageid ? [notice(`You have ${minutes} minute(s) to finish this lesson.`)] : [],
      warnings: [],
    };
  },
);

define('mod_lesson_get_user_timers', { lessonid: int, userid: optional(int, 0) }, ({ lessonid }, call) => {
  const lesson = open(call, lessonid);
  // Timers are the attempts seen by their times. While one is under way, its lessontime moves with
  // the clock.
  return {
    timers: ownRetakes(call.world, lesson, call.person).map(({ started, finished: end }, index) => ({
      id: index + 1,
      lessonid,
      userid: call.person.id,
      starttime: started,
      lessontime: end || call.world.now(),
      completed: Number(end > 0),
    })),
    warnings: [],
  };
});

define(
  'mod_lesson_get_page_data',
  {
    lessonid: int,
    pageid: int,
    password: optional(text, ''),
    review: optional(bool, false),
    returncontents: optional(bool, false),
  },
  ({ lessonid, pageid, password, review, returncontents }, call) => {
    const lesson = enter(call, lessonid, password, review);
    const book = Book.of(lesson);
    const isTeacher = teaches(call, lesson);
    // Outside a review this may be undefined, as a page can also be read before an attempt begins.
    const retake = review ? played(call, lesson, true) : underWay(call, lesson);
    const asked = pageOf(book, pageid);
    // A retake that is never added to the list: it lets a page be worked out for somebody without
    // an attempt and leaves no trace.
    const passing = retake ?? new Retake(lesson, call.person, finished(call, lesson).length, 0);
    // Teachers get the page they ask for. For others the retake decides, so the answer can name
    // another page than the one asked for.
    const newpageid = isTeacher ? asked.id : passing.arrive(asked);
    const page = book.find(newpageid);
    const common = {
      newpageid,
      ongoingscore: retake && !review ? runningScore(call, retake) : '',
      progress: planOf(lesson).progress && !isTeacher ? passing.progress() : null,
      displaymenu: !!planOf(lesson).menu,
      messages: [],
      warnings: [],
    };
    // The new id need not be a page of the book; then there is nothing to show but the common
    // fields.
    if (!page) return { ...common, answers: [] };
    // In a review the last thing written on this page is filled in again; an empty text means a
    // review without an answer, undefined means no review.
    const written = review ? (retake?.tries.findLast((one) => one.page === page)?.written ?? '') : undefined;
    // Jumps, scores and answer texts would give the solution away, so they go only to teachers and
    // to lessons that can be played offline, where the client needs them to judge answers.
    const tells = planOf(lesson).offline || isTeacher;
    return {
      ...common,
      page: pageRecord(call, book, page, returncontents),
      ...(returncontents && { pagecontent: textOf(call, book, pageHtml(book, page, lesson.id, written)) }),
      answers: page.answers.map(({ id, answer, response, jump, score }) => ({
        id,
        answerfiles: [],
        responsefiles: [],
        ...(tells && {
          jumpto: book.code(jump),
          grade: 0,
          score: score ?? 0,
          flags: 0,
          answer: textOf(call, book, answer),
          answerformat: 1,
          ...(response && { response: textOf(call, book, response), responseformat: 1 }),
        }),
      })),
    };
  },
);

/** What the learner reads about an answer; nothing where the teacher wants no words. */
function feedbackOf({ plan }: Book, { kind }: Page, { empty, right, response }: Verdict): string {
  const isEssay = kind === 'essay';
  // Comes first, since an empty answer was not judged and neither right nor wrong would fit.
  if (empty) return "You haven't answered this question yet.";
  // The teacher's own words win. Without them the standard words appear if the plan wants them, or
  // after a wrong answer that may be tried again; otherwise the result is the empty response.
  if (response || !(plan.defaultFeedback || (plan.again && !right && !isEssay))) return response;
  if (isEssay) return 'Thank you. Your teacher will read your answer.';
  return right ? "That's right." : "That's not right.";
}

define(
  'mod_lesson_process_page',
  { lessonid: int, pageid: int, data: options, password: optional(text, ''), review: optional(bool, false) },
  ({ lessonid, pageid, data, password, review }, call) => {
    const lesson = enter(call, lessonid, password, review);
    const book = Book.of(lesson);
    const page = pageOf(book, pageid);
    const retake = played(call, lesson, review);
    // The fields come as pairs of name and value; if a name comes twice, the later value counts.
    const sent = new Map(data.map(({ name, value }) => [name, value]));
    // A full record with neutral values, so the three ways out below name only what differs.
    const answerOf = (newpageid: number, more: object) => ({
      newpageid,
      inmediatejump: false,
      nodefaultresponse: false,
      feedback: '',
      attemptsremaining: null,
      correctanswer: false,
      noanswer: false,
      isessayquestion: false,
      maxattemptsreached: false,
      response: '',
      studentanswer: '',
      userresponse: null,
      reviewmode: review,
      ongoingscore: '',
      progress: null,
      displaymenu: !!planOf(lesson).menu,
      messages: [],
      warnings: [],
      ...more,
    });
    if (review) {
      // A review follows the questions in the order of their first try, and nothing is marked.
      // After tries at A, A and B the way is A, B: A leads to B, and B to the end. A page without
      // a question leads to the first of them.
      const way = [...new Set(retake.tries.map((one) => one.page))];
      const next = page.isQuestion ? way[way.indexOf(page) + 1] : way[0];
      return answerOf(next?.id ?? END, { inmediatejump: !page.isQuestion });
    }
    // Stands before the change is noted and the answer marked, so a late answer leaves no trace in
    // the attempt.
    if (isTooLate(call, retake)) throw new SiteError('studentoutoftime', 'Your time was up before this arrived.');

    noteChange(call.world, lesson, page.isQuestion ? 'questionattempts' : 'pagesviewed', call.person);
    if (!page.isQuestion) {
      // A content page sends the code of the jump behind the pressed button, not the id of an
      // answer.
      const next = retake.press(page, Number(sent.get('jumpto')));
      return answerOf(next, { inmediatejump: true, ongoingscore: runningScore(call, retake) });
    }
    // Marks the answer and records the try in one go, so the running score below already includes
    // it.
    const { next, verdict, triesLeft } = retake.answer(page, sent);
    const feedback = feedbackOf(book, page, verdict);
    return answerOf(next, {
      nodefaultresponse: !feedback,
      feedback: textOf(call, book, feedback),
      correctanswer: verdict.right,
      noanswer: !!verdict.empty,
      isessayquestion: page.kind === 'essay' && !verdict.empty,
      maxattemptsreached: triesLeft === 0,
      ongoingscore: runningScore(call, retake),
      messages: [
        ...(triesLeft === 0 ? [notice('That was your last try at this question.')] : []),
        ...(triesLeft ? [notice(`Tries left for this question: ${triesLeft}`)] : []),
      ],
    });
  },
);

/** One line of the end of a lesson; `false` where it doesn't apply. */
type Line = readonly [name: string, value: unknown, message?: string] | false;

function resultsOf(retake: Retake, outOfTime: boolean): Line[] {
  // Lessons with scores are told in points only, so the lines that count questions are left out
  // for them.
  const { scores, fewestQuestions = 0 } = planOf(retake.lesson);
  const { maxGrade } = retake.lesson;
  const { questions, earned, total, essays, essayPoints, percent } = retake.grade();
  // Without a question there is no score to tell, and what is said depends on whether the time ran
  // out.
  if (!questions) {
    return outOfTime
      ? [['eolstudentoutoftimenoanswers', true, 'Your time is up, and you have answered nothing. Your grade is 0.']]
      : [['welldone', true, 'Well done!']];
  }
  // Rounded to one decimal: 66.67 percent of 50 is 33.335, shown as 33.3. The grade that close
  // gives is not rounded.
  const points = Math.round(((percent * maxGrade) / 100) * 10) / 10;
  // What can be reached before the essays are graded: of 10 points with 4 for essays, 6.
  const others = total - essayPoints;
  return [
    !scores && ['numberofpagesviewed', questions, `Questions answered: ${questions}`],
    !scores &&
      questions < fewestQuestions && [
        'youshouldview',
        fewestQuestions,
        `You should answer at least ${fewestQuestions}.`,
      ],
    !scores && ['numberofcorrectanswers', earned, `Right answers: ${earned}`],
    essays
      ? [
          'displayscorewithessays',
          { score: earned, tempmaxgrade: others, essayquestions: essays, grade: total },
          `Your score: <strong>${earned} of ${others}</strong>. Your teacher will grade your essays: ${essays}.`,
        ]
      : ['displayscorewithoutessays', { score: earned, grade: total }, `Your score: ${earned} of ${total}`],
    maxGrade > 0 && [
      'yourcurrentgradeisoutof',
      { grade: points, total: maxGrade },
      `Your grade: ${points} of ${maxGrade}`,
    ],
  ];
}

/** A retake of a student ends: it counts from now on. */
function close({ world, person }: Call, retake: Retake): void {
  const { lesson } = retake;
  // Must come first, as the grades below are taken from finished attempts and would otherwise miss
  // this one.
  retake.finished = world.now();
  noteChange(world, lesson, 'grades', person);
  const grades = ownRetakes(world, lesson, person).flatMap((one) => (one.finished ? one.grade().percent : []));
  if (!planOf(lesson).practice && lesson.maxGrade) {
    // The best attempt counts: after 60 and 80 percent, a highest grade of 50 gives 40. Practice
    // lessons and those without a grade skip this but still count as submitted.
    giveGrade(world, person, lesson, (Math.max(...grades) * lesson.maxGrade) / 100);
  }
  world.progress.fulfil(person, lesson, 'submitted');
}

define(
  'mod_lesson_finish_attempt',
  {
    lessonid: int,
    password: optional(text, ''),
    outoftime: optional(bool, false),
    review: optional(bool, false),
  },
  ({ lessonid, password, outoftime, review }, call) => {
    const { world, root } = call;
    const lesson = enter(call, lessonid, password, review);
    const { nextActivity, review: mayReview } = planOf(lesson);
    const retake = played(call, lesson, review);
    const isTeacher = teaches(call, lesson);
    // A teacher's run is a trial: it leaves the list and gives no grade. The object itself is
    // still used for the lines below. A student's review closes nothing, as that attempt has
    // already ended.
    if (isTeacher) retakes(world).splice(retakes(world).indexOf(retake), 1);
    else if (!review) close(call, retake);

    const activities = activitiesIn(world.school.course(lesson.courseId));
    // The next activity is known by its name in the same course; if it isn't found, the link is
    // left out.
    const next = activities.find(({ name }) => name === nextActivity);
    // A review starts at the page of the first try, so without a try no link to it is offered.
    const [first] = retake.tries;
    const lines: Line[] = [
      ['gradelesson', 1],
      ...(isTeacher ? [['displayofgrade', true, 'Only students get a grade.'] as const] : resultsOf(retake, outoftime)),
      ['progresscompleted', retake.progress()],
      !!mayReview &&
        !isTeacher &&
        !!first && ['reviewlesson', `${root}/mod/lesson/view.php?id=${lesson.id}&pageid=${first.page.id}`],
      !!mayReview && isTeacher && ['modattemptsnoteacher', true, 'Only students can look through their answers again.'],
      !!next && [
        'activitylink',
        `<a href="${root}/mod/${next.type}/view.php?id=${next.id}">Go to ${escapeHtml(next.name)}</a>`,
      ],
    ];
    // Lines that don't apply are dropped. Values go out as text: strings as they are, all else as
    // JSON, so a score becomes {"score":2,"grade":6} and true becomes "true".
    return {
      data: lines
        .filter((line) => line !== false)
        .map(([name, value, message = '']) => ({
          name,
          value: typeof value === 'string' ? value : JSON.stringify(value),
          message,
        })),
      messages: [],
      warnings: [],
    };
  },
);

// For the menu, and for play without a network

define('mod_lesson_get_pages', { lessonid: int, password: optional(text, '') }, ({ lessonid, password }, call) => {
  // Asked for as a review, so the pages can be listed although the lesson is closed or may not be
  // retaken. The password is still needed.
  const lesson = enter(call, lessonid, password, true);
  const book = Book.of(lesson);
  return {
    pages: book.pages.map((page) => ({
      page: pageRecord(call, book, page, false),
      answerids: page.answers.map(({ id }) => id),
      jumps: page.answers.map(({ jump }) => book.code(jump)),
      filescount: 0,
      filessizetotal: 0,
    })),
    warnings: [],
  };
});

define('mod_lesson_get_pages_possible_jumps', { lessonid: int }, ({ lessonid }, call) => {
  const lesson = open(call, lessonid);
  const book = Book.of(lesson);
  // Without an attempt under way a passing one is used, which isn't kept. The jumps can depend on
  // the attempt, as with a cluster that draws a page.
  const retake = underWay(call, lesson) ?? new Retake(lesson, call.person, finished(call, lesson).length, 0);
  // jumpto is the code as planned, calculatedjump the page it leads to in this attempt. Lessons
  // that can't be played offline give an empty list.
  return {
    jumps: planOf(lesson).offline
      ? book.pages.flatMap((page) =>
          page.answers.map((answer) => ({
            pageid: page.id,
            answerid: answer.id,
            jumpto: book.code(answer.jump),
            calculatedjump: retake.follow(page, answer),
          })),
        )
      : [],
    warnings: [],
  };
});

/**
 * Looks only among the caller's own attempts, whose numbers begin at 0. An unknown number gives
 * undefined, which both callers turn into an empty list.
 */
function numberedRetake(call: Call, lessonid: number, number: number): Retake | undefined {
  return ownRetakes(call.world, open(call, lessonid), call.person).find((one) => one.number === number);
}

// Gives the tries of one attempt in their order, with ids counted from 1 within this list. An
// answerid of 0 means that the try matched none of the answers.
define(
  'mod_lesson_get_questions_attempts',
  {
    lessonid: int,
    attempt: int,
    correct: optional(bool, false),
    pageid: optional(int, 0),
    userid: optional(int, 0),
  },
  ({ lessonid, attempt }, call) => ({
    attempts: (numberedRetake(call, lessonid, attempt)?.tries ?? []).map(({ page, answer, right, written }, index) => ({
      id: index + 1,
      lessonid,
      pageid: page.id,
      userid: call.person.id,
      answerid: answer?.id ?? 0,
      retry: attempt,
      correct: right,
      useranswer: written,
      timeseen: call.world.now(),
    })),
    warnings: [],
  }),
);

// The counterpart for pages without a question, read from the pages viewed instead of the tries.
define(
  'mod_lesson_get_content_pages_viewed',
  { lessonid: int, lessonattempt: int, userid: optional(int, 0) },
  ({ lessonid, lessonattempt }, call) => ({
    pages: (numberedRetake(call, lessonid, lessonattempt)?.viewed ?? []).map((page, index) => ({
      id: index + 1,
      lessonid,
      userid: call.person.id,
      pageid: page.id,
      retry: lessonattempt,
      flag: 0,
      timeseen: call.world.now(),
      nextpageid: 0,
    })),
    warnings: [],
  }),
);

// For teachers

const share = (values: readonly number[], pick: (...values: number[]) => number) =>
  values.length ? pick(...values) : null;
/**
 * Needs at least one value, or it would divide by zero; share sees to that and gives null for an
 * empty list.
 */
const average = (...values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

define(
  'mod_lesson_get_attempts_overview',
  { lessonid: int, groupid: optional(int, 0) },
  ({ lessonid, groupid }, call) => {
    const lesson = open(call, lessonid);
    if (!teaches(call, lesson)) throw new SiteError('nopermission', 'You may not see the reports of this lesson.');
    const group = call.world.school.course(lesson.courseId).groups.find(({ id }) => id === groupid);
    // A groupid of 0 takes in everybody, while an unknown group matches nobody.
    const all = retakes(call.world).filter(
      (one) => one.lesson === lesson && (!groupid || group?.members.has(one.person.id)),
    );
    // With no attempts the whole data field is missing, rather than filled with zeros.
    if (!all.length) return { warnings: [] };
    // The averages and bounds count finished attempts only; the list of students also holds those
    // who are still playing.
    const ended = all.filter((one) => one.finished);
    const grades = ended.map((one) => one.grade().percent);
    const times = ended.map((one) => one.finished - one.started);
    return {
      data: {
        lessonscored: lesson.maxGrade > 0,
        numofattempts: ended.length,
        avescore: share(grades, average),
        highscore: share(grades, Math.max),
        lowscore: share(grades, Math.min),
        avetime: share(times, (...values) => Math.round(average(...values))),
        hightime: share(times, Math.max),
        lowtime: share(times, Math.min),
        students: [...new Set(all.map((one) => one.person))].map((person) => {
          // The best grade is 0 for somebody who has finished nothing, and an attempt under way
          // has null as its grade.
          const own = all.filter((one) => one.person === person);
          return {
            id: person.id,
            fullname: `${person.firstname} ${person.lastname}`,
            bestgrade: Math.max(0, ...own.filter((one) => one.finished).map((one) => one.grade().percent)),
            attempts: own.map((one) => ({
              try: one.number,
              grade: one.finished ? one.grade().percent : null,
              timestart: one.started,
              timeend: one.finished,
              end: one.finished,
            })),
          };
        }),
      },
      warnings: [],
    };
  },
);

define(
  'mod_lesson_get_user_attempt',
  { lessonid: int, userid: int, lessonattempt: int },
  ({ lessonid, userid, lessonattempt }, call) => {
    const lesson = open(call, lessonid);
    // Students may read their own attempts, teachers of the course those of others too.
    if (userid !== call.person.id && !teaches(call, lesson)) {
      throw new SiteError('nopermission', 'You may not see this attempt.');
    }
    const person = call.world.accounts.byId(userid);
    // An unknown user gives no retake and so ends in the same error as an unknown attempt.
    const retake = person && ownRetakes(call.world, lesson, person).find((one) => one.number === lessonattempt);
    if (!retake) throw new SiteError('invalidrecord', "Can't find data record in database table lesson_grades.");
    const book = Book.of(lesson);
    const { earned, total, percent } = retake.grade();
    return {
      answerpages: book.pages
        .filter((page) => page.isShown)
        .map((page) => {
          // Where a question was tried more than once, the last try is the one reported.
          const last = retake.tries.findLast((one) => one.page === page);
          // Questions are known by their tries, other pages by the list of those viewed; a page in
          // neither is greyed out.
          const isSeen = !!last || retake.viewed.includes(page);
          const answers = reportAnswers(book, page, last?.written, isSeen).map(([answer, badge]) => [
            textOf(call, book, answer),
            badge,
          ]);
          // With scores the points of the chosen answer are told, 0 if it has none. Essays and
          // pages without a try leave this text unused and show an empty score.
          const points = planOf(lesson).scores
            ? `Points: ${last?.answer?.score ?? 0}`
            : last?.right
              ? 'Right'
              : 'Wrong';
          return {
            page: pageRecord(call, book, page, false),
            title: page.plan.title,
            contents: textOf(call, book, page.plan.contents),
            qtype: page.typeName,
            grayout: !isSeen,
            answerdata: {
              score: last && page.kind !== 'essay' ? points : '',
              response: textOf(call, book, last?.answer?.response ?? ''),
              responseformat: 1,
              answers,
            },
          };
        }),
      userstats: {
        grade: percent,
        completed: retake.finished,
        timetotake: retake.finished ? retake.finished - retake.started : 0,
        ...(retake.finished && {
          gradeinfo: { nquestions: book.pages.length, attempts: retake.tries.length, earned, total },
        }),
      },
      warnings: [],
    };
  },
);
