/*
 * Trades a name and a password for a token, and tells callers about a sign-in of the site's own.
 * `issueToken` checks the site, the host, the form, the password, the person and then the service;
 * the first failure ends it and becomes the JSON reply. The checks throw `SiteError`, which is why
 * they can also be used by callers that turn errors into replies themselves.
 */
import { SiteError } from './errors.ts';
import { json, readForm } from './http.ts';
import type { Reply, SiteRequest } from './http.ts';
import { EXTENSION_SERVICE, STANDARD_SERVICE } from './registry.ts';
import { text } from './schema.ts';
import type { World } from './world.ts';

/** Refuses callers who use the wrong form of the site's host name. */
function checkHost(world: World, request: SiteRequest): void {
  const { www } = world.settings;
  const host = new URL(request.root).hostname;
  if (www && host.startsWith('www.') !== (www === 'with')) {
    throw new SiteError(
      'requirecorrectaccess',
      `Invalid url or port. The address of this site is another one than ${request.root}`,
    );
  }
}

/** Refuses services that this site doesn't offer. */
export function checkService(world: World, service: string): void {
  const { settings } = world;
  // The extension's service exists only while an extension is set. Names other than these two are
  // refused.
  const offered =
    service === STANDARD_SERVICE ? settings.mobileService : service === EXTENSION_SERVICE && !!settings.extension;
  if (!offered) {
    throw new SiteError(
      'servicenotavailable',
      'Web service is not available. (It doesn’t exist or might be disabled.)',
    );
  }
}

/** A token for a name and a password. */
export function issueToken(world: World, request: SiteRequest): Reply {
  const { settings, accounts } = world;
  try {
    if (!settings.webServices) {
      throw new SiteError('enablewsdescription', 'Web services must be enabled in Advanced features.');
    }
    checkHost(world, request);
    // Fields may come in the address or in the body. The body is spread last, so it wins where
    // both have one.
    const form = { ...Object.fromEntries(request.query), ...readForm(request.body.toString()) } as Record<
      string,
      unknown
    >;
    // An empty field counts as missing. The first gap in this order is the one reported.
    for (const name of ['username', 'password', 'service']) {
      if (!form[name]) throw new SiteError('missingparam', `A required parameter (${name}) was missing`);
    }
    // This has to come before the maintenance check, which needs to know whether the person is a
    // manager.
    const person = accounts.signIn(text.read(form.username, 'username'), text.read(form.password, 'password'));
    if (settings.maintenance && !person.manager) {
      throw new SiteError('sitemaintenance', 'The site is undergoing maintenance and is currently not available');
    }
    if (person.mustChangePassword) {
      throw new SiteError('forcepasswordchangenotice', 'You must change your password to proceed.');
    }
    const service = text.read(form.service, 'service');
    // Comes after the password, so a wrong password is reported even if the service is unknown
    // too.
    checkService(world, service);
    const { token, privateToken } = accounts.issueToken(person, service);
    return json({ token, privatetoken: privateToken });
  } catch (error) {
    // Other errors aren't refusals of the site and go on to the caller.
    if (!(error instanceof SiteError)) throw error;
    return json({
      error: error.message,
      errorcode: error.errorcode,
      stacktrace: null,
      debuginfo: null,
      reproductionlink: null,
    });
  }
}

/** The address where the site's own extension says how to sign in. */
export function checkExtension(world: World, request: SiteRequest): Reply | undefined {
  const { extension } = world.settings;
  // A refusal thrown here isn't caught as in `issueToken`, but left to the caller. Without an
  // extension the result is undefined, which `route` turns into its "Not found" page.
  if (extension) checkHost(world, request);
  return extension && json(extension);
}
