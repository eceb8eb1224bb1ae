/**
 * For long work in steps: lets the browser draw and answer the user in between. Timers would do too, but each that
 * follows on another waits for 4 ms.
 */
export function breathe(): Promise<void> {
  const { scheduler } = window as { scheduler?: { yield?(): Promise<void> } };
  return scheduler?.yield?.() ?? new Promise((resolve) => setTimeout(resolve));
}
