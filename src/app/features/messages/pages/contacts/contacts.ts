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
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';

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
  private selectedUserId: Partial<Record<Tab, number>> = {};
  /** Whose conversation stands beside the list. */
  private conversationUserId?: number;

  constructor() {
    listenToSite<{ count: number }>(AddonMessagesProvider.CONTACT_REQUESTS_COUNT_EVENT, ({ count }) =>
      this.contactRequestsCount.set(count),
    );
    void ignoreErrors(AddonMessages.instance.getContactRequestsCount(this.siteId));
  }

  ionViewWillEnter(): void {
    if (!this.panes().isOn()) {
      this.selectedUserId = {};
    }
  }

  protected gotoSearch(): void {
    void CoreNavigator.instance.push('AddonMessagesSearchPage');
  }

  protected tabSelected(tab: Tab): void {
    this.selectedTab.set(tab);
    this.selectUser(tab);
  }

  /** Without a user: the tab was opened, and shows again whom it showed. `onInit`: nobody has tapped. */
  protected selectUser(tab: Tab, userId = this.selectedUserId[tab], onInit = false): void {
    const { isOn } = this.panes();
    if (!userId || (userId === this.conversationUserId && isOn()) || (onInit && !isOn())) {
      return;
    }
    this.conversationUserId = userId;
    this.selectedUserId[tab] = userId;
    void this.panes().push('AddonMessagesDiscussionPage', { userId });
  }

  protected detailChanged(address: string): void {
    if (!address) {
      this.conversationUserId = undefined;
    }
  }
}
