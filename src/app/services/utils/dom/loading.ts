import { wait } from '@/services/utils/utils/promises';

/** Work that ends within this time shows no overlay: it would only flash. */
const DELAY_MS = 40;

/**
 * Keeps taps and the Enter key from the page at once: on a slow device the overlay comes later than a second tap, and
 * that would send everything again. Gives the way to let them through.
 */
export function holdInput(): () => void {
  const shield = document.createElement('div');
  // Over all dialogs, under the loading overlays.
  shield.style.cssText = 'position: fixed; inset: 0; z-index: 40000';
  document.body.append(shield);

  const holding = new AbortController();
  const hold = (event: KeyboardEvent): void => {
    if (event.key === 'Enter') {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  };
  window.addEventListener('keydown', hold, { capture: true, signal: holding.signal });
  return () => {
    shield.remove();
    holding.abort();
  };
}

/** A loading overlay that appears only if the work that it covers is still going on after a moment. */
export class CoreDelayedLoadingElement {
  isPresented = false;
  isDismissed = false;

  /**
   * @param letThrough Ends what `holdInput` began.
   * @param loading Missing where none could be made: the work goes on without it.
   */
  constructor(
    protected readonly letThrough: () => void,
    readonly loading?: HTMLIonLoadingElement,
  ) {}

  async present(): Promise<void> {
    await wait(DELAY_MS);
    if (!this.isDismissed) {
      this.isPresented = true;
      await this.loading?.present();
    }
  }

  /** Call it when the work has ended, well or not. */
  async dismiss(data?: unknown, role?: string): Promise<boolean> {
    const showing = this.isPresented && !this.isDismissed;
    this.isDismissed = true;
    this.letThrough();
    if (!this.isPresented) {
      // It waits in the page, and only showing it would take it away.
      this.loading?.remove();
    }
    return showing && this.loading ? this.loading.dismiss(data, role) : true;
  }
}
