import { CoreSites } from '@/singletons/companions';

/** What the user has chosen in a block, by name. */
export type BlockChoices = Readonly<Record<string, string>>;

/** As the user left it, on this device. */
export async function readChoices(blockName: string, defaults: BlockChoices): Promise<BlockChoices> {
  const stored = await CoreSites.instance.getCurrentSite()?.getLocalSiteConfig<string>(settingOf(blockName), '');
  return { ...defaults, ...Object.fromEntries(new URLSearchParams(stored)) };
}

export async function storeChoices(blockName: string, choices: BlockChoices): Promise<void> {
  const stored = new URLSearchParams(choices).toString();
  await CoreSites.instance.getCurrentSite()?.setLocalSiteConfig(settingOf(blockName), stored);
}

function settingOf(blockName: string): string {
  return `AddonBlock_${blockName}`;
}
