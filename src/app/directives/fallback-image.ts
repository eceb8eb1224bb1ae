import { Directive, ElementRef, inject, input } from '@angular/core';

/** Shows another picture when an image can't be loaded: `core-fallback="assets/img/user-avatar.png"`. */
@Directive({ selector: 'img[core-fallback]', host: { '(error)': 'showFallback()' } })
export class CoreFallbackImageDirective {
  readonly fallback = input.required<string>({ alias: 'core-fallback' });

  private readonly image = inject<ElementRef<HTMLImageElement>>(ElementRef).nativeElement;

  protected showFallback(): void {
    // Once: the other picture may be missing too.
    if (this.image.getAttribute('src') !== this.fallback()) {
      this.image.src = this.fallback();
    }
  }
}
