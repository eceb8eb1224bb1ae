/*
 * Shows one folder of an account's shared files, as a page or as a modal that answers with a file.
 * The inputs give the starting account and folder; from then on two signals hold them, and
 * whatever changes these calls reload. Each listing ends in loadFiles, which numbers its calls so
 * that a slow one can't overwrite a later one. A page opens a subfolder as another page, while a
 * modal changes its path in place.
 */
import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreFolderComponent } from '@/components/folder/folder';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreLocalFileComponent } from '@/components/local-file/local-file';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import type { DeviceEntry, DeviceFileEntry } from '@/device/file';
import { CoreDomUtils, CoreFile, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { switchParam } from '@/singletons/params';
import { ModalController, Translate } from '@/singletons/platform';
import { CoreSitePickerComponent } from '../../components/site-picker/site-picker';
import { CoreSharedFiles } from '../../services/shared-files';

/** The files that other apps handed over: to look at, to rename and delete, or to choose one. */
@Component({
  selector: 'page-core-shared-files-list',
  imports: [
    CoreEmptyBoxComponent,
    CoreFolderComponent,
    CoreLoadingComponent,
    CoreLocalFileComponent,
    CorePageHeaderComponent,
    CoreSitePickerComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: 'list.html',
})
export class CoreSharedFilesListPage implements OnInit {
  /**
   * Read once, in ngOnInit. Later changes of this input or of the path have no effect.
   */
  readonly startSiteId = input<string | undefined>(undefined, { alias: 'siteId' });
  readonly startPath = input<string | undefined>(undefined, { alias: 'path' });
  /** Limits the files. A page that was opened by name finds them among its records. */
  readonly mimetypes = input<readonly string[]>();
  readonly isModal = input(undefined, { transform: switchParam });
  /** Files can be renamed and deleted. */
  readonly manage = input(undefined, { transform: switchParam });
  /** A tap on a file closes the modal with it. */
  readonly pick = input(undefined, { transform: switchParam });
  readonly hideSitePicker = input(undefined, { transform: switchParam });

  /**
   * Empty as long as no account is known; loadFiles then shows an empty list without asking the
   * service.
   */
  protected readonly siteId = signal('');
  protected readonly path = signal('');
  /** Absent until a listing has succeeded. */
  protected readonly files = signal<DeviceEntry[] | undefined>(undefined);
  /**
   * False from reload until the latest listing has ended, well or badly. Pulling to refresh leaves
   * it as it is.
   */
  protected readonly filesLoaded = signal(false);
  protected readonly title = computed(
    () =>
      CoreFile.instance.getFileAndDirectoryFromPath(this.path()).name ||
      Translate.instance.instant('core.sharedfiles.sharedfiles'),
  );

  private readonly records = CoreNavigator.instance.getRecords<{ mimetypes: string[] }>();
  /** Only the latest listing may change the screen. */
  private listings = 0;

  constructor() {
    // Triggered when storeFileInSite has written a file. Files of other accounts don't change what
    // is shown here.
    const observer = CoreEvents.on<{ siteId: string }>(CoreEvents.FILE_SHARED, ({ siteId }) => {
      if (siteId === this.siteId()) {
        void this.reload();
      }
    });
    // Without this the listener would outlive the page and go on listing files for it.
    inject(DestroyRef).onDestroy(() => observer.off());
  }

  /**
   * Inputs aren't set yet in the constructor, so the start values are taken here. An empty account
   * id falls back to the current account.
   */
  ngOnInit(): void {
    this.siteId.set(this.startSiteId() || CoreSites.instance.getCurrentSiteId());
    this.path.set(this.startPath() ?? '');
    void this.open();
  }

  /**
   * loadFiles handles its own errors, so the refresher is completed after a failure too.
   */
  protected async refreshFiles(refresher: RefresherCustomEvent): Promise<void> {
    await this.loadFiles();
    void refresher.target.complete();
  }

  /**
   * From "a", the folder "b" leads to "a/b". The pushed page gets the same settings, so that
   * picking, managing and the file types stay as they are further down.
   */
  protected openFolder({ name }: DeviceEntry): void {
    const path = CoreTextUtils.instance.concatenatePaths(this.path(), name);
    if (this.isModal()) {
      this.path.set(path);
      void this.reload();
      return;
    }
    void CoreNavigator.instance.push('CoreSharedFilesListPage', {
      path,
      manage: this.manage(),
      pick: this.pick(),
      siteId: this.siteId(),
      mimetypes: this.getMimetypes(),
      isModal: this.isModal(),
    });
  }

  /**
   * Back to the top, as the other account need not have the folder that was open.
   */
  protected changeSite(siteId: string): void {
    this.siteId.set(siteId);
    this.path.set('');
    void this.reload();
  }

  /**
   * The helper's pickFile returns this file; if the modal closes without one, it throws a
   * CoreCanceledError.
   */
  protected filePicked(file: DeviceFileEntry): void {
    void ModalController.instance.dismiss(file);
  }

  /**
   * The index is the place in the files signal. Only the list on screen is changed here.
   */
  protected fileDeleted(index: number): void {
    this.files.update((files) => files?.filter((_, place) => place !== index));
  }

  /**
   * The entry keeps its place even if the new name sorts elsewhere; the next listing puts it in
   * order.
   */
  protected fileRenamed(index: number, { file }: { file: DeviceFileEntry }): void {
    this.files.update((files) => files?.map((other, place) => (place === index ? file : other)));
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  private async open(): Promise<void> {
    if (!this.siteId()) {
      // The settings can be open before anybody has signed in.
      const [first] = await CoreSites.instance.getSortedSites();
      // Stays empty when the device has no accounts.
      this.siteId.set(first?.id ?? '');
    }
    await this.reload();
  }

  private async reload(): Promise<void> {
    this.filesLoaded.set(false);
    await this.loadFiles();
  }

  private async loadFiles(): Promise<void> {
    // If listing 1 is still running when another account is chosen, that starts listing 2. When 1
    // ends, the numbers differ, and its files, its error and its end are all ignored.
    const listing = ++this.listings;
    try {
      const files = this.siteId()
        ? await CoreSharedFiles.instance.getSiteSharedFiles(this.siteId(), this.path(), this.getMimetypes())
        : [];
      if (listing === this.listings) {
        this.files.set(files);
      }
    } catch (error) {
      // Files from an earlier listing stay on screen after a failure.
      if (listing === this.listings) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorloadingcontent', true);
      }
    }
    if (listing === this.listings) {
      this.filesLoaded.set(true);
    }
  }

  /**
   * Undefined means files of all types, and so does an empty list. An empty list as input still
   * counts as given and keeps the records out.
   */
  private getMimetypes(): readonly string[] | undefined {
    // Under a modal lies a page with records of its own.
    return this.mimetypes() ?? (this.isModal() ? undefined : this.records.mimetypes);
  }
}
