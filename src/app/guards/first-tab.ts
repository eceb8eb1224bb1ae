import { noteFirstScreen } from '@/first-screen';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';

/** Where the menu begins, in each account. */
const FIRST_TAB = 'CoreFirstTab';

export async function rememberFirstTab(page: string): Promise<void> {
  const site = CoreSites.instance.getCurrentSite();
  noteFirstScreen(page === 'home' ? 'home' : 'menu');
  // Hardly ever another one, and what a start writes holds up what its screens read.
  if (site && (await ignoreErrors(site.getLocalSiteConfig(FIRST_TAB, ''))) !== page) {
    await ignoreErrors(site.setLocalSiteConfig(FIRST_TAB, page));
  }
}

/** Whether the home tab is most probably the first one again. Only the menu itself knows, once it has its tabs. */
export async function beginsAtHome(): Promise<boolean> {
  const site = CoreSites.instance.getCurrentSite();
  return (
    !site?.isFeatureDisabled('CoreMainMenuDelegate_CoreHome') &&
    (await site?.getLocalSiteConfig<string>(FIRST_TAB, '')) === 'home'
  );
}
