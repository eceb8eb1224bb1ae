import type { IncomingMessage, ServerResponse } from 'node:http';
import { answerControl } from './control.ts';
import { preflight, readRequest, send } from './http.ts';
import { answer } from './site.ts';
import { World } from './world.ts';

/** Worlds are cheap but not free: those of finished tests go when there are many. */
const MOST_WORLDS = 300;

type Middleware = (request: IncomingMessage & { originalUrl?: string }, response: ServerResponse) => void;

/**
 * Serves demo sites below a path of another server: each first path element is a site of its own,
 * made when it is first asked for. With `only`, the whole path belongs to that one site.
 */
export function demoSiteMiddleware(only?: string): Middleware {
  const worlds = new Map<string, World>();

  const worldOf = (name: string): World => {
    const world = worlds.get(name) ?? new World(name);
    // The one used last stands last.
    worlds.delete(name);
    worlds.set(name, world);
    if (worlds.size > MOST_WORLDS) worlds.delete(worlds.keys().next().value!);
    return world;
  };

  const handle: (...args: Parameters<Middleware>) => Promise<void> = async (message, response) => {
    const url = message.url ?? '/';
    const [, name, rest] = only === undefined ? /^\/([^/?]*)(.*)$/s.exec(url)! : ['', only, url];
    const mounted = (message.originalUrl ?? url).slice(0, -url.length || undefined);
    const protocol = message.headers['x-forwarded-proto'] ?? ('encrypted' in message.socket ? 'https' : 'http');
    const root = `${protocol}://${message.headers.host}${mounted}${only === undefined ? `/${name}` : ''}`;
    const request = await readRequest(message, root.replace(/\/$/, ''), rest);
    if (request.path !== '/__control') return answer(worldOf(name), request, response);
    const renew = () => {
      worlds.delete(name);
      return worldOf(name);
    };
    const reply = request.method === 'OPTIONS' ? preflight() : answerControl(worldOf(name), request, renew);
    return send(request, reply, response);
  };

  return (request, response) => {
    handle(request, response).catch((error: unknown) => {
      // Who hangs up in the middle of a request is no fault of this site.
      if (request.complete) console.error('The demo site failed:', error);
      response.destroy();
    });
  };
}
