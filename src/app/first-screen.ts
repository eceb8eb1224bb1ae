/** In localStorage, which can be read before the databases are open. Only a hint: they say who is signed in. */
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
 * costs nothing but the guess, and what fails here is fetched again by the router, which tells the user.
 */
export function fetchFirstScreen(): void {
  void Promise.allSettled<unknown>(SCREENS[expectedScreen()]());
}

export function noteFirstScreen(screen: Screen): void {
  try {
    localStorage.setItem(STORE, screen);
  } catch {
    // A window without storage, or with a full one, guesses.
  }
}

function expectedScreen(): Screen {
  try {
    const stored = localStorage.getItem(STORE) ?? '';
    return Object.hasOwn(SCREENS, stored) ? (stored as Screen) : 'site';
  } catch {
    return 'site';
  }
}
