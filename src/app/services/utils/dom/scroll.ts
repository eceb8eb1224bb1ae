import { getElementXY } from './measure';

/** The scrollable body of a page, as far as it is needed here: `IonContent` and its element both fit. */
export interface CoreContentArea {
  getScrollElement(): Promise<HTMLElement>;
  scrollToPoint(x: number, y: number, duration?: number): Promise<void>;
  scrollToTop(duration?: number): Promise<void>;
  scrollToBottom(duration?: number): Promise<void>;
}

type MaybeContent = CoreContentArea | null | undefined;

/** The visible height of a page's body; 0 if it cannot be told. */
export function getContentHeight(content: MaybeContent): Promise<number> {
  return readScrollElement(content, 'clientHeight');
}

/** The full height of a page's body; 0 if it cannot be told. */
export function getScrollHeight(content: MaybeContent): Promise<number> {
  return readScrollElement(content, 'scrollHeight');
}

/** How far down a page's body is scrolled; 0 if it cannot be told. */
export function getScrollTop(content: MaybeContent): Promise<number> {
  return readScrollElement(content, 'scrollTop');
}

async function readScrollElement(
  content: MaybeContent,
  property: 'clientHeight' | 'scrollHeight' | 'scrollTop',
): Promise<number> {
  try {
    return (await content?.getScrollElement())?.[property] || 0;
  } catch {
    return 0;
  }
}

/**
 * Starts to scroll a page's body to an element of it.
 *
 * @param scrollParentClass The class of the ancestor to measure from, if it isn't the scrolled element itself.
 * @returns Whether the element has a position.
 */
export function scrollToElement(
  content: MaybeContent,
  element: HTMLElement | null | undefined,
  scrollParentClass?: string,
  duration = 0,
): boolean {
  if (!element) {
    return false;
  }
  if (content) {
    // Nobody waits for this scroll; a page that is closed meanwhile has nothing to scroll.
    void scroll(content, element, scrollParentClass, duration).catch(() => undefined);
  }
  return true;
}

async function scroll(
  content: CoreContentArea,
  element: HTMLElement,
  scrollParentClass: string | undefined,
  duration: number,
): Promise<void> {
  const scroller = await content.getScrollElement();
  const measured = scrollParentClass ? getElementXY(element, undefined, scrollParentClass) : null;
  // The scrolled element lies in a shadow tree: offsets of the page's own elements don't lead to it.
  const [left, top] = measured ?? positionInside(scroller, element);
  await content.scrollToPoint(left, top, duration);
}

function positionInside(scroller: HTMLElement, element: HTMLElement): [number, number] {
  const inner = element.getBoundingClientRect();
  const outer = scroller.getBoundingClientRect();
  // A body that the user cannot scroll sideways must not be left shifted.
  const sideways = getComputedStyle(scroller).overflowX !== 'hidden';
  // Something fixed may lie over the top.
  const margin = parseFloat(getComputedStyle(element).scrollMarginTop) || 0;
  return [
    scroller.scrollLeft + (sideways ? inner.left - outer.left - scroller.clientLeft : 0),
    scroller.scrollTop + inner.top - outer.top - scroller.clientTop - margin,
  ];
}

/** Starts to scroll a page's body to the first element that matches. Tells whether there is one. */
export async function scrollToElementBySelector(
  content: MaybeContent,
  selector: string,
  scrollParentClass?: string,
  duration?: number,
): Promise<boolean> {
  try {
    const scroller = await content?.getScrollElement();
    const root = scroller?.getRootNode();
    // What a page shows are the children of the content area, not those of the element in its shadow tree.
    const page = root instanceof ShadowRoot ? root.host : scroller;
    return scrollToElement(content, page?.querySelector<HTMLElement>(selector), scrollParentClass, duration);
  } catch {
    return false;
  }
}
