import { Injectable } from '@angular/core';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import type { CoreCourseModuleRecord, CoreCourseSectionRecord } from '@/core/courses/services/records';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** What a site can offer on its front page, below its own contents. */
export type CoreSiteHomeItem = 'all-course-list' | 'categories' | 'course-search' | 'enrolled-course-list' | 'news';

/** By the numbers that the site's setting holds. */
const ITEMS: Readonly<Record<string, CoreSiteHomeItem>> = {
  0: 'news',
  2: 'categories',
  4: 'categories',
  5: 'enrolled-course-list',
  6: 'all-course-list',
  7: 'course-search',
};

/** Where a site doesn't tell its settings: the news, and the user's own courses. */
const USUAL_ITEMS = '0,5';

const FORUMS = 'mod_forum_get_forums_by_courses';

/** The front page of a site: a course with a menu and at most one section more. */
@Injectable({ providedIn: 'root' })
export class CoreSiteHomeProvider {
  async isAvailable(siteId?: string): Promise<boolean> {
    return !(await CoreSites.instance.isFeatureDisabled('CoreMainMenuDelegate_CoreSiteHome', siteId));
  }

  /** In the order that the site has set. */
  async getItems(siteId?: string): Promise<CoreSiteHomeItem[]> {
    const site = await CoreSites.instance.getSite(siteId);
    const numbers = (site.getStoredConfig('frontpageloggedin') ?? USUAL_ITEMS).split(',');
    return Array.from(new Set(numbers.flatMap((number) => ITEMS[number.trim()] ?? [])));
  }

  /** What stands at the top of the page; nothing where the site doesn't want that. */
  async getSection(options: CoreReadOptions = {}): Promise<CoreCourseSectionRecord | undefined> {
    const site = await CoreSites.instance.getSite(options.siteId);
    return Number(site.getStoredConfig('numsections') ?? 1) > 0 ? this.findSection(1, options) : undefined;
  }

  /** The menu of the site, which a block shows. */
  getMainMenu(options: CoreReadOptions = {}): Promise<CoreCourseSectionRecord | undefined> {
    return this.findSection(0, options);
  }

  /** The forum with the news of the site. */
  async getNews(options: CoreReadOptions = {}): Promise<CoreCourseModuleRecord | undefined> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const forums = await site.read<{ cmid: number; type: string }[]>(
      FORUMS,
      { courseids: [site.getSiteHomeId()] },
      getReadingStrategyPreSets(options.readingStrategy),
    );
    const cmId = forums.find(({ type }) => type === 'news')?.cmid;
    const sections = await CoreCourseHelper.instance.getSectionsToShow(site.getSiteHomeId(), options);
    return sections.flatMap(({ modules }) => modules).find(({ id }) => id === cmId);
  }

  private async findSection(number: number, options: CoreReadOptions): Promise<CoreCourseSectionRecord | undefined> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const sections = await CoreCourseHelper.instance.getSectionsToShow(site.getSiteHomeId(), options);
    return sections.find(({ section }) => section === number);
  }
}

export class CoreSiteHome extends makeSingleton(CoreSiteHomeProvider) {}
