import { Directive, ElementRef, OnDestroy, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

/**
 * Makes room under the end of a page, so that its last row can be scrolled clear of a floating button. The button may
 * stand anywhere in the page: it is moved to where it doesn't scroll away.
 */
@Directive({ selector: 'ion-fab[core-fab]' })
export class CoreFabDirective implements OnDestroy {
  protected static readonly PADDINGBOTTOM = 56;

  protected scrollElement?: HTMLElement;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private destroyed = false;

  constructor() {
    void this.asyncInit(inject(IonContent, { optional: true }));
  }

  protected async asyncInit(content: IonContent | null): Promise<void> {
    const scrollElement = await content?.getScrollElement();
    if (scrollElement && !this.destroyed) {
      this.scrollElement = scrollElement;
      this.addPadding(CoreFabDirective.PADDINGBOTTOM);
      const page = this.element.closest('ion-content');
      if (this.element.parentElement !== page) {
        this.element.slot = 'fixed';
        page?.append(this.element);
      }
    }
  }

  ngOnDestroy(): void {
    this.destroyed = true;
    this.addPadding(-CoreFabDirective.PADDINGBOTTOM);
    this.element.remove();
  }

  private addPadding(pixels: number): void {
    if (this.scrollElement) {
      const { style } = this.scrollElement;
      style.paddingBottom = `${(Number.parseInt(style.paddingBottom, 10) || 0) + pixels}px`;
    }
  }
}
