/*
 * Puts together what the pages on competencies show: a person's learning plans, one competency
 * with its rating and evidence, and the competencies of a course. Requests first settle whom or
 * which course the caller may see, then pick the competencies and build the answer from the small
 * record functions. The data comes from fixed lists and from ratingOf; nothing is stored or
 * changed here. How a rating is presented depends on where it is seen, so the callers choose the
 * name of its field and whether its review state goes along.
 */
import { missingRecord } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int } from '../schema.ts';
import { COMPETENCIES, FRAMEWORK, PLANS, ratingOf } from '../school/competencies.ts';
import type { Competency, LearningPlan, Rating } from '../school/competencies.ts';
import type { Course } from '../school/courses.ts';
import type { Person } from '../school/people.ts';
import { activitiesIn, SYSTEM_CONTEXT } from '../school/school.ts';
import { personRecord } from './people.ts';

/**
 * Looked up by the status number of a plan, so the order must stay; 2, 'Complete', also decides
 * how ratings are shown in a plan.
 */
const STATUSES = ['Draft', 'Active', 'Complete', 'Waiting for review', 'In review'];
/**
 * Looked up by the review number of a rating, with 0 for none.
 */
const REVIEWS = ['Idle', 'Waiting for review', 'In review'];

function competencyRecord({ id, shortname, idnumber, description }: Competency) {
  return { id, shortname, idnumber, description, descriptionformat: 1, competencyframeworkid: FRAMEWORK.id };
}

/**
 * Throws instead of returning nothing, so the callers can use the result directly. That also holds
 * for parents and related competencies, whose ids must be in the list.
 */
function find(id: number): Competency {
  const competency = COMPETENCIES.find((one) => one.id === id);
  if (!competency) throw missingRecord('data record in database table competency.');
  return competency;
}

/**
 * From the topmost one down to the parent, without the competency itself. If 3 lies under 2 and 2
 * under 1, the ancestors of 3 are 1 and 2. The recursion ends at a competency without a parent, so
 * the parents must not form a circle.
 */
function ancestors(competency: Competency): Competency[] {
  return competency.parent ? [...ancestors(find(competency.parent)), find(competency.parent)] : [];
}

function pathRecord({ root, person }: Call, competency: Competency) {
  const above = ancestors(competency);
  // The framework is the root of the path at position 0, and the ancestors follow from 1. Without
  // ancestors the framework is also the last step.
  return {
    framework: { id: FRAMEWORK.id, name: FRAMEWORK.name, first: false, last: !above.length, position: 0 },
    ancestors: above.map(({ id, shortname }, index) => ({
      id,
      name: shortname,
      first: !index,
      last: index === above.length - 1,
      position: index + 1,
    })),
    pluginbaseurl: `${root}/admin/tool/lp`,
    pagecontextid: SYSTEM_CONTEXT,
    showlinks: person.manager,
  };
}

function summaryRecord(call: Call, competency: Competency) {
  const related = competency.related.map((id) => competencyRecord(find(id)));
  return {
    competency: competencyRecord(competency),
    comppath: pathRecord(call, competency),
    hasrelatedcompetencies: related.length > 0,
    relatedcompetencies: related,
    linkedcourses: [],
  };
}

/** A state as it was frozen, or, with its review, as it is now. */
function stateRecord(rating: Rating | undefined, withReview = false) {
  // The grade is 1 for not proficient and 2 for proficient; without a rating it is null and the
  // names are dashes. Without review the fields status and statusname are missing altogether, and
  // with it an unrated competency counts as 'Idle'.
  return {
    grade: rating ? Number(rating.proficient) + 1 : null,
    gradename: rating?.name ?? '-',
    proficiency: rating?.proficient ?? null,
    proficiencyname: rating ? (rating.proficient ? 'Yes' : 'No') : '-',
    ...(withReview && { status: rating?.review ?? 0, statusname: REVIEWS[rating?.review ?? 0] }),
  };
}

/**
 * Takes the state ready-made, under the name its caller chose, and spreads it into the record. It
 * doesn't check whether the caller may see the person; that has to be done before.
 */
function userRecord(call: Call, competency: Competency, whose: Person, state: object) {
  const rating = ratingOf(whose.id, competency.id);
  const teacher = call.world.accounts.find('teacher')!;
  // Only a rated competency has evidence, the latest first. For competency 4 that is entry 41, the
  // rating, 4 days before the birth of the world, and entry 40, the completed activity, 12 days
  // before.
  const evidence = rating
    ? [
        {
          id: competency.id * 10 + 1,
          actionuser: personRecord(call, teacher),
          timemodified: call.world.birth - competency.id * 86400,
          gradename: rating.name,
          description: 'The competency rating was manually set.',
          note: rating.note || null,
        },
        {
          id: competency.id * 10,
          timemodified: call.world.birth - competency.id * 86400 * 3,
          gradename: '-',
          description: 'The activity ‘Food webs’ was completed.',
          note: null,
        },
      ]
    : [];
  return {
    showrelatedcompetencies: true,
    cangrade: call.person !== whose,
    competency: summaryRecord(call, competency),
    user: personRecord(call, whose),
    ...state,
    evidence,
    commentarea: {},
  };
}

