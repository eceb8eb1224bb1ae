import { Injectable } from '@angular/core';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreCourseBlock } from './block-delegate';

const BLOCKS = 'core_block_get_course_blocks';

/** Which blocks a site has placed where. */
@Injectable({ providedIn: 'root' })
export class CoreBlockHelperProvider {
  /** Those beside a course, or on the home page of the site. None where the site doesn't want them in the client. */
  async getCourseBlocks(courseId: number, options: CoreReadOptions = {}): Promise<CoreCourseBlock[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const setting = courseId === site.getSiteHomeId() ? 'NoDelegate_SiteBlocks' : 'NoDelegate_CourseBlocks';
    if (!site.wsAvailable(BLOCKS) || site.isFeatureDisabled(setting)) {
      return [];
    }
    const { blocks } = await site.read<{ blocks: CoreCourseBlock[] }>(
      BLOCKS,
      { courseid: courseId, returncontents: true },
      getReadingStrategyPreSets(options.readingStrategy),
    );
    return blocks.map(shownUnlessHidden);
  }
}

export class CoreBlockHelper extends makeSingleton(CoreBlockHelperProvider) {}

/** Some sites don't say of a block that it can be seen. */
export function shownUnlessHidden(block: CoreCourseBlock): CoreCourseBlock {
  return { ...block, visible: block.visible ?? true };
}
