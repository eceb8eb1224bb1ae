import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreSite } from '@/classes/site';
import { translatedError } from '@/classes/translated-error';
import { showNewPicture } from '@/components/user-avatar/new-pictures';
import type { CoreUserParticipantsBatch, CoreUserProfile } from '@/core/user/services/user-records';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { findLostAnswer } from '@/services/sync/lost-answer';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** The site knows the person, but not in the course. */
export class CoreUserNotEnrolledError extends CoreError {
  protected static override readonly kind: string = 'CoreUserNotEnrolledError';
}

/** A preference without a value is forgotten by the site. */
export type CoreUserPreferences = Readonly<Record<string, string | number | undefined>>;

/** The people of a site, and what the user has chosen there. */
@Injectable({ providedIn: 'root' })
export class CoreUserProvider {
  /** A profile was read again. Scoped to its site; carries a `CoreUserProfileRefreshedData`. */
  static readonly PROFILE_REFRESHED = 'CoreUserProfileRefreshed';
  /** Sites tell much about each person: the first ones should be there soon. */
  static readonly PARTICIPANTS_PAGE_SIZE = 20;

  // Profiles

  /**
   * A person as seen from a course, with their roles there, or from the site.
   *
   * Fails with a `CoreUserNotEnrolledError` when they aren't in the course, and with the code "userdeleted" when
   * their account is gone. For a name and a picture ask `findUser`.
   */
  async getUserProfile(userId: number, courseId?: number, options: CoreReadOptions = {}): Promise<CoreUserProfile> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const course = courseOf(site, courseId);
    const user = await this.readProfile(site, userId, course, options);
    if (user) {
      return user;
    }
    // The site leaves such people out without a word. Only here it says that an account was deleted.
    await ignoreErrorsExcept('userdeleted', this.logProfileView(userId, course, site.getId()));
    throw course
      ? new CoreUserNotEnrolledError(translatedError('core.notenrolledprofile').message)
      : translatedError('core.user.detailsnotavailable');
  }

  /** For names and pictures beside what people wrote: also of those who have left the course. */
  async findUser(
    userId: number,
    courseId?: number,
    options: CoreReadOptions = {},
  ): Promise<CoreUserProfile | undefined> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const course = courseOf(site, courseId);
    return (
      (course && (await ignoreErrors(this.readProfile(site, userId, course, options)))) ||
      (await ignoreErrors(this.readProfile(site, userId, undefined, options)))
    );
  }

  /** The same for many, by their ids. Those whom nobody knows are missing. */
  async findUsers(
    userIds: Iterable<number>,
    courseId?: number,
    options: CoreReadOptions = {},
  ): Promise<Map<number, CoreUserProfile>> {
    const users = await Promise.all(Array.from(new Set(userIds), (id) => this.findUser(id, courseId, options)));
    return new Map(users.filter((user) => user !== undefined).map((user) => [user.id, user]));
  }

  /** Tells the site that the user looks at a profile. */
  async logProfileView(userId: number, courseId?: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const args = { userid: userId, courseid: courseOf(site, courseId) };
    await site.write('core_user_view_user_profile', args, { changesNothing: true });
  }

  /**
   * Makes an uploaded image the picture of a person, and gives its address.
   *
   * @param draftItemId The number of the draft area that holds it alone.
   */
  async setProfilePicture(draftItemId: number, userId: number, siteId?: string): Promise<string> {
    const site = await CoreSites.instance.getSite(siteId);
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId: site.getId() };
    const before = await ignoreErrors(this.getUserProfile(userId, undefined, options));
    const { success, profileimageurl } = await findLostAnswer(
      site.write<{ success: boolean; profileimageurl?: string }>('core_user_update_picture', {
        draftitemid: draftItemId,
        delete: false,
        userid: userId,
      }),
      async () => {
        // Each picture has an address of its own.
        const now = await this.getUserProfile(userId, undefined, options);
        const isNew = !!before && now.profileimageurl !== before.profileimageurl;
        return isNew ? { success: true, profileimageurl: now.profileimageurl } : undefined;
      },
    );
    if (!success || !profileimageurl) {
      throw translatedError('core.user.errorpicture');
    }
    // Many answers that are on the device name the old one.
    showNewPicture(userId, profileimageurl, site.getId());
    if (userId === site.getUserId()) {
      await ignoreErrors(CoreSites.instance.updateSiteInfo(site.getId()));
    }
    return profileimageurl;
  }

  // Participants of a course

  /** The participants from a place in the site's list on. */
  async getCourseParticipants(
    courseId: number,
    limitFrom = 0,
    options: CoreReadOptions = {},
  ): Promise<CoreUserParticipantsBatch> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const limits = { limitfrom: limitFrom, limitnumber: CoreUserProvider.PARTICIPANTS_PAGE_SIZE, sortby: 'siteorder' };
    const participants = await site.read<CoreUserProfile[]>(
      'core_enrol_get_enrolled_users',
      { courseid: courseId, options: Object.entries(limits).map(([name, value]) => ({ name, value })) },
      { cacheKey: participantsCacheKey(courseId), ...getReadingStrategyPreSets(options.readingStrategy) },
    );
    return toBatch(participants);
  }

  /** Those whose names fit, from a place in the site's list of them on. Always asks the site. */
  async searchCourseParticipants(
    courseId: number,
    text: string,
    limitFrom = 0,
    siteId?: string,
  ): Promise<CoreUserParticipantsBatch> {
    const site = await CoreSites.instance.getSite(siteId);
    const perpage = CoreUserProvider.PARTICIPANTS_PAGE_SIZE;
    const participants = await site.read<CoreUserProfile[]>(
      'core_enrol_search_users',
      { courseid: courseId, search: text, searchanywhere: true, page: Math.ceil(limitFrom / perpage), perpage },
      { getFromCache: false },
    );
    return toBatch(participants);
  }

  async canSearchParticipants(siteId?: string): Promise<boolean> {
    return (await CoreSites.instance.getSite(siteId)).wsAvailable('core_enrol_search_users');
  }

  // What the user has chosen

  /** Null when the user hasn't chosen anything. */
  async getUserPreference(name: string, options: CoreReadOptions = {}): Promise<string | null> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const { preferences } = await site.read<{ preferences: { name: string; value: string | null }[] }>(
      'core_user_get_user_preferences',
      { name },
      {
        cacheKey: preferenceCacheKey(name),
        updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
        ...getReadingStrategyPreSets(options.readingStrategy),
      },
    );
    return preferences.find((preference) => preference.name === name)?.value ?? null;
  }

  async setUserPreferences(preferences: CoreUserPreferences, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const changes = Object.entries(preferences).map(([type, value]) => ({ type, value }));
    await site.write('core_user_update_user_preferences', { preferences: changes }, { responseExpected: false });
  }

  private async readProfile(
    site: CoreSite,
    userId: number,
    courseId: number | undefined,
    { readingStrategy }: CoreReadOptions,
  ): Promise<CoreUserProfile | undefined> {
    const preSets = { cacheKey: profileCacheKey(userId), ...getReadingStrategyPreSets(readingStrategy) };
    if (!courseId) {
      const args = { field: 'id', values: [userId] };
      return (await site.read<CoreUserProfile[]>('core_user_get_users_by_field', args, preSets))[0];
    }
    const [user] = await site.read<(CoreUserProfile & { enrolledcourses?: { id: number }[] })[]>(
      'core_user_get_course_user_profiles',
      { userlist: [{ userid: userId, courseid: courseId }] },
      preSets,
    );
    return user?.enrolledcourses?.every(({ id }) => id !== courseId) ? undefined : user;
  }
}

export class CoreUser extends makeSingleton(CoreUserProvider) {}

/** Everybody belongs to the home page of the site, so it counts as no course. */
function courseOf(site: CoreSite, courseId?: number): number | undefined {
  return courseId && courseId > 0 && courseId !== site.getSiteHomeId() ? courseId : undefined;
}

function toBatch(participants: CoreUserProfile[]): CoreUserParticipantsBatch {
  return { participants, canLoadMore: participants.length >= CoreUserProvider.PARTICIPANTS_PAGE_SIZE };
}

async function ignoreErrorsExcept(code: string, promise: Promise<unknown>): Promise<void> {
  try {
    await promise;
  } catch (error) {
    if (errorCodeOf(error) === code) {
      throw error;
    }
  }
}

const profileCacheKey = (userId: number): string => `CoreUser:profile:${userId}`;
const participantsCacheKey = (courseId: number): string => `CoreUser:participants:${courseId}`;
const preferenceCacheKey = (name: string): string => `CoreUser:preference:${name}`;
