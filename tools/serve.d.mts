/**
 * Types for TypeScript callers of serve.mjs; stop resolves once the server has closed.
 */
export function serveFolder(
  folder: string,
  port?: number,
  left?: string,
): Promise<{ url: string; stop(): Promise<void> }>;
