/** When the app was loaded again by itself. */
const STORE = 'CoreStartedAgain';
/** Should the second try fail as well, a third one would too. */
const ONCE_IN_MS = 60_000;

/** Loads the app anew when its first screen couldn't be opened: a piece of code that got lost would end the start. */
export function startAgain(): void {
  try {
    const last = Number(sessionStorage.getItem(STORE));
    if (Date.now() - last > ONCE_IN_MS) {
      sessionStorage.setItem(STORE, String(Date.now()));
      location.reload();
    }
  } catch {
    // Without storage it could go on for ever.
  }
}
