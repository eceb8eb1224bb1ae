import { Component, OnDestroy, OnInit, computed, input, output, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonThumbnail } from '@ionic/angular/ion-thumbnail';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreFileHelper } from '@/services/file-helper';
import { CoreFilepool } from '@/services/filepool';
import { ignoreErrors } from '@/services/utils/utils/promises';
import {
  CoreApp,
  CoreDomUtils,
  CoreMimetypeUtils,
  CorePluginFile,
  CoreSites,
  CoreTextUtils,
  CoreUrlUtils,
  CoreUtils,
} from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEventObserver, CoreEvents } from '@/singletons/events';
import { CoreDownloadRefreshComponent } from '../download-refresh/download-refresh';

/** The row of a site file: a tap opens it, its button keeps it on the device. */
@Component({
  selector: 'core-file',
  imports: [
    CoreDownloadRefreshComponent,
    CoreFormatDatePipe,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonThumbnail,
    TranslatePipe,
  ],
  templateUrl: './file.html',
  styleUrl: './file.css',
})
export class CoreFileComponent implements OnInit, OnDestroy {
  readonly file = input<CoreWSFileRecord>();
  /** Whose file it is. */
  readonly component = input<string>();
  readonly componentId = input<string | number>();
  readonly canDelete = input<unknown>(false);
  /** A copy on the device may always be an old one. */
  readonly alwaysDownload = input<unknown>(false);
  readonly canDownload = input<unknown>(true);
  readonly showSize = input<unknown>(true);
  readonly showTime = input<unknown>(true);
  /** The screen deletes the file. */
  readonly onDelete = output<void>();

  protected readonly fileName = computed(() => this.file()?.filename ?? '');
  protected readonly fileSizeReadable = computed(() => {
    const size = this.file()?.filesize ?? 0;
    return isSet(this.showSize()) && size > 0 ? CoreTextUtils.instance.bytesToSize(size, 2) : '';
  });
  protected readonly time = computed(() => (isSet(this.showTime()) ? (this.file()?.timemodified ?? 0) * 1000 : 0));
  protected readonly fileIcon = computed(() => {
    const { mimetype, filename = '' } = this.file() ?? {};
    return mimetype
      ? CoreMimetypeUtils.instance.getMimetypeIcon(mimetype)
      : CoreMimetypeUtils.instance.getFileIcon(filename);
  });
  protected readonly isDeletable = computed(() => isSet(this.canDelete()));
  protected readonly canTrustDownload = computed(() => !isSet(this.alwaysDownload()) && !this.file()?.isexternalfile);

  protected readonly state = signal<string | undefined>(undefined);
  protected readonly isDownloading = signal(false);
  /** What the site allows, once it is known. */
  protected readonly mayDownload = signal(false);

  private siteId = '';
  private observer?: CoreEventObserver;
  private opening?: Promise<void>;
  private destroyed = false;
  private calculations = 0;

  ngOnInit(): void {
    if (!this.file()) {
      return;
    }
    this.siteId = CoreSites.instance.getCurrentSiteId();
    this.mayDownload.set(isSet(this.canDownload()));
    if (this.mayDownload()) {
      void this.calculateState();
      void this.followPool();
    }
  }

  ngOnDestroy(): void {
    this.destroyed = true;
    this.observer?.off();
  }

  /** Finds out again whether the file is on the device. */
  async calculateState(): Promise<void> {
    if (!this.siteId) {
      return;
    }
    const calculation = ++this.calculations;
    const { fileurl = '', timemodified = 0 } = this.file() ?? {};
    const [state, site] = await Promise.all([
      CoreFilepool.instance.getFileStateByUrl(this.siteId, fileurl, timemodified),
      ignoreErrors(CoreSites.instance.getSite(this.siteId)),
    ]);
    // A later event may have been answered sooner, and the user may have left the site.
    if (site && calculation === this.calculations) {
      this.state.set(state);
      this.mayDownload.set(site.canDownloadFiles());
      this.isDownloading.set(site.canDownloadFiles() && state === CoreConstants.DOWNLOADING);
    }
  }

