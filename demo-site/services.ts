/*
 * Turns web service requests into function calls and their outcomes into JSON replies. A REST
 * request carries one form-encoded call and a token that names its person; an AJAX request carries
 * a JSON list of calls and takes its person, if there is one, from the session. Both ways build a
 * `Visit`, hand it to `callFunction` and run inside `attempt`, so that a failure becomes part of
 * the reply. Before that, `calledFunctions` reads the same requests without judging them, merely
 * to name what they call.
 */
import { attempt, invalidToken, SiteError } from './errors.ts';
import { json, readForm } from './http.ts';
import type { Reply, SiteRequest } from './http.ts';
import { callFunction, findFunction } from './registry.ts';
import type { Visit } from './registry.ts';
import { sessionPerson } from './pages/visit.ts';
import type { World } from './world.ts';
import './functions/index.ts';

type Arguments = Record<string, unknown>;

/**
 * Arrays pass as well. The first test keeps out null, whose `typeof` is also 'object'.
 */
function isRecord(value: unknown): value is Arguments {
  return !!value && typeof value === 'object';
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // JSON has no undefined, so this result can't be mistaken for a parsed value. Empty text ends
    // here too.
    return undefined;
  }
}

/** The list of calls in an AJAX request: in the address of a GET, else in the body. */
function ajaxCalls(request: SiteRequest): unknown {
  return parse(request.method === 'GET' ? (request.query.get('args') ?? '') : request.body.toString());
}

/** What a request calls, for the record of requests and for the faults. */
export function calledFunctions(request: SiteRequest): { name: string; args: unknown }[] {
  if (request.path.startsWith('/lib/ajax/')) {
    const calls = ajaxCalls(request);
    return Array.isArray(calls)
      ? calls.filter(isRecord).map((call) => ({ name: String(call.methodname), args: call.args }))
      : [];
  }
  // Other addresses call no functions, so a page or a file is recorded with an empty list.
  if (request.path !== '/webservice/rest/server.php') return [];
  let form: Arguments;
  try {
    form = readForm(request.body.toString());
  } catch {
    return [];
  }
  // The token is split off so that the listed arguments don't contain it.
  const { wsfunction, wstoken: _, ...args } = form;
  // A call may carry further calls in `requests`. `Object.values` reads them whether they came as
  // an array or as an object with numbers for keys. With two inside, the result has three names,
  // the outer one first. The arguments of an inner call are JSON text, and an absent text counts
  // as an empty object.
  const batch = isRecord(args.requests) ? Object.values(args.requests).filter(isRecord) : [];
  const inside = batch.map((call) => ({ name: String(call.function), args: parse(String(call.arguments ?? '{}')) }));
  return [{ name: String(wsfunction), args }, ...inside];
}

/**
 * `missing` is the result for an absent setting. A present one must be one of four exact texts, so
 * "TRUE" or an empty text is refused, with `name` telling the caller which setting it was.
 */
function flag(value: unknown, name: string, missing: boolean): boolean {
  if (value === undefined) return missing;
  if (value === 'true' || value === '1') return true;
  if (value === 'false' || value === '0') return false;
  throw new SiteError('invalidparameter', 'Invalid parameter value detected', { debuginfo: name });
}

export async function answerRest(world: World, request: SiteRequest): Promise<Reply> {
  const outcome = await attempt(async () => {
    if (request.query.get('tavlinwsrestformat') !== 'json') {
      throw new SiteError('invalidparameter', 'Only the format json is known here');
    }
    if (request.method !== 'POST') throw new SiteError('invalidparameter', 'Web services are called with POST');
    const form = readForm(request.body.toString());
    const {
      wsfunction,
      wstoken,
      tavlinwssettingfilter,
      tavlinwssettingfileurl,
      tavlinwssettingraw,
      tavlinwssettinglang,
      ...args
    } = form;
    // The checks from here on run from the site to the person to the function, and the first that
    // throws decides the reply.
    if (!world.settings.webServices) {
      throw new SiteError('enablewsdescription', 'Web services must be enabled in Advanced features.');
    }
    if (typeof wstoken !== 'string' || !wstoken) throw invalidToken();
    const person = world.accounts.personOf(wstoken);
    if (world.settings.maintenance && !person.manager) {
      throw new SiteError('sitemaintenance', 'The site is undergoing maintenance and is currently not available');
    }
    // Set after the maintenance check, so a person turned away there keeps the old time.
    person.lastaccess = world.now();
    // The function's name may be repeated in the address. It is optional there, but must agree
    // with the form, which decides.
    const named = request.query.get('wsfunction');
    if (typeof wsfunction !== 'string' || (named && named !== wsfunction)) {
      throw new SiteError('invalidparameter', 'Invalid parameter value detected', { debuginfo: 'wsfunction' });
    }
    // The result is dropped: the call is there to refuse a malformed value.
    flag(tavlinwssettingraw, 'tavlinwssettingraw', false);
    const visit: Visit = {
      world,
      root: siteAddress(world, request),
      person,
      token: wstoken,
      filter: flag(tavlinwssettingfilter, 'tavlinwssettingfilter', false),
      fileUrls: flag(tavlinwssettingfileurl, 'tavlinwssettingfileurl', true),
      lang: typeof tavlinwssettinglang === 'string' ? tavlinwssettinglang : person.lang,
    };
    return callFunction(visit, request.path, wsfunction, args);
  });
  return json('failure' in outcome ? outcome.failure : outcome.data);
}

/** The address that the site gives as its own. */
export function siteAddress(world: World, request: SiteRequest): string {
  // A configured address wins over the one the request came by, so links in replies can point
  // elsewhere than where the caller asked.
  return world.settings.ownAddress ?? request.root;
}

export async function answerAjax(world: World, request: SiteRequest): Promise<Reply> {
  const calls = ajaxCalls(request);
  if (!Array.isArray(calls) || !calls.every(isRecord)) {
    // A redirect in front of the site turns a POST into a GET without content: callers know it by this code.
    return json({
      error: 'Coding error detected: invalid request',
      errorcode: 'codingerror',
      exception: 'coding_exception',
    });
  }
  // Nobody signed in is no failure yet: functions open to everybody still run, with English as the
  // language.
  const person = sessionPerson(world, request);
  const visit: Visit = {
    world,
    root: siteAddress(world, request),
    person,
    filter: true,
    fileUrls: true,
    lang: person?.lang ?? 'en',
  };
  const replies = [];
  // Whatever else a call holds is gathered in `unknown`, and a single extra key gets the call
  // refused. `index` must be a number but doesn't order anything: replies follow the order of the
  // list.
  for (const { index, methodname, args, ...unknown } of calls) {
    const outcome = await attempt(() => {
      if (
        typeof methodname !== 'string' ||
        typeof index !== 'number' ||
        !isRecord(args) ||
        Object.keys(unknown).length
      ) {
        throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
          debuginfo: 'index, methodname and args',
        });
      }
      // A name that isn't found passes this test and goes on to `callFunction`.
      if (findFunction(methodname)?.access === 'signedIn' && !person) {
        throw new SiteError('servicerequireslogin', 'The web service is not available without signing in');
      }
      return callFunction(visit, request.path, methodname, args);
    });
    // If the second of three calls fails, the list has two entries: the first result and the
    // failure.
    replies.push(
      'failure' in outcome ? { error: true, exception: outcome.failure } : { error: false, data: outcome.data },
    );
    // As on the platform, nothing after a failed call is tried.
    if ('failure' in outcome) break;
  }
  return json(replies);
}
