import { DestroyRef, effect, inject, signal } from '@angular/core';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { AddonMessagesPlace, itemOf } from './messages-offline';

/** Setting of a site: what was typed and not sent, by conversation. */
const DRAFT = 'AddonMessagesDraft:';
/** Milliseconds after the last key until the device keeps it. */
const DELAY = 500;

/**
 * What is being written in a conversation. Whoever comes back, also after the app was closed, goes on with it. A field
 * of the page: it needs the injection context.
 */
export class AddonMessagesDraft {
  /** Bind the field to it. */
  readonly text = signal('');

  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private last = '';
  private timer?: ReturnType<typeof setTimeout>;
  /** What the site refused, and has come back. */
  private returned = '';

  constructor(private readonly where: () => AddonMessagesPlace) {
    effect(() => {
      const text = this.text();
      if (text !== this.last) {
        this.last = text;
        clearTimeout(this.timer);
        this.timer = setTimeout(() => void ignoreErrors(this.keep()), DELAY);
      }
    });
    inject(DestroyRef).onDestroy(() => this.timer && void ignoreErrors(this.keep()));
  }

  /** Who was quicker than the device goes on with their own words. */
  async restore(): Promise<void> {
    const site = await CoreSites.instance.getSite(this.siteId);
    const draft = await site.getLocalSiteConfig(DRAFT + itemOf(this.where()), '');
    this.text.update((text) => text || draft);
  }

  /** Doesn't wait for the next key. */
  async keep(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    const text = this.text();
    const name = DRAFT + itemOf(this.where());
    const site = await CoreSites.instance.getSite(this.siteId);
    await (text.trim() ? site.setLocalSiteConfig(name, text) : site.deleteSiteConfig(name));
  }

  /** The words are there again, before whatever was typed since. */
  giveBack(words: string): void {
    const text = this.text();
    const before = text.startsWith(this.returned) ? this.returned : '';
    const since = text.slice(before.length);
    this.returned = before + (before && '\n') + words;
    this.text.set(this.returned + (since.trim() && !since.startsWith('\n') ? '\n' : '') + since);
  }
}
