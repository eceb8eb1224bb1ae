/*
 * Answers the web service calls that show, hand in and grade assignments, and the `submission`
 * command with which a teacher decides about a student's work. What is fixed about an assignment
 * comes from its settings; what changes lies in one state per world, with works kept by owner (a
 * person or a team), and marks and workflow states kept by person. Saving fills the latest
 * attempt, submitting closes a draft, and the grading form adds a mark and may open a further
 * attempt. The calls that read build their records from the last attempt and the last mark in
 * those lists, so the order of the lists matters. Saving, submitting, copying and grading answer
 * with an empty list on success and with a warning for an ordinary refusal, while lacking rights
 * and malformed forms throw.
 */
import { activitiesFor, areaOf, commonFields, defineView, noteChange } from '../activities.ts';
import type { Warning } from '../activities.ts';
import { defineCommand } from '../commands-of-areas.ts';
import { SiteError } from '../errors.ts';
import { fileRecord } from '../files.ts';
import { giveGrade, gradeOf } from '../gradebook.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, optional, record, text } from '../schema.ts';
import type { FeedbackPlan, WorkPlan } from '../school/activities/assign.ts';
import type { Activity, Group } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import type { Person } from '../school/people.ts';
import { context } from '../school/school.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';
import { pictureUrl } from './webservice.ts';

/**
 * 'new' has nothing saved yet, and 'reopened' is a further attempt that is still untouched. A save
 * leads to 'draft' or straight to 'submitted', depending on the `drafts` setting.
 */
type Status = 'new' | 'reopened' | 'draft' | 'submitted';

interface Attempt {
  /**
   * Counted through the whole state, not per assignment, because the file area of an attempt is
   * found by it.
   */
  readonly id: number;
  /**
   * Place in the list of attempts, from 0 on. Marks refer to this and not to the id.
   */
  readonly number: number;
  status: Status;
  text: string;
  /**
   * In seconds. Compared with the time of a mark to tell whether the work changed after it was
   * graded.
   */
  changed: number;
  /** Who of a team has said that it is finished. */
  readonly finishedBy: Set<number>;
}

/** The work of a person, or of a team. */
interface Work {
  /**
   * Oldest first; the last one is the current one. Empty when a teacher has decided something
   * before the student began.
   */
  readonly attempts: Attempt[];
  locked: boolean;
  /** Until when it is taken, though that of the others isn't any more. */
  extension?: number;
}

/**
 * One grading of one attempt. A person has at most one for an attempt, since `giveMark` drops the
 * earlier one.
 */
interface Mark {
  readonly attempt: number;
  readonly time: number;
  readonly grader: number;
  /** Points, or the place in the scale from 1 on; null while there is only a comment. */
  readonly raw: number | null;
  readonly comment: string;
}

/**
 * The flags are 1 or absent, so that they can be sent out as numbers with `?? 0`.
 */
interface Settings {
  /**
   * Only shown to the reader; handing in is refused by `cutoff`, not by this.
   */
  readonly due?: number;
  readonly cutoff?: number;
  readonly from?: number;
  /**
   * A save then leaves a draft, which counts as handed in only after
   * `mod_assign_submit_for_grading`.
   */
  readonly drafts?: 1;
  readonly team?: 1;
  /** Who is in no team, or in several, can't hand in. */
  readonly teamOnly?: 1;
  /**
   * The draft of a team becomes a submission only when each member has confirmed it.
   */
  readonly everybodySubmits?: 1;
  readonly blind?: 1;
  /**
   * Students get their feedback only when their state is 'released'; until then only those who
   * teach see it.
   */
  readonly workflow?: 1;
  /** Grading with a form of its own, such as a rubric. */
  readonly method?: string;
  readonly statement?: string;
  /**
   * With 'manual' the grading form asks for another attempt; with 'untilpass' the points decide
   * and the form's wish is ignored.
   */
  readonly reopen?: 'manual' | 'untilpass';
  /** The points from which nobody has to try again. */
  readonly pass?: number;
  /**
   * Absent or negative means without limit.
   */
  readonly maxAttempts?: number;
  /**
   * From the name of a plugin to its configuration. A plugin with an empty record is in use; one
   * that is missing isn't.
   */
  readonly submission?: Readonly<Record<string, Readonly<Record<string, string>>>>;
  readonly feedback?: readonly string[];
  readonly works?: readonly WorkPlan[];
  readonly given?: readonly FeedbackPlan[];
}

/**
 * A bare cast: nothing checks at run time that the settings have this shape.
 */
const settingsOf = (assign: Activity) => assign.settings as Settings;
const PLUGIN_NAMES: Readonly<Record<string, string>> = {
  onlinetext: 'Online text',
  file: 'File submissions',
  comments: 'Submission comments',
  boat: 'Boat used',
};
const FEEDBACK_NAMES: Readonly<Record<string, string>> = {
  comments: 'Feedback comments',
  file: 'Feedback files',
  editpdf: 'Annotate PDF',
  boat: 'Steering',
};

/**
 * Without a setting of its own, an assignment takes both text and files.
 */
const submissionPlugins = (assign: Activity) => settingsOf(assign).submission ?? { onlinetext: {}, file: {} };
const feedbackPlugins = (assign: Activity) => settingsOf(assign).feedback ?? ['comments'];

/**
 * Later writes go straight into these maps, so callers rely on `state(world)` handing out the same
 * object again.
 */
