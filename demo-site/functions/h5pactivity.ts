/*
 * Plays the server side of H5P activities: it takes in the statements a package posts, keeps them
 * as attempts and reads them back as attempt and result records. A post is checked for its sender,
 * then report finds the activity, stores the attempt, gives the best grade so far and fulfils the
 * progress. The attempts of a world lie in one list, which the reading functions filter by
 * activity and person. Teachers of the course may read the attempts of others, while other people
 * get only their own.
 */
import { areaOf, defineByCourses, defineView, noteChange } from '../activities.ts';
import type { Warning } from '../activities.ts';
import { SiteError } from '../errors.ts';
import { filePath, fileRecord } from '../files.ts';
import type { StoredFile } from '../files.ts';
import { giveGrade } from '../gradebook.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, optional, text } from '../schema.ts';
import type { Activity } from '../school/courses.ts';
import type { Person } from '../school/people.ts';
import { activitiesIn, context } from '../school/school.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';

type Words = Readonly<Record<string, string>>;

/** What a package reports: a whole attempt, or one of its questions. */
export interface Statement {
  /**
   * Optional because posted JSON is only cast to this type; a statement without an account is
   * refused before report runs.
   */
  readonly actor: { readonly account?: { readonly homePage: string; readonly name: string } };
  readonly verb: { readonly id: string };
  readonly object: {
    readonly id: string;
    readonly definition?: {
      readonly interactionType?: string;
      readonly description?: Words;
      readonly choices?: readonly { readonly id: string; readonly description: Words }[];
      readonly correctResponsesPattern?: readonly string[];
    };
  };
  readonly result?: {
    readonly score?: { readonly raw?: number; readonly max?: number };
    readonly completion?: boolean;
    readonly success?: boolean;
    readonly duration?: string;
    readonly response?: string;
  };
}

/**
 * The first statement stands for the whole attempt and gives its score, duration and success. An
 * attempt is stored only if that statement has a result with a score.
 */
interface Attempt {
  readonly id: number;
  readonly activity: Activity;
  readonly person: Person;
  readonly number: number;
  readonly time: number;
  readonly statements: readonly Statement[];
}

/**
 * One list for each world, in order of arrival. Ids are the length of the list plus one, so they
 * stay unique only as long as nothing is removed from it.
 */
const attempts = memory((): Attempt[] => []);

/**
 * Takes the first language listed, whichever it is, and an empty text where there is none.
 */
const wordsOf = (words: Words | undefined): string => Object.values(words ?? {})[0] ?? '';

/**
 * A missing score reads as 0 of 0, which portion turns into 0.
 */
const scoreOf = ({ result }: Statement) => ({ rawscore: result?.score?.raw ?? 0, maxscore: result?.score?.max ?? 0 });

/**
 * The field success is left out when the package said nothing of it, so that silence doesn't look
 * like a failure.
 */
function attemptRecord({ id, person, number, time, statements: [whole] }: Attempt) {
  // Reads minutes and whole seconds: PT1M30.5S gives 1 and 30, so 90 seconds. A text of another
  // form, or none, gives 0.
  const [, minutes = 0, seconds = 0] = /^PT(?:(\d+)M)?(?:(\d+)(?:\.\d+)?S)?$/.exec(whole.result?.duration ?? '') ?? [];
  return {
    id,
    userid: person.id,
    timecreated: time,
    attempt: number,
    ...scoreOf(whole),
    duration: Number(minutes) * 60 + Number(seconds),
    completion: Number(whole.result?.completion ?? false),
    ...(whole.result?.success !== undefined && { success: Number(whole.result.success) }),
  };
}

/**
 * Works for the whole attempt as well as for a question, since both are statements. Without an
 * interaction type it becomes 'other' and isn't tracked; without choices the record has no
 * options.
 */
function resultRecord(statement: Statement) {
  const { definition } = statement.object;
  const { choices, correctResponsesPattern = [], interactionType = 'other' } = definition ?? {};
  const response = statement.result?.response;
  return {
    interactiontype: interactionType,
    description: wordsOf(definition?.description),
    ...scoreOf(statement),
    track: interactionType !== 'other',
    ...(choices && {
      optionslabel: 'Choices',
      correctlabel: 'Correct answer',
      answerlabel: 'Your answer',
      options: choices.map((choice) => {
        // A choice can be right, chosen, both or neither. The two marks are added apart, so a
        // right answer that the learner missed is still shown as right.
        const isRight = correctResponsesPattern.includes(choice.id);
        return {
          description: wordsOf(choice.description),
          id: choice.id,
          ...(isRight && { correctanswer: { answer: 'Correct answer', checked: true } }),
          ...(choice.id === response && {
            useranswer: isRight ? { answer: 'Correct', correct: true } : { answer: 'Not there', incorrect: true },
          }),
        };
      }),
    }),
  };
}

