/*
 * Runs the rooms of the chat activity: entering, seeing who is there, reading and sending lines,
 * and looking up past sessions. A login hands out a key, and the functions for a room in use pass
 * it to presenceOf, which first drops the silent and then renews the caller's lastSeen. Lines and
 * presences live together in the state that rooms keeps for a world. No session is stored there;
 * sessionsIn works them out from the gaps between lines when they are asked for.
 */
import { defineByCourses, defineView } from '../activities.ts';
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, optional, text } from '../schema.ts';
import type { Activity } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import { talksOf } from '../school/talks.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';
import { pictureUrl } from './webservice.ts';

interface Line {
  readonly id: number;
  readonly authorId: number;
  /**
   * 0 when the line belongs to no group.
   */
  readonly groupId: number;
  readonly system: boolean;
  readonly message: string;
  readonly time: number;
}

/** Somebody who is in a room. */
interface Presence {
  readonly key: string;
  readonly chat: Activity;
  readonly personId: number;
  readonly groupId: number;
  lastSeen: number;
}

/** Who says nothing and asks for nothing for so long has left, in seconds. */
const SILENCE = 60;
/** What was said earlier belongs to a session of the past, in seconds. */
const SESSION_GAP = 300;
/** With less people a session counts as incomplete. */
const COMPLETE = 2;

const rooms = memory((world) => {
  const lines = new Map<number, Line[]>();
  let id = 0;
  for (const chat of world.school.allOf('chat')) {
    const { groups } = world.school.course(chat.courseId);
    // A talk names its group by its place in the course's groups, and the line keeps that group's
    // id. Times count back from the birth of the world: the third line of a talk 2 hours ago gets
    // birth - 7200 + 20. The ids run on across the chats, and lastLine continues from them, so new
    // lines don't reuse one.
    const own = talksOf(chat.settings.talks).flatMap((talk) =>
      talk.lines.map(([authorId, message], index) => ({
        id: ++id,
        authorId,
        groupId: talk.group === undefined ? 0 : groups[talk.group].id,
        system: message === 'enter' || message === 'exit',
        message,
        time: Math.floor(world.birth - talk.ago * 3600) + index * 10,
      })),
    );
    lines.set(chat.id, own);
  }
  return { lines, present: [] as Presence[], lastLine: id, lastKey: 0 };
});

/**
 * New lines go to the end with the current time, because sessionsIn compares a line only with the
 * one before it.
 */
function say(world: World, { chat, personId, groupId }: Presence, message: string, system = false): void {
  const state = rooms(world);
  const line = { id: ++state.lastLine, authorId: personId, groupId, system, message, time: world.now() };
  state.lines.get(chat.id)!.push(line);
}

/**
 * The presence must still be in the list. Otherwise indexOf gives -1 and splice takes out the last
 * person instead.
 */
function leave(world: World, presence: Presence): void {
  const { present } = rooms(world);
  present.splice(present.indexOf(presence), 1);
  say(world, presence, 'exit', true);
}

function forgetSilent(world: World): void {
  // Loops over a copy, since leave takes entries out of the list itself. After exactly 60 seconds
  // a person is still present, after 61 not. The 'exit' line bears the time of this sweep, not of
  // the last sign of life.
  for (const one of [...rooms(world).present]) {
    if (world.now() - one.lastSeen > SILENCE) leave(world, one);
  }
}

/** The caller's place in a room, for who is still there. */
function presenceOf({ world, person }: Call, key: string): Presence {
  // The sweep comes before the search, so a caller who was silent for too long loses their own
  // place too and has to log in again.
  forgetSilent(world);
  const found = rooms(world).present.find((one) => one.key === key && one.personId === person.id);
  if (!found) throw new SiteError('notlogged', 'You are not in this chat room');
  world.school.open(person, found.chat.id);
  found.lastSeen = world.now();
  return found;
}

function openChat({ world, person }: Call, instance: number): Activity {
  return world.school.openInstance(person, 'chat', instance);
}

/**
 * Leaves out the system flag, because the two callers send it under different names, system and
 * issystem.
 */
function recordOf(call: Call, { id, authorId, message, time }: Line) {
  return { id, userid: authorId, message: show(call, message), timestamp: time };
}

defineByCourses('mod_chat_get_chats_by_courses', 'chat', 'chats', (_call, { settings }) => ({
  chattime: settings.next ?? 0,
  schedule: settings.next ? 1 : 0,
}));

defineView('mod_chat_view_chat', 'chat', 'chatid');

define('mod_chat_login_user', { chatid: int, groupid: optional(int, 0) }, ({ chatid, groupid }, call) => {
  const { world, person } = call;
  const chat = openChat(call, chatid);
  // Must run before the search for an earlier presence, so that somebody who fell silent enters
  // anew, with an 'exit' and an 'enter' line.
  forgetSilent(world);
  const state = rooms(world);
  const { groups } = world.school.course(chat.courseId);
  // Used only if the request names no group: with groupid 0, a member of group 7 lands in 7 if the
  // chat has a group mode, and in 0 if not.
  const own = chat.groupMode ? groups.find(({ members }) => members.has(person.id))?.id : undefined;
  const before = state.present.findIndex((one) => one.chat === chat && one.personId === person.id);
  const presence: Presence = {
    key: `room-${++state.lastKey}-${person.id}`,
    chat,
    personId: person.id,
    groupId: groupid || own || 0,
    lastSeen: world.now(),
  };
  // A second login swaps the presence in place: the old key stops working, and the room hears no
  // second 'enter'.
  if (before >= 0) {
    state.present.splice(before, 1, presence);
  } else {
    state.present.push(presence);
    say(world, presence, 'enter', true);
  }
  return { chatsid: presence.key, warnings: [] };
});

