import type { Type } from '@angular/core';
import type { CoreBlockHandler } from '@/core/block/services/block-delegate';

/** Their components arrive when the first block of their type is shown. */
export const blocks: readonly CoreBlockHandler[] = [
  block('MyOverview', async () => (await import('./my-overview/my-overview')).AddonBlockMyOverviewComponent),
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