const state = memory((world) => {
  const made = {
    works: new Map<string, Work>(),
    marks: new Map<string, Mark[]>(),
    states: new Map<string, string>(),
    lastId: 9000,
  };
  // Grades that the gradebook already holds become marks of attempt 0, so that feedback can be
  // shown for them like for any given later.
  for (const assign of world.school.allOf('assign')) {
    for (const person of world.accounts.people) {
      const grade = gradeOf(world, person, assign);
      if (!grade) continue;
      made.marks.set(`${assign.id} ${person.id}`, [
        { attempt: 0, time: grade.time, grader: 4, raw: grade.raw, comment: grade.feedback },
      ]);
    }
    // The place in the plan becomes the attempt number, so plans must list the oldest attempt
    // first. `ago` is in hours: 48 puts the change 172800 seconds before the birth of the world.
    for (const plan of settingsOf(assign).works ?? []) {
      const attempts = plan.attempts.map(({ status, text = '', files = [] }, number): Attempt => {
        const id = ++made.lastId;
        const changed = world.birth - plan.ago * 3600;
        for (const file of files) world.files.add(filesOf(assign, id), file, changed);
        return { id, number, status, text, changed, finishedBy: new Set() };
      });
      // `ownerKey` can be used here because it reads only courses and settings, not the state that
      // is still being built. In a team assignment the work goes to the whole team of the person
      // named, but the workflow state below stays with that person.
      made.works.set(ownerKey(world, assign, world.accounts.byId(plan.by)!), { attempts, locked: !!plan.locked });
      if (plan.state) made.states.set(`${assign.id} ${plan.by}`, plan.state);
    }
    // Feedback files are dated one day, 86400 seconds, before the birth of the world.
    for (const { to, area, file } of settingsOf(assign).given ?? []) {
      world.files.add(givenTo(assign, area, to), file, world.birth - 86400);
    }
  }
  return made;
});

/** Where the files of a submission lie. */
function filesOf(assign: Activity, submissionId: number) {
  // Each attempt has an area of its own, so files of a new attempt don't touch those of an earlier
  // one.
  const place = { contextId: context.activity(assign.id), component: 'assignsubmission_file' };
  return { ...place, area: 'submission_files', itemId: submissionId };
}

/**
 * Filed by person and not by attempt: all attempts of somebody share the same feedback files.
 */
function givenTo(assign: Activity, area: string, personId: number) {
  return { contextId: context.activity(assign.id), component: 'assignfeedback_file', area, itemId: personId };
}

/**
 * Undefined when the assignment isn't for teams, and also when the person is in no group or in
 * several.
 */
function teamOf(world: World, assign: Activity, person: Person): Group | undefined {
  const groups = teamsOf(world, assign, person);
  return settingsOf(assign).team && groups.length === 1 ? groups[0] : undefined;
}

/**
 * Looks at all groups of the course, whether or not the assignment is for teams.
 */
function teamsOf(world: World, assign: Activity, person: Person): Group[] {
  return world.school.course(assign.courseId).groups.filter(({ members }) => members.has(person.id));
}

/** All who are in no team make up one of their own. */
function ownerKey(world: World, assign: Activity, person: Person): string {
  // For assignment 7, person 23 gets `7 23`, or `7 team 5` as a member of team 5 alone. Somebody
  // in two teams counts as being in none and lands in `7 team 0` as well.
  const team = teamOf(world, assign, person);
  return `${assign.id} ${settingsOf(assign).team ? `team ${team?.id ?? 0}` : person.id}`;
}

/**
 * Undefined until someone has started; reading never makes a work. `startedWork` is the one that
 * does.
 */
const workOf = (world: World, assign: Activity, person: Person) =>
  state(world).works.get(ownerKey(world, assign, person));
const latest = (work?: Work) => work?.attempts.at(-1);
/**
 * Kept by person even in team assignments, so members of one team can have different marks. The
 * empty list is not stored; `giveMark` puts a new list in place.
 */
const marksOf = (world: World, assign: Activity, person: Person) =>
  state(world).marks.get(`${assign.id} ${person.id}`) ?? [];

/**
 * The mark given last counts, even if it is for an earlier attempt than another one.
 */
function markOf(world: World, assign: Activity, person: Person): Mark | undefined {
  return marksOf(world, assign, person).at(-1);
}

function teaches({ world, person }: Call, assign: Activity): boolean {
  return world.school.teaches(person, world.school.course(assign.courseId));
}

/** People whose names those who mark don't know. The head of the school may look behind it. */
function blindId(assign: Activity, person: Person): number {
  // Runs from 100 to 188, or is 0 when names are open, which callers test as false. Person 5 gives
  // 185 % 89 = 7, so 107. Since 89 is prime, ids share a number only if they are a multiple of 89
  // apart.
  return settingsOf(assign).blind ? 100 + ((person.id * 37) % 89) : 0;
}

function open(call: Call, instance: number): Activity {
  return call.world.school.openInstance(call.person, 'assign', instance);
}

/**
 * Group 0 means the whole course. Deleted accounts and members with another role are left out, so
 * teachers never turn up in counts or lists built from this.
 */
function students({ world }: Call, assign: Activity, groupId = 0): Person[] {
  const course = world.school.course(assign.courseId);
  const group = course.groups.find(({ id }) => id === groupId);
  // Otherwise an unknown group would quietly be treated like the whole course.
  if (groupId && !group) throw new SiteError('invalidgroupid', 'Invalid group');
  return world.accounts.people.filter(
    ({ id, deleted }) => !deleted && course.members.get(id)?.role === 'student' && (!group || group.members.has(id)),
  );
}

