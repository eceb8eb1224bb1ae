/** What the client opened when it started last. */
const STORE = 'CoreStartScreen';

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

function lastScreen(): Screen {
  try {
    const stored = localStorage.getItem(STORE) ?? '';
    return Object.hasOwn(SCREENS, stored) ? (stored as Screen) : 'site';
  } catch {
    return 'site';
  }
}
