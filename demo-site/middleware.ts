import type { IncomingMessage, ServerResponse } from 'node:http';

/** Serves the demo site below a path of another server. */
export function demoSiteMiddleware() {
  return (request: IncomingMessage, response: ServerResponse): void => {
    response.end(JSON.stringify({ path: request.url }));
  };
}
