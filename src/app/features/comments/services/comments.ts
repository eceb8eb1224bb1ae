import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreSite } from '@/classes/site';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

const ROOT_CACHE_KEY = 'zkComments:';

/** What is commented on. */
export interface CoreCommentsItem {
  contextLevel: string;
  instanceId: number;
  component: string;
  itemId: number;
  area?: string;
}

interface CommentsAnswer {
  comments?: unknown[];
  /** Of all pages; missing on old sites. */
  count?: number;
  /** How many a page holds. */
  perpage?: number;
}

/** How many comments a page holds where the site doesn't say. */
const PAGE_SIZE = 15;

/** Comments on entries, submissions and posts. */
@Injectable({ providedIn: 'root' })
export class CoreCommentsProvider {
  /** Whether the current site lets the app show comments. */
  areCommentsAvailable(): boolean {
    const site = CoreSites.instance.getCurrentSite();
    return !!site && !site.isFeatureDisabled('NoDelegate_CoreComments') && site.canUseAdvancedFeature('usecomments');
  }

  /** The number to show; with a plus where there are more than the site tells. */
  async getCommentsCount(item: CoreCommentsItem, siteId?: string): Promise<string> {
    const site = await CoreSites.instance.getSite(siteId);
    const {
      comments,
      count,
      perpage = PAGE_SIZE,
    } = await site.read<CommentsAnswer>(
      'core_comment_get_comments',
      {
        contextlevel: item.contextLevel,
        instanceid: item.instanceId,
        component: item.component,
        itemid: item.itemId,
        area: item.area ?? '',
        page: 0,
      },
      { cacheKey: cacheKey(item), updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
    );
    if (!comments) {
      throw new CoreError('Comments not found.');
    }
    return typeof count === 'number' ? String(count) : `${comments.length}${comments.length >= perpage ? '+' : ''}`;
  }

  async invalidateCommentsData(item: CoreCommentsItem, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.invalidateWsCacheForKey(cacheKey(item));
  }
}

export class CoreComments extends makeSingleton(CoreCommentsProvider) {}

function cacheKey({ contextLevel, instanceId, component, itemId, area }: CoreCommentsItem): string {
  return `${ROOT_CACHE_KEY}comments:${contextLevel}:${instanceId}:${component}:${itemId}:${area ?? ''}:0`;
}
