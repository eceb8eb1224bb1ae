import { areaOf, defineByCourses, defineView, noteChange } from '../activities.ts';
import { missingCapability, missingRecord, SiteError } from '../errors.ts';
import { escapeHtml } from '../escape.ts';
import { fileRecord } from '../files.ts';
import type { FileArea } from '../files.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, optional, options, text } from '../schema.ts';
import type { Activity } from '../school/courses.ts';
import { context } from '../school/school.ts';
import { show } from '../texts.ts';
import { currentAnswers, formFields, formScales, readAnswers } from '../workshop/forms.ts';
import {
  addWork,
  attachmentsOf,
  feedbackFilesOf,
  findReview,
  findWork,
  gradeOfJudging,
  gradeOfReview,
  gradeOfReviewer,
  gradeOfWork,
  PHASES,
  POINTS,
  removeWork,
  reviewsIn,
  settingsOf,
  worksIn,
} from '../workshop/state.ts';
import type { Review, Work } from '../workshop/state.ts';

const open = (call: Call, instance: number) => call.world.school.openInstance(call.person, 'workshop', instance);

function teaches({ world, person }: Call, workshop: Activity): boolean {
  return world.school.teaches(person, world.school.course(workshop.courseId));
}

defineByCourses('mod_workshop_get_workshops_by_courses', 'workshop', 'workshops', (call, workshop) => {
  const settings = settingsOf(workshop);
  const shown = (html = '') => show(call, html);
  return {
    strategy: settings.strategy,
    phase: settings.phase,
    instructauthors: shown(settings.instructAuthors),
    instructreviewers: shown(settings.instructReviewers),
    conclusion: shown(settings.conclusion),
    grade: POINTS.work,
    gradinggrade: POINTS.judging,
    gradedecimals: 1,
    submissiontypetext: settings.text ?? 1,
    submissiontypefile: settings.files ?? 0,
    nattachments: settings.files ? (settings.maxFiles ?? 1) : 0,
    maxbytes: 5 * 1024 * 1024,
    submissionfiletypes: settings.fileTypes ?? '',
    overallfeedbackmode: settings.feedback ?? 0,
    overallfeedbackfiles: settings.feedbackFiles ?? 0,
    overallfeedbackmaxbytes: 1024 * 1024,
  };
});

defineView('mod_workshop_view_workshop', 'workshop', 'workshopid');

// What may be done now

function accessOf(call: Call, workshop: Activity) {
  const { phase, examples, examplesDone = true } = settingsOf(workshop);
  const isTeacher = teaches(call, workshop);
  const isStudent = call.world.school.role(call.person, call.world.school.course(workshop.courseId)) === 'student';
  const isOpen = phase === PHASES.submission && isStudent;
  return {
    creatingsubmissionallowed: isOpen && !workOf(call, workshop),
    modifyingsubmissionallowed: isOpen,
    assessingallowed: phase === PHASES.assessment,
    examplesassessedbeforesubmission: examples !== 'submission' || examplesDone,
    examplesassessedbeforeassessment: examples !== 'assessment' || examplesDone,
    cansubmit: isStudent,
    canpeerassess: isStudent,
    canviewallsubmissions: isTeacher,
    canviewallassessments: isTeacher,
    canpublishsubmissions: isTeacher,
    canallocate: isTeacher,
    canoverridegrades: isTeacher,
    candeletesubmissions: isTeacher,
  };
}

const workOf = ({ world, person }: Call, workshop: Activity) =>
  worksIn(world, workshop).find(({ author }) => author === person.id);

define('mod_workshop_get_workshop_access_information', { workshopid: int }, ({ workshopid }, call) => ({
  ...accessOf(call, open(call, workshopid)),
  warnings: [],
}));

const TITLES = {
  setup: 'Setup phase',
  submission: 'Submission phase',
  assessment: 'Assessment phase',
  grading: 'Grading evaluation phase',
  closed: 'Closed',
};

