import { Injectable } from '@angular/core';
import { CoreConstants } from '@/singletons/constants';
import { Translate } from '@/singletons/platform';
import { dayjs, durationInWords } from './time/dates';
import { agoInWords } from './time/words';
import { FORMAT_REPLACEMENTS, convertPHPToLibraryFormat, fixFormatForDatetime } from './time/php-format';

/** In seconds. A month is the twelfth part of a year. */
const LONG_UNITS = [
  ['y', 31_536_000],
  ['M', 2_628_000],
  ['d', 86_400],
  ['h', 3600],
  ['m', 60],
] as const;

/** Dates and durations, in the language of the user and the time zone of the device. */
@Injectable({ providedIn: 'root' })
export class CoreTimeUtilsProvider {
  static readonly FORMAT_REPLACEMENTS = FORMAT_REPLACEMENTS;

  /** A date format of the site ("%d %B") in the language of the date library ("DD[ ]MMMM"). */
  readonly convertPHPToLibraryFormat = convertPHPToLibraryFormat;

  /** A date library format made fit for the date-time picker: no literal text, 24 hours. */
  readonly fixFormatForDatetime = fixFormatForDatetime;

  /**
   * A date for display.
   *
   * @param timestamp In milliseconds.
   * @param format A translation key or a format.
   * @param convert Whether the format is in the site's language, not in the date library's.
   * @param fixDay Whether to leave out the leading zero of the day.
   * @param fixHour Whether to leave out the leading zero of the 12-hour hour.
   */
  userDate(
    timestamp: number,
    format = 'core.strftimedaydatetime',
    convert = true,
    fixDay = true,
    fixHour = true,
  ): string {
    let pattern: string = format && Translate.instance.instant(format);
    if (fixDay) {
      pattern = pattern.replace(/%d/g, '%e');
    }
    if (fixHour) {
      pattern = pattern.replace('%I', '%l');
    }
    const template = convert ? convertPHPToLibraryFormat(pattern) : pattern;
    // Without a template the library writes its default.
    return template && dayjs(timestamp).format(template);
  }

  /** A duration in seconds as its two largest units: "1 hour 2 mins". */
  formatTime(seconds: number): string {
    const { SECONDS_YEAR, SECONDS_DAY, SECONDS_HOUR, SECONDS_MINUTE } = CoreConstants;
    const total = Math.abs(seconds);
    const units: [count: number, singular: string, plural: string][] = [
      [Math.floor(total / SECONDS_YEAR), 'core.year', 'core.years'],
      [Math.floor((total % SECONDS_YEAR) / SECONDS_DAY), 'core.day', 'core.days'],
      [Math.floor((total % SECONDS_DAY) / SECONDS_HOUR), 'core.hour', 'core.hours'],
      [Math.floor((total % SECONDS_HOUR) / SECONDS_MINUTE), 'core.min', 'core.mins'],
      [total % SECONDS_MINUTE, 'core.sec', 'core.secs'],
    ];
    const texts = units.map(
      ([count, singular, plural]) => count && `${count} ${Translate.instance.instant(count === 1 ? singular : plural)}`,
    );
    const largest = texts.findIndex((text) => text);
    if (largest < 0) {
      return Translate.instance.instant('core.now');
    }
    return largest === texts.length - 1 ? String(texts[largest]) : `${texts[largest]} ${texts[largest + 1] || ''}`;
  }

  /** A duration in seconds in words, from years to minutes, in at most `precision` parts. */
  formatDuration(duration: number, precision?: number): string {
    let rest = Math.max(0, duration);
    const texts = LONG_UNITS.map(([unit, seconds]) => {
      const count = Math.floor(rest / seconds);
      rest -= count * seconds;
      return [count, unit] as const;
    });
    return texts
      .filter(([count]) => count > 0)
      .slice(0, precision || 5)
      .map(([count, unit]) => durationInWords(count, unit))
      .join(' ');
  }

  /** A duration in seconds as minutes and seconds: 3' 27''. */
  formatDurationShort(duration: number): string {
    const minutes = Math.floor(duration / 60);
    const seconds = duration - minutes * 60;
    const texts = [minutes > 0 ? `${minutes}'` : '', seconds > 0 || minutes === 0 ? `${seconds}''` : ''];
    return texts.filter((text) => text).join(' ');
  }

  /** The words for the time between now and a timestamp in seconds, without "ago" or "in". */
  timeFromNow(timestamp: number): string {
    return dayjs(timestamp * 1000).fromNow(true);
  }

  /** The same as a phrase: "5 minutes ago". What seems to lie ahead, since clocks differ, has happened now. */
  timeAgo(timestamp: number): string {
    const moment = Math.min(timestamp * 1000, Date.now());
    return agoInWords((Date.now() - moment) / 1000, dayjs.locale()) ?? dayjs(moment).fromNow();
  }

  /** Now, in seconds. */
  timestamp(): number {
    return Math.round(Date.now() / 1000);
  }

  /** Now, for the names of files that the client makes: two of one second must not get the same name. */
  readableTimestamp(): string {
    return dayjs().format('YYYYMMDDHHmmssSSS');
  }

  /** The value of a date-time picker for a timestamp in milliseconds; now if there is none. */
  toDatetimeFormat(timestamp?: number): string {
    return `${this.userDate(timestamp || Date.now(), 'YYYY-MM-DDTHH:mm:ss.SSS', false)}Z`;
  }

  /** The timestamp in seconds of a date text, such as the value of a date-time picker. */
  convertToTimestamp(date: string): number {
    // The picker's "Z" doesn't mean UTC: what stands before it is the time on the user's clock at that date.
    return dayjs(typeof date === 'string' ? date.replace(/Z$/, '') : date).unix();
  }

  /** The timestamp in seconds of the midnight that begins the day of a timestamp in seconds; today's if there is none. */
  getMidnightForTimestamp(timestamp?: number): number {
    return dayjs(timestamp ? timestamp * 1000 : undefined)
      .startOf('day')
      .unix();
  }

  /** What a localized token of the date library ("L", "LLLL") stands for in the current language. */
  getLocalizedDateFormat(localizedFormat: string): string {
    const { formats } = dayjs.Ls[dayjs.locale()];
    return (formats as Record<string, string | undefined>)[localizedFormat] ?? localizedFormat;
  }
}
