import { cookies, readForm, redirect } from '../http.ts';
import type { Reply, SiteRequest } from '../http.ts';
import type { Person } from '../school/people.ts';
import type { World } from '../world.ts';

/** Somebody looking at a page of the site with a browser. */
export interface PageVisit {
  readonly world: World;
  readonly request: SiteRequest;
  readonly root: string;
  /** Who is signed in, in this browser. */
  readonly person?: Person;
  /** A value of the address or of the form. */
  value(name: string): string;
  readonly posted: boolean;
}

const SESSION = 'DemoSession';

export function sessionPerson(world: World, request: SiteRequest): Person | undefined {
  return world.accounts.personInSession(cookies(request).get(SESSION));
}

export function visitPage(world: World, request: SiteRequest): PageVisit {
  const posted = request.method === 'POST';
  const fields = posted ? readForm(request.body.toString()) : {};
  return {
    world,
    request,
    root: request.root,
    person: sessionPerson(world, request),
    value: (name) => String(fields[name] ?? request.query.get(name) ?? ''),
    posted,
  };
}

/** Signs the browser in and sends it on. */
export function enter({ world, root }: PageVisit, person: Person, next: string): Reply {
  const path = new URL(`${root}/`).pathname;
  const cookie = `${SESSION}=${world.accounts.openSession(person)}; Path=${path}; HttpOnly; SameSite=Lax`;
  return redirect(ownAddress(root, next), { 'set-cookie': cookie });
}

export function leave({ world, request, root }: PageVisit): Reply {
  world.accounts.closeSession(cookies(request).get(SESSION) ?? '');
  return redirect(`${root}/`);
}

/** Addresses of other sites are never followed: they would make this site's links lead anywhere. */
export function ownAddress(root: string, address: string): string {
  const full = URL.canParse(address, `${root}/`) ? new URL(address, `${root}/`).href : '';
  return full === root || full.startsWith(`${root}/`) ? full : `${root}/`;
}

/** Asks for the sign-in first, then comes back to this page. */
export function askToSignIn({ request, root }: PageVisit): Reply {
  const here = `${root}${request.path}${request.query.size ? `?${request.query}` : ''}`;
  return redirect(`${root}/login/index.php?wantsurl=${encodeURIComponent(here)}`);
}
