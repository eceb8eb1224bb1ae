/**
 * Addresses hold only text. These give the inputs of pages their types back, wherever the value comes from: the app, a
 * link, or the address after a reload.
 */

/** For an id that the page can't do without. Nothing has the id 0, so a page that gets a wrong one finds nothing. */
export function idParam(value: unknown): number {
  return numberParam(value) ?? 0;
}

/** For a number that may be missing. */
export function numberParam(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** For a switch that may be missing. */
export function switchParam(value: unknown): boolean | undefined {
  const switches: Record<string, boolean> = { true: true, '1': true, false: false, '0': false };
  return switches[String(value)];
}
