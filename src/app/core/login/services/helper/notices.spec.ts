/*
 * Checks how the login helper reacts when a demo site refuses a token, and how it detects what
 * that site supports. The tests make the site fail in chosen ways, then read the dialogs from the
 * document.
 */
import { CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { CoreLoginHelper } from '../helper';

describe('when a site gives no token', () => {
  setUpClient();

  let site: DemoSite;

  beforeEach(() => (site = demoSite()));
  // Overlays left in the document would otherwise be read by the next test.
  afterEach(() => document.querySelectorAll('ion-alert, ion-loading').forEach((overlay) => overlay.remove()));

  const alerts = (): string => [...document.querySelectorAll('ion-alert')].map((alert) => alert.textContent).join();

  // Turns the expected rejection into a value. The helper's promise isn't awaited, since it may
  // stay pending until the test answers the dialog.
  async function tryToSignIn(username: string): Promise<void> {
    const error: unknown = await CoreSites.instance.getUserToken(site.url, username, 'school').catch((e: unknown) => e);
    void CoreLoginHelper.instance.treatUserTokenError(site.url, error, username, 'school');
  }

  it('sends the e-mail that confirms an account once more', async () => {
    await tryToSignIn('unconfirmed');
    await answerAlert('Send it again');
    await expect.poll(alerts, { timeout: 8000 }).toContain('on its way');
  });

  // Only "invalidparameter" counts as support for resending, so "invalidrecord" leads to a plain
  // alert.
  it('offers no second e-mail where the site cannot send one', async () => {
    const error = { errorcode: 'invalidrecord', message: 'No such function' };
    await site.control({
      faults: [{ kind: 'error', function: 'core_auth_resend_confirmation_email', error, times: 0 }],
    });
    await tryToSignIn('unconfirmed');
    // Waits for a dialog first: with none open the text is empty and the next check would prove
    // nothing.
    await expect.poll(alerts, { timeout: 8000 }).toBeTruthy();
    expect(alerts()).not.toContain('Send it again');
  });

  it('finds out whether the site can reset a password through the client', async () => {
    expect(await CoreLoginHelper.instance.canRequestPasswordReset(site.url)).toBe(true);
    const error = { errorcode: 'invalidrecord', message: 'No such function' };
    await site.control({ faults: [{ kind: 'error', function: 'core_auth_request_password_reset', error, times: 0 }] });
    expect(await CoreLoginHelper.instance.canRequestPasswordReset(site.url)).toBe(false);
  });
});
