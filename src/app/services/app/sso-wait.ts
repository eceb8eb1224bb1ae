const LIMIT = 10000;

/** Lets requests wait while a sign-on in the browser is being completed. */
export class CoreSSOWait {
  private pending?: PromiseWithResolvers<void>;

  get isOngoing(): boolean {
    return !!this.pending;
  }

  start(): void {
    const wait = Promise.withResolvers<void>();
    const earlier = this.pending;
    this.pending = wait;

    const timer = setTimeout(() => this.release(wait), LIMIT);
    void wait.promise.then(() => {
      clearTimeout(timer);
      // Those who wait for an earlier sign-on that this one replaced.
      earlier?.resolve();
    });
  }

  finish(): void {
    if (this.pending) {
      this.release(this.pending);
    }
  }

  async wait(): Promise<void> {
    await this.pending?.promise;
  }

  private release(wait: PromiseWithResolvers<void>): void {
    wait.resolve();
    if (this.pending === wait) {
      this.pending = undefined;
    }
  }
}
