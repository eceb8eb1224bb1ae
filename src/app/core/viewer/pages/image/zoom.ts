/** How much larger than life an image can be seen. */
const MAX_SCALE = 2;
const STEP = 1.25;

interface Point {
  clientX: number;
  clientY: number;
}

/** Lets an image grow and shrink inside a pane that scrolls: by two fingers, a double tap, the wheel or "+" and "-". */
export class ImageZoom {
  /** 1 is the image's own size. */
  private scale = 1;
  /** Until the user looks closer; the pane gets its size, and another one when the device is turned. */
  private isWhole = true;
  private pinch?: { distance: number; scale: number };
  private readonly listening = new AbortController();
  private readonly observer = new ResizeObserver(() => this.isWhole && this.fit());

  constructor(
    private readonly pane: HTMLElement,
    private readonly image: HTMLImageElement,
  ) {
    const { signal } = this.listening;
    image.addEventListener('load', () => this.fit(), { signal });
    image.addEventListener('dblclick', (event) => this.toggle(event), { signal });
    pane.addEventListener('wheel', (event) => this.wheel(event), { signal, passive: false });
    pane.addEventListener('keydown', (event) => this.key(event), { signal });
    pane.addEventListener('touchstart', ({ touches }) => this.startPinch(touches), { signal, passive: true });
    pane.addEventListener('touchmove', (event) => this.movePinch(event), { signal, passive: false });
    pane.addEventListener('touchend', () => (this.pinch = undefined), { signal });
    this.observer.observe(pane);
  }

  destroy(): void {
    this.listening.abort();
    this.observer.disconnect();
  }

  /** The scale at which the whole image is seen; small images are not blown up. */
  private get fittingScale(): number {
    const { naturalWidth, naturalHeight } = this.image;
    return Math.min(1, this.pane.clientWidth / naturalWidth, this.pane.clientHeight / naturalHeight) || 1;
  }

  private fit(): void {
    this.zoomTo(this.fittingScale);
  }

  private zoomTo(scale: number, around?: Point): void {
    const { image, pane } = this;
    // Drawings may have no size of their own.
    const width = image.naturalWidth || pane.clientWidth;
    if (!width || !pane.clientWidth) {
      return;
    }
    const before = image.getBoundingClientRect();
    const frame = pane.getBoundingClientRect();
    const { clientX, clientY } = around ?? {
      clientX: frame.left + frame.width / 2,
      clientY: frame.top + frame.height / 2,
    };

    this.scale = Math.min(Math.max(scale, this.fittingScale), MAX_SCALE);
    this.isWhole = this.scale <= this.fittingScale * 1.01;
    image.style.width = `${width * this.scale}px`;

    // What was under the fingers stays there.
    const after = image.getBoundingClientRect();
    const grown = before.width ? after.width / before.width : 1;
    pane.scrollLeft += after.left + (clientX - before.left) * grown - clientX;
    pane.scrollTop += after.top + (clientY - before.top) * grown - clientY;
  }

  private toggle(event: MouseEvent): void {
    this.zoomTo(this.isWhole ? Math.max(1, this.fittingScale * 2) : this.fittingScale, event);
  }

  private wheel(event: WheelEvent): void {
    // This is also how two fingers on a touch pad arrive.
    if (event.ctrlKey) {
      event.preventDefault();
      this.zoomTo(this.scale * Math.exp(-event.deltaY / 200), event);
    }
  }

  private key(event: KeyboardEvent): void {
    if (event.key === '+' || event.key === '-') {
      this.zoomTo(event.key === '+' ? this.scale * STEP : this.scale / STEP);
    }
  }

  private startPinch(touches: TouchList): void {
    this.pinch = touches.length === 2 ? { distance: distance(touches), scale: this.scale } : undefined;
  }

  private movePinch(event: TouchEvent): void {
    const [first, second] = Array.from(event.touches);
    if (this.pinch && second) {
      event.preventDefault();
      this.zoomTo((this.pinch.scale * distance(event.touches)) / this.pinch.distance, {
        clientX: (first.clientX + second.clientX) / 2,
        clientY: (first.clientY + second.clientY) / 2,
      });
    }
  }
}

function distance({ 0: first, 1: second }: TouchList): number {
  return Math.hypot(first.clientX - second.clientX, first.clientY - second.clientY) || 1;
}
