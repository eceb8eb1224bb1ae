import {
  Component,
  DestroyRef,
  ElementRef,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { DomSanitizer, SafeResourceUrl } from '@angular/platform-browser';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContentHost, CoreContentPublication, CoreContentPlayer } from '@/services/content-host';
import { CoreIframeUtils } from '@/services/utils/iframe';
import { CoreDomUtils, CoreFile, CoreUrlUtils, CoreUtils } from '@/singletons/companions';
import { isContentUrl } from '@/singletons/file-area';

/** A page that never finishes loading is shown as far as it has got. */
const IFRAME_TIMEOUT = 15000;

/** What can hold scripts. Stored files of these types are shown on the host of packages. */
const PAGES = /\.(x?html?|xml|svg)$/i;

/** Shows a web page, a page stored on the device, or one that `CoreContentHost` has published, inside a screen. */
@Component({
  selector: 'core-iframe',
  imports: [IonSpinner, TranslatePipe],
  templateUrl: 'iframe.html',
  styleUrl: 'iframe.css',
})
export class CoreIframeComponent {
  /** An empty one ends the page that is shown. */
  readonly src = input<string>();
  readonly iframeWidth = input<string | number>();
  readonly iframeHeight = input<string | number>();
  readonly allowFullscreen = input<boolean | number | string>();

  /** The frame, after each page that it has loaded. */
  readonly loaded = output<HTMLIFrameElement>();

  protected readonly safeUrl = signal<SafeResourceUrl | undefined>(undefined);
  protected readonly loading = signal(false);
  protected readonly width = computed(() => this.sizeOf(this.iframeWidth()));
  protected readonly height = computed(() => this.sizeOf(this.iframeHeight()));
  protected readonly fullscreen = computed(() => CoreUtils.instance.isTrueOrOne(this.allowFullscreen()));

  private readonly frame = viewChild<ElementRef<HTMLIFrameElement>>('iframe');
  private readonly destroyRef = inject(DestroyRef);
  private readonly sanitizer = inject(DomSanitizer);
  private player?: CoreContentPlayer;
  /** Of a stored page that is shown by itself. */
  private publication?: CoreContentPublication;

  constructor() {
    this.destroyRef.onDestroy(() => this.publication?.end());
    effect(() => {
      const src = this.src();
      untracked(() => void this.open(src));
    });

    // Once: the same frame shows all later pages.
    const setUp = effect(() => {
      const frame = this.frame()?.nativeElement;
      if (frame) {
        untracked(() => this.setUpFrame(frame));
        setUp.destroy();
      }
    });
  }

  private async open(src: string | undefined): Promise<void> {
    if (!src) {
      if (this.safeUrl()) {
        this.player?.close();
        // Led away, a page can still save; taken out with its frame, it could not always.
        this.safeUrl.set(this.sanitizer.bypassSecurityTrustResourceUrl('about:blank'));
      }
      return;
    }
    const address = CoreUrlUtils.instance.getYoutubeEmbedUrl(src) ?? src;
    // Anything else, such as a script, would run with the rights of the app.
    if (!CoreUrlUtils.instance.isHttpURL(address) && !CoreUrlUtils.instance.isLocalFileUrl(address)) {
      this.safeUrl.set(undefined);
      this.showError();
      return;
    }

    await CoreIframeUtils.instance.fixIframeCookies(address);
    if (src === this.src()) {
      this.show(this.publishStored(address) ?? CoreFile.instance.convertFileSrc(address));
    }
  }

  private show(url: string): void {
    this.loading.set(isContentUrl(url));
    if (!this.player?.open(url)) {
      this.safeUrl.set(this.sanitizer.bypassSecurityTrustResourceUrl(url));
    }
  }

  /** A page of the device by itself: nothing that lies beside it is handed out. */
  private publishStored(address: string): string | undefined {
    this.publication?.end();
    this.publication = undefined;
    const [path] = address.split(/[?#]/);
    if (
      !CoreUrlUtils.instance.isLocalFileUrl(address) ||
      !PAGES.test(path) ||
      !CoreContentHost.instance.isAvailable()
    ) {
      return undefined;
    }
    const name = path.slice(path.lastIndexOf('/') + 1);
    this.publication = CoreContentHost.instance.publish({
      getFile: async (wanted) =>
        wanted === decodeURIComponent(name) ? CoreContentHost.instance.readStored(path) : undefined,
    });
    return this.publication.addressOf(name);
  }

  private setUpFrame(frame: HTMLIFrameElement): void {
    if (!CoreUrlUtils.instance.isLocalFileUrl(this.src() ?? '')) {
      this.loading.set(true);
      setTimeout(() => this.loading.set(false), IFRAME_TIMEOUT);
    }
    const pageLoaded = (): void => {
      this.loading.set(false);
      if (this.src()) {
        this.loaded.emit(frame);
      }
    };
    const pageFailed = (): void => {
      this.loading.set(false);
      // Not where the screen then has something better to say in the frame's place.
      setTimeout(() => this.destroyRef.destroyed || this.showError());
    };
    CoreIframeUtils.instance.treatFrame(frame);
    this.player = CoreContentHost.instance.play(frame, (event) => {
      if (event !== 'ready') {
        (event === 'loaded' ? pageLoaded : pageFailed)();
      }
    });
    // Of a package, the player tells when its page has loaded.
    frame.addEventListener('load', () => isContentUrl(frame.src) || pageLoaded());
    frame.addEventListener('error', pageFailed);
  }

  private showError(): void {
    void CoreDomUtils.instance.showErrorModal('core.errorloadingcontent', true);
  }

  private sizeOf(size: string | number | undefined): string {
    return (size && CoreDomUtils.instance.formatPixelsSize(size)) || '100%';
  }
}
