/*
 * Lets markers be placed on a picture by dragging, tapping or keyboard, and writes the result as
 * text into the question's fields. The constructor reads the saved points from the fields; from
 * then on the list of placed markers is the state, and changed writes it back. Each change of the
 * answer goes through add, move or remove, in pixels of the picture's own size. The picked marker
 * is shared state as well: changed clears it, and show brings classes, labels and positions in
 * line with both.
 */
import { Translate } from '@/singletons/platform';
import { textOf } from '../../services/content';
import { makeDraggable } from '../dragging/gesture';
import { PictureSize, measureByPicture } from '../dragging/picture';
import { asButton, numberIn } from '../dragging/places';

interface Point {
  x: number;
  y: number;
}

interface Marker {
  /** Where it waits. */
  home: HTMLElement;
  label: string;
  /** How many there are. */
  count: number;
  /** The site's field: "x,y;x,y" in pixels of the picture's own size. */
  field: HTMLInputElement;
}

interface Placed extends Point {
  marker: Marker;
  element: HTMLElement;
}

/** In pixels of the picture, for the keyboard. */
const STEP = 10;
const SMALL_STEP = 1;

/** The part of the picture that lies near a side. */
const EDGE = 0.15;

/**
 * Markers that are dragged onto a picture, or tapped and placed by a second tap; with the keyboard they are moved by the
 * arrow keys. The answer is always in the site's own fields.
 */
export class DragMarkers {
  private readonly markers: Marker[];
  /**
   * The order of the points in a field follows this list; a new marker comes last.
   */
  private readonly placed: Placed[] = [];
  private readonly surface: HTMLElement;
  private readonly homes: HTMLElement;
  /**
   * Either a waiting marker, of which the next tap on the picture places a new one, or a placed
   * one, which that tap moves. Only a Placed has the key "marker", which tells them apart.
   */
  private picked?: Marker | Placed;

  constructor(
    question: HTMLElement,
    private readonly size: PictureSize,
    private readonly readOnly: boolean,
  ) {
    const area = question.querySelector<HTMLElement>('.ddarea')!;
    measureByPicture(area, size);
    this.surface = area.querySelector<HTMLElement>('.droparea')!;
    this.homes = area.querySelector<HTMLElement>('.draghomes')!;
    this.markers = Array.from(this.homes.querySelectorAll<HTMLElement>('.marker')).flatMap((home) => {
      const field = question.querySelector<HTMLInputElement>(`input.choices.choice${numberIn(home, 'choice')}`);
      // Without a number, or with 0, the marker can be used once. An infinite one never runs out,
      // as every count is below Infinity.
      const count = home.classList.contains('infinite') ? Infinity : Number(numberIn(home, 'dragno')) || 1;
      return field ? [{ home, field, count, label: textOf(home) }] : [];
    });
    for (const marker of this.markers) {
      // changed isn't called here, so the fields keep their saved text until the user alters
      // something.
      pointsOf(marker.field.value).forEach((point) => this.add(marker, point));
      this.prepareHome(marker);
    }
    if (!readOnly) {
      this.surface.addEventListener('click', (event) => this.placePicked(event));
      this.homes.addEventListener('click', () => this.bringHome());
    }
    this.show();
  }

  private prepareHome(marker: Marker): void {
    if (this.readOnly) {
      return;
    }
    const { home } = marker;
    asButton(home);
    home.addEventListener('click', (event) => {
      // Otherwise the click would go on to the listener on homes, and a tap on a used up marker
      // would take a picked one of another kind off the picture.
      event.stopPropagation();
      if (this.picked && 'marker' in this.picked && this.picked.marker === marker) {
        this.bringHome();
      } else if (this.isFree(marker)) {
        this.pick(this.picked === marker ? undefined : marker);
      }
    });
    home.addEventListener('keydown', (event) => {
      if (directionOf(event) && this.isFree(marker)) {
        event.preventDefault();
        // An arrow key puts a new marker in the middle, at 200, 150 on a picture of 400 by 300. It
        // then gets the focus, so that further arrow keys move it.
        const placed = this.add(marker, { x: this.size.width / 2, y: this.size.height / 2 });
        this.changed();
        placed.element.focus();
      }
    });
    makeDraggable(home, {
      canDrag: () => this.isFree(marker),
      drop: (_, moved) => {
        const point = this.pointFor(home, moved);
        if (point) {
          this.add(marker, point);
          this.changed();
        }
      },
    });
  }

  /**
   * Neither checks the count nor writes the field: callers see to isFree beforehand and to changed
   * afterwards.
   */
  private add(marker: Marker, point: Point): Placed {
    // A clone has no listeners of its own, so they are added below.
    const element = marker.home.cloneNode(true) as HTMLElement;
    element.removeAttribute('id');
    element.className = 'marker core-question-placed';
    const placed: Placed = { marker, element, ...this.inside(point) };
    this.placed.push(placed);
    this.surface.append(element);
    if (this.readOnly) {
      return placed;
    }
    asButton(element);
    element.addEventListener('click', (event) => {
      // The surface listens for clicks too, and would at once move the marker just picked and end
      // the pick.
      event.stopPropagation();
      this.pick(this.picked === placed ? undefined : placed);
    });
    element.addEventListener('keydown', (event) => this.useKey(event, placed));
    makeDraggable(element, {
      canDrag: () => true,
      drop: (_, moved) => {
        const place = this.pointFor(element, moved);
        if (place) {
          this.move(placed, place);
        } else {
          this.remove(placed);
        }
      },
    });
    return placed;
  }

