/*
 * Checks the demo site itself, with plain requests and none of the app's services. Each test makes
 * a site of its own, so neither meets the other's faults or finds its requests in the list.
 */
import { demoSite } from './demo-site';

describe('The demo site below the tests', () => {
  it('signs in, knows its own address and can be told to fail', async () => {
    const site = demoSite();
    const { token } = await site.signIn();
    const ask = () =>
      fetch(`${site.url}/webservice/rest/server.php?tavlinwsrestformat=json`, {
        method: 'POST',
        body: new URLSearchParams({ wsfunction: 'core_webservice_get_site_info', wstoken: token }),
      });
    expect(await (await ask()).json()).toMatchObject({ username: 'student', siteurl: site.url });

    await site.control({ faults: [{ kind: 'overload', retryAfter: 2 }] });
    const refused = await ask();
    expect([refused.status, refused.headers.get('Retry-After')]).toEqual([429, '2']);
    // The one fault was used up by the request before.
    expect((await ask()).status).toBe(200);
    // Signing in is the first of the four; the calls of `control` aren't listed.
    expect((await site.requests()).map((request) => request.status)).toEqual([200, 200, 429, 200]);
  });

  it('does not let the browser hide a lost connection', async () => {
    const site = demoSite();
    const body = new URLSearchParams({ username: 'student', password: 'school', service: 'tavlin_mobile_app' });
    const signIn = () => fetch(`${site.url}/login/token.php`, { method: 'POST', body });
    for (let round = 0; round < 5; round++) {
      // Rounds 0, 2 and 4 refuse, 1 and 3 lose the connection. If the browser quietly repeated the
      // request, the fault would be used up and the first try would succeed.
      await site.control({ faults: [{ kind: round % 2 ? 'lost' : 'refuse' }], clearRequests: true });
      await expect(signIn()).rejects.toThrow();
      expect((await signIn()).status).toBe(200);
      expect(await site.requests()).toHaveLength(2);
    }
  });
});
