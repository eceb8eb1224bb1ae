import {
  Component,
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
import { CoreDomUtils, CoreFile, CoreIframeUtils, CoreUrlUtils, CoreUtils } from '@/singletons/companions';

/** A page that never finishes loading is shown as far as it has got. */
const IFRAME_TIMEOUT = 15000;

/** Shows a web page, or a page stored on the device, inside a screen. */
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
  private readonly sanitizer = inject(DomSanitizer);

  constructor() {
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
      const url = CoreFile.instance.convertFileSrc(address);
      this.safeUrl.set(this.sanitizer.bypassSecurityTrustResourceUrl(url));
    }
  }

  private setUpFrame(frame: HTMLIFrameElement): void {
    if (!CoreUrlUtils.instance.isLocalFileUrl(this.src() ?? '')) {
      this.loading.set(true);
      setTimeout(() => this.loading.set(false), IFRAME_TIMEOUT);
    }
    CoreIframeUtils.instance.treatFrame(frame);
    frame.addEventListener('load', () => {
      this.loading.set(false);
      if (this.src()) {
        this.loaded.emit(frame);
      }
    });
    frame.addEventListener('error', () => {
      this.loading.set(false);
      this.showError();
    });
  }

  private showError(): void {
    void CoreDomUtils.instance.showErrorModal('core.errorloadingcontent', true);
  }

  private sizeOf(size: string | number | undefined): string {
    return (size && CoreDomUtils.instance.formatPixelsSize(size)) || '100%';
  }
}
