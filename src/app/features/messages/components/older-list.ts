import { Directive, inject, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import type { CoreScreenData } from '@/services/sites/screen-data';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { AddonMessagesProvider } from '../services/messages';
import type { AddonMessagesSplitViewLoadData } from '../services/messages-records';

/** A list of the index of older sites. It doesn't open conversations itself: it asks the page around it. */
@Directive()
export abstract class AddonMessagesOlderList {
  abstract readonly list: CoreScreenData<unknown>;

  protected readonly searchingFor = signal('');
  private readonly panes = inject(CoreSplitViewComponent);

  /** For the page around it, which is what is pulled. */
  async refreshData({ target }: RefresherCustomEvent): Promise<void> {
    await this.list.reload();
    void target.complete();
  }

  protected isOpen(userId: number): boolean {
    return this.panes.isOpen('AddonMessagesDiscussionPage', { userId });
  }

  protected gotoDiscussion(userId: number, message?: number): void {
    const data: AddonMessagesSplitViewLoadData = { discussion: userId, message };
    CoreEvents.trigger(AddonMessagesProvider.SPLIT_VIEW_LOAD_EVENT, data, CoreSites.instance.getCurrentSiteId());
  }

  /** Takes nothing away when it fails. */
  protected async searchFor(text: string): Promise<void> {
    this.searchingFor.set(text);
    await this.list.reload();
  }

  protected clearSearch(): void {
    this.searchingFor.set('');
    this.list.clear();
    void this.list.open();
  }
}
