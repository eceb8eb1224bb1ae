/*
 * Brings marks of completion that wait in COMPLETION_OUTBOX to the site, one entry at a time. For
 * each, `send` first asks the site for the current state, and then skips the mark, gives it up
 * with a text for the user, or passes it to `sendCompletion`. Failures other than the site's own
 * refusals are thrown on, so they are not taken for an answer. Once a mark is delivered,
 * `keepMarks` has the course read again.
 */
import { Injectable } from '@angular/core';
import { CoreOutboxSync } from '@/services/sync/outbox-sync';
import type { CoreOutboxEntry } from '@/services/sync/outbox';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { COMPLETION_OUTBOX, CoreCourseCompletionChange, keepMarks, sendCompletion } from './completion';
import { CoreCourse } from './course';

/** Sends what was marked as done without a network. An item is a course. */
@Injectable({ providedIn: 'root' })
export class CoreCourseCompletionSyncProvider extends CoreOutboxSync<CoreCourseCompletionChange> {
  /**
   * Static, because the `super` call needs it before there is an instance.
   */
  static readonly AUTO_SYNCED = 'core_course_completion_auto_synced';

  constructor() {
    super(COMPLETION_OUTBOX, 'CoreCourseCompletion', CoreCourseCompletionSyncProvider.AUTO_SYNCED);
  }

  protected getEventData(item: string): { courseId: number } {
    return { courseId: Number(item) };
  }

  /** A mark is quickly set again: one that came too late is given up, and the user is told. */
  protected async send(entry: CoreOutboxEntry<CoreCourseCompletionChange>, siteId: string): Promise<string | void> {
    const site = await CoreSites.instance.getSite(siteId);
    const cmid = Number(entry.key);
    const { completed } = entry.data;
    try {
      // Read past the cache: a stored answer may be older than the mark and would decide wrongly.
      const { statuses } = await site.read<{ statuses: { cmid: number; state: number; timecompleted: number }[] }>(
        'core_completion_get_activities_completion_status',
        { courseid: Number(entry.item), userid: site.getUserId() },
        { getFromCache: false, saveToCache: false, emergencyCache: false },
      );
      const status = statuses.find((one) => one.cmid === cmid);
      // State 0 counts as not done, any other as done: state 2 with `completed` true needs no
      // request. A module missing from the answer skips both checks and is sent.
      if (status && !!status.state === completed) {
        return undefined;
      }
      // Seconds against milliseconds: a `timecompleted` of 50 becomes 50000, later than an
      // `entry.time` of 49000, so the site's mark wins.
      if (status && status.timecompleted * 1000 > entry.time) {
        return await this.describe(entry, 'core.course.warningmanualcompletionmodified', siteId);
      }
      await sendCompletion(site, cmid, completed);
    } catch (error) {
      if (!isWebServiceError(error)) {
        throw error;
      }
      const reason = CoreTextUtils.instance.getErrorMessageFromError(error);
      return this.describe(entry, 'core.course.warningofflinemanualcompletiondeleted', siteId, reason);
    }
  }

  protected override async delivered(
    { item }: CoreOutboxEntry<CoreCourseCompletionChange>,
    siteId: string,
  ): Promise<void> {
    // Marks of one course that follow each other within the delay of `keepMarks` lead to a single
    // reading.
    keepMarks(Number(item), siteId);
  }

  private async describe(
    { item, key }: CoreOutboxEntry<CoreCourseCompletionChange>,
    text: string,
    siteId: string,
    error = '',
  ): Promise<string> {
    const sections = await CoreCourse.instance.getKnownSections(Number(item), siteId);
    // A module that isn't known on the device gives an empty name, not a failure.
    const module = sections.flatMap(({ modules }) => modules).find(({ id }) => id === Number(key));
    return Translate.instance.instant(text, {
      name: CoreTextUtils.instance.cleanTags(module?.name ?? '', true),
      error,
    });
  }
}

export class CoreCourseCompletionSync extends makeSingleton(CoreCourseCompletionSyncProvider) {}
