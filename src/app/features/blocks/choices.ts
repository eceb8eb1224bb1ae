import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';

/** What the user has chosen in a block, by name. */
export type BlockChoices = Readonly<Record<string, string>>;

/** Nothing of a block can be drawn without them, so they are read from the device once. */
const read = new Map<string, string | Promise<string>>();
CoreEvents.on(CoreEvents.LOGOUT, forgetChoices);

export function forgetChoices(): void {
  read.clear();
}

/** As the user left it, on this device. */
export async function readChoices(blockName: string, defaults: BlockChoices): Promise<BlockChoices> {
  const setting = settingOf(blockName);
  if (!read.has(setting)) {
    read.set(setting, CoreSites.instance.getCurrentSite()?.getLocalSiteConfig<string>(setting, '') ?? '');
  }
  return { ...defaults, ...Object.fromEntries(new URLSearchParams(await read.get(setting))) };
}

export async function storeChoices(blockName: string, choices: BlockChoices): Promise<void> {
  const stored = new URLSearchParams(choices).toString();
  read.set(settingOf(blockName), stored);
  await CoreSites.instance.getCurrentSite()?.setLocalSiteConfig(settingOf(blockName), stored);
}

function settingOf(blockName: string): string {
  return `AddonBlock_${blockName}`;
}
