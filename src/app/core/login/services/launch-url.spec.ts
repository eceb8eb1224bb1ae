/*
 * Drives the end of a sign-on through the two ways in which a device can announce it: the
 * `handleOpenURL` hook and the load event of the browser inside the app. `begin` starts the
 * listening, stores a launch and returns a function that signs tokens for it, so a test only
 * chooses the tokens. The outcome is read from the alert or the current site.
 */
import { Component } from '@angular/core';
import { provideRouter } from '@angular/router';
import { Md5 } from 'ts-md5';
import { CoreConfig, CoreInit, CoreSites, CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { CoreLoginHelper } from './helper';
import { listenToLaunchURLs } from './launch-url';

@Component({ selector: 'app-blank', template: '' })
class BlankPage {}

describe('a sign-on in the browser inside the app', () => {
  setUpClient(provideRouter([{ path: '**', component: BlankPage }]));

  async function begin(site: DemoSite): Promise<(token: string, privateToken?: string) => string> {
    CoreInit.instance.executeInitProcesses();
    listenToLaunchURLs();
    const passport = new URL(CoreLoginHelper.instance.prepareForSSOLogin(site.url)).searchParams.get('passport')!;
    await expect
      .poll(() => CoreConfig.instance.get(CoreConstants.LOGIN_LAUNCH_DATA, ''), { timeout: 5000 })
      .toContain(passport);
    return (...tokens) => {
      // Without a private token the joined text has two parts instead of three. Base64 then wraps
      // the whole, signature included.
      const answer = btoa([Md5.hashStr(site.url + passport), ...tokens].join(':::'));
      return `${CoreConstants.CONFIG.customurlscheme}://token=${answer}`;
    };
  }

  it('says so when the site doesn’t take what it brought back', async () => {
    const answer = await begin(demoSite());
    window.handleOpenURL?.(answer('worn-out'));
    await expect
      .poll(() => document.querySelector('ion-alert')?.textContent ?? '', { timeout: 5000 })
      .toContain("didn't accept your sign-in");
    await answerAlert('OK');
  });

  it('ends with the window closed and the user signed in, also when the device announces it twice', async () => {
    const close = vi.spyOn(CoreUtils.instance, 'closeInAppBrowser');
    const site = demoSite();
    const answer = await begin(site);

    CoreEvents.trigger(CoreEvents.IAB_LOAD_START, { url: `${site.url}/login/index.php` });
    expect(close).not.toHaveBeenCalled();

    const { token, privatetoken } = await site.signIn();
    const url = answer(token, privatetoken);
    // The first call notes the address as running before it awaits anything, so the second, in the
    // same turn, returns at once. Only the event closes the window, hence a single close.
    CoreEvents.trigger(CoreEvents.IAB_LOAD_START, { url });
    window.handleOpenURL?.(url);

    expect(close).toHaveBeenCalledOnce();
    await expect.poll(() => CoreSites.instance.getCurrentSite()?.getToken(), { timeout: 8000 }).toBe(token);
    expect(document.querySelector('ion-alert')).toBeNull();
  });
});
