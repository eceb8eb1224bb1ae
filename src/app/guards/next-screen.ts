import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';

/** What the client opened when it started last. */
const STORE = 'CoreStartScreen';

/** Where the menu begins, in each account. */
const FIRST_TAB = 'CoreFirstTab';

const SCREENS = {
  menu: () => [
    import('@/core/mainmenu/mainmenu.module'),
    import('@/core/mainmenu/pages/menu/menu'),
    import('@/core/mainmenu/pages/home/home'),
  ],
  sites: () => [import('@/core/login/pages/sites/sites')],
  site: () => [import('@/core/login/pages/site/site')],
};

type Screen = keyof typeof SCREENS;

/**
 * What the last start opened is most probably wanted again. Its code arrives while the databases open; a wrong guess
 * costs nothing but the guess.
 */
export function fetchNextScreen(): void {
  void Promise.allSettled<unknown>(SCREENS[lastScreen()]());
}

export function rememberNextScreen(screen: Screen): void {
  try {
    localStorage.setItem(STORE, screen);
  } catch {
    // A window without storage guesses.
  }
}

export function rememberFirstTab(page: string): void {
  const site = CoreSites.instance.getCurrentSite();
  void ignoreErrors(Promise.resolve(site?.setLocalSiteConfig(FIRST_TAB, page)));
}

/** Whether the home tab is most probably the first one again. Only the menu itself knows, once it has its tabs. */
export async function beginsAtHome(): Promise<boolean> {
  const site = CoreSites.instance.getCurrentSite();
  return (
    !site?.isFeatureDisabled('CoreMainMenuDelegate_CoreHome') &&
    (await site?.getLocalSiteConfig<string>(FIRST_TAB, '')) === 'home'
  );
}

function lastScreen(): Screen {
  try {
    const stored = localStorage.getItem(STORE) ?? '';
    return Object.hasOwn(SCREENS, stored) ? (stored as Screen) : 'site';
  } catch {
    return 'site';
  }
}
