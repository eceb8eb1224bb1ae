import dayjs, { type Dayjs } from 'dayjs';
import dayOfYear from 'dayjs/plugin/dayOfYear';
import isoWeek from 'dayjs/plugin/isoWeek';
import localizedFormat from 'dayjs/plugin/localizedFormat';
import relativeTime from 'dayjs/plugin/relativeTime';
import weekday from 'dayjs/plugin/weekday';
import weekOfYear from 'dayjs/plugin/weekOfYear';
import { wordInDate } from './words';

/** Tokens of the site's date formats that the library lacks, as for weeks. Words are those of the browser. */
function moreTokens(_options: unknown, DayjsClass: typeof Dayjs): void {
  const { format } = DayjsClass.prototype;
  DayjsClass.prototype.format = function (this: Dayjs, template = 'YYYY-MM-DDTHH:mm:ssZ'): string {
    const tokens = template.replace(/\[[^\]]+]|DDDD|GGGG|GG|ww|WW|X|MMMM?|dddd?|E|e|A|a/g, (token) => {
      switch (token) {
        case 'DDDD':
          return String(this.dayOfYear()).padStart(3, '0');
        case 'ww':
          return String(this.week()).padStart(2, '0');
        case 'WW':
          return String(this.isoWeek()).padStart(2, '0');
        case 'X':
          return String(this.unix());
        case 'GGGG':
          return String(this.isoWeekYear());
        case 'GG':
          return String(this.isoWeekYear()).slice(-2);
        case 'E':
          return String(this.isoWeekday());
        case 'e':
          return String(this.weekday());
        case 'MMMM':
        case 'MMM':
        case 'dddd':
        case 'ddd':
        case 'A':
        case 'a': {
          const word = wordInDate(token, template, this.toDate(), this.locale());
          return word === undefined ? token : `[${word}]`;
        }
        default:
          return token;
      }
    });
    return format.call(this, tokens);
  };
}

for (const plugin of [dayOfYear, isoWeek, localizedFormat, relativeTime, weekday, weekOfYear, moreTokens]) {
  dayjs.extend(plugin);
}

// The library writes US English without naming its formats.
dayjs.Ls['en'].formats = {
  LT: 'h:mm A',
  LTS: 'h:mm:ss A',
  L: 'MM/DD/YYYY',
  LL: 'MMMM D, YYYY',
  LLL: 'MMMM D, YYYY h:mm A',
  LLLL: 'dddd, MMMM D, YYYY h:mm A',
};

/** The date library with the plug-ins that the client needs. Import it from here. */
export { dayjs };

/** A duration of whole units in words, as the current language has them: "2 hours". */
export function durationInWords(count: number, unit: 'm' | 'h' | 'd' | 'M' | 'y'): string {
  // Some languages lack the words; the library then uses the English ones.
  const { relativeTime: words = dayjs.Ls['en'].relativeTime } = dayjs.Ls[dayjs.locale()];
  const texts = words as unknown as Record<string, string | RelativeTimeText>;
  const key = count === 1 ? unit : unit + unit;
  const text = texts[key];
  return typeof text === 'function' ? text(count, true, key, false) : text.replace('%d', String(count));
}

type RelativeTimeText = (count: number, withoutSuffix: boolean, key: string, isFuture: boolean) => string;
