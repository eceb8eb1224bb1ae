/*
 * Shows confirmed contacts and contact requests as two tabs, next to a split view in which the
 * chosen person's conversation opens. A person chosen in a list goes to selectUser, which opens
 * the conversation and remembers the person under that tab; tabSelected reads that memory when the
 * tab comes to the front again. The number of waiting requests arrives by an event, not as the
 * answer to the call that asks for it.
 */
import { Component, computed, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { AddonMessagesConfirmedContactsComponent } from '../../components/confirmed-contacts/confirmed-contacts';
import { AddonMessagesContactRequestsComponent } from '../../components/contact-requests/contact-requests';
import type { AddonMessagesSelectedUser } from '../../components/people/people';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';

const PAGE = 'AddonMessagesDiscussionPage';

type Tab = 'contacts' | 'requests';

/** The contacts of the user, and who would like to be one. */
@Component({
  selector: 'page-addon-messages-contacts',
  imports: [
    AddonMessagesConfirmedContactsComponent,
    AddonMessagesContactRequestsComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    CoreTabComponent,
    CoreTabsComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './contacts.html',
})
export class AddonMessagesContactsPage {
  /** "requests": begins with those who wait for an answer. */
  readonly tab = input<string>();

  protected readonly contactRequestsCount = signal(0);

  private readonly selectedTab = signal<Tab>('contacts');
  private readonly contacts = viewChild(AddonMessagesConfirmedContactsComponent);
  private readonly requests = viewChild(AddonMessagesContactRequestsComponent);
  /** The list that is to be seen. */
  protected readonly open = computed(() => (this.selectedTab() === 'contacts' ? this.contacts() : this.requests()));

  private readonly panes = viewChild.required(CoreSplitViewComponent);
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /** Who was opened last from each tab. */
  private readonly chosen: Partial<Record<Tab, number>> = {};

  constructor() {
    // Listening starts before the count is asked for. The answer of that call is dropped and its
    // failure ignored, so the number changes only when the event brings one and stays 0 until
    // then.
    listenToSite<{ count: number }>(AddonMessagesProvider.CONTACT_REQUESTS_COUNT_EVENT, ({ count }) =>
      this.contactRequestsCount.set(count),
    );
    void ignoreErrors(AddonMessages.instance.getContactRequestsCount(this.siteId));
  }

  protected gotoSearch(): void {
    void CoreNavigator.instance.push('AddonMessagesSearchPage');
  }

  /** Beside the list, a tab shows again whom it showed. */
  protected tabSelected(tab: Tab): void {
    this.selectedTab.set(tab);
    const userId = this.chosen[tab];
    // While nobody was chosen under this tab, userId is undefined and nothing opens. With user 12
    // chosen under contacts, going to requests and back asks for 12 again, provided the split view
    // is on.
    if (userId && this.panes().isOn()) {
      this.openConversation(userId);
    }
  }

  /**
   * Without onInit the conversation opens at once. With it, openFirst decides, and if it answers
   * false nothing is remembered, so a person who was turned down isn't brought back by
   * tabSelected.
   */
  protected async selectUser(tab: Tab, { userId, onInit }: AddonMessagesSelectedUser): Promise<void> {
    if (!onInit) {
      this.openConversation(userId);
    } else if (!(await this.panes().openFirst(PAGE, { userId }))) {
      return;
    }
    this.chosen[tab] = userId;
  }

  private openConversation(userId: number): void {
    // Coming back to a tab whose person is still open must not push the same page a second time.
    if (!this.panes().isOpen(PAGE, { userId })) {
      void this.panes().push(PAGE, { userId });
    }
  }
}
