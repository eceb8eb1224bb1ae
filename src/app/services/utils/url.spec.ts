/*
 * Pins down the address functions of the url modules by comparing their results with exact
 * strings, so the order of parameters and each stray separator count. The functions are imported
 * straight from their modules, without the injectable service or an Angular test bed. Many cases
 * run a list through map or filter and compare the whole outcome at once, which checks the
 * accepted and the refused inputs together. The cases change no shared state, but the one on
 * device files needs a document for its base address.
 */
import { addOrRemoveWWW, formatURL, getUsernameFromUrl, removeProtocolAndWWW } from './url/addresses';
import { buildDocsUrl } from './url/docs';
import { getUrlProtocol, getUrlScheme, isAbsoluteURL, isHttpURL, isLocalFileUrl, isOpenableUrl } from './url/kinds';
import { addParamsToUrl, extractUrlParams, getLastFileWithoutParams, removeUrlParams } from './url/params';
import { fixPluginfileURL, unfixPluginfileURL } from './url/site-files';
import { getYoutubeEmbedUrl } from './url/video';

const S = 'https://school.example/lms';

describe('addresses of site files', () => {
  // Each row has a path, an access key and the expected path. With a key, the key goes into the
  // path behind tokenpluginfile.php and "T" isn't added; without one, the address goes through
  // /webservice/ with the token as a parameter. A file named in "?file=" can't take the key, so it
  // gets the token even when there is one.
  it.each([
    ['/pluginfile.php/12/c/a.pdf', '', '/webservice/pluginfile.php/12/c/a.pdf?token=T&offline=1'],
    ['/pluginfile.php/12/c/a.pdf', 'K', '/tokenpluginfile.php/K/12/c/a.pdf?offline=1'],
    ['/webservice/pluginfile.php/1/a.pdf?x=1', '', '/webservice/pluginfile.php/1/a.pdf?x=1&token=T&offline=1'],
    ['/webservice/pluginfile.php/1/a.pdf?token=T', '', '/webservice/pluginfile.php/1/a.pdf?token=T'],
    ['/webservice/pluginfile.php/1/a.pdf?token=T', 'K', '/tokenpluginfile.php/K/1/a.pdf?token=T&offline=1'],
    ['/pluginfile.php?file=/1/a.pdf', 'K', '/webservice/pluginfile.php?file=/1/a.pdf&token=T&offline=1'],
    ['/mod/x/pluginfile.php/1/a.pdf', 'K', '/mod/x/pluginfile.php/1/a.pdf?token=T&offline=1'],
    ['/theme/image.php/x/core/1/f1', 'K', '/theme/image.php/x/core/1/f1'],
    ['/tokenpluginfile.php/K/1/a.pdf', 'K', '/tokenpluginfile.php/K/1/a.pdf'],
    ['/pluginfile.php/1/a.pdf?a=1&amp;b=2', 'K', '/tokenpluginfile.php/K/1/a.pdf?a=1&b=2&offline=1'],
    // The site would never see what stands behind the fragment.
    ['/pluginfile.php/1/a.pdf#page=2', '', '/webservice/pluginfile.php/1/a.pdf?token=T&offline=1#page=2'],
  ])('%s with the key "%s"', (path, key, fixed) => {
    expect(fixPluginfileURL(S + path, 'T', S, key)).toBe(S + fixed);
  });

  it('never sends a token to another site', () => {
    // The first address continues the text of S ("lms2"), so comparing only the start of the
    // string would accept it. Most of the others climb out of /lms with "..", also written as %2e,
    // with backslashes or with a tab, which URL parsers drop.
    for (const other of [
      `${S}2`,
      'https://other.example',
      `${S}/../~mallory`,
      `${S}/%2e%2E/~mallory`,
      `${S}/pluginfile.php/1/..%2f..%2f~mallory`,
      `${S}/pluginfile.php/1/x%5C%2e./~mallory`,
      `${S}/..\\~mallory`,
      `${S}/\t../~mallory`,
      `${S}/pluginfile.php/../../~mallory`,
    ]) {
      // Both a token and a key are passed, so neither of the two rewritings may touch the address.
      expect(fixPluginfileURL(`${other}/pluginfile.php/1/a.pdf`, 'T', S, 'K')).toBe(`${other}/pluginfile.php/1/a.pdf`);
    }
  });

  // Only the token and the "&" behind it go. Separators before it stay, hence "?a=1&" and "?#p".
  it.each([
    ['/webservice/pluginfile.php/1/a.pdf?token=T&offline=1', '/pluginfile.php/1/a.pdf?offline=1'],
    ['/webservice/pluginfile.php/1/a.pdf?a=1&token=T', '/pluginfile.php/1/a.pdf?a=1&'],
    ['/webservice/pluginfile.php/1/a.pdf?token=T#p', '/pluginfile.php/1/a.pdf?#p'],
  ])('takes the token off %s', (path, unfixed) => {
    expect(unfixPluginfileURL(S + path, S)).toBe(S + unfixed);
    expect(unfixPluginfileURL(S + path, 'https://other.example')).toBe(S + path);
  });
});