/**
 * Somebody who teaches the course of the activity may see the attempts of others.
 */
const reviews = ({ world, person }: Call, activity: Activity): boolean =>
  world.school.teaches(
    person,
    world.school.courses.find(({ id }) => id === activity.courseId)!,
  );

/**
 * Takes the instance number that clients send, not the activity id that report works with.
 */
const open = ({ world, person }: Call, instance: number) => world.school.openInstance(person, 'h5pactivity', instance);

const warn = (itemid: number, message: string): Warning => ({
  item: 'h5pactivity',
  itemid,
  warningcode: '1',
  message,
});

/** Keeps what a package reports of an attempt. Gives which statements counted. */
export function report(world: World, root: string, person: Person, statements: readonly Statement[]): boolean[] {
  // An empty list leaves this undefined. It then finds no activity and ends in the error below, so
  // the later lines can count on a first statement.
  const [whole] = statements;
  // An id of another form gives NaN, which equals no context, so the search finds nothing.
  const place = Number(/\/xapi\/activity\/(\d+)$/.exec(whole?.object.id ?? '')?.[1]);
  const activity = world.school.courses
    .flatMap(activitiesIn)
    .find(({ id, type }) => type === 'h5pactivity' && context.activity(id) === place);
  // The first id must end with the number of the activity. Those of the questions may go on after
  // it, but all must begin with the address of this site.
  if (!activity || !statements.every(({ object }) => object.id.startsWith(`${root}/xapi/activity/${place}`))) {
    throw new SiteError('invalidrequest', 'The statements name no activity of this site.');
  }
  world.school.open(person, activity.id);
  // Tracking counts as on unless the setting is exactly false. The answer still has one entry for
  // each statement.
  if (!whole.result?.score || activity.settings.enabletracking === false) return statements.map(() => false);

  // Taken before the new attempt is stored: the number is then the count of earlier ones plus one,
  // and the best grade below adds the new one itself.
  const own = attempts(world).filter((one) => one.person === person && one.activity === activity);
  attempts(world).push({
    id: attempts(world).length + 1,
    activity,
    person,
    number: own.length + 1,
    time: world.now(),
    statements,
  });
  noteChange(world, activity, 'tracks', person);
  // The best attempt counts, not the last. After 3 of 4 points, a new try with 1 of 2 leaves 0.75,
  // which is 75 where the highest grade is 100.
  const best = Math.max(...[...own.map((one) => one.statements[0]), whole].map(portion));
  giveGrade(world, person, activity, best * activity.maxGrade);
  world.progress.fulfil(person, activity, 'submitted');
  return statements.map(() => true);
}

/**
 * The share of the points between attempts with different maxima; a maximum of 0 gives 0 instead
 * of a division by zero.
 */
function portion(statement: Statement): number {
  const { rawscore, maxscore } = scoreOf(statement);
  return maxscore ? rawscore / maxscore : 0;
}

/** A package by its address, with or without what clients add to it. */
export function findPackage(world: World, address: string): { activity: Activity; file: StoredFile } | undefined {
  for (const activity of world.school.courses.flatMap(activitiesIn)) {
    // Only the first file of the package area is looked at; other types of activity yield no file
    // and are passed over.
    const [file] = activity.type === 'h5pactivity' ? world.files.list(areaOf(activity, 'package', 0)) : [];
    // The query is cut off first, and only the end is compared, so whatever stands before
    // /pluginfile.php doesn't matter.
    if (file && address.split('?')[0].endsWith(`/pluginfile.php${filePath(file)}`)) return { activity, file };
  }
  return undefined;
}

defineByCourses('mod_h5pactivity_get_h5pactivities_by_courses', 'h5pactivity', 'h5pactivities', (call, activity) => {
  const files = call.world.files.list(areaOf(activity, 'package', 0)).map((file) => fileRecord(call.root, file));
  return {
    timecreated: activity.changed,
    timemodified: activity.changed,
    grade: activity.maxGrade,
    displayoptions: activity.settings.displayoptions ?? 15,
    enabletracking: activity.settings.enabletracking ?? true,
    grademethod: 1,
    context: context.activity(activity.id),
    package: files,
  };
});

