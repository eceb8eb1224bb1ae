import { fileURLToPath } from 'node:url';
import { startDemoSite } from '../demo-site/server.ts';
import { serveFolder } from '../tools/serve.mjs';

const built = (name: string): string => fileURLToPath(new URL(`../dist/${name}`, import.meta.url));

/** One client (as users get it, with and without its list of files to keep, and as developers do) and one demo site for all journeys. */
export default async function startServers(): Promise<() => Promise<void>> {
  const keptClient = await serveFolder(built('client'));
  const client = await serveFolder(built('client'), 0, 'app-files.json');
  const development = await serveFolder(built('development'));
  const site = await startDemoSite({ port: 0 });
  process.env.CLIENT_URL = client.url;
  process.env.KEPT_CLIENT_URL = keptClient.url;
  process.env.DEVELOPMENT_CLIENT_URL = development.url;
  process.env.DEMO_SITE_URL = site.url;

  return async () => {
    await Promise.all([client.stop(), keptClient.stop(), development.stop(), site.close()]);
  };
}
