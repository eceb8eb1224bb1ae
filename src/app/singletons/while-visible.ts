import { CoreApp } from './companions';
import { Network } from './platform';

/**
 * Does something again and again for as long as somebody can see the app and it has a network, and at once when either
 * comes back. Everybody who waits equally long does it in the same moment: their requests travel together.
 *
 * @param interval In milliseconds.
 * @param work Its failures don't matter: it is done again. It never overlaps itself.
 * @returns Ends it.
 */
export function whileVisible(interval: number, work: () => unknown): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let last = performance.now();
  let isWorking = false;
  let hasEnded = false;

  const wait = (): void => {
    clearTimeout(timer);
    if (!hasEnded && !document.hidden) {
      timer = setTimeout(() => void run(), interval - (performance.now() % interval));
    }
  };
  const run = async (): Promise<void> => {
    if (isWorking) {
      return;
    }
    if (CoreApp.instance.isOnline()) {
      isWorking = true;
      last = performance.now();
      try {
        await work();
      } catch {
        // Another time.
      }
      isWorking = false;
    }
    wait();
  };
  /** Who looks away for a moment only has missed nothing. */
  const resume = (): void => {
    if (!document.hidden && performance.now() - last >= interval) {
      void run();
    } else {
      wait();
    }
  };

  document.addEventListener('visibilitychange', resume);
  const network = Network.instance.onChange().subscribe(resume);
  wait();
  return () => {
    hasEnded = true;
    clearTimeout(timer);
    network.unsubscribe();
    document.removeEventListener('visibilitychange', resume);
  };
}
