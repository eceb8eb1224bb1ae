/*
 * Asks the site for learning plans, for competencies and for how far people have got with them,
 * and reshapes the answers for the pages. Where a request needs a person, `personOrSelf` settles
 * who it is; `read` then finds the site and turns the reading strategy into settings for the
 * request. Plans also pass through `withColor`, since the colour is chosen here and not by the
 * site.
 */
import { Injectable } from '@angular/core';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type {
  AddonCompetencyCourseCompetencies,
  AddonCompetencyCourseModule,
  AddonCompetencyPlan,
  AddonCompetencyPlanData,
  AddonCompetencySummary,
  AddonCompetencyUserCompetencySummary,
} from './competency-records';

/**
 * A plan as the site sends it: with a number for its status, and without the colour.
 */
type SitePlan = Omit<AddonCompetencyPlan, 'statuscolor'> & { status: number };

/** Draft, active, complete, waiting for a review, in review. */
const PLAN_COLORS = ['medium', 'primary', 'success', 'warning', 'warning'];

/** Competencies, and how far people have got with them: in their learning plans, and in courses. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyProvider {
  async getLearningPlans(userId?: number, options: CoreReadOptions = {}): Promise<AddonCompetencyPlan[]> {
    const userid = await personOrSelf(userId, options.siteId);
    const { plans } = await read<{ plans: SitePlan[] }>('tool_lp_data_for_plans_page', { userid }, options);
    return plans.map(withColor);
  }

  async getLearningPlan(planId: number, options: CoreReadOptions = {}): Promise<AddonCompetencyPlanData> {
    const data = await read<AddonCompetencyPlanData & { plan: SitePlan }>(
      'tool_lp_data_for_plan_page',
      { planid: planId },
      options,
    );
    // A new object with the coloured plan in place of the plain one; the answer itself is left
    // unchanged.
    return { ...data, plan: withColor(data.plan) };
  }

  async getCompetencyInPlan(
    planId: number,
    competencyId: number,
    options: CoreReadOptions = {},
  ): Promise<AddonCompetencyUserCompetencySummary> {
    const { usercompetencysummary } = await read<{ usercompetencysummary: AddonCompetencyUserCompetencySummary }>(
      'tool_lp_data_for_user_competency_summary_in_plan',
      { competencyid: competencyId, planid: planId },
      options,
    );
    return usercompetencysummary;
  }

  async getCompetencyInCourse(
    courseId: number,
    competencyId: number,
    userId?: number,
    options: CoreReadOptions = {},
  ): Promise<AddonCompetencyUserCompetencySummary> {
    const userid = await personOrSelf(userId, options.siteId);
    const { usercompetencysummary, coursemodules } = await read<{
      usercompetencysummary: AddonCompetencyUserCompetencySummary;
      coursemodules: AddonCompetencyCourseModule[];
    }>(
      'tool_lp_data_for_user_competency_summary_in_course',
      { userid, competencyid: competencyId, courseid: courseId },
      options,
    );
    // The site sends the activities beside the summary. They are moved into it, so that callers
    // get one object, as for a competency in a plan.
    return { ...usercompetencysummary, coursemodules };
  }

  async getCompetencySummary(competencyId: number, options: CoreReadOptions = {}): Promise<AddonCompetencySummary> {
    const userid = await personOrSelf(undefined, options.siteId);
    const { competency } = await read<AddonCompetencyUserCompetencySummary>(
      'tool_lp_data_for_user_competency_summary',
      { userid, competencyid: competencyId },
      options,
    );
    // The answer is about a person too, but their state is dropped here: callers get the
    // description of the competency alone.
    return competency;
  }

  /** With the states of the signed-in user when nobody is named. */
  async getCourseCompetencies(
    courseId: number,
    userId?: number,
    options: CoreReadOptions = {},
  ): Promise<AddonCompetencyCourseCompetencies> {
    const own = await read<AddonCompetencyCourseCompetencies>(
      'tool_lp_data_for_course_competencies_page',
      { courseid: courseId },
      options,
    );
    const ownId = await personOrSelf(undefined, options.siteId);
    // An id of 0 counts as nobody, like undefined.
    if (!userId || userId === ownId) {
      return own;
    }

    // The site gives that page only as the signed-in user sees it: their states and plans would pass for those of others.
    const competencies = await Promise.all(
      own.competencies.map(async ({ plans: _, ...entry }) => {
        // One request for each competency, all started together: a course with 12 of them takes 12
        // requests on top of the first. If one fails, the whole result fails.
        const state = await this.getCompetencyInCourse(courseId, entry.competency.id, userId, options);
        // Set even when it is undefined, so that the signed-in user's own state from `entry` can't
        // stay in its place.
        return { ...entry, usercompetencycourse: state.usercompetencycourse };
      }),
    );
    return { ...own, competencies };
  }

  /** Whether a course has competencies, and the signed-in user may see how far somebody has got with them. */
  async hasCourseCompetencies(courseId: number, userId: number): Promise<boolean> {
    const { competencies } = await this.getCourseCompetencies(courseId);
    if (competencies.length && userId !== (await personOrSelf())) {
      // The result isn't needed, only whether the site gives it. A refusal makes this method
      // reject instead of answering false, and the first competency stands for the rest.
      await this.getCompetencyInCourse(courseId, competencies[0].competency.id, userId);
    }
    return competencies.length > 0;
  }
}

export class AddonCompetency extends makeSingleton(AddonCompetencyProvider) {}

async function read<Answer>(
  name: string,
  data: Record<string, number>,
  { siteId, readingStrategy }: CoreReadOptions,
): Promise<Answer> {
  const site = await CoreSites.instance.getSite(siteId);
  return site.read<Answer>(name, data, getReadingStrategyPreSets(readingStrategy));
}

/**
 * With `||`, 0 means the signed-in user as well. For 7 the answer is 7, without looking up the
 * site.
 */
async function personOrSelf(userId?: number, siteId?: string): Promise<number> {
  return userId || (await CoreSites.instance.getSite(siteId)).getUserId();
}

function withColor(plan: SitePlan): AddonCompetencyPlan {
  // The status is an index into the colours: 1 gives 'primary' and 2 gives 'success', while a
  // status outside the list, such as 7, gives 'medium'.
  return { ...plan, statuscolor: PLAN_COLORS[plan.status] ?? 'medium' };
}
