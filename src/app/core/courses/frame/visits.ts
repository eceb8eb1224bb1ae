import { Signal, effect, signal, untracked } from '@angular/core';
import { onPageVisits } from '@/services/page-returns';
import type { CoreCourseModuleScreen } from './resource-frame';

/**
 * Tells the screen of an activity when its page becomes the visible one, and when that is covered. The screen may come
 * after the page. Call it where the host of the screen is made.
 *
 * @param isVisible Whether the page is on the screen already.
 */
export function tellVisits(screen: Signal<CoreCourseModuleScreen | undefined>, isVisible = false): void {
  const visible = signal(isVisible);
  onPageVisits(
    () => visible.set(true),
    () => {
      visible.set(false);
      screen()?.pageLeft?.();
    },
  );
  effect(() => {
    const shown = visible() ? screen() : undefined;
    untracked(() => shown?.pageEntered?.());
  });
}
