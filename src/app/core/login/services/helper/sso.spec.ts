/*
 * Plays the site's part in a browser sign-on: the passport is read out of the launch address,
 * signed the way the validation expects, and handed back as an answer. Launch and validation share
 * one entry in the config, whose writing may still be going on when the launch address is
 * returned, so each test that validates waits for it through `stored` first.
 */
import { Md5 } from 'ts-md5';
import { CoreConfig } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { restartClient, setUpClient } from '@testing/client';
import { CoreLoginHelper } from '../helper';

describe('signing on in a browser', () => {
  setUpClient();

  const site = 'https://campus.example.org';

  /** What the site brings back for an address at which a sign-on began. */
  function answer(launchUrl: string, siteUrl = site, tokens = 'token:::private'): string {
    const passport = new URL(launchUrl).searchParams.get('passport') ?? '';
    return `${Md5.hashStr(siteUrl + passport)}:::${tokens}`;
  }

  /** The launch is stored while the browser opens. */
  async function stored(launchUrl: string): Promise<void> {
    const passport = new URL(launchUrl).searchParams.get('passport');
    // The passport tells this launch from an earlier one, whose data lies under the same key.
    await expect
      .poll(() => CoreConfig.instance.get(CoreConstants.LOGIN_LAUNCH_DATA, ''), { timeout: 5000 })
      .toContain(passport);
  }

  it('accepts one answer to the latest launch, also after the app was closed', async () => {
    const helper = CoreLoginHelper.instance;
    const first = helper.prepareForSSOLogin(site);
    const launch = helper.prepareForSSOLogin(site, 'service', `${site}/launch.php`, 'page', { id: 7 }, { oauthsso: 3 });
    expect(launch).toMatch(
      /^https:\/\/campus\.example\.org\/launch\.php\?service=service&passport=\d+&urlscheme=tavlinmobile&oauthsso=3$/,
    );
    await stored(launch);
    await restartClient();

    const data = await CoreLoginHelper.instance.validateBrowserSSOLogin(answer(launch));
    expect(data).toEqual({
      siteUrl: site,
      token: 'token',
      privateToken: 'private',
      pageName: 'page',
      pageParams: { id: 7 },
      ssoUrlParams: { oauthsso: 3 },
    });
    expect(helper.getOAuthIdFromParams(data.ssoUrlParams)).toBe(3);
    // The first validation deleted the launch data, so both answers here fail for want of a
    // launch, before any signature is compared.
    await expect(CoreLoginHelper.instance.validateBrowserSSOLogin(answer(launch))).rejects.toThrow();
    await expect(CoreLoginHelper.instance.validateBrowserSSOLogin(answer(first))).rejects.toThrow('sign in again');
  });

  it('takes over the protocol by which the site knows itself', async () => {
    const launch = CoreLoginHelper.instance.prepareForSSOLogin(site);
    await stored(launch);
    // The launch was for https and the answer is signed for http. The validation tries both and
    // returns the address that matched.
    const data = await CoreLoginHelper.instance.validateBrowserSSOLogin(
      answer(launch, 'http://campus.example.org', 'token'),
    );
    expect(data).toMatchObject({ siteUrl: 'http://campus.example.org', token: 'token', privateToken: undefined });
  });

  it('refuses a token that nobody asked for, and then the right one too', async () => {
    const launch = CoreLoginHelper.instance.prepareForSSOLogin(site);
    await stored(launch);
    // The launch data is deleted before the signature is compared, so a wrong answer uses up the
    // launch as well.
    await expect(CoreLoginHelper.instance.validateBrowserSSOLogin('0123:::stolen')).rejects.toThrow();
    await expect(CoreLoginHelper.instance.validateBrowserSSOLogin(answer(launch))).rejects.toThrow();
  });

  it('never opens a launch address that is no web page', () => {
    const launch = CoreLoginHelper.instance.prepareForSSOLogin(site, undefined, 'javascript:alert(1)//');
    expect(launch).toMatch(/^https:\/\/campus\.example\.org\/local\/mobile\/launch\.php\?service=local_mobile&/);
  });

  // The string 'false' counts as false although it is truthy. Type 3 stays inside the app and is
  // not asked about.
  it.each([
    [2, false, true],
    [2, 'false', true],
    [2, true, false],
    [3, false, false],
  ])('asks before the browser opens for a site of type %s with skipssoconfirmation %s: %s', (code, skip, asks) => {
    const { skipssoconfirmation } = CoreConstants.CONFIG;
    CoreConstants.CONFIG.skipssoconfirmation = skip;
    expect(CoreLoginHelper.instance.shouldShowSSOConfirm(code)).toBe(asks);
    CoreConstants.CONFIG.skipssoconfirmation = skipssoconfirmation;
  });
});
