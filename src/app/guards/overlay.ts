type Overlay = HTMLElement & {
  /** False from the moment it is closed; it fades a little longer. */
  presented: boolean;
  dismiss(data?: unknown, role?: string): Promise<boolean>;
};

const overlays = ['ion-alert', 'ion-action-sheet', 'ion-popover', 'ion-modal'];

/** Closes what lies on top of the page. False if nothing does. */
export function closeTopOverlay(): boolean {
  // Read from the page, so that pickers which a component opens by itself count too.
  const open = document.querySelectorAll<Overlay>(overlays.map((name) => `${name}:not(.overlay-hidden)`).join());
  const top = [...open]
    .filter(({ presented }) => presented)
    .sort((a, b) => Number(b.style.zIndex) - Number(a.style.zIndex))[0];
  void top?.dismiss(undefined, 'backdrop');
  return !!top;
}
