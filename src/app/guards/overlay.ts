type Overlay = HTMLElement & {
  /** False from the moment it is closed; it fades a little longer. */
  presented: boolean;
  dismiss(data?: unknown, role?: string): Promise<boolean>;
};

/** They wait for one answer. */
const questions = ['ion-alert', 'ion-action-sheet', 'ion-popover'];

/** Closes what lies on top of the page. False if nothing does. */
export function closeTopOverlay(): boolean {
  const top = getOpen([...questions, 'ion-modal']).sort((a, b) => Number(b.style.zIndex) - Number(a.style.zIndex))[0];
  void top?.dismiss(undefined, 'backdrop');
  return !!top;
}

/** Closes every question and list over the page: no answer counts any more. */
export function closeQuestions(): void {
  void close(questions);
}

/** Closes all that lies over the page. Gives whether it went: the user may want to keep what they write there. */
export async function closeOverlays(): Promise<boolean> {
  await close([...questions, 'ion-modal']);
  return !getOpen(['ion-modal']).length;
}

async function close(names: readonly string[]): Promise<void> {
  await Promise.all(getOpen(names).map(async (overlay) => overlay.dismiss(undefined, 'backdrop')));
}

function getOpen(names: readonly string[]): Overlay[] {
  // Read from the page, so that pickers which a component opens by itself count too.
  const open = document.querySelectorAll<Overlay>(names.map((name) => `${name}:not(.overlay-hidden)`).join());
  return [...open].filter(({ presented }) => presented);
}
