/*
 * Opens the first screen in a test client and checks by the current page where it leads: to a
 * stored redirect, to the signed-in account or to the list of sites.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { CoreApp, CoreInit, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { CoreLoginInitPage } from './init';

@Component({ selector: 'app-blank', template: '' })
class BlankPage {}

describe('the first screen', () => {
  // The catch-all route lets each navigation succeed, so the tests look at the path alone.
  setUpClient(provideRouter([{ path: '**', component: BlankPage }]));

  async function open(): Promise<void> {
    // The screen waits for CoreInit.instance.ready() before it decides, so the processes are
    // started first.
    CoreInit.instance.executeInitProcesses();
    TestBed.createComponent(CoreLoginInitPage).detectChanges();
  }

  const page = (): string => CoreApp.instance.getCurrentPage();

  async function signIn(): Promise<string> {
    const site = demoSite();
    const { token, privatetoken } = await site.signIn();
    return CoreSites.instance.newSite(site.url, token, privatetoken);
  }

  it.each([
    ['a page that needs no site', 'NoSite', '/login/forgottenpassword', 0, '/login/forgottenpassword'],
    ['a page that was asked for long ago', 'NoSite', '/login/forgottenpassword', 20000, '/login/sites'],
    ['a page of a site that is gone', 'gone', 'course', 0, '/login/sites'],
  ])('goes on with %s', async (_, siteId, wanted, age, expected) => {
    CoreApp.instance.storeRedirect(siteId, wanted, { id: 1 });
    // Moves the redirect back in time. The screen refuses an age of 20000 ms or more, so that row
    // is too old even without delay, while an age of 0 leaves 20 seconds for the start.
    localStorage.setItem('CoreRedirectTime', String(Date.now() - age));
    await open();
    await expect.poll(page, { timeout: 5000 }).toBe(expected);
    expect(CoreApp.instance.getRedirect().siteId).toBeFalsy();
  });

  it('opens the account of the user who is signed in', async () => {
    await signIn();
    // Starts away from "/", or the poll below could succeed before the screen has led anywhere.
    await TestBed.inject(Router).navigateByUrl('/login/init');
    await open();
    await expect.poll(page, { timeout: 5000 }).toBe('/');
  });

  it('lets nobody in whose account was logged out', async () => {
    const siteId = await signIn();
    await CoreSites.instance.setSiteLoggedOut(siteId, true);
    await TestBed.inject(Router).navigateByUrl('/login/init');
    await open();
    await expect.poll(page, { timeout: 5000 }).toBe('/login/sites');
    // The path alone wouldn't show that the session has ended too.
    expect(CoreSites.instance.isLoggedIn()).toBe(false);
  });
});
