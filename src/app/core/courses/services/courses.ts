import { Injectable } from '@angular/core';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreCourseRecord } from './records';

const USER_COURSES_CACHE_KEY = 'CoreCourses:usercourses';

/** The courses of the user. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesProvider {
  async getUserCourses(siteId?: string): Promise<CoreCourseRecord[]> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.read<CoreCourseRecord[]>(
      'core_enrol_get_users_courses',
      { userid: site.getUserId() },
      { cacheKey: USER_COURSES_CACHE_KEY },
    );
  }

  async invalidateUserCourses(siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.invalidateWsCacheForKey(USER_COURSES_CACHE_KEY);
  }
}

export class CoreCourses extends makeSingleton(CoreCoursesProvider) {}
