/*
 * Pins down how text is escaped for HTML and decoded again, and how tokens are hidden in
 * addresses, JSON and encoded forms of them. Text without a secret must come back unchanged.
 */
import { decodeHTML, escapeHTML, escapeKeepingReferences } from './escape';
import { maskSecrets } from './mask';

describe('escaping', () => {
  it('makes text harmless in content and in attributes', () => {
    expect(escapeHTML(`<a href="x" title='y'>&amp;`)).toBe('&lt;a href=&quot;x&quot; title=&#039;y&#039;&gt;&amp;amp;');
  });

  it('leaves its own references alone without double encoding', () => {
    // With `false`, only references that escaping itself writes are kept; `&nbsp;` and `&#65;`
    // aren't among them, so their `&` becomes `&amp;`.
    expect(escapeHTML('&amp;&lt;&#039; &nbsp;&#65;', false)).toBe('&amp;&lt;&#039; &amp;nbsp;&amp;#65;');
  });

  it('takes other values by their text', () => {
    expect([undefined, null, NaN, 5, false].map((value) => escapeHTML(value))).toEqual(['', '', '', '5', 'false']);
  });

  it('decodes an escaped reference twice', () => {
    expect(decodeHTML('&amp;lt;&quot;&#039;&nbsp;')).toBe(`<"' `);
  });

  it('keeps numeric references when asked', () => {
    expect(escapeKeepingReferences('&#65;&#x1F600;&#X2f;&eacute;<')).toBe('&#65;&#x1F600;&#X2f;&amp;eacute;&lt;');
  });
});

describe('masking', () => {
  it.each([
    ['https://s/webservice/pluginfile.php/1/a.pdf?token=abc123&offline=1', 'abc123'],
    ['https://s/tokenpluginfile.php/K3y/1/a.pdf?offline=1', 'K3y'],
    ['{"wstoken":"abc123","x":1}', 'abc123'],
    ['{"a":"{\\"privatetoken\\":\\"abc123\\"}"}', 'abc123'],
    ['open?url=https%3A%2F%2Fs%2Fa%3Ftoken%3Dabc123%26b', 'abc123'],
    ['first token=aaa then token=abc123 and abc123 again', 'abc123'],
    ['"userprivateaccesskey":"abc123"', 'abc123'],
  ])('hides the secret of %s', (text, secret) => {
    // In the encoded address `%3D` counts as the equals sign, and the `%` of `%26` ends the value.
    // The last `abc123` of the "first token" row has no name before it: it goes because the value
    // was collected earlier.
    const masked = maskSecrets(text);
    expect(masked).not.toContain(secret);
    expect(masked).toContain('secret');
  });

  it('leaves other text alone', () => {
    // After "token:" comes a blank where the pattern wants a word character, so "sign" isn't taken
    // for a value.
    const text = 'Invalid token: sign in again. https://s/pluginfile.php/1/mod_page/content/a.pdf?rev=2';
    expect(maskSecrets(text)).toBe(text);
  });
});