define('mod_workshop_get_user_plan', { workshopid: int }, ({ workshopid }, call) => {
  const workshop = open(call, workshopid);
  const { phase: now, examples, examplesDone = true } = settingsOf(workshop);
  const isTeacher = teaches(call, workshop);
  const page = (path: string) => `${call.root}/mod/workshop/${path}`;
  /** Done, missed, or still to come. */
  const state = (phase: number, done: boolean) => (done ? '1' : now > phase ? '' : null);
  const task = (code: string, title: string, completed: string | null, details = '', link: string | null = null) => ({
    code,
    title,
    completed,
    details,
    link,
  });
  const reviews = reviewsIn(call.world, workshop).filter(({ by }) => by === call.person.id);
  const waiting = reviews.filter(({ answers }) => !answers).length;
  const exampleTask = (before: typeof examples, phase: number) =>
    examples === before && !isTeacher ? [task('examples', 'Assess the examples', state(phase, examplesDone))] : [];
  const tasks: Record<keyof typeof TITLES, ReturnType<typeof task>[]> = {
    setup: isTeacher
      ? [
          task('intro', 'Set the workshop description', '1', '', page(`edit.php?cmid=${workshop.id}`)),
          ...(examples ? [task('prepareexamples', 'Prepare examples', '1')] : []),
        ]
      : [task('wait', 'The workshop is being prepared', 'info')],
    submission: isTeacher
      ? [
          task(
            'allocate',
            'Allocate submissions',
            state(20, !!reviewsIn(call.world, workshop).length),
            `<p>submitted: ${worksIn(call.world, workshop).length}</p>`,
            page(`allocation.php?cmid=${workshop.id}`),
          ),
        ]
      : [
          ...exampleTask('submission', PHASES.submission),
          task('submit', 'Submit your work', state(PHASES.submission, !!workOf(call, workshop))),
        ],
    assessment: isTeacher
      ? []
      : [
          ...exampleTask('assessment', PHASES.assessment),
          task(
            'assesspeers',
            'Assess peers',
            now < PHASES.assessment ? null : state(PHASES.assessment, !waiting && reviews.length > 0),
            now < PHASES.assessment ? '' : `<p>total: ${reviews.length}<br>pending: ${waiting}</p>`,
          ),
        ],
    grading: isTeacher
      ? [task('calculategrades', 'Calculate the grades', state(PHASES.grading, now >= PHASES.grading))]
      : [task('evaluateinfo', 'The teacher looks at all grades now', 'info')],
    closed: isTeacher ? [task('conclusion', 'Provide a conclusion', settingsOf(workshop).conclusion ? '1' : null)] : [],
  };
  const phases = Object.entries(TITLES).map(([name, title]) => {
    const code = PHASES[name as keyof typeof PHASES];
    const url = page(`switchphase.php?cmid=${workshop.id}&phase=${code}`);
    return {
      code,
      title,
      active: code === now,
      tasks: tasks[name as keyof typeof PHASES],
      actions: isTeacher && code !== now ? [{ type: 'switchphase', url }] : [],
    };
  });
  return { userplan: { phases, examples: [] }, warnings: [] };
});

// What was handed in

const isPublished = ({ workshop, published }: Work) => published && settingsOf(workshop).phase === PHASES.closed;

function mayRead(call: Call, work: Work): boolean {
  const judges = () =>
    reviewsIn(call.world, work.workshop).some((one) => one.work === work && one.by === call.person.id);
  return work.author === call.person.id || teaches(call, work.workshop) || isPublished(work) || judges();
}

function work(call: Call, id: number): Work {
  const found = findWork(call.world, id);
  if (!found) throw missingRecord('data record in database table workshop_submissions.');
  open(call, found.workshop.instance);
  if (!mayRead(call, found)) throw new SiteError('nopermission', 'You may not see this submission');
  return found;
}

const filesIn = ({ world, root }: Call, area: FileArea) => world.files.list(area).map((file) => fileRecord(root, file));

