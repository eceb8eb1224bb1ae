/*
 * Tests the plain text functions, mostly as tables of inputs and expected results. The functions
 * are called directly, without a client being set up. Many rows hold borderline cases: markup that
 * must stay inert, words at the edge of a tag, numbers at the edge of a unit and input that can't
 * be parsed. A change in one of these results also changes what callers show or count.
 */
import { addTextToError, getErrorMessageFromError } from './text/errors';
import { formatAsPlain, formatHtmlLines, highlightText, shortenText, ucFirst } from './text/format';
import { cleanTags, countWords, hasHTMLTags, htmlIsBlank } from './text/html';
import { parseJSON } from './text/json';
import { keepLanguage } from './text/multilang';
import { roundToDecimals, scaleBytes } from './text/numbers';
import { hasUnicodeData, stripUnicode } from './text/unicode';
import { safeDecodeURI, safeDecodeURIComponent } from './text/uri';
import { CoreError } from '@/classes/errors';

describe('HTML as text', () => {
  // A single blank already counts as content, and so does a picture without any text; a lone line
  // break does not.
  it.each([
    ['', true],
    ['<p></p>', true],
    ['<br>', true],
    ['<p> </p>', false],
    ['<img>', false],
  ])('htmlIsBlank of "%s" is %s', (html, blank) => {
    expect(htmlIsBlank(html)).toBe(blank);
  });

  // A tag needs a name directly after "<" and a closing ">", so comparisons such as "1<2" remain
  // text. An end tag is not required.
  it.each([
    ['<b>x', true],
    ['a < b > c', false],
    ['1<2', false],
    ['<b', false],
    [undefined, false],
  ])('hasHTMLTags of "%s" is %s', (text, has) => {
    expect(hasHTMLTags(text)).toBe(has);
  });

  // `\r\n` gives one break, not two. Only the script's tags go, its content stays as text.
  // Entities are decoded, so the result can hold a real `<b>` and has to be escaped before it is
  // used as HTML.
  it.each([
    ['<p>a\r\nb</p>', undefined, 'a<br>b'],
    ['<p>a\nb</p>', true, 'a b'],
    ['<script>x()</script>', true, 'x()'],
    ['&lt;b&gt; &amp; &eacute;', true, '<b> & é'],
    ['', true, ''],
  ])('cleanTags of %j', (html, singleLine, text) => {
    expect(cleanTags(html, singleLine)).toBe(text);
  });

  it('never runs or loads what it parses', async () => {
    const target = window as { parsed?: boolean };
    cleanTags('<img src="data:," onerror="window.parsed = true">x');
    htmlIsBlank('<img src="data:," onerror="window.parsed = true">');
    // Error events of pictures arrive later, not during parsing. Without this wait the check would
    // pass even if the handler were about to run.
    await new Promise((resolve) => setTimeout(resolve));
    expect(target.parsed).toBeUndefined();
  });

  // Some tags separate words and others join them: `<br>` and `<details>` separate, `<b>`, `</td>`
  // and the upper-case `<BR>` join. The content of a script is not counted, so the row with `var
  // two;` has only "one" and "two".
  it.each([
    ['one<br>two', 2],
    ['one<BR>two', 1],
    ['one<b>two</b>', 1],
    ['one<details>two', 2],
    ['one_two', 2],
    ['one&nbsp;two', 2],
    ['one</  p>two', 2],
    ['<td>one</td><td>two</td>', 1],
    ['one <script type="x">\nvar two;</SCRIPT> two', 2],
    ['  ', 0],
    [undefined, 0],
  ])('countWords of %j is %i', (text, words) => {
    expect(countWords(text)).toBe(words);
  });
});

