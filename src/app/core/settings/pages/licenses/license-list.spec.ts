/*
 * Feeds a small hand-made list to the parser and compares the entries, covering package names,
 * repository addresses and input that is no list.
 */
import { readLicenses } from './license-list';

describe('the list of licences', () => {
  it('keeps the "@" of scoped names and links to the text of a licence where that is possible', () => {
    const list = {
      '@scope/tool@1.2.3': {
        licenses: ['MIT', 'BSD'],
        repository: 'git://code.example/scope/tool',
        licenseFile: 'LICENSE',
      },
      'elsewhere@2.0.0': { licenses: 'ISC', repository: 'https://other.example/x', licenseFile: 'LICENSE' },
      'unlicensed@3.0.0': { repository: 'https://code.example/y' },
    };
    expect(readLicenses(list, 'code.example')).toEqual([
      expect.objectContaining({
        name: '@scope/tool',
        version: '1.2.3',
        licenses: 'MIT, BSD',
        repository: 'https://code.example/scope/tool',
        licenseUrl: 'https://code.example/scope/tool/blob/1.2.3/LICENSE',
      }),
      expect.objectContaining({ name: 'elsewhere', repository: 'https://other.example/x', licenseUrl: undefined }),
      expect.objectContaining({ name: 'unlicensed', licenses: undefined, licenseUrl: undefined }),
    ]);
  });

  it('is refused when it is something else', () => {
    // null needs its own check, since typeof null is "object".
    expect(() => readLicenses(null, 'code.example')).toThrow();
  });
});
