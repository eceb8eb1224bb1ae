import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreFileComponent } from '@/components/file/file';
import { CoreFolderComponent } from '@/components/folder/folder';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFabDirective } from '@/directives/fab';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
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
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonCard,
    IonContent,
    IonFab,
    IonFabButton,
    IonIcon,
    IonItem,
    IonLabel,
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
  readonly startRoot = input<string | undefined>(undefined, { alias: 'root' });
  /** The `link` of a folder; without one the page shows the top folder. */
  readonly path = input<string>();

  protected readonly component = AddonFilesProvider.COMPONENT;
  protected readonly root = signal<AddonFilesRoot | undefined>(undefined);
  protected readonly showPrivateFiles = signal(false);
  protected readonly showSiteFiles = signal(false);
  protected readonly showUpload = signal(false);
  protected readonly filesInfo = signal<AddonFilesPrivateInfo | undefined>(undefined);
  protected readonly files = signal<AddonFilesEntry[]>([]);
  protected readonly filesLoaded = signal(false);
  protected readonly canChooseRoot = computed(() => this.showPrivateFiles() && this.showSiteFiles() && !this.path());
  protected readonly canUpload = computed(() => this.showUpload() && this.root() !== 'site' && !this.path());
  protected readonly quota = computed(() => {
    const info = this.filesInfo();
    const { bytesToSize } = CoreTextUtils.instance;
    return this.userQuota && info?.filecount
      ? { used: bytesToSize(info.filesizewithoutreferences, 1), total: bytesToSize(this.userQuota, 1) }
      : undefined;
  });

  private readonly userQuota = CoreSites.instance.getCurrentSite()?.getInfo()?.userquota;
  /** Only the latest listing may change the screen. */
  private listings = 0;

  constructor() {
    const siteId = CoreSites.instance.getCurrentSiteId();
    const observer = CoreEvents.on(CoreEvents.SITE_UPDATED, () => this.setVisibility(), siteId);
    inject(DestroyRef).onDestroy(() => observer.off());
  }

  ngOnInit(): void {
    this.setVisibility();
    const given = this.startRoot();
    const root = given === 'my' || given === 'site' ? given : undefined;
    this.root.set(root ?? (this.showPrivateFiles() ? 'my' : this.showSiteFiles() ? 'site' : undefined));
    if (this.root()) {
      void this.fetchFiles();
    } else {
      this.filesLoaded.set(true);
    }
  }

  protected async rootChanged(root: AddonFilesRoot): Promise<void> {
    this.root.set(root);
    this.filesLoaded.set(false);
    await this.fetchFiles();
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
      await AddonFilesHelper.instance.uploadPrivateFile(this.filesInfo());
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.fileuploader.errorwhileadding', true);
      return;
    }
    this.filesLoaded.set(false);
    await this.refreshFiles();
  }

  private setVisibility(): void {
    this.showPrivateFiles.set(AddonFiles.instance.canViewPrivateFiles());
    this.showSiteFiles.set(AddonFiles.instance.canViewSiteFiles());
    this.showUpload.set(AddonFiles.instance.canUploadFiles());
  }

  private async refreshFiles(): Promise<void> {
    const root = this.root();
    if (root) {
      await CoreUtils.instance.ignoreErrors(
        CoreUtils.instance.allPromises([
          AddonFiles.instance.invalidateFiles(root, this.path()),
          AddonFiles.instance.invalidatePrivateFilesInfo(),
        ]),
      );
    }
    await this.fetchFiles();
  }

  private async fetchFiles(): Promise<void> {
    const listing = ++this.listings;
    const root = this.root();
    const path = this.path();
    try {
      const [files, info] = await Promise.all([
        root ? AddonFiles.instance.getFiles(root, path) : [],
        // The files are there without it.
        root === 'my' && !path ? CoreUtils.instance.ignoreErrors(AddonFiles.instance.getPrivateFilesInfo()) : undefined,
      ]);
      if (listing === this.listings) {
        this.files.set(files);
        this.filesInfo.set(info);
      }
    } catch (error) {
      if (listing === this.listings) {
        this.files.set([]);
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorloadingcontent', true);
      }
    }
    if (listing === this.listings) {
      this.filesLoaded.set(true);
    }
  }
}
