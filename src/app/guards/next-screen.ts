/** Whether somebody was signed in when the client started last. */
const SIGNED_IN = 'CoreStartSignedIn';

/**
 * What the last start opened is most probably wanted again. Its code arrives while the databases open; a wrong guess
 * costs nothing but the guess.
 */
export function fetchNextScreen(): void {
  const screens = wasSignedIn()
    ? [
        import('@/core/mainmenu/mainmenu.module'),
        import('@/core/mainmenu/pages/menu/menu'),
        import('@/core/mainmenu/pages/home/home'),
      ]
    : [
        import('@/core/login/pages/init/init'),
        import('@/core/login/pages/sites/sites'),
        import('@/core/login/pages/site/site'),
      ];
  void Promise.allSettled(screens);
}

export function rememberNextScreen(signedIn: boolean): void {
  try {
    localStorage.setItem(SIGNED_IN, signedIn ? '1' : '0');
  } catch {
    // A window without storage guesses.
  }
}

function wasSignedIn(): boolean {
  try {
    return localStorage.getItem(SIGNED_IN) === '1';
  } catch {
    return false;
  }
}