// What can be done now

function problem({ world }: Call, assign: Activity, person: Person): string {
  // Gives the reason why not, or an empty text when handing in is possible; callers test it as a
  // boolean. The defaults leave a missing limit open on that side.
  const { from = 0, cutoff = Infinity, teamOnly } = settingsOf(assign);
  if (world.school.course(assign.courseId).members.get(person.id)?.role !== 'student') return 'You can’t submit here.';
  // With a cutoff of 1000 and an extension of 1600, work is still taken at 1500. An extension of 0
  // or one before the cutoff changes nothing, because the later of the two applies.
  const extension = workOf(world, assign, person)?.extension ?? 0;
  if (world.now() < from || world.now() > Math.max(cutoff, extension))
    return 'This assignment is not accepting submissions.';
  if (workOf(world, assign, person)?.locked) return 'Submissions are locked.';
  if (teamOnly && !teamOf(world, assign, person)) return 'You aren’t in exactly one team.';
  return '';
}

function editProblem(call: Call, assign: Activity, person: Person): string {
  // Submitting is final only where drafts are used. Without them a save submits at once, and the
  // work may be saved again as long as it is taken.
  const isFinished = latest(workOf(call.world, assign, person))?.status === 'submitted' && settingsOf(assign).drafts;
  return problem(call, assign, person) || (isFinished ? 'This assignment was submitted for grading already.' : '');
}

function maySubmit(call: Call, assign: Activity, person: Person): boolean {
  // A member who has confirmed the team's draft can't confirm it twice, though the draft may still
  // wait for others.
  const attempt = latest(workOf(call.world, assign, person));
  return (
    !!settingsOf(assign).drafts &&
    attempt?.status === 'draft' &&
    !attempt.finishedBy.has(person.id) &&
    !problem(call, assign, person)
  );
}

// As the site shows it

define(
  'mod_assign_get_assignments',
  { courseids: optional(list(int), []), includenotenrolledcourses: optional(bool, false) },
  ({ courseids }, call) => {
    // Only courses that have an assignment appear in the answer, because the list of courses is
    // drawn from the activities found.
    const { activities, warnings } = activitiesFor(call, 'assign', courseids);
    const courses = [...new Set(activities.map(({ courseId }) => courseId))].map((id) => ({
      id,
      shortname: call.world.school.course(id).shortname,
      assignments: activities.filter(({ courseId }) => courseId === id).map((assign) => assignRecord(call, assign)),
    }));
    return { courses, warnings };
  },
);

/**
 * Limits that aren't set go out as 0, and a grade of -1 says that a scale is used instead of
 * points. An `onlinetext` plugin with two values of its own yields three rows in `configs`, the
 * one for `enabled` first.
 */
function assignRecord(call: Call, assign: Activity) {
  const { coursemodule: cmid, ...common } = commonFields(call, assign);
  const settings = settingsOf(assign);
  const config = (subtype: string, plugin: string, name: string, value: string) => ({ subtype, plugin, name, value });
  return {
    ...common,
    cmid,
    introattachments: call.world.files
      .list({ ...areaOf(assign, 'introattachment'), itemId: 0 })
      .map((file) => fileRecord(call.root, file)),
    allowsubmissionsfromdate: settings.from ?? 0,
    duedate: settings.due ?? 0,
    cutoffdate: settings.cutoff ?? 0,
    grade: assign.scale.length ? -1 : assign.maxGrade,
    submissiondrafts: settings.drafts ?? 0,
    teamsubmission: settings.team ?? 0,
    preventsubmissionnotingroup: settings.teamOnly ?? 0,
    blindmarking: settings.blind ?? 0,
    revealidentities: 0,
    markingworkflow: settings.workflow ?? 0,
    requiresubmissionstatement: Number(!!settings.statement),
    ...(settings.statement && { submissionstatement: settings.statement }),
    attemptreopenmethod: settings.reopen ?? 'none',
    maxattempts: settings.maxAttempts ?? -1,
    configs: [
      ...Object.entries(submissionPlugins(assign)).flatMap(([plugin, values]) =>
        Object.entries({ enabled: '1', ...values }).map(([name, value]) =>
          config('assignsubmission', plugin, name, value),
        ),
      ),
      ...feedbackPlugins(assign).map((plugin) => config('assignfeedback', plugin, 'enabled', '1')),
    ],
  };
}

/**
 * Work of a team carries user 0 and the id of the team; work of a person carries their id and
 * group 0. `owner` may be any member of the team, as the attempt is shared.
 */
function submissionRecord(call: Call, assign: Activity, owner: Person, attempt: Attempt) {
  const files = call.world.files.list(filesOf(assign, attempt.id)).map((file) => fileRecord(call.root, file));
  return {
    id: attempt.id,
    userid: settingsOf(assign).team ? 0 : owner.id,
    groupid: teamOf(call.world, assign, owner)?.id ?? 0,
    attemptnumber: attempt.number,
    timecreated: attempt.changed,
    timemodified: attempt.changed,
    status: attempt.status,
    assignment: assign.instance,
    latest: 1,
    plugins: Object.keys(submissionPlugins(assign)).map((type) => ({
      type,
      name: PLUGIN_NAMES[type],
      ...(type === 'onlinetext' && {
        fileareas: [{ area: 'submissions_onlinetext', files: [] }],
        editorfields: [
          {
            name: 'onlinetext',
            description: 'Online text',
            text: show(call, attempt.text),
            format: 1,
          },
        ],
      }),
      ...(type === 'file' && { fileareas: [{ area: 'submission_files', files }] }),
      ...(type === 'boat' && {
        editorfields: [{ name: 'boat', description: 'Boat', text: attempt.text && '<p>Old Molly</p>', format: 1 }],
      }),
    })),
  };
}