/**
 * With 2 of 3 proficient the percentage is 66.66… and the formatted one '67'. An empty list gives
 * 0 instead of a division by zero.
 */
function share(all: readonly Competency[], userId: number) {
  const proficient = all.filter((one) => ratingOf(userId, one.id)?.proficient).length;
  const percentage = all.length ? (100 * proficient) / all.length : 0;
  return {
    competencycount: all.length,
    proficientcompetencycount: proficient,
    proficientcompetencypercentage: percentage,
    proficientcompetencypercentageformatted: `${Math.round(percentage)}`,
  };
}

function planRecord({ world }: Call, plan: LearningPlan) {
  // Takes out the fields that must not reach the answer as they are; the rest of the plan goes
  // through unchanged.
  const { competencies: _, days, template, ...own } = plan;
  // The due date counts in days from the birth of the world: 14 days add 1,209,600 seconds. Only a
  // plan without days gets 0, which stands for no due date, while 0 days means the birth itself.
  // The template field appears only for plans made from one.
  return {
    ...own,
    descriptionformat: 1,
    duedate: days === undefined ? 0 : world.birth + days * 86400,
    statusname: STATUSES[plan.status],
    ...(template && { template: { id: plan.id, shortname: template } }),
  };
}

/** A learning plan, for its owner and those who teach them. */
function openPlan(call: Call, id: number): { plan: LearningPlan; whose: Person } {
  const plan = PLANS.find((one) => one.id === id);
  if (!plan) throw missingRecord('data record in database table competency_plan.');
  return { plan, whose: call.world.accountSeenBy(call.person, plan.userid) };
}

define('tool_lp_data_for_plans_page', { userid: int }, ({ userid }, call) => {
  const whose = call.world.accountSeenBy(call.person, userid);
  // Goes by the id of the account that was found, not by the number in the request.
  return {
    userid: whose.id,
    plans: PLANS.filter((plan) => plan.userid === whose.id).map((plan) => planRecord(call, plan)),
    pluginbaseurl: `${call.root}/admin/tool/lp`,
    navigation: [],
    canreaduserevidence: true,
    canmanageuserplans: call.person.manager,
  };
});

define('tool_lp_data_for_plan_page', { planid: int }, ({ planid }, call) => {
  const { plan, whose } = openPlan(call, planid);
  const competencies = plan.competencies.map(find);
  // A finished plan keeps the ratings of that day.
  const field = plan.status === 2 ? 'usercompetencyplan' : 'usercompetency';
  // The field name and the review flag change together: ratings in a finished plan go out as
  // usercompetencyplan without status and statusname, the others as usercompetency with both.
  return {
    plan: planRecord(call, plan),
    contextid: SYSTEM_CONTEXT,
    pluginbaseurl: `${call.root}/admin/tool/lp`,
    competencies: competencies.map((one) => ({
      competency: competencyRecord(one),
      comppath: pathRecord(call, one),
      [field]: stateRecord(ratingOf(whose.id, one.id), plan.status !== 2),
    })),
    ...share(competencies, whose.id),
  };
});

define(
  'tool_lp_data_for_user_competency_summary_in_plan',
  { competencyid: int, planid: int },
  ({ competencyid, planid }, call) => {
    const { plan, whose } = openPlan(call, planid);
    // A competency that exists but isn't part of this plan is refused too, so a plan gives access
    // only to its own.
    if (!plan.competencies.includes(competencyid)) throw missingRecord('the competency in this plan');
    const field = plan.status === 2 ? 'usercompetencyplan' : 'usercompetency';
    const state = { [field]: stateRecord(ratingOf(whose.id, competencyid), plan.status !== 2) };
    return {
      usercompetencysummary: userRecord(call, find(competencyid), whose, state),
      plan: planRecord(call, plan),
    };
  },
);

function competenciesOf(course: Course): Competency[] {
  return COMPETENCIES.filter((one) => one.courses.includes(course.id));
}

