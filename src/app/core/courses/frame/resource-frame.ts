import { DestroyRef, Directive, OnInit, Signal, computed, inject, input, output, signal } from '@angular/core';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import type { CoreActivityRecord } from '../services/activity-records';
import { CoreCourseHelper } from '../services/course-helper';
import { CoreCourseModulePrefetch } from '../services/module-prefetch-delegate';
import { CoreCourseViews } from '../services/module-views';
import type { CoreCourseModuleRecord } from '../services/records';

/** What ends when a refresh has: a pull-to-refresh. */
export interface CoreRefreshControl {
  complete(): unknown;
}

/** What the page of a module asks of the screen inside. */
export interface CoreCourseModuleScreen {
  /** In place of the module's name. HTML. */
  readonly title?: Signal<string>;
  readonly canPull?: Signal<boolean>;
  doRefresh?(refresher: CoreRefreshControl): Promise<void>;
  /** The page became the visible one. */
  pageEntered?(): void;
  /** Another page covers it, or it is closed. */
  pageLeft?(): void;
}

const BLOG_PAGE = 'AddonBlogEntriesPage';

const DOWNLOAD_ITEMS: Readonly<Record<CoreDownloadStatus, { icon: string; text: string }>> = {
  notdownloaded: { icon: 'cloud-download', text: 'core.download' },
  downloading: { icon: 'spinner', text: 'core.downloading' },
  downloaded: { icon: 'cloud-done', text: 'core.downloaded' },
  outdated: { icon: 'refresh', text: 'core.course.refreshdownload' },
  notdownloadable: { icon: '', text: '' },
};

/**
 * The base of the screen of every resource: loading, refreshing, its copy on the device, telling the site that it was
 * opened. A type says what it reads (`fetchContent`, `invalidateContent`) and draws that inside a
 * `core-course-module-frame`.
 */
