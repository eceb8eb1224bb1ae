/*
 * Pins down the helpers that have to agree with what a site sends: file addresses in texts, lists
 * of disabled features and PHP's serialised values. Most cases call the plain functions directly.
 * Only the last two groups set up a client, because `CoreTextUtils` works there with the user's
 * language or the platform.
 */
import { CoreTextUtils } from '@/singletons/companions';
import { nativeApp } from '@testing/device';
import { setUpClient } from '@testing/client';
import { treatDisabledFeatures } from './text/disabled-features';
import { substrReplace, unserialize } from './text/php';
import { getTextPluginfileUrl, replacePluginfileUrls, restorePluginfileUrls } from './text/plugin-files';

describe('files inside a text', () => {
  const base = 'https://s/pluginfile.php/1/mod_page/intro';

  // The folder is cut off together with the file name, so "/my pictures/" has to match
  // `my%20pictures`. Brackets need extra care: `encodeURIComponent` leaves "(" alone, while the
  // address holds `%28`. An address without a folder gives an empty base, a missing one gives
  // undefined.
  it.each([
    [`${base}/a.png`, undefined, base],
    [`${base}/a.png`, '/', base],
    [`${base}/my%20pictures/a.png`, '/my pictures/', base],
    [`${base}/my%20%28old%29/b/a.png`, '/my (old)/b/', base],
    ['https://s/pluginfile.php?file=%2F1%2Fintro%2Fsub%2Fa.png', '/sub/', 'https://s/pluginfile.php?file=%2F1%2Fintro'],
    ['a.png', undefined, ''],
    [undefined, undefined, undefined],
  ])('the base of %s in the folder %s', (fileurl, filepath, url) => {
    expect(getTextPluginfileUrl([{ fileurl, filepath }])).toBe(url);
  });

  it('goes to the site and back', () => {
    // `$&` stands for the match in the replacement strings of `replace`; as part of a file name it
    // must survive both directions.
    const files = [{ fileurl: `${base}/$&.png` }];
    const text = '<img src="@@PLUGINFILE@@/$&.png"> @@PLUGINFILE@@';
    const shown = replacePluginfileUrls(text, files);
    expect(shown).toBe(`<img src="${base}/$&.png"> ${base}`);
    expect(restorePluginfileUrls(shown, files)).toBe(text);
    // The base of "a.png" is empty. Putting it in would erase the placeholder, so the text stays
    // as it is.
    expect(replacePluginfileUrls(text, [{ fileurl: 'a.png' }])).toBe(text);
  });
});

// Old names are translated piece by piece: in the third row the delegate is known and renamed,
// while the unknown `zkaModNew` stays. Names in the new form pass unchanged.
it.each([
  ['$zkSideMenuDelegate_zkaCalendar,files_upload', 'CoreMainMenuDelegate_AddonCalendar,AddonFilesUpload'],
  ['CoreMainMenuDelegate_AddonCalendar', 'CoreMainMenuDelegate_AddonCalendar'],
  ['$zkCourseDelegate_zkaModNew', 'CoreCourseModuleDelegate_zkaModNew'],
  [undefined, ''],
])('the disabled features %s', (features, treated) => {
  expect(treatDisabledFeatures(features)).toBe(treated);
});

// Lengths count UTF-8 bytes: "é" takes 2 and "😀" 4, so 6 fits and 5 fails. The length, not the
// next quote, ends a string. Keys 0, 1, … give an array, other keys an object, and a repeated key
// keeps its last value. References count values from 1, the outer array included, so `R:2` is its
// first element, "x". Whatever can't be read gives false, just like a stored `b:0;`.
it.each([
  ['N;', null],
  ['b:1;', true],
  ['i:-5;rest', -5],
  ['d:0.5;', 0.5],
  ['d:1.0E+25;', 1e25],
  ['d:-INF;', -Infinity],
  ['s:6:"é😀";', 'é😀'],
  ['s:5:"é😀";', false],
  ['s:3:"a"b";', 'a"b'],
  ['S:2:"\\41b";', 'Ab'],
  ['a:2:{i:0;s:1:"a";i:1;a:0:{}}', ['a', []]],
  ['a:2:{i:0;i:1;s:1:"k";i:2;}', { 0: 1, k: 2 }],
  ['a:2:{i:0;i:7;i:0;i:8;}', [8]],
  ['O:8:"stdClass":1:{s:1:"a";b:0;}', { a: false }],
  ['O:3:"Foo":0:{}', false],
  ['a:3:{i:0;s:1:"x";i:1;R:2;i:2;r:2;}', ['x', 'x', 'x']],
  ['a:1:{i:0;R:9;}', false],
  ['a:1:{i:0;i:1;', false],
  ['C:3:"Foo":0:{}', false],
  ['', false],
  [5, false],
])('the PHP value %j', (data, value) => {
  expect(unserialize(data)).toEqual(value);
});

it('replaces a part of a text as PHP does', () => {
  // A negative start counts from the end, a negative length spares that many last characters,
  // length 0 inserts, and a start beyond the end appends.
  expect([
    substrReplace('abcdef', '#', 1, 2),
    substrReplace('abcdef', '#', -2),
    substrReplace('abcdef', '#', 1, -2),
    substrReplace('abcdef', '#', 2, 0),
    substrReplace('ab', '#', 5, 1),
  ]).toEqual(['a#def', 'abcd#', 'a#ef', 'ab#cdef', 'ab#']);
});

describe('in a browser', () => {
  setUpClient();

  it('shows sizes and several messages', () => {
    const text = CoreTextUtils.instance;
    expect([1536, 0, -1, undefined].map((bytes) => text.bytesToSize(bytes))).toEqual([
      '1.5 KB',
      '0 bytes',
      'n/a',
      'n/a',
    ]);
    // Empty entries are dropped before joining, so they leave no doubled breaks.
    expect(text.buildSeveralParagraphsMessage(['A', '', undefined, { message: 'B' }, 'C'])).toBe('A<br><br>B<br><br>C');
    expect(text.buildSeveralParagraphsMessage(['A'])).toBe('A');
  });

  it('formats a text in the language of the user', async () => {
    const html = '<span lang="en">Hello &lt;b&gt; world</span><span lang="es">Hola</span>';
    expect(await CoreTextUtils.instance.formatText(html)).toBe('Hello &lt;b&gt; world');
    // The cut goes back to the end of a word, so no half entity such as `&lt` remains.
    expect(await CoreTextUtils.instance.formatText(html, true, true, 9)).toBe('Hello&hellip;');
  });
});

describe('on Android', () => {
  setUpClient(nativeApp('android'));

  it('shows an address in the app for maps', () => {
    const url = CoreTextUtils.instance.buildAddressURL('Main Street 1');
    expect(String(url)).toContain('geo:0,0?q=Main%20Street%201');
  });
});
