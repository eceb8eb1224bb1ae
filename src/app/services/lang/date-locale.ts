import dayjs from 'dayjs';
import { CoreLogger } from '@/singletons/logger';

// One small file for each language, loaded when it is chosen. English comes with the library.
const locales: Record<string, () => Promise<unknown>> = {
  ar: () => import('dayjs/locale/ar'),
  bg: () => import('dayjs/locale/bg'),
  ca: () => import('dayjs/locale/ca'),
  cs: () => import('dayjs/locale/cs'),
  da: () => import('dayjs/locale/da'),
  de: () => import('dayjs/locale/de'),
  el: () => import('dayjs/locale/el'),
  'en-gb': () => import('dayjs/locale/en-gb'),
  es: () => import('dayjs/locale/es'),
  'es-mx': () => import('dayjs/locale/es-mx'),
  eu: () => import('dayjs/locale/eu'),
  fa: () => import('dayjs/locale/fa'),
  fi: () => import('dayjs/locale/fi'),
  fr: () => import('dayjs/locale/fr'),
  he: () => import('dayjs/locale/he'),
  hi: () => import('dayjs/locale/hi'),
  hr: () => import('dayjs/locale/hr'),
  hu: () => import('dayjs/locale/hu'),
  id: () => import('dayjs/locale/id'),
  it: () => import('dayjs/locale/it'),
  ja: () => import('dayjs/locale/ja'),
  km: () => import('dayjs/locale/km'),
  kn: () => import('dayjs/locale/kn'),
  ko: () => import('dayjs/locale/ko'),
  lt: () => import('dayjs/locale/lt'),
  lv: () => import('dayjs/locale/lv'),
  mn: () => import('dayjs/locale/mn'),
  mr: () => import('dayjs/locale/mr'),
  nb: () => import('dayjs/locale/nb'),
  nl: () => import('dayjs/locale/nl'),
  pl: () => import('dayjs/locale/pl'),
  pt: () => import('dayjs/locale/pt'),
  'pt-br': () => import('dayjs/locale/pt-br'),
  ro: () => import('dayjs/locale/ro'),
  ru: () => import('dayjs/locale/ru'),
  sl: () => import('dayjs/locale/sl'),
  sr: () => import('dayjs/locale/sr'),
  'sr-cyrl': () => import('dayjs/locale/sr-cyrl'),
  sv: () => import('dayjs/locale/sv'),
  tg: () => import('dayjs/locale/tg'),
  tr: () => import('dayjs/locale/tr'),
  uk: () => import('dayjs/locale/uk'),
  vi: () => import('dayjs/locale/vi'),
  'zh-cn': () => import('dayjs/locale/zh-cn'),
  'zh-tw': () => import('dayjs/locale/zh-tw'),
};

/** Where the library names a locale otherwise than the client names the language. */
const otherNames: Record<string, string> = {
  en: 'en-gb',
  'en-us': 'en',
  no: 'nb',
  'sr-cr': 'sr-cyrl',
  'sr-lt': 'sr',
};

let latest = '';

/** Dates are written in the given language from now on, in log lines too; in English when the library doesn't know it. */
export async function setDateLocale(language: string): Promise<void> {
  const name =
    [otherNames[language], language, language.split('-')[0]].find((known) => known && known in locales) ?? 'en';
  latest = name;
  CoreLogger.locale = name;
  await locales[name]?.();
  if (latest === name) {
    dayjs.locale(name);
  }
}
