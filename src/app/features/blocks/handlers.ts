import type { Type } from '@angular/core';
import type { CoreBlockHandler } from '@/core/block/services/block-delegate';
import { CoreSites } from '@/singletons/companions';
import { BlockChoices, readChoices } from './choices';

/** Their components arrive when the first block of their type is shown. */
export const blocks: readonly CoreBlockHandler[] = [
  block('MyOverview', async () => (await import('./my-overview/my-overview')).AddonBlockMyOverviewComponent, {
    filter: 'all',
    sort: 'lastaccess',
  }),
  block(
    'Timeline',
    async () => (await import('./timeline/timeline')).AddonBlockTimelineComponent,
    { filter: 'all', sort: 'sortbydates' },
    'core_calendar_get_action_events_by_timesort',
  ),
  block(
    'RecentlyAccessedCourses',
    async () => (await import('./courses/recent-courses')).AddonBlockRecentlyAccessedCoursesComponent,
  ),
  block('StarredCourses', async () => (await import('./courses/starred-courses')).AddonBlockStarredCoursesComponent),
  block(
    'RecentlyAccessedItems',
    async () => (await import('./recent-items/recent-items')).AddonBlockRecentlyAccessedItemsComponent,
  ),
  block('SiteMainMenu', async () => (await import('./site-main-menu/site-main-menu')).AddonBlockSiteMainMenuComponent),
  block(
    'ActivityModules',
    async () => (await import('./activity-modules/activity-modules')).AddonBlockActivityModulesComponent,
  ),
];

/**
 * @param choices What the user can choose in the block, with the first choice of each. It remembers the last one.
 * @param needed The function of the site without which it has nothing to show.
 */
function block(
  name: string,
  getComponent: () => Promise<Type<unknown>>,
  choices?: BlockChoices,
  needed?: string,
): CoreBlockHandler {
  const blockName = name.toLowerCase();
  let component: Type<unknown> | undefined;
  return {
    name: `AddonBlock${name}`,
    blockName,
    isEnabled: () => !needed || CoreSites.instance.wsAvailableInCurrentSite(needed),
    getDisplayData: async () => {
      const [chosen] = await Promise.all([
        choices && readChoices(blockName, choices),
        (async () => (component ??= await getComponent()))(),
      ]);
      return {
        title: `addon.block_${blockName}.pluginname`,
        class: `addon-block-${blockName}`,
        component: component!,
        componentData: { choices: chosen },
      };
    },
  };
}
