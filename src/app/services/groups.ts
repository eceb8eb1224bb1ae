/*
 * Reads group modes and groups from a site and turns them into what a screen can offer. For an
 * activity the mode is asked first, and the allowed groups only when the mode uses groups; both
 * reads go to one site, fixed beforehand. The user's own groups are read course by course, or all
 * at once through course 0. Every read shares the same cache settings, which the caller's reading
 * strategy can override. An answer that lacks its main field becomes a `CoreError`, so callers
 * never get undefined in its place.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreSite, CoreSiteRequestPreSets } from '@/classes/site';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { CoreReadOptions, getReadingStrategyPreSets } from './sites/reading-strategy';
import { makeSingleton } from '@/singletons/singleton';

/**
 * Fields beyond these two are kept as the site sent them, and are unknown to the type checker.
 */
export interface CoreGroupRecord {
  id: number;
  name: string;
  [other: string]: unknown;
}

export interface CoreActivityAllowedGroupsResult {
  groups: CoreGroupRecord[];
  /** Missing on old sites. */
  canaccessallgroups?: boolean;
  warnings?: unknown[];
}

export interface CoreGroupReadOptions extends CoreReadOptions {
  /** Whose groups; those of the signed-in user when absent. */
  userId?: number;
}

/** What a screen needs to offer the groups of an activity. */
export interface CoreActivityGroupsInfo {
  /** Possibly led by an entry with id 0 for all participants. */
  groups: CoreGroupRecord[];
  /**
   * At most one of the two flags is true, and both are false when there are no groups to offer.
   */
  separateGroups: boolean;
  visibleGroups: boolean;
  /**
   * The id of the first entry in `groups`, or 0 when the list is empty. A 0 therefore doesn't
   * prove that all participants are offered.
   */
  defaultGroupId: number;
}

/** Group modes of activities, and the user's groups. */
@Injectable({ providedIn: 'root' })
export class CoreGroupsProvider {
  static readonly NOGROUPS = 0;
  static readonly SEPARATEGROUPS = 1;
  static readonly VISIBLEGROUPS = 2;

  async getActivityGroupMode(cmId: number, options?: CoreReadOptions): Promise<number> {
    const site = await CoreSites.instance.getSite(options?.siteId);
    const { groupmode } = await site.read<{ groupmode?: number }>(
      'core_group_get_activity_groupmode',
      { cmid: cmId },
      preSets(options),
    );
    // Compared with undefined, since mode 0 is a valid answer that means no groups.
    if (groupmode === undefined) {
      throw new CoreError('Activity group mode not found.');
    }
    return groupmode;
  }

  /** False also when it can't be found out. */
  async activityHasGroups(cmId: number, options?: CoreReadOptions): Promise<boolean> {
    // The await has to stay inside the try: a failed read, such as one without a network, then
    // counts as no groups too.
    try {
      return usesGroups(await this.getActivityGroupMode(cmId, options));
    } catch {
      return false;
    }
  }

