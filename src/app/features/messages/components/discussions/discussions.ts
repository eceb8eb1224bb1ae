/*
 * Shows the latest discussions, or the messages that a search has found, from one list whose
 * reader chooses by `searchingFor`. The inherited searchFor sets that signal and reloads, and
 * clearSearch empties it and opens the list afresh. Events of the site and push notifications also
 * reload the list, but only while nobody searches and the list is on screen. An answer to a search
 * carries the discussions along, so both computed values come from the same data.
 */
import { Component, ElementRef, OnInit, computed, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonPushNotificationsDelegate } from '@/features/pushnotifications';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { listenToSite } from '@/singletons/events';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import { AddonMessagesDiscussion, AddonMessagesOlder } from '../../services/messages-older';
import type { AddonMessagesHit } from '../../services/messages-records';
import { AddonMessagesSyncProvider } from '../../services/messages-sync';
import { AddonMessagesOlderList } from '../older-list';

/**
 * What one reading gives. An empty `results` means that a search found nothing, a missing one that
 * there was no search, so the two mustn't be merged.
 */
interface Lists {
  discussions: readonly AddonMessagesDiscussion[];
  results?: readonly AddonMessagesHit[];
}

/** With whom the user has talked last, on sites without conversations; or the messages that a search has found. */
@Component({
  selector: 'addon-messages-discussions',
  imports: [
    CoreDateDayOrTimePipe,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreSearchBoxComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonCard,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonNote,
    TranslatePipe,
  ],
  templateUrl: './discussions.html',
})
export class AddonMessagesDiscussionsComponent extends AddonMessagesOlderList implements OnInit {
  /**
   * Wrapped in an arrow function so that read() keeps its `this` when the list calls it later.
   */
  override readonly list = new CoreScreenData<Lists>(
    (options) => this.read(options),
    'addon.messages.errorwhileretrievingdiscussions',
  );
  protected readonly discussions = computed(() => this.list.data()?.discussions ?? []);
  /** Missing while nobody searches. */
  protected readonly results = computed(() => this.list.data()?.results);
  /**
   * Asked once, when the component is created; it doesn't follow later changes.
   */
  protected readonly canSearch = AddonMessagesOlder.instance.canSearchMessages();

  constructor() {
    super();
    const { NEW_MESSAGE_EVENT, READ_CHANGED_EVENT, UNREAD_COUNTS_EVENT } = AddonMessagesProvider;
    const changes = [NEW_MESSAGE_EVENT, READ_CHANGED_EVENT, UNREAD_COUNTS_EVENT, AddonMessagesSyncProvider.AUTO_SYNCED];
    // A browser gives no offsetParent to an element inside something that isn't displayed, which
    // is how readAgain notices that the list is covered.
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // A list that is covered is read again when it is shown again.
    const readAgain = (): unknown => this.searchingFor() || !element.offsetParent || this.list.reload();
    // A search holds off the reload as well, so results don't change while they are being looked
    // at. Clearing the search opens the list anew and so catches up.
    listenToSite(changes, readAgain);
    // Without an argument, takeUntilDestroyed works only in an injection context, so this has to
    // stay in the constructor. It ends the subscription together with the component.
    inject(AddonPushNotificationsDelegate).notifications.pipe(takeUntilDestroyed()).subscribe(readAgain);
  }

  ngOnInit(): void {
    void this.list.open();
  }

  protected searchMessage(text: string): void {
    void this.searchFor(text);
  }

  private async read(options: CoreReadOptions): Promise<Lists> {
    const query = this.searchingFor();
    if (query) {
      const { messages } = await AddonMessages.instance.searchMessages(query);
      // Repeats the discussions from the answer before, or an empty list if there was none yet:
      // without them, discussions() would be empty during a search.
      return { discussions: this.discussions(), results: messages };
    }
    // Leaving out `results` is what ends the display of a search, since results() becomes
    // undefined again.
    return { discussions: await AddonMessagesOlder.instance.getDiscussions(options) };
  }
}
