import { effect, signal } from '@angular/core';
import { CoreTypedText } from './typed-text';

/**
 * What stands in a form and isn't saved. Should the app be closed in the middle, the form starts with it the next time.
 * A field of the page: it needs the injection context.
 */
export class CoreUnsavedFields<Fields extends object> {
  private readonly kept: CoreTypedText;
  private readonly isOpen = signal(false);

  /**
   * @param name Tells the form from all others of the site.
   * @param fields Nothing while there is nothing to lose. Follows the signals in it.
   */
  constructor(
    name: () => string,
    private readonly fields: () => Fields | undefined,
  ) {
    this.kept = new CoreTypedText(name);
    effect(() => {
      if (this.isOpen()) {
        this.follow();
      }
    });
  }

  /** Call it when the form has its first values. Gives what was left in it. */
  async restore(): Promise<Fields | undefined> {
    await this.kept.restore();
    this.isOpen.set(true);
    const text = this.kept.text();
    return text ? (JSON.parse(text) as Fields) : undefined;
  }

  /** It is saved, or the user has given it up. */
  end(): void {
    this.isOpen.set(false);
    this.kept.text.set('');
    void this.kept.keep();
  }

  /** As long as the outbox has what stands in the form. */
  pause(): void {
    this.end();
  }

  /** The form goes on. Completes when the device has what is in it. */
  async resume(): Promise<void> {
    this.follow();
    this.isOpen.set(true);
    await this.kept.keep();
  }

  private follow(): void {
    const unsaved = this.fields();
    this.kept.text.set(unsaved ? JSON.stringify(unsaved) : '');
  }
}
