import { Injectable } from '@angular/core';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { makeSure } from '@/services/sync/lost-answer';
import { CoreStatusAnswer, checkStatus, errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** How far somebody has got towards completing a course. Times are in seconds. */
export interface AddonCourseCompletionStatus {
  completed: boolean;
  /** One of `AddonCourseCompletionProvider.AGGREGATION_...`. */
  aggregation: number;
  completions: AddonCourseCompletionCriterion[];
}

export interface AddonCourseCompletionCriterion {
  type: number;
  /** HTML, like the details. */
  title: string;
  /** The site's word for whether it is met. */
  status: string;
  complete: boolean;
  timecompleted?: number | null;
  details: { criteria: string; requirement: string; status: string };
}

/** Codes with which the site says that it doesn't follow the completion of this person. */
const NOT_TRACKED = ['notenroled', 'usernotenroled'];

/** The criteria by which courses are completed. */
@Injectable({ providedIn: 'root' })
export class AddonCourseCompletionProvider {
  static readonly AGGREGATION_ALL = 1;
  static readonly AGGREGATION_ANY = 2;
  /** The criterion that the user says it themselves. */
  static readonly CRITERION_SELF = 1;

  /** Of the signed-in user when nobody is named. */
  async getCompletion(
    courseId: number,
    userId?: number,
    options: CoreReadOptions = {},
  ): Promise<AddonCourseCompletionStatus> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const { completionstatus } = await site.read<{ completionstatus: AddonCourseCompletionStatus }>(
      'core_completion_get_course_completion_status',
      { courseid: courseId, userid: userId || site.getUserId() },
      {
        // Asking again and again would not change it.
        cacheErrors: NOT_TRACKED,
        ...getReadingStrategyPreSets(options.readingStrategy),
      },
    );
    return completionstatus;
  }

  /** Tells the site that the signed-in user has finished the course. */
  async markCourseAsSelfCompleted(courseId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const marking = site.write<CoreStatusAnswer>('core_completion_mark_course_self_completed', { courseid: courseId });
    await makeSure(marking.then(checkStatus), async () => {
      const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId: site.getId() };
      const { completions } = await this.getCompletion(courseId, undefined, options);
      return completions.some(
        ({ type, complete }) => type === AddonCourseCompletionProvider.CRITERION_SELF && complete,
      );
    });
  }

  /** Whether a failed `getCompletion` means that the site doesn't follow the completion of this person. */
  isNotTrackedError(error: unknown): boolean {
    return NOT_TRACKED.includes(errorCodeOf(error) ?? '');
  }
}

export class AddonCourseCompletion extends makeSingleton(AddonCourseCompletionProvider) {}
