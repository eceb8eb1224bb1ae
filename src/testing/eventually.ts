/** Waits until the check passes: far longer than it takes, for machines that are busy with other things. */
export function eventually<T>(check: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(check, { timeout: 12_000 });
}
