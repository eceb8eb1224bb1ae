/*
 * Drives the sites service from the address to the signed-in account and on to its deletion, and
 * compares what it returns with the stored row and the events raised. Each test gets a new demo
 * site, whose settings and failures are changed by `demo.control`, and an empty `events` list that
 * the observers fill in order. Most tests start with `signIn`, which ends with a current site.
 * `restartClient` then plays the next start of the app: the session in memory is gone, the
 * databases remain. Many cases make an answer late on purpose, so that something else happens
 * before it comes.
 */
import type { SiteDbSchema } from '@/services/sites/schemas';
import { CoreApp, CoreDB, CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { restartClient, setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import type { CoreSitesProvider } from './sites';
import { SITES_TABLE_NAME } from './sites/database';

/**
 * Looked up at each call, so that code after `restartClient` doesn't hold on to an instance from
 * before it.
 */
const sites = (): CoreSitesProvider => CoreSites.instance;
const appDB = () => CoreApp.instance.getDB();

setUpClient();

let demo: DemoSite;
let events: { name: string; data: unknown }[];
let observers: { off(): void }[];

beforeEach(() => {
  demo = demoSite();
  // The observers read this variable when an event comes, not the array of this moment. So a test
  // may empty the array or put a new one in its place, and later events still arrive in it.
  events = [];
  const { SITE_ADDED, LOGIN, LOGOUT, SESSION_EXPIRED, SITE_DELETED, SITE_UPDATED } = CoreEvents;
  observers = [SITE_ADDED, LOGIN, LOGOUT, SESSION_EXPIRED, SITE_DELETED, SITE_UPDATED].map((name) =>
    CoreEvents.on(name, (data) => void events.push({ name, data })),
  );
});

afterEach(async () => {
  // The mocks go first, so that what still runs during the wait no longer sees a faked lack of
  // network. The observers go last, after the late events.
  vi.restoreAllMocks();
  // What nobody waits for comes to its end before the client goes.
  await new Promise((resolve) => setTimeout(resolve, 50));
  observers.forEach((observer) => observer.off());
});

const names = (): string[] => events.map(({ name }) => name);
/**
 * It looks at the whole list, so an event from an earlier step satisfies it at once. Where a new
 * one is meant, `events` must be emptied before the step that raises it.
 */
const happened = (name: string): Promise<void> => eventually(() => expect(names()).toContain(name));
/**
 * Changes the instance of this moment, until the mocks are restored after the test. With a restart
 * in the same test, it has to come after that.
 */
const offline = (): void => void vi.spyOn(CoreApp.instance, 'isOnline').mockReturnValue(false);
/**
 * What is stored, as opposed to what the site object in memory says. An account that is logged out
 * has an empty token and `loggedOut: 1` here.
 */
const row = (id: string): Promise<Record<string, unknown>> => appDB().getRecord(SITES_TABLE_NAME, { id });

/** From the address to a current site, as the sign-in screens do it. */
async function signIn(username = 'student'): Promise<string> {
  const check = await sites().checkSite(demo.url, 'http://');
  const { token, privateToken, siteUrl } = await sites().getUserToken(check.siteUrl, username, 'school');
  const siteId = await sites().newSite(siteUrl, token, privateToken);
  await happened(CoreEvents.LOGIN);
  return siteId;
}

describe('an account', () => {
  it('is signed in at the next start too, also without a network', async () => {
    const siteId = await signIn();
    // The exact list: the account is announced before it is open, and nothing else is raised on
    // the way.
    expect(names()).toEqual([CoreEvents.SITE_ADDED, CoreEvents.LOGIN]);
    // Read before the restart. Without a network, the same name can afterwards only come from what
    // was stored.
    const name = sites().getCurrentSite()?.getInfo()?.fullname;

    await restartClient();
    offline();
    expect(sites().isLoggedIn()).toBe(false);
    await sites().restoreSession();
    expect(sites().isLoggedIn()).toBe(true);
    expect(sites().getCurrentSiteId()).toBe(siteId);
    expect(sites().getCurrentSite()?.getInfo()?.fullname).toBe(name);
    await expect(sites().restoreSession()).rejects.toThrow('Session already restored.');
  });

  it('does not keep the app waiting at the start when the connection is dead', async () => {
    await signIn();
    await restartClient();
    // With `times: 0` the fault doesn't wear off: it lasts until `clearFaults` at the end.
    await demo.control({ faults: [{ kind: 'silence', times: 0 }] });
    // Only the timeouts are faked, so that waiting for a silent site takes no real time. The date
    // and the other timers run on.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    try {
      let restored = false;
      // Not awaited here: the promise may depend on timeouts that pass only when the loop below
      // moves the clock.
      void sites()
        .restoreSession()
        .then(() => (restored = true));
      let seconds = 0;
      // Steps of the clock, with time in between for what the database does.
      await eventually(() => (vi.advanceTimersByTime(200), (seconds += 0.25), expect(restored).toBe(true)));
      // Each step moves the faked clock by 200 ms and counts as 0.25. Below 20 means 79 steps at
      // most, which is 15.8 seconds of faked time.
      expect(seconds).toBeLessThan(20);
      expect(sites().isLoggedIn()).toBe(true);
    } finally {
      // Must happen even when the test fails: with faked timeouts, the wait of 50 ms after each
      // test would never end.
      vi.useRealTimers();
      await demo.control({ clearFaults: true });
    }
  });

  it.each([
    ['a newer client', { settings: { config: { tool_mobile_minimumversion: '9.1' } } }, CoreEvents.LOGOUT],
    ['a new sign-in', { settings: { extension: { code: 0 } } }, CoreEvents.SESSION_EXPIRED],
  ])('opens at once, and ends when its slow site says later that it wants %s', async (_, wish, end) => {
    await signIn();
    await restartClient();
    // Long enough for the session to be open before either answer arrives. Without the delay, the
    // check that `end` hasn't come yet would depend on luck.
    const slow = { kind: 'slow', delay: 1500 } as const;
    await demo.control({
      ...wish,
      faults: [
        { ...slow, path: '/local/mobile/check.php' },
        { ...slow, function: 'tool_mobile_get_public_config' },
      ],
    });
    // Leaves only what the restored session raises, so that neither check below is answered by the
    // sign-in.
    events.length = 0;
    await sites().restoreSession();
    expect(sites().isLoggedIn()).toBe(true);
    expect(names()).not.toContain(end);
    await happened(end);
  });

  it('is one of several, and stays the same when its user signs in again', async () => {
    const student = await signIn();
    const teacher = await signIn('teacher');
    expect(teacher).not.toBe(student);
    expect(sites().getCurrentSiteId()).toBe(teacher);

    const site = await sites().getSite(student);
    // Kept as a string, since the site object itself gets the new token later.
    const oldToken = site.getToken();
    await sites().setSiteLoggedOut(student, true);
    expect(await row(student)).toMatchObject({ token: '', loggedOut: 1 });
    expect(await sites().getLoggedInSitesIds()).toEqual([teacher]);

    // The site forgets the token, so that it has to make another one. Otherwise the comparison
    // with `oldToken` could fail although the new sign-in was taken over.
    await demo.control({ removeTokens: 'student' });
    expect(await signIn()).toBe(student);
    // The very same object, not an equal one: whoever held it before the new sign-in sees the new
    // token too.
    expect(await sites().getSite(student)).toBe(site);
    expect(site.isLoggedOut()).toBe(false);
    expect(site.getToken()).not.toBe(oldToken);
    expect(await row(student)).toMatchObject({ token: site.getToken(), loggedOut: 0 });
    expect((await sites().getSitesIds()).length).toBe(2);
  });

  it('leaves no key to its files behind when its site answers after the logout', async () => {
    const siteId = await signIn();
    const key = (await sites().getSite(siteId)).getInfo()!.userprivateaccesskey!;
    // The answer with the key is under way for half a second, and the logout is finished
    // meanwhile. Writing the whole answer down afterwards would bring the key back into the row of
    // an account that is logged out.
    await demo.control({ faults: [{ kind: 'slow', delay: 500, function: 'core_webservice_get_site_info' }] });
    const lateInfo = sites().updateSiteInfo(siteId);
    await sites().setSiteLoggedOut(siteId, true);
    await lateInfo;
    // The row is searched as one text, so the key is found in whichever column it might stand.
    expect(JSON.stringify(await row(siteId))).not.toContain(key);
  });

  it('has one object, however many ask for it at once', async () => {
    const siteId = await signIn();
    // After the restart no site object is left in memory, so both calls have to ask for one that
    // isn't built yet. The second starts before the first has finished; without a shared result
    // there would be two objects with separate tokens and settings.
    await restartClient();
    const [one, other] = await Promise.all([sites().getSite(siteId), sites().getSite(siteId)]);
    expect(one).toBe(other);
  });

  it('is not stored when the site does not tell its settings, but keeps those it has', async () => {
    // Fails once only. The first `newSite` meets it and stores nothing; the next one succeeds and
    // stores the settings; then it is set again for an account that already has some, where it
    // must neither fail nor wipe them.
    const fails = { kind: 'error', function: 'tool_mobile_get_config', times: 1 } as const;
    await demo.control({ faults: [fails] });
    const { token, privatetoken } = await demo.signIn();
    await expect(sites().newSite(demo.url, token, privatetoken)).rejects.toThrow();
    expect(await sites().hasSites()).toBe(false);

    await demo.control({ settings: { config: { tool_mobile_disabledfeatures: 'CoreBlog' } } });
    const siteId = await sites().newSite(demo.url, token, privatetoken);
    await demo.control({ faults: [fails] });
    await sites().newSite(demo.url, token, privatetoken);
    // The row may be written after `newSite` has returned, hence the repeated look.
    await eventually(async () => expect(JSON.stringify(await row(siteId))).toContain('CoreBlog'));
    expect(await sites().isFeatureDisabled('CoreBlog', siteId)).toBe(true);
  });

  it('is signed in also when the site sends something else in place of its settings', async () => {
    const settings = 'tool_mobile_get_config';
    // The redirect leads to an address that answers with JSON, but not with settings. The sign-in
    // must get through, and no feature may count as disabled because of it.
    await demo.control({ faults: [{ kind: 'redirect', location: `${demo.url}/__control`, function: settings }] });
    const siteId = await signIn();
    expect(await sites().isFeatureDisabled('CoreBlog', siteId)).toBe(false);
  });

  it('that must sign in again is loaded for that, and says where the user wanted to go', async () => {
    const siteId = await signIn();
    await sites().logout();
    await sites().setSiteLoggedOut(siteId, true);
    expect(await sites().loadSite(siteId, 'calendar', { day: 1 })).toBe(false);
    expect(events.at(-1)).toEqual({
      name: CoreEvents.SESSION_EXPIRED,
      data: { pageName: 'calendar', params: { day: 1 }, siteId },
    });
    // Although `loadSite` said false, the site is the current one: the sign-in that follows is for
    // this account.
    expect(sites().isCurrentSite(siteId)).toBe(true);
  });

  it('stays the open one when a slow site answers for the account that was open before', async () => {
    const before = await signIn();
    await restartClient();
    await demo.control({ faults: [{ kind: 'slow', delay: 700, path: '/local/mobile/check.php' }] });
    const restoring = sites().restoreSession();
    // The old account is current as soon as this passes, while the answer of its site is still 700
    // ms away. The other account is opened in that gap, so the late answer finds a different site
    // open.
    await eventually(() => expect(sites().getCurrentSiteId()).toBe(before));
    const { token } = await demo.signIn('teacher');
    const chosen = await sites().newSite(demo.url, token);
    await restoring;
    await happened(CoreEvents.LOGIN);
    expect(sites().getCurrentSiteId()).toBe(chosen);
    // The account of the next start.
    await eventually(async () => expect(await sites().getStoredCurrentSiteId()).toBe(chosen));
    expect(events.at(-1)).toMatchObject({ data: { siteId: chosen } });
  });

  it('stays open when the site of the account that was open before wants a newer client', async () => {
    const before = await signIn();
    await restartClient();
    await demo.control({
      settings: { config: { tool_mobile_minimumversion: '9.1' } },
      faults: [{ kind: 'slow', delay: 700, function: 'tool_mobile_get_public_config' }],
    });
    const restoring = sites().restoreSession();
    await eventually(() => expect(sites().getCurrentSiteId()).toBe(before));
    // A second site is needed, because the wish for a newer client is a setting of the whole site
    // and would hit another account there as well.
    const other = demoSite();
    const chosen = await sites().newSite(other.url, (await other.signIn()).token);
    await restoring;
    // Exactly one is left: the late answer logs out the account that it is about, not the one that
    // is open by then.
    await eventually(async () => expect(await sites().getLoggedInSitesIds()).toEqual([chosen]));
    expect(sites().getCurrentSiteId()).toBe(chosen);
  });

  it('is open after its user has signed in again, also when it was left meanwhile', async () => {
    const siteId = await signIn();
    await sites().logout();
    const { token } = await demo.signIn();
    await sites().updateSiteToken(demo.url, 'student', token);
    expect(sites().getCurrentSiteId()).toBe(siteId);
  });

  it('keeps its data when its site has moved to another address', async () => {
    const siteId = await signIn();
    const ownAddress = 'https://moved.example';
    await demo.control({ settings: { ownAddress } });
    // Here the client learns the address that the site gives as its own. From then on both the new
    // and the old address must lead to the same id, or the user would get a second, empty account.
    await sites().updateSiteInfo(siteId);
    const { token } = await demo.signIn();
    await sites().updateSiteToken(ownAddress, 'student', token);
    expect(sites().getCurrentSiteId()).toBe(siteId);
    expect(await sites().newSite(demo.url, token)).toBe(siteId);
  });

  it('is remembered for the next start also when it was opened, left and opened again at once', async () => {
    await signIn();
    // Both start without waiting for each other. If the removal by the logout came after the
    // writing by the second login, the next start would find no account.
    await Promise.all([sites().login('another'), sites().logout()]);
    await sites().login('another');
    expect(await sites().getStoredCurrentSiteId()).toBe('another');
  });

  it('opens also when the device is too full to remember which one is current', async () => {
    const siteId = await signIn();
    await sites().logout();
    // Without the table, remembering the current site has to fail. That must not keep the site
    // itself from opening.
    await appDB().dropTable('current_site');
    offline();
    events = [];
    expect(await sites().loadSite(siteId)).toBe(true);
    await happened(CoreEvents.LOGIN);
  });

  it('must sign in again after a logout where the site wants that', async () => {
    const kept = await signIn();
    await sites().logout();
    expect(events.at(-1)).toEqual({ name: CoreEvents.LOGOUT, data: { siteId: kept } });
    // An ordinary logout closes the account but keeps its token. Only the note of which account to
    // open at the next start is removed, as the next line checks.
    expect(await row(kept)).toMatchObject({ loggedOut: 0 });
    await expect(sites().getStoredCurrentSiteId()).rejects.toThrow('No records found.');

    // Set before the sign-in, because the account gets its settings there.
    await demo.control({ settings: { config: { tool_mobile_forcelogout: '1' } } });
    const forced = await signIn('teacher');
    await sites().logout();
    expect(await row(forced)).toMatchObject({ token: '', loggedOut: 1 });
    expect(sites().isLoggedIn()).toBe(false);

    // Some sites write it as a number.
    const alsoForced = await signIn();
    sites()
      .getCurrentSite()
      ?.setConfig({ tool_mobile_forcelogout: 1 as unknown as string });
    await sites().logout();
    expect(await row(alsoForced)).toMatchObject({ token: '', loggedOut: 1 });
  });

  it('learns at each start what changed on its site, also that it is too old now', async () => {
    const siteId = await signIn();
    events.length = 0;
    await demo.control({ settings: { siteName: 'Lighthouse School' } });
    expect(await sites().loadSite(siteId)).toBe(true);
    await happened(CoreEvents.SITE_UPDATED);
    expect((await sites().getSites())[0].siteName).toBe('Lighthouse School');

    // This version lies below 2016052300, the lowest that `isValidTavlinVersion` accepts further
    // down. Finding that out makes the update fail and also ends the session.
    await demo.control({ settings: { release: '3.0.9', version: '2015111609' } });
    await expect(sites().updateSiteInfo(siteId)).rejects.toMatchObject({ errorcode: 'invalidtavlinversion' });
    expect(await row(siteId)).toMatchObject({ token: '', loggedOut: 1 });
    expect(names().at(-1)).toBe(CoreEvents.LOGOUT);
    await eventually(() => expect(document.querySelector('ion-alert')?.textContent).toContain('too old for the app'));
  });

  it('stays signed in when its site answers strangely once', async () => {
    const siteId = await signIn();
    const old = { release: '3.0.9', version: '2015111609' };
    const method = 'core_webservice_get_site_info';
    await demo.control({
      settings: old,
      faults: [{ kind: 'slow', delay: 500, function: method }],
      clearRequests: true,
    });
    // The requests were cleared just before, so the single one that is waited for belongs to this
    // update. Its answer says 3.0.9 and is still on its way when the site changes to 3.9.3. One
    // such answer must not cost the user the session.
    const update = sites().updateSiteInfo(siteId);
    // The answer is made when the site gets the request, and comes later.
    await eventually(async () => expect(await demo.requests()).toHaveLength(1));
    await demo.control({ settings: { release: '3.9.3', version: '2020061503' } });
    await update;
    expect(sites().isLoggedIn()).toBe(true);
    expect(await row(siteId)).toMatchObject({ loggedOut: 0, token: sites().getCurrentSite()?.getToken() });
  });

  it('stays signed in when something else answers in place of its site', async () => {
    const siteId = await signIn();
    const before = await row(siteId);
    // Any JSON will do, as the sign-in of a Wi-Fi may send it.
    const location = `${demo.url}/__control`;
    await demo.control({ faults: [{ kind: 'redirect', location, function: 'core_webservice_get_site_info' }] });
    await sites().updateSiteInfo(siteId);
    expect(sites().getCurrentSite()?.getInfo()?.username).toBe('student');
    // The whole row is compared, so nothing of the foreign answer may have been stored, not even
    // beside an unchanged token.
    expect(await row(siteId)).toEqual(before);
  });

  it('is sent to sign in again when the site got the extension for the app', async () => {
    const siteId = await signIn();
    await demo.control({ settings: { extension: { code: 0 } } });
    expect(await sites().loadSite(siteId)).toBe(false);
    expect(names().at(-1)).toBe(CoreEvents.SESSION_EXPIRED);
  });
});

describe('deleting an account', () => {
  it('takes all that it has on the device', async () => {
    const siteId = await signIn();
    // Puts something of the account's own into its database, so that there is more to delete than
    // the tables.
    await (await sites().getSite(siteId)).setLocalSiteConfig('secret', 'x');
    await sites().deleteSite(siteId);
    expect(names()).toEqual(expect.arrayContaining([CoreEvents.LOGOUT, CoreEvents.SITE_DELETED]));
    expect(events.at(-1)?.data).toMatchObject({ id: siteId, siteId });
    expect(sites().isLoggedIn()).toBe(false);
    await expect(sites().getSite(siteId)).rejects.toThrow('No records found.');
    // This table of SQLite lists all tables and indexes of a database. A count of 0 means that not
    // even empty tables remain.
    expect(await CoreDB.instance.getDB(`Site-${siteId}`).countRecords('sqlite_master')).toBe(0);
  });

  it('works when its database is damaged, and its user can sign in anew', async () => {
    const siteId = await signIn();
    await restartClient();
    // A schema that can't be applied: the site can't be built.
    const db = CoreDB.instance.getDB(`Site-${siteId}`);
    await db.dropTable('schema_versions');
    // The table exists again but lacks the columns for names and versions, so the schemas can't be
    // applied. Deleting must therefore work without a site object.
    await db.createTable('schema_versions', [{ name: 'x' }]);
    await expect(sites().getSite(siteId)).rejects.toThrow();

    await sites().deleteSite(siteId);
    expect(await sites().hasSites()).toBe(false);
    expect(await signIn()).toBe(siteId);
  });
});

describe('the check of an address', () => {
  const bare = (): string => demo.url.replace('http://', '');

  it('tries https first, and http only when the address was not typed with https', async () => {
    // Typed without a scheme and with a slash at the end; the result has http, where the demo site
    // answered, and no slash.
    expect(await sites().checkSite(`${bare()}/`)).toMatchObject({ siteUrl: demo.url, service: 'tavlin_mobile_app' });

    await demo.control({ clearRequests: true });
    await expect(sites().checkSite(`HTTPS://${bare()}`)).rejects.toThrow('trouble connecting');
    // No request at all reached the site over http. The capitals in "HTTPS" count as https too, so
    // there is no second attempt.
    expect(await demo.requests()).toEqual([]);
  });

  it.each([
    ['', {}, 'Enter the address'],
    ['site', { webServices: false }, 'Web services'],
    ['site', { mobileService: false }, 'mobile services'],
    ['site', { maintenance: true, maintenanceMessage: 'Back at noon.' }, 'Try again later. Back at noon.'],
  ])('of the address "%s" with %j tells what is wrong', async (address, settings, message) => {
    await demo.control({ settings });
    // An empty address stays empty, and "site" becomes that of the demo site, which isn't known
    // yet when the table is made.
    await expect(sites().checkSite(address && demo.url, 'http://')).rejects.toThrow(message);
  });

  it('tells what a site without https says, not that it is silent over https', async () => {
    await demo.control({ settings: { maintenance: true, maintenanceMessage: 'Back at noon.' } });
    // Two attempts fail here, the one over https and the one over http. The message of the second
    // must win, as it comes from the site itself.
    await expect(sites().checkSite(demo.url)).rejects.toThrow('Back at noon.');
  });

  it('finds the form of the host name that the site wants, with "www." or without', async () => {
    await demo.control({ settings: { www: 'with' } });
    const withWWW = demo.url.replace('//', '//www.');
    expect(await sites().checkSite(demo.url, 'http://')).toMatchObject({ siteUrl: withWWW });
    expect(await sites().getUserToken(demo.url, 'student', 'school')).toMatchObject({ siteUrl: withWWW });
  });

  it('follows a site that moved to its new address', async () => {
    const old = demoSite();
    await old.control({ settings: { movedTo: demo.url } });
    expect(await sites().checkSite(old.url, 'http://')).toMatchObject({ siteUrl: demo.url });
    // Who still asks at the old one loses what is posted.
    await expect(sites().getUserToken(old.url, 'student', 'school')).rejects.toThrow('redirect');
  });

  it('fails at once without a network', async () => {
    offline();
    await expect(sites().checkSite(demo.url)).rejects.toThrow("can't be reached");
    await expect(sites().getUserToken(demo.url, 'student', 'school')).rejects.toThrow("can't be reached");
    expect(await demo.requests()).toEqual([]);
  });

  it('waits for a site that is busy, and says so when it stays busy', async () => {
    const busy = { kind: 'overload', retryAfter: 1 } as const;
    // Two refusals and then an answer: the check must try at least a third time. With `times: 0`
    // below, the site never recovers and the waiting has to end with a message.
    await demo.control({ faults: [{ ...busy, times: 2 }] });
    expect((await CoreSites.instance.checkSite(demo.url)).siteUrl).toBe(demo.url);
    await demo.control({ faults: [{ ...busy, times: 0 }] });
    await expect(CoreSites.instance.checkSite(demo.url)).rejects.toThrow('very busy');
    await expect(CoreSites.instance.getUserToken(demo.url, 'student', 'school')).rejects.toThrow('very busy');
  });

  it('remembers the web service for the address that it gives back', async () => {
    await demo.control({ settings: { extension: { code: 2 } } });
    const { siteUrl, service, code } = await sites().checkSite(demo.url, 'http://');
    expect([service, code]).toEqual(['local_mobile', 2]);
    // The service is remembered without regard to the scheme. An address that was never checked
    // gets the usual one.
    expect(sites().determineService(siteUrl.replace('http:', 'https:'))).toBe('local_mobile');
    expect(sites().determineService('https://other.example')).toBe('tavlin_mobile_app');
  });

  it('gives the reason when a name or a password is wrong', async () => {
    await expect(sites().getUserToken(demo.url, 'student', 'wrong')).rejects.toMatchObject({
      errorcode: 'invalidlogin',
    });
    // An empty answer says nothing about the password, so it is reported as trouble with the
    // connection.
    await demo.control({ faults: [{ kind: 'empty', path: 'token.php' }] });
    await expect(sites().getUserToken(demo.url, 'student', 'school')).rejects.toThrow('trouble connecting');
  });
});

describe('sites and clients that do not fit together', () => {
  // 1 means accepted, -1 too old, and 3 the other edition, which counts even where the version is
  // new enough. 2016052300 is the lowest version that passes and 2016052299 just fails. Without a
  // version the release decides, and with neither the site counts as too old.
  it.each([
    [{ version: '2016052300' }, 1],
    [{ version: '2016052299', release: '3.0.9+ (Build: 1)' }, -1],
    [{ release: '3.5.2+ (Build: 1)' }, 1],
    [{}, -1],
    [{ version: '2020061503', functions: [{ name: 'tool_program_get_user_programs' }] }, 3],
  ])('%j gives %i', (info, answer) => {
    expect(sites().isValidTavlinVersion(info as never)).toBe(answer);
  });

  it('a site of the other edition is not stored', async () => {
    await demo.control({ settings: { extraFunctions: ['tool_program_get_user_programs'] } });
    const { token } = await demo.signIn();
    await expect(sites().newSite(demo.url, token)).rejects.toMatchObject({
      errorcode: 'connecttoplexorapp',
      loggedOut: true,
    });

    // The sign of the other edition is gone from the list of functions, and the site answers with
    // `invaliddevice` instead. That alone must lead to the same refusal.
    await demo.control({
      settings: { extraFunctions: [] },
      faults: [{ kind: 'error', error: { errorcode: 'invaliddevice' } }],
    });
    await expect(sites().newSite(demo.url, token)).rejects.toMatchObject({ errorcode: 'connecttoplexorapp' });
    expect(await sites().hasSites()).toBe(false);
  });

  // Parts are compared as numbers: 10 is more than 9, so 3.10.1 is newer than 3.9.9. Missing parts
  // count as 0, and "-dev" changes nothing. "4.x" can't be converted; `toBe` takes NaN as equal to
  // NaN, so that row can be checked like the others.
  it.each([
    ['3.9.3-dev', '3.9.3', 0],
    ['3.10.1', '3.9.9', 1],
    ['4', '4.0.0', 0],
    ['4.x', '3', NaN],
  ])('version %s against %s', (one, other, order) => {
    expect(Math.sign(sites().convertVersionName(one) - sites().convertVersionName(other))).toBe(order);
  });

  it('a site that wants a newer client ends the session and tells the user, with no link but a web page', async () => {
    const siteId = await signIn();
    const alert = vi.spyOn(CoreDomUtils.instance, 'showAlert').mockResolvedValue({} as HTMLIonAlertElement);
    await demo.control({
      settings: { config: { tool_mobile_minimumversion: '9.1', tool_mobile_setuplink: 'javascript:alert(1)' } },
    });
    expect(await sites().loadSite(siteId)).toBe(false);
    // Exactly two arguments: a further one, such as a button for the link, would make this fail. A
    // setup link that doesn't lead to a web page is left out.
    expect(alert).toHaveBeenCalledWith('Please update the app', expect.stringContaining('9.1'));
    expect(sites().isCurrentSite()).toBe(false);
    expect(await row(siteId)).toMatchObject({ loggedOut: 1 });
    expect(names()).toContain(CoreEvents.LOGOUT);
  });
});

describe('the list of sites', () => {
  async function store(id: string, siteUrl: string, username: string, fullname?: string): Promise<void> {
    // All accounts share the site name and the user id, so only addresses and user names can put
    // them in order.
    const info = { siteurl: siteUrl, username, fullname, sitename: 'School', userid: 1 } as never;
    await sites().addSite(id, siteUrl, 'token', info);
  }

  // Stored out of order, with a capital in one host, blanks around one name and no full name for
  // the last, so that the sorting has something to do.
  beforeEach(async () => {
    await store('c', 'https://b.example', 'cy', 'Cy');
    await store('b', 'http://A.example/school', 'bo', ' bo ');
    await store('a', 'https://a.example/school', 'ann', 'Ann');
    await store('x', 'https://a.example/school', 'x');
  });

  it('is sorted by address and user, whatever the scheme and the case', async () => {
    // Without scheme and case, a, b and x have one address, and the names decide: Ann, bo, x. The
    // address of c comes after theirs, whatever its user is called.
    expect((await sites().getSortedSites()).map(({ id }) => id)).toEqual(['a', 'b', 'x', 'c']);
    expect(await sites().getSites(['a'])).toEqual([
      {
        id: 'a',
        siteUrl: 'https://a.example/school',
        fullName: 'Ann',
        siteName: 'School',
        avatar: undefined,
        siteHomeId: 1,
      },
    ]);
  });

  it.each([
    ['http://www.a.example/school/course/1', undefined, ['b', 'a', 'x']],
    ['https://a.example/school/course/1', 'ann', ['a']],
    ['https://a.example/schoolyard', undefined, []],
    ['https://evil.example/?u=https://b.example/x', undefined, []],
    ['/course/1', undefined, []],
    ['mailto:cy@b.example', undefined, []],
  ])('finds the sites of %s for the user %s', async (url, username, expected) => {
    expect(await sites().getSiteIdsFromUrl(url, true, username)).toEqual(expected);
  });

  it.each([
    ['http://www.b.example/', true],
    ['https://b.example', true],
    ['https://b.example/course', false],
    ['https://b.example/?redirect=0', false],
  ])('tells whether %s is the address of a site itself', async (url, isRoot) => {
    const { site, siteIds } = await sites().isStoredRootURL(url);
    // The ids are found in all four cases, but the site is given only when nothing except a slash
    // follows its address. A query is enough to make it another page.
    expect([siteIds, site?.getId()]).toEqual([['c'], isRoot ? 'c' : undefined]);
  });
});

describe('tables of earlier versions', () => {
  it('the stored sites move into the new table, or stay for the next start', async () => {
    const db = CoreDB.instance.getDB('TavlinMobile');
    await db.createTable('sites', [{ name: 'id' }, { name: 'siteUrl' }, { name: 'token' }]);
    await db.insertRecords('sites', [
      { id: 'a', siteUrl: 'https://a.example', token: 'one' },
      { id: 'b', siteUrl: null, token: 'two' },
    ]);
    // The row without an address can't be moved, and it holds back the good one too: the move is
    // done for all rows or for none. The old table stays, so that the next start can try again.
    expect(await sites().getSitesIds()).toEqual([]);
    await db.updateRecords('sites', { siteUrl: 'https://b.example' }, { id: 'b' });

    await restartClient();
    expect(await sites().getSitesIds()).toEqual(['a', 'b']);
    await expect(appDB().tableExists('sites')).rejects.toThrow();
  });

  it('cached answers move into the new table, also when an earlier start broke off', async () => {
    const siteId = await signIn();
    await sites().logout();
    await restartClient();
    const db = CoreDB.instance.getDB(`Site-${siteId}`);
    const columns = ['id', 'data', 'key', 'expirationTime'].map((name) => ({ name }));
    await db.createTable('wscache', columns);
    await db.insertRecords('wscache', [{ id: '1', data: 'old', key: 'k', expirationTime: 5 }]);
    // What a move that broke off would leave: a row with the same id in the new table. The
    // repeated move must overwrite it, since the old table still has the full data.
    await db.insertRecord('wscache_2', { id: '1', data: 'half' });
    // Set back so that opening the site runs the move again. Afterwards the version is 3.
    await db.updateRecords('schema_versions', { version: 1 }, { name: 'CoreSitesProvider' });

    await sites().getSite(siteId);
    expect(await db.getRecord('wscache_2', { id: '1' })).toMatchObject({ data: 'old', component: null });
    await expect(db.tableExists('wscache')).rejects.toThrow();
    expect(await db.getField('schema_versions', 'version', { name: 'CoreSitesProvider' })).toBe(3);
  });

  it('a plugin adds tables to the current site alone', async () => {
    const schema = (): SiteDbSchema => ({
      name: 'P',
      version: 1,
      canBeCleared: ['p'],
      tables: [{ name: 'p', columns: [{ name: 'x' }] }],
    });
    // No site is open yet, so this adds the table to no account, not even to the student who signs
    // in next. The second call finds the teacher's site open and changes that one alone.
    await sites().registerSiteSchema(schema());
    const student = await signIn();
    const teacher = await signIn('teacher');
    await sites().registerSiteSchema(schema());
    // `tableExists` fails when there is no such table, so waiting for it is the check.
    await (await sites().getSiteDb(teacher)).tableExists('p');
    await expect((await sites().getSiteDb(student)).tableExists('p')).rejects.toThrow();
    expect(sites().getSiteTableSchemasToClear(await sites().getSite(teacher))).toEqual(['wscache_2', 'p']);
    expect(sites().getSiteTableSchemasToClear(await sites().getSite(student))).toEqual(['wscache_2']);
  });
});
