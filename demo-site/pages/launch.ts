import { createHash } from 'node:crypto';
import { SiteError } from '../errors.ts';
import type { Reply } from '../http.ts';
import { redirect } from '../http.ts';
import { checkService } from '../sign-in.ts';
import { escapeHtml, page } from './page.ts';
import { askToSignIn, enter } from './visit.ts';
import type { PageVisit } from './visit.ts';

/**
 * Signs somebody in for the client and hands the token back through the client's own scheme: an address such as
 * "scheme://token=..." with the base64 form of "signature:::token:::private token".
 */
function launch(visit: PageVisit): Reply {
  const { world, person, root } = visit;
  const [service, passport, scheme] = ['service', 'passport', 'urlscheme'].map((name) => visit.value(name));
  if (!service || !passport) throw new SiteError('missingparam', 'A required parameter was missing');
  if (!/^[a-z][\w.+-]*$/i.test(scheme) || /^(https?|javascript|data|file)$/i.test(scheme)) {
    throw new SiteError('invalidurlscheme', 'This is no scheme of an app');
  }
  checkService(world, service);
  if (!person) {
    const provider = visit.value('oauthsso');
    if (!provider) return askToSignIn(visit);
    const here = encodeURIComponent(`${root}${visit.request.path}?${visit.request.query}`);
    return redirect(`${root}/auth/oauth2/login.php?id=${encodeURIComponent(provider)}&wantsurl=${here}`);
  }
  const { token, privateToken } = world.accounts.issueToken(person, service);
  const signature = createHash('md5')
    .update(root + passport)
    .digest('hex');
  const payload = Buffer.from([signature, token, privateToken].join(':::')).toString('base64');
  const address = `${scheme}://token=${payload}`;
  world.launches.push(address);
  const back = `<p><a id="launchapp" href="${escapeHtml(address)}">Go back to the app</a></p>`;
  // A page rather than a bare redirect: where no app answers to the scheme, the link is still there.
  return page(
    `Welcome, ${person.firstname}`,
    `${back}<script>location.href = document.getElementById('launchapp').href</script>`,
  );
}

/** The sign-in of an outside provider: it knows some people of the school already. */
function provider(visit: PageVisit): Reply {
  const { accounts } = visit.world;
  const chosen = accounts.find(visit.value('account'));
  if (visit.posted && chosen) return enter(visit, chosen, visit.value('wantsurl'));
  const buttons = ['student', 'teacher', 'yuki'].map((name) => {
    const person = accounts.find(name)!;
    return `<p><button name="account" value="${name}">${escapeHtml(`${person.firstname} ${person.lastname}`)}</button></p>`;
  });
  return page('Ferry Pass', `<p>Choose your account.</p><form method="post">${buttons.join('')}</form>`);
}

/** The same page of the site's extension; without the extension there is none. */
function launchExtension(visit: PageVisit): Reply | undefined {
  return visit.world.settings.extension && launch(visit);
}

export const LAUNCH_PAGES: Readonly<Record<string, (visit: PageVisit) => Reply | undefined>> = {
  '/admin/tool/mobile/launch.php': launch,
  '/local/mobile/launch.php': launchExtension,
  '/auth/oauth2/login.php': provider,
};