function gradingStatus({ world }: Call, assign: Activity, person: Person): string {
  // With a workflow only the state set by a teacher counts, whether or not there is a mark.
  // Without one, a mark that is only a comment still leaves the work 'notgraded'.
  if (settingsOf(assign).workflow) return state(world).states.get(`${assign.id} ${person.id}`) ?? 'notmarked';
  const mark = markOf(world, assign, person);
  return mark && mark.raw !== null ? 'graded' : 'notgraded';
}

function needsGrading(call: Call, assign: Activity, person: Person): boolean {
  const attempt = latest(workOf(call.world, assign, person));
  const mark = markOf(call.world, assign, person);
  // Work changed after its mark needs grading again: a mark from 500 doesn't cover a change at
  // 501. A mark from the same second does.
  return attempt?.status === 'submitted' && (!mark || mark.raw === null || mark.time < attempt.changed);
}

/**
 * Without a mark there is no feedback at all, not even files that lie ready for the person.
 */
function feedbackRecord(call: Call, assign: Activity, person: Person) {
  const mark = markOf(call.world, assign, person);
  const files = (area: string) =>
    call.world.files.list(givenTo(assign, area, person.id)).map((file) => fileRecord(call.root, file));
  if (!mark) return undefined;
  const { scale, maxGrade } = assign;
  // Places in a scale start at 1, so a raw 2 reads the entry at index 1. Points of 84 out of 100
  // become `84.00 / 100.00`.
  const grade =
    mark.raw === null ? '-' : scale.length ? scale[mark.raw - 1] : `${mark.raw.toFixed(2)} / ${maxGrade}.00`;
  // The same table for everybody; it goes before the grade where the settings name a method.
  const rubric =
    '<div class="advancedgrade"><table><tr><th>Explains the cause</th><td>Clear, with a drawing</td><td>50 points</td></tr>' +
    '<tr><th>Names the sources</th><td>Some are missing</td><td>34 points</td></tr></table></div>';
  return {
    grade: {
      id: 1,
      assignment: assign.instance,
      userid: person.id,
      attemptnumber: mark.attempt,
      timecreated: mark.time,
      timemodified: mark.time,
      grader: mark.grader,
      grade: mark.raw === null ? '-1.00000' : mark.raw.toFixed(5),
    },
    gradefordisplay: (settingsOf(assign).method ? rubric : '') + grade,
    gradeddate: mark.time,
    plugins: feedbackPlugins(assign).map((type) => ({
      type,
      name: FEEDBACK_NAMES[type],
      ...(type === 'comments' && {
        fileareas: [{ area: 'feedback', files: [] }],
        editorfields: [
          { name: 'comments', description: 'Feedback comments', text: show(call, mark.comment), format: 1 },
        ],
      }),
      ...(type === 'file' && { fileareas: [{ area: 'feedback_files', files: files('feedback_files') }] }),
      ...(type === 'editpdf' && { fileareas: [{ area: 'download', files: files('download') }] }),
      ...(type === 'boat' && {
        editorfields: [
          { name: 'steering', description: 'Steering', text: '<p>Steered a steady course.</p>', format: 1 },
        ],
      }),
    })),
  };
}

function gradingSummary(call: Call, assign: Activity, groupId: number) {
  const people = students(call, assign, groupId);
  const { team, teamOnly } = settingsOf(assign);
  // Members of one team share a key, so each team is counted once: six students in two teams make
  // two entries. Those without exactly one team make one entry together. The value is undefined
  // for an owner who hasn't begun.
  const works = new Map(people.map((one) => [ownerKey(call.world, assign, one), workOf(call.world, assign, one)]));
  const count = (status: Status) => [...works.values()].filter((work) => latest(work)?.status === status).length;
  // Gives 'warnrequired' when such people can't hand in, and 'warnoptional' when they can as the
  // common rest.
  const withoutTeam = team && people.some((one) => !teamOf(call.world, assign, one));
  return {
    participantcount: team ? works.size : people.length,
    submissionsenabled: true,
    submissiondraftscount: count('draft'),
    submissionssubmittedcount: count('submitted'),
    submissionsneedgradingcount: people.filter((one) => needsGrading(call, assign, one)).length,
    warnofungroupedusers: !withoutTeam ? '' : teamOnly ? 'warnrequired' : 'warnoptional',
  };
}

function lastAttempt(call: Call, assign: Activity, person: Person) {
  const { world } = call;
  const work = workOf(world, assign, person);
  const attempt = latest(work);
  const shown = attempt && submissionRecord(call, assign, person, attempt);
  const { team, everybodySubmits, blind } = settingsOf(assign);
  const group = teamOf(world, assign, person);
  // Empty until the first member has confirmed; from then on it names the others, as long as the
  // work is still a draft.
  const missing =
    everybodySubmits && group && attempt?.finishedBy.size
      ? [...group.members].filter((id) => !attempt.finishedBy.has(id) && attempt.status === 'draft')
      : [];
  // `canedit` is about the caller and `caneditowner` about the person looked at. They differ for a
  // teacher, whom `problem` turns down for not being a student. An extension of 0 goes out as
  // null, like a missing one.
  return {
    ...(shown && { [team ? 'teamsubmission' : 'submission']: shown }),
    submissiongroup: group?.id ?? null,
    submissiongroupmemberswhoneedtosubmit: missing.map((id) =>
      blind ? blindId(assign, world.accounts.byId(id)!) : id,
    ),
    submissionsenabled: true,
    locked: !!work?.locked,
    graded: markOf(world, assign, person) !== undefined,
    canedit: !editProblem(call, assign, call.person.id === person.id ? person : call.person),
    caneditowner: !editProblem(call, assign, person),
    cansubmit: call.person.id === person.id && maySubmit(call, assign, person),
    extensionduedate: work?.extension || null,
    blindmarking: !!blind,
    gradingstatus: gradingStatus(call, assign, person),
    usergroups: teamsOf(world, assign, person).map(({ id }) => id),
  };
}

