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
  /** Words that are on their way. */
  private readonly held: string[] = [];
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
    this.held.push(words);
    void this.keep();
    return () => this.letGo(words);
  }

  /** The words are there again, before whatever was typed since. */
  giveBack(words: string): void {
    const text = this.text();
    const before = text.startsWith(this.returned) ? this.returned : '';
    const since = text.slice(before.length);
    this.returned = before + (before && '\n') + words;
    this.text.set(this.returned + (since.trim() && !since.startsWith('\n') ? '\n' : '') + since);
    this.letGo(words);
  }

  private letGo(words: string): void {
    const place = this.held.indexOf(words);
    if (place >= 0) {
      this.held.splice(place, 1);
      void this.keep();
    }
  }

  /** Completes when the device has the text. */
  async keep(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    const text = [...this.held, this.text()].filter((words) => words.trim()).join('\n');
    const name = this.name();
    if (text === this.kept.text && (!text || name === this.kept.name)) {
      return;
    }
    this.kept = { name, text };
    if (this.site) {
      await ignoreErrors(text ? this.site.setLocalSiteConfig(name, text) : this.site.deleteSiteConfig(name));
    }
  }
}
