/*
 * Checks the small value helpers through the `CoreUtils` singleton instead of importing their
 * functions. `utils` is a function, so the instance is looked up when a test calls it, not while
 * the suite is being declared. Most cases are tables of inputs compared with whole lists of
 * results, so one wrong entry fails the list. The number tests set the decimal separator
 * themselves, because the helpers ask for its translation at each call.
 */
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import type { DeviceEntry } from '@/device/file';
import { CoreUtils } from '@/singletons/companions';
import { setUpClient } from '@testing/client';

describe('values of sites and users', () => {
  setUpClient();
  const utils = () => CoreUtils.instance;

  it('reads switches however a site sends them', () => {
    // `parseInt` stops at the first character that doesn't fit: '1.9' and '1abc' both give 1, as
    // '0.5' gives 0 below.
    const on = [true, 'true', 1, '01', '+1', '1.9', '1abc'];
    const off = [false, 'false', 0, '-0', '0.5', '0abc'];
    const neither = [undefined, null, 'yes', 2, ''];
    const all = [...on, ...off, ...neither];
    expect(all.filter((value) => utils().isTrueOrOne(value))).toEqual(on);
    expect(all.filter((value) => utils().isFalseOrZero(value))).toEqual(off);
  });

  it('writes and reads numbers in the language of the user', () => {
    // The last argument merges: the other translations of the language stay.
    TestBed.inject(TranslateService).setTranslation('en', { 'core.decsep': ',' }, true);
    expect([1.5, '2.50', null, true, 0].map((value) => utils().formatFloat(value))).toEqual([
      '1,5',
      '2,50',
      '',
      '',
      '0',
    ]);

    // '0x10' gives 0, as `parseFloat` stops at the "x"; `Number` reads 16, and this mismatch makes
    // the strict call return false.
    const typed = ['1 000 000,5', ' ', undefined, null, '12abc', 'abc', '0x10'];
    expect(typed.map((text) => utils().unformatFloat(text))).toEqual([1000000.5, '', false, '', 12, NaN, 0]);
    expect(typed.slice(4).map((text) => utils().unformatFloat(text, true))).toEqual([false, false, false]);

    // Phones may offer only a comma.
    TestBed.inject(TranslateService).setTranslation('en', { 'core.decsep': '.' }, true);
    expect(['4,5', '4.5'].map((text) => utils().unformatFloat(text, true))).toEqual([4.5, 4.5]);
  });

  it('counts ids by name', () => {
    expect(['a', 'a', 'b', 'a'].map((name) => utils().getUniqueId(name))).toEqual([1, 2, 1, 3]);
  });

  it('finds files of the same name, stored or not', () => {
    const stored = { isFile: true, name: 'a.txt' } as DeviceEntry;
    expect(utils().hasRepeatedFilenames([{ filename: 'b.txt' }, stored])).toBe(false);
    expect(utils().hasRepeatedFilenames([{ filename: 'a.txt' }, stored])).toContain('a.txt');
    // A file without a size adds 0 and turns `total` false: the sum is then only a lower bound.
    expect(utils().sumFileSizes([{ filesize: 5 }, {}])).toEqual({ size: 5, total: false });
  });

  // Two rows share 'accessexception': only the message tells an expired token from a refusal.
  it.each([
    [{ errorcode: 'invalidtoken' }, false],
    [{ errorcode: 'accessexception', message: 'Invalid token - token expired' }, false],
    [{ errorcode: 'accessexception', message: 'No access' }, true],
    [{ warningcode: '1' }, true],
    [new Error('Offline'), false],
    [undefined, false],
  ])('tells whether %j came from a web service', (error, isOne) => {
    expect(utils().isWebServiceError(error)).toBe(isOne);
  });

  it('warns of missing data only for failures of the client', () => {
    expect(utils().addDataNotDownloadedError({ message: 'X', errorcode: 'y' })).toBe('X');
    expect(utils().addDataNotDownloadedError(undefined, 'X')).toMatch(/^X<br><br>.+/);
  });

  it('knows the countries', async () => {
    expect(utils().getCountryName('ES')).toBe('Spain');
    expect(utils().getCountryName('XX')).toBe('XX');
    const countries = await utils().getCountryListSorted();
    expect(countries[0]).toEqual({ code: 'AF', name: 'Afghanistan' });
    // Not at the end, where its first letter would put it.
    expect(countries.findIndex(({ code }) => code === 'AX')).toBeLessThan(10);
  });
});
