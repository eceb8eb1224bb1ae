import { DestroyRef, Signal, inject, signal } from '@angular/core';

/** Whether the window is as the query says, also after it was turned or resized. For what styles alone can't do. */
export function matchesMedia(query: string): Signal<boolean> {
  const media = matchMedia(query);
  const matches = signal(media.matches);
  const changed = (): void => matches.set(media.matches);
  media.addEventListener('change', changed);
  inject(DestroyRef).onDestroy(() => media.removeEventListener('change', changed));
  return matches;
}