define(
  'mod_assign_get_submission_status',
  { assignid: int, userid: optional(int, 0), groupid: optional(int, 0) },
  ({ assignid, userid, groupid }, call) => {
    const assign = open(call, assignid);
    const grades = teaches(call, assign);
    // User 0 stands for the caller.
    const person = userid ? call.world.accounts.byId(userid) : call.person;
    const isStudent = !!person && students(call, assign).includes(person);
    // Teachers may ask without naming anybody and then get only the grading summary. Naming
    // somebody who isn't a student is refused, as is looking at others without teaching the
    // course.
    if (!person || (userid && !isStudent) || (person !== call.person && !grades)) {
      throw new SiteError('nopermission', 'You may not see this submission');
    }
    const work = isStudent && workOf(call.world, assign, person);
    // Those who teach see feedback in any state of the workflow; for students it is left out until
    // it is released.
    const isReleased = !settingsOf(assign).workflow || gradingStatus(call, assign, person) === 'released';
    const feedback = isStudent && (grades || isReleased) ? feedbackRecord(call, assign, person) : undefined;
    // Each part is present only when it applies. The last attempt is cut from `previousattempts`,
    // as `lastattempt` shows it already.
    return {
      ...(grades && { gradingsummary: gradingSummary(call, assign, groupid) }),
      ...(isStudent && { lastattempt: lastAttempt(call, assign, person) }),
      ...(feedback && { feedback }),
      ...(work && {
        previousattempts: work.attempts.slice(0, -1).map((attempt) => ({
          attemptnumber: attempt.number,
          submission: submissionRecord(call, assign, person, attempt),
        })),
      }),
      warnings: [],
    };
  },
);

/**
 * Used by calls that take several assignments: one that can't be answered gets a warning and the
 * rest still go out.
 */
const warning = (itemid: number, warningcode: string, message: string): Warning => ({
  item: 'assignment',
  itemid,
  warningcode,
  message,
});

define('mod_assign_get_submissions', { assignmentids: list(int) }, ({ assignmentids }, call) => {
  const warnings: Warning[] = [];
  const assignments = assignmentids.flatMap((instance) => {
    const assign = open(call, instance);
    if (!teaches(call, assign)) {
      warnings.push(warning(instance, '1', 'No access rights in module context'));
      return [];
    }
    // Keyed by owner, so that the work of a team appears once, however many of its members are
    // students.
    const shown = new Map<string, object>();
    for (const person of students(call, assign)) {
      const attempt = latest(workOf(call.world, assign, person));
      // A work can exist without attempts, for instance when only an extension was granted.
      if (!attempt) continue;
      shown.set(ownerKey(call.world, assign, person), {
        ...submissionRecord(call, assign, person, attempt),
        gradingstatus: gradingStatus(call, assign, person),
      });
    }
    if (shown.size) return [{ assignmentid: instance, submissions: [...shown.values()] }];
    warnings.push(warning(instance, '3', 'No submissions found'));
    return [];
  });
  return { assignments, warnings };
});

// Asks for one assignment only, so lacking rights throw here instead of becoming a warning.
define(
  'mod_assign_list_participants',
  { assignid: int, groupid: int, filter: text },
  ({ assignid, groupid, filter }, call) => {
    const assign = open(call, assignid);
    if (!teaches(call, assign)) throw new SiteError('nopermission', 'You may not see the participants');
    return students(call, assign, groupid)
      .filter((person) => fullName(person).toLowerCase().includes(filter.toLowerCase()))
      .map((person) => {
        // When this isn't 0, the name becomes `Participant 107`, for example, and picture and
        // groups are left out.
        const hidden = blindId(assign, person);
        const attempt = latest(workOf(call.world, assign, person));
        const team = teamOf(call.world, assign, person);
        return {
          id: person.id,
          fullname: hidden ? `Participant ${hidden}` : fullName(person),
          ...(hidden
            ? { recordid: hidden }
            : {
                profileimageurl: pictureUrl(call, person),
                groups: teamsOf(call.world, assign, person).map(({ id, name }) => ({ id, name, description: '' })),
              }),
          ...(team && { groupid: team.id, groupname: team.name }),
          submitted: attempt?.status === 'submitted',
          requiregrading: needsGrading(call, assign, person),
          grantedextension: !!workOf(call.world, assign, person)?.extension,
          submissionstatus: attempt?.status ?? 'new',
        };
      });
  },
);

