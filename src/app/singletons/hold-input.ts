/** One promise for each piece of work that covers the page. */
const working = new Set<Promise<void>>();

/** Whether the user waits for something, such as a form that is being saved. */
export function isWorking(): boolean {
  return working.size > 0;
}

/** Completes when no work covers the page any more. */
export async function workIsDone(): Promise<void> {
  while (working.size) {
    await Promise.all(working);
  }
}

/**
 * Keeps taps and the Enter key from the page at once: on a slow device the overlay comes later than a second tap, and
 * that would send everything again. Gives the way to let them through.
 */
export function holdInput(): () => void {
  const shield = document.createElement('div');
  // Over all dialogs, under the loading overlays.
  shield.style.cssText = 'position: fixed; inset: 0; z-index: 40000';
  document.body.append(shield);

  const holding = new AbortController();
  const hold = (event: KeyboardEvent): void => {
    if (event.key === 'Enter') {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  };
  window.addEventListener('keydown', hold, { capture: true, signal: holding.signal });

  const { promise: work, resolve: end } = Promise.withResolvers<void>();
  working.add(work);
  return () => {
    shield.remove();
    holding.abort();
    working.delete(work);
    end();
  };
}

/** Makes a modal or popover and shows it. Until it is there, a second tap would open it again. */
export async function showOnce<Overlay extends { present(): Promise<void> }>(
  make: () => Promise<Overlay>,
): Promise<Overlay> {
  const letThrough = holdInput();
  try {
    const overlay = await make();
    await overlay.present();
    return overlay;
  } finally {
    letThrough();
  }
}