  /** The groups that the user may choose. */
  async getActivityAllowedGroups(
    cmId: number,
    options: CoreGroupReadOptions = {},
  ): Promise<CoreActivityAllowedGroupsResult> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const result = await site.read<Partial<CoreActivityAllowedGroupsResult>>(
      'core_group_get_activity_allowed_groups',
      { cmid: cmId, userid: options.userId || site.getUserId() },
      preSets(options),
    );
    // An empty list passes; only a missing one is an error.
    if (!result.groups) {
      throw new CoreError('Activity allowed groups not found.');
    }
    return { ...result, groups: result.groups };
  }

  async getActivityAllowedGroupsIfEnabled(
    cmId: number,
    options: CoreGroupReadOptions = {},
  ): Promise<CoreActivityAllowedGroupsResult> {
    // The current site can change between the two questions.
    const place = { ...options, siteId: options.siteId || CoreSites.instance.getCurrentSiteId() };
    // Only a failure to read the mode ends as an empty list. Once the mode says that there are
    // groups, a failure to read them reaches the caller.
    return (await this.activityHasGroups(cmId, place)) ? this.getActivityAllowedGroups(cmId, place) : { groups: [] };
  }

  /**
   * Differs from `getActivityAllowedGroupsIfEnabled` in that an unknown mode makes it fail, so a
   * caller can tell "no groups" from "not known".
   */
  async getActivityGroupInfo(cmId: number, options: CoreGroupReadOptions = {}): Promise<CoreActivityGroupsInfo> {
    // As above.
    const place = { ...options, siteId: options.siteId || CoreSites.instance.getCurrentSiteId() };
    const mode = await this.getActivityGroupMode(cmId, place);
    const allowed: CoreActivityAllowedGroupsResult = usesGroups(mode)
      ? await this.getActivityAllowedGroups(cmId, place)
      : { groups: [] };
    if (!allowed.groups.length) {
      return { groups: [], separateGroups: false, visibleGroups: false, defaultGroupId: 0 };
    }

    const visibleGroups = mode === CoreGroupsProvider.VISIBLEGROUPS;
    // Copied, because the entry for all participants is put in front and the site's answer
    // shouldn't change with it.
    const groups = [...allowed.groups];
    // `??` keeps a `false` from the site and falls back to the mode only when the field is
    // missing. With mode 2 and group 4 alone, a missing field gives the ids 0 and 4 with default
    // 0, while `false` gives just 4 with default 4.
    if (allowed.canaccessallgroups ?? visibleGroups) {
      groups.unshift({ id: 0, name: Translate.instance.instant('core.allparticipants') });
    }
    // Negating is enough here: any mode other than separate or visible has already left with an
    // empty list.
    return { groups, separateGroups: !visibleGroups, visibleGroups, defaultGroupId: groups[0].id };
  }

  /** The given group when the activity offers it, else the default one. */
  validateGroupId<Id extends number | string>(groupId: Id, groupInfo: CoreActivityGroupsInfo): Id | number {
    // Id 0 never counts as offered, even when the entry for all participants is in the list.
    // Nothing is lost by that, since this entry comes first and so 0 is the default anyway.
    const isOffered = Number(groupId) > 0 && groupInfo.groups.some((group) => group.id === Number(groupId));
    return isOffered ? groupId : groupInfo.defaultGroupId;
  }

  /** Course 0 stands for all courses of the user, on sites from 3.6 on. */
  async getUserGroupsInCourse(courseId: number, options: CoreGroupReadOptions = {}): Promise<CoreGroupRecord[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const { groups } = await site.read<{ groups?: CoreGroupRecord[] }>(
      'core_group_get_course_user_groups',
      { userid: options.userId || site.getUserId(), courseid: courseId },
      preSets(options),
    );
    if (!groups) {
      throw new CoreError('User groups in course not found.');
    }
    return groups;
  }

  async getUserGroups(
    courses: readonly (number | { id: number })[],
    options?: CoreGroupReadOptions,
  ): Promise<CoreGroupRecord[]> {
    // All courses are asked at the same time, and the result keeps their order. One failing course
    // fails the whole call, and a group returned for two courses appears twice.
    const groups = this.getCourseIds(courses).map((id) => this.getUserGroupsInCourse(id, options));
    return (await Promise.all(groups)).flat();
  }

  /** None on sites before 3.6, which can't be asked for all courses at once. */
  async getAllUserGroups(siteId?: string): Promise<CoreGroupRecord[]> {
    const site = await CoreSites.instance.getSite(siteId);
    // The id is taken from the site just checked, so the read goes to that one even if the current
    // site has changed meanwhile.
    return canAskForAllCourses(site) ? this.getUserGroupsInCourse(0, { siteId: site.getId() }) : [];
  }

  getCourseIds(courses: readonly (number | { id: number })[]): number[] {
    return courses.map((course) => (typeof course === 'object' ? course.id : course));
  }
}

function usesGroups(mode: number): boolean {
  // Any other number, not just 0, counts as no groups.
  return mode === CoreGroupsProvider.SEPARATEGROUPS || mode === CoreGroupsProvider.VISIBLEGROUPS;
}

function canAskForAllCourses(site: CoreSite): boolean {
  return site.isVersionGreaterEqualThan('3.6');
}

function preSets(options: CoreReadOptions = {}): CoreSiteRequestPreSets {
  // The strategy's settings are spread last, so they win over the update frequency where they set
  // one.
  return { updateFrequency: CoreSite.FREQUENCY_RARELY, ...getReadingStrategyPreSets(options.readingStrategy) };
}

export class CoreGroups extends makeSingleton(CoreGroupsProvider) {}
