/*
 * Chooses where a package plays and keeps the frame as high as its content. A copy on the device
 * is published through `publishPackage`, whose messages arrive in `hear`; without a copy, or when
 * opening it fails, the frame gets the address of the site's player, whose window messages arrive
 * in `hearOnlinePlayer`. Both ways end in `setHeight`, but attempts are reported from here just
 * for the stored copy. Until a source is set, the template shows the loading state.
 */
import { Component, DestroyRef, OnInit, inject, input, output, signal } from '@angular/core';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreContentHost } from '@/services/content-host';
import { CoreFilepool } from '@/services/filepool';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';
import { AddonModH5PActivityReports } from '../../services/attempt-reports';
import { CoreH5PDisplayOptions } from '../../services/h5p';
import { H5PMessage, publishPackage } from './h5p-page';

/** Until the content tells its own height. */
const FIRST_HEIGHT = 320;
/**
 * Limits what content can ask for: a told height of 50,000 becomes 20,000.
 */
const HIGHEST = 20_000;

/** Runs one H5P package: the copy on the device when there is one, else in the site's own player. */
@Component({
  selector: 'core-h5p-iframe',
  imports: [CoreIframeComponent, CoreLoadingComponent],
  template: `
    <core-loading [hideUntil]="iframeSrc()">
      @if (iframeSrc(); as src) {
        <core-iframe [src]="src" [iframeHeight]="height()" [allowFullscreen]="true" (loaded)="iframeLoaded($event)" />
      }
    </core-loading>
  `,
  styles: ':host { display: block }',
})
export class CoreH5PIframeComponent implements OnInit {
  /** Of the package on the site; its copy on the device goes by this name. */
  readonly fileUrl = input.required<string>();
  readonly displayOptions = input.required<CoreH5PDisplayOptions>();
  readonly onlinePlayerUrl = input.required<string>();
  /** Under which the site records the attempt. Without it, nobody hears of it. */
  readonly trackComponent = input<string>();
  /** Of the activity that owns the content. */
  readonly contextId = input<number>();
  readonly courseId = input<number>();
  readonly cmId = input<number>();

  /** An attempt was made: the site knows it, or will hear of it later. */
  readonly tracked = output();

  /**
   * Empty means that no source is chosen yet; the frame isn't created before.
   */
  protected readonly iframeSrc = signal('');
  protected readonly height = signal(FIRST_HEIGHT);

  private readonly logger = CoreLogger.getInstance('CoreH5PIframe');
  private readonly destroyRef = inject(DestroyRef);
  /**
   * Read once, so that a later report still goes to the site where the content was opened.
   */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private onlineFrame?: HTMLIFrameElement;

  /**
   * The listener is there before a source is chosen, so the first "hello" of a player can't be
   * missed. It hangs on the window and would outlive the component if it weren't removed.
   */
  ngOnInit(): void {
    const listener = (event: MessageEvent): void => this.hearOnlinePlayer(event);
    addEventListener('message', listener);
    this.destroyRef.onDestroy(() => removeEventListener('message', listener));
    void this.chooseSource();
  }

  protected iframeLoaded(frame: HTMLIFrameElement): void {
    this.onlineFrame = frame;
  }

  /**
   * An error while opening the copy is logged and leads to the same place as having none: the
   * site's player.
   */
  private async chooseSource(): Promise<void> {
    try {
      if (await this.playStored()) {
        return;
      }
    } catch (error) {
      this.logger.error('A stored package could not be opened', error);
    }
    await this.playOnline();
  }

  private async playStored(): Promise<boolean> {
    const pool = CoreFilepool.instance;
    const state = await pool.getFileStateByUrl(this.siteId, this.fileUrl());
    // An outdated copy plays too. Whether a newer package should be fetched first is left to the
    // component around this one.
    const isStored = state === CoreConstants.DOWNLOADED || state === CoreConstants.OUTDATED;
    if (!isStored || !CoreContentHost.instance.isAvailable()) {
      return false;
    }
    const { publication, address } = await publishPackage(
      await pool.getInternalUrlByUrl(this.siteId, this.fileUrl()),
      this.fileUrl(),
      this.onlinePlayerUrl(),
      this.displayOptions(),
      (message) => void this.hear(message),
    );
    // The component can be gone by the time the package is open. The publication then ends at
    // once, as no destroy callback is left to do it.
    if (this.destroyRef.destroyed) {
      publication.end();
    } else {
      this.destroyRef.onDestroy(() => publication.end());
      this.iframeSrc.set(address);
    }
    // Also true when the component is gone, so that `chooseSource` doesn't go on to the site's
    // player.
    return true;
  }

  /** It asks who is there, unless the browser is signed in. */
  private async playOnline(): Promise<void> {
    const site = await CoreSites.instance.getSite(this.siteId);
    this.iframeSrc.set(await site.getAutoLoginUrl(this.onlinePlayerUrl(), false));
  }

  /**
   * Handles one message of the stored package; its parts are independent and may be missing. After
   * a failure the source changes to the site's player.
   */
  private async hear({ height, statements, failed }: H5PMessage): Promise<void> {
    if (failed !== undefined) {
      this.logger.error('A package does not run here', failed);
      await this.playOnline();
    }
    this.setHeight(height);
    const [component, contextId] = [this.trackComponent(), this.contextId()];
    // Both are needed to file the attempt. A context of 0 counts as missing.
    if (statements !== undefined && component && contextId) {
      try {
        const place = { courseId: this.courseId(), cmId: this.cmId() };
        await AddonModH5PActivityReports.instance.report(contextId, component, statements, this.siteId, place);
        // Comes after the report has been accepted; when that throws, the user sees the error and
        // `tracked` stays silent.
        this.tracked.emit();
      } catch (error) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_h5pactivity.errorsaveattempt', true);
      }
    }
  }

  /** The site's player has no port. It tells its height as H5P frames do everywhere. */
  private hearOnlinePlayer({ source, data }: MessageEvent): void {
    // Any window can post anything, so missing data becomes an empty object and the fields stay
    // unknown until they are checked.
    const { context, action, scrollHeight } = (data ?? {}) as Record<string, unknown>;
    // Messages count just from the window of the loaded frame. Before `iframeLoaded` there is
    // nothing to compare with, and they are dropped.
    if (!source || source !== this.onlineFrame?.contentWindow || context !== 'h5p') {
      return;
    }
    if (action === 'resize') {
      this.setHeight(scrollHeight);
    } else if (action === 'hello' || action === 'prepareResize') {
      // "hello" is answered with "hello", "prepareResize" with "resizePrepared". The origin of the
      // player's address is the target, so a frame that has moved to another origin doesn't get
      // the answer.
      const answer = { context: 'h5p', action: action === 'hello' ? 'hello' : 'resizePrepared' };
      (source as Window).postMessage(answer, new URL(this.onlinePlayerUrl()).origin);
    }
  }

  private setHeight(height: unknown): void {
    // Takes numbers above 0, which also keeps out NaN and a missing height; the old height then
    // stays. 600.2 becomes 601, so that the last line isn't cut off.
    if (typeof height === 'number' && height > 0) {
      this.height.set(Math.min(Math.ceil(height), HIGHEST));
    }
  }
}
