/*
 * Lists the participants of a course, lets them be searched, and opens profiles in the surrounding
 * split view. The full list and the search results share one screen list; readPage decides which
 * of them a page belongs to. Two values keep them apart: wanted is what the next first page asks
 * for, and searchQuery is what the list on screen answers. Code that changes wanted must do so
 * before it reloads or opens the list.
 */
import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import type { CoreUserProfile } from '@/core/user/services/user-records';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreTimeAgoPipe } from '@/pipes/time-ago';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreListPage, CoreScreenList } from '@/services/sites/screen-list';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreUser, CoreUserProvider } from '../../services/user';

/** Who takes part in a course. It stands in a split view, in which their profiles open. */
@Component({
  selector: 'core-user-participants',
  imports: [
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNavbarButtonsComponent,
    CoreSearchBoxComponent,
    CoreTimeAgoPipe,
    CoreUserAvatarComponent,
    IonAvatar,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './participants.html',
  host: { style: 'display: contents' },
})
export class CoreUserParticipantsComponent implements OnInit {
  readonly courseId = input.required<number>();

  protected readonly list = new CoreScreenList(
    (page, options) => this.readPage(page, options),
    'core.user.errorloadparticipants',
    ({ id }) => id,
  );
  /** What the list answers; empty while all participants are in it. */
  protected readonly searchQuery = computed(() => this.list.data()?.query ?? '');
  /** The search that the site is asked for; empty for all participants. */
  private wanted = '';
  protected readonly isSearching = signal(false);
  /** Whose profile is open. */
  protected readonly participantId = signal(0);
  /**
   * Stays false until the site has answered, so the search isn't offered too early.
   */
  protected readonly canSearch = signal(false);
  protected readonly showSearchBox = signal(false);

  private readonly splitView = inject(CoreSplitViewComponent);

  constructor() {
    // The selection follows the split view, not the click, so it is also right when a profile is
    // opened in another way. The path user/42 gives 42; a path of another kind gives 0, for
    // nobody.
    this.splitView.detailOpened.subscribe((path) =>
      this.participantId.set(Number(/^user\/(\d+)/.exec(path)?.[1] ?? 0)),
    );
  }

  ngOnInit(): void {
    // A failed check counts as no, and it neither delays nor breaks the list.
    void ignoreErrors(CoreUser.instance.canSearchParticipants()).then((can) => this.canSearch.set(!!can));
    void this.list.open();
  }

  protected toggleSearch(): void {
    this.showSearchBox.update((shown) => !shown);
    // Closing the box also ends the search, so no filtered list stays behind without its box.
    if (!this.showSearchBox()) {
      this.clearSearch();
    }
  }

  /** When it fails, all participants stay where they are; what another search has found would stand for its answer. */
  protected async search(text: string): Promise<void> {
    // Must be set before the reload, as readPage takes the text for page 0 from here.
    this.wanted = text;
    this.isSearching.set(true);
    // True only while the list shows the results of an earlier search. The full list is left in
    // place.
    if (this.searchQuery()) {
      this.list.clear();
    }
    await this.list.reload();
    this.isSearching.set(false);
    // If a search for ann fails over the full list, the list still answers the empty query, so
    // wanted becomes empty again and matches the screen. If the list was cleared before, there is
    // no data and wanted keeps ann, so that another attempt asks for it again.
    if (this.list.data()) {
      this.wanted = this.searchQuery();
    }
  }

  protected clearSearch(): void {
    // Also a search that hasn't been answered yet.
    if (this.wanted) {
      // Emptied before the list opens, or page 0 would be read for the old search again.
      this.wanted = '';
      this.list.clear();
      void this.list.open();
    }
  }

  protected gotoParticipant({ id }: CoreUserProfile): void {
    void this.splitView.pushPath(`user/${id}`);
  }

  /** In the course, where the site tells that; 0 for never. */
  protected lastAccessOf({ lastcourseaccess, lastaccess }: CoreUserProfile): number {
    // Only null or undefined falls through to the next value. A course access of 0 stays 0, even
    // if the user has been elsewhere on the site.
    return lastcourseaccess ?? lastaccess ?? 0;
  }

  private async readPage(
    page: number,
    options: CoreReadOptions,
  ): Promise<CoreListPage<CoreUserProfile> & { query: string }> {
    // The first page starts what is wanted now, while later pages continue what the list already
    // shows. Otherwise a text entered during scrolling would add results of the new search to
    // those of the old one.
    const query = page ? this.searchQuery() : this.wanted;
    // An offset in participants, not a page number: page 0 starts at 0, page 2 after two full
    // pages.
    const from = page * CoreUserProvider.PARTICIPANTS_PAGE_SIZE;
    const { participants, canLoadMore } = query
      ? await CoreUser.instance.searchCourseParticipants(this.courseId(), query, from)
      : await CoreUser.instance.getCourseParticipants(this.courseId(), from, options);
    // The query goes along with the items, so searchQuery changes together with the list and not
    // when the search is entered.
    return { items: participants, canLoadMore, query };
  }
}
