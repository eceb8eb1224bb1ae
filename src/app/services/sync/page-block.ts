import { DestroyRef, type ElementRef, inject } from '@angular/core';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { draftsAreKept } from '@/services/unsaved/drafts';
import type { CoreFormActionData } from '@/services/utils/dom/forms';
import { CoreApp, CoreSites, CoreSync } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import type { CoreFeatureSync } from './feature-sync';

/** What a form keeps in case the app is closed. */
export interface CoreUnsavedWork {
  /** The outbox has it: it would be offered as if it had never been sent. */
  pause(): void;
  /** The form has it alone again. Completes when the device has it. */
  resume(): Promise<void>;
}

/** The form whose work is saved: see `formIn` of `CoreSyncPageBlock`. */
export interface CoreSavedForm {
  readonly isClosed: boolean;
  /** The outbox has what stands in the form. */
  release(): void;
  /** The site has refused it, and the form goes on. Called before the outbox forgets it. */
  resume(): void | Promise<void>;
}

let pages = 0;

/**
 * A page's own block on what it edits or plays; make it as a field of the page. It ends with the page, also when that
 * is closed while it still loads, and leaves the blocks of other pages on the same item alone.
 */
export class CoreSyncPageBlock {
  private readonly destroyRef = inject(DestroyRef);
  private readonly operation = `page-${++pages}`;
  /** A slow load may end when another site is open. */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly items: { component: string; id: string | number }[] = [];
  private readonly saving = new Set<Promise<unknown>>();

  constructor() {
    this.destroyRef.onDestroy(() => void this.releaseWhenSaved());
  }

  /**
   * Keeps an item from being synchronised, and completes when a synchronisation that already runs has ended: read what
   * will be edited after this, not before.
   */
  async take(component: string, id: string | number): Promise<void> {
    if (!this.destroyRef.destroyed) {
      this.items.push({ component, id });
      CoreSync.instance.blockOperation(component, id, this.operation, this.siteId);
    }
    await CoreSync.instance.waitForSync(component, id, this.siteId);
  }

  /**
   * The same for a form that shows what an item is like, with what waits for it: that is sent first where it can be. It
   * may have been saved just as the session ended, and whoever signs in again finds this form, and takes it for sent.
   */
  async takeSent(sync: CoreFeatureSync, id: string | number): Promise<void> {
    if (CoreApp.instance.isOnline() && !this.destroyRef.destroyed) {
      await ignoreErrors(sync.syncIfNeeded(id, this.siteId));
    }
    await this.take(sync.component, id);
  }

  get isClosed(): boolean {
    return this.destroyRef.destroyed;
  }

  /** The device has what is being saved: nothing is lost when the page closes now, should the session end for example. */
  get isKept(): boolean {
    return this.saving.size > 0 && !this.items.length;
  }

  /**
   * The form for which `CoreOutboxSync.save` is called. Unless the site refuses, nothing of it is a draft any more: neither
   * what its editors and lists of files keep, nor what else is named here.
   */
  formIn(element: ElementRef<HTMLElement> | undefined, ...unsaved: readonly CoreUnsavedWork[]): CoreSavedForm {
    const isClosed = (): boolean => this.isClosed;
    const tell = (action: CoreFormActionData['action']): void => {
      if (element) {
        const data: CoreFormActionData = { action, form: element.nativeElement };
        CoreEvents.trigger(CoreEvents.FORM_ACTION, data, this.siteId);
      }
    };
    return {
      get isClosed() {
        return isClosed();
      },
      release: () => {
        this.release();
        tell('store');
        unsaved.forEach((one) => one.pause());
      },
      resume: async () => {
        tell('return');
        await Promise.all([draftsAreKept(), ...unsaved.map((one) => one.resume())]);
      },
    };
  }

  /** For a page that stays open when its item is done, such as an emptied form. */
  release(): void {
    for (const { component, id } of this.items.splice(0)) {
      CoreSync.instance.unblockOperation(component, id, this.operation, this.siteId);
    }
  }

  /** Holds the block until this work has ended, also when the page is closed before: half of it must not be sent. */
  async hold<T>(work: Promise<T>): Promise<T> {
    this.saving.add(work);
    try {
      return await work;
    } finally {
      this.saving.delete(work);
    }
  }

  private async releaseWhenSaved(): Promise<void> {
    while (this.saving.size) {
      await Promise.allSettled(this.saving);
    }
    this.release();
  }
}
