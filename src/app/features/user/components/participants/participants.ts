import { Component, OnInit, inject, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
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
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreTimeAgoPipe } from '@/pipes/time-ago';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreUser } from '../../services/user';
import type { CoreUserParticipantsBatch, CoreUserProfile } from '@/core/user/services/user-records';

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

  protected readonly participants = signal<CoreUserProfile[]>([]);
  protected readonly participantsLoaded = signal(false);
  /** Why there is no list. */
  protected readonly failure = signal<unknown>(undefined);
  protected readonly canLoadMore = signal(false);
  protected readonly loadMoreError = signal(false);
  /** Whose profile is open. */
  protected readonly participantId = signal(0);
  protected readonly canSearch = signal(false);
  protected readonly showSearchBox = signal(false);
  protected readonly disableSearch = signal(false);
  /** What was searched for; empty while all participants are listed. */
  protected readonly searchQuery = signal('');

  private readonly splitView = inject(CoreSplitViewComponent);
  /** Only the list that was asked for last may be shown. */
  private loads = 0;
  /** How far the site's list was read. */
  private position = 0;

  constructor() {
    this.splitView.detailOpened.subscribe((path) =>
      this.participantId.set(Number(/^user\/(\d+)/.exec(path)?.[1] ?? 0)),
    );
  }

  async ngOnInit(): Promise<void> {
    void ignoreErrors(CoreUser.instance.canSearchParticipants()).then((can) => this.canSearch.set(!!can));
    await this.loadFirst('');
    this.participantsLoaded.set(true);
  }

  protected toggleSearch(): void {
    this.showSearchBox.update((shown) => !shown);
    if (!this.showSearchBox()) {
      this.clearSearch();
    }
  }

  protected async search(text: string): Promise<void> {
    this.disableSearch.set(true);
    await this.loadFirst(text);
    this.disableSearch.set(false);
  }

  protected clearSearch(): void {
    // Also a search that hasn't been answered yet.
    if (this.searchQuery() || this.disableSearch()) {
      void this.loadFirst('');
    }
  }

  protected async refreshParticipants(refresher: RefresherCustomEvent): Promise<void> {
    await ignoreErrors(CoreUser.instance.invalidateCourseParticipants(this.courseId()));
    await this.loadFirst(this.searchQuery());
    void refresher.target.complete();
  }

  protected async loadMoreData(done: () => void): Promise<void> {
    const load = this.loads;
    try {
      const batch = await this.fetch(this.searchQuery(), this.position);
      if (load === this.loads) {
        this.show(batch, this.participants());
      }
    } catch {
      this.loadMoreError.set(load === this.loads);
    }
    done();
  }

  protected gotoParticipant({ id }: CoreUserProfile): void {
    void this.splitView.pushPath(`user/${id}`);
  }

  /** In the course, where the site tells that; 0 for never. */
  protected lastAccessOf({ lastcourseaccess, lastaccess }: CoreUserProfile): number {
    return lastcourseaccess ?? lastaccess ?? 0;
  }

  protected async loadFirst(searchQuery: string): Promise<void> {
    const load = ++this.loads;
    try {
      const batch = await this.fetch(searchQuery, 0);
      if (load === this.loads) {
        this.searchQuery.set(searchQuery);
        this.position = 0;
        this.show(batch, []);
      }
    } catch (error) {
      if (load === this.loads) {
        this.showFailure(error, searchQuery);
      }
    }
  }

  /** A search or a refresh that failed takes nothing away. */
  private showFailure(error: unknown, searchQuery: string): void {
    if (searchQuery || (!this.searchQuery() && this.participants().length)) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.user.errorloadparticipants', true);
      return;
    }
    this.searchQuery.set('');
    this.show({ participants: [], canLoadMore: false }, []);
    this.failure.set(error);
  }

  private fetch(searchQuery: string, limitFrom: number): Promise<CoreUserParticipantsBatch> {
    return searchQuery
      ? CoreUser.instance.searchCourseParticipants(this.courseId(), searchQuery, limitFrom)
      : CoreUser.instance.getCourseParticipants(this.courseId(), limitFrom);
  }

  private show({ participants, canLoadMore }: CoreUserParticipantsBatch, before: CoreUserProfile[]): void {
    this.position += participants.length;
    // Somebody who joined meanwhile moves the others on, so that one comes again.
    const known = new Set(before.map(({ id }) => id));
    this.participants.set([...before, ...participants.filter(({ id }) => !known.has(id))]);
    this.canLoadMore.set(canLoadMore);
    this.loadMoreError.set(false);
    this.failure.set(undefined);
  }
}