describe('text as HTML', () => {
  // Line breaks become `<br>` only in text without tags. Text with tags keeps them and is merely
  // wrapped, unless it already has its paragraph.
  it.each([
    ['a\nb', '<p>a<br>b</p>'],
    ['<b>a</b>\nb', '<p><b>a</b>\nb</p>'],
    ['<p>a</p>\n', '<p>a</p>\n'],
    ['', '<p></p>'],
  ])('formatHtmlLines of %j', (text, html) => {
    expect(formatHtmlLines(text)).toBe(html);
  });

  // With 10, the cut "hello worl" goes back to the last blank. Without a blank the word itself is
  // cut, and a blank at the very start doesn't count, as going back to it would leave nothing.
  it.each([
    ['hello world', 11, 'hello world'],
    ['hello world', 10, 'hello&hellip;'],
    ['hello world', 7, 'hello&hellip;'],
    ['helloworld', 7, 'hellowo&hellip;'],
    [' helloworld', 7, ' hellow&hellip;'],
  ])('shortenText of "%s" to %i', (text, length, shortened) => {
    expect(shortenText(text, length)).toBe(shortened);
  });

  it('highlights in any letter case, and takes special characters literally', () => {
    expect(highlightText('Ab (c+) AB', 'ab')).toBe(
      '<span class="matchtext">Ab</span> (c+) <span class="matchtext">AB</span>',
    );
    // Read as a regular expression, "(c+)" would match the bare "c" and leave the brackets out.
    expect(highlightText('Ab (c+)', '(c+)')).toBe('Ab <span class="matchtext">(c+)</span>');
    expect(highlightText('Ab', '')).toBe('Ab');
  });

  it('keeps escaped markup of another user dead when it shortens and highlights it', () => {
    const typed = '<p>&lt;img src=x onerror=alert(1)&gt;\nand more of it</p>';
    // The typed tag is text and has to leave escaped, while the highlighting and the `<br>` are
    // real markup. Shortening must therefore count characters of the text, not of its entities.
    expect(formatAsPlain(typed, { shortenLength: 36, highlight: 'IMG' })).toBe(
      '&lt;<span class="matchtext">img</span> src=x onerror=alert(1)&gt;<br>and&hellip;',
    );
    expect(formatAsPlain('a\nb', { singleLine: true })).toBe('a b');
  });

  it('upper-cases a whole first character', () => {
    // U+10428 takes two UTF-16 units; upper-casing only the first unit would change nothing.
    expect(['éa', '\u{10428}a', ''].map(ucFirst)).toEqual(['Éa', '\u{10400}a', '']);
  });
});

describe('texts in several languages', () => {
  const en = '<span lang="en" class="multilang">Hello</span>';
  const es = '<span class="multilang" lang="es">Hola</span>';
  const fr = '<lang lang="fr">Salut</lang>';

  // Without a block in the user's language the first one is kept, as "Hola" for "en" shows.
  // "pt-br" does not match `pt_br`, so it falls back to "Hello". The text of a block is inserted
  // literally, `$&` included.
  it.each([
    ['en', `${es}${en}!`, 'Hello!'],
    ['en', `${es}${fr}!`, 'Hola!'],
    ['en', 'plain <span>text</span>', 'plain <span>text</span>'],
    ['en', '<span lang="en">two\nlines</span>', '<span lang="en">two\nlines</span>'],
    ['pt-br', `${en}<span lang="pt_br">Olá</span>`, 'Hello'],
    ['en', `<span lang="en">$&</span>${es}`, '$&'],
    ['en', '<span lang="en">Hi</span>\n<span lang="es">Hola</span>', 'Hi\n'],
  ])('for %s keep of %j', (language, text, kept) => {
    expect(keepLanguage(text, language)).toBe(kept);
  });

  it('keep words of other languages in their sentence', () => {
    // Words stand between these blocks, so they are not translations of each other. Choosing "de"
    // here would tear "marea" and "marée" out of the sentence.
    const lesson = 'The <span lang="es">marea</span> is the <span lang="fr">marée</span>, in German <span lang="de">';
    expect(keepLanguage(`${lesson}Tide</span>.`, 'de')).toBe(`${lesson}Tide</span>.`);
  });
});

