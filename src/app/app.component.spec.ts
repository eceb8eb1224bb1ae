/*
 * Runs the root component against a small route table and checks what the user sees around
 * navigation: the progress sign, the site's own words, the alert for a failed load and the way
 * back to the login. Before each test the component is created and then the init processes are
 * started; afterwards the splash element must be gone and the event listeners are taken off. Blank
 * pages stand at the addresses, so what is observed comes from the shell and the real guard on
 * "main".
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { CoreInit, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AppComponent } from './app.component';
import { AuthGuard } from './guards/auth';

@Component({ template: '' })
class BlankPage {}

describe('the shell of the app', () => {
  // Set only once the router calls the loader of "far"; calling it lets that navigation finish.
  let arrive: () => void;
  setUpClient(
    provideRouter([
      { path: 'main', component: BlankPage, canActivate: [AuthGuard] },
      {
        path: 'new',
        loadComponent: () => Promise.reject(new TypeError('Failed to fetch dynamically imported module')),
      },
      {
        path: 'far',
        loadComponent: () => new Promise<typeof BlankPage>((resolve) => (arrive = () => resolve(BlankPage))),
      },
      { path: '**', component: BlankPage },
    ]),
  );

  const page = (): string => TestBed.inject(Router).url;
  const open = (url: string): Promise<boolean> => TestBed.inject(Router).navigateByUrl(url);

  beforeEach(async () => {
    document.body.insertAdjacentHTML('beforeend', '<div id="splash"></div>');
    // Has to come before the component is created: afterEach finds the subscriptions to end among
    // the recorded results.
    vi.spyOn(CoreEvents, 'on');
    await TestBed.createComponent(AppComponent).whenStable();
    CoreInit.instance.executeInitProcesses();
  });

  afterEach(async () => {
    await eventually(() => expect(document.getElementById('splash')).toBeNull());
    // The shell listens as long as the app runs: it would answer to the events of other tests.
    vi.mocked(CoreEvents.on).mock.results.forEach(({ value }) => value.off());
    vi.restoreAllMocks();
  });

  it('says that a screen is on its way whose code comes late', async () => {
    const sign = (): Element | null => document.querySelector('[role=progressbar]');
    await open('/main');
    // Not awaited here, as it cannot end before arrive() is called below.
    const opened = open('/far');
    await eventually(() => expect(sign()).not.toBeNull());
    arrive();
    await opened;
    await eventually(() => expect(sign()).toBeNull());
  });

  it("speaks with the site's own words while it is open, and leads to the list of sites afterwards", async () => {
    const site = demoSite();
    // Key, text and language, parted by bars: "core.loading" reads "Hold on" in English.
    await site.control({ settings: { config: { tool_mobile_customlangstrings: 'core.loading|Hold on|en' } } });
    const text = (): unknown => Translate.instance.instant('core.loading');

    await signIn(site);
    await eventually(() => expect(text()).toBe('Hold on'));
    await open('/main');
    expect(page()).toBe('/main');

    await CoreSites.instance.logout();
    // Checked without waiting: the site's words must be gone once logout resolves, while the
    // change of page may follow later.
    expect(text()).toBe('Loading');
    await eventually(() => expect(page()).toBe('/login/sites'));
    await open('/main');
    expect(page()).toBe('/login');
  });

  it('says why a screen does not open whose code cannot be fetched', async () => {
    await open('/login');
    await expect(open('/new')).rejects.toThrow();
    await eventually(() => expect(document.querySelector('ion-alert')?.textContent).toContain("can't be reached"));
  });

  it('lets nobody back into a session that was ended, although its site is still loaded', async () => {
    const site = await signIn(demoSite());
    await CoreSites.instance.setSiteLoggedOut(site.getId()!, true);
    // The site still counts as logged in, so this alone cannot be what the guard goes by.
    expect(CoreSites.instance.isLoggedIn()).toBe(true);
    await open('/main');
    expect(page()).toBe('/login');
  });
});