function workRecord(call: Call, work: Work) {
  const { workshop, author } = work;
  const { anonymous, phase } = settingsOf(workshop);
  const isTeacher = teaches(call, workshop);
  const isOwn = author === call.person.id;
  const content = areaOf(workshop, 'submission_content', work.id);
  return {
    id: work.id,
    workshopid: workshop.instance,
    example: false,
    authorid: anonymous && !isTeacher && !isOwn ? 0 : author,
    timecreated: work.changed,
    timemodified: work.changed,
    title: escapeHtml(work.title),
    content: show(call, work.text, content),
    contentformat: 1,
    contentfiles: filesIn(call, content),
    attachment: Number(filesIn(call, attachmentsOf(work)).length > 0),
    attachmentfiles: filesIn(call, attachmentsOf(work)),
    published: work.published,
    late: 0,
    ...((isTeacher || (isOwn && phase === PHASES.closed)) && {
      grade: gradeOfWork(call.world, work),
      gradeover: work.over,
      gradeoverby: work.overBy || null,
      feedbackauthor: work.feedback ? show(call, work.feedback) : null,
    }),
  };
}

define('mod_workshop_get_submissions', { workshopid: int }, ({ workshopid }, call) => {
  const workshop = open(call, workshopid);
  const isTeacher = teaches(call, workshop);
  const submissions = worksIn(call.world, workshop)
    .filter((one) => isTeacher || one.author === call.person.id || isPublished(one))
    .map((one) => workRecord(call, one));
  return { submissions, totalcount: submissions.length, totalfilesize: 0, warnings: [] };
});

define('mod_workshop_get_submission', { submissionid: int }, ({ submissionid }, call) => ({
  submission: workRecord(call, work(call, submissionid)),
  warnings: [],
}));

const refusal = (item: string, message: string, warningcode = 'fielderror') => ({
  item,
  itemid: 0,
  warningcode,
  message,
});
const DONE = { status: true, warnings: [] };
const refuse = (...warnings: ReturnType<typeof refusal>[]) => ({ status: false, warnings });

/** What is wrong with a work that is handed in. */
function problems(call: Call, workshop: Activity, title: string, html: string, fileCount: number) {
  const settings = settingsOf(workshop);
  return [
    ...(title.trim() ? [] : [refusal('title', 'You must enter a title')]),
    ...(settings.text === 2 && !html.replace(/<[^>]*>/g, '').trim()
      ? [refusal('content_editor', 'You need to enter some text')]
      : []),
    ...(settings.files === 2 && !fileCount ? [refusal('attachment_filemanager', 'You need to attach a file')] : []),
    ...(fileCount > (settings.files ? (settings.maxFiles ?? 1) : 0)
      ? [refusal('attachment_filemanager', 'There are too many files')]
      : []),
  ];
}

function countDraft({ world, person }: Call, itemId: number): number {
  return world.files.list({ contextId: context.person(person.id), component: 'user', area: 'draft', itemId }).length;
}

const written = {
  title: text,
  content: optional(text, ''),
  contentformat: optional(int, 0),
  attachmentsid: optional(int, 0),
};

/** Files of a text stay where they are; only those of the form come by a draft. */
function writeWork(call: Call, work: Work, title: string, html: string, draft: number): void {
  Object.assign(work, { title, text: html, changed: Math.max(call.world.now(), work.changed + 1) });
  if (draft) call.world.files.adoptDraft(call.person, draft, attachmentsOf(work));
  noteChange(call.world, work.workshop, 'submissions');
}

define(
  'mod_workshop_add_submission',
  { workshopid: int, ...written },
  ({ workshopid, title, content, attachmentsid }, call) => {
    const workshop = open(call, workshopid);
    const { creatingsubmissionallowed, examplesassessedbeforesubmission } = accessOf(call, workshop);
    if (!creatingsubmissionallowed || !examplesassessedbeforesubmission) {
      throw new SiteError('nopermission', 'You can’t submit your work now');
    }
    const found = problems(call, workshop, title, content, attachmentsid && countDraft(call, attachmentsid));
    if (found.length) return { ...refuse(...found), submissionid: 0 };
    const made = addWork(call.world, { workshop, author: call.person.id, title, text: content });
    writeWork(call, made, title, content, attachmentsid);
    call.world.progress.fulfil(call.person, workshop, 'submitted');
    return { ...DONE, submissionid: made.id };
  },
);

