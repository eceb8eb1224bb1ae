/** The pixels of a computed length; 0 for "auto" and the like. */
export function getComputedStyleMeasure(style: CSSStyleDeclaration, property: string): number {
  return Number.parseInt(style.getPropertyValue(property) || '', 10) || 0;
}

/**
 * The width or height of an element in pixels.
 *
 * @param usePadding Whether to add the padding; likewise for margin and border.
 * @param innerMeasure Whether to take them off instead.
 */
export function getElementMeasure(
  element: HTMLElement,
  getWidth: boolean,
  usePadding = false,
  useMargin = false,
  useBorder = false,
  innerMeasure = false,
): number {
  const style = getComputedStyle(element);
  let measure = bareMeasure(element, getWidth);
  if (measure <= 0 && style.display === '') {
    // Only an element with a display value has a size.
    element.style.display = 'inline-block';
    measure = bareMeasure(element, getWidth);
    element.style.display = '';
  }
  if (!usePadding && !useMargin && !useBorder) {
    return measure;
  }

  let surround = 0;
  for (const side of getWidth ? ['left', 'right'] : ['top', 'bottom']) {
    surround += usePadding ? getComputedStyleMeasure(style, `padding-${side}`) : 0;
    surround += useMargin ? getComputedStyleMeasure(style, `margin-${side}`) : 0;
    surround += useBorder ? getComputedStyleMeasure(style, `border-${side}-width`) : 0;
  }
  return innerMeasure ? Math.max(measure - surround, 0) : measure + surround;
}

function bareMeasure(element: HTMLElement, getWidth: boolean): number {
  const own = (element as { width?: unknown; height?: unknown })[getWidth ? 'width' : 'height'];
  return (
    (getWidth ? element.offsetWidth : element.offsetHeight) ||
    (typeof own === 'number' ? own : 0) ||
    (getWidth ? element.clientWidth : element.clientHeight) ||
    0
  );
}

export function getElementHeight(
  element: HTMLElement,
  usePadding?: boolean,
  useMargin?: boolean,
  useBorder?: boolean,
  innerMeasure?: boolean,
): number {
  return getElementMeasure(element, false, usePadding, useMargin, useBorder, innerMeasure);
}

export function getElementWidth(
  element: HTMLElement,
  usePadding?: boolean,
  useMargin?: boolean,
  useBorder?: boolean,
  innerMeasure?: boolean,
): number {
  return getElementMeasure(element, true, usePadding, useMargin, useBorder, innerMeasure);
}

/** A size for a style: "100" gives "100px"; an empty text if it is no size. */
export function formatPixelsSize(size: string | number): string {
  if (typeof size === 'string' && (/px|%/.test(size) || size === 'auto' || size === 'initial')) {
    return size;
  }
  const pixels = Number(size);
  return Number.isNaN(pixels) ? '' : `${pixels}px`;
}

/**
 * Left and top of an element, relative to the nearest ancestor that carries a class.
 *
 * @param selector The descendant to look for; without it, the container itself.
 */
export function getElementXY(
  container: HTMLElement | null | undefined,
  selector?: string,
  positionParentClass?: string,
): [number, number] | null {
  const stopClass = positionParentClass || 'inner-scroll';
  const stops = (element: Element): boolean => (element.getAttribute('class') ?? '').includes(stopClass);

  let element: Element | null | undefined = selector ? container?.querySelector(selector) : container;
  if (!element) {
    return null;
  }

  let left = 0;
  let top = 0;
  while (element) {
    const { offsetLeft = 0, offsetTop = 0, offsetParent = null }: Partial<HTMLElement> = element as HTMLElement;
    left += offsetLeft - element.scrollLeft + element.clientLeft;
    top += offsetTop - element.scrollTop + element.clientTop;

    let parent: Element | null = element.parentElement;
    while (parent && parent !== offsetParent && !stops(parent)) {
      parent = parent.parentElement;
    }
    element = parent && !stops(parent) ? parent : null;
  }
  return [left, top];
}

/** Whether the middle of an element is out of view. */
export function isElementOutsideOfScreen(scrollEl: HTMLElement, element: HTMLElement): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  const middle = Math.round((top + bottom) / 2);
  return middle > window.innerHeight || middle < scrollEl.getBoundingClientRect().top;
}
