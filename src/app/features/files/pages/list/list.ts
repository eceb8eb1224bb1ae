/*
 * Shows one folder: the top of a root, or the one that `path` leads to. At the start the page
 * works out what the user may see, picks a root from that and opens `folder`, whose reader fetches
 * the entries; the computed signals derive the rest of the screen from this state. Another root
 * reuses the page and its screen data, while a subfolder opens as a new page of the same class.
 * Without a root nothing is read and the list is empty.
 */
import { Component, OnInit, computed, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreFileComponent } from '@/components/file/file';
import { CoreFolderComponent } from '@/components/folder/folder';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMoreRowsComponent } from '@/components/more-rows/more-rows';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFabDirective } from '@/directives/fab';
import { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import {
  AddonFiles,
  AddonFilesEntry,
  AddonFilesPrivateInfo,
  AddonFilesProvider,
  AddonFilesRoot,
} from '../../services/files';
import { AddonFilesHelper } from '../../services/files-helper';

/** One folder of the user's files, or of the site's. */
@Component({
  selector: 'page-addon-files-list',
  imports: [
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreFileComponent,
    CoreFolderComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreMoreRowsComponent,
    CoreNoticeComponent,
    CorePageHeaderComponent,
    IonContent,
    IonFab,
    IonFabButton,
    IonIcon,
    IonItem,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
    TranslatePipe,
  ],
  templateUrl: 'list.html',
})
export class AddonFilesListPage implements OnInit {
  readonly title = input<string>();
  /**
   * Called `root` from outside, since the class keeps the current choice in a signal of that name.
   * It can hold any text, so ngOnInit() accepts just 'my' and 'site'.
   */
  readonly startRoot = input<string | undefined>(undefined, { alias: 'root' });
  /** The `link` of a folder; without one the page shows the top folder. */
  readonly path = input<string>();

  protected readonly component = AddonFilesProvider.COMPONENT;
  protected readonly root = signal<AddonFilesRoot | undefined>(undefined);
  protected readonly showPrivateFiles = signal(false);
  protected readonly showSiteFiles = signal(false);
  protected readonly showUpload = signal(false);
  /**
   * The root and path are looked up at each reading, not when this is created, so one object
   * serves both roots.
   */
  private readonly folder = new CoreScreenData((options) => this.readFolder(options), 'core.errorloadingcontent');
  /**
   * Without a root the folder is never opened, so there is nothing to wait for.
   */
  protected readonly filesLoaded = computed(() => !this.root() || this.folder.isLoaded());
  protected readonly failure = this.folder.failure;
  /** Missing when they couldn't be had. */
  protected readonly files = computed(() => (this.root() ? this.folder.data()?.files : []));
  /** A long list is drawn bit by bit. */
  protected readonly drawn = signal(20);
  /**
   * The path has to be tested as well: in a subfolder the root says nothing about what is listed.
   * openFolder() passes none, so a folder of the site can be shown while the root is 'my'.
   */
  protected readonly canChooseRoot = computed(() => this.showPrivateFiles() && this.showSiteFiles() && !this.path());
  protected readonly canUpload = computed(() => this.showUpload() && this.root() !== 'site' && !this.path());
  /**
   * The info is read just for the top of the private files, so elsewhere this stays undefined. It
   * does so too when there are 0 files, or when the quota is 0 or unknown.
   */
  protected readonly quota = computed(() => {
    const info = this.folder.data()?.info;
    const { bytesToSize } = CoreTextUtils.instance;
    return this.userQuota && info?.filecount
      ? { used: bytesToSize(info.filesizewithoutreferences, 1), total: bytesToSize(this.userQuota, 1) }
      : undefined;
  });

  /**
   * Read once per page. `quota` can use it although it stands above, because a computed runs when
   * it is first read, after the fields are set.
   */
  private readonly userQuota = CoreSites.instance.getCurrentSite()?.getInfo()?.userquota;

  constructor() {
    // Updates what may be seen, but leaves the chosen root and the listed files as they are.
    listenToSite(CoreEvents.SITE_UPDATED, () => this.setVisibility());
  }

  ngOnInit(): void {
    // Must come before the root is chosen: until then the signals are false, and a page opened
    // without a root would stay empty.
    this.setVisibility();
    const given = this.startRoot();
    const root = given === 'my' || given === 'site' ? given : undefined;
    // What the user may see counts just when no valid root was given. With 'other' given and only
    // the site's files visible, the first step yields undefined and the result is 'site'.
    this.root.set(root ?? (this.showPrivateFiles() ? 'my' : this.showSiteFiles() ? 'site' : undefined));
    if (this.root()) {
      void this.folder.open();
    }
  }

  protected async rootChanged(root: AddonFilesRoot): Promise<void> {
    // Set before opening, since readFolder() takes the root from this signal. Clearing in between
    // keeps the files of the former root from standing under the new choice.
    this.root.set(root);
    this.folder.clear();
    await this.folder.open();
  }

  protected async refreshData(refresher: RefresherCustomEvent): Promise<void> {
    await this.refreshFiles();
    void refresher.target.complete();
  }

  protected openFolder({ link, filename }: AddonFilesEntry): void {
    void CoreNavigator.instance.push('AddonFilesListPage', { path: link, title: filename });
  }

  protected async uploadFile(): Promise<void> {
    try {
      // The info lets the helper work out the room that is left. With a quota of 100 bytes and 100
      // in use the room is 0, and it throws before a file can be chosen; without the info it sets
      // no limit.
      await AddonFilesHelper.instance.uploadPrivateFile(this.folder.data()?.info);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.fileuploader.errorwhileadding', true);
      // A cancelled upload ends here; other failures go on to the refresh below.
      if (CoreDomUtils.instance.isCanceledError(error)) {
        return;
      }
    }
    // Also after a failure: only the answer may have been lost, and the file is there.
    await this.refreshFiles();
  }

  protected async refreshFiles(): Promise<void> {
    if (this.root()) {
      await this.folder.refresh();
    }
  }

  private setVisibility(): void {
    this.showPrivateFiles.set(AddonFiles.instance.canViewPrivateFiles());
    this.showSiteFiles.set(AddonFiles.instance.canViewSiteFiles());
    this.showUpload.set(AddonFiles.instance.canUploadFiles());
  }

  private async readFolder(
    options: CoreReadOptions,
  ): Promise<{ files: AddonFilesEntry[]; info?: AddonFilesPrivateInfo }> {
    // The default is there for the type: the methods that open or refresh the folder do so with a
    // root set.
    const [root = 'my', path] = [this.root(), this.path()];
    // Both are asked for at once. If the listing fails, the whole reading fails, so that it can't
    // pass for an empty folder.
    const [files, info] = await Promise.all([
      AddonFiles.instance.getFiles(root, path, options),
      // The files are there without it.
      root === 'my' && !path ? ignoreErrors(AddonFiles.instance.getPrivateFilesInfo(options)) : undefined,
    ]);
    return { files, info };
  }
}
