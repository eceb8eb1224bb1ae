/** In localStorage, which can be read before the databases are open. Only a hint: they say who is signed in. */
const SIGNED_IN = 'CoreSignedIn';

export function noteSignedIn(isSignedIn: boolean): void {
  try {
    if (isSignedIn) {
      localStorage.setItem(SIGNED_IN, '1');
    } else {
      localStorage.removeItem(SIGNED_IN);
    }
  } catch {
    // Without storage, or with a full one, the next start takes a moment longer.
  }
}

/** Signed-in users see the main menu first: its code comes while the databases open, not after them. */
export function fetchFirstScreen(): void {
  try {
    if (!localStorage.getItem(SIGNED_IN)) {
      return;
    }
  } catch {
    return;
  }
  // What fails here is fetched again by the router, which tells the user.
  void Promise.allSettled([
    import('@/core/mainmenu/mainmenu.module'),
    import('@/core/mainmenu/pages/menu/menu'),
    import('@/core/mainmenu/pages/home/home'),
  ]);
}
