import { Signal, computed, signal } from '@angular/core';

/**
 * What the user wants to see of an activity: an order, a search, the part of a group. Each content that is read carries
 * the choice that it answers, so the screen can tell whether it shows what is wanted.
 */
export class CoreContentChoice<Choice extends object> {
  private readonly made = signal<Choice | undefined>(undefined, { equal: isSame });
  readonly wanted = computed(() => this.made() ?? this.first());
  /** What is on the screen answers an earlier choice. */
  readonly isPending = computed(() => !!this.content() && this.content()?.choice !== this.wanted());

  /**
   * @param first What the screen opens with. The same object each time, until it changes.
   * @param content What is shown.
   * @param show Reads what is wanted.
   */
  constructor(
    private readonly first: Signal<Choice>,
    private readonly content: Signal<{ choice: Choice } | undefined>,
    private readonly show: () => Promise<void>,
  ) {}

  async make(choice: Choice): Promise<void> {
    this.made.set(choice);
    const wanted = this.wanted();
    await this.show();
    if (this.isPending() && this.wanted() === wanted) {
      // It couldn't be read: what was there before stays.
      this.made.set(this.content()?.choice);
    }
  }
}

function isSame(a: object | undefined, b: object | undefined): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}
