/*
 * Fixes by example how `CoreUrl` splits addresses, guesses a site from one of its pages, mends
 * pasted text and compares sites.
 */
import { CoreUrl } from './url';

describe('CoreUrl', () => {
  it('takes an address apart', () => {
    expect(CoreUrl.parse(' https://ann:pw@h:8080/a/b?x=1#f ')).toEqual({
      protocol: 'https',
      credentials: 'ann:pw',
      username: 'ann',
      password: 'pw',
      domain: 'h',
      port: '8080',
      path: '/a/b',
      query: 'x=1',
      fragment: 'f',
    });
    // Split at "@" this gives a, b and h: the last is the host, the one before it the credentials,
    // and a is dropped.
    expect(CoreUrl.parse('https://a@b@h/')).toMatchObject({ credentials: 'b', domain: 'h' });
    // Without "//" there is no host part, so everything is path. `guessTavlinDomain` and
    // `sameDomainAndPath` therefore put a scheme in front before they parse.
    expect(CoreUrl.parse('h/a')).toEqual({ path: 'h/a' });
    expect(CoreUrl.parse('https://h:8080').path).toBeUndefined();
    expect(CoreUrl.parse('')).toEqual({});
  });

  it.each([
    ['h/lms/course/view.php?id=3', 'h/lms'],
    ['https://h/my/', 'h'],
    ['h/myschool/login/index.php', 'h'],
    ['h:8080/lms/my/', 'h:8080/lms'],
    ['h:8080/lms', 'h'],
    ['https://h/lms', 'h'],
    ['HTTPS://h/lms', 'HTTPS'],
    ['h/lms/mod/quiz/view.php?id=3', 'h/lms'],
    ['h/lms/user/profile.php?id=3', 'h/lms'],
    ['h/lms/blog/index.php', 'h/lms'],
    ['h/lms/admin/tool/policy/view.php?id=3', 'h/lms'],
    ['h/lms/pluginfile.php/5/course/overviewfiles/plan.pdf', 'h/lms'],
    ['h/course/login/index.php', 'h/course'],
  ])('guesses the site of %s', (url, site) => {
    // Where a known page is found, the text before it stays, port included: "h:8080/lms". Without
    // one only the host name is left: "h".
    expect(CoreUrl.guessTavlinDomain(url)).toBe(site);
  });

  it.each([
    [' https://h/lms. ', 'https://h/lms'],
    ['h/lms,', 'h/lms'],
    ['“https://h/lms”', 'https://h/lms'],
    ['<https://h/lms/>', 'https://h/lms/'],
    ['\u200bh.example\u00ad/lms\ufeff', 'h.example/lms'],
    ['school. example /lms', 'school.example/lms'],
    ['https:/h', 'https://h'],
    ['http:\\\\h', 'http://h'],
    ['https//h', 'https://h'],
    ['h:8080/lms?a=b c', 'h:8080/lms?a=b c'],
    ['httpd.example', 'httpd.example'],
    ['Harbour School', 'Harbour School'],
  ])('reads the pasted text %j as %s', (text, address) => {
    // Blanks are closed up only around ". / : \" and only before "?" or "#", so "b c" in the query
    // and "Harbour School" keep theirs.
    expect(CoreUrl.mendTyped(text)).toBe(address);
  });

  it.each([
    [' school.example ', true],
    ['h/a?b c', true],
    ['h/a b', false],
    ['h h/a', false],
    ['h#a\nb', false],
    ['', true],
  ])('says whether "%s" can be the address of a site', (url, valid) => {
    // A blank is refused before the query but allowed in it. The line break fails because "." in
    // the fragment's pattern doesn't match one.
    expect(CoreUrl.isValidTavlinUrl(url)).toBe(valid);
  });

  it.each([
    ['h/lms/', 'https://h/lms', true],
    ['http://h/lms', 'https://h/lms', true],
    // A phone capitalises the first letter of what is typed.
    ['H/lms', 'h/lms', true],
    ['h/LMS', 'h/lms', false],
    ['h/lms', 'h2/lms', false],
  ])('compares the sites %s and %s', (a, b, same) => {
    // Host names are compared in lower case, paths as they stand, less one ending slash.
    expect(CoreUrl.sameDomainAndPath(a, b)).toBe(same);
  });

  it('removes a scheme in any letter case', () => {
    // "h2+x" stays because the pattern takes letters only.
    expect(['HTTP://h', 'h2+x://h', 'h'].map((url) => CoreUrl.removeProtocol(url))).toEqual(['h', 'h2+x://h', 'h']);
  });
});
