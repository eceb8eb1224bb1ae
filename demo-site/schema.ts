/*
 * Turns the untyped arguments of a call into typed values, or throws an `invalidparameter` error.
 * Small schemas for single values are nested by list and record, and each level hands its place
 * down, so that the error names the exact spot, such as `options[0][name]`. Here only record looks
 * at `optional` and `missing`; the other readers deal with values that were given.
 */
import { SiteError } from './errors.ts';

/** Reads one argument strictly: what doesn't fit is refused, never bent into shape. */
export interface Schema<T> {
  read(value: unknown, place: string): T;
  /** Set when the argument may be left out; `missing` is then its value. */
  readonly optional?: true;
  readonly missing?: T;
}

export type Shape = Readonly<Record<string, Schema<unknown>>>;
export type Value<S> = S extends Schema<infer T> ? T : never;
export type Values<S extends Shape> = { [K in keyof S]: Value<S[K]> };

/**
 * The rest parameter tells a call without a value from one whose value is undefined. Returning
 * `never` lets readers use it as the other branch of an expression.
 */
function refuse(place: string, expected: string, ...value: unknown[]): never {
  const given = value.length ? `, ${JSON.stringify(value[0])?.slice(0, 60)} given` : '';
  throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
    exception: 'invalid_parameter_exception',
    debuginfo: `${place || 'The arguments'}: ${expected}${given}`,
  });
}

/** Forms carry everything as text; JSON may carry real numbers. */
function number(pattern: RegExp, expected: string): Schema<number> {
  return {
    read(value, place) {
      // Real numbers become text first, so one pattern judges both: 1.5 and NaN fail as whole
      // numbers just as "1.5" does.
      const text = typeof value === 'number' ? String(value) : value;
      return typeof text === 'string' && pattern.test(text) ? Number(text) : refuse(place, expected, value);
    },
  };
}

/**
 * Fifteen digits stay below 2 to the power of 53, so Number keeps them exact.
 */
export const int = number(/^-?\d{1,15}$/, 'a whole number expected');
/**
 * The exponent is needed for real numbers too: String(1e21) is "1e+21".
 */
export const float = number(/^-?\d+(\.\d+)?(e[+-]?\d+)?$/i, 'a number expected');

export const bool: Schema<boolean> = {
  read(value, place) {
    if (value === true || value === '1' || value === 1) return true;
    if (value === false || value === '0' || value === 0) return false;
    return refuse(place, '1 or 0 expected', value);
  },
};

export const text: Schema<string> = {
  read(value, place) {
    if (typeof value === 'number') return String(value);
    return typeof value === 'string' ? value : refuse(place, 'a text expected', value);
  },
};

/** A short name made of letters, digits, "_" and "-". */
export const word: Schema<string> = {
  read(value, place) {
    return typeof value === 'string' && /^[\w-]*$/.test(value) ? value : refuse(place, 'a plain name expected', value);
  },
};

export function oneOf<T extends string>(...allowed: readonly T[]): Schema<T> {
  return {
    read(value, place) {
      const found = allowed.find((one) => one === value);
      return found ?? refuse(place, `one of ${allowed.join(', ')} expected`, value);
    },
  };
}

export function list<T>(item: Schema<T>): Schema<T[]> {
  return {
    read(value, place) {
      // A form has no lists, only names such as ids[0]; they must count up from 0.
      const items = Array.isArray(value)
        ? value
        : value && typeof value === 'object'
          ? Object.values(value)
          : undefined;
      // ids[0] and ids[1] pass, ids[1] alone is refused. An empty object gives an empty list.
      if (!items || Object.keys(value as object).some((key, index) => key !== String(index))) {
        return refuse(place, 'a list expected', value);
      }
      return items.map((one, index) => item.read(one, `${place}[${index}]`));
    },
  };
}

export function record<S extends Shape>(shape: S): Schema<Values<S>> {
  return {
    read(value, place) {
      // An empty array passes as a record without entries; a filled one is refused.
      if (!value || typeof value !== 'object' || (Array.isArray(value) && value.length)) {
        return refuse(place, 'a record expected', value);
      }
      const given = new Map<string, unknown>(Object.entries(value));
      const result: Record<string, unknown> = {};
      for (const [name, schema] of Object.entries(shape)) {
        const inner = place ? `${place}[${name}]` : name;
        // Presence decides, not the value: an optional argument sent as null is still read, and
        // int would refuse it.
        if (given.has(name)) result[name] = schema.read(given.get(name), inner);
        else if (schema.optional) result[name] = schema.missing;
        else refuse(inner, 'this argument is missing');
        given.delete(name);
      }
      // Every known name has been deleted by now, so what is left are arguments that the shape
      // doesn't have.
      if (given.size) {
        refuse(
          [...given.keys()].map((name) => (place ? `${place}[${name}]` : name)).join(', '),
          'no such argument',
          undefined,
        );
      }
      return result as Values<S>;
    },
  };
}

export function optional<T>(schema: Schema<T>): Schema<T | undefined>;
export function optional<T>(schema: Schema<T>, missing: T): Schema<T>;
export function optional<T>(schema: Schema<T>, missing?: T): Schema<T | undefined> {
  // The default is handed out as it is, without passing through `read`.
  return { read: (value, place) => schema.read(value, place), optional: true, missing };
}

/** The name and value pairs in which several functions take their options. */
export const options = list(record({ name: text, value: text }));
