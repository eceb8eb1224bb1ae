/*
 * Shows contacts by kind, or the people found by a search, through one list with one reader. The
 * inherited searchFor and clearSearch set `searchingFor` and have the list read again; read() then
 * looks at that signal to decide which request to make. Its answer carries the query along, and
 * the computed values follow the answer, not what is being typed.
 */
import { Component, OnInit, computed } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { listenToSite } from '@/singletons/events';
import { AddonMessagesProvider } from '../../services/messages';
import { AddonMessagesContactsByType, AddonMessagesOlder, CONTACT_TYPES } from '../../services/messages-older';
import { AddonMessagesOlderList } from '../older-list';

/** The contacts of the user by kind, on sites without conversations; or the people whom a search has found. */
@Component({
  selector: 'addon-messages-contacts',
  imports: [
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreSearchBoxComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonCard,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonNote,
    TranslatePipe,
  ],
  templateUrl: './contacts.html',
})
export class AddonMessagesContactsComponent extends AddonMessagesOlderList implements OnInit {
  override readonly list = new CoreScreenData<{ contacts: AddonMessagesContactsByType; query: string }>(
    (options) => this.read(options),
    'addon.messages.errorwhileretrievingcontacts',
  );
  /**
   * A template reaches only members of its class, so the constant is handed on here.
   */
  protected readonly contactTypes = CONTACT_TYPES;
  /** What the list answers. */
  protected readonly searchString = computed(() => this.list.data()?.query ?? '');
  /**
   * True as soon as one kind has somebody: kinds with 0 and 3 people give true, two empty ones
   * give false. Before the first answer there are no kinds, which gives false as well.
   */
  protected readonly hasContacts = computed(() =>
    Object.values(this.list.data()?.contacts ?? {}).some((people) => people.length),
  );

  constructor() {
    super();
    // While a search is on, this repeats the search, as read() looks at `searchingFor` each time.
    listenToSite(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, () => void this.list.reload());
  }

  ngOnInit(): void {
    void this.list.open();
  }

  protected search(text: string): void {
    void this.searchFor(text);
  }

  private async read(options: CoreReadOptions) {
    // Taken before the request, so that the answer keeps the text it was asked with even if
    // another search starts meanwhile.
    const query = this.searchingFor();
    // What a search finds is put under a single kind, `search`, so hasContacts works for both
    // cases. An empty text counts as no search.
    const contacts = query
      ? { search: await AddonMessagesOlder.instance.searchContacts(query) }
      : await AddonMessagesOlder.instance.getContacts(options);
    return { contacts, query };
  }
}
