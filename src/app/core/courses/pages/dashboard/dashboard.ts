/*
 * Builds the first screen from two independent reads that begin in the constructor:
 * readPermissions finds out which tabs and features the site allows, and loadBlocks what the
 * dashboard consists of. Blocks go through showBlocks into the blocks signal, and beginBlocks then
 * lets them appear one by one in idle moments. Site home and the list of courses are imported when
 * their tab is opened and reached through the dynamic component that holds them. The selected tab
 * decides what a pull refreshes and whether pulling is possible. After isDestroyed is set, late
 * answers are dropped.
 */
import { Component, OnDestroy, computed, inject, signal, viewChild, viewChildren } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { CoreBlockComponent } from '@/core/block/components/block';
import { CoreBlocks, type CoreCourseBlock } from '@/core/block/services/block-delegate';
import { CoreSiteNameComponent } from '@/core/mainmenu/components/site-name/site-name';
import type { CoreSiteHomeIndexComponent } from '@/core/sitehome/components/index/index';
import { CoreSiteHome } from '@/core/sitehome/services/site-home';
import { readKnownFirst } from '@/services/sites/known-first';
import { expireAnswers } from '@/services/sites/screen-data';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { idle } from '@/singletons/idle';
import type { CoreCoursesMyCoursesComponent } from '../../components/my-courses/my-courses';
import { CoreCourses, CoreCoursesProvider } from '../../services/courses';
import { CoreCoursesHelper } from '../../services/courses-helper';
import { CoreCoursesDashboardProvider } from '../../services/dashboard';

/** Where the site names none. */
const FALLBACK_BLOCKS: readonly CoreCourseBlock[] = [
  { name: 'myoverview', visible: true },
  { name: 'timeline', visible: true },
];