define(
  'mod_workshop_update_submission',
  { submissionid: int, ...written },
  ({ submissionid, title, content, attachmentsid }, call) => {
    const own = work(call, submissionid);
    if (own.author !== call.person.id || !accessOf(call, own.workshop).modifyingsubmissionallowed) {
      throw new SiteError('nopermission', 'You can’t change this submission now');
    }
    const count = attachmentsid ? countDraft(call, attachmentsid) : call.world.files.list(attachmentsOf(own)).length;
    const found = problems(call, own.workshop, title, content, count);
    if (found.length) return refuse(...found);
    writeWork(call, own, title, content, attachmentsid);
    return DONE;
  },
);

define('mod_workshop_delete_submission', { submissionid: int }, ({ submissionid }, call) => {
  const gone = work(call, submissionid);
  const access = accessOf(call, gone.workshop);
  const isJudged = reviewsIn(call.world, gone.workshop).some((one) => one.work === gone && one.answers);
  const isOwn = gone.author === call.person.id && access.modifyingsubmissionallowed && !isJudged;
  if (!isOwn && !access.candeletesubmissions) {
    throw new SiteError('nopermission', 'You can’t delete this submission');
  }
  removeWork(call.world, gone);
  noteChange(call.world, gone.workshop, 'submissions');
  return DONE;
});

/** Points as they are typed, in percent; nothing for no override. */
function readOverride(typed: string, most: number): number | null {
  if (typed === '') return null;
  if (!/^\d+(\.\d+)?$/.test(typed) || Number(typed) > most) {
    throw new SiteError('invalidparameter', 'Invalid parameter value detected', { debuginfo: `gradeover: ${typed}` });
  }
  return (100 * Number(typed)) / most;
}

const isGrading = (workshop: Activity) => settingsOf(workshop).phase === PHASES.grading;

define(
  'mod_workshop_evaluate_submission',
  {
    submissionid: int,
    feedbacktext: optional(text, ''),
    feedbackformat: optional(int, 0),
    published: optional(bool, false),
    gradeover: optional(text, ''),
  },
  ({ submissionid, feedbacktext, published, gradeover }, call) => {
    const judged = work(call, submissionid);
    if (!teaches(call, judged.workshop)) throw missingCapability('mod/workshop:overridegrades');
    if (!isGrading(judged.workshop)) throw new SiteError('nopermission', 'Grades can’t be changed in this phase');
    const over = readOverride(gradeover, POINTS.work);
    Object.assign(judged, { feedback: feedbacktext, published, over, overBy: call.person.id });
    noteChange(call.world, judged.workshop, 'submissions');
    return DONE;
  },
);

// What people think of it

function reviewRecord(call: Call, review: Review) {
  const { work, by } = review;
  const isTeacher = teaches(call, work.workshop);
  const isOwn = by === call.person.id;
  const isClosed = settingsOf(work.workshop).phase === PHASES.closed;
  const ofJudging = isTeacher || (isOwn && isClosed);
  return {
    id: review.id,
    submissionid: work.id,
    reviewerid: settingsOf(work.workshop).anonymous && !isTeacher && !isOwn ? 0 : by,
    weight: review.weight,
    timecreated: work.changed,
    timemodified: work.changed,
    grade: gradeOfReview(review),
    gradinggrade: ofJudging ? gradeOfJudging(call.world, review) : null,
    gradinggradeover: ofJudging ? review.over : null,
    gradinggradeoverby: (ofJudging && review.overBy) || null,
    feedbackreviewer: ofJudging && review.feedbackToReviewer ? show(call, review.feedbackToReviewer) : null,
    feedbackauthor: review.feedback ? show(call, review.feedback) : null,
    feedbackauthorformat: 1,
    feedbackcontentfiles: [],
    feedbackattachmentfiles: filesIn(call, feedbackFilesOf(review)),
  };
}