  private useKey(event: KeyboardEvent, placed: Placed): void {
    const direction = directionOf(event);
    if (direction) {
      const step = event.shiftKey ? SMALL_STEP : STEP;
      // Steps are pixels of the picture, not of the screen, and stop at its edge: 395 + 10 on a
      // width of 400 gives 400.
      this.move(placed, { x: placed.x + direction.x * step, y: placed.y + direction.y * step });
    } else if (event.key === 'Delete' || event.key === 'Backspace') {
      this.remove(placed);
      // The focused element is gone, so the focus would be lost without this.
      placed.marker.home.focus();
    } else {
      return;
    }
    // Only reached for keys that were used: an arrow would otherwise scroll the page too.
    event.preventDefault();
    event.stopPropagation();
  }

  private move(placed: Placed, point: Point): void {
    // The object itself is kept, since the listeners from add and the placed list refer to it.
    Object.assign(placed, this.inside(point));
    this.changed();
  }

  private remove(placed: Placed): void {
    placed.element.remove();
    this.placed.splice(this.placed.indexOf(placed), 1);
    this.changed();
  }

  private placePicked(event: MouseEvent): void {
    const point = this.picked && this.pointAt(event.clientX, event.clientY);
    if (!this.picked || !point) {
      return;
    }
    if ('marker' in this.picked) {
      this.move(this.picked, point);
    } else {
      // Still free here: it was when picked, and each later change to the placed markers clears
      // the pick.
      this.add(this.picked, point);
      this.changed();
    }
  }

  private bringHome(): void {
    if (this.picked && 'marker' in this.picked) {
      this.remove(this.picked);
    }
  }

  /** Where the tip of a marker is after it was moved; nothing outside the picture. */
  private pointFor(element: HTMLElement, moved: Point): Point | undefined {
    const { left, top, width } = element.getBoundingClientRect();
    // The tip lies at the middle of the width, this far below the top. parseFloat drops a unit,
    // and a missing property counts as 0.
    const tip = parseFloat(getComputedStyle(element).getPropertyValue('--core-question-tip')) || 0;
    return this.pointAt(left + width / 2 + moved.x, top + tip + moved.y);
  }

  private pointAt(clientX: number, clientY: number): Point | undefined {
    const { left, top, width, height } = this.surface.getBoundingClientRect();
    // Scales from the screen to the picture: if 400 pixels are shown on a width of 200, a pointer
    // 50 from the left is at x = 100.
    const point = { x: ((clientX - left) / width) * this.size.width, y: ((clientY - top) / height) * this.size.height };
    return point.x >= 0 && point.y >= 0 && point.x <= this.size.width && point.y <= this.size.height
      ? point
      : undefined;
  }

  private inside({ x, y }: Point): Point {
    const { width, height } = this.size;
    return { x: Math.round(Math.min(Math.max(x, 0), width)), y: Math.round(Math.min(Math.max(y, 0), height)) };
  }

  private isFree(marker: Marker): boolean {
    return this.placed.filter((placed) => placed.marker === marker).length < marker.count;
  }

  /**
   * Has to follow each change to the placed markers. Two points are written as "10,20;30,40", none
   * as an empty text; clearing the pick then refreshes the screen through show.
   */
  private changed(): void {
    for (const marker of this.markers) {
      const points = this.placed.filter((placed) => placed.marker === marker);
      marker.field.value = points.map(({ x, y }) => `${x},${y}`).join(';');
    }
    this.pick(undefined);
  }

  private pick(picked: Marker | Placed | undefined): void {
    this.picked = picked;
    this.show();
  }

  private show(): void {
    this.surface.classList.toggle('core-question-fits', !!this.picked);
    this.homes.classList.toggle('core-question-home-open', !!this.picked && 'marker' in this.picked);
    for (const marker of this.markers) {
      const isFree = this.isFree(marker);
      marker.home.classList.toggle('core-question-used', !isFree);
      if (!this.readOnly) {
        marker.home.setAttribute('aria-pressed', String(this.picked === marker));
        marker.home.setAttribute('aria-disabled', String(!isFree));
        marker.home.tabIndex = isFree ? 0 : -1;
      }
    }
    for (const placed of this.placed) {
      const { element, marker, x, y } = placed;
      element.style.setProperty('--core-question-x', String(x));
      element.style.setProperty('--core-question-y', String(y));
      // Its name must not reach out of the picture.
      element.classList.toggle('core-question-at-start', x < this.size.width * EDGE);
      // On a width of 400, the start is below 60 and the end above 340.
      element.classList.toggle('core-question-at-end', x > this.size.width * (1 - EDGE));
      const place = { name: marker.label, x, y };
      element.setAttribute('aria-label', Translate.instance.instant('core.question.markerat', place));
      if (!this.readOnly) {
        element.setAttribute('aria-pressed', String(this.picked === placed));
      }
    }
  }
}

function directionOf({ key }: KeyboardEvent): Point | undefined {
  return {
    ArrowLeft: { x: -1, y: 0 },
    ArrowRight: { x: 1, y: 0 },
    ArrowUp: { x: 0, y: -1 },
    ArrowDown: { x: 0, y: 1 },
  }[key];
}

/** The points of "x,y;x,y"; what isn't one is left out. */
export function pointsOf(value: string): Point[] {
  return value.split(';').flatMap((pair) => {
    // Number('') is 0, so a blank part is made NaN first: "5," would otherwise be read as 5,0.
    const [x, y] = pair.split(',').map((number) => (number.trim() ? Number(number) : NaN));
    return Number.isFinite(x) && Number.isFinite(y) ? [{ x, y }] : [];
  });
}
