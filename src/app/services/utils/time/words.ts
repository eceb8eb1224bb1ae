// The browser knows the words of each language in the forms that a date or a phrase needs: "5. tammikuuta", "prije 5
// minuta". The date library has one form for all. In English it says what the browser says, only nicer: "an hour ago".

const WORDS = {
  MMMM: ['month', 'long'],
  MMM: ['month', 'short'],
  dddd: ['weekday', 'long'],
  ddd: ['weekday', 'short'],
} as const;

const UNITS = [
  ['year', 31_536_000],
  ['month', 2_628_000],
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
  ['second', 1],
] as const;

const formatters = new Map<string, Intl.DateTimeFormat>();

/** The browser's name of a locale of the date library, where it has its words. Digits are those that people type. */
function tagOf(locale: string): string | undefined {
  const tag = `${locale === 'sr' ? 'sr-Latn' : locale}-u-ca-gregory-nu-latn`;
  return locale.startsWith('en') ? undefined : Intl.DateTimeFormat.supportedLocalesOf(tag)[0];
}

/**
 * What stands for a month, a weekday or a half of the day.
 *
 * @param token Of the date library.
 * @param template All of its format: a month beside a day can have another form than one alone.
 */
export function wordInDate(token: string, template: string, date: Date, locale: string): string | undefined {
  const tag = tagOf(locale);
  if (!tag) {
    return undefined;
  }
  if (token === 'A' || token === 'a') {
    const marker = partOf(tag, { hour: 'numeric', hour12: true }, 'dayPeriod', date);
    return token === 'a' ? marker?.toLowerCase() : marker;
  }
  const tokens = template.replace(/\[[^\]]*]/g, ' ');
  const [type, length] = WORDS[token as keyof typeof WORDS];
  const around: Intl.DateTimeFormatOptions = {
    ...(/Y/.test(tokens) && { year: 'numeric' }),
    ...(/MMM/.test(tokens) && { month: /MMMM/.test(tokens) ? 'long' : 'short' }),
    ...(/D/.test(tokens) && { day: 'numeric' }),
    [type]: length,
  };
  const word = partOf(tag, around, type, date);
  // Where a language only counts its months, the pattern has the word beside the number.
  return word && /\D/.test(word) ? word : undefined;
}

function partOf(
  tag: string,
  options: Intl.DateTimeFormatOptions,
  type: Intl.DateTimeFormatPartTypes,
  date: Date,
): string | undefined {
  const key = tag + JSON.stringify(options);
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat(tag, options);
  formatters.set(key, formatter);
  return formatter.formatToParts(date).find((part) => part.type === type)?.value;
}

/** "5 minutes ago", for a duration in seconds. */
export function agoInWords(duration: number, locale: string): string | undefined {
  const tag = tagOf(locale);
  const [unit, seconds] = UNITS.find(([, length]) => duration >= length) ?? UNITS[UNITS.length - 1];
  const phrase = tag && new Intl.RelativeTimeFormat(tag).format(-Math.floor(duration / seconds), unit);
  // In Hebrew the browser adds the number to the words that say it already.
  return phrase?.replace(/ \(\d\)$/, '');
}