/** Its reviewer and the teachers may read it, and at the end the author. */
function review(call: Call, id: number): Review {
  const found = findReview(call.world, id);
  if (!found) throw missingRecord('data record in database table workshop_assessments.');
  const { workshop, author } = found.work;
  open(call, workshop.instance);
  const isForAuthor = author === call.person.id && settingsOf(workshop).phase === PHASES.closed;
  if (found.by !== call.person.id && !isForAuthor && !teaches(call, workshop)) {
    throw new SiteError('nopermission', 'You may not see this assessment');
  }
  return found;
}

define('mod_workshop_get_submission_assessments', { submissionid: int }, ({ submissionid }, call) => {
  const judged = work(call, submissionid);
  const isClosed = settingsOf(judged.workshop).phase === PHASES.closed;
  if (!teaches(call, judged.workshop) && !(isClosed && judged.author === call.person.id)) {
    throw missingCapability('mod/workshop:viewallassessments');
  }
  const found = reviewsIn(call.world, judged.workshop).filter((one) => one.work === judged);
  return { assessments: found.map((one) => reviewRecord(call, one)), warnings: [] };
});

define(
  'mod_workshop_get_reviewer_assessments',
  { workshopid: int, userid: optional(int, 0) },
  ({ workshopid, userid }, call) => {
    const workshop = open(call, workshopid);
    const by = userid || call.person.id;
    if (by !== call.person.id && !teaches(call, workshop)) throw missingCapability('mod/workshop:viewallassessments');
    const found = reviewsIn(call.world, workshop).filter((one) => one.by === by);
    const isOpen = settingsOf(workshop).phase >= PHASES.assessment;
    return { assessments: isOpen ? found.map((one) => reviewRecord(call, one)) : [], warnings: [] };
  },
);

define('mod_workshop_get_assessment', { assessmentid: int }, ({ assessmentid }, call) => ({
  assessment: reviewRecord(call, review(call, assessmentid)),
  warnings: [],
}));

define('mod_workshop_get_assessment_form_definition', { assessmentid: int }, ({ assessmentid }, call) => {
  const own = review(call, assessmentid);
  const { workshop } = own.work;
  const settings = settingsOf(workshop);
  return {
    dimenssionscount: settings.dimensions.length,
    descriptionfiles: [],
    options: [],
    fields: formFields(settings, workshop.instance, (html) => show(call, html)),
    current: own.answers ? currentAnswers(own.answers, own.id) : [],
    dimensionsinfo: formScales(settings, workshop.instance),
    warnings: [],
  };
});

define('mod_workshop_update_assessment', { assessmentid: int, data: options }, ({ assessmentid, data }, call) => {
  const own = review(call, assessmentid);
  const { workshop } = own.work;
  const access = accessOf(call, workshop);
  if (own.by !== call.person.id || !access.assessingallowed || !access.examplesassessedbeforeassessment) {
    throw new SiteError('nopermission', 'You can’t assess this submission now');
  }
  const values = new Map(data.map(({ name, value }) => [name, value]));
  const settings = settingsOf(workshop);
  const read = readAnswers(settings, workshop.instance, own.id, !own.answers, values);
  if ('unknown' in read) {
    throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
      debuginfo: `data: ${read.unknown.join()}`,
    });
  }
  const feedback = values.get('feedbackauthor') ?? '';
  const missing = settings.feedback === 2 && !feedback.replace(/<[^>]*>/g, '').trim();
  if ('refusals' in read || missing) {
    const found = 'refusals' in read ? read.refusals.map(({ name, message }) => refusal(name, message)) : [];
    return refuse(...found, ...(missing ? [refusal('feedbackauthor_editor', 'You must write some feedback')] : []));
  }
  own.answers = read.answers;
  if (settings.feedback) own.feedback = feedback;
  if (access.canallocate && values.has('weight')) own.weight = Number(values.get('weight'));
  const draft = Number(values.get('feedbackauthorattachmentsid') ?? 0);
  if (draft) call.world.files.adoptDraft(call.person, draft, feedbackFilesOf(own));
  noteChange(call.world, workshop, 'assessments');
  return { ...DONE, rawgrade: gradeOfReview(own) };
});