define('mod_h5pactivity_get_h5pactivity_access_information', { h5pactivityid: int }, ({ h5pactivityid }, call) => {
  // The two roles exclude each other here: who may review can't submit, and the other way round.
  const mayReview = reviews(call, open(call, h5pactivityid));
  return {
    canview: true,
    canaddinstance: mayReview,
    cansubmit: !mayReview,
    canreviewattempts: mayReview,
    warnings: [],
  };
});

define(
  'mod_h5pactivity_get_attempts',
  { h5pactivityid: int, userids: optional(list(int), []) },
  ({ h5pactivityid, userids }, call) => {
    const activity = open(call, h5pactivityid);
    const mayReview = reviews(call, activity);
    const warnings: Warning[] = [];
    // An empty list of users asks for the caller's own attempts.
    const usersattempts = (userids.length ? userids : [call.person.id]).flatMap((userid) => {
      // A refused user becomes a warning and drops out of the list; the other users are still
      // answered.
      if (userid !== call.person.id && !mayReview) {
        warnings.push(warn(userid, 'You may not see the attempts of this user.'));
        return [];
      }
      const own = attempts(call.world).filter((one) => one.person.id === userid && one.activity === activity);
      // Sorts a copy, so the attempts below stay in order of time. Among equal scores the earliest
      // wins, and without attempts the part with the best one is left out.
      const [best] = own.toSorted((a, b) => portion(b.statements[0]) - portion(a.statements[0]));
      return {
        userid,
        attempts: own.map(attemptRecord),
        ...(best && {
          scored: { title: 'Highest grade', grademethod: 'Highest grade', attempts: [attemptRecord(best)] },
        }),
      };
    });
    return { activityid: h5pactivityid, usersattempts, warnings };
  },
);

define(
  'mod_h5pactivity_get_results',
  { h5pactivityid: int, attemptids: optional(list(int), []) },
  ({ h5pactivityid, attemptids }, call) => {
    const activity = open(call, h5pactivityid);
    const mayReview = reviews(call, activity);
    // The list for teachers; others are searched only in their own, so a foreign attempt gets the
    // same warning as one that doesn't exist.
    const all = attempts(call.world).filter((one) => one.activity === activity);
    const own = all.filter(({ person }) => person === call.person);
    const warnings: Warning[] = [];
    // Without ids the caller gets their own attempts, even as a teacher.
    const wanted = attemptids.length
      ? attemptids.flatMap((id) => {
          const found = (mayReview ? all : own).find((one) => one.id === id);
          if (!found) warnings.push(warn(id, 'There is no such attempt, or you may not see it.'));
          // The empty list makes flatMap drop an id that wasn't found.
          return found ?? [];
        })
      : own;
    return {
      activityid: h5pactivityid,
      attempts: wanted.map((attempt) => ({
        ...attemptRecord(attempt),
        results: attempt.statements.map((statement) => resultRecord(statement)),
      })),
      warnings,
    };
  },
);

defineView('mod_h5pactivity_view_h5pactivity', 'h5pactivity', 'h5pactivityid');

define(
  'core_h5p_get_trusted_h5p_file',
  {
    url: text,
    frame: optional(bool, false),
    export: optional(bool, false),
    embed: optional(bool, false),
    copyright: optional(bool, false),
  },
  ({ url }, call) => {
    const found = findPackage(call.world, url);
    // An unknown address and a package that the person may not open get the same warning, so the
    // answer doesn't tell them apart.
    if (!found || !call.world.school.mayOpen(call.person, found.activity)) {
      return {
        files: [],
        warnings: [{ item: url, itemid: 0, warningcode: 'h5pfilenotfound', message: 'H5P file not found' }],
      };
    }
    return { files: [fileRecord(call.root, found.file)], warnings: [] };
  },
);

define('core_xapi_statement_post', { component: text, requestjson: text }, ({ component, requestjson }, call) => {
  const statements = JSON.parse(requestjson) as Statement[];
  // The account must name this site and the caller's own id, which keeps one person from posting
  // for another.
  const isOwn = ({ actor }: Statement): boolean =>
    actor.account?.homePage === call.root && actor.account.name === String(call.person.id);
  // The cast above checks nothing, so the list is tested here before its statements are read.
  if (component !== 'mod_h5pactivity' || !Array.isArray(statements) || !statements.every(isOwn)) {
    throw new SiteError('invalidrequest', 'These are no statements of this user about an activity.');
  }
  return report(call.world, call.root, call.person, statements);
});