  protected openOnTap(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    return this.open();
  }

  /** Opens the file, fetched first when that is needed. Failures are shown. */
  open(): Promise<void> {
    // Who taps again while a slow site is at work wants the file once.
    this.opening ??= this.fetchAndOpen().finally(() => (this.opening = undefined));
    return this.opening;
  }

  private async fetchAndOpen(): Promise<void> {
    const file = this.file();
    if (!file || !this.siteId) {
      return;
    }
    if (this.mayDownload() && !this.state()) {
      // Tapped before it was known that the file is on the device.
      await ignoreErrors(this.calculateState());
    }
    if (this.isNotDownloadable()) {
      this.openDirectly(file.fileurl ?? '');
      return;
    }
    // What waits for its download may have an older copy: the helper looks.
    const mayBeHere = this.state() === CoreConstants.DOWNLOADING;
    if (!CoreApp.instance.isOnline() && !mayBeHere && !CoreFileHelper.instance.isStateDownloaded(this.state() ?? '')) {
      void CoreDomUtils.instance.showErrorModal('core.networkerrormsg', true);
      return;
    }

    try {
      await CoreFileHelper.instance.downloadAndOpenFile(
        file,
        this.component(),
        this.componentId(),
        this.state(),
        (progress) => {
          if ('calculating' in progress && progress.calculating) {
            this.isDownloading.set(true);
          }
        },
      );
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordownloading', true);
    }
    // A film that plays from the site is never downloaded, so no event would end the spinner.
    await this.calculateState();
  }

  /** Keeps the file on the device. Failures are shown. */
  async download(): Promise<void> {
    const file = this.file();
    if (!file || !this.siteId || this.isDownloading()) {
      return;
    }
    if (this.isNotDownloadable()) {
      this.openDirectly(file.fileurl ?? '');
      return;
    }
    if (!CoreApp.instance.isOnline()) {
      void CoreDomUtils.instance.showErrorModal('core.networkerrormsg', true);
      return;
    }

    try {
      const size = await CorePluginFile.instance.getFileSize(file, this.siteId);
      if (size) {
        await CoreDomUtils.instance.confirmDownloadSize({ size, total: true });
      }
      const { fileurl = '', timemodified = 0 } = file;
      // Without it a refresh would find the copy good enough.
      await ignoreErrors(CoreFilepool.instance.invalidateFileByUrl(this.siteId, fileurl));
      this.isDownloading.set(true);
      await CoreFilepool.instance.addToQueueByUrl(
        this.siteId,
        fileurl,
        this.component(),
        this.componentId(),
        timemodified,
        undefined,
        undefined,
        0,
        file,
      );
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordownloading', true);
      await this.calculateState();
    }
  }

  protected delete(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    if (this.isDeletable()) {
      this.onDelete.emit();
    }
  }

  private async followPool(): Promise<void> {
    try {
      const name = await CoreFilepool.instance.getFileEventNameByUrl(this.siteId, this.file()?.fileurl ?? '');
      if (!this.destroyed) {
        this.observer = CoreEvents.on(name, () => void this.calculateState());
      }
    } catch {
      // A file that cannot be downloaded has no events.
    }
  }

  private isNotDownloadable(): boolean {
    return !this.mayDownload() || !this.state() || this.state() === CoreConstants.NOT_DOWNLOADABLE;
  }

  private openDirectly(url: string): void {
    const opening = CoreUrlUtils.instance.isLocalFileUrl(url)
      ? CoreUtils.instance.openFile(url)
      : CoreUtils.instance.openOnlineFile(CoreUrlUtils.instance.unfixPluginfileURL(url));
    void ignoreErrors(opening);
  }
}

function isSet(value: unknown): boolean {
  return CoreUtils.instance.isTrueOrOne(value);
}
