/** Far longer than anything takes, for machines that are busy with other things. */
const PATIENCE = { timeout: 12_000 };

/** Waits until the check passes. */
export function eventually<T>(check: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(check, PATIENCE);
}

/** Waits until there is something to find, and gives it. */
export function found<T>(find: () => T | Promise<T>) {
  return vi.waitUntil(find, PATIENCE);
}