describe('parameters', () => {
  it('reads an address inside a parameter as one value', () => {
    // Everything behind "redirect=" up to the first "#" is its value, so "&b=2" doesn't become a
    // parameter of its own.
    expect(extractUrlParams('S/launch.php?service=x&redirect=R/page.php?id=3&b=2#top#more')).toEqual({
      service: 'x',
      redirect: 'R/page.php?id=3&b=2',
      urlHash: 'top#more',
    });
  });

  it('decodes values and allows missing ones', () => {
    // "%zz" is no valid escape, for which decodeURIComponent throws; the raw text has to come back
    // instead.
    expect(extractUrlParams('S/a.php?x&y=&z=%41b&bad=%zz')).toEqual({ x: '', y: '', z: 'Ab', bad: '%zz' });
    expect(extractUrlParams('S/a.php')).toEqual({});
  });

  it('adds them in order and before a fragment', () => {
    const params = { a: 'x y', b: 2, c: true, d: [1], e: undefined, f: null };
    // Arrays, undefined and null are left out, and values are not encoded: the blank in "x y"
    // stays.
    expect(addParamsToUrl('S/a', params)).toBe('S/a?a=x y&b=2&c=true');
    // The last argument writes true as 1. The "?" behind the "#" belongs to the fragment and must
    // not count as the start of a query.
    expect(addParamsToUrl('S/a?z#f?g', params, undefined, true)).toBe('S/a?z&a=x y&b=2&c=1#f?g');
    expect(addParamsToUrl('S/a', {}, 'top')).toBe('S/a#top');
  });

  it('removes them', () => {
    // map also passes the index, so an optional second parameter added to removeUrlParams would
    // receive 0, 1 and 2 here.
    expect(['?a', 'S#a', 'S?a#b'].map(removeUrlParams)).toEqual(['', 'S#a', 'S']);
    expect(getLastFileWithoutParams('S/a/report.pdf?id=1')).toBe('report.pdf');
  });
});

