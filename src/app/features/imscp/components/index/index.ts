/*
 * Shows one page of a package in a frame and lets the reader move to the others. `read` brings the
 * activity and its files, and a chain of signals derives the rest: files, table of contents, list
 * of pages, current page and at last the address for the frame. An effect publishes the files, and
 * pages inside the package have no address until that has happened. Turning to a page only sets
 * `chosen`; everything that depends on it follows.
 */
import { Component, computed, effect, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from '@/components/navigation-bar/navigation-bar';
import { CoreOpenOutsideComponent } from '@/components/open-outside/open-outside';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreActivityContent, CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { publishContents } from '@/core/courses/services/content-pages';
import type { CoreCourseModuleContent } from '@/core/courses/services/records';
import { CoreContentHost, CoreContentPublication } from '@/services/content-host';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreNavigator, CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import { AddonModImscpTocPage } from '../../pages/toc/toc';
import { AddonModImscp } from '../../services/imscp';

interface ImscpContent extends CoreActivityContent {
  files: readonly CoreCourseModuleContent[];
  /** How often the reader has asked for all of it again. */
  refreshes: number;
}

/** The screen of a package: one of its pages, with ways to the others. */
@Component({
  selector: 'addon-mod-imscp-index',
  imports: [
    CoreCourseModuleFrameComponent,
    CoreEmptyBoxComponent,
    CoreIframeComponent,
    CoreNavbarButtonsComponent,
    CoreNavigationBarComponent,
    CoreOpenOutsideComponent,
    IonButton,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styles: `
    .package {
      display: flex;
      flex-direction: column;
    }
    core-navigation-bar {
      margin: 8px;
    }
    core-iframe {
      flex: 1;
      min-height: 0;
    }
  `,
})
export class AddonModImscpIndexComponent extends CoreCourseResourceFrameComponent<ImscpContent> {
  override readonly component = 'mod_imscp';
  protected override readonly viewed = ['mod_imscp_view_imscp', 'imscpid'] as const;

  // The description has its button in the bar, and pulling down scrolls the page in the frame.
  override readonly displayDescription = signal(false);
  override readonly canPull = signal(false);

  /**
   * Asked once, when the component is created. Without a current site it is false, and the package
   * counts as not playable.
   */
  private readonly mayDownload = !!CoreSites.instance.getCurrentSite()?.canDownloadFiles();
  protected readonly isPlayable = computed(() => this.mayDownload && CoreContentHost.instance.isAvailable());
  /** A page that is being read loads anew only when something has changed, or when the reader wants it. */
  private readonly files = computed(
    () => {
      const { files = [], refreshes = 0 } = this.content() ?? {};
      // The count is part of the compared value: with the same files, 0 and then 1 still differ,
      // so a refresh that the reader asked for publishes anew. Comparing as JSON is needed because
      // a read builds new objects even when nothing has changed.
      return { files, refreshes };
    },
    { equal: (one, other) => JSON.stringify(one) === JSON.stringify(other) },
  );
  private readonly publication = signal<CoreContentPublication | undefined>(undefined);
  /**
   * Empty while the package can't be played, which also leaves the pages and the frame's address
   * empty.
   */
  protected readonly items = computed(() =>
    this.isPlayable() ? AddonModImscp.instance.getItems(this.files().files) : [],
  );

  /** Headings have no page of their own, or that of the entry below them: going on must not stop there. */
  private readonly pages = computed(() => [...new Set(this.items().flatMap(({ href }) => href ?? []))]);
  /**
   * Starts with the page kept in the navigation records, if there is one; see `turnTo`.
   */
  private readonly chosen = signal(CoreNavigator.instance.getRecords<{ item: string }>().item);
  /**
   * A page that is unknown or not yet chosen gives -1 from `indexOf`, which becomes 0: the first
   * page.
   */
  private readonly place = computed(() => Math.max(0, this.pages().indexOf(this.chosen() ?? '')));
  private readonly current = computed(() => this.pages().at(this.place()));
  /**
   * On the first page this reads index -1, which is undefined in square brackets, so there is no
   * previous page. `at(-1)` would wrap round to the last one.
   */
  protected readonly previousItem = computed(() => this.pages()[this.place() - 1]);
  protected readonly nextItem = computed(() => this.pages()[this.place() + 1]);
  protected readonly src = computed(() => {
    const address = this.current() ?? '';
    // Splits the path of the file from what follows it: `a/b.html?x=1#top` gives `a/b.html` and
    // `?x=1#top`. The publication gets them apart, since only the first names a file.
    const [, path, place] = /^([^?#]*)(.*)$/.exec(address) ?? [];
    const isOutside = CoreUrlUtils.instance.isHttpURL(address);
    // Web addresses go to the frame as they are. Others need the publication, and stay empty
    // without it.
    return isOutside ? address : ((address && this.publication()?.addressOf(path, place)) ?? '');
  });

  private refreshes = 0;

  constructor() {
    super();
    effect((onCleanup) => {
      const { files } = this.files();
      if (this.isPlayable() && files.length) {
        const publication = publishContents(files, this.component, this.module().id);
        // Runs before the effect runs again and when the component is destroyed, so a publication
        // doesn't outlive the files it was made for.
        onCleanup(() => publication.end());
        this.publication.set(publication);
      }
    });
  }

  protected async showToc(): Promise<void> {
    const href = await openModal<string>(
      AddonModImscpTocPage,
      { items: this.items(), selected: this.current() },
      Translate.instance.instant('addon.mod_imscp.toc'),
    );
    // Closing the table without a choice gives no place, and the current page stays.
    if (href) {
      this.turnTo(href);
    }
  }

  /**
   * Expects a place as `pages` lists it; one that isn't there leads to the first page.
   */
  protected turnTo(href: unknown): void {
    this.chosen.set(String(href));
    // Phones that are short of memory load the page again when the reader comes back.
    CoreNavigator.instance.addRecords({ item: href });
  }

  protected override refreshContent(showErrors: boolean): Promise<void> {
    // Counted before the base class goes on, so that a read it starts carries the new number.
    this.refreshes++;
    return super.refreshContent(showErrors);
  }

  protected override async read(options: CoreReadOptions): Promise<ImscpContent> {
    const [courseId, cmId] = [this.courseId(), this.module().id];
    // Taken before waiting: the answer keeps the count of the moment it was asked for, even if
    // another refresh comes meanwhile.
    const { refreshes } = this;
    const [activity, files] = await Promise.all([
      AddonModImscp.instance.getPackage(courseId, cmId, options),
      AddonModImscp.instance.getContents(courseId, cmId, options),
    ]);
    return { activity, files, refreshes };
  }
}
