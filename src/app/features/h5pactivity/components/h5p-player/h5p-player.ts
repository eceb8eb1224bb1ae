/*
 * Stands in for a package within a text until the user asks to play it. `prepare` asks the site
 * for the file behind the address and, when that works, follows the state of the copy on the
 * device; if it doesn't, downloading stays off but playing remains possible. `play` then brings in
 * the frame component, which picks the copy or the site's player by `fileUrl`. The state signals
 * are refreshed by file events and after each download attempt.
 */
import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDownloadRefreshComponent } from '@/components/download-refresh/download-refresh';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreContentHost } from '@/services/content-host';
import { CoreFilepool } from '@/services/filepool';
import { CoreDomUtils, CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { CoreH5P, CoreH5PDisplayOptions } from '../../services/h5p';
import { CoreH5PIframeComponent } from '../h5p-iframe/h5p-iframe';

/** H5P content inside a text of the site. It takes nothing from a slow network before the user wants to see it. */
@Component({
  selector: 'core-h5p-player',
  imports: [CoreDownloadRefreshComponent, CoreH5PIframeComponent, IonButton, IonIcon, TranslatePipe],
  templateUrl: './h5p-player.html',
  styleUrl: './h5p-player.css',
})
export class CoreH5PPlayerComponent implements OnInit {
  /** The page of the site that plays it, as the text names it. */
  readonly src = input.required<string>();
  /** To what the package belongs on the device. */
  readonly component = input<string>();
  readonly componentId = input<string | number>();

  protected readonly showPackage = signal(false);
  protected readonly state = signal<string>(CoreConstants.NOT_DOWNLOADABLE);
  /**
   * Stays true until `prepare` is through, with or without a file.
   */
  protected readonly calculating = signal(true);
  protected readonly canDownload = signal(false);

  /**
   * The address in the text carries the package's own address as `url` and the display options as
   * flags.
   */
  protected readonly urlParams = computed(() => CoreUrlUtils.instance.extractUrlParams(this.src()));
  protected readonly displayOptions = computed<CoreH5PDisplayOptions>(() => {
    const shows = (name: string): boolean => this.urlParams()[name] === '1';
    return { frame: shows('frame'), export: shows('export'), embed: shows('embed'), copyright: shows('copyright') };
  });
  /** The file that the site gives for the package: the device knows the copy by its name. */
  private readonly file = signal<CoreWSFileRecord | undefined>(undefined);
  /**
   * Before the site has answered, or when it can't, the `url` parameter serves instead; without
   * that it is empty.
   */
  protected readonly fileUrl = computed(() => this.file()?.fileurl ?? this.urlParams()['url'] ?? '');

  private readonly destroyRef = inject(DestroyRef);
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly logger = CoreLogger.getInstance('CoreH5PPlayer');

  ngOnInit(): void {
    void this.prepare();
  }

  protected play(event: Event): void {
    // The text around it may open at a tap.
    event.preventDefault();
    event.stopPropagation();
    this.showPackage.set(true);
  }

  /**
   * Fetches the package and then installs the content host, which is needed to play the copy. An
   * error in either step is shown, and the state is read again in both cases, as the file may have
   * arrived even so.
   */
  protected async download(): Promise<void> {
    const { filesize = 0, timemodified } = this.file() ?? {};
    try {
      // Without a known size, 0 is passed and `total` is false, which marks the size as
      // incomplete.
      await CoreDomUtils.instance.confirmDownloadSize({ size: filesize, total: filesize > 0 });
      await CoreFilepool.instance.downloadUrl(
        this.siteId,
        this.fileUrl(),
        false,
        this.component(),
        this.componentId(),
        timemodified,
      );
      await CoreContentHost.instance.install();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordownloading', true);
    }
    await this.updateState();
  }

  private async prepare(): Promise<void> {
    const url = this.urlParams()['url'];
    if (url && CoreH5P.instance.canDownload() && CoreContentHost.instance.isAvailable()) {
      try {
        // The file has to be set before `followState`, which gives up without it and takes the
        // event's name from `fileUrl`.
        this.file.set(await CoreH5P.instance.getPackageFile(url, this.displayOptions(), { siteId: this.siteId }));
        await this.followState();
      } catch (error) {
        // It can still be played on the site.
        this.logger.warn('A package can not be downloaded', error);
      }
    }
    this.calculating.set(false);
  }

  private async followState(): Promise<void> {
    if (!this.file()) {
      return;
    }
    const name = await CoreFilepool.instance.getFileEventNameByUrl(this.siteId, this.fileUrl());
    // Listening begins before the state is first read, so a change in between isn't lost.
    const observer = CoreEvents.on(name, () => void this.updateState());
    // The component may have been destroyed during the wait for the name; the observer would then
    // stay on for good.
    if (this.destroyRef.destroyed) {
      observer.off();
      return;
    }
    this.destroyRef.onDestroy(() => observer.off());
    await this.updateState();
    // Comes last, so that the download button doesn't appear with a state that hasn't been read.
    this.canDownload.set(true);
  }

  private async updateState(): Promise<void> {
    // The site's time may be null, which is passed on as missing.
    const timemodified = this.file()?.timemodified ?? undefined;
    this.state.set(await CoreFilepool.instance.getFileStateByUrl(this.siteId, this.fileUrl(), timemodified));
  }
}
