import { Directive, ElementRef, OnDestroy, OnInit, inject, output } from '@angular/core';
import type { Gesture } from '@ionic/angular';
import { GestureController } from '@/singletons/platform';

/** From this time on a press is a long one. A tap must not do what a long press does. */
const MIN_DURATION_MS = 500;
const MAX_MOVEMENT = 10;

/** Tells when an element was pressed for a moment. */
@Directive({ selector: '[longPress]', host: { tappable: '' } })
export class CoreLongPressDirective implements OnInit, OnDestroy {
  readonly longPress = output<UIEvent>();

  protected gesture?: Gesture;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngOnInit(): void {
    this.gesture = GestureController.instance.create({
      el: this.element,
      gestureName: 'longpress',
      threshold: 0,
      onEnd: ({ startTime, currentTime, deltaX, deltaY, event }) => {
        if (currentTime - startTime >= MIN_DURATION_MS && Math.hypot(deltaX, deltaY) <= MAX_MOVEMENT) {
          this.longPress.emit(event);
        }
      },
    });
    this.gesture.enable();
  }

  ngOnDestroy(): void {
    this.gesture?.destroy();
  }
}
