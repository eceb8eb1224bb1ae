/*
 * Checks, through the login helper, which addresses a build may connect to, which identity
 * providers are offered and how sign-up fields are grouped. Only the first reads the shared
 * configuration, which is put back after each test; the others work on data passed in.
 */
import { CoreConstants } from '@/singletons/constants';
import { setUpClient } from '@testing/client';
import { CoreLoginHelper } from '../helper';

describe('the rules of the sign-in screens', () => {
  setUpClient();

  // A shallow copy will do, as siteurl is replaced as a whole and no list is changed in place.
  const config = { ...CoreConstants.CONFIG };
  afterEach(() => void Object.assign(CoreConstants.CONFIG, config));

  // Scheme, letter case of the host and a closing slash don't matter to the match. Empty text
  // means no fixed site, so the address isn't compared with anything.
  it.each([
    ['any site', '', 'other.org', true],
    ['the only site', 'https://a.org/learn', 'http://A.org/learn/', true],
    ['another than the only site', [{ url: 'https://a.org', name: 'A' }], 'b.org', false],
    [
      'one of several',
      [
        { url: 'https://a.org', name: 'A' },
        { url: 'https://b.org', name: 'B' },
      ],
      'b.org',
      true,
    ],
    [
      'none of several',
      [
        { url: 'https://a.org', name: 'A' },
        { url: 'https://b.org', name: 'B' },
      ],
      'c.org',
      false,
    ],
  ])('a build may connect to %s', async (_, siteurl, address, allowed) => {
    CoreConstants.CONFIG.siteurl = siteurl;
    expect(await CoreLoginHelper.instance.isSiteUrlAllowed(address)).toBe(allowed);
  });

  it('offers the identity providers of the site itself that are not switched off', () => {
    const provider = (url: string): { name: string; iconurl: string; url: string } => ({ name: url, iconurl: '', url });
    const siteConfig = {
      wwwroot: 'https://a.org',
      identityproviders: [
        provider('https://a.org/auth/oauth2/login.php?id=1'),
        provider('https://a.org/auth/oauth2/login.php?id=3'),
        provider('https://evil.org/auth/oauth2/login.php?id=2'),
        provider(''),
      ],
    };
    const offered = (disabled: string): number =>
      CoreLoginHelper.instance.getValidIdentityProviders({ ...siteConfig, tool_mobile_disabledfeatures: disabled })
        .length;
    // Ids 1 and 3 lie under wwwroot plus auth/oauth2/; the other host and the empty address drop
    // out.
    expect(offered('')).toBe(2);
    expect(offered('x,NoDelegate_IdentityProvider_3')).toBe(1);
    // Names are compared whole after the split at commas, so the space prevents a match.
    expect(offered('x, NoDelegate_IdentityProvider_3')).toBe(2);
    expect(offered('NoDelegate_IdentityProviders')).toBe(0);
  });

  it('groups the fields of the sign-up form by category', () => {
    const fields = [
      { id: 'a', signup: true, categoryid: 5, categoryname: 'Five' },
      { id: 'b', signup: true, categoryid: 2 },
      { id: 'c', signup: false, categoryid: 2 },
      { id: 'd', signup: true, categoryid: 0 },
      { id: 'e', signup: true, categoryid: 5, categoryname: 'Five' },
    ];
    // Sorted by id, so 2 precedes 5 though met later. Category 0 counts as none, which drops d.
    expect(CoreLoginHelper.instance.formatProfileFieldsForSignup(fields)).toEqual([
      { id: 2, name: '', fields: [fields[1]] },
      { id: 5, name: 'Five', fields: [fields[0], fields[4]] },
    ]);
  });
});
