import { Directive, ElementRef, OnInit, inject, input, output } from '@angular/core';

const ALL_EVENTS = ['click', 'mousedown', 'touchdown', 'touchmove', 'touchstart'];

/** Lets an element be tapped without taking the focus from the input where the user is typing. */
@Directive({ selector: '[core-suppress-events]' })
export class CoreSupressEventsDirective implements OnInit {
  /** Which events to suppress: one name or several; by default all that would move the focus. */
  readonly suppressEvents = input<unknown>(undefined, { alias: 'core-suppress-events' });

  /** Takes the place of the "click", which is suppressed. */
  readonly onClick = output<Event>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngOnInit(): void {
    for (const name of eventNames(this.suppressEvents())) {
      this.element.addEventListener(name, stopBubble);
    }

    this.element.addEventListener('mouseup', (event) => this.onClick.emit(event));
    this.element.addEventListener('touchend', (event) => {
      stopBubble(event);
      this.onClick.emit(event);
    });
    // Pressed by a key or a switch: there is no other event.
    this.element.addEventListener('click', (event) => {
      if (event.detail === 0) {
        this.onClick.emit(event);
      }
    });
  }
}

function eventNames(value: unknown): string[] {
  if (!value || value === 'all') {
    return ALL_EVENTS;
  }
  if (typeof value === 'string') {
    return [value];
  }
  return Array.isArray(value) ? value : [];
}

function stopBubble(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
