import { DestroyRef, ElementRef, afterNextRender, inject } from '@angular/core';
import { Observable, Subscription, filter, fromEvent, merge } from 'rxjs';
import { CoreEvents } from '@/singletons/events';
import { Network } from '@/singletons/platform';

/** Raised on the page of a list when the page that was opened over it has closed. */
export const LIST_UNCOVERED = 'coreListUncovered';

/** Not at once: others take notice first that everything may have changed. */
const browserClosed = new Observable<void>((subscriber) => {
  const closed = CoreEvents.on(CoreEvents.IAB_EXIT, () => queueMicrotask(() => subscriber.next()));
  return () => closed.off();
});

/**
 * Calls back each time the user looks at a page again: what covered it has closed, its tab is chosen, or the app comes
 * back to the screen with it. Also when the network is back while the page is open: what it says about the site may be
 * old, or that there is none. Call it where the page, or something in it, is made.
 */
export function onReturnToPage(callback: () => void): void {
  let isCovered = false;
  listenToPage((page) =>
    merge(
      fromEvent(page, 'ionViewWillLeave').pipe(filter(() => !(isCovered = true))),
      fromEvent(page, 'ionViewWillEnter').pipe(filter(() => isCovered && !(isCovered = false))),
      fromEvent(page, LIST_UNCOVERED),
      merge(fromEvent(document, 'visibilitychange'), browserClosed, Network.instance.onConnect()).pipe(
        filter(() => !isCovered && document.visibilityState === 'visible'),
      ),
    ).subscribe(callback),
  );
}

/** For parts of a page that aren't the page itself: tells when it has become the visible one, and when it is covered. */
export function onPageVisits(entered: () => void, left: () => void): void {
  listenToPage((page) => {
    const subscription = fromEvent(page, 'ionViewDidEnter').subscribe(entered);
    subscription.add(fromEvent(page, 'ionViewDidLeave').subscribe(left));
    return subscription;
  });
}

function listenToPage(listen: (page: Element) => Subscription): void {
  const element = inject<ElementRef<HTMLElement>>(ElementRef, { optional: true })?.nativeElement;
  const destroyRef = inject(DestroyRef);
  if (!element) {
    return;
  }
  afterNextRender(() => {
    const page = element.closest?.('ion-router-outlet > *');
    if (page && !destroyRef.destroyed) {
      const subscription = listen(page);
      destroyRef.onDestroy(() => subscription.unsubscribe());
    }
  });
}
