import { Injectable } from '@angular/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreCourseModuleContent } from '@/core/courses/services/records';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** Narrows the entries of a site. */
export interface AddonBlogFilter {
  userId?: number;
  courseId?: number;
  cmId?: number;
  entryId?: number;
  groupId?: number;
  tagId?: number;
}

export interface AddonBlogEntry {
  id: number;
  userid: number;
  courseid: number;
  /** HTML, like the summary. */
  subject: string;
  summary: string;
  /** In seconds. */
  created: number;
  lastmodified: number;
  publishstate: 'draft' | 'site' | 'public';
  /** Where the entry comes from, when it was written elsewhere. */
  uniquehash?: string;
  tags?: CoreCourseModuleContent['tags'];
  attachmentfiles?: CoreWSFileRecord[];
}

export interface AddonBlogPage {
  entries: AddonBlogEntry[];
  canLoadMore: boolean;
}

const PAGE_SIZE = 10;

/** The blog entries of a site. */
@Injectable({ providedIn: 'root' })
export class AddonBlogProvider {
  /** Files and comments of entries are kept under this name. */
  static readonly COMPONENT = 'blog';

  /** @param page 0 for the first. */
  async getEntries(
    filter: AddonBlogFilter,
    page = 0,
    { siteId, readingStrategy }: CoreReadOptions = {},
  ): Promise<AddonBlogPage> {
    const site = await CoreSites.instance.getSite(siteId);
    const { entries, totalentries } = await site.read<{ entries: AddonBlogEntry[]; totalentries: number }>(
      'core_blog_get_entries',
      { filters: toSiteFilters(filter), page, perpage: PAGE_SIZE },
      getReadingStrategyPreSets(readingStrategy),
    );
    return { entries, canLoadMore: entries.length > 0 && (page + 1) * PAGE_SIZE < totalentries };
  }
}

export class AddonBlog extends makeSingleton(AddonBlogProvider) {}

function toSiteFilters(filter: AddonBlogFilter): { name: string; value: number }[] {
  return Object.entries(filter).flatMap(([name, value]) => (value ? [{ name: name.toLowerCase(), value }] : []));
}