define('mod_assign_get_user_mappings', { assignmentids: list(int) }, ({ assignmentids }, call) => {
  const warnings: Warning[] = [];
  const assignments = assignmentids.flatMap((instance) => {
    const assign = open(call, instance);
    // Teaching the course isn't enough here, since the answer resolves the numbers behind blind
    // marking.
    if (call.person.manager) {
      // Where names are open, `blindId` gives 0 and each student is mapped to their own id.
      const mappings = students(call, assign).map((one) => ({ id: blindId(assign, one) || one.id, userid: one.id }));
      return [{ assignmentid: instance, mappings }];
    }
    warnings.push(warning(instance, '1', 'No access rights in module context'));
    return [];
  });
  return { assignments, warnings };
});

define('mod_assign_get_grades', { assignmentids: list(int), since: optional(int, 0) }, ({ assignmentids }, call) => {
  const warnings: Warning[] = [];
  const assignments = assignmentids.flatMap((instance) => {
    const assign = open(call, instance);
    // Anybody who doesn't teach the course gets at most their own grade.
    const people = teaches(call, assign) ? students(call, assign) : [call.person];
    const grades = people.flatMap((person) => {
      const mark = markOf(call.world, assign, person);
      if (!mark) return [];
      // -1 stands for a mark without a grade, that is, a comment alone.
      const grade = mark.raw === null ? '-1.00000' : mark.raw.toFixed(5);
      return [{ userid: person.id, attemptnumber: mark.attempt, timemodified: mark.time, grader: mark.grader, grade }];
    });
    if (grades.length) return [{ assignmentid: instance, grades }];
    warnings.push(warning(instance, '3', 'No grades found'));
    return [];
  });
  return { assignments, warnings };
});

defineView('mod_assign_view_assign', 'assign', 'assignid');

// Writing

/** A refusal: general words, and the reason. */
function refused(assign: Activity, warningcode: string, message: string, item: string) {
  // The reason goes into `item`, while `message` holds the general words.
  return [{ item, itemid: assign.instance, warningcode, message }];
}

/** Made when somebody first works on it, or a teacher decides about it. */
function startedWork(world: World, assign: Activity, person: Person): Work {
  // Gives the work that is there, or stores a new one under the owner's key. The result is the
  // stored object, so callers change it in place.
  const { works } = state(world);
  const key = ownerKey(world, assign, person);
  const work = works.get(key) ?? { attempts: [], locked: false };
  works.set(key, work);
  return work;
}

/** What a teacher decides about the work of a student, or of their team. `extension`: 0 for as long as the others have. */
defineCommand<{
  username: string;
  activity: number;
  locked?: boolean;
  extension?: number;
  reopened?: true;
  /** How far its marking is. */
  workflow?: string;
}>(
  'submission',
  ['username', 'activity', 'locked', 'extension', 'reopened', 'workflow'],
  (world, { username, activity, locked, extension, reopened, workflow }, named) => {
    const [assign, person] = [world.school.activity(activity), named(username)];
    const work = startedWork(world, assign, person);
    // Only what was named changes: `locked: false` unlocks, while leaving it out keeps the present
    // value. The same holds for the extension, where 0 replaces an earlier one.
    work.locked = locked ?? work.locked;
    work.extension = extension ?? work.extension;
    // A teacher's direct decision: neither the `reopen` setting nor the limit on attempts is
    // asked, unlike after grading.
    if (reopened) work.attempts.push(newAttempt(world, work.attempts.length, 'reopened'));
    if (workflow) state(world).states.set(`${assign.id} ${person.id}`, workflow);
    noteChange(world, assign, 'submissions', person);
  },
);

/** The attempt that somebody works on, made when it is the first. */
function currentAttempt({ world, person }: Call, assign: Activity): Attempt {
  // A reopened attempt is already in the list and is taken as it is; only an empty list gets a new
  // one.
  const work = startedWork(world, assign, person);
  if (!work.attempts.length) work.attempts.push(newAttempt(world, 0, 'new'));
  return latest(work)!;
}

/**
 * Doesn't add the attempt to a work. The caller pushes it and passes the present length of the
 * list, which keeps `number` equal to its place.
 */
function newAttempt(world: World, number: number, status: Status): Attempt {
  return { id: ++state(world).lastId, number, status, text: '', changed: world.now(), finishedBy: new Set() };
}

function changed(world: World, assign: Activity, attempt: Attempt): void {
  // Two changes within a second still differ.
  attempt.changed = Math.max(world.now(), attempt.changed + 1);
  noteChange(world, assign, 'submissions');
}

/**
 * Tags become spaces, so `<p>one</p><p>two</p>` counts as two words and not one. Markup without
 * text counts as 0, which is how an empty editor is recognised.
 */
const words = (html: string) =>
  html
    .replace(/<[^>]*>/g, ' ')
    .split(/\s+/)
    .filter(Boolean).length;

