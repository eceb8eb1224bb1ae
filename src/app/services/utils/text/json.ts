/** Reads JSON without failing: text that isn't JSON gives the default value, or itself without one. */
export function parseJSON<T = unknown>(json: string): T;
export function parseJSON<T = unknown>(
  json: string | undefined | null,
  defaultValue: T,
  logErrorFn?: (error: unknown) => void,
): T;
export function parseJSON<T = unknown>(
  json: string | undefined | null,
  defaultValue?: T,
  logErrorFn?: (error: unknown) => void,
): T {
  try {
    return JSON.parse(json as string) as T;
  } catch (error) {
    logErrorFn?.(error);
    return defaultValue === undefined ? (json as T) : defaultValue;
  }
}
