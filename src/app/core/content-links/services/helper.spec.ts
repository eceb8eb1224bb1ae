/*
 * Checks how addresses of a site are matched to handlers and accounts, and where the resulting
 * pages open. Each test signs in demo accounts, registers handlers that write into `opened`, and
 * then sends an address through the link helper or the custom URL schemes. What stands in
 * `opened`, the current page and the current account tell which way the link took. The account
 * signed in last is the current one, so the order of the sign-ins matters.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { page } from 'vitest/browser';
import { CoreCustomURLSchemes } from '@/core/login/services/custom-url-schemes';
import { CoreLoginHelper } from '@/core/login/services/helper';
import { CoreLeaveChecks } from '@/services/leave-checks';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreInit, CoreNavigator, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { CoreContentLinks } from './delegate';
import { CoreContentLinksHelper } from './helper';

/**
 * Stands in for every screen, as the tests look only at the route.
 */
@Component({ selector: 'app-blank', template: '' })
class BlankPage {}

describe('links to a site', () => {
  setUpClient(provideRouter([{ path: '**', component: BlankPage }]));

  let site: DemoSite;
  let opened: unknown[];

  // Adds the account to the client, makes it the current one and returns its site id, which the
  // tests compare with what the actions receive.
  async function signIn(username: string): Promise<string> {
    const { token, privatetoken } = await site.signIn(username);
    return CoreSites.instance.newSite(site.url, token, privatetoken);
  }

  beforeEach(() => {
    site = demoSite();
    opened = [];
    CoreContentLinks.instance.registerHandler({
      name: 'courses',
      handles: (url) => url.includes('/course/view.php'),
      isEnabled: () => true,
      // Records the id from the address, as a string, and the account that the caller chose.
      getActions: (_, __, params) => [{ action: (siteId) => void opened.push([params.id, siteId]) }],
    });
    // Claims every address and then fails while it is asked. With priority 5 it comes before
    // `courses`, so each test also shows that one failing handler doesn't keep the others from
    // answering.
    CoreContentLinks.instance.registerHandler({
      name: 'broken',
      priority: 5,
      handles: () => true,
      isEnabled: () => Promise.reject(new Error('broken')),
      getActions: () => [],
    });
  });

  it('open in the current account when they belong to it, and else ask which of several', async () => {
    const student = await signIn('student');
    const teacher = await signIn('teacher');
    const url = `${site.url}/course/view.php?id=2`;

    // Without a username the link opens in the current account, the teacher's; the next call names
    // the student and opens there although the teacher is current.
    expect(await CoreContentLinksHelper.instance.handleLink(url)).toBe(true);
    expect(await CoreContentLinksHelper.instance.handleLink(url, 'student')).toBe(true);
    expect(opened).toEqual([
      ['2', teacher],
      ['2', student],
    ]);

    await CoreSites.instance.logout();
    // With nobody signed in, two accounts fit. The link still counts as handled, but leads to the
    // choice of an account, and `opened` grows only once `openInSite` names one.
    expect(await CoreContentLinksHelper.instance.handleLink(url)).toBe(true);
    expect(CoreApp.instance.getCurrentPage()).toBe('/login/choose-site');
    await CoreContentLinksHelper.instance.openInSite(url, student);
    expect(opened).toHaveLength(3);

    // Only the failing handler claims this path, so nothing is found. The address after it has a
    // path that `courses` knows, but belongs to no account.
    expect(await CoreContentLinksHelper.instance.handleLink(`${site.url}/unknown.php`)).toBe(false);
    expect(await CoreContentLinksHelper.instance.handleLink('https://elsewhere.example/course/view.php?id=2')).toBe(
      false,
    );
  });

  it('don’t open a page of an activity that the site has switched off in the app', async () => {
    // The type `raft` is taken from the path. An address ending in `view.php` would not do here,
    // because the delegate exempts the main page of an activity from this check.
    const open = () => CoreContentLinksHelper.instance.handleLink(`${site.url}/mod/raft/plank.php?id=7`);
    CoreContentLinks.instance.registerHandler({
      name: 'planks',
      handles: (url) => url.includes('/plank.php'),
      isEnabled: () => true,
      getActions: () => [{ action: () => void opened.push('plank') }],
    });
    await signIn('student');
    expect(await open()).toBe(true);
    const config = { tool_mobile_disabledfeatures: 'CoreCourseModuleDelegate_AddonModRaft' };
    // The handler stays registered and enabled; only the setting of the site differs between the
    // two attempts.
    await site.control({ settings: { config } });
    await signIn('teacher');
    expect(await open()).toBe(false);
  });

  it('are opened by the handler with the highest priority', async () => {
    // Registered out of order on purpose: -1, 10, 2. Together with `broken` at 5 and `courses` at
    // 0, the order by priority is special, broken, late, courses, fallback.
    for (const [name, priority] of Object.entries({ fallback: -1, special: 10, late: 2 })) {
      CoreContentLinks.instance.registerHandler({
        name,
        priority,
        handles: () => true,
        isEnabled: () => true,
        getActions: () => [{ action: () => void opened.push(name) }],
      });
    }
    await signIn('student');
    const url = `${site.url}/course/view.php?id=2`;
    await CoreContentLinksHelper.instance.handleLink(url);
    // Runs every action found, not just the first, to make the whole order visible.
    for (const { action } of await CoreContentLinks.instance.getActionsFor(url)) {
      await action();
    }
    // The first `special` comes from `handleLink`, which runs only the best action. The other four
    // come from the loop: `broken` adds nothing, and `courses` gets `undefined` as account because
    // `action()` was called without one.
    expect(opened).toEqual(['special', 'special', 'late', ['2', undefined], 'fallback']);
  });

  it('open their page where the caller wants it, and in another account once nothing is unsaved', async () => {
    CoreContentLinks.instance.registerHandler({
      name: 'discussions',
      handles: (url) => url.includes('/discuss.php'),
      isEnabled: () => true,
      // Pushes on the stack it is given instead of the navigator; that is what lets the caller
      // decide where the page opens.
      getActions: (_, __, { d }) => [{ action: (___, pages) => pages.push('DiscussionPage', { discussionId: d }) }],
    });
    CoreNavigator.instance.registerPages({ DiscussionPage: 'discussion/:discussionId' });
    const student = await signIn('student');
    const url = `${site.url}/mod/forum/discuss.php?d=3`;

    const beside: unknown[] = [];
    // Stands in for a split view and just notes what is pushed.
    const list = { push: async (...page: unknown[]) => beside.push(page) };
    await CoreContentLinksHelper.instance.handleLink(url, undefined, false, false, list);
    expect(beside).toEqual([['DiscussionPage', { discussionId: '3' }]]);

    // Without a stack of its own the call falls back to the navigator, so the route changes this
    // time.
    await CoreContentLinksHelper.instance.handleLink(url);
    expect(CoreApp.instance.getCurrentPage()).toMatch(/discussion\/3$/);

    const teacher = await signIn('teacher');
    // A form with changes that refuses to be left. While it is registered, the switch to the
    // student doesn't happen and the teacher stays current.
    const form = { hasChanges: () => true, canLeave: () => false };
    const close = TestBed.inject(CoreLeaveChecks).add(document.body, form);
    await CoreContentLinksHelper.instance.handleLink(url, 'student', false, false, list);
    expect(CoreSites.instance.getCurrentSiteId()).toBe(teacher);

    // Takes the form out of the checks again, so the same call can now change the account.
    close();
    await CoreContentLinksHelper.instance.handleLink(url, 'student', false, false, list);
    expect(CoreSites.instance.getCurrentSiteId()).toBe(student);
    // Still only the first push: for another account the delegate replaces the caller's list with
    // a redirect, as that list belongs to the account being left.
    expect(beside).toHaveLength(1);
  });

  it('leave no question behind that the next account would answer', async () => {
    const student = await signIn('student');
    await signIn('teacher');
    // Not awaited yet, since the question stays open until the redirect. `promiseWorks` turns its
    // outcome into a boolean, so a dismissed question gives `false` instead of an error.
    const answer = promiseWorks(CoreDomUtils.instance.showConfirm('Delete this post?'));
    await expect.element(page.getByRole('alertdialog')).toBeVisible();
    // Changes the account while the dialog is still on screen.
    await CoreLoginHelper.instance.redirect('home', {}, student);
    expect(CoreSites.instance.getCurrentSiteId()).toBe(student);
    expect(await answer).toBe(false);
  });

  it('arrive from other apps, and are refused with a reason when nobody can open them', async () => {
    CoreInit.instance.executeInitProcesses();
    const student = await signIn('student');
    const schemes = CoreCustomURLSchemes.instance;
    // The address is encoded after `link=`, so its own `?` and `=` stay part of the value. The
    // student is the only account, so the link opens without a question.
    await schemes.handleCustomURL(`tavlinmobile://link=${encodeURIComponent(`${site.url}/course/view.php?id=7`)}`);
    expect(opened).toEqual([['7', student]]);

    // The current account is one of two: another app can't know which is meant.
    await signIn('teacher');
    // The other form: the address follows the scheme directly, without `link=`. It opens nothing
    // by itself, which is why `opened` still has one entry until `openInSite` names the student.
    await schemes.handleCustomURL(`tavlinmobile://${site.url}/course/view.php?id=8`);
    expect(CoreApp.instance.getCurrentPage()).toBe('/login/choose-site');
    expect(opened).toHaveLength(1);
    await CoreContentLinksHelper.instance.openInSite(`${site.url}/course/view.php?id=8`, student);
    expect(opened.at(-1)).toEqual(['8', student]);

    // The two refusals are told apart by their texts: one address belongs to no added site, the
    // other is of a kind that can't be opened.
    await expect(schemes.handleCustomURL('tavlinmobile://https://elsewhere.example/')).rejects.toThrow(
      "site that you haven't added",
    );
    await expect(schemes.handleCustomURL('tavlinmobile://link=javascript:alert(1)')).rejects.toThrow("can't open");
  });
});
