/*
 * Plays the end of a session against a demo site and checks where the user lands. Each test starts
 * signed in, since only the current site's expiry gets a reaction. Many tests keep the promise of
 * sessionExpired, act while the reaction is still waiting for the site, and only then await it.
 * That order is what they are about: the reaction notes site and token at the call and compares
 * them again after the site's answer.
 */
import { Component } from '@angular/core';
import { Router, provideRouter } from '@angular/router';
import type { CorePageParams } from '@/services/navigator';
import { CoreLeaveChecks } from '@/services/leave-checks';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { ModalController } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { TestBed } from '@angular/core/testing';
import { CoreLoginHelper } from '../helper';

/**
 * Stands for every page, as the wildcard route takes any address, and serves as content of the
 * modal too.
 */
@Component({ selector: 'app-blank', template: '' })
class BlankPage {}

describe('when a session ends', () => {
  setUpClient(provideRouter([{ path: '**', component: BlankPage }]));

  let site: DemoSite;
  let siteId: string;

  // Adds an account on the demo site and gives its site id. Tests call it again with another name
  // for a second account at the same address.
  async function signIn(username = 'student'): Promise<string> {
    const { token, privatetoken } = await site.signIn(username);
    return CoreSites.instance.newSite(site.url, token, privatetoken);
  }

  const page = (): string => CoreApp.instance.getCurrentPage();

  beforeEach(async () => {
    site = demoSite();
    siteId = await signIn();
  });

  it('asks for the password again with nothing over the question, and knows where the user was', async () => {
    const modal = await ModalController.instance.create({ component: BlankPage });
    await modal.present();
    await CoreLoginHelper.instance.sessionExpired({ siteId, pageName: 'course', params: { course: { id: 2 } } });

    expect(page()).toBe('/login/reconnect');
    expect(modal.isConnected).toBe(false);
    // Plain values travel in the address. The course is an object, so it goes into the navigator's
    // records instead.
    expect(TestBed.inject(Router).url).toContain(`siteId=${siteId}&pageName=course`);
    expect(CoreNavigator.instance.getRecords()).toEqual({ pageParams: { course: { id: 2 } } });
  });

  it('brings users back to the page on which a request found the session expired', async () => {
    // The section fits into the address and the course doesn't, so the way back has to restore
    // both kinds of parameters.
    await CoreNavigator.instance.openPath('/courses/2', { section: 3, course: { id: 2 } });
    CoreNavigator.instance.addRecords({ chapter: 5 });
    // No page is named here, so the reaction reads the open one from the router, with its query
    // and records.
    await CoreLoginHelper.instance.sessionExpired({ siteId });

    expect(TestBed.inject(Router).parseUrl(TestBed.inject(Router).url).queryParams['pageName']).toBe('/courses/2');
    const { pageParams } = CoreNavigator.instance.getRecords<{ pageParams: CorePageParams }>();
    await CoreNavigator.instance.openRoot('/courses/2', pageParams);
    expect(TestBed.inject(Router).url).toBe('/courses/2?section=3');
    expect(CoreNavigator.instance.getRecords()).toEqual({ course: { id: 2 }, chapter: 5 });
  });

  it('lets a form be saved and close first, and does not lead back to it', async () => {
    await CoreNavigator.instance.openPath('/form');
    // The loading sign counts as work that covers the page, and the reaction waits for it, though
    // not longer than ten seconds.
    const saving = await CoreDomUtils.instance.showModalLoading();
    const reaction = CoreLoginHelper.instance.sessionExpired({ siteId });
    // From here on only the loading sign holds the reaction up, so the move to the list happens
    // before the open page is read.
    await CoreLoginHelper.instance.sessionExpiredChecked();
    await CoreNavigator.instance.openPath('/list');
    void saving.dismiss();
    await reaction;
    expect(TestBed.inject(Router).url).toContain('pageName=%2Flist');
  });

  it('lets people write to the end, and asks them when they save', async () => {
    let text = 'half a sen';
    // Reports unsaved text as long as there is some. What add returns is run at the end, so the
    // check doesn't reach into other tests.
    onTestFinished(TestBed.inject(CoreLeaveChecks).add(document.body, { hasChanges: () => text !== '' }));
    await CoreNavigator.instance.openPath('/form');
    // A read during writing ends without a question. The same call without isRead, below, doesn't
    // look at whether the user is writing.
    await CoreLoginHelper.instance.sessionExpired({ siteId, isRead: true });
    expect(page()).toBe('/form');
    const reaction = CoreLoginHelper.instance.sessionExpired({ siteId });
    // Emptied before the reaction gets to open its screen, as saving would do, so no unsaved text
    // is left to hold the page.
    text = '';
    await reaction;
    expect(page()).toBe('/login/reconnect');
  });

  it('leaves users of other sites, and those without a network, where they are', async () => {
    await CoreLoginHelper.instance.sessionExpired({ siteId: 'other' });
    expect(page()).toBe('/');

    // The check of the site fails now. As the site isn't marked as logged out, the failure stays
    // silent and the session is kept.
    CoreApp.instance.setForceOffline(true);
    await CoreLoginHelper.instance.sessionExpired({ siteId });
    expect(page()).toBe('/');
    expect(CoreSites.instance.isLoggedIn()).toBe(true);
  });

  it('leaves users alone who went on in another account meanwhile', async () => {
    const other = await signIn('teacher');
    // Marked as logged out, the account can't pass for one with a new session. Only the change to
    // the other account can stop the reaction.
    await CoreSites.instance.setSiteLoggedOut(siteId, true);
    await CoreSites.instance.loadSite(siteId);
    const reaction = CoreLoginHelper.instance.sessionExpired({ siteId });
    await CoreSites.instance.loadSite(other);
    await reaction;
    expect(page()).toBe('/');
    expect(CoreSites.instance.getCurrentSiteId()).toBe(other);
  });

  it('asks nobody twice who signed in again while other requests found out the same', async () => {
    const reaction = CoreLoginHelper.instance.sessionExpired({ siteId });
    // The token now differs from the one noted at the call, which tells the reaction that the user
    // has already signed in again.
    await CoreSites.instance.updateSiteTokenBySiteId(siteId, 'new token');
    await reaction;
    expect(page()).toBe('/');
  });

  it('leaves users alone who add another account meanwhile', async () => {
    await CoreSites.instance.setSiteLoggedOut(siteId, true);
    const reaction = CoreLoginHelper.instance.sessionExpired({ siteId });
    // The site is still current and logged out. The reaction stops just because this screen is one
    // for adding an account.
    await CoreNavigator.instance.openPath('/login/site');
    await reaction;
    expect(page()).toBe('/login/site');
  });

  it('leads those who come back from an identity provider without signing in to the list of accounts', async () => {
    const open = vi.spyOn(window, 'open').mockReturnValue(null);
    const { identityproviders = [] } = await (await CoreSites.instance.getSite(siteId)).getPublicConfig();
    // The account must carry the id of a provider that the site really offers, or the reaction
    // would ask for the password instead.
    const providerId = Number(new URL(identityproviders[0].url).searchParams.get('id'));
    const { token, privatetoken } = await site.signIn();
    await CoreSites.instance.newSite(site.url, token, privatetoken, true, providerId);

    const reaction = CoreLoginHelper.instance.sessionExpired({ siteId });
    // The page of the provider can't lead back into a browser.
    await eventually(() => expect(document.querySelector('ion-alert')?.textContent).toContain('installed app'));
    await answerAlert('OK');
    await reaction;
    expect(String(open.mock.calls[0][0])).toContain(`oauthsso=${providerId}`);
    // The site is let go before the browser opens, so that the new sign-on starts without it.
    expect(CoreSites.instance.getCurrentSite()).toBeUndefined();

    // Listens before the focus event, which stands for the user's return. The logout follows a
    // second later, if no sign-on is under way by then.
    const logout = new Promise((resolve) => CoreEvents.on(CoreEvents.LOGOUT, resolve));
    window.dispatchEvent(new Event('focus'));
    await logout;
    open.mockRestore();
  });

  it('opens a page that was asked for just before the main menu', () => {
    // Only the date is faked, so real timers go on running while the age of a request can be set
    // exactly.
    vi.useFakeTimers({ toFake: ['Date'] });
    const opened: unknown[] = [];
    const observer = CoreEvents.on(CoreEvents.LOAD_PAGE_MAIN_MENU, (data) => opened.push(data));
    const { instance: helper } = CoreLoginHelper;

    helper.loadPageInMainMenu('first');
    helper.loadPageInMainMenu('latest', { id: 1 });
    // One request is kept, the latest, and it still counts after 4999 ms. At 5000 ms, further
    // down, it is too old.
    vi.advanceTimersByTime(4999);
    CoreApp.instance.setMainMenuOpen(0, true);
    expect(opened).toEqual([{ redirectPage: 'latest', redirectParams: { id: 1 } }]);

    CoreApp.instance.setMainMenuOpen(0, false);
    helper.loadPageInMainMenu('too old');
    vi.advanceTimersByTime(5000);
    CoreApp.instance.setMainMenuOpen(1, true);
    // Still the one entry from before: opening the menu raised no second event.
    expect(opened).toHaveLength(1);

    observer.off();
    vi.useRealTimers();
  });
});