define('mod_chat_get_chat_users', { chatsid: text }, ({ chatsid }, call) => {
  const { chat, groupId } = presenceOf(call, chatsid);
  const here = rooms(call.world).present.filter((one) => one.chat === chat && one.groupId === groupId);
  return {
    users: here.map(({ personId }) => {
      const person = call.world.accounts.byId(personId)!;
      return { id: personId, fullname: fullName(person), profileimageurl: pictureUrl(call, person) };
    }),
    warnings: [],
  };
});

define(
  'mod_chat_get_chat_latest_messages',
  { chatsid: text, chatlasttime: optional(int, 0) },
  ({ chatsid, chatlasttime }, call) => {
    const { chat, groupId } = presenceOf(call, chatsid);
    const lines = rooms(call.world)
      .lines.get(chat.id)!
      .filter((line) => line.groupId === groupId);
    // Only the running session is sent. As an 'enter' line is said at login, the first to come
    // back after a long gap starts a new session and doesn't get the earlier talk. Without lines
    // the list is empty.
    const session = sessionsIn(lines).at(-1) ?? [];
    return {
      messages: session
        .filter(({ time }) => time > chatlasttime)
        .map((line) => ({ ...recordOf(call, line), system: line.system })),
      chatnewlasttime: call.world.now(),
      warnings: [],
    };
  },
);

define(
  'mod_chat_send_chat_message',
  { chatsid: text, messagetext: text, beepid: optional(text, '') },
  ({ chatsid, messagetext, beepid }, call) => {
    const presence = presenceOf(call, chatsid);
    // A beep goes to 'all' or to the id of an account and takes the place of the text, which is
    // then neither checked nor kept.
    if (beepid) {
      if (beepid !== 'all' && !call.world.accounts.byId(Number(beepid))) {
        throw new SiteError('invaliduser', 'Invalid user');
      }
      say(call.world, presence, `beep ${beepid}`);
    } else {
      if (!messagetext.trim()) throw new SiteError('emptymessage', 'The message is empty');
      // The ampersand has to be replaced first: 'a<b' becomes 'a&lt;b', while the other order
      // would turn it into 'a&amp;lt;b'.
      say(call.world, presence, messagetext.replaceAll('&', '&amp;').replaceAll('<', '&lt;'));
    }
    // say has just counted lastLine up, so this is the id of the new line.
    return { messageid: rooms(call.world).lastLine, warnings: [] };
  },
);

// Past sessions

/** Where nobody said anything for a while, a session has ended. */
function sessionsIn(lines: readonly Line[]): Line[][] {
  // Expects the lines in order of time. Times 0, 10, 310 and 611 give two sessions: 310 is 300
  // after 10 and still belongs to the first, 611 is 301 later and opens the second.
  const sessions: Line[][] = [];
  for (const line of lines) {
    const last = sessions.at(-1)?.at(-1);
    if (last && line.time - last.time <= SESSION_GAP) sessions.at(-1)!.push(line);
    else sessions.push([line]);
  }
  return sessions;
}

function linesFor(call: Call, chat: Activity, groupId: number): Line[] {
  const { world, person } = call;
  const course = world.school.course(chat.courseId);
  const group = course.groups.find(({ id }) => id === groupId);
  // In group mode 1 only members of the group and teachers get through. Group 0 or an unknown one
  // finds no group, which leaves just the teachers.
  if (chat.groupMode === 1 && !group?.members.has(person.id) && !world.school.teaches(person, course)) {
    throw new SiteError('notingroup', 'Sorry, but you need to be part of the group to see this.');
  }
  // Group 0 asks for the lines of the whole chat, whatever their group.
  return rooms(world)
    .lines.get(chat.id)!
    .filter((line) => !groupId || line.groupId === groupId);
}

define(
  'mod_chat_get_sessions',
  { chatid: int, groupid: optional(int, 0), showall: optional(bool, false) },
  ({ chatid, groupid, showall }, call) => {
    const sessions = sessionsIn(linesFor(call, openChat(call, chatid), groupid)).map((lines) => {
      const said = lines.filter(({ system }) => !system);
      // Starts with everybody who has a line, system lines included, so a person who only entered
      // is listed with 0 messages. If one person says three things and another just enters, the
      // counts are 3 and 0, and with one speaker the session is incomplete.
      const counts = new Map(lines.map(({ authorId }) => [authorId, 0]));
      said.forEach(({ authorId }) => counts.set(authorId, counts.get(authorId)! + 1));
      return {
        sessionstart: lines[0].time,
        sessionend: lines.at(-1)!.time,
        sessionusers: [...counts].map(([userid, messagecount]) => ({ userid, messagecount })),
        iscomplete: new Set(said.map(({ authorId }) => authorId)).size >= COMPLETE,
      };
    });
    // Latest session first.
    return { sessions: sessions.filter(({ iscomplete }) => iscomplete || showall).reverse(), warnings: [] };
  },
);

// Both ends are included, as get_sessions reports the times of the first and last line themselves.
define(
  'mod_chat_get_session_messages',
  { chatid: int, sessionstart: int, sessionend: int, groupid: optional(int, 0) },
  ({ chatid, sessionstart, sessionend, groupid }, call) => ({
    messages: linesFor(call, openChat(call, chatid), groupid)
      .filter(({ time }) => time >= sessionstart && time <= sessionend)
      .map((line) => ({ ...recordOf(call, line), issystem: line.system })),
    warnings: [],
  }),
);
