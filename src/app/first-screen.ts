/** In localStorage, which can be read before the databases are open. Only a hint: they say who is signed in. */
const STORE = 'CoreStartScreen';

const fetchMenu = () => [
  import('@/core/mainmenu/mainmenu.module'),
  import('@/core/mainmenu/pages/menu/menu'),
  import('@/core/mainmenu/pages/home/home'),
];

const SCREENS = {
  /** The menu, which begins with its home tab. */
  home: fetchMenu,
  menu: fetchMenu,
  sites: () => [import('@/core/login/pages/sites/sites')],
  site: () => [import('@/core/login/pages/site/site')],
};

type Screen = keyof typeof SCREENS;

let isHomeGuessed = false;

/**
 * What the last start opened is most probably wanted again. Its code arrives while the databases open; a wrong guess
 * costs nothing but the guess, and what fails here is fetched again by the router, which tells the user.
 */
export function fetchFirstScreen(): void {
  const screen = expectedScreen();
  if (screen === 'home' && location.href === document.baseURI) {
    // The address of the app alone leads there too, by one navigation more.
    isHomeGuessed = true;
    history.replaceState(history.state, '', 'home');
  }
  void Promise.allSettled<unknown>(SCREENS[screen]());
}

/** Whether this start was sent to the home tab without knowing who is signed in. Asked once. */
export function takeHomeGuess(): boolean {
  const guessed = isHomeGuessed;
  isHomeGuessed = false;
  return guessed;
}

/** Whether the main menu will most probably open. */
export function expectsMenu(): boolean {
  return SCREENS[expectedScreen()] === fetchMenu;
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