/** The first screen of a signed-in user: what is due, where they were, and the home page of the site. */
@Component({
  selector: 'page-core-courses-dashboard',
  imports: [
    CoreBlockComponent,
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreDynamicComponent,
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CoreSiteNameComponent,
    CoreTabComponent,
    CoreTabsComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './dashboard.html',
  styleUrl: './dashboard.css',
})
export class CoreCoursesDashboardPage implements OnDestroy {
  private readonly dashboard = inject(CoreCoursesDashboardProvider);

  /**
   * Without a signed-in site or its info this is 0.
   */
  protected readonly userId = CoreSites.instance.getCurrentSite()?.getInfo()?.userid ?? 0;
  protected readonly searchEnabled = signal(false);
  protected readonly downloadCourseEnabled = signal(false);
  protected readonly downloadCoursesEnabled = signal(false);
  protected readonly siteHomeEnabled = signal(false);
  protected readonly dashboardEnabled = signal(true);
  /**
   * Turns true with the first answer about the permissions and stays so. Until then
   * siteHomeEnabled and dashboardEnabled are mere assumptions, which is why showsMyCourses waits
   * for it.
   */
  protected readonly tabsReady = signal(false);
  /** The dashboard, also when site home stands before it. */
  protected readonly firstSelectedTab = 1;
  protected readonly selectedTab = signal<'siteHome' | 'dashboard' | 'myCourses'>('dashboard');

  protected readonly blocks = signal<CoreCourseBlock[]>([]);
  /** The others follow one by one: the first is what the user sees. */
  private readonly blocksBegun = signal(1);
  /**
   * Filtered before it is cut, so that a hidden block doesn't use up a place: with a hidden block
   * before two visible ones and a count of 1, the first visible one is shown.
   */
  protected readonly shownBlocks = computed(() =>
    this.blocks()
      .filter(({ visible }) => visible)
      .slice(0, this.blocksBegun()),
  );
  protected readonly dashboardLoaded = signal(false);

  protected readonly canDownload = computed(() => this.downloadCourseEnabled() || this.downloadCoursesEnabled());
  protected readonly downloadEnabled = signal(false);
  protected readonly downloadEnabledIcon = computed(() =>
    this.downloadEnabled() ? 'checkbox-outline' : 'square-outline',
  );
  /**
   * Being computed, this stays the same object until the switch changes, so blocks don't get a new
   * input each time the page is checked.
   */
  protected readonly blockData = computed(() => ({ downloadEnabled: this.downloadEnabled() }));

  /** Where the site has neither of the two. */
  protected readonly showsMyCourses = computed(
    () => this.tabsReady() && !this.siteHomeEnabled() && !this.dashboardEnabled(),
  );
  // Their code comes when their tab is first opened.
  protected readonly siteHomeClass = signal<typeof CoreSiteHomeIndexComponent | undefined>(undefined);
  protected readonly myCoursesClass = signal<typeof CoreCoursesMyCoursesComponent | undefined>(undefined);
  private readonly siteHomePlace = viewChild<CoreDynamicComponent>('siteHome');
  private readonly myCoursesPlace = viewChild<CoreDynamicComponent>('myCourses');
  /**
   * Undefined until the tab has been opened and its component created. The type is only asserted:
   * it holds as long as the template puts siteHomeClass into that place.
   */
  protected readonly siteHomeComponent = computed(
    () => this.siteHomePlace()?.instance as CoreSiteHomeIndexComponent | undefined,
  );
  protected readonly mcComponent = computed(
    () => this.myCoursesPlace()?.instance as CoreCoursesMyCoursesComponent | undefined,
  );

  protected readonly canRefresh = computed(() => {
    // A tab whose component doesn't exist yet gives undefined, which counts as not loaded, so
    // there is nothing to pull.
    const loaded = {
      siteHome: this.siteHomeComponent()?.dataLoaded(),
      dashboard: this.dashboardLoaded(),
      myCourses: this.mcComponent()?.coursesLoaded(),
    };
    return !!loaded[this.selectedTab()];
  });

  private readonly tabsComponent = viewChild(CoreTabsComponent);
  private readonly blocksComponents = viewChildren(CoreBlockComponent);

  private isDestroyed = false;

  constructor() {
    // The site may allow other things after an update, so the same reading runs again and
    // overwrites the signals.
    listenToSite(CoreEvents.SITE_UPDATED, () => void this.readPermissions());
    void this.readPermissions();
    void this.loadBlocks();
    // Most blocks need them, and nearly every dashboard begins with this one: they come while its blocks are asked for.
    void CoreCoursesHelper.instance.load();
    void CoreBlocks.instance.getBlockDisplayData(FALLBACK_BLOCKS[0], 'user', this.userId);
  }

  ngOnDestroy(): void {
    this.isDestroyed = true;
  }

  ionViewDidEnter(): void {
    // Ionic keeps a page alive beneath those opened over it. This hook therefore runs on every
    // return, when the constructor doesn't.
    this.tabsComponent()?.pageEntered();
    // Progress may have changed since.
    void CoreCoursesHelper.instance.load();
  }

  ionViewDidLeave(): void {
    this.tabsComponent()?.pageLeft();
  }

  protected async openSiteHome(): Promise<void> {
    // Selected before the import, so that canRefresh already follows the new tab and stays false
    // while its code is on the way. On later visits the same class is set again, which changes
    // nothing.
    this.selectedTab.set('siteHome');
    this.siteHomeClass.set((await import('@/core/sitehome/components/index/index')).CoreSiteHomeIndexComponent);
  }

  protected async openMyCourses(): Promise<void> {
    this.selectedTab.set('myCourses');
    this.myCoursesClass.set((await import('../../components/my-courses/my-courses')).CoreCoursesMyCoursesComponent);
  }

  protected openSearch(): void {
    void CoreNavigator.instance.push('CoreCoursesSearchPage');
  }

  protected manageCoursesStorage(): void {
    void CoreNavigator.instance.push('AddonStorageManagerCoursesStoragePage');
  }

  protected toggleDownload(): void {
    this.switchDownload(!this.downloadEnabled());
  }

  protected switchDownload(enable: boolean): void {
    // Asking for true where no download is allowed gives false. The event is sent even if the
    // value stays as it was, so that listeners hear the actual state and not the one asked for.
    this.downloadEnabled.set(this.canDownload() && enable);
    CoreEvents.trigger(CoreCoursesProvider.EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED, {
      enabled: this.downloadEnabled(),
    });
  }

  protected async refresh(event: Event): Promise<void> {
    const refresher = event.target as HTMLIonRefresherElement;
    // The refresher is handed on to the part that does the work, since nothing here completes it.
    switch (this.selectedTab()) {
      case 'siteHome':
        return this.siteHomeComponent()?.doRefresh(refresher);
      case 'dashboard':
        return this.refreshDashboard(refresher);
      default:
        return this.refreshMyCourses(refresher);
    }
  }

  protected async refreshMyCourses(refresher?: HTMLIonRefresherElement): Promise<void> {
    await this.mcComponent()?.refreshCourses(refresher);
  }

  /** The menu stays open until then, and shows how far it is. */
  protected async downloadMyCourses(done: () => void): Promise<void> {
    await this.mcComponent()?.prefetchCourses();
    done();
  }

  protected async refreshDashboard(refresher?: HTMLIonRefresherElement): Promise<void> {
    // Comes first, so that neither the list of blocks nor the blocks themselves are answered from
    // before the pull.
    await expireAnswers();
    // Covers the blocks on the screen at this moment; those that the new list adds load by
    // themselves when they are created. One block that fails doesn't keep the refresher from
    // completing.
    await Promise.allSettled([this.loadBlocks(), ...this.blocksComponents().map((block) => block.refresh())]);
    await refresher?.complete();
  }

  /** What the site allows. */
  private async readPermissions(): Promise<void> {
    const courses = CoreCourses.instance;
    // Waits for all five answers, so that the tabs are set up in one go and don't change under the
    // user as each comes in.
    const [search, course, several, siteHome, dashboard] = await Promise.all([
      courses.isSearchEnabled(),
      courses.isDownloadCourseEnabled(),
      courses.isDownloadCoursesEnabled(),
      CoreSiteHome.instance.isAvailable(),
      this.dashboard.isAvailable(),
    ]);
    if (this.isDestroyed) {
      return;
    }
    this.searchEnabled.set(search);
    this.downloadCourseEnabled.set(course);
    this.downloadCoursesEnabled.set(several);
    this.siteHomeEnabled.set(siteHome);
    this.dashboardEnabled.set(dashboard);
    this.tabsReady.set(true);
  }

  private async loadBlocks(): Promise<void> {
    try {
      // showBlocks has to bear several calls, as each refresh comes through here again.
      await readKnownFirst(
        (options) => this.dashboard.getDashboardBlocks(options),
        (blocks) => this.showBlocks(blocks),
      );
    } catch {
      // The courses can be had without knowing what the site wants beside them.
      this.showBlocks([]);
    }
  }

  private showBlocks(blocks: CoreCourseBlock[]): void {
    if (this.isDestroyed) {
      return;
    }
    // A site that answers with no blocks is treated like one that couldn't be asked: both get the
    // fallback.
    if (blocks.length) {
      this.blocks.set(blocks);
    } else {
      this.loadFallbackBlocks();
    }
    // True only the first time, so that beginBlocks runs once. Later lists merely replace the
    // blocks.
    if (!this.dashboardLoaded()) {
      this.dashboardLoaded.set(true);
      void this.beginBlocks();
    }
  }

  private async beginBlocks(): Promise<void> {
    // The length is read anew in each turn, so a list replaced meanwhile is followed. With four
    // blocks the count goes from 1 to 2, 3 and 4, one step per idle moment. Hidden blocks are
    // counted too, which costs a few idle turns and nothing else.
    while (this.blocksBegun() < this.blocks().length && !this.isDestroyed) {
      await idle();
      this.blocksBegun.update((count) => count + 1);
    }
    // From now on no block is held back, so that those of a longer list after a refresh appear at
    // once.
    this.blocksBegun.set(Infinity);
  }

  protected loadFallbackBlocks(): void {
    // Copied because the signal takes a mutable array, while the constant is shared and readonly.
    this.blocks.set([...FALLBACK_BLOCKS]);
  }
}
