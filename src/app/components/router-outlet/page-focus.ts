/** Where the focus was on the pages that lie below the one that is open. */
const lastFocused = new WeakMap<Element, HTMLElement>();

/** Before another page comes: whoever returns goes on where they were. */
export function rememberFocus(): void {
  const page = findPage(document.activeElement);
  if (page) {
    lastFocused.set(page, findFocused());
  }
}

/** After a change that the user asked for. A dialog that still lies above the page hands the focus on when it closes. */
export function goOnAt(element: HTMLElement): void {
  const page = findPage(element);
  if (page) {
    lastFocused.set(page, element);
  }
  element.focus({ preventScroll: true });
}

// What opened a dialog may be gone when it closes: a form that was sent, a row that was deleted.
for (const kind of ['Alert', 'Loading', 'Modal', 'Popover']) {
  document.addEventListener(`ion${kind}DidDismiss`, () =>
    // The framework gives the focus back first, where it can.
    setTimeout(() => {
      const page = [...document.querySelectorAll<HTMLElement>('.ion-page')].findLast(isOpen);
      if (page) {
        bringFocusTo(page);
      }
    }),
  );
}

/**
 * After a page has come: keyboards and screen readers go on in it, not at the start of the document. Where something
 * that is still there has the focus, it stays: a field of the page, the list beside it, a dialog above it.
 */
export function bringFocusTo(page: HTMLElement): void {
  const focused = findFocused();
  // A page that is on its way out can still have it.
  const isInOtherPage = !page.contains(focused) && !!page.parentElement?.contains(focused);
  if (focused !== document.body && isOpen(focused) && !isInOtherPage) {
    return;
  }

  // Where a list waits for a choice, nothing beside it can take the focus; on phones that place closes.
  const open = isOpen(page) && !page.matches('core-placeholder') ? page : findPage(page.parentElement);
  const last = open && lastFocused.get(open);
  if (last && isOpen(last)) {
    last.focus({ preventScroll: true });
    return;
  }
  const title = open?.querySelector<HTMLElement>('ion-title');
  if (title) {
    title.tabIndex = -1;
    title.focus({ preventScroll: true });
  }
}

/** The button inside the framework's button: only that can be focused again. */
function findFocused(): HTMLElement {
  let focused = document.activeElement;
  while (focused?.shadowRoot?.activeElement) {
    focused = focused.shadowRoot.activeElement;
  }
  return focused instanceof HTMLElement ? focused : document.body;
}

function findPage(element: Element | null | undefined): Element | null | undefined {
  return element?.closest('.ion-page');
}

function isOpen(element: Element): boolean {
  return element.isConnected && element.checkVisibility();
}