@Directive()
export abstract class CoreCourseResourceFrameComponent<Activity extends CoreActivityRecord = CoreActivityRecord>
  implements OnInit, CoreCourseModuleScreen
{
  readonly module = input.required<CoreCourseModuleRecord>();
  readonly courseId = input.required<number>();
  /** The record of the activity, each time it was read. */
  readonly dataRetrieved = output<Activity>();

  /** Under which its files are stored, with the module's id. */
  abstract readonly component: string;
  readonly componentId = computed(() => this.module().id);

  /** The name of the activity, once it is known. HTML. */
  readonly title = signal('');
  /** The first load has ended, well or not. */
  readonly loaded = signal(false);
  /** Why there is nothing to show. */
  readonly failure = signal<unknown>(undefined);
  readonly description = signal('');
  /** Whether the description stands above the content; the menu offers it anyway. */
  readonly displayDescription: Signal<boolean> = signal(true);
  /** HTML. */
  readonly warning = signal('');
  readonly externalUrl = computed(() => this.module().url ?? '');
  readonly blog = signal(false);

  readonly refreshIcon = signal('refresh');
  readonly prefetchStatusIcon = signal('');
  readonly prefetchText = signal('');
  /** What it takes on the device, for people. */
  readonly size = signal('');

  // How the menu of a type differs from most.
  readonly refreshText: string = 'core.refresh';
  readonly prefetchPriority: number = 600;
  readonly removePriority: number = 500;
  readonly canRefresh = computed(() => true);
  readonly canExpandDescription = computed(() => !!this.description());
  readonly canPrefetch = computed(() => !!this.prefetchStatusIcon());
  readonly canRemoveFiles = computed(() => !!this.size());
  /** Whether the screen can be pulled down to refresh it. */
  readonly canPull = computed(() => this.loaded());

  /**
   * The site's function that is told that the activity was opened, and the name of the argument that takes its number:
   * without it, an activity that is done "when viewed" never is.
   */
  protected readonly viewed?: readonly [method: string, idName: string];

  protected readonly destroyRef = inject(DestroyRef);
  private viewTold = false;

  /** Reads the activity and shows it. Gives its record. */
  protected abstract fetchContent(): Promise<Activity>;

  /**
   * For types that can show what the device knows while the site is asked: on a bad network that takes long. Gives the
   * record when there is enough to show.
   */
  protected async showKnown(): Promise<Activity | undefined> {
    return undefined;
  }

  /** Lets the next read ask the site again. */
  protected abstract invalidateContent(): Promise<unknown>;

  ngOnInit(): void {
    listenToSite<{ component: string; componentId: number | string }>(
      CoreEvents.PACKAGE_STATUS_CHANGED,
      ({ component, componentId }) => {
        if (component === this.component && Number(componentId) === this.module().id) {
          void this.updateDownload();
        }
      },
      this.destroyRef,
    );

    const site = CoreSites.instance.getCurrentSite();
    this.blog.set(
      CoreNavigator.instance.hasPage(BLOG_PAGE) &&
        !!site?.canUseAdvancedFeature('enableblogs') &&
        site.wsAvailable('core_blog_get_entries'),
    );
    void this.load();
  }

  /** The first load, and another try after it failed. */
  async load(): Promise<void> {
    this.loaded.set(false);
    const known = await ignoreErrors(this.showKnown());
    if (known && !this.destroyRef.destroyed) {
      this.showActivity(known);
      this.loaded.set(true);
    }
    await this.showContent();
    this.loaded.set(true);
  }

  /**
   * Reads everything again.
   *
   * @param refresher The pull-to-refresh that asked for it.
   * @param done The callback of the menu's item that did.
   * @param showErrors Whether the user asked to synchronise, and so wants to know why that failed.
   */
  async doRefresh(refresher?: CoreRefreshControl | null, done?: () => void, showErrors = false): Promise<void> {
    if (this.loaded()) {
      this.setBusy(true);
      try {
        await this.refreshContent(showErrors);
      } finally {
        this.setBusy(false);
      }
    }
    refresher?.complete();
    done?.();
  }

  expandDescription(): void {
    void CoreTextUtils.instance.viewText(Translate.instance.instant('core.description'), this.description(), {
      component: this.component,
      componentId: this.module().id,
      filter: true,
      contextLevel: 'module',
      instanceId: this.module().id,
      courseId: this.courseId(),
    });
  }

  gotoBlog(): void {
    void CoreNavigator.instance.push(BLOG_PAGE, { cmId: this.module().id });
  }

  /** Downloads the module, or what has changed since its last download. */
  async prefetch(done?: () => void): Promise<void> {
    try {
      await CoreCourseHelper.instance.downloadModule(this.module(), this.courseId(), true);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordownloading', true);
    } finally {
      done?.();
    }
  }

  /** Frees the space that the module takes. */
  async removeFiles(done?: () => void): Promise<void> {
    try {
      await CoreCourseHelper.instance.removeModuleData(this.module(), this.courseId());
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordeletefile', true);
    } finally {
      await this.updateDownload();
      done?.();
    }
  }

  /** The page became the visible one. */
  pageEntered(): void {
    // For types that care.
  }

  /** Another page covers it, or it is closed. */
  pageLeft(): void {
    // For types that care.
  }

  protected async refreshContent(_showErrors: boolean): Promise<void> {
    await Promise.all([
      ignoreErrors(this.invalidateContent()),
      ignoreErrors(CoreCourseModulePrefetch.instance.invalidateCourseUpdates(this.courseId())),
    ]);
    await this.showContent();
  }

  protected setBusy(busy: boolean): void {
    this.refreshIcon.set(busy ? 'spinner' : 'refresh');
  }

  /** What was shown before stays when it can't be read again. */
  protected async showContent(): Promise<void> {
    try {
      const activity = await this.fetchContent();
      if (this.destroyRef.destroyed) {
        return; // The user has left, and doesn't want to hear of it.
      }
      this.showActivity(activity);
      this.tellView(activity);
    } catch (error) {
      if (this.destroyRef.destroyed) {
        return;
      }
      if (this.loaded() && !this.failure()) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
      } else {
        this.failure.set(error);
      }
    }
    void this.updateDownload();
  }

  private showActivity(activity: Activity): void {
    this.failure.set(undefined);
    this.title.update((title) => activity.name || title);
    this.description.set(activity.intro ?? '');
    this.dataRetrieved.emit(activity);
  }

  /** Once for each time that it is opened. */
  private tellView({ id }: CoreActivityRecord): void {
    if (this.viewed && !this.viewTold) {
      this.viewTold = true;
      const [method, idName] = this.viewed;
      void CoreCourseViews.instance.logModuleView(method, { [idName]: id }, this.module(), this.courseId());
    }
  }

  private async updateDownload(): Promise<void> {
    const downloads = CoreCourseModulePrefetch.instance;
    const [state, bytes] = await Promise.all([
      ignoreErrors(downloads.getModuleDownloadState(this.module(), this.courseId())),
      ignoreErrors(downloads.getModuleStoredSize(this.module(), this.courseId())),
    ]);
    const { icon, text } = DOWNLOAD_ITEMS[state?.status ?? CoreConstants.NOT_DOWNLOADABLE];
    this.prefetchStatusIcon.set(icon);
    this.prefetchText.set(text && Translate.instance.instant(text));
    this.size.set(bytes ? CoreTextUtils.instance.bytesToSize(bytes) : '');
  }
}