define(
  'mod_assign_save_submission',
  {
    assignmentid: int,
    plugindata: record({
      onlinetext_editor: optional(record({ text, format: int, itemid: int })),
      files_filemanager: optional(int),
    }),
  },
  ({ assignmentid, plugindata }, call) => {
    const { world, person } = call;
    const assign = open(call, assignmentid);
    const refuse = (reason: string) => refused(assign, 'couldnotsavesubmission', 'Could not save submission.', reason);
    // Comes before `currentAttempt`, so nobody who may not hand in gets a work started.
    const closed = editProblem(call, assign, person);
    if (closed) return refuse(closed);

    // `draft` is the item id of the draft area with the uploaded files. When it is 0 or absent,
    // the stored files stay as they are.
    const { onlinetext_editor: editor, files_filemanager: draft } = plugindata;
    const { onlinetext, file } = submissionPlugins(assign);
    if ((editor && !onlinetext) || (draft && !file)) return refuse('This kind of submission is not in use here.');
    // Settings hold texts, hence the conversion. With a limit of 100, exactly 100 words pass and
    // 101 are refused.
    if (onlinetext?.wordlimitenabled && editor && words(editor.text) > Number(onlinetext.wordlimit)) {
      return refuse(`The word limit is ${onlinetext.wordlimit} words, and you have written ${words(editor.text)}.`);
    }
    // Needed before the last two checks, because they also look at the text and files the attempt
    // already has.
    const attempt = currentAttempt(call, assign);
    const draftArea = { contextId: context.person(person.id), component: 'user', area: 'draft', itemId: draft };
    // Looks at what the attempt would hold after the save: the new files if some were sent,
    // otherwise those already there.
    const files = world.files.list(draft ? draftArea : filesOf(assign, attempt.id));
    if (draft && files.length > Number(file?.maxfilesubmissions ?? 20)) return refuse('There are too many files.');
    // Sending only files keeps the earlier text. Either text or files are enough, so the save
    // fails only if both would be empty.
    const written = editor ? editor.text : attempt.text;
    if (!words(written) && !files.length) return refuse('Nothing was submitted.');

    // All refusals are behind this point; from here on the attempt itself is changed.
    attempt.text = written;
    if (draft) world.files.adoptDraft(person, draft, filesOf(assign, attempt.id));
    attempt.status = settingsOf(assign).drafts ? 'draft' : 'submitted';
    // Members confirmed the earlier content, so after a change everybody has to confirm again.
    attempt.finishedBy.clear();
    changed(world, assign, attempt);
    // A draft doesn't count yet; for it this happens in `mod_assign_submit_for_grading`.
    if (attempt.status === 'submitted') world.progress.fulfil(person, assign, 'submitted');
    return [];
  },
);

define(
  'mod_assign_submit_for_grading',
  { assignmentid: int, acceptsubmissionstatement: bool },
  ({ assignmentid, acceptsubmissionstatement }, call) => {
    const assign = open(call, assignmentid);
    const refuse = (reason: string) =>
      refused(assign, 'couldnotsubmitforgrading', 'Could not submit assignment for grading.', reason);
    const { statement, everybodySubmits } = settingsOf(assign);
    if (!maySubmit(call, assign, call.person)) return refuse('There is no draft that could be submitted.');
    if (statement && !acceptsubmissionstatement) return refuse('You must agree to the submission statement.');
    // `maySubmit` has just made sure that there is a last attempt and that it is a draft.
    const attempt = latest(workOf(call.world, assign, call.person))!;
    // Must come before the check of the team, or the last member to confirm would be found
    // missing.
    attempt.finishedBy.add(call.person.id);
    const team = everybodySubmits && teamOf(call.world, assign, call.person);
    // In a team of three, the first two confirmations leave a draft and the third submits it.
    // Without `everybodySubmits` one member's word is enough for all.
    if (!team || [...team.members].every((id) => attempt.finishedBy.has(id))) attempt.status = 'submitted';
    changed(call.world, assign, attempt);
    call.world.progress.fulfil(call.person, assign, 'submitted');
    return [];
  },
);

define('mod_assign_copy_previous_attempt', { assignmentid: int }, ({ assignmentid }, call) => {
  const { world, person } = call;
  const assign = open(call, assignmentid);
  const attempt = latest(workOf(world, assign, person));
  const previous = workOf(world, assign, person)?.attempts.at(-2);
  // Only an untouched reopened attempt may be filled, so that copying can't overwrite something
  // already written.
  if (attempt?.status !== 'reopened' || !previous || editProblem(call, assign, person)) {
    return refused(
      assign,
      'couldnotcopyprevioussubmission',
      'Could not copy previous submission.',
      'There is no earlier attempt to copy.',
    );
  }
  attempt.text = previous.text;
  // The files are added under the id of the new attempt with their old times; the earlier attempt
  // keeps its own.
  for (const file of world.files.list(filesOf(assign, previous.id))) {
    world.files.add(filesOf(assign, attempt.id), file, file.changed);
  }
  // No longer 'reopened', so a second copy is refused.
  attempt.status = 'draft';
  changed(world, assign, attempt);
  return [];
});

/** The fields of the form in which a teacher grades. Like the site's own, it takes no others. */
function readGradingForm(json: string, person: Person): Map<string, string> {
  // Only builds the error; callers throw it, which lets the compiler see that the code ends there.
  const invalid = (why: string) =>
    new SiteError('invalidparameter', 'Invalid parameter value detected', { debuginfo: `jsonformdata: ${why}` });
  let form: unknown;
  try {
    // The form is packed twice: a JSON text whose content is a query string, such as
    // `"grade=84&attemptnumber=-1"` with its quotes. A JSON object is therefore refused.
    form = JSON.parse(json);
  } catch {
    throw invalid('not JSON');
  }
  if (typeof form !== 'string') throw invalid('a text expected');
  // If a name occurs twice, the last value wins.
  const fields = new Map(new URLSearchParams(form));
  const needed = ['grade', 'attemptnumber', 'addattempt', 'applytoall', 'workflowstate'];
  const comment = ['assignfeedbackcomments_editor[text]', 'assignfeedbackcomments_editor[format]'];
  const missing = [...needed, ...comment].filter((name) => !fields.has(name));
  // Outcome fields are optional but must name the person graded: for person 12, `outcome_1000[12]`
  // is accepted and `outcome_1000[13]` is unknown.
  const unknown = [...fields.keys()].filter(
    (name) => ![...needed, ...comment].includes(name) && !new RegExp(`^outcome_\\d+\\[${person.id}\\]$`).test(name),
  );
  if (missing.length || unknown.length) throw invalid(`missing: ${missing.join()}; unknown: ${unknown.join()}`);
  return fields;
}

