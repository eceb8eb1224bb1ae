import { AfterViewInit, DestroyRef, Directive, ElementRef, OnChanges, inject, input, output } from '@angular/core';
import { CoreExternalContent } from './external-content/external-content';

/** Shows pictures, media and files of a site from the device where they are there, and keeps them for later. */
@Directive({ selector: '[core-external-content]' })
export class CoreExternalContentDirective implements AfterViewInit, OnChanges {
  /** By default the current site. */
  readonly siteId = input<string>();
  /** What downloaded files belong to. */
  readonly component = input<string>();
  readonly componentId = input<string | number>();
  readonly src = input<string | null>();
  readonly href = input<string | null>();
  readonly targetSrc = input<string | null>(undefined, { alias: 'target-src' });
  readonly poster = input<string | null>();

  /** An image has loaded or failed. */
  readonly onLoad = output<void>();

  private readonly destroyed = inject(DestroyRef);
  private readonly content = new CoreExternalContent(inject<ElementRef<Element>>(ElementRef).nativeElement, () => {
    // Pictures go on loading when their screen has gone.
    if (!this.destroyed.destroyed) {
      this.onLoad.emit();
    }
  });
  private initialized = false;

  /** The image has loaded or failed, or there is nothing to load. */
  get loaded(): boolean {
    return this.content.loaded;
  }

  /** There is nothing to treat. */
  get invalid(): boolean {
    return this.content.invalid;
  }

  ngAfterViewInit(): void {
    this.initialized = true;
    this.treat();
  }

  ngOnChanges(): void {
    if (this.initialized) {
      this.treat();
    }
  }

  private treat(): void {
    void this.content.treat({
      siteId: this.siteId(),
      component: this.component(),
      componentId: this.componentId(),
      src: this.src(),
      href: this.href(),
      targetSrc: this.targetSrc(),
      poster: this.poster(),
    });
  }
}
