import { DestroyRef, Directive, ElementRef, afterNextRender, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

/** In pixels: so far above the end, nothing of the last row is missed. */
const TOLERANCE = 32;

/**
 * On a list that is read from its end, such as a conversation. It begins at its end and stays there while something is
 * added. Who reads further up keeps the line before their eyes, whatever comes, goes or grows around it.
 */
@Directive({ selector: '[coreReadingPlace]', exportAs: 'coreReadingPlace' })
export class CoreReadingPlaceDirective {
  /** The end of the list is to be seen. */
  readonly isAtEnd = signal(true);

  private readonly list = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly content = inject(IonContent);
  private readonly destroyRef = inject(DestroyRef);
  private scroller?: HTMLElement;
  /** Whatever comes, the end is shown: until the reader moves up, by however little. */
  private isPinned = true;
  /** Where the list stood last. */
  private top = 0;
  /** The row that is read, and how far it lay from the beginning of the list. */
  private row?: { element: Element; place: number };

  constructor() {
    afterNextRender(() => void this.watch());
  }

  scrollToEnd(): void {
    this.isPinned = true;
    this.isAtEnd.set(true);
    this.row = undefined;
    this.keep();
  }

  private async watch(): Promise<void> {
    const scroller = (this.scroller = await this.content.getScrollElement());
    // Not every browser does this by itself, and two would get in each other's way.
    scroller.style.overflowAnchor = 'none';
    const scrolled = (): void => this.scrolled();
    scroller.addEventListener('scroll', scrolled, { passive: true });
    // Called after the layout and before it is painted: nobody sees a jump.
    const sizes = new ResizeObserver(() => this.keep());
    sizes.observe(this.list);
    sizes.observe(scroller);
    this.destroyRef.onDestroy(() => {
      sizes.disconnect();
      scroller.removeEventListener('scroll', scrolled);
    });
  }

  /** For changes of the window that no layout tells. */
  keep(): void {
    if (!this.scroller) {
      return;
    }
    if (this.isPinned) {
      this.scroller.scrollTop = this.scroller.scrollHeight;
    } else if (this.row?.element.isConnected) {
      const place = this.placeOf(this.row.element);
      if (place !== this.row.place) {
        this.scroller.scrollTop += place - this.row.place;
        this.row.place = place;
      }
    }
    this.top = this.scroller.scrollTop;
  }

  private scrolled(): void {
    const { scroller } = this;
    if (!scroller?.clientHeight) {
      return;
    }
    if (this.isPinned && scroller.scrollTop >= this.top - 1) {
      // Not the reader: the list has grown since it was put there.
      this.keep();
      return;
    }
    this.isPinned = false;
    const isMovingDown = scroller.scrollTop > this.top;
    // Something may have grown since the last frame.
    this.keep();
    const distance = scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop;
    this.isPinned = distance <= 1 || (isMovingDown && distance < TOLERANCE);
    this.isAtEnd.set(distance < TOLERANCE);
    const element = this.isPinned ? undefined : this.findFirstVisible(scroller.getBoundingClientRect().top);
    this.row = element && { element, place: this.placeOf(element) };
  }

  private placeOf(element: Element): number {
    return element.getBoundingClientRect().top - this.list.getBoundingClientRect().top;
  }

  private findFirstVisible(top: number): Element | undefined {
    const rows = this.list.children;
    let [from, to] = [0, rows.length - 1];
    while (from < to) {
      const middle = (from + to) >> 1;
      if (rows[middle].getBoundingClientRect().bottom > top) {
        to = middle;
      } else {
        from = middle + 1;
      }
    }
    return rows[from];
  }
}
