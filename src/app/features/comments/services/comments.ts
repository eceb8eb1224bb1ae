import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { CoreCommentsItem, commentsItemKey, toSiteItem } from './comments-item';

export interface CoreComment {
  id: number;
  userid: number;
  fullname: string;
  /** HTML: an image. */
  avatar: string;
  /** HTML */
  content: string;
  /** In seconds. */
  timecreated: number;
  /** Whether the user may delete it. */
  delete?: boolean;
}

/** A page of comments, the newest first. */
export interface CoreCommentsBatch {
  comments: CoreComment[];
  canLoadMore: boolean;
  canPost: boolean;
}

interface CommentsAnswer {
  comments?: CoreComment[];
  /** Of all pages; missing on old sites. */
  count?: number;
  /** How many a page holds. */
  perpage?: number;
  canpost?: boolean;
}

/** How many comments a page holds where the site doesn't say. */
const PAGE_SIZE = 15;

/** Comments on entries, submissions and posts. */
@Injectable({ providedIn: 'root' })
export class CoreCommentsProvider {
  /** The site has other comments of an item than before. Carries the `CoreCommentsItem`. */
  static readonly COMMENTS_CHANGED = 'core_comments_changed';

  /** Whether the current site lets the app show comments. */
  areCommentsAvailable(): boolean {
    const site = CoreSites.instance.getCurrentSite();
    return !!site && !site.isFeatureDisabled('NoDelegate_CoreComments') && site.canUseAdvancedFeature('usecomments');
  }

  /** Whether the site lets the app add and delete comments. */
  async isAddCommentsAvailable(siteId?: string): Promise<boolean> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.wsAvailable('core_comment_add_comments') && site.wsAvailable('core_comment_delete_comments');
  }

  async getComments(item: CoreCommentsItem, page = 0, options?: CoreReadOptions): Promise<CoreCommentsBatch> {
    const { comments, count, perpage = PAGE_SIZE, canpost = true } = await this.readPage(item, page, options);
    const seen = page * perpage + comments.length;
    return { comments, canLoadMore: count === undefined ? comments.length >= perpage : seen < count, canPost: canpost };
  }

  /** The number to show; with a plus where there are more than the site tells. */
  async getCommentsCount(item: CoreCommentsItem, siteId?: string): Promise<string> {
    const { comments, count, perpage = PAGE_SIZE } = await this.readPage(item, 0, { siteId });
    return typeof count === 'number' ? String(count) : `${comments.length}${comments.length >= perpage ? '+' : ''}`;
  }

  private async readPage(
    item: CoreCommentsItem,
    page: number,
    { siteId, readingStrategy }: CoreReadOptions = {},
  ): Promise<CommentsAnswer & { comments: CoreComment[] }> {
    const site = await CoreSites.instance.getSite(siteId);
    const { comments, ...answer } = await site.read<CommentsAnswer>(
      'core_comment_get_comments',
      { ...toSiteItem(item), page },
      {
        cacheKey: `${cacheKey(item)}${page}`,
        ...(item.contextLevel === 'module' && { component: item.component, componentId: item.instanceId }),
        ...getReadingStrategyPreSets(readingStrategy),
      },
    );
    if (!comments) {
      throw new CoreError('Comments not found.');
    }
    return { comments, ...answer };
  }
}

export class CoreComments extends makeSingleton(CoreCommentsProvider) {}

function cacheKey(item: CoreCommentsItem): string {
  return `CoreComments:${commentsItemKey(item)}:`;
}
