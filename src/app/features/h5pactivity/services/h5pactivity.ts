/*
 * Reads H5P activities, what the user may do in them and the attempts made at them. Activity
 * records come through one shared `CoreActivityRecords`; the other requests go through the private
 * `read`, which picks the site and files the answer under the module. Attempts pass through
 * `prepareAttempt` on their way out, so callers never get the shape that the site sends.
 */
import { Injectable } from '@angular/core';
import { CoreWSError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites, CoreTimeUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type {
  AddonModH5PActivityAccess,
  AddonModH5PActivityAttempt,
  AddonModH5PActivityRecord,
  AddonModH5PActivityUserAttempts,
} from './records';

interface ReadOptions extends CoreReadOptions {
  /** The module to which the answer belongs. */
  cmId: number;
}

interface SiteWarning {
  warningcode: string;
  message: string;
}

/** An attempt as the site tells it: times in seconds, and outcomes missing. */
type SiteAttempt = Omit<AddonModH5PActivityAttempt, 'durationReadable' | 'success'> & { success?: boolean | number };

interface AttemptsReply {
  /**
   * One entry per user. A user's entry may lack either list, which is why both are read with `?.`
   * below.
   */
  usersattempts: {
    userid: number;
    attempts?: SiteAttempt[];
    scored?: { title: string; attempts: SiteAttempt[] };
  }[];
  warnings?: SiteWarning[];
}

/** H5P activities and the attempts at them. */
@Injectable({ providedIn: 'root' })
export class AddonModH5PActivityProvider {
  /** Of files, answers and reported attempts. */
  readonly COMPONENT = 'mod_h5pactivity';

  private readonly activities = new CoreActivityRecords<AddonModH5PActivityRecord>(
    'mod_h5pactivity_get_h5pactivities_by_courses',
    'h5pactivities',
  );

  getH5PActivity(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModH5PActivityRecord> {
    return this.activities.get(courseId, cmId, options);
  }

  getH5PActivityById(courseId: number, id: number, options?: CoreReadOptions): Promise<AddonModH5PActivityRecord> {
    return this.activities.getByInstance(courseId, id, options);
  }

  /** For those who know no more of it than an attempt that waits to be sent. Asks the site. */
  async findByContext(contextId: number, siteId: string): Promise<AddonModH5PActivityRecord | undefined> {
    // The course isn't known here, hence `undefined` in its place. A context that no record bears
    // gives undefined, not an error.
    const all = await this.activities.getAll(undefined, { readingStrategy: ReadingStrategy.PreferNetwork, siteId });
    return all.find(({ context }) => context === contextId);
  }

  getAccessInformation(h5pActivityId: number, options: ReadOptions): Promise<AddonModH5PActivityAccess> {
    return this.read('get_h5pactivity_access_information', { h5pactivityid: h5pActivityId }, options);
  }

  /** Fails with the site's reason when the user may not see them. */
  async getUserAttempts(
    h5pActivityId: number,
    options: ReadOptions & { userId: number },
  ): Promise<AddonModH5PActivityUserAttempts> {
    const { usersattempts, warnings } = await this.read<AttemptsReply>(
      'get_attempts',
      { h5pactivityid: h5pActivityId, userids: [options.userId] },
      options,
    );
    // Matched by user and not taken by position, so that an entry of somebody else is never shown
    // as this user's.
    const found = usersattempts.find(({ userid }) => userid === options.userId);
    // Warnings count only when the user's entry is missing. With neither entry nor warning the
    // result has both lists undefined, which callers must expect.
    if (!found && warnings?.length) {
      throw new CoreWSError(warnings[0]);
    }
    return {
      attempts: found?.attempts?.map(prepareAttempt),
      scored: found?.scored && { ...found.scored, attempts: found.scored.attempts.map(prepareAttempt) },
    };
  }

  /** One attempt, with what was answered. */
  async getAttemptResults(
    h5pActivityId: number,
    attemptId: number,
    options: ReadOptions,
  ): Promise<AddonModH5PActivityAttempt> {
    const { attempts, warnings } = await this.read<{ attempts: SiteAttempt[]; warnings?: SiteWarning[] }>(
      'get_results',
      { h5pactivityid: h5pActivityId, attemptids: [attemptId] },
      options,
    );
    const found = attempts.find(({ id }) => id === attemptId);
    // A missing attempt is always an error here, unlike a missing user above: the site's first
    // warning gives the reason, or a general message when there is none.
    if (!found) {
      throw warnings?.length ? new CoreWSError(warnings[0]) : translatedError('addon.mod_h5pactivity.errorgetattempt');
    }
    return prepareAttempt(found);
  }

  private async read<Reply>(
    name: string,
    data: Record<string, unknown>,
    { cmId, readingStrategy, siteId }: ReadOptions,
  ): Promise<Reply> {
    const site = await CoreSites.instance.getSite(siteId);
    // Callers pass the name without its prefix: `get_results` asks for
    // `mod_h5pactivity_get_results`.
    return site.read<Reply>(`mod_h5pactivity_${name}`, data, {
      component: this.COMPONENT,
      componentId: cmId,
      ...getReadingStrategyPreSets(readingStrategy),
    });
  }
}

export class AddonModH5PActivity extends makeSingleton(AddonModH5PActivityProvider) {}

function prepareAttempt(attempt: SiteAttempt): AddonModH5PActivityAttempt {
  // The spread comes first so that the fields below replace the site's. Seconds become
  // milliseconds, 1700000000 turning into 1700000000000, so an attempt must pass through here only
  // once. `??` replaces just a missing outcome: false and 0 remain, as they do tell one.
  return {
    ...attempt,
    timecreated: attempt.timecreated * 1000,
    success: attempt.success ?? null,
    durationReadable: CoreTimeUtils.instance.formatTime(attempt.duration).trim(),
  };
}
