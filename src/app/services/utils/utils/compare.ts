import { isObject } from './objects';

type AnyRecord = Record<string, unknown>;

const wholeNumber = /^\s*[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?\s*$/i;

/** The number that the whole text of the value reads as. "3 cats" is none. */
function readNumber(value: unknown): number | undefined {
  const text = String(value);
  return wholeNumber.test(text) ? Number(text) : undefined;
}

/**
 * Whether all that is in the first item is in the second one too, with equal values. Objects are looked into down to
 * `maxLevels`; deeper they count as equal, so with the default two objects always are.
 */
export function basicLeftCompare(
  itemA: unknown,
  itemB: unknown,
  maxLevels = 0,
  level = 0,
  undefinedIsNull = true,
): boolean {
  if (typeof itemA === 'function' || typeof itemB === 'function') {
    return true;
  }
  if (typeof itemA === 'object' && typeof itemB === 'object') {
    if (level >= maxLevels) {
      return true;
    }
    // The field is one that a screen calculates.
    return Object.entries(itemA ?? {}).every(
      ([key, value]) =>
        key === '$$hashKey' || basicLeftCompare(value, (itemB as AnyRecord | null)?.[key], maxLevels, level + 1),
    );
  }
  if (undefinedIsNull && (itemA ?? null) === null && (itemB ?? null) === null) {
    return true;
  }
  const numberA = readNumber(itemA);
  const numberB = readNumber(itemB);
  return numberA !== undefined && numberB !== undefined ? numberA === numberB : itemA === itemB;
}

/** Whether a field is the same in both. A missing one is the same as an empty text, and 1 the same as "1". */
export function sameAtKeyMissingIsBlank(obj1: object, obj2: object, key: string): boolean {
  const valueOf = (object: object): unknown => {
    const value = (object as AnyRecord)[key];
    return value === undefined ? '' : value === null || isObject(value) ? value : String(value);
  };
  return valueOf(obj1) === valueOf(obj2);
}