/** Activities that show a competency: the graded ones, a different third of them for each. */
function linkedActivities({ world, root, person }: Call, course: Course, competency: Competency) {
  // The places are counted after the filter on what the caller may open, so two people can get
  // different activities for the same competency. Competency 4 leaves remainder 1 and takes the
  // activities at places 1, 4 and 7 of what is left. Competencies with the same remainder share
  // theirs.
  return activitiesIn(course)
    .filter((activity) => activity.maxGrade && world.school.mayOpen(person, activity))
    .filter((_, index) => index % 3 === competency.id % 3)
    .map(({ id, name, type }) => ({
      id,
      name,
      url: `${root}/mod/${type}/view.php?id=${id}`,
      iconurl: `${root}/theme/image.php/harbour/${type}/1/icon`,
    }));
}

define(
  'tool_lp_data_for_user_competency_summary_in_course',
  { userid: int, competencyid: int, courseid: int },
  ({ userid, competencyid, courseid }, call) => {
    const course = call.world.school.enter(call.person, courseid);
    const whose = call.world.accountSeenBy(call.person, userid, course);
    const competency = competenciesOf(course).find((one) => one.id === competencyid);
    // The person must be a member of the course as well, and both cases end in the same error.
    if (!competency || !course.members.has(whose.id)) throw missingRecord('the competency in this course');
    // Within a course the rating goes out without its review state.
    const state = { usercompetencycourse: stateRecord(ratingOf(whose.id, competencyid)) };
    return {
      usercompetencysummary: userRecord(call, competency, whose, state),
      course: { id: course.id, fullname: course.fullname, shortname: course.shortname },
      coursemodules: linkedActivities(call, course, competency),
      plans: [],
    };
  },
);

define(
  'tool_lp_data_for_user_competency_summary',
  { userid: int, competencyid: int },
  ({ userid, competencyid }, call) => {
    const whose = call.world.accountSeenBy(call.person, userid);
    // Outside of plans and courses the current state is shown, including its review.
    const state = { usercompetency: stateRecord(ratingOf(whose.id, competencyid), true) };
    return userRecord(call, find(competencyid), whose, state);
  },
);

define('tool_lp_data_for_course_competencies_page', { courseid: int }, ({ courseid }, call) => {
  const { world, person, root } = call;
  const course = world.school.enter(person, courseid);
  const competencies = competenciesOf(course);
  const teaches = world.school.teaches(person, course);
  // Only students have ratings of their own here: for others gradableuserid is 0 and the field
  // usercompetencycourse is left out.
  const learns = course.members.get(person.id)?.role === 'student';
  // Counts over the members of the course in any role.
  const proficient = (one: Competency) =>
    [...course.members.keys()].filter((id) => ratingOf(id, one.id)?.proficient).length;
  // With 3, 0 and 1 proficient members, the competencies with 0 and 1 are picked. toSorted works
  // on a copy, so the list below keeps its order, and a course with fewer than two competencies
  // simply gives fewer.
  const weakest = competencies.toSorted((a, b) => proficient(a) - proficient(b)).slice(0, 2);
  // The share in the statistics and the plans at each competency are those of the caller, while
  // the least proficient ones are found over the whole course. The place of a rule outcome in its
  // list is its value, and the selected one, 1, has to agree with ruleoutcome in coursecompetency.
  return {
    courseid,
    pagecontextid: SYSTEM_CONTEXT,
    gradableuserid: learns ? person.id : 0,
    canmanagecompetencyframeworks: person.manager,
    canmanagecoursecompetencies: teaches,
    canconfigurecoursecompetencies: teaches,
    cangradecompetencies: teaches,
    settings: { courseid, pushratingstouserplans: course.id === 2 },
    statistics: {
      ...share(competencies, person.id),
      canbegradedincourse: learns,
      canmanagecoursecompetencies: teaches,
      leastproficientcount: weakest.length,
      leastproficient: weakest.map(competencyRecord),
    },
    competencies: competencies.map((one) => ({
      competency: competencyRecord(one),
      coursecompetency: { courseid, competencyid: one.id, sortorder: one.id, ruleoutcome: 1 },
      coursemodules: linkedActivities(call, course, one),
      ...(learns && { usercompetencycourse: stateRecord(ratingOf(person.id, one.id)) }),
      ruleoutcomeoptions: ['Do nothing', 'Attach evidence', 'Send for review', 'Complete the competency'].map(
        (text, value) => ({ value, text, selected: value === 1 }),
      ),
      comppath: pathRecord(call, one),
      plans: PLANS.filter((plan) => plan.userid === person.id && plan.competencies.includes(one.id)).map((plan) => ({
        id: plan.id,
        name: plan.name,
        userid: plan.userid,
        url: `${root}/admin/tool/lp/plan.php?id=${plan.id}`,
      })),
    })),
    pluginbaseurl: `${root}/admin/tool/lp`,
  };
});
