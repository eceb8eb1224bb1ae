import { DestroyRef, Directive, ElementRef, afterNextRender, inject, output } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

/**
 * Stands at the end of what is drawn of a long list. Says in every frame that it is near the screen, until it isn't any
 * more: the list draws a few more rows each time, and no frame takes long.
 */
@Directive({ selector: '[coreNearViewport]' })
export class CoreNearViewportDirective {
  readonly coreNearViewport = output<void>();

  private readonly content = inject(IonContent);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly destroyRef = inject(DestroyRef);
  private isNear = false;

  constructor() {
    afterNextRender(() => void this.watch());
  }

  private async watch(): Promise<void> {
    const root = await this.content.getScrollElement();
    const observer = new IntersectionObserver((entries) => this.moved(entries.at(-1)!.isIntersecting), {
      root,
      // Two screens ahead: who scrolls fast doesn't see the end either.
      rootMargin: '200% 0px',
    });
    observer.observe(this.element);
    this.destroyRef.onDestroy(() => {
      observer.disconnect();
      this.isNear = false;
    });
  }

  private moved(isNear: boolean): void {
    const wasNear = this.isNear;
    this.isNear = isNear;
    if (isNear && !wasNear) {
      this.tell();
    }
  }

  private tell(): void {
    if (this.isNear) {
      this.coreNearViewport.emit();
      requestAnimationFrame(() => this.tell());
    }
  }
}
