/*
 * Answers messaging calls that know only a sender and a receiver, from the same conversation state
 * that messages.ts works on. Conversations of two people are flattened into single messages with a
 * receiver, which then serve listing and marking as read. Contacts, blocks and the unread count
 * come straight from the shared state. Reading marks and blocked pairs set here are therefore seen
 * by the functions in messages.ts, and the other way round.
 */
import { conversations } from '../conversations.ts';
import type { Conversation, Message } from '../conversations.ts';
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, oneOf, optional, text } from '../schema.ts';
import { fullName } from '../school/people.ts';
import type { Person } from '../school/people.ts';
import { known, own, paging, part } from './messages.ts';
import { personRecord } from './people.ts';

// Messages as sites know them that have no conversations: from one person to another.

interface Exchange {
  readonly conversation: Conversation;
  readonly message: Message;
  /**
   * Worked out from the members of the conversation: the one who is not message.from.
   */
  readonly to: number;
}

/**
 * Takes the messages the caller can see in conversations with two members. With members 4 and 9, a
 * message from 4 gets 9 as its receiver, whichever of them is calling.
 */
function exchanges(call: Call): Exchange[] {
  const state = conversations(call.world);
  return state
    .of(call.person)
    .filter(({ members }) => members.length === 2)
    .flatMap((conversation) =>
      state.seen(conversation, call.person).map((message) => ({
        conversation,
        message,
        to: conversation.members.find((id) => id !== message.from)!,
      })),
    );
}

define(
  'core_message_get_messages',
  {
    useridto: int,
    useridfrom: optional(int, 0),
    type: optional(oneOf('both', 'conversations', 'notifications'), 'both'),
    read: optional(bool, true),
    newestfirst: optional(bool, true),
    ...paging,
  },
  ({ useridto, useridfrom, type, read, newestfirst, ...page }, call) => {
    const me = call.person.id;
    // One end has to be the caller, and zero for the other means anybody: useridto 0 with the
    // caller as useridfrom covers what they sent to everyone.
    if (useridto !== me && useridfrom !== me) {
      throw new SiteError('accessdenied', 'You can’t see the messages of other people');
    }
    const state = conversations(call.world);
    const name = (id: number) => (id ? fullName(known(call, id)) : '');
    // The read filter asks about the receiver, not the caller, so a message the caller sent is
    // picked by whether the other person has read it. Messages of equal time are ordered by id.
    const found = exchanges(call)
      .filter(({ message, to }) => (!useridto || to === useridto) && (!useridfrom || message.from === useridfrom))
      .filter(({ conversation, message, to }) => state.hasRead(conversation, to, message) === read)
      .filter(() => type !== 'notifications')
      .sort((a, b) => (newestfirst ? -1 : 1) * (a.message.time - b.message.time || a.message.id - b.message.id));
    return {
      messages: part(found, page).map(({ message, to }) => ({
        id: message.id,
        useridfrom: message.from,
        useridto: to,
        subject: '',
        text: message.text,
        fullmessage: message.text,
        fullmessagehtml: message.text,
        smallmessage: message.text,
        notification: 0,
        timecreated: message.time,
        timeread: read ? message.time : 0,
        userfromfullname: name(message.from),
        usertofullname: name(to),
      })),
      warnings: [],
    };
  },
);

/**
 * Two people may have no conversation yet, which counts as nothing unread.
 */
function contactRecord(call: Call, person: Person) {
  const state = conversations(call.world);
  const conversation = state.between(call.person.id, person.id);
  return { ...personRecord(call, person), unread: conversation ? state.unread(conversation, call.person) : 0 };
}

define('core_message_get_contacts', {}, (_, call) => {
  const state = conversations(call.world);
  const { accounts } = call.world;
  const contacts = accounts.people.filter(({ id, deleted }) => !deleted && state.areContacts(call.person.id, id));
  // A lastaccess 299 before now still counts as online, 300 does not.
  const isOnline = ({ lastaccess }: Person) => call.world.now() - lastaccess < 300;
  const strangers = state
    .of(call.person)
    .filter(({ members }) => members.length === 2)
    .map(({ members }) => accounts.byId(members.find((id) => id !== call.person.id)!)!)
    .filter((person) => !contacts.includes(person));
  const records = (people: readonly Person[]) => people.map((person) => contactRecord(call, person));
  return {
    online: records(contacts.filter(isOnline)),
    offline: records(contacts.filter((person) => !isOnline(person))),
    strangers: records(strangers),
  };
});

define('core_message_get_blocked_users', { userid: int }, ({ userid }, call) => {
  own(call, userid);
  const { blocked } = conversations(call.world);
  // The blocker's id comes first in a pair, so people who blocked the caller don't match.
  const people = call.world.accounts.people.filter(({ id }) => blocked.has(`${call.person.id} ${id}`));
  return { users: people.map((person) => personRecord(call, person)), warnings: [] };
});

define(
  'core_message_search_contacts',
  { searchtext: text, onlymycourses: optional(bool, false) },
  ({ searchtext }, call) =>
    call.world.accounts.people
      .filter((person) => person !== call.person && !person.deleted && person.confirmed)
      .filter((person) => fullName(person).toLowerCase().includes(searchtext.toLowerCase()))
      .map((person) => personRecord(call, person)),
);

define('core_message_mark_message_read', { messageid: int, timeread: optional(int, 0) }, ({ messageid }, call) => {
  // Only the receiver can mark a message, so the sender gets the same error as for an unknown id.
  const found = exchanges(call).find(({ message, to }) => message.id === messageid && to === call.person.id);
  if (!found) throw new SiteError('invalidrecord', 'There is no such message');
  const { read } = found.conversation;
  // The mark is the highest id read, so it must not move back: with the mark at 12, marking
  // message 7 leaves 12.
  read.set(call.person.id, Math.max(read.get(call.person.id) ?? 0, messageid));
  return { messageid, warnings: [] };
});

for (const block of [true, false]) {
  define(`core_message_${block ? 'block' : 'unblock'}_contacts`, { userids: list(int) }, ({ userids }, call) => {
    const { blocked } = conversations(call.world);
    for (const id of userids) {
      // The pair has to be spelt exactly as the lookups spell it, with the caller first and one
      // space.
      const pair = `${call.person.id} ${known(call, id).id}`;
      if (block) blocked.add(pair);
      else blocked.delete(pair);
    }
    return [];
  });
}

define('core_message_get_unread_conversations_count', { useridto: int }, ({ useridto }, call) => {
  own(call, useridto);
  const state = conversations(call.world);
  // Three unread messages in one conversation add one to the result.
  return state.of(call.person).filter((one) => state.unread(one, call.person) > 0).length;
});
