/*
 * Reads the dashboard's blocks from a site that is looked up anew on each call, so the service
 * keeps no state and its methods can be called in any order.
 */
import { Injectable } from '@angular/core';
import { shownUnlessHidden } from '@/core/block/services/block-helper';
import type { CoreCourseBlock } from '@/core/block/services/block-delegate';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

const BLOCKS = 'core_block_get_dashboard_blocks';

/** What the site puts on the dashboard of the user. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesDashboardProvider {
  /**
   * Looks only at the web service: this can be true while `getDashboardBlocks` gives an empty
   * list, because the feature is switched off.
   */
  async isAvailable(siteId?: string): Promise<boolean> {
    return (await CoreSites.instance.getSite(siteId)).wsAvailable(BLOCKS);
  }

  /** None where the site doesn't want its blocks in the client. */
  async getDashboardBlocks(options: CoreReadOptions = {}): Promise<CoreCourseBlock[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    if (!site.wsAvailable(BLOCKS) || site.isFeatureDisabled('NoDelegate_SiteBlocks')) {
      return [];
    }
    // A failed read isn't caught here, so callers can tell it from an empty dashboard.
    const { blocks } = await site.read<{ blocks: CoreCourseBlock[] }>(
      BLOCKS,
      { returncontents: true },
      getReadingStrategyPreSets(options.readingStrategy),
    );
    // One entry for each block, in the site's order: hidden ones aren't dropped here.
    return blocks.map(shownUnlessHidden);
  }
}

export class CoreCoursesDashboard extends makeSingleton(CoreCoursesDashboardProvider) {}
