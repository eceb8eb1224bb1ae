/*
 * Holds what the lists of contacts and of contact requests have in common: reading page by page,
 * reporting who is selected, and following changes to a person. Subclasses supply readPage, which
 * the list calls whenever it needs a page. Selections leave through onUserSelected, once by itself
 * after the first load and then on each tap; this class opens no conversation. Changes come in as
 * events of the site and end in memberChanged, which alters the list in place where it can and
 * reads it again where it can't.
 */
import { Directive, OnInit, inject, output, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreListPage, CoreScreenList } from '@/services/sites/screen-list';
import { listenToSite } from '@/singletons/events';
import { AddonMessagesProvider } from '../../services/messages';
import type { AddonMessagesMember, AddonMessagesMemberInfoChangedData } from '../../services/messages-records';

/** What `people.html` is made of. */
export const PEOPLE_PARTS = [
  CoreEmptyBoxComponent,
  CoreInfiniteLoadingComponent,
  CoreLoadFailureComponent,
  CoreLoadingComponent,
  CoreUserAvatarComponent,
  IonAvatar,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  TranslatePipe,
] as const;

/**
 * `onInit` lets the page around the list treat the automatic choice differently from a tap.
 */
export interface AddonMessagesSelectedUser {
  userId: number;
  /** Nobody has tapped: the list begins with somebody. */
  onInit: boolean;
}

/** A list of people whose conversations open from it. */
@Directive()
export abstract class AddonMessagesPeople implements OnInit {
  readonly onUserSelected = output<AddonMessagesSelectedUser>();

  /** They have asked to be contacts, and aren't yet. */
  protected abstract readonly isAsking: boolean;
  /**
   * The key of the text for a list without anybody.
   */
  protected abstract readonly emptyMessage: string;

  /**
   * The list counts pages, the site counts people, hence the product: if LIMIT_CONTACTS were 50,
   * page 0 would start at 0 and page 2 at 100. The last function tells people apart by their ID.
   */
  readonly list = new CoreScreenList<CoreListPage<AddonMessagesMember>>(
    (page, options) => this.readPage(page * AddonMessagesProvider.LIMIT_CONTACTS, options),
    'addon.messages.errorwhileretrievingcontacts',
    ({ id }) => id,
  );
  /** Requests that the user has confirmed or declined. */
  protected readonly answered = signal<ReadonlySet<number>>(new Set());

  private readonly panes = inject(CoreSplitViewComponent);

  constructor() {
    listenToSite<AddonMessagesMemberInfoChangedData>(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, (change) =>
      this.memberChanged(change),
    );
  }

  protected abstract readPage(from: number, options: CoreReadOptions): Promise<CoreListPage<AddonMessagesMember>>;

  async ngOnInit(): Promise<void> {
    // The items are there only after this, so the first person can't be picked earlier. An empty
    // list selects nobody.
    await this.list.open();
    const [first] = this.list.items();
    if (first) {
      this.onUserSelected.emit({ userId: first.id, onInit: true });
    }
  }

  protected isOpen(userId: number): boolean {
    return this.panes.isOpen('AddonMessagesDiscussionPage', { userId });
  }

  protected selectUser(userId: number): void {
    this.onUserSelected.emit({ userId, onInit: false });
  }

  /** For the page around it, which is what is pulled. */
  async refreshData({ target }: RefresherCustomEvent): Promise<void> {
    await this.list.reload();
    void target.complete();
  }

  /**
   * `done` is handed to the list, which knows when the next page is there.
   */
  protected loadMore(done: () => void): void {
    void this.list.loadMore(done);
  }

  private memberChanged({
    userId,
    userBlocked,
    userUnblocked,
    contactRequest,
  }: AddonMessagesMemberInfoChangedData): void {
    // A request of somebody in the list has been answered, so the person is only marked. Somebody
    // who isn't in the list may belong there now, which only a new reading can tell. The mark goes
    // into a new Set, because a signal that gets the same object back doesn't notify anyone.
    if (contactRequest) {
      if (this.list.items().some(({ id }) => id === userId)) {
        // It stays where it is until the list is read again: nothing jumps under the finger.
        this.answered.update((answered) => new Set(answered).add(userId));
      } else {
        void this.list.reload();
      }
    }
    if (userBlocked || userUnblocked) {
      // Before the first answer there is no data, and it stays that way. Otherwise only the person
      // concerned becomes a new object. `userBlocked` decides the value: an event with just
      // `userUnblocked` gives false.
      this.list.data.update(
        (data) =>
          data && {
            ...data,
            items: data.items.map((one) => (one.id === userId ? { ...one, isblocked: !!userBlocked } : one)),
          },
      );
    }
  }
}