/** What was typed as a grade: points, a place in the scale, or null for none. Otherwise why it is no grade. */
function readGrade(assign: Activity, typed: string): number | null | string {
  // A returned text is the reason for refusing, so callers must test for a string first; null is a
  // valid result.
  const isScale = assign.scale.length > 0;
  // -1 means no grade only with a scale; with points it falls through and fails the range check.
  if (typed === '' || (isScale && typed === '-1')) return null;
  if (!/^-?\d+(\.\d+)?$/.test(typed)) return 'The grade is not a number.';
  // In a scale of four entries, 1 to 4 fit and 0 doesn't. With points, 0 is a grade like any other
  // and `maxGrade` is still allowed.
  const most = assign.scale.length || assign.maxGrade;
  const fits = Number(typed) >= (isScale ? 1 : 0) && Number(typed) <= most;
  return fits ? Number(typed) : `The grade must be between 0 and ${most}.`;
}

function giveMark(world: World, assign: Activity, person: Person, mark: Omit<Mark, 'time'>): void {
  const marks = marksOf(world, assign, person);
  // Later than the mark before it, even when two are given within the same second.
  const time = Math.max(world.now(), (marks.at(-1)?.time ?? 0) + 1);
  // A new mark for the same attempt replaces the old one and moves to the end. Grading attempt 0
  // again after attempt 1 makes the mark of attempt 0 the current one.
  const others = marks.filter(({ attempt }) => attempt !== mark.attempt);
  state(world).marks.set(`${assign.id} ${person.id}`, [...others, { ...mark, time }]);
  // The gradebook keeps its own copy of points and comment, so both must be written together.
  giveGrade(world, person, assign, mark.raw, { feedback: mark.comment });
}

/** Whether somebody may try again who has handed in this attempt. */
function mayReopen(assign: Activity, work: Work | undefined, attempt: number): work is Work {
  const { reopen, maxAttempts = -1 } = settingsOf(assign);
  const last = latest(work);
  // Grading an older attempt, or one that is still a draft, never opens another.
  const isFinished = last?.number === attempt && last.status === 'submitted';
  // With a limit of 3, a work with two attempts may get a third, and one with three gets no more.
  return !!reopen && !!work && isFinished && (maxAttempts < 0 || work.attempts.length < maxAttempts);
}

define(
  'mod_assign_submit_grading_form',
  { assignmentid: int, userid: int, jsonformdata: text },
  ({ assignmentid, userid, jsonformdata }, call) => {
    const { world } = call;
    const assign = open(call, assignmentid);
    // Searching among the students also turns down ids of teachers, deleted accounts and people
    // outside the course.
    const person = students(call, assign).find(({ id }) => id === userid);
    if (!teaches(call, assign) || !person) throw new SiteError('nopermission', 'You may not grade this person');
    const form = readGradingForm(jsonformdata, person);
    const raw = readGrade(assign, form.get('grade')!);
    // Nothing has been written yet, so a bad grade leaves marks, states and outcomes as they were.
    if (typeof raw === 'string') return refused(assign, 'couldnotsavegrade', 'Could not save grade.', raw);

    // False or undefined when the mark is for one person only, including when the person has no
    // single team.
    const team = form.get('applytoall') === '1' && teamOf(world, assign, person);
    const work = workOf(world, assign, person);
    const number = Number(form.get('attemptnumber'));
    // -1 asks for the latest attempt. Somebody who handed in nothing can be graded too, as attempt
    // 0.
    const attempt = number === -1 ? (latest(work)?.number ?? 0) : number;
    const comment = form.get('assignfeedbackcomments_editor[text]')!;
    const workflow = form.get('workflowstate');
    // Members of the team who aren't students of the course get no mark.
    for (const one of team ? students(call, assign, team.id) : [person]) {
      giveMark(world, assign, one, { attempt, grader: call.person.id, raw, comment });
      if (workflow) state(world).states.set(`${assign.id} ${one.id}`, workflow);
      assign.outcomes.forEach((_, index) => {
        // The field bears the id of the person graded, also when the value goes to the rest of the
        // team. The first outcome has item 1000, the next one 1001.
        const chosen = form.get(`outcome_${1000 + index}[${person.id}]`);
        // A field that wasn't sent leaves the outcome alone, while 0 is passed on as null, meaning
        // no grade.
        if (chosen !== undefined) giveGrade(world, one, assign, Number(chosen) || null, { item: 1000 + index });
      });
    }
    const { reopen, pass = 0 } = settingsOf(assign);
    // With 'untilpass' and a pass mark of 50, 49 points ask for another attempt, but 50 or a
    // comment alone don't. Without a pass mark no points are too few.
    const isNextWanted = reopen === 'untilpass' ? raw !== null && raw < pass : form.get('addattempt') === '1';
    // Stands after the loop because a team shares one work: it gets one further attempt, not one
    // per member.
    if (isNextWanted && mayReopen(assign, work, attempt)) {
      work.attempts.push(newAttempt(world, work.attempts.length, 'reopened'));
      noteChange(world, assign, 'submissions');
    }
    return [];
  },
);
