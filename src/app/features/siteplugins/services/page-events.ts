import { DestroyRef, ElementRef, afterNextRender, inject } from '@angular/core';
import { askBeforeLeaving } from '@/services/leave-checks';

const EVENTS = ['ionViewWillEnter', 'ionViewDidEnter', 'ionViewWillLeave', 'ionViewDidLeave'] as const;

/** Asked before the page closes: false, or a promise that fails, keeps it open. */
export const LEAVE_CHECK = 'ionViewCanLeave';

/** What hears of the page around it. */
export interface PageListener {
  callComponentFunction(name: string): unknown;
  hasComponentFunction(name: string): boolean;
}

/**
 * Tells the component of a plugin what happens to the page that it stands in, by functions of these names. Call it where
 * the page, or the screen inside it, is made.
 *
 * @returns What to call once the component is there: it may come after the page has opened.
 */
export function followPage(getListener: () => PageListener | undefined): () => void {
  const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const destroyRef = inject(DestroyRef);
  const tell = (name: string): unknown => getListener()?.callComponentFunction(name);
  let entered: readonly string[] = [];

  const hear = ({ type }: Event): void => {
    entered = type.endsWith('Enter') ? [...entered, type] : [];
    tell(type);
  };
  afterNextRender(() => {
    const page = element.closest('.ion-page');
    EVENTS.forEach((name) => page?.addEventListener(name, hear));
    destroyRef.onDestroy(() => EVENTS.forEach((name) => page?.removeEventListener(name, hear)));
  });
  destroyRef.onDestroy(() => tell('ionViewWillUnload'));

  askBeforeLeaving({
    hasChanges: () => !!getListener()?.hasComponentFunction(LEAVE_CHECK),
    canLeave: () => tell(LEAVE_CHECK),
  });
  return () => entered.forEach(tell);
}
