/*
 * Shows blog entries page by page, narrowed by the ids that the parent passes in and by a toggle
 * for the user's own entries. The list calls readPage for a page; that builds a filter from the
 * inputs and the toggle, fetches the entries, then the profiles of their authors, and joins both
 * into items. The inputs are read at each request, so the first one has to wait for ngOnInit, when
 * they are set.
 */
import { Component, OnInit, computed, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreFileComponent } from '@/components/file/file';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreComments, CoreCommentsComponent } from '@/features/comments';
import { CoreTag, CoreTagListComponent } from '@/features/tag';
import { CoreUser, CoreUserProfile } from '@/features/user';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { CoreTimeAgoPipe } from '@/pipes/time-ago';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreListPage, CoreScreenList } from '@/services/sites/screen-list';
import { CoreSites } from '@/singletons/companions';
import { AddonBlog, AddonBlogEntry, AddonBlogFilter, AddonBlogProvider } from '../../services/blog';

/**
 * The profile stays undefined when the lookup returns none for the author, so whatever shows an
 * entry must do without it.
 */
interface ListedEntry extends AddonBlogEntry {
  user?: CoreUserProfile;
  /** The end of the key that says who can read it. */
  publishTranslated: string;
}

/**
 * Keyed by the values of publishstate, so a new state in AddonBlogEntry needs a key here too. An
 * entry with the state "site" gets "publishtosite".
 */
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
    CoreLoadFailureComponent,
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
    IonList,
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
    /* What doesn't fit beside the other stands below. */
    .line {
      display: flex;
      flex-wrap: wrap;
      align-items: baseline;
      justify-content: space-between;
      column-gap: var(--core-space-4);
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

  /**
   * Starts with the entries of all. The state of the toggle reaches readPage as its third
   * argument, and the id tells items apart.
   */
  protected readonly list = new CoreScreenList<CoreListPage<ListedEntry>, { onlyMyEntries: boolean }>(
    (page, options, { onlyMyEntries }) => this.readPage(page, options, onlyMyEntries),
    'addon.blog.errorloadentries',
    ({ id }) => id,
    () => ({ onlyMyEntries: false }),
  );
  /**
   * With a userId the toggle would replace that person by the user in readPage, and with an
   * entryId the list is down to one entry anyway.
   */
  protected readonly showMyEntriesToggle = computed(() => !this.userId() && !this.entryId());

  /** Where the filters of the site look for their settings. */
  protected readonly context = computed(() => {
    // The narrowest place wins: cmId 12 with courseId 3 gives the level "module" and the instance
    // 12. An id of 0 counts as none. An entry, a group or a tag has no level of its own, so these
    // alone leave it at "system".
    const [user, course, module] = [this.userId(), this.courseId(), this.cmId()];
    return module
      ? { level: 'module', instanceId: module }
      : course
        ? { level: 'course', instanceId: course }
        : user
          ? { level: 'user', instanceId: user }
          : { level: 'system', instanceId: 0 };
  });

  ngOnInit(): void {
    void this.list.open();
  }

  private async readPage(
    page: number,
    options: CoreReadOptions,
    onlyMyEntries: boolean,
  ): Promise<CoreListPage<ListedEntry>> {
    // Ids that are undefined or 0 may stand here, since the service leaves them out of the request
    // and writes the names in lower case: userId 5 alone becomes one filter, "userid" with 5.
    const filter: AddonBlogFilter = {
      // The site is asked for one's own entries: hidden cards of others could fill page after page.
      userId: onlyMyEntries ? CoreSites.instance.getCurrentSiteUserId() : this.userId(),
      courseId: this.courseId(),
      cmId: this.cmId(),
      entryId: this.entryId(),
      groupId: this.groupId(),
      tagId: this.tagId(),
    };
    const { entries, canLoadMore } = await AddonBlog.instance.getEntries(filter, page, options);
    // Has to follow the entries, which supply the ids. The profiles are read with the same options
    // as the entries, and a rejected lookup fails the whole page, as nothing is caught here.
    const authors = await CoreUser.instance.findUsers(
      entries.map(({ userid }) => userid),
      undefined,
      options,
    );
    const items = entries.map((entry) => ({
      ...entry,
      user: authors.get(entry.userid),
      publishTranslated: READERS[entry.publishstate],
    }));
    // No entry is dropped on the way, so the service's answer about further pages still holds.
    // With 25 entries in pages of 10, page 1 gives 20 < 25 and there is more; page 2 gives 30 and
    // the list ends.
    return { items, canLoadMore };
  }
}
