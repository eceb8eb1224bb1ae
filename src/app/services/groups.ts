import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreSite, CoreSiteRequestPreSets } from '@/classes/site';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { ReadingStrategy, getReadingStrategyPreSets } from './sites/reading-strategy';
import { makeSingleton } from '@/singletons/singleton';

const ROOT_CACHE_KEY = 'zkGroups:';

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

/** What a screen needs to offer the groups of an activity. */
export interface CoreActivityGroupsInfo {
  /** Possibly led by an entry with id 0 for all participants. */
  groups: CoreGroupRecord[];
  separateGroups: boolean;
  visibleGroups: boolean;
  defaultGroupId: number;
}

/** Group modes of activities, and the user's groups. */
@Injectable({ providedIn: 'root' })
export class CoreGroupsProvider {
  static readonly NOGROUPS = 0;
  static readonly SEPARATEGROUPS = 1;
  static readonly VISIBLEGROUPS = 2;

  async getActivityGroupMode(
    cmId: number,
    siteId?: string,
    ignoreCache = false,
    readingStrategy?: ReadingStrategy,
  ): Promise<number> {
    const site = await CoreSites.instance.getSite(siteId);
    const { groupmode } = await site.read<{ groupmode?: number }>(
      'core_group_get_activity_groupmode',
      { cmid: cmId },
      preSets(this.getActivityGroupModeCacheKey(cmId), ignoreCache, readingStrategy),
    );
    if (groupmode === undefined) {
      throw new CoreError('Activity group mode not found.');
    }
    return groupmode;
  }

  /** False also when it can't be found out. */
  async activityHasGroups(cmId: number, siteId?: string, ignoreCache = false): Promise<boolean> {
    try {
      return usesGroups(await this.getActivityGroupMode(cmId, siteId, ignoreCache));
    } catch {
      return false;
    }
  }

  /** The groups that the user may choose. */
  async getActivityAllowedGroups(
    cmId: number,
    userId?: number,
    siteId?: string,
    ignoreCache = false,
    readingStrategy?: ReadingStrategy,
  ): Promise<CoreActivityAllowedGroupsResult> {
    const site = await CoreSites.instance.getSite(siteId);
    const user = userId || site.getUserId();
    const result = await site.read<Partial<CoreActivityAllowedGroupsResult>>(
      'core_group_get_activity_allowed_groups',
      { cmid: cmId, userid: user },
      preSets(this.getActivityAllowedGroupsCacheKey(cmId, user), ignoreCache, readingStrategy),
    );
    if (!result.groups) {
      throw new CoreError('Activity allowed groups not found.');
    }
    return { ...result, groups: result.groups };
  }

  async getActivityAllowedGroupsIfEnabled(
    cmId: number,
    userId?: number,
    siteId?: string,
    ignoreCache = false,
  ): Promise<CoreActivityAllowedGroupsResult> {
    // The current site can change between the two questions.
    const site = siteId || CoreSites.instance.getCurrentSiteId();
    return (await this.activityHasGroups(cmId, site, ignoreCache))
      ? this.getActivityAllowedGroups(cmId, userId, site, ignoreCache)
      : { groups: [] };
  }

  /** `addAllParts` has no effect any more. */
  async getActivityGroupInfo(
    cmId: number,
    _addAllParts?: boolean,
    userId?: number,
    siteId?: string,
    ignoreCache = false,
    readingStrategy?: ReadingStrategy,
  ): Promise<CoreActivityGroupsInfo> {
    // As above: both answers must come from one site.
    const site = siteId || CoreSites.instance.getCurrentSiteId();
    const mode = await this.getActivityGroupMode(cmId, site, ignoreCache, readingStrategy);
    const allowed: CoreActivityAllowedGroupsResult = usesGroups(mode)
      ? await this.getActivityAllowedGroups(cmId, userId, site, ignoreCache, readingStrategy)
      : { groups: [] };
    if (!allowed.groups.length) {
      return { groups: [], separateGroups: false, visibleGroups: false, defaultGroupId: 0 };
    }

    const visibleGroups = mode === CoreGroupsProvider.VISIBLEGROUPS;
    const groups = [...allowed.groups];
    if (allowed.canaccessallgroups ?? visibleGroups) {
      groups.unshift({ id: 0, name: Translate.instance.instant('core.allparticipants') });
    }
    return { groups, separateGroups: !visibleGroups, visibleGroups, defaultGroupId: groups[0].id };
  }

