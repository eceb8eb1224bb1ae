/*
 * Leads a request from its arrival to its reply. `answer` records it, asks for a fault that
 * strikes before the work, lets `route` find the part of the site that replies, and then asks for
 * a fault that strikes the finished reply. `route` gathers failures through `attempt`, so that
 * they leave as JSON.
 */
import type { ServerResponse } from 'node:http';
import { attempt } from './errors.ts';
import type { Fault } from './commands.ts';
import { json, preflight, redirect, send } from './http.ts';
import type { Reply, SiteRequest } from './http.ts';
import { answerAjax, answerRest, calledFunctions } from './services.ts';
import { checkExtension, issueToken } from './sign-in.ts';
import { answerFile, answerUpload } from './transfers.ts';
import { page } from './pages/page.ts';
import { answerPage } from './pages/pages.ts';
import type { World } from './world.ts';

/** Answers one request to one site, with the faults that wait for it. */
export async function answer(world: World, request: SiteRequest, response: ServerResponse): Promise<void> {
  // Leaves before the record and the faults, so a browser's preflight neither shows up in
  // `world.requests` nor meets a fault meant for the real request.
  if (request.method === 'OPTIONS') return send(request, preflight(), response);

  const called = calledFunctions(request);
  const visitor = {
    method: request.method,
    path: request.path,
    query: Object.fromEntries(request.query),
    headers: request.headers,
    functions: called,
    size: request.body.length,
    time: Date.now(),
    status: undefined as number | undefined,
  };
  // Recorded before the work, and the same object gets its status later. The status stays
  // undefined where no reply is sent: after 'silence', 'refuse' and 'lost'.
  world.requests.push(visitor);
  // Keeps the latest 5000 requests; the oldest goes first.
  if (world.requests.length > 5000) world.requests.shift();

  const names = called.map((one) => one.name);
  // Of these kinds, only 'slow' lets the request do its work. The others end it here or put
  // another reply in its place.
  const before = world.faults.take(
    ['silence', 'refuse', 'overload', 'html', 'empty', 'status', 'redirect', 'slow'],
    request.path,
    names,
  );
  // Nothing is written and the connection isn't closed, so the caller is left waiting.
  if (before?.kind === 'silence') return;
  if (before?.kind === 'refuse') return hangUp(response);

  // For 'slow' this gives undefined, so `route` runs. Where there is a replacement, `route` isn't
  // called and the request changes nothing on the site.
  const replaced = before && faultyReply(before);
  const reply = replaced ?? (await route(world, request));
  // After the work: what changes meanwhile is not in the reply, as on a slow connection.
  if (before?.kind === 'slow') await new Promise((resolve) => setTimeout(resolve, before.delay ?? 1000));
  // Asked for after the work: what the request changed stays changed, though its caller gets part
  // of the reply or none.
  const after = world.faults.take(['cut', 'lost'], request.path, names);
  if (after?.kind === 'lost') return hangUp(response);
  visitor.status = reply.status ?? 200;
  // The share is passed only for 'cut'. Without one of its own, the fault uses half, 0.5.
  await send(request, reply, response, after ? (after.share ?? 0.5) : undefined);
}

/**
 * Ends the connection without a reply. A browser may keep that from its page and send the same request once more by
 * itself, so that nobody would notice the fault. It never does so after a beginning that can't be one of a reply.
 */
function hangUp(response: ServerResponse): void {
  // Two lengths that contradict each other make the beginning invalid.
  response.socket?.end('HTTP/1.1 200 OK\r\ncontent-length: 1\r\ncontent-length: 2\r\n\r\n');
}

function faultyReply(fault: Fault): Reply | undefined {
  switch (fault.kind) {
    case 'overload': {
      // Compared with undefined, so that a `retryAfter` of 0 is still sent as "0".
      const headers = fault.retryAfter === undefined ? undefined : { 'retry-after': String(fault.retryAfter) };
      return { status: 429, headers, body: 'Too many requests' };
    }
    case 'html':
      return page(
        'Sign in to the network',
        '<p>Free wireless network of the ferry. Please accept the terms to go on.</p>',
      );
    case 'empty':
      return { body: '' };
    case 'status':
      return { status: fault.status ?? 500, body: 'The server has a problem' };
    case 'redirect':
      return redirect(fault.location ?? '/');
    default:
      return undefined;
  }
}

async function route(world: World, request: SiteRequest): Promise<Reply> {
  const { settings } = world;
  // A moved site does no work of its own. Path and query are kept, so "/a?b=1" leads to "/a?b=1"
  // at the new address. The 302 is set after the spread, so it replaces whatever status `redirect`
  // gives.
  if (settings.movedTo) {
    const query = request.query.size ? `?${request.query}` : '';
    return { ...redirect(settings.movedTo + request.path + query), status: 302 };
  }
  const { path } = request;
  const outcome = await attempt((): Reply | Promise<Reply> | undefined => {
    // Calls of web services are left out of this check. For other paths it has to come first,
    // before any work is done.
    if (!path.startsWith('/webservice/rest/') && !path.startsWith('/lib/ajax/')) world.faults.checkRefusal(path);
    if (path === '/login/token.php') return issueToken(world, request);
    if (path === '/webservice/rest/server.php') return answerRest(world, request);
    if (path === '/lib/ajax/service.php' || path === '/lib/ajax/service-nologin.php') return answerAjax(world, request);
    if (path === '/webservice/upload.php') return answerUpload(world, request);
    if (path === '/local/mobile/check.php') return checkExtension(world, request);
    // `answerFile` takes the path apart with a pattern of its own and relies on a match. Whoever
    // widens this one must widen `ADDRESS` there too.
    if (/^(\/webservice)?\/pluginfile\.php(\/|$)|^\/tokenpluginfile\.php\//.test(path)) {
      return answerFile(world, request);
    }
    return answerPage(world, request);
  });
  if ('failure' in outcome) {
    // The failure's own fields are spread last, so they win over `error` and `errortype` if names
    // coincide.
    return json({ error: outcome.failure.message, errortype: outcome.failure.errorcode, ...outcome.failure });
  }
  // Undefined means that the chosen part has nothing at this address.
  return outcome.data ?? { ...page('Not found', '<p>There is no such page here.</p>'), status: 404 };
}
