/*
 * Lets the user fill the places of a question with items by dragging, tapping or keys. The site's
 * input fields are the only record of what stands where: itemIn reads them, and set and put write
 * them. What is held between two taps lives in picked. Changes go through set or pick, which end
 * in show, and show draws items and places anew from the fields, so code that writes a field must
 * still reach show.
 */
import { Translate } from '@/singletons/platform';
import { correctnessOf, textOf } from '../../services/content';
import { makeDraggable } from './gesture';

interface Item {
  element: HTMLElement;
  /** Counted from 1 in its group. */
  choice: string;
  group: string;
  /** It can stand in any number of places. */
  infinite: boolean;
  label: string;
}

interface Place {
  element: HTMLElement;
  /** The site's field: it holds the choice that stands here. */
  field: HTMLInputElement;
  group: string;
  /** 1 for right, 0 for wrong, where the site says it. */
  isCorrect?: number;
}

/** What the user holds: an item, and the place that it was taken from. */
interface Picked {
  item: Item;
  from?: Place;
}

/**
 * Items that are dragged to places, or tapped and placed by a second tap. With the keyboard a place can also go through
 * the items that fit. The answer is always in the site's own fields.
 */
export class DragPlaces {
  private readonly items: Item[];
  private readonly places: Place[];
  private readonly home: HTMLElement;
  private picked?: Picked;

  /**
   * @param home Holds the items.
   * @param placeOf The element for a place, by its number.
   */
  constructor(
    private readonly question: HTMLElement,
    home: HTMLElement,
    placeOf: (number: string) => HTMLElement | null,
    private readonly readOnly: boolean,
  ) {
    this.home = home;
    this.items = Array.from(home.querySelectorAll<HTMLElement>('.draghome'), (element) => ({
      element,
      choice: numberIn(element, 'choice'),
      group: numberIn(element, 'group'),
      infinite: element.classList.contains('infinite'),
      label: textOf(element) || element.getAttribute('alt') || element.querySelector('img')?.alt || '',
    }));
    // A field whose place has no element is left out, and its value stays as the site sent it.
    this.places = Array.from(question.querySelectorAll<HTMLInputElement>('input.placeinput')).flatMap((field) => {
      const element = placeOf(numberIn(field, 'place'));
      return element
        ? [{ element, field, group: numberIn(field, 'group'), isCorrect: correctnessOf(field, element) }]
        : [];
    });
    this.items.forEach((item) => this.prepareItem(item));
    this.places.forEach((place) => this.preparePlace(place));
    if (!readOnly) {
      home.addEventListener('click', () => this.bringHome());
    }
    this.show();
  }

  private prepareItem(item: Item): void {
    const { element } = item;
    if (this.readOnly) {
      return;
    }
    asButton(element);
    element.addEventListener('click', (event) => {
      // Otherwise the tap would reach the home as well, and a tap on a used item would empty the
      // place that the held one was taken from.
      event.stopPropagation();
      // An infinite item is still free while it stands in a place, so this case has to come before
      // the one that picks.
      if (this.picked?.from && this.picked.item === item) {
        this.bringHome();
      } else if (this.isFree(item)) {
        this.pick(this.picked?.item === item ? undefined : { item });
      }
    });
    makeDraggable(element, {
      canDrag: () => this.isFree(item),
      drop: (point) => this.drop({ item }, point),
    });
  }

  private preparePlace(place: Place): void {
    const { element, isCorrect } = place;
    element.classList.toggle('core-question-right', isCorrect === 1);
    element.classList.toggle('core-question-wrong', isCorrect === 0);
    if (this.readOnly) {
      element.setAttribute('role', 'img');
      return;
    }
    asButton(element);
    element.addEventListener('click', (event) => {
      event.stopPropagation();
      const item = this.itemIn(place);
      // A held item of another group isn't placed: the tap picks up what stands here instead, or
      // lets go if the place is empty.
      if (this.picked && this.picked.from !== place && this.picked.item.group === place.group) {
        this.put(this.picked, place);
      } else {
        // A second tap puts it down again.
        this.pick(item && this.picked?.from !== place ? { item, from: place } : undefined);
      }
    });
    element.addEventListener('keydown', (event) => this.useKey(event, place));
    makeDraggable(element, {
      canDrag: () => !!this.itemIn(place),
      // The item is looked up when it lands, since the place may have been filled anew after the
      // listeners were set up. The ! counts on canDrag, which refuses an empty place.
      drop: (point) => this.drop({ item: this.itemIn(place)!, from: place }, point),
    });
  }