  /** The given group when the activity offers it, else the default one. */
  validateGroupId<Id extends number | string>(groupId: Id, groupInfo: CoreActivityGroupsInfo): Id | number {
    const isOffered = Number(groupId) > 0 && groupInfo.groups.some((group) => group.id === Number(groupId));
    return isOffered ? groupId : groupInfo.defaultGroupId;
  }

  /** Course 0 stands for all courses of the user, on sites from 3.6 on. */
  async getUserGroupsInCourse(
    courseId: number,
    siteId?: string,
    userId?: number,
    readingStrategy?: ReadingStrategy,
  ): Promise<CoreGroupRecord[]> {
    const site = await CoreSites.instance.getSite(siteId);
    const user = userId || site.getUserId();
    const { groups } = await site.read<{ groups?: CoreGroupRecord[] }>(
      'core_group_get_course_user_groups',
      { userid: user, courseid: courseId },
      preSets(this.getUserGroupsInCourseCacheKey(courseId, user), false, readingStrategy),
    );
    if (!groups) {
      throw new CoreError('User groups in course not found.');
    }
    return groups;
  }

  async getUserGroups(
    courses: readonly (number | { id: number })[],
    siteId?: string,
    userId?: number,
  ): Promise<CoreGroupRecord[]> {
    const groups = this.getCourseIds(courses).map((id) => this.getUserGroupsInCourse(id, siteId, userId));
    return (await Promise.all(groups)).flat();
  }

  /** None on sites before 3.6, which can't be asked for all courses at once. */
  async getAllUserGroups(siteId?: string): Promise<CoreGroupRecord[]> {
    const site = await CoreSites.instance.getSite(siteId);
    return canAskForAllCourses(site) ? this.getUserGroupsInCourse(0, site.getId()) : [];
  }

  getCourseIds(courses: readonly (number | { id: number })[]): number[] {
    return courses.map((course) => (typeof course === 'object' ? course.id : course));
  }

  protected getActivityGroupModeCacheKey(cmId: number): string {
    return `${ROOT_CACHE_KEY}groupmode:${cmId}`;
  }

  protected getActivityAllowedGroupsCacheKey(cmId: number, userId: number): string {
    return `${ROOT_CACHE_KEY}allowedgroups:${cmId}:${userId}`;
  }

  protected getUserGroupsInCoursePrefixCacheKey(): string {
    return `${ROOT_CACHE_KEY}courseGroups:`;
  }

  protected getUserGroupsInCourseCacheKey(courseId: number, userId: number): string {
    return `${this.getUserGroupsInCoursePrefixCacheKey()}${courseId}:${userId}`;
  }
}

function usesGroups(mode: number): boolean {
  return mode === CoreGroupsProvider.SEPARATEGROUPS || mode === CoreGroupsProvider.VISIBLEGROUPS;
}

function canAskForAllCourses(site: CoreSite): boolean {
  return site.isVersionGreaterEqualThan('3.6');
}

function preSets(cacheKey: string, ignoreCache = false, strategy?: ReadingStrategy): CoreSiteRequestPreSets {
  return {
    cacheKey,
    updateFrequency: CoreSite.FREQUENCY_RARELY,
    ...getReadingStrategyPreSets(ignoreCache ? ReadingStrategy.OnlyNetwork : strategy),
  };
}

export class CoreGroups extends makeSingleton(CoreGroupsProvider) {}
