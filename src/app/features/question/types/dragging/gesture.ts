/** What happens to an element that is dragged. */
export interface DragActions {
  /** Nothing is dragged when it gives false. */
  canDrag(): boolean;
  /** Where it was let go: the point under the pointer, and how far that is from where the element is now. */
  drop(point: { x: number; y: number }, moved: { x: number; y: number }): void;
}

/** In pixels: less is a tap. */
const TAP_TOLERANCE = 6;
const SAME_MOMENT_MS = 5;

/** So near to the edge of the page, the page moves too. */
const EDGE = 48;
const SCROLL_STEP = 10;
/** A place at the edge can be meant too: the page waits this long before it moves. */
const SCROLL_AFTER_MS = 300;

/**
 * Lets a finger, a mouse or a pen drag an element: a picture of it moves along, the element stays. A press without
 * movement remains a click.
 */
export function makeDraggable(element: HTMLElement, actions: DragActions): void {
  element.draggable = false;
  // A picture that is held for long would offer to be saved.
  element.addEventListener('contextmenu', (event) => event.preventDefault());
  let droppedAt = -Infinity;
  element.addEventListener('pointerdown', (event) => {
    if (event.isPrimary && event.button === 0 && actions.canDrag()) {
      follow(element, event, actions, (time) => (droppedAt = time));
    }
  });
  element.addEventListener(
    'click',
    (event) => {
      // A mouse that is let go over the element where it began also clicks it, at the same moment.
      if (event.timeStamp - droppedAt < SAME_MOMENT_MS) {
        event.stopImmediatePropagation();
      }
    },
    true,
  );
}

function follow(
  element: HTMLElement,
  start: PointerEvent,
  { drop }: DragActions,
  dropped: (time: number) => void,
): void {
  let ghost: HTMLElement | undefined;
  let scroller: ReturnType<typeof scrollAtEdges> | undefined;
  const gesture = new AbortController();
  const { signal } = gesture;
  const movement = (event: PointerEvent) => ({ x: event.clientX - start.clientX, y: event.clientY - start.clientY });
  const before = element.getBoundingClientRect();
  const end = (): void => {
    gesture.abort();
    ghost?.remove();
    scroller?.stop();
  };

  const move = (event: PointerEvent): void => {
    if (event.pointerId !== start.pointerId) {
      return;
    }
    const { x, y } = movement(event);
    if (!ghost && Math.hypot(x, y) > TAP_TOLERANCE) {
      ghost = pictureOf(element);
      scroller = scrollAtEdges(element);
    }
    if (ghost) {
      ghost.style.translate = `${x}px ${y}px`;
      scroller?.at(event.clientY);
    }
  };
  const release = (event: PointerEvent): void => {
    if (event.pointerId !== start.pointerId) {
      return;
    }
    const wasDragged = !!ghost;
    end();
    if (wasDragged) {
      dropped(event.timeStamp);
      // Meanwhile the page may have moved below the pointer, and the element with it.
      const { left, top } = element.getBoundingClientRect();
      const { x, y } = movement(event);
      drop({ x: event.clientX, y: event.clientY }, { x: x + before.left - left, y: y + before.top - top });
    }
  };
  // On the window: the element itself may go while it is dragged.
  window.addEventListener('pointermove', move, { signal });
  window.addEventListener('pointerup', release, { signal });
  window.addEventListener('pointercancel', end, { signal });
  window.addEventListener('blur', end, { signal });
}

/** Lies over the page, at the place of the element. */
function pictureOf(element: HTMLElement): HTMLElement {
  const { left, top, width, height } = element.getBoundingClientRect();
  const ghost = element.cloneNode(true) as HTMLElement;
  ghost.removeAttribute('id');
  ghost.setAttribute('aria-hidden', 'true');
  ghost.classList.add('core-question-dragged');
  const { font, color } = getComputedStyle(element);
  Object.assign(ghost.style, {
    position: 'fixed',
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
    margin: '0',
    transform: 'none',
    zIndex: '1000',
    pointerEvents: 'none',
    font,
    color,
  });
  element.closest('core-question')?.querySelector('.drags')?.append(ghost);
  // An ancestor with a transformation would shift it.
  const place = ghost.getBoundingClientRect();
  ghost.style.left = `${2 * left - place.left}px`;
  ghost.style.top = `${2 * top - place.top}px`;
  return ghost;
}

/** The place for an item can lie outside the screen. */
function scrollAtEdges(element: HTMLElement): { at(y: number): void; stop(): void } {
  let step = 0;
  let since = 0;
  let area: HTMLElement | undefined;
  const content = element.closest('ion-content');
  void content?.getScrollElement().then((found) => (area = found));
  const timer = setInterval(() => {
    if (step && performance.now() - since > SCROLL_AFTER_MS) {
      area?.scrollBy(0, step);
    }
  }, 16);
  return {
    at: (y) => {
      const { top, bottom } = area?.getBoundingClientRect() ?? { top: 0, bottom: Infinity };
      const next = y < top + EDGE ? -SCROLL_STEP : y > bottom - EDGE ? SCROLL_STEP : 0;
      since = next === step ? since : performance.now();
      step = next;
    },
    stop: () => clearInterval(timer),
  };
}
