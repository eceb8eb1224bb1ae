import type { Type } from '@angular/core';
import type { CoreBlockHandler } from '@/core/block/services/block-delegate';

/** Their components arrive when the first block of their type is shown. */
export const blocks: readonly CoreBlockHandler[] = [
  block('MyOverview', async () => (await import('./my-overview/my-overview')).AddonBlockMyOverviewComponent),
  block('Timeline', async () => (await import('./timeline/timeline')).AddonBlockTimelineComponent),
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

function block(name: string, getComponent: () => Promise<Type<unknown>>): CoreBlockHandler {
  const blockName = name.toLowerCase();
  return {
    name: `AddonBlock${name}`,
    blockName,
    isEnabled: () => true,
    getDisplayData: async () => ({
      title: `addon.block_${blockName}.pluginname`,
      class: `addon-block-${blockName}`,
      component: await getComponent(),
    }),
  };
}
