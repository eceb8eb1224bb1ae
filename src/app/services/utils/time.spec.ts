/*
 * Checks how the time service and two template pipes write dates and durations, and how the
 * service reads picker values back. Every test starts with English date words, whatever language
 * the one before it set. Many expectations share `moment`, which is built from local time parts,
 * so the expected hours hold in any time zone.
 */
import { TestBed } from '@angular/core/testing';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreTimeAgoPipe } from '@/pipes/time-ago';
import { setDateLocale } from '@/services/lang/date-locale';
import { setUpClient } from '@testing/client';
import { CoreTimeUtilsProvider } from './time';
import { FORMAT_REPLACEMENTS } from './time/php-format';

describe('dates', () => {
  setUpClient();
  let time: CoreTimeUtilsProvider;
  beforeEach(async () => {
    time = TestBed.inject(CoreTimeUtilsProvider);
    await setDateLocale('en');
  });
  // Runs even when an expectation fails, so a frozen clock doesn't reach the next test.
  afterEach(() => vi.useRealTimers());

  // A Thursday, in the first ISO week of the next year.
  const moment = new Date(2026, 0, 1, 15, 4, 5, 67).getTime();

  it.each([
    ['%A, %B %d, %Y, %I:%M %p', 'dddd[, ]MMMM[ ]DD[, ]YYYY[, ]hh[:]mm[ ]A'],
    ['plain text', '[plain text]'],
    ['', ''],
    ['100%', '[100]%'],
    ['%Q%n%%', '%Q\n%'],
    [undefined, ''],
  ])('turn the format %j of the site into %j', (format, expected) => {
    // Square brackets mark literal text for the date library. A lone "%" at the end and an unknown
    // pair such as "%Q" stay as they are.
    expect(time.convertPHPToLibraryFormat(format)).toBe(expected);
  });

  it('know every pair of the site', () => {
    // The keys of the table drive this, so a newly added pair is formatted too, but
    // `toMatchObject` compares only the pairs listed below.
    const written = Object.fromEntries(
      Object.keys(FORMAT_REPLACEMENTS).map((pair) => [pair, time.userDate(moment, pair, true, false, false)]),
    );
    expect(written).toMatchObject({
      '%a': 'Thu',
      '%j': '001',
      '%u': '4',
      '%w': '3',
      '%V': '01',
      '%g': '26',
      '%G': '2026',
      '%I': '03',
      '%P': 'pm',
      '%r': '03:04:05 PM',
      '%X': '15:04:05',
      '%D': '01/01/26',
      '%s': String(Math.floor(moment / 1000)),
      '%x': '01/01/2026',
      '%C': '',
      '%%': '%',
    });
  });

  it('are written in the language of the user', async () => {
    expect(time.userDate(moment, 'core.strftimedaydatetime')).toBe('Thursday, 1 January 2026, 15:04');
    // Without the flags used above, both days lose their leading zero, but only the first of the
    // two hours does.
    expect(time.userDate(moment, '%d %d %I %I')).toBe('1 1 3 03');
    await setDateLocale('de');
    // Only the words turn German; the order still comes from the format text.
    expect(time.userDate(moment, 'core.strftimedaydate')).toBe('Donnerstag, 1 Januar 2026');
    expect(time.formatDuration(7500)).toBe('2 Stunden 5 Minuten');
    expect(time.getLocalizedDateFormat('L')).toBe('DD.MM.YYYY');
  });

  // Chromium doesn't know Basque, Khmer, Mongolian and Tajik.
  it.each(
    `ar bg ca cs da de el es es-mx fa fi fr he hi hr hu id it ja kn ko lt lv mr nl no pl pt pt-br ro ru sl sr-cr sr-lt sv
    tr uk vi zh-cn zh-tw`.split(/\s+/),
  )('stand in the words and cases of the language: %s', async (language) => {
    const read = async (name: string): Promise<Record<string, string>> =>
      (await fetch(`/assets/lang/${name}.json`)).json();
    const own = await read(language);
    const parent = own['core.parentlanguage'];
    // A language's own texts win over those of its parent, which fill the gaps.
    const texts = { ...(parent && (await read(parent))), ...own };
    const tags: Record<string, string> = { no: 'nb', 'sr-cr': 'sr-Cyrl', 'sr-lt': 'sr-Latn' };
    const written = (options: Intl.DateTimeFormatOptions): string[] => {
      // Fixes the Gregorian calendar and Latin digits, since some of these languages have other
      // defaults in `Intl`.
      const format = new Intl.DateTimeFormat(`${tags[language] ?? language}-u-ca-gregory-nu-latn`, options);
      // `Intl` can put no-break spaces where the formats have plain ones.
      return dates.map((date) => format.format(date).replace(/[\u00a0\u202f]/g, ' '));
    };
    // One date in each month, on days 15 to 26, so that every month name is compared.
    const dates = Array.from({ length: 12 }, (_, month) => new Date(2027, month, 15 + month, 15, 4));
    await setDateLocale(language);
    const withFormat = (name: string): string[] =>
      dates.map((date) => time.userDate(date.getTime(), texts[`core.${name}`]));

    const day = { day: 'numeric', month: 'long', year: 'numeric' } as const;
    expect(withFormat('strftimedaydate')).toEqual(written({ weekday: 'long', ...day }));
    expect(withFormat('strftimedate')).toEqual(written(day));
    // A month without a day is checked apart, because languages such as Russian use another case
    // for it.
    expect(withFormat('strftimemonthyear')).toEqual(written({ month: 'long', year: 'numeric' }));
  });

  it('can be written where the date library has no formats or words of a language', async () => {
    await setDateLocale('en-us');
    expect(time.getLocalizedDateFormat('L')).toBe('MM/DD/YYYY');
    expect(time.userDate(moment, 'll', false)).toBe('Jan 1, 2026');
    await setDateLocale('mr');
    // The duration falls back to English words here.
    expect(time.formatDuration(7500)).toBe('2 hours 5 minutes');
  });

  it('fit the date-time picker, and come back from it', () => {
    expect(time.fixFormatForDatetime('h[:]mm A')).toBe('H:mm');
    // On both sides of a clock change.
    for (const date of [new Date(2026, 0, 15, 8, 30), new Date(2026, 6, 15, 8, 30)]) {
      // The text carries the local hour although it ends in "Z"; `convertToTimestamp` has to undo
      // exactly that.
      const text = time.toDatetimeFormat(date.getTime());
      expect(text).toMatch(/T08:30:00.000Z$/);
      expect(time.convertToTimestamp(text)).toBe(date.getTime() / 1000);
    }
    // A real offset is respected: midnight at +02:00 is 22:00 UTC on the day before.
    expect(time.convertToTimestamp('2026-01-01T00:00:00+02:00')).toBe(Date.UTC(2025, 11, 31, 22) / 1000);
  });

  it.each([
    [3725, '1 hour 2 mins'],
    [3600, '1 hour '],
    [-90.5, '1 min 30.5 secs'],
    [59, '59 secs'],
    [0, 'now'],
    [31536000 + 86400, '1 year 1 day'],
  ])('tell that %d seconds are "%s"', (seconds, text) => {
    // The two greatest units are told: 3725 is 3600 + 120 + 5, and the 5 seconds are dropped. A
    // minus sign is dropped too.
    expect(time.formatTime(seconds)).toBe(text);
  });

  it('name durations exactly', () => {
    expect(time.formatDuration(6600)).toBe('an hour 50 minutes');
    expect(time.formatDuration(6600, 1)).toBe('an hour');
    // Less than a minute and negative durations give an empty text.
    expect([30, -90].map((duration) => time.formatDuration(duration))).toEqual(['', '']);
    // A month is a twelfth of 365 days, or 730 hours. The 40 days are 960 hours, which leaves 230:
    // 9 days and 14 hours.
    expect(time.formatDuration(365 * 86400 + 40 * 86400)).toBe('a year a month 9 days 14 hours');
    expect([207, 60, 0, 59.5].map((duration) => time.formatDurationShort(duration))).toEqual([
      "3' 27''",
      "1'",
      "0''",
      "59.5''",
    ]);
  });

  it('know now and midnight', () => {
    // Only `Date` is faked, so real timers go on. The extra 500 bring the milliseconds to 567,
    // enough for `timestamp` to round up, while the readable form keeps second 05.
    vi.useFakeTimers({ toFake: ['Date'], now: moment + 500 });
    expect(time.timestamp()).toBe(Math.round((moment + 500) / 1000));
    expect(time.readableTimestamp()).toBe('20260101150405567');
    const midnight = new Date(2026, 0, 1).getTime() / 1000;
    expect(time.getMidnightForTimestamp()).toBe(midnight);
    // 86399 seconds after midnight is the last second of the same day.
    expect(time.getMidnightForTimestamp(midnight + 86399)).toBe(midnight);
  });

  it('are written by the pipes of templates', () => {
    vi.useFakeTimers({ toFake: ['Date'], now: moment });
    const date = new CoreFormatDatePipe();
    expect(date.transform()).toBe('Thursday, 1 January 2026, 15:04');
    // Digits in a string count as milliseconds, and the format name goes without its "core."
    // prefix.
    expect(date.transform(String(moment), 'strftimetime24')).toBe('15:04');
    expect(date.transform(moment, 'dfmediumdate')).toBe('1 January 2026 15:04');
    expect(date.transform(moment, 'YYYY', false)).toBe('2026');
    expect(date.transform('abc')).toBe('abc');

    const ago = new CoreTimeAgoPipe();
    // This pipe takes seconds, unlike the date pipe; 300 of them are the 5 minutes.
    expect(ago.transform(moment / 1000 - 300)).toBe('5 minutes ago');
    expect(ago.transform('abc')).toBe('abc');
  });
});
