/*
 * Chooses the reply to a browser's request by trying one source after the other: the table of
 * exact paths, `answerFree`, the front page, and last the paths that `INSIDE` matches. The first
 * that fits answers, so their order decides. Undefined means that no page here has the path.
 */
import type { Reply, SiteRequest } from '../http.ts';
import { fullName } from '../school/people.ts';
import type { World } from '../world.ts';
import { ACCOUNT_PAGES } from './account.ts';
import { answerFree } from './assets.ts';
import { H5P_PAGES } from './h5p.ts';
import { LAUNCH_PAGES } from './launch.ts';
import { escapeHtml, page } from './page.ts';
import { askToSignIn, visitPage } from './visit.ts';

const PAGES = { ...ACCOUNT_PAGES, ...H5P_PAGES, ...LAUNCH_PAGES };

/** Pages that only people of the school see; the client opens them in a browser. */
const INSIDE =
  /^\/(course|mod|user|my|calendar|message|grade|blog|tag|badges|report|notes|admin|group|enrol|comment|local)\//;

/** What people see when they look at the site with a browser. */
export function answerPage(world: World, request: SiteRequest): Reply | undefined {
  const visit = visitPage(world, request);
  const { path } = request;
  // `hasOwn` keeps members inherited from the object's prototype from counting as pages.
  if (Object.hasOwn(PAGES, path)) return PAGES[path](visit);
  const free = answerFree(visit);
  if (free) return free;
  const { person } = visit;
  const who = person ? `<p>You are logged in as <strong id="who">${escapeHtml(fullName(person))}</strong>.</p>` : '';
  if (path === '/' || path === '/index.php') {
    return page(
      world.settings.siteName,
      `<p>Learning by the sea since 1911.</p>${who || '<p><a href="login/index.php">Log in</a></p>'}`,
    );
  }
  // The added slash lets `/my` match as `/my/`, while `/mything` still fails.
  if (!INSIDE.test(`${path}/`)) return undefined;
  return person ? page(path, `${who}<p>${escapeHtml(request.query.toString())}</p>`) : askToSignIn(visit);
}
