/*
 * Searches people and messages at once and shows the hits in three sections, each of which can be
 * extended on its own. Both cases run through `search`: without a section type it starts anew,
 * with one it appends to that section. A running number ties each answer to its search, so late
 * answers to an older one are dropped. After a new search the first hit opens by itself if the
 * details pane is free. Blocking or unblocking a member updates the hits in place.
 */
import { Component, computed, signal, viewChild } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { CoreApp, CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type {
  AddonMessagesFoundUsers,
  AddonMessagesHit,
  AddonMessagesMemberInfoChangedData,
} from '../../services/messages-records';

type SectionType = 'contacts' | 'noncontacts' | 'messages';

/**
 * One of the two is set, depending on whether the hit was found by name or by text.
 */
type ShownHit = AddonMessagesHit & { highlightName?: string; highlightMessage?: string };

/**
 * The hits of one kind with their own paging state, so that extending one section leaves the
 * others as they are.
 */
class Section {
  readonly results = signal<readonly ShownHit[]>([]);
  readonly canLoadMore = signal(false);
  readonly loadingMore = signal(false);

  constructor(
    readonly type: SectionType,
    /** The key of a text. */
    readonly titleString: string,
  ) {}

  add(hits: readonly ShownHit[], canLoadMore: boolean): void {
    // Builds a new array, since a signal doesn't notice a push into the old one.
    this.results.update((results) => [...results, ...hits]);
    this.canLoadMore.set(canLoadMore);
  }

  clear(): void {
    this.results.set([]);
    this.canLoadMore.set(false);
  }
}

/** Finds people and messages. */
@Component({
  selector: 'page-addon-messages-search',
  imports: [
    CoreDateDayOrTimePipe,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreSearchBoxComponent,
    CoreSplitViewComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonNote,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './search.html',
  styles: `
    .message {
      display: flex;
      gap: var(--core-space-1);
    }

    .message core-format-text {
      min-width: 0;
      overflow: hidden;
      text-overflow: ellipsis;
    }
  `,
})
export class AddonMessagesSearchPage {
  /** What the results answer. */
  protected readonly query = signal('');
  protected readonly disableSearch = signal(false);
  protected readonly displaySearching = signal(false);
  protected readonly displayResults = signal(false);
  protected readonly selectedResult = signal<ShownHit | undefined>(undefined);
  /**
   * Set when a search for more messages fails, and kept until messages arrive again.
   */
  protected readonly loadMoreError = signal(false);

  private readonly contacts = new Section('contacts', 'addon.messages.contacts');
  private readonly nonContacts = new Section('noncontacts', 'addon.messages.noncontacts');
  protected readonly messages = new Section('messages', 'addon.messages.messages');
  protected readonly sections = [this.contacts, this.nonContacts, this.messages];
  protected readonly isEmpty = computed(() => this.sections.every(({ results }) => !results().length));

  private readonly panes = viewChild.required(CoreSplitViewComponent);
  /** Rises with each new search, and when the results are cleared. */
  private searches = 0;

  constructor() {
    listenToSite<AddonMessagesMemberInfoChangedData>(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, (change) =>
      this.memberChanged(change),
    );
  }

  /**
   * @param type The section to extend; a new search without it.
   * @param done Called when it has ended, well or not.
   */
  protected async search(query: string, type?: SectionType, done?: () => void): Promise<void> {
    CoreApp.instance.closeKeyboard();
    // Extending keeps the number of the search it belongs to. If 3 is current and the user starts
    // search 4 while more hits for 3 are on their way, those no longer match and are ignored.
    const search = type ? this.searches : ++this.searches;
    const isCurrent = (): boolean => search === this.searches;
    // Undefined for a new search, which makes the offsets below 0.
    const extended = this.sections.find((section) => section.type === type);
    if (!type) {
      this.disableSearch.set(true);
      this.displaySearching.set(true);
    }
    extended?.loadingMore.set(true);
    try {
      // A new search asks for users and messages; an extension asks only for its own kind. The
      // number of hits shown serves as the offset.
      const [users, messages] = await Promise.all([
        type !== 'messages' ? this.searchUsers(query, extended) : undefined,
        !type || type === 'messages'
          ? AddonMessages.instance.searchMessages(query, undefined, extended?.results().length ?? 0)
          : undefined,
      ]);
      if (isCurrent()) {
        this.showResults(query, type, users, messages);
      }
    } catch (error) {
      if (isCurrent()) {
        // Only extending the messages sets this. The earlier value is kept, so a failure in a user
        // section doesn't clear it.
        this.loadMoreError.update((failed) => failed || type === 'messages');
        void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.messages.errorwhileretrievingusers', true);
      }
    }
    // Done even for an outdated search, because nothing else would end the loading state of this
    // section.
    extended?.loadingMore.set(false);
    // If a newer search has started, these flags belong to it and must stay set until it ends.
    if (!type && isCurrent()) {
      this.disableSearch.set(false);
      this.displaySearching.set(false);
    }
    done?.();
  }

  protected clearSearch(): void {
    // Makes the answers still on their way outdated. Their search will then not reset the flags
    // itself, which is why that is done here.
    this.searches++;
    this.query.set('');
    this.displayResults.set(false);
    this.displaySearching.set(false);
    this.disableSearch.set(false);
    void this.panes().emptyDetails();
  }

  /** @param automatic Nobody has tapped: it opens only beside the list, and in place of nothing that one writes. */
  protected openConversation(hit: ShownHit, automatic = false): void {
    // Without a details pane beside the list, opening would take the user away from the results;
    // with focus in the pane, it would replace what they are working on.
    if (automatic && (!this.panes().isOn() || this.panes().hasFocus())) {
      return;
    }
    this.selectedResult.set(hit);
    const { conversationid, id, messageid } = hit;
    // A hit without a conversation is opened by its user. For a person `messageid` may be missing,
    // and the conversation then opens without a particular message.
    const place = conversationid ? { conversationId: conversationid } : { userId: id };
    void this.panes().push('AddonMessagesDiscussionPage', { ...place, message: messageid });
  }

  /** Names are plain text. */
  protected nameOf({ fullname }: ShownHit): string {
    return CoreTextUtils.instance.escapeHTML(fullname);
  }

  private searchUsers(query: string, extended?: Section): Promise<AddonMessagesFoundUsers> {
    const { LIMIT_INITIAL_USER_SEARCH, LIMIT_SEARCH } = AddonMessagesProvider;
    const limit = extended ? LIMIT_SEARCH : LIMIT_INITIAL_USER_SEARCH;
    return AddonMessages.instance.searchUsers(query, extended?.results().length ?? 0, limit);
  }

  private showResults(
    query: string,
    type?: SectionType,
    users?: AddonMessagesFoundUsers,
    messages?: { messages: AddonMessagesHit[]; canLoadMore: boolean },
  ): void {
    // Old hits are cleared only when the new ones are here, so they aren't lost if the search
    // fails.
    if (!type) {
      this.query.set(query);
      this.sections.forEach((section) => section.clear());
    }
    this.displayResults.set(true);
    // An answer about users carries both kinds, but the offset was counted in the section being
    // extended. The other kind is therefore left out, or its hits could repeat.
    if (users && type !== 'noncontacts') {
      this.contacts.add(setHighlight(users.contacts, query, true), users.canLoadMoreContacts);
    }
    if (users && type !== 'contacts') {
      this.nonContacts.add(setHighlight(users.nonContacts, query, true), users.canLoadMoreNonContacts);
    }
    if (messages) {
      this.messages.add(setHighlight(messages.messages, query, false), messages.canLoadMore);
      this.loadMoreError.set(false);
    }
    // Takes the first hit of the first section that has any: with no contacts, 2 non-contacts and
    // 5 messages, it is the first non-contact.
    const [first] = this.sections.flatMap(({ results }) => results().slice(0, 1));
    if (!type && first) {
      this.openConversation(first, true);
    }
  }

  private memberChanged({ userId, userBlocked, userUnblocked }: AddonMessagesMemberInfoChangedData): void {
    if (!userBlocked && !userUnblocked) {
      return;
    }
    const selected = this.selectedResult();
    for (const { results } of this.sections) {
      results.update((hits) =>
        hits.map((hit) => {
          // Hits that carry a `userid` are compared by it, as their `id` may be that of something
          // else; the others by `id`.
          if ((hit.userid ?? hit.id) !== userId) {
            return hit;
          }
          const changed = { ...hit, isblocked: !!userBlocked };
          // The selection is compared by identity, so it has to move to the new object along with
          // the list, or no row would count as selected.
          if (hit === selected) {
            this.selectedResult.set(changed);
          }
          return changed;
        }),
      );
    }
  }
}

/** People are found by their names, messages by their text. */
function setHighlight(hits: readonly AddonMessagesHit[], query: string, isUsers: boolean): ShownHit[] {
  return hits.map((hit) => ({ ...hit, ...(isUsers ? { highlightName: query } : { highlightMessage: query }) }));
}
