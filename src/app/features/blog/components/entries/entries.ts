import { Component, OnInit, computed, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreFileComponent } from '@/components/file/file';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreComments, CoreCommentsComponent } from '@/features/comments';
import { CoreTag, CoreTagListComponent } from '@/features/tag';
import { CoreUser, CoreUserProfile } from '@/features/user';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { CoreTimeAgoPipe } from '@/pipes/time-ago';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { AddonBlog, AddonBlogEntry, AddonBlogFilter, AddonBlogProvider } from '../../services/blog';

interface ListedEntry extends AddonBlogEntry {
  user?: CoreUserProfile;
  /** The end of the key that says who can read it. */
  publishTranslated: string;
}

const READERS = { draft: 'publishtonoone', site: 'publishtosite', public: 'publishtoworld' } as const;

/** A list of blog entries, page by page. */
@Component({
  selector: 'addon-blog-entries',
  imports: [
    CoreCommentsComponent,
    CoreDateDayOrTimePipe,
    CoreEmptyBoxComponent,
    CoreFileComponent,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreLinkDirective,
    CoreLoadingComponent,
    CoreTagListComponent,
    CoreTimeAgoPipe,
    CoreUserAvatarComponent,
    IonAvatar,
    IonCard,
    IonCardContent,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonNote,
    IonRefresher,
    IonRefresherContent,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './entries.html',
  styles: `
    :host {
      display: contents;
    }
    .note {
      display: flex;
      flex-direction: column;
      align-items: flex-end;
    }
    core-comments {
      display: block;
      padding-inline: 16px;
    }
  `,
})
export class AddonBlogEntriesComponent implements OnInit {
  readonly userId = input<number>();
  readonly courseId = input<number>();
  readonly cmId = input<number>();
  readonly entryId = input<number>();
  readonly groupId = input<number>();
  readonly tagId = input<number>();

  protected readonly component = AddonBlogProvider.COMPONENT;
  protected readonly commentsEnabled = CoreComments.instance.areCommentsAvailable();
  protected readonly tagsEnabled = CoreTag.instance.areTagsAvailable();

  /** Missing until a first page could be had. */
  protected readonly entries = signal<ListedEntry[] | undefined>(undefined);
  protected readonly loaded = signal(false);
  protected readonly canLoadMore = signal(false);
  protected readonly loadMoreError = signal(false);
  protected readonly onlyMyEntries = signal(false);
  protected readonly showMyEntriesToggle = computed(() => !this.userId() && !this.entryId());

  /** Where the filters of the site look for their settings. */
  protected readonly context = computed(() => {
    const [user, course, module] = [this.userId(), this.courseId(), this.cmId()];
    return module
      ? { level: 'module', instanceId: module }
      : course
        ? { level: 'course', instanceId: course }
        : user
          ? { level: 'user', instanceId: user }
          : { level: 'system', instanceId: 0 };
  });

  private readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();
  /** The site is asked for one's own entries: hidden cards of others could fill page after page. */
  private readonly filter = computed<AddonBlogFilter>(() => ({
    userId: this.onlyMyEntries() ? this.currentUserId : this.userId(),
    courseId: this.courseId(),
    cmId: this.cmId(),
    entryId: this.entryId(),
    groupId: this.groupId(),
    tagId: this.tagId(),
  }));
  private pagesLoaded = 0;

  ngOnInit(): void {
    void this.loadFirst();
  }

  protected async refresh({ target }: RefresherCustomEvent): Promise<void> {
    await ignoreErrors(AddonBlog.instance.invalidateEntries(this.filter()));
    await this.loadFirst();
    void target.complete();
  }

  protected async loadMore(done: () => void): Promise<void> {
    try {
      await this.loadPage(this.pagesLoaded);
      this.loadMoreError.set(false);
    } catch (error) {
      this.loadMoreError.set(true);
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.blog.errorloadentries', true);
    }
    done();
  }

  protected onlyMyEntriesToggleChanged(enabled: boolean): void {
    this.onlyMyEntries.set(enabled);
    this.loaded.set(false);
    void this.loadFirst();
  }

  private async loadFirst(): Promise<void> {
    try {
      await this.loadPage(0);
      this.loadMoreError.set(false);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.blog.errorloadentries', true);
    }
    this.loaded.set(true);
  }

  private async loadPage(page: number): Promise<void> {
    const filter = this.filter();
    const { entries, canLoadMore } = await AddonBlog.instance.getEntries(filter, page);
    const authors = await CoreUser.instance.findUsers(entries.map(({ userid }) => userid));
    if (filter !== this.filter()) {
      return; // Other entries are wanted by now.
    }
    const listed = entries.map((entry) => ({
      ...entry,
      user: authors.get(entry.userid),
      publishTranslated: READERS[entry.publishstate],
    }));
    this.entries.update((known = []) => {
      const before = page ? known : [];
      // Somebody may have written one between two pages, which moves the others on.
      const ids = new Set(before.map(({ id }) => id));
      return [...before, ...listed.filter(({ id }) => !ids.has(id))];
    });
    this.pagesLoaded = page + 1;
    this.canLoadMore.set(canLoadMore);
  }
}
