import { CoreLogger } from '@/singletons/logger';

const logger = CoreLogger.getInstance('CoreUtilsProvider');

type AnyRecord = Record<string, unknown>;

const maxCloneDepth = 20;

/** Tell the kinds of value that are never copied: files and folders of the device are handles, not data. */
export const DONT_CLONE: readonly ((value: object) => boolean)[] = [
  (value) => 'isDirectory' in value && typeof (value as { toURL?: unknown }).toURL === 'function',
];

export function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null;
}

export function notNullOrUndefined<T>(value: T): value is NonNullable<T> {
  return value !== undefined && value !== null;
}

/** A deep copy of plain data. What lies deeper than 20 levels is shared with the source. */
export function clone<T>(source: T, level = 0): T {
  if (level >= maxCloneDepth) {
    logger.error('Max depth reached when cloning object.', source);
    return source;
  }
  if (Array.isArray(source)) {
    return source.map((element) => clone<unknown>(element, level + 1)) as T;
  }
  if (!isObject(source) || DONT_CLONE.some((isKind) => isKind(source))) {
    return source;
  }
  const copy: AnyRecord = {};
  for (const key of Object.keys(source)) {
    copy[key] = clone((source as AnyRecord)[key], level + 1);
  }
  return copy as T;
}

/** Sets every field of one object on another: copies of the values, unless `copyValues` is false. */
export function copyProperties(from: object, to: object, copyValues = true): void {
  for (const [key, value] of Object.entries(from)) {
    (to as AnyRecord)[key] = copyValues ? clone(value) : value;
  }
}

/** In place: everybody who holds the array sees it empty. */
export function emptyArray(array: unknown[]): void {
  array.length = 0;
}

/** In place: everybody who holds the object sees it empty. */
export function emptyObject(object: object): void {
  for (const key of Object.keys(object)) {
    delete (object as AnyRecord)[key];
  }
}

export function prefixKeys<T>(object: Record<string, T>, prefix: string): Record<string, T> {
  return Object.fromEntries(Object.entries(object).map(([key, value]) => [prefix + key, value]));
}

function byCodeUnits(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

/** A copy with the fields of every nested object in the order of their names. Lists stay as they are. */
export function sortProperties<T>(value: T): T {
  if (!isObject(value) || Array.isArray(value)) {
    return value;
  }
  const sorted: AnyRecord = {};
  for (const key of Object.keys(value).sort(byCodeUnits)) {
    sorted[key] = sortProperties((value as AnyRecord)[key]);
  }
  return sorted as T;
}

/** The same text for equal data, whatever the order in which its fields were added. Ids of cached answers need this. */
export function sortAndStringify(value: unknown): string {
  return JSON.stringify(sortProperties(value));
}

/** A copy whose fields stand in the order of their values. */
export function sortValues<T>(value: T): T {
  if (typeof value !== 'object' || Array.isArray(value)) {
    return value;
  }
  return objectToKeyValueMap(objectToArrayOfObjects(value, 'name', 'value', false, true), 'name', 'value') as T;
}

/**
 * One entry for each value inside the object, at any depth: `{ a: { b: [3] } }` gives the name "a[b][0]" with the
 * value 3. Values that are absent or null give none.
 */
export function objectToArrayOfObjects<T = Record<string, unknown>>(
  object: object | null | undefined,
  keyName: string,
  valueName: string,
  sortByKey?: boolean,
  sortByValue?: boolean,
): T[] {
  const entries: AnyRecord[] = [];
  const collect = (inner: object, nameOf: (key: string) => string): void => {
    for (const [key, value] of Object.entries(inner)) {
      const name = nameOf(key);
      if (isObject(value)) {
        collect(value, (innerKey) => `${name}[${innerKey}]`);
      } else if (notNullOrUndefined(value)) {
        entries.push({ [keyName]: name, [valueName]: value });
      }
    }
  };
  if (object) {
    collect(object, (key) => key);
  }

  const sortField = sortByKey ? keyName : sortByValue ? valueName : undefined;
  if (sortField) {
    entries.sort((a, b) => compareValues(a[sortField], b[sortField]));
  }
  return entries as T[];
}

function compareValues(a: unknown, b: unknown): number {
  return typeof a === 'number' && typeof b === 'number' ? a - b : byCodeUnits(String(a), String(b));
}

/** The reverse of objectToArrayOfObjects. As many characters as the prefix has are cut off each name. */
export function objectToKeyValueMap<T = unknown>(
  objects: readonly object[],
  keyName: string,
  valueName: string,
  keyPrefix?: string,
): Record<string, T>;
export function objectToKeyValueMap<T = unknown>(
  objects: readonly object[] | undefined,
  keyName: string,
  valueName: string,
  keyPrefix?: string,
): Record<string, T> | undefined;
export function objectToKeyValueMap<T = unknown>(
  objects: readonly object[] | undefined,
  keyName: string,
  valueName: string,
  keyPrefix = '',
): Record<string, T> | undefined {
  if (!objects) {
    return undefined;
  }
  const map: Record<string, T> = {};
  for (const entry of objects as readonly AnyRecord[]) {
    map[String(entry[keyName]).slice(keyPrefix.length)] = entry[valueName] as T;
  }
  return map;
}

/** Lifts the fields of nested objects to the first level: `{ a: { b: 1 } }` gives "a[b]", or "a.b". */
export function flattenObject(object: object, useDotNotation?: boolean): Record<string, unknown> {
  const flat: AnyRecord = {};
  for (const [key, value] of Object.entries(object)) {
    if (typeof value !== 'object' || Array.isArray(value)) {
      flat[key] = value;
      continue;
    }
    for (const [innerKey, innerValue] of Object.entries(flattenObject(value ?? {}))) {
      flat[useDotNotation ? `${key}.${innerKey}` : `${key}[${innerKey}]`] = innerValue;
    }
  }
  return flat;
}

/** The object as the parameters of an address. Nothing is percent-encoded. */
export function objectToGetParams(object: object, removeEmpty = true): string {
  return Object.entries(flattenObject(object))
    .filter(([, value]) => !removeEmpty || notNullOrUndefined(value))
    .map(([name, value]) => `${name}=${typeof value === 'boolean' ? Number(value) : value}`)
    .join('&');
}
