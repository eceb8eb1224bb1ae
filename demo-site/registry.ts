import { missingCapability, SiteError } from './errors.ts';
import { record } from './schema.ts';
import type { Shape, Values } from './schema.ts';
import type { Person } from './school/people.ts';
import type { World } from './world.ts';

export const STANDARD_SERVICE = 'tavlin_mobile_app';
export const EXTENSION_SERVICE = 'local_mobile';

/** Who calls, and how the answer is wanted. */
export interface Visit {
  readonly world: World;
  /** The address of the site, without a slash at its end. */
  readonly root: string;
  /** Absent for a caller who isn't signed in. */
  readonly person?: Person;
  readonly token?: string;
  /** Whether texts are filtered for the reader: one language of several, no marks of filters. */
  readonly filter: boolean;
  /** Whether files inside texts get addresses that the client can fetch. */
  readonly fileUrls: boolean;
  /** The language of the answer. */
  readonly lang: string;
}

/** A call by somebody who is signed in. */
export interface Call extends Visit {
  readonly person: Person;
}

export interface SiteFunction {
  readonly name: string;
  /** `signedIn`: with a token. `anyone`: also without, by the AJAX address. */
  readonly access: 'signedIn' | 'anyone';
  readonly isOffered?: (world: World) => boolean;
  run(args: unknown, visit: Visit): unknown;
}

interface Rules {
  /** A right that the caller must have somewhere on the site. */
  readonly capability?: string;
  /** Answered even while the account waits for something: a new password, the policy. */
  readonly always?: true;
  /** For functions that not every site has. */
  readonly isOffered?: (world: World) => boolean;
}

const functions = new Map<string, SiteFunction>();

function add(definition: SiteFunction): void {
  if (functions.has(definition.name)) throw new Error(`${definition.name} is defined twice`);
  functions.set(definition.name, definition);
}

/** A function for people who are signed in. */
export function define<S extends Shape>(
  name: string,
  shape: S,
  answer: (args: Values<S>, call: Call) => unknown,
  rules: Rules = {},
): void {
  const schema = record(shape);
  add({
    name,
    access: 'signedIn',
    isOffered: rules.isOffered,
    run(args, visit) {
      const { person } = visit;
      if (!person) {
        throw new SiteError('servicerequireslogin', 'The web service is only available for users who are signed in');
      }
      if (!rules.always) visit.world.accounts.checkReady(person);
      if (rules.capability && !visit.world.rights.has(person, rules.capability)) {
        throw missingCapability(rules.capability);
      }
      return answer(schema.read(args, ''), { ...visit, person });
    },
  });
}

/** A function that also answers people who aren't signed in, by the AJAX address. */
export function defineOpen<S extends Shape>(
  name: string,
  shape: S,
  answer: (args: Values<S>, visit: Visit) => unknown,
): void {
  const schema = record(shape);
  add({ name, access: 'anyone', run: (args, visit) => answer(schema.read(args, ''), visit) });
}

export function findFunction(name: string): SiteFunction | undefined {
  return functions.get(name);
}

function checkEmoji(world: World, args: unknown): void {
  if (!world.settings.storesEmoji && /\\ud[89ab]|[\u{10000}-\u{10ffff}]/u.test(JSON.stringify(args))) {
    throw new SiteError('dmlwriteexception', 'Error writing to database', { exception: 'dml_write_exception' });
  }
}

/** Calls one function; the same road for plain calls and for those of a batch. */
export async function callFunction(visit: Visit, path: string, name: string, args: unknown): Promise<unknown> {
  const { world, token } = visit;
  world.faults.checkRefusal(path, name);
  const found = findFunction(name.startsWith(PREFIX) ? name.slice(PREFIX.length) : name);
  if (!found || (token ? !offered(world, token).includes(name) : world.settings.withoutFunctions.includes(name))) {
    throw missingFunction(name);
  }
  checkEmoji(world, args);
  return (await found.run(args, visit)) ?? null;
}

const PREFIX = 'local_mobile_';

/** Names of the functions that a token may call: they depend on the service it was made for. */
export function offered(world: World, token: string): string[] {
  const { withoutFunctions, prefixedFunctions } = world.settings;
  const names = [...functions.values()]
    .filter(({ name, isOffered }) => !withoutFunctions.includes(name) && (isOffered?.(world) ?? true))
    .map(({ name }) => name)
    .sort();
  if (world.accounts.serviceOf(token) !== EXTENSION_SERVICE) return names;
  return names.map((name) => (prefixedFunctions.includes(name) ? PREFIX + name : name));
}

function missingFunction(name: string): SiteError {
  return new SiteError('invalidrecord', "Can't find data record in database table external_functions.", {
    exception: 'dml_missing_record_exception',
    debuginfo: name,
  });
}
