/** What stands for each pair of the site's date formats in the language of the date library. */
export const FORMAT_REPLACEMENTS: Readonly<Record<string, string>> = {
  '%a': 'ddd',
  '%A': 'dddd',
  '%d': 'DD',
  '%e': 'D',
  '%j': 'DDDD',
  '%u': 'E',
  '%w': 'e',
  '%U': 'ww',
  '%V': 'WW',
  '%W': 'ww',
  '%b': 'MMM',
  '%B': 'MMMM',
  '%h': 'MMM',
  '%m': 'MM',
  '%C': '',
  '%g': 'GG',
  '%G': 'GGGG',
  '%y': 'YY',
  '%Y': 'YYYY',
  '%H': 'HH',
  '%k': 'H',
  '%I': 'hh',
  '%l': 'h',
  '%M': 'mm',
  '%p': 'A',
  '%P': 'a',
  '%r': 'hh:mm:ss A',
  '%R': 'HH:mm',
  '%S': 'ss',
  '%T': 'HH:mm:ss',
  '%X': 'LTS',
  '%z': 'ZZ',
  '%Z': 'ZZ',
  '%c': 'LLLL',
  '%D': 'MM/DD/YY',
  '%F': 'YYYY-MM-DD',
  '%s': 'X',
  '%x': 'L',
  '%n': '\n',
  '%t': '\t',
  '%%': '%',
};

/** Pairs become tokens; all other text is kept from being read as tokens by brackets. */
export function convertPHPToLibraryFormat(format: unknown): string {
  if (typeof format !== 'string') {
    return '';
  }
  return format.replace(/(%[^]?)|[^%]+/g, (text, pair?: string) =>
    pair === undefined ? `[${text}]` : (FORMAT_REPLACEMENTS[pair] ?? pair),
  );
}

/** The date-time picker knows neither literal text nor markers of the half of the day. */
export function fixFormatForDatetime(format: string): string {
  const fixed = (format || '').replace(/[[\]]/g, '');
  return fixed.includes('A') ? fixed.replace(/ ?A/g, '').replace(/h/g, 'H') : fixed;
}