describe('numbers', () => {
  // The unit is chosen before rounding: 1048575 / 1024 is 1023.999, which becomes 1024 KB and not
  // 1 MB. A negative precision works like 2, so 1100 bytes give 1.07. Terabytes are the largest
  // unit, hence 2048 for 2 ** 51.
  it.each([
    [0, 2, 0, 'core.sizeb'],
    [1023, 2, 1023, 'core.sizeb'],
    [1024, 2, 1, 'core.sizekb'],
    [1536, 2, 1.5, 'core.sizekb'],
    [1048575, 2, 1024, 'core.sizekb'],
    [10485760, 2, 10, 'core.sizemb'],
    [2560, 0, 3, 'core.sizekb'],
    [1100, -1, 1.07, 'core.sizekb'],
    [2 ** 51, 2, 2048, 'core.sizetb'],
  ])('scaleBytes of %i with precision %i', (bytes, precision, size, unit) => {
    expect(scaleBytes(bytes, precision)).toEqual({ size, unit });
  });

  it('rounds halves up, as far as the number is one', () => {
    // 1.005 is stored slightly below its written value, so it gives 1. Halves go up, not away from
    // zero: -12.5 becomes -12, hence -0.12.
    expect([roundToDecimals(7), roundToDecimals(0.125), roundToDecimals(1.005), roundToDecimals(-0.125)]).toEqual([
      7, 0.13, 1, -0.12,
    ]);
  });
});

describe('reading without failing', () => {
  it('parseJSON gives the default, or the text', () => {
    const errors: unknown[] = [];
    expect(parseJSON('{"a":1}')).toEqual({ a: 1 });
    expect(parseJSON('{a')).toBe('{a');
    // A default of null counts as given: the result is null, not the text. The error goes to the
    // callback and is not thrown.
    expect(parseJSON('{a', null, (error) => errors.push(error))).toBeNull();
    expect(errors).toEqual([expect.any(SyntaxError)]);
  });

  it('decodes addresses, malformed ones excepted', () => {
    // `%2F` stays in a whole address, where a decoded slash would change the path; only the
    // component version decodes it. A malformed text comes back untouched, not half decoded.
    expect([safeDecodeURI('%41%2F%C3%A9'), safeDecodeURI('%41%'), safeDecodeURIComponent('%41%2F')]).toEqual([
      'A%2Fé',
      '%41%',
      'A/',
    ]);
  });
});

describe('messages of failures', () => {
  // An empty `message` gives way to `error`, yet an error with nothing else to offer yields the
  // empty text. Undefined means that no field was found.
  it.each([
    ['text', 'text'],
    [new CoreError(), ''],
    [{ message: '', error: 'inner' }, 'inner'],
    [{ code: 1 }, undefined],
    [undefined, undefined],
  ])('of %j', (error, message) => {
    expect(getErrorMessageFromError(error)).toBe(message);
  });

  it('adds text to the first field that holds text', () => {
    expect(addTextToError('a', 'b')).toBe('ab');
    const error = { message: '', error: 'inner' };
    // The same object is changed and returned, not a copy. An empty `message` counts as a field
    // with text here, so "!" lands there and `error` stays as it was.
    expect(addTextToError(error, '!')).toBe(error);
    expect(error).toEqual({ message: '!', error: 'inner' });
  });
});

describe('characters that some sites cannot store', () => {
  it('finds emoji at any depth, and takes only them out', () => {
    expect(hasUnicodeData({ a: null, b: [{ c: 'hi 😀' }] })).toBe(true);
    // Full-width punctuation lies outside ASCII too, but it must be neither reported nor removed.
    expect(hasUnicodeData({ a: 1, b: ['，。（）'] })).toBe(false);
    expect(stripUnicode('你好，😀（a）。')).toBe('你好，（a）。');
  });
});
