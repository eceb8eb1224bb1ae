import { wait } from '@/services/utils/utils/promises';

/** Work that ends within this time shows no overlay: it would only flash. */
const DELAY_MS = 40;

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
