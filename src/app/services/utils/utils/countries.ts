import { CoreError } from '@/classes/errors';
import { CoreLang } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';

const keyPrefix = 'assets.countries.';

export interface CoreCountry {
  code: string;
  name: string;
}

/** A code without a name is shown itself. */
export function getCountryName(code: string): string {
  const key = keyPrefix + code;
  const name = Translate.instance.instant(key);
  return name === key ? code : name;
}

/** The countries by their code, in the user's language. */
export async function getCountryList(): Promise<Record<string, string>> {
  const keys = await getCountryKeysList();
  return Object.fromEntries(keys.map((key) => [key.slice(keyPrefix.length), Translate.instance.instant(key)]));
}

export async function getCountryListSorted(): Promise<CoreCountry[]> {
  const countries = Object.entries(await getCountryList()).map(([code, name]) => ({ code, name }));
  const { compare } = new Intl.Collator(await CoreLang.instance.getCurrentLanguage());
  return countries.sort((a, b) => compare(a.name, b.name));
}

/** The translation keys of all countries. The user's language may lack some: the default one tells which there are. */
export async function getCountryKeysList(): Promise<string[]> {
  const defaultLanguage = CoreLang.instance.getDefaultLanguage();
  const fallbackLanguage = CoreLang.instance.getFallbackLanguage();
  try {
    return await getCountryKeysListForLanguage(defaultLanguage);
  } catch (error) {
    if (fallbackLanguage === defaultLanguage) {
      throw error;
    }
    return getCountryKeysListForLanguage(fallbackLanguage);
  }
}

export async function getCountryKeysListForLanguage(lang: string): Promise<string[]> {
  const table = await CoreLang.instance.getTranslationTable(lang);
  const keys = Object.keys(table).filter((key) => key.startsWith(keyPrefix));
  if (!keys.length) {
    throw new CoreError('Countries not found.');
  }
  return keys;
}
