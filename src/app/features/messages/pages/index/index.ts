/*
 * Shows discussions and contacts as two tabs beside a details pane, where the chosen discussion
 * opens. An event can ask for a discussion as well, and is followed only if this page is visible.
 * While the page is in view it polls for unread messages; entering starts the timer, and leaving
 * or destruction stops it.
 */
import { Component, DestroyRef, ElementRef, computed, inject, signal, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { listenToSite } from '@/singletons/events';
import { whileVisible } from '@/singletons/while-visible';
import { AddonMessagesContactsComponent } from '../../components/contacts/contacts';
import { AddonMessagesDiscussionsComponent } from '../../components/discussions/discussions';
import { AddonMessagesProvider } from '../../services/messages';
import type { AddonMessagesSplitViewLoadData } from '../../services/messages-records';
import { AddonMessagesUnread } from '../../services/unread';

/** Messages on sites without conversations: whom the user has talked with, and the contacts. */
@Component({
  selector: 'page-addon-messages-index',
  imports: [
    AddonMessagesContactsComponent,
    AddonMessagesDiscussionsComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    CoreTabComponent,
    CoreTabsComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './index.html',
})
export class AddonMessagesIndexPage {
  protected readonly tab = signal<'discussions' | 'contacts'>('discussions');
  private readonly discussions = viewChild(AddonMessagesDiscussionsComponent);
  private readonly contacts = viewChild(AddonMessagesContactsComponent);
  /** The list that is to be seen. */
  protected readonly open = computed(() => (this.tab() === 'discussions' ? this.discussions() : this.contacts()));

  private readonly panes = viewChild.required(CoreSplitViewComponent);
  /**
   * Kept for its `offsetParent`, which is null while the element or one around it has `display:
   * none`.
   */
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private stopLooking?: () => void;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.stopLooking?.());
    listenToSite<AddonMessagesSplitViewLoadData>(
      AddonMessagesProvider.SPLIT_VIEW_LOAD_EVENT,
      ({ discussion, onlyWithSplitView, message }) => {
        // Another tab may have these lists too.
        if (discussion && this.element.offsetParent && (!onlyWithSplitView || this.panes().isOn())) {
          // Requests marked `onlyWithSplitView` get here only when the details pane is beside the
          // list; on a narrow screen they would cover it.
          this.gotoDiscussion(discussion, message);
        }
      },
    );
  }

  ionViewDidEnter(): void {
    const list = this.discussions()?.list;
    // Refreshes discussions that were loaded earlier. A first load still under way is left alone,
    // and so is a list that holds `results`, which a reload would disturb.
    if (list?.data() && !list.data()?.results) {
      void list.reload();
    }
    // Keeps a running timer if there is one, so repeated enter events don't add more.
    this.stopLooking ??= whileVisible(AddonMessagesProvider.POLL_INTERVAL, () => AddonMessagesUnread.instance.look());
  }

  ionViewWillLeave(): void {
    this.stopLooking?.();
    // Has to be emptied, or `??=` would not start the polling again on the next visit.
    this.stopLooking = undefined;
  }

  protected gotoDiscussion(userId: number, message?: number): void {
    void this.panes().push('AddonMessagesDiscussionPage', { userId, message });
  }
}
