import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { parseArgs } from 'node:util';
import { demoSiteMiddleware } from './middleware.ts';
import { PASSWORD } from './school/people.ts';

export interface DemoSite {
  /** Address of the default site, without a slash at its end. More sites: /demo/<any name>. */
  readonly url: string;
  close(): Promise<void>;
}

/**
 * Starts the demo site. Port 0 takes any free one. Only this machine reaches it unless `host` says otherwise:
 * whoever reaches its control address rules it.
 */
export async function startDemoSite({ port = 0, host = '127.0.0.1' } = {}): Promise<DemoSite> {
  const main = demoSiteMiddleware('default');
  const others = demoSiteMiddleware();
  const server = createServer((request, response) => {
    const url = request.url ?? '/';
    const inDemo = /^\/demo\/[^/?]/.test(url);
    if (!inDemo) return main(request, response);
    others(Object.assign(request, { originalUrl: url, url: url.slice('/demo'.length) }), response);
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, host, resolve);
  });
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

if (import.meta.main) {
  const { values } = parseArgs({ options: { port: { type: 'string', default: '8101' }, host: { type: 'string' } } });
  try {
    const site = await startDemoSite({ port: Number(values.port), host: values.host });
    console.log(`The demo site is ready: ${site.url}\nSign in as "student" or "teacher", password "${PASSWORD}".`);
    const end = () => void site.close();
    process.once('SIGINT', end).once('SIGTERM', end);
  } catch (error) {
    const taken = error instanceof Error && 'code' in error && error.code === 'EADDRINUSE';
    console.error(taken ? `Port ${values.port} is in use. Choose another with --port.` : error);
    process.exitCode = 1;
  }
}
