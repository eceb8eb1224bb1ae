import { SiteError } from './errors.ts';
import type { Person } from './school/people.ts';
import type { World } from './world.ts';

/** Carries out a command of an area. `named` finds an account by its user name. */
type CarryOut = (world: World, given: never, named: (username: string) => Person) => void;

const commands = new Map<string, { fields?: readonly string[]; carryOut: CarryOut }>();

/**
 * Lets tests tell an area what happens on the site meanwhile.
 *
 * @param name The member of the control address's JSON.
 * @param fields The members that its record can have; absent when it isn't a record.
 */
export function defineCommand<Given>(
  name: string,
  fields: readonly (keyof Given & string)[] | undefined,
  carryOut: (world: World, given: Given, named: (username: string) => Person) => void,
): void {
  if (commands.has(name)) throw new Error(`The command "${name}" is defined twice`);
  commands.set(name, { fields, carryOut });
}

export function namesOfCommands(): string[] {
  return [...commands.keys()];
}

export function checkNames(given: object, known: readonly string[], what: string): void {
  const unknown = Object.keys(given).filter((name) => !known.includes(name));
  if (unknown.length) {
    throw new SiteError('unknowncommand', `Unknown ${what}: ${unknown.join(', ')}. Known: ${known.join(', ')}`);
  }
}

/** Those that are given, in the order of their definition. */
export function carryOutCommands(
  world: World,
  given: Readonly<Record<string, unknown>>,
  named: (username: string) => Person,
): void {
  for (const [name, { fields, carryOut }] of commands) {
    const own = given[name];
    if (own !== undefined) {
      if (fields) checkNames(own as object, fields, `field of "${name}"`);
      carryOut(world, own as never, named);
    }
  }
}