describe('kinds of addresses', () => {
  it('tells absolute ones', () => {
    const absolute = ['ab://x', 'https://x', 'tel:1', 'mailto:a@b', 'geo:0,0'];
    const others = ['c://x', '//x', 'TEL:1', 'a/b', 'https:/x'];
    expect([...absolute, ...others].filter(isAbsoluteURL)).toEqual(absolute);
    expect(['HTTP://x', 'https://', 'ftp://x'].filter(isHttpURL)).toEqual(['HTTP://x']);
  });

  it('tells files of this device, also those that a browser keeps', () => {
    // Built from the page's own address, as it has to begin with what fileAreaAddress returns.
    const here = new URL('device/sites/1/a.pdf', document.baseURI).href;
    const local = ['file:///a', 'ziruvazoriz://localhost/_app_file_/a', here];
    expect([...local, 'https://x/device/a', 'a.pdf', ''].filter(isLocalFileUrl)).toEqual(local);
  });

  it('lets a browser open only what cannot run in the app', () => {
    const openable = ['https://x/?a=javascript:x', 'mailto:a@b', 'TEL:1', 'file:///a', 'market://details?id=a'];
    const refused = ['javascript:x', ' \n JaVa\tScript:x', '\u0001data:text/html,x', 'blob:https://x', 'a/b', ''];
    expect([...openable, ...refused].filter(isOpenableUrl)).toEqual(openable);
  });

  it('finds the scheme', () => {
    expect(['mailto:a', 'HTTP://a', 'a/b'].map(getUrlScheme)).toEqual(['mailto', undefined, undefined]);
    expect(['mailto:a', 'HTTP://a', 'a.b://c'].map(getUrlProtocol)).toEqual([undefined, 'HTTP', undefined]);
  });
});

describe('addresses of sites', () => {
  it('formats what a user typed', () => {
    expect([' HTTP://S/lms/ ', 'S', 'https://S//'].map(formatURL)).toEqual(['http://S/lms', 'https://S', 'https://S/']);
  });

  it('adds or removes "www."', () => {
    expect(['https://www.a.b', 'http://a.b', 'a.b'].map(addOrRemoveWWW)).toEqual([
      'https://a.b',
      'http://www.a.b',
      'a.b',
    ]);
  });

  it('removes only what stands at the start, so that another site never passes for this one', () => {
    expect(removeProtocolAndWWW('https://www.s/a')).toBe('s/a');
    expect(removeProtocolAndWWW('https://evil.example/?u=https://s/a')).toBe('evil.example/?u=https://s/a');
    expect(removeProtocolAndWWW('https://wwwsite.example')).toBe('wwwsite.example');
  });

  it('finds a user name only before the host', () => {
    // An empty name before "@" gives '', not undefined. In the fourth address the text before "@"
    // is "s/a?m=a", whose slash shows that the host is already over.
    expect(['https://ann@s/a', 'ann@s', 'https://@s', 'https://s/a?m=a@b', 's'].map(getUsernameFromUrl)).toEqual([
      'ann',
      'ann',
      '',
      undefined,
      undefined,
    ]);
  });
});

// Major and minor are joined and compared with 24: "2.3" gives 23 and so no version folder,
// "3.10.1" gives 310.
it.each([
  ['3.9.2', 'es', '39/es/'],
  ['3.10.1', 'en', '310/en/'],
  ['2.3', 'en', 'en/'],
  [undefined, 'en', 'en/'],
])('the documentation of release %s in "%s"', (release, language, path) => {
  expect(buildDocsUrl(release, 'Page', language)).toMatch(new RegExp(`example.org/${path}Page$`));
});

// "1h2m3s" is 3600 + 120 + 3 = 3723 seconds. Where both are given, "start" wins over "t", and of
// two "v" the last one counts. An id of ten characters is refused.
it.each([
  ['https://www.youtube.com/watch?v=abcdefghijk&amp;t=1h2m3s', 'abcdefghijk?start=3723'],
  ['https://youtu.be/abcdefghijk?t=90', 'abcdefghijk?start=90'],
  ['https://youtu.be/abcdefghijk?t=', 'abcdefghijk?start=0'],
  ['//www.youtube.com/embed/abcdefghijk?start=007&t=5s&list=L', 'abcdefghijk?list=L&start=7'],
  ['https://m.youtube.com/watch?v=aaaaaaaaaaa&v=abcdefghijk', 'abcdefghijk'],
  ['https://youtu.be/abcdefghij', undefined],
  ['https://videos.example/embed/abcdefghijk', undefined],
  ['https://notyoutube.com/embed/abcdefghijk', undefined],
])('the embedded form of the video %s', (url, embedded) => {
  expect(getYoutubeEmbedUrl(url)).toBe(embedded && `https://www.youtube.com/embed/${embedded}`);
});
