/*
 * Turns the JSON sent to the control address into changes of a world and replies with what tests
 * can read back. `answerControl` parses the command and swaps the world if asked, then `carryOut`
 * applies the members in a fixed order, whatever their order in the JSON. Course changes go
 * through `teach`, and the commands of areas come after it. An error ends the work with status
 * 400, and steps already done stay done.
 */
import { carryOutCommands, checkNames, namesOfCommands } from './commands-of-areas.ts';
import { FAULT_KINDS } from './commands.ts';
import type { Command } from './commands.ts';
import { SiteError } from './errors.ts';
import { json } from './http.ts';
import type { Reply, SiteRequest } from './http.ts';
import type { Person } from './school/people.ts';
import type { World } from './world.ts';

/**
 * A new member of `Command` must be named here as well, or `checkNames` refuses it.
 */
const COMMANDS = [
  'reset',
  'settings',
  'faults',
  'clearFaults',
  'clearRequests',
  'expireTokens',
  'removeTokens',
  'person',
  'changeFile',
  'removeFile',
  'activity',
  'section',
  'enrolment',
  'advance',
];

/**
 * These can be missing from the settings object, so its keys alone would not make them known. Only
 * these can be taken away with null.
 */
const OPTIONAL_SETTINGS = ['extension', 'www', 'ownAddress', 'movedTo'] as const;

function carryOut(world: World, command: Command): void {
  checkNames(command, [...COMMANDS, ...namesOfCommands()], 'command');
  const { accounts, faults } = world;
  if (command.settings) {
    checkNames(command.settings, [...Object.keys(world.settings), ...OPTIONAL_SETTINGS], 'setting');
    // Taken out of the rest because they are merged name by name: giving one feature leaves the
    // others as they are.
    const { config, features, ...rest } = command.settings;
    Object.assign(world.settings, rest);
    // The assignment above has copied the null, so the member is deleted afterwards.
    for (const name of OPTIONAL_SETTINGS) if (rest[name] === null) delete world.settings[name];
    Object.assign(world.settings.config, config);
    Object.assign(world.settings.features, features);
  }
  // Happens before new faults are added, so a command with both replaces the queue.
  if (command.clearFaults) faults.waiting.length = 0;
  for (const fault of command.faults ?? []) {
    if (!FAULT_KINDS.includes(fault.kind)) {
      throw new SiteError('unknowncommand', `Unknown kind of fault. Known: ${FAULT_KINDS.join(', ')}`);
    }
    // A copy, because `skip` and `times` of a fault can change.
    faults.waiting.push({ ...fault });
  }
  if (command.clearRequests) world.requests.length = 0;
  const named = (username: string) => {
    const person = accounts.find(username);
    if (!person) throw new SiteError('unknowncommand', `Nobody here is called ${username}`);
    return person;
  };
  // Expiring comes before removing: a token hit by both ends up as gone.
  for (const [whose, state] of [
    [command.expireTokens, 'expired'],
    [command.removeTokens, 'gone'],
  ] as const) {
    if (whose) accounts.endTokens(state, whose === true ? undefined : named(whose));
  }
  if (command.person) {
    const person = named(command.person.username);
    checkNames(command.person, Object.keys(person), 'field of an account');
    Object.assign(person, command.person);
  }
  if (command.changeFile) world.files.change(decodeURIComponent(command.changeFile));
  if (command.removeFile) world.files.remove(world.files.find(decodeURIComponent(command.removeFile)));
  teach(world, command, named);
  carryOutCommands(world, command, named);
  // Comes last, so what the same command did before is dated before the jump.
  world.ahead += command.advance ?? 0;
}

/** What a teacher changes while others have the course on their devices. */
function teach(world: World, command: Command, named: (username: string) => Person): void {
  const { school } = world;
  const { activity, section, enrolment } = command;
  if (activity) {
    checkNames(
      activity,
      ['id', 'deleted', 'name', 'visible', 'onCoursePage', 'restriction', 'section', 'settings'],
      'field of an activity',
    );
    school.changeActivity(activity);
  }
  if (section) {
    checkNames(section, ['id', 'deleted', 'name', 'visible', 'restriction'], 'field of a section');
    school.changeSection(section);
  }
  if (enrolment) {
    const { members } = school.course(enrolment.course);
    const { id } = named(enrolment.username);
    // The whole record is replaced, so a change of role also starts `since` again.
    if (enrolment.role) members.set(id, { role: enrolment.role, since: world.now() });
    else members.delete(id);
  }
}

/** Answers the control address. `renew` puts a new world in the place of this one. */
export function answerControl(world: World, request: SiteRequest, renew: () => World): Reply {
  try {
    let current = world;
    if (request.method === 'POST') {
      const command = JSON.parse(request.body.toString() || '{}') as Command;
      // Must come before `carryOut`, so that the rest of the command and the reply concern the new
      // world.
      if (command.reset) current = renew();
      carryOut(current, command);
    }
    return json({
      settings: current.settings,
      faults: current.faults.waiting,
      requests: current.requests,
      mails: current.accounts.mails,
      launches: current.launches,
    });
  } catch (error) {
    return json({ error: error instanceof Error ? error.message : String(error) }, 400);
  }
}
