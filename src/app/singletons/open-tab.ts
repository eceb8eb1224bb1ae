/**
 * `window.open`. While it works, Chromium forgets to say which animations without length have ended. What waits for them,
 * such as the loading overlay of people who want less motion, would stay on the screen for ever.
 */
export function openTab(...args: Parameters<typeof window.open>): Window | null {
  const opened = window.open(...args);
  document
    .getAnimations()
    .filter(({ playState }) => playState === 'finished')
    .forEach((animation) => animation.dispatchEvent(new Event('finish')));
  return opened;
}