define(
  'mod_workshop_evaluate_assessment',
  {
    assessmentid: int,
    feedbacktext: optional(text, ''),
    feedbackformat: optional(int, 0),
    weight: optional(int, 1),
    gradinggradeover: optional(text, ''),
  },
  ({ assessmentid, feedbacktext, weight, gradinggradeover }, call) => {
    const judged = review(call, assessmentid);
    if (!teaches(call, judged.work.workshop)) throw missingCapability('mod/workshop:overridegrades');
    if (!isGrading(judged.work.workshop)) throw new SiteError('nopermission', 'Grades can’t be changed in this phase');
    if (weight < 0 || weight > 16) return refuse(refusal('weight', 'The weight must be between 0 and 16'));
    const over = readOverride(gradinggradeover, POINTS.judging);
    Object.assign(judged, { feedbackToReviewer: feedbacktext, weight, over, overBy: call.person.id });
    noteChange(call.world, judged.work.workshop, 'assessments');
    return DONE;
  },
);

// Grades

const points = (percent: number | null, most: number) => (percent === null ? null : (percent * most) / 100);

define('mod_workshop_get_grades', { workshopid: int }, ({ workshopid }, call) => {
  const workshop = open(call, workshopid);
  if (settingsOf(workshop).phase !== PHASES.closed) return { warnings: [] };
  const own = workOf(call, workshop);
  const longText = (percent: number | null, most: number) =>
    percent === null ? undefined : `${points(percent, most)!.toFixed(1)} / ${most.toFixed(1)}`;
  return {
    submissionlongstrgrade: own && longText(own.over ?? gradeOfWork(call.world, own), POINTS.work),
    assessmentlongstrgrade: longText(gradeOfReviewer(call.world, workshop, call.person.id), POINTS.judging),
    warnings: [],
  };
});

define(
  'mod_workshop_get_grades_report',
  { workshopid: int, groupid: optional(int, 0), page: optional(int, 0), perpage: optional(int, 0) },
  ({ workshopid, groupid, page, perpage }, call) => {
    const { world } = call;
    const workshop = open(call, workshopid);
    if (!teaches(call, workshop)) throw missingCapability('mod/workshop:viewallassessments');
    const course = world.school.course(workshop.courseId);
    const group = course.groups.find(({ id }) => id === groupid);
    if (groupid && !group) throw new SiteError('notingroup', 'Sorry, but you need to be part of this group');
    const people = world.accounts.people
      .filter(({ id }) => course.members.get(id)?.role === 'student' && (!group || group.members.has(id)))
      .sort((a, b) => a.lastname.localeCompare(b.lastname, 'en'));
    const reviews = reviewsIn(world, workshop);
    const shown = (one: Review, userid: number) => ({
      userid,
      assessmentid: one.id,
      submissionid: one.work.id,
      grade: points(gradeOfReview(one), POINTS.work),
      gradinggrade: points(gradeOfJudging(world, one), POINTS.judging),
      gradinggradeover: points(one.over, POINTS.judging),
      weight: one.weight,
    });
    const rows = people.map((person) => {
      const own = worksIn(world, workshop).find(({ author }) => author === person.id);
      return {
        userid: person.id,
        submissionid: own?.id ?? 0,
        submissiontitle: escapeHtml(own?.title ?? ''),
        submissionmodified: own?.changed ?? 0,
        submissiongrade: own ? points(gradeOfWork(world, own), POINTS.work) : null,
        submissiongradeover: own ? points(own.over, POINTS.work) : null,
        gradinggrade: points(gradeOfReviewer(world, workshop, person.id), POINTS.judging),
        reviewedby: reviews.filter(({ work }) => work === own).map((one) => shown(one, one.by)),
        reviewerof: reviews.filter(({ by }) => by === person.id).map((one) => shown(one, one.work.author)),
      };
    });
    const grades = perpage ? rows.slice(page * perpage, (page + 1) * perpage) : rows;
    return { report: { grades, totalcount: rows.length }, warnings: [] };
  },
);
