import { DestroyRef, effect, inject, signal } from '@angular/core';
import { fromEvent, merge } from 'rxjs';
import { CoreSites } from '@/singletons/companions';
import { ignoreErrors } from '../utils/utils/promises';

/** Milliseconds after a key until the device has the text. */
const DELAY = 500;

/**
 * What is typed into a bar and not sent. Whoever comes back goes on with it, also after the app was closed or the
 * session had ended. A field of the page: it needs the injection context.
 */
export class CoreTypedText {
  /** Bind the bar to it. */
  readonly text = signal('');

  private readonly site = CoreSites.instance.getCurrentSite();
  private kept = { name: '', text: '' };
  private timer?: ReturnType<typeof setTimeout>;
  private held = 0;
  /** What has come back. */
  private returned = '';

  /** @param name Tells the place from all others of the site. */
  constructor(private readonly name: () => string) {
    effect(() => {
      this.text();
      this.timer ??= setTimeout(() => void this.keep(), DELAY);
    });
    // There may be no other moment before the app ends.
    const leave = (): void => void this.keep();
    const moments = merge(fromEvent(document, 'visibilitychange'), fromEvent(window, 'pagehide')).subscribe(leave);
    inject(DestroyRef).onDestroy(() => {
      moments.unsubscribe();
      leave();
    });
  }

  /** Who was quicker than the device goes on with their own words. */
  async restore(): Promise<void> {
    const name = this.name();
    const text = (this.site && (await ignoreErrors(this.site.getLocalSiteConfig(name, '')))) || '';
    this.kept = { name, text };
    this.text.update((typed) => typed || text);
  }

  /**
   * These words are on their way. Until the site or the device has them, what is kept here is all that a crash would
   * leave.
   *
   * @returns To be called when they have arrived, or are given back.
   */
  hold(words: string): () => void {
    if (!this.held++) {
      void this.store({ name: this.name(), text: words });
    }
    let isOver = false;
    return () => {
      if (!isOver) {
        isOver = true;
        this.held--;
        void this.keep();
      }
    };
  }

  /** The words are there again, before whatever was typed since. */
  giveBack(words: string): void {
    const text = this.text();
    const before = text.startsWith(this.returned) ? this.returned : '';
    const since = text.slice(before.length);
    this.returned = before + (before && '\n') + words;
    this.text.set(this.returned + (since.trim() && !since.startsWith('\n') ? '\n' : '') + since);
  }

  private async keep(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    const now = { name: this.name(), text: this.text().trim() && this.text() };
    const isKept = now.text === this.kept.text && (!now.text || now.name === this.kept.name);
    if (this.held || isKept) {
      return;
    }
    await this.store(now);
  }

  private async store(now: { name: string; text: string }): Promise<void> {
    this.kept = now;
    if (this.site) {
      await ignoreErrors(
        now.text ? this.site.setLocalSiteConfig(now.name, now.text) : this.site.deleteSiteConfig(now.name),
      );
    }
  }
}
