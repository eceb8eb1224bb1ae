import { define } from '../registry.ts';
import { int, list, optional, record, text } from '../schema.ts';
import type { Person } from '../school/people.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';

const allPreferences = memory(() => new Map<number, Map<string, string>>());

/** What a person has chosen, by name. */
export function preferences(world: World, person: Person): Map<string, string> {
  const all = allPreferences(world);
  let own = all.get(person.id);
  if (!own) all.set(person.id, (own = new Map()));
  return own;
}

define(
  'core_user_agree_site_policy',
  {},
  (_, { world, person }) => {
    const warning = (warningcode: string, message: string) => ({
      status: false,
      warnings: [{ item: 'user', itemid: person.id, warningcode, message }],
    });
    if (!world.settings.config.sitepolicy) {
      return warning('nositepolicy', 'The site does not have a site policy configured.');
    }
    if (person.policyAgreed) return warning('alreadyagreed', 'The user already agreed the site policy.');
    person.policyAgreed = true;
    return { status: true, warnings: [] };
  },
  { always: true },
);

define(
  'core_user_get_user_preferences',
  { name: optional(text, ''), userid: optional(int, 0) },
  ({ name, userid }, { world, person }) => {
    const own = preferences(world, world.accountSeenBy(person, userid));
    const names = name ? [name] : [...own.keys()];
    return { preferences: names.map((one) => ({ name: one, value: own.get(one) ?? null })), warnings: [] };
  },
);

define(
  'core_user_update_user_preferences',
  {
    userid: optional(int, 0),
    emailstop: optional(int),
    preferences: optional(list(record({ type: text, value: optional(text) })), []),
  },
  ({ userid, emailstop, preferences: given }, { world, person }) => {
    const own = preferences(world, world.accountSeenBy(person, userid));
    if (emailstop !== undefined) own.set('emailstop', String(emailstop));
    for (const { type, value } of given) {
      if (value === undefined) own.delete(type);
      else own.set(type, value);
    }
    return null;
  },
);
