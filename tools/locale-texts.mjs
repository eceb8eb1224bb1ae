// Writes into the language files what is known of each language: the names of countries, the decimal separator, and how
// dates are written. English has its own dates.
import { readFileSync, readdirSync, writeFileSync } from 'node:fs';

const folder = new URL('../src/assets/lang/', import.meta.url);
const prefix = 'assets.countries.';

// ISO 3166-1.
const codes = `
  AD AE AF AG AI AL AM AO AQ AR AS AT AU AW AX AZ BA BB BD BE BF BG BH BI BJ BL BM BN BO BQ BR BS BT BV BW BY BZ CA CC
  CD CF CG CH CI CK CL CM CN CO CR CU CV CW CX CY CZ DE DJ DK DM DO DZ EC EE EG EH ER ES ET FI FJ FK FM FO FR GA GB GD
  GE GF GG GH GI GL GM GN GP GQ GR GS GT GU GW GY HK HM HN HR HT HU ID IE IL IM IN IO IQ IR IS IT JE JM JO JP KE KG KH
  KI KM KN KP KR KW KY KZ LA LB LC LI LK LR LS LT LU LV LY MA MC MD ME MF MG MH MK ML MM MN MO MP MQ MR MS MT MU MV MW
  MX MY MZ NA NC NE NF NG NI NL NO NP NR NU NZ OM PA PE PF PG PH PK PL PM PN PR PS PT PW PY QA RE RO RS RU RW SA SB SC
  SD SE SG SH SI SJ SK SL SM SN SO SR SS ST SV SX SY SZ TC TD TF TG TH TJ TK TL TM TN TO TR TT TV TW TZ UA UG UM US UY
  UZ VA VC VE VG VI VN VU WF WS YE YT ZA ZM ZW
`
  .trim()
  .split(/\s+/);

/** Names of our languages that differ from the standard's. */
const standardNames = { 'sr-cr': 'sr-Cyrl', 'sr-lt': 'sr-Latn', 'zh-cn': 'zh-Hans', 'zh-tw': 'zh-Hant', no: 'nb' };

const time = { hour: 'numeric', minute: '2-digit' };
const shortDate = { day: 'numeric', month: 'short', year: 'numeric' };
const date = { day: 'numeric', month: 'long', year: 'numeric' };
const dateFormats = {
  strftimedate: date,
  strftimedatefullshort: shortDate,
  strftimedateshort: { day: 'numeric', month: 'long' },
  strftimedatetime: { ...date, ...time },
  strftimedatetimeshort: { ...shortDate, ...time },
  strftimedaydate: { weekday: 'long', ...date },
  strftimedaydatetime: { weekday: 'long', ...date, ...time },
  strftimedayshort: { weekday: 'long', day: 'numeric', month: 'long' },
  strftimedaytime: { weekday: 'short', ...time },
  strftimemonthyear: { month: 'long', year: 'numeric' },
  strftimerecent: { day: 'numeric', month: 'short', ...time },
  strftimerecentfull: { weekday: 'short', day: 'numeric', month: 'short', year: 'numeric', ...time },
  strftimetime: time,
};

/** A format in the pairs that sites use: "%A, %d. %B %Y". */
function datePattern(language, parts) {
  const formatter = new Intl.DateTimeFormat(language, { ...parts, calendar: 'gregory', numberingSystem: 'latn' });
  const isTwelveHours = formatter.resolvedOptions().hour12;
  const pairs = {
    weekday: parts.weekday === 'short' ? '%a' : '%A',
    day: '%d',
    year: parts.year === '2-digit' ? '%y' : '%Y',
    hour: isTwelveHours ? '%I' : '%H',
    minute: '%M',
    dayPeriod: '%p',
  };
  const month = (value) => (/^\d+$/.test(value) ? '%m' : parts.month === 'short' ? '%b' : '%B');
  return (
    formatter
      .formatToParts(new Date(2027, 0, 5, 15, 7))
      .map(({ type, value }) => (type === 'month' ? month(value) : (pairs[type] ?? value)))
      .join('')
      .replace(/[\u00a0\u202f]/g, ' ')
      // A month that is called by its number has no leading zero.
      .replace('%m月', '%b')
      // The app takes the leading zero from days, but not from months: "5.03.2027". This pair is "05.03.2027".
      .replace(/%Y\D{1,2}%m\D{1,2}%d\.?|%d\.\s?%m\.\s?%Y(?! г)/, '%x')
  );
}

for (const file of readdirSync(folder).filter((name) => name.endsWith('.json'))) {
  const language = file.slice(0, -'.json'.length);
  const texts = JSON.parse(readFileSync(new URL(file, folder), 'utf8'));
  const parent = texts['core.parentlanguage'];
  const standardName = standardNames[language] ?? language;
  if (!parent) {
    const names = new Intl.DisplayNames(standardName, { type: 'region' });
    for (const code of codes) {
      texts[prefix + code] = names.of(code);
    }
    // Western digits: numbers are typed and parsed with them.
    const parts = new Intl.NumberFormat(standardName, { numberingSystem: 'latn' }).formatToParts(1.5);
    texts['core.decsep'] = parts.find((part) => part.type === 'decimal').value;
    if (language !== 'en') {
      texts['core.ago'] = '{{phrase}}';
    }
  }
  for (const [name, parts] of Object.entries(language === 'en' ? {} : dateFormats)) {
    const pattern = datePattern(standardName, parts);
    const inherited = parent && parent !== 'en' && datePattern(standardNames[parent] ?? parent, parts);
    if (pattern !== inherited) {
      texts[`core.${name}`] = pattern;
    }
  }

  const sorted = Object.fromEntries(Object.entries(texts).sort(([a], [b]) => (a < b ? -1 : 1)));
  writeFileSync(new URL(file, folder), `${JSON.stringify(sorted, null, 2)}\n`);
}
console.log(`${codes.length} countries`);
