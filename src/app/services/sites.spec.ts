import { CoreSite } from '@/classes/site';
import { CoreApp, CoreDB, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { restartClient, setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { ReadingStrategy } from './sites';

const sites = () => CoreSites.instance;

describe('the sites manager', () => {
  setUpClient();

  let demo: DemoSite;
  let events: string[];
  let observer: { off(): void };

  beforeEach(() => {
    demo = demoSite();
    events = [];
    const { SITE_ADDED, LOGIN, LOGOUT, SESSION_EXPIRED, SITE_DELETED, SITE_UPDATED } = CoreEvents;
    const observers = [SITE_ADDED, LOGIN, LOGOUT, SESSION_EXPIRED, SITE_DELETED, SITE_UPDATED].map((name) =>
      CoreEvents.on(name, () => void events.push(name)),
    );
    observer = { off: () => observers.forEach((one) => one.off()) };
  });

  afterEach(() => {
    observer.off();
    vi.restoreAllMocks();
  });

  const offline = (): void => void vi.spyOn(CoreApp.instance, 'isOnline').mockReturnValue(false);
  const happened = (name: string): Promise<void> => vi.waitFor(() => expect(events).toContain(name));

  /** From the address to a current site, as the sign-in screens do it. */
  async function signIn(username = 'student'): Promise<string> {
    const check = await sites().checkSite(demo.url, 'http://');
    const { token, privateToken, siteUrl } = await sites().getUserToken(check.siteUrl, username, 'school');
    const siteId = await sites().newSite(siteUrl, token, privateToken);
    await happened(CoreEvents.LOGIN);
    return siteId;
  }

  it('signs in, and is signed in at the next start, also without a network', async () => {
    const siteId = await signIn();
    expect(events).toEqual([CoreEvents.SITE_ADDED, CoreEvents.LOGIN]);
    expect(sites().getCurrentSiteId()).toBe(siteId);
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
});