  private useKey(event: KeyboardEvent, place: Place): void {
    const step = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key];
    if (step) {
      const current = this.itemIn(place);
      // An item that stands here isn't free unless it is infinite, so it is let in separately;
      // without it indexOf would give -1.
      const fitting = this.items.filter(
        (item) => item.group === place.group && (item === current || this.isFree(item)),
      );
      // One step of the round is the empty place.
      const round = [undefined, ...fitting];
      // With two fitting items the round has 3 steps. Down from the last: (2 + 1) % 3 is 0, the
      // empty place. Up from the empty place: -1 % 3 stays -1, which at() reads as the last item.
      const next = round.at((round.indexOf(current) + step) % round.length);
      this.set(place, next);
    } else if (event.key === 'Delete' || event.key === 'Backspace') {
      this.set(place, undefined);
    } else if (event.key === 'Escape' && this.picked) {
      this.pick(undefined);
    } else {
      return;
    }
    event.preventDefault();
    event.stopPropagation();
  }

  private drop(picked: Picked, { x, y }: { x: number; y: number }): void {
    // This takes every element at the point, not just the top one, as something may lie over the
    // place.
    const under = document.elementsFromPoint(x, y);
    const place = this.places.find(({ element, group }) => group === picked.item.group && under.includes(element));
    if (place) {
      this.put(picked, place);
    } else if (picked.from) {
      this.set(picked.from, undefined);
    }
  }

  /** What stood there before goes to where the new one comes from. */
  private put({ item, from }: Picked, place: Place): void {
    // Has to be read before set overwrites the field.
    const former = this.itemIn(place);
    // This field is written directly, because set below draws everything once both fields are
    // right. If A moves from place 1 to place 2 where B stands, place 1 gets B; if place 2 was
    // empty, place 1 is emptied.
    if (from && from !== place) {
      from.field.value = former?.choice ?? '';
    }
    this.set(place, item);
  }

  private set(place: Place, item: Item | undefined): void {
    place.field.value = item?.choice ?? '';
    this.pick(undefined);
  }

  private bringHome(): void {
    if (this.picked?.from) {
      this.set(this.picked.from, undefined);
    }
  }

  private pick(picked: Picked | undefined): void {
    this.picked = picked;
    this.show();
  }

  /**
   * Choices count from 1 in each group, so the group has to match too. An empty field, or a choice
   * that no item has, means an empty place.
   */
  private itemIn({ field, group }: Place): Item | undefined {
    return field.value ? this.items.find((item) => item.group === group && item.choice === field.value) : undefined;
  }

  private isFree(item: Item): boolean {
    return item.infinite || !this.places.some((place) => this.itemIn(place) === item);
  }

  private show(): void {
    const { picked } = this;
    this.home.classList.toggle('core-question-home-open', !!picked?.from);
    for (const item of this.items) {
      const isFree = this.isFree(item);
      item.element.classList.toggle('core-question-used', !isFree);
      if (!this.readOnly) {
        item.element.setAttribute('aria-pressed', String(picked?.item === item && !picked.from));
        item.element.setAttribute('aria-disabled', String(!isFree));
        item.element.tabIndex = isFree ? 0 : -1;
      }
    }
    this.places.forEach((place, index) => {
      const { element, group } = place;
      const item = this.itemIn(place);
      // A copy is shown, so the item itself stays in the home with its listeners and can be used
      // again.
      element.replaceChildren(...(item ? contentOfItem(item.element) : []));
      element.classList.toggle('core-question-filled', !!item);
      element.classList.toggle('core-question-fits', !!picked && picked.from !== place && picked.item.group === group);
      const content = item?.label ?? Translate.instance.instant('core.question.emptyplace');
      const label = Translate.instance.instant('core.question.place', { number: index + 1, content });
      element.setAttribute('aria-label', [label, ...markNameOf(place)].join(', '));
      if (!this.readOnly) {
        element.setAttribute('aria-pressed', String(!!picked && picked.from === place));
      }
    });
  }
}

function markNameOf({ isCorrect }: Place): string[] {
  // Without a mark the index is -1, which gives undefined and so no name.
  const name = ['incorrect', 'correct'][isCorrect ?? -1];
  return name ? [Translate.instance.instant(`core.question.${name}`)] : [];
}

/** "3" of the class "choice3". */
export function numberIn(element: Element, name: string): string {
  // The name and its digits must be a whole class: in "placeinput place2 group1", "place" gives
  // "2". Without a match the result is empty.
  return new RegExp(`(?:^|\\s)${name}(\\d+)(?:\\s|$)`).exec(element.className)?.[1] ?? '';
}

export function asButton(element: HTMLElement): void {
  element.setAttribute('role', 'button');
  element.tabIndex = 0;
  element.addEventListener('keydown', (event) => {
    if ((event.key === 'Enter' || event.key === ' ') && event.target === element) {
      event.preventDefault();
      element.click();
    }
  });
}

function contentOfItem(element: HTMLElement): Node[] {
  const copy = element.cloneNode(true) as HTMLElement;
  if (!(copy instanceof HTMLImageElement)) {
    return [...copy.childNodes];
  }
  // The copy must not repeat the item's id, nor pass for a button or an item of its own.
  for (const name of ['class', 'id', 'role', 'tabindex', 'aria-pressed', 'aria-disabled']) {
    copy.removeAttribute(name);
  }
  return [copy];
}
