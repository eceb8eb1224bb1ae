import { Translate } from '@/singletons/platform';

/** Sites send switches as booleans, numbers and texts. */
export function isTrueOrOne(value: unknown): boolean {
  return value === true || value === 'true' || parseInt(String(value), 10) === 1;
}

export function isFalseOrZero(value: unknown): boolean {
  return value === false || value === 'false' || parseInt(String(value), 10) === 0;
}

function decimalSeparator(): string {
  return Translate.instance.instant('core.decsep');
}

/** A number as the user's language writes it. Only for showing: it can't be calculated with. */
export function formatFloat(value: unknown): string {
  return value === undefined || value === null || typeof value === 'boolean'
    ? ''
    : String(value).replace('.', () => decimalSeparator());
}

/** Reads a number typed as the user's language writes it; with `strict`, anything else gives false. */
export function unformatFloat(localeFloat: unknown, strict?: boolean): number | '' | false {
  if (localeFloat === undefined) {
    return false;
  }
  // Spaces of any kind can separate thousands.
  const text = localeFloat === null ? '' : String(localeFloat).replace(/\s/g, '');
  if (text === '') {
    return '';
  }
  // Some keyboards of phones have only a comma, whatever the language.
  const separator = text.includes(decimalSeparator()) ? decimalSeparator() : ',';
  const standard = text.replace(separator, '.');
  const parsed = parseFloat(standard);
  return strict && (!Number.isFinite(parsed) || Number(standard) !== parsed) ? false : parsed;
}
