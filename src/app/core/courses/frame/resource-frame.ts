import {
  DestroyRef,
  Directive,
  OnInit,
  Signal,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreRefreshControl, CoreScreenData } from '@/services/sites/screen-data';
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

/** All that the screen of an activity shows, read as a whole. */
export interface CoreActivityContent<Activity extends CoreActivityRecord = CoreActivityRecord> {
  activity: Activity;
  /** Something waits on the device. */
  hasOffline?: boolean;
  /** HTML of a warning above the content. */
  warning?: string;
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
 * opened. A type says what it reads (`read`) and draws `content` inside a
 * `core-course-module-frame`. What the device knows shows first, and no late answer takes the place of a newer one.
 */
@Directive()
export abstract class CoreCourseResourceFrameComponent<
  Content extends CoreActivityContent = CoreActivityContent,
  Choice extends object = object,
>
  implements OnInit, CoreCourseModuleScreen
{
  readonly module = input.required<CoreCourseModuleRecord>();
  readonly courseId = input.required<number>();
  /** The record of the activity, each time it was read. */
  readonly dataRetrieved = output<Content['activity']>();

  /** Under which its files are stored, with the module's id. */
  abstract readonly component: string;
  readonly componentId = computed(() => this.module().id);

  private readonly reading = new CoreScreenData<Content, Choice>(
    (options, choice) => this.read(options, choice),
    'core.course.errorgetmodule',
    () => this.firstChoice(),
  );
  /** What the user wants to see of it: see `choose`. */
  readonly wanted = this.reading.wanted;
  /** What is shown answers an earlier choice: hide it. */
  readonly isPending = this.reading.isPending;
  readonly content = this.reading.data.asReadonly();
  readonly activity = computed<Content['activity'] | undefined>(() => this.content()?.activity);
  /** The first load has ended, well or not. */
  readonly loaded = this.reading.isLoaded.asReadonly();
  /** The site is being asked: nobody should act on what is shown where that may be old. */
  readonly isAsking = this.reading.isAsking.asReadonly();
  /** Something has changed that isn't shown yet: "Nothing submitted" would be wrong now. */
  readonly isOvertaken = signal(false);
  /** Why there is nothing to show. */
  readonly failure = computed(() => (this.content() ? undefined : this.reading.failure()));

  /** The key of what is said when there is nothing, and no reason for it. */
  readonly failureText: string = 'core.course.errorgetmodule';

  /** The name of the activity, once it is known. HTML. */
  readonly title: Signal<string> = computed(() => this.activity()?.name ?? '');
  readonly description = computed(() => this.activity()?.intro ?? '');
  /** Whether the description stands above the content; the menu offers it anyway. */
  readonly displayDescription: Signal<boolean> = signal(true);
  /** HTML. */
  readonly warning: Signal<string> = computed(() => this.content()?.warning ?? '');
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
   * without it, an activity that is done "when viewed" never is. Some functions want more.
   */
  protected readonly viewed?: readonly [method: string, idName: string, more?: Readonly<Record<string, unknown>>];

  protected readonly destroyRef = inject(DestroyRef);
  private viewTold = false;

  constructor() {
    effect(() => {
      const activity = this.activity();
      if (activity) {
        untracked(() => this.dataRetrieved.emit(activity));
      }
    });
  }

  /** Reads all that the screen shows. Sets nothing: its answer may come too late to be shown. */
  protected abstract read(options: CoreReadOptions, choice: Choice): Promise<Content>;

  /** What the screen opens with, where people choose what they see. */
  protected firstChoice(): Choice {
    return {} as Choice;
  }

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
        !site.isFeatureDisabled('CoreMainMenuDelegate_AddonBlog') &&
        site.wsAvailable('core_blog_get_entries'),
    );
    void this.load();
  }

  /** The first load, and another try after it failed. */
  async load(): Promise<void> {
    await this.reading.tryAgain();
    this.contentRead();
  }

  /** Reads again what has changed. Nobody has asked for it, so nobody hears when that fails. */
  async reload(): Promise<void> {
    this.isOvertaken.set(true);
    await this.reading.reloadQuietly();
    this.isOvertaken.set(false);
    this.contentRead();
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
    await this.reading.refresh();
    this.contentRead();
  }

  /** Shows something else of the activity: another group, another order. Until that is there `isPending`. */
  protected async choose(change: Partial<Choice>): Promise<void> {
    await this.reading.choose(change);
    this.contentRead();
  }

  /** For what the user does on the screen: it shows at once, before the site is asked again. */
  protected change(change: (content: Content) => Content): void {
    const content = this.content();
    if (content) {
      this.reading.show(change(content));
    }
  }

  protected setBusy(busy: boolean): void {
    this.refreshIcon.set(busy ? 'spinner' : 'refresh');
  }

  private contentRead(): void {
    const activity = this.activity();
    if (this.destroyRef.destroyed) {
      return;
    }
    if (activity) {
      this.tellView(activity);
    }
    void this.updateDownload();
  }

  /** Once for each time that it is opened. */
  private tellView({ id }: CoreActivityRecord): void {
    if (this.viewed && !this.viewTold) {
      this.viewTold = true;
      const [method, idName, more] = this.viewed;
      void CoreCourseViews.instance.logModuleView(method, { [idName]: id, ...more }, this.module(), this.courseId());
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
