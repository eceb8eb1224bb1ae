/*
 * Answers the messaging functions: conversations, sending, reading marks, blocks, contact
 * requests, contacts and search. A handler typically checks with own that the named user is the
 * caller, takes the world's state from conversations, filters or changes it, and shapes the answer
 * through memberRecord, messageRecord or conversationRecord. Blocks and requests are sets of
 * strings with two ids and a space between, where the acting person comes first. Reading is kept
 * as one message id per person in each conversation. Functions registered through defineNewer
 * depend on the groupMessaging setting; those registered with plain define do not.
 */
import { conversations, GROUP, INDIVIDUAL, SELF } from '../conversations.ts';
import type { Conversation, Message } from '../conversations.ts';
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, optional, record, text } from '../schema.ts';
import { fullName } from '../school/people.ts';
import type { Person } from '../school/people.ts';
import { notify } from './notifications.ts';
import { personRecord } from './people.ts';

/** What came with conversations of several people. */
const defineNewer: typeof define = (name, shape, answer) =>
  define(name, shape, answer, { isOffered: ({ settings }) => settings.groupMessaging });

/**
 * Turns an id into a person. A deleted account throws just as an unknown id does, so handlers can
 * use the result without a check of their own.
 */
export function known({ world }: Call, id: number): Person {
  const person = world.accounts.byId(id);
  if (!person || person.deleted) throw new SiteError('invaliduser', 'Invalid user');
  return person;
}

/** These functions name whose messages are meant; here everybody sees only their own. */
export function own({ person }: Call, id: number): void {
  // Zero passes, so functions whose userid defaults to 0 can be called without it and mean the
  // caller.
  if (id && id !== person.id) throw new SiteError('accessdenied', 'You can’t see the messages of other people');
}

/** What a caller can ask to know about people. */
interface About {
  readonly includecontactrequests?: boolean;
  readonly includeprivacyinfo?: boolean;
}

/**
 * Describes a person as the caller sees them. canmessage and requirescontact stay null unless
 * privacy information was asked for, so null there means not looked up rather than no.
 */
function memberRecord(call: Call, person: Person, about: About = {}) {
  const state = conversations(call.world);
  const me = call.person.id;
  // Requests are matched in both directions, and a stored pair "5 8" becomes userid 5 and
  // requesteduserid 8. When they aren't asked for, the spread value is false or undefined and adds
  // no contactrequests field at all.
  return {
    ...personRecord(call, person),
    profileurl: `${call.root}/user/profile.php?id=${person.id}`,
    isonline: call.world.now() - person.lastaccess < 300,
    showonlinestatus: true,
    isblocked: state.blocked.has(`${me} ${person.id}`),
    iscontact: state.areContacts(me, person.id),
    isdeleted: person.deleted,
    canmessage: about.includeprivacyinfo ? state.mayWrite(call.person, person) : null,
    canmessageevenifblocked: call.person.manager,
    requirescontact: about.includeprivacyinfo ? state.privacy(person) === 1 : null,
    ...(about.includecontactrequests && {
      contactrequests: [...state.requests]
        .map((pair) => pair.split(' ').map(Number))
        .filter((pair) => pair.includes(me) && pair.includes(person.id))
        .map(([userid, requesteduserid]) => ({ id: userid, userid, requesteduserid, timecreated: 0 })),
    }),
  };
}

function messageRecord({ id, from, text: html, time }: Message) {
  return { id, useridfrom: from, text: html, timecreated: time };
}

/**
 * For both limits 0 means no limit.
 */
interface Details extends About {
  readonly memberlimit: number;
  readonly messagelimit: number;
}

/** As one of a list, or alone with as many members and messages as asked for. */
function conversationRecord(call: Call, conversation: Conversation, details?: Details) {
  const state = conversations(call.world);
  const me = call.person;
  // The newest message is last here. That order gives the author below, and is reversed for the
  // answer so that a limit keeps the newest messages.
  const seen = state.seen(conversation, me);
  const isGroup = conversation.type === GROUP;
  // The caller is left out of the members, except in a self conversation, which would otherwise
  // show nobody. membercount still counts everyone.
  const others = conversation.type === SELF ? [me.id] : conversation.members.filter((id) => id !== me.id);
  // Undefined when the caller sees no messages. In a list, a group whose last message is the
  // caller's own shows no members, since others has already dropped the caller.
  const author = seen.at(-1)?.from;
  // A list has only the author of a group's last message.
  const members = details || !isGroup ? others : others.filter((id) => id === author);
  // A limit of 0 turns into undefined, and slice then runs to the end. Without details this gives
  // all the chosen members but just one message, the newest.
  const first = <T>(items: readonly T[], limit: number) => items.slice(0, limit || undefined);
  return {
    id: conversation.id,
    name: isGroup ? conversation.name : null,
    subname: isGroup ? 'Life between the tides' : null,
    imageurl: isGroup ? `${call.root}/theme/image.php/harbour/core/1/g/g1` : null,
    type: conversation.type,
    membercount: conversation.members.length,
    ismuted: conversation.mutedBy.has(me.id),
    isfavourite: conversation.favouriteOf.has(me.id),
    isread: !state.unread(conversation, me),
    unreadcount: state.unread(conversation, me) || null,
    members: first(members, details?.memberlimit ?? 0).map((id) => memberRecord(call, known(call, id), details)),
    messages: first(seen.toReversed(), details?.messagelimit ?? 1).map(messageRecord),
    candeletemessagesforallusers: me.manager,
  };
}

/**
 * Spread into the shapes of paged functions, so it has to stand before the calls below that use it
 * while the module loads.
 */
export const paging = { limitfrom: optional(int, 0), limitnum: optional(int, 0) };

/**
 * limitfrom is the number of items to skip, and limitnum 0 means all that follow. With limitfrom
 * 20 and limitnum 10 the slice runs from 20 up to 30, so at most ten items come back; a start past
 * the end gives an empty array.
 */
export function part<T>(items: readonly T[], { limitfrom, limitnum }: { limitfrom: number; limitnum: number }): T[] {
  return items.slice(limitfrom, limitnum ? limitfrom + limitnum : undefined);
}

defineNewer(
  'core_message_get_conversations',
  { userid: int, ...paging, type: optional(int), favourites: optional(bool), mergeself: optional(bool, false) },
  ({ userid, type, favourites, mergeself, ...page }, call) => {
    own(call, userid);
    const state = conversations(call.world);
    // Conversations without a visible message have to go first, because the sort reads the time of
    // the last visible one in each. Leaving favourites out keeps both kinds, while false keeps
    // only those that aren't favourites. With mergeself, asking for INDIVIDUAL brings in SELF too.
    const found = state
      .of(call.person)
      .filter((one) => state.seen(one, call.person).length)
      .filter((one) => !type || one.type === type || (mergeself && type === INDIVIDUAL && one.type === SELF))
      .filter((one) => favourites === undefined || one.favouriteOf.has(call.person.id) === favourites)
      .sort((a, b) => state.seen(b, call.person).at(-1)!.time - state.seen(a, call.person).at(-1)!.time);
    // Paging comes after filtering and sorting, so a page is cut from the final order.
    return { conversations: part(found, page).map((one) => conversationRecord(call, one)) };
  },
);

/**
 * Favourites are counted apart from the types, so no conversation counts twice: of three
 * individual conversations with one favourite, favourites is 1 and INDIVIDUAL is 2.
 */
function count(call: Call, wanted: (conversation: Conversation) => boolean) {
  const found = conversations(call.world).of(call.person).filter(wanted);
  const isFavourite = (one: Conversation) => one.favouriteOf.has(call.person.id);
  const ofType = (type: number) => found.filter((one) => one.type === type && !isFavourite(one)).length;
  return {
    favourites: found.filter(isFavourite).length,
    types: { [INDIVIDUAL]: ofType(INDIVIDUAL), [GROUP]: ofType(GROUP), [SELF]: ofType(SELF) },
  };
}

defineNewer('core_message_get_conversation_counts', { userid: optional(int, 0) }, ({ userid }, call) => {
  own(call, userid);
  return count(call, (one) => conversations(call.world).seen(one, call.person).length > 0);
});

defineNewer('core_message_get_unread_conversation_counts', { userid: optional(int, 0) }, ({ userid }, call) => {
  own(call, userid);
  // This counts conversations with something unread, not the unread messages in them.
  return count(call, (one) => conversations(call.world).unread(one, call.person) > 0);
});

/**
 * The two flags are required here, while the member functions below default them to false. Leaving
 * messagelimit out gives up to 100 messages, but sending 0 gives all of them.
 */
const details = {
  includecontactrequests: bool,
  includeprivacyinfo: bool,
  memberlimit: optional(int, 0),
  messagelimit: optional(int, 100),
};

defineNewer(
  'core_message_get_conversation',
  { userid: int, conversationid: int, ...details },
  ({ userid, conversationid, ...wanted }, call) => {
    own(call, userid);
    return conversationRecord(call, conversations(call.world).open(call.person, conversationid), wanted);
  },
);

defineNewer(
  'core_message_get_conversation_between_users',
  { userid: int, otheruserid: int, ...details },
  ({ userid, otheruserid, ...wanted }, call) => {
    own(call, userid);
    // Only looks for a conversation and creates none, so two people who never wrote to each other
    // end in the error below.
    const conversation = conversations(call.world).between(userid, known(call, otheruserid).id);
    if (!conversation) throw new SiteError('errorconversationdoesnotexist', 'Conversation does not exist');
    return conversationRecord(call, conversation, wanted);
  },
);

/** Everybody can write to themselves, also before the first message. */
defineNewer(
  'core_message_get_self_conversation',
  { userid: int, messagelimit: optional(int, 100) },
  ({ userid, messagelimit }, call) => {
    own(call, userid);
    const conversation = conversations(call.world).betweenOrNew(userid, userid);
    return conversationRecord(call, conversation, { memberlimit: 0, messagelimit });
  },
);

defineNewer(
  'core_message_get_member_info',
  {
    referenceuserid: int,
    userids: list(int),
    includecontactrequests: optional(bool, false),
    includeprivacyinfo: optional(bool, false),
  },
  ({ referenceuserid, userids, ...about }, call) => {
    own(call, referenceuserid);
    // One unknown or deleted id fails the whole call, because known throws inside the map.
    return userids.map((id) => memberRecord(call, known(call, id), about));
  },
);

defineNewer(
  'core_message_get_conversation_members',
  {
    userid: int,
    conversationid: int,
    includecontactrequests: optional(bool, false),
    includeprivacyinfo: optional(bool, false),
    ...paging,
  },
  ({ userid, conversationid, limitfrom, limitnum, ...about }, call) => {
    own(call, userid);
    const { members } = conversations(call.world).open(call.person, conversationid);
    // The caller isn't filtered out here, unlike in conversationRecord.
    return part(members, { limitfrom, limitnum }).map((id) => memberRecord(call, known(call, id), about));
  },
);

defineNewer(
  'core_message_get_conversation_messages',
  { currentuserid: int, convid: int, ...paging, newest: optional(bool, false) },
  ({ currentuserid, convid, newest, ...page }, call) => {
    own(call, currentuserid);
    const state = conversations(call.world);
    const seen = state.seen(state.open(call.person, convid), call.person);
    // Reversing before paging makes the page start at the newest message: from ids 1 to 5 with
    // limitnum 2, newest gives 5 and 4, otherwise 1 and 2.
    const messages = part(newest ? seen.toReversed() : seen, page);
    // Members are only the authors on this page, each once, in the order they first appear.
    const authors = [...new Set(messages.map((one) => one.from))];
    return {
      id: convid,
      members: authors.map((id) => memberRecord(call, known(call, id))),
      messages: messages.map(messageRecord),
    };
  },
);

/** Messages are plain text or HTML; the site keeps HTML. */
function asHtml(body: string, format: number): string {
  // Escaping is a single pass, so the ampersands it writes aren't escaped again: "a<b" becomes
  // "a&#60;b". Line breaks are replaced afterwards, or their tags would be escaped as well. Format
  // 1 is already HTML and goes through as it is.
  const escaped = body.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`).replaceAll('\n', '<br>');
  return format === 1 ? body : `<p>${escaped}</p>`;
}

/**
 * Measures the text as sent, before asHtml makes it longer. White space alone counts as empty, and
 * a length of exactly 4096 is still accepted.
 */
function checkLength(body: string): void {
  if (!body.trim()) throw new SiteError('messagetextempty', 'The message is empty');
  if (body.length > 4096) throw new SiteError('messagetoolong', 'The message is longer than allowed');
}

defineNewer(
  'core_message_send_messages_to_conversation',
  { conversationid: int, messages: list(record({ text, textformat: optional(int, 0) })) },
  ({ conversationid, messages }, call) => {
    const state = conversations(call.world);
    const conversation = state.open(call.person, conversationid);
    // All texts are checked before the first is stored, so one bad message keeps the whole batch
    // from being sent.
    for (const one of messages) checkLength(one.text);
    return messages.map((one) => messageRecord(state.say(conversation, call.person, asHtml(one.text, one.textformat))));
  },
);

define(
  'core_message_send_instant_messages',
  { messages: list(record({ touserid: int, text, textformat: optional(int, 0), clientmsgid: optional(text, '') })) },
  ({ messages }, call) => {
    const state = conversations(call.world);
    // Each message gets its own result, so one that is refused doesn't stop the others.
    // clientmsgid is returned in both cases and lets the client match results to what it sent.
    return messages.map(({ touserid, text: body, textformat, clientmsgid }) => {
      const common = { clientmsgid, candeletemessagesforallusers: false };
      try {
        checkLength(body);
        const other = known(call, touserid);
        if (!state.mayWrite(call.person, other)) {
          throw new SiteError('usercantbemessaged', `You can’t message ${fullName(other)}`);
        }
        // Comes after the checks, so a refused message doesn't start a new conversation.
        const conversation = state.betweenOrNew(call.person.id, touserid);
        const message = state.say(conversation, call.person, asHtml(body, textformat));
        return { msgid: message.id, conversationid: conversation.id, ...messageRecord(message), ...common };
      } catch (error) {
        // Only a SiteError becomes a result with msgid -1; anything else ends the call.
        if (!(error instanceof SiteError)) throw error;
        return { msgid: -1, errormessage: error.message, ...common };
      }
    });
  },
);

defineNewer(
  'core_message_mark_all_conversation_messages_as_read',
  { userid: int, conversationid: int },
  ({ userid, conversationid }, call) => {
    own(call, userid);
    const conversation = conversations(call.world).open(call.person, conversationid);
    // Uses the last of all messages, also one the caller no longer sees, so nothing stays above
    // the mark. An empty conversation gets 0.
    conversation.read.set(call.person.id, conversation.messages.at(-1)?.id ?? 0);
    return null;
  },
);

define(
  'core_message_delete_message',
  { messageid: int, userid: int, read: optional(bool, true) },
  ({ messageid, userid }, call) => {
    own(call, userid);
    const messages = conversations(call.world)
      .of(call.person)
      .flatMap((one) => one.messages);
    const message = messages.find((one) => one.id === messageid);
    // The message stays in the conversation and is only noted as deleted for the caller; other
    // members are unaffected. An id outside the caller's conversations changes nothing and gives
    // status false.
    message?.deletedFor.add(call.person.id);
    return { status: !!message, warnings: [] };
  },
);

defineNewer('core_message_block_user', { userid: int, blockeduserid: int }, ({ userid, blockeduserid }, call) => {
  own(call, userid);
  conversations(call.world).blocked.add(`${userid} ${known(call, blockeduserid).id}`);
  return [];
});

defineNewer('core_message_unblock_user', { userid: int, unblockeduserid: int }, ({ userid, unblockeduserid }, call) => {
  own(call, userid);
  // The id isn't looked up, so a block on an account deleted since can still be lifted. Removing a
  // pair that isn't there does nothing.
  conversations(call.world).blocked.delete(`${userid} ${unblockeduserid}`);
  return [];
});

defineNewer(
  'core_message_create_contact_request',
  { userid: int, requesteduserid: int },
  ({ userid, requesteduserid }, call) => {
    own(call, userid);
    const other = known(call, requesteduserid);
    const { blocked, requests } = conversations(call.world);
    // The other person's id comes first: this asks whether they blocked the caller, not the
    // reverse. The refusal is returned as a warning, and no request or notification is made.
    if (blocked.has(`${other.id} ${userid}`)) {
      const message = `${fullName(other)} is not accepting contact requests`;
      return { warnings: [{ item: 'user', itemid: other.id, warningcode: 'cannotcreatecontactrequest', message }] };
    }
    requests.add(`${userid} ${other.id}`);
    const subject = `${fullName(call.person)} would like to be your contact`;
    notify(call.world, {
      to: other.id,
      from: userid,
      component: 'tavlin',
      eventtype: 'messagecontactrequests',
      subject,
      text: subject,
      html: `<p>${subject}</p>`,
      link: `/message/pendingcontactrequests.php`,
      linkName: 'Contact requests',
    });
    return { request: { id: userid, userid, requesteduserid, timecreated: call.world.now() }, warnings: [] };
  },
);

// Confirming and declining differ only in whether the pair joins the contacts.
for (const accept of [true, false]) {
  const name = `core_message_${accept ? 'confirm' : 'decline'}_contact_request`;
  defineNewer(name, { userid: int, requesteduserid: int }, ({ userid, requesteduserid }, call) => {
    // Here userid is the person who asked and requesteduserid the one who answers, so the check is
    // on the second.
    own(call, requesteduserid);
    const { requests, contacts } = conversations(call.world);
    const pair = `${userid} ${requesteduserid}`;
    // Deleting also tells whether the request existed, so answering the same request twice throws
    // the second time.
    if (!requests.delete(pair)) throw new SiteError('contactrequestnotfound', 'There is no such request');
    if (accept) contacts.add(pair);
    return [];
  });
}

defineNewer('core_message_get_contact_requests', { userid: int, ...paging }, ({ userid, ...page }, call) => {
  own(call, userid);
  // The second id in a pair is the person asked, so this keeps requests made to the caller and
  // drops those they sent.
  const asking = [...conversations(call.world).requests]
    .map((pair) => pair.split(' ').map(Number))
    .filter(([, to]) => to === userid);
  return part(asking, page).map(([from]) => memberRecord(call, known(call, from)));
});

defineNewer('core_message_get_received_contact_requests_count', { userid: int }, ({ userid }, call) => {
  own(call, userid);
  // The space in front matters: without it, user 2 would also count the pair "5 12".
  return [...conversations(call.world).requests].filter((pair) => pair.endsWith(` ${userid}`)).length;
});

defineNewer('core_message_get_user_contacts', { userid: int, ...paging }, ({ userid, ...page }, call) => {
  own(call, userid);
  const state = conversations(call.world);
  // filter makes a new array, so sorting by name leaves accounts.people in its own order.
  const contacts = call.world.accounts.people
    .filter((person) => state.areContacts(userid, person.id))
    .sort((a, b) => fullName(a).localeCompare(fullName(b)));
  return part(contacts, page).map((person) => memberRecord(call, person));
});

defineNewer(
  'core_message_message_search_users',
  { userid: int, search: text, ...paging },
  ({ userid, search, ...page }, call) => {
    own(call, userid);
    const state = conversations(call.world);
    const found = call.world.accounts.people
      .filter((person) => person !== call.person && !person.deleted && person.confirmed)
      .filter((person) => fullName(person).toLowerCase().includes(search.toLowerCase()));
    // Each group is paged by itself, so limitnum 10 can return ten contacts and ten others.
    const records = (people: readonly Person[]) =>
      part(people, page).map((person) => {
        const conversation = state.between(userid, person.id);
        return {
          ...memberRecord(call, person),
          conversations: conversation
            ? [{ id: conversation.id, type: conversation.type, name: null, timecreated: 0 }]
            : [],
        };
      });
    const isContact = (person: Person) => state.areContacts(userid, person.id);
    return {
      contacts: records(found.filter(isContact)),
      noncontacts: records(found.filter((person) => !isContact(person))),
    };
  },
);

define(
  'core_message_data_for_messagearea_search_messages',
  { userid: int, search: text, ...paging },
  ({ userid, search, ...page }, call) => {
    own(call, userid);
    const state = conversations(call.world);
    // Tags are removed before matching, so a search for "p" doesn't find every message wrapped in
    // a paragraph. Hits from all conversations are then put in one order, newest first.
    const hits = state
      .of(call.person)
      .flatMap((conversation) => state.seen(conversation, call.person).map((message) => ({ conversation, message })))
      .filter(({ message }) =>
        message.text
          .replace(/<[^>]*>/g, '')
          .toLowerCase()
          .includes(search.toLowerCase()),
      )
      .sort((a, b) => b.message.time - a.message.time);
    return {
      contacts: part(hits, page).map(({ conversation, message }) => {
        // In a self conversation there is nobody else, so the caller is shown. In a group it is
        // the first other member, who need not be the author.
        const other = known(call, conversation.members.find((id) => id !== userid) ?? userid);
        // Takes id out of the record, because this answer gives it as userid.
        const { id: _, ...about } = memberRecord(call, other);
        return {
          ...about,
          userid: other.id,
          conversationid: conversation.id,
          messageid: message.id,
          ismessaging: true,
          sentfromcurrentuser: message.from === userid,
          lastmessage: message.text,
          lastmessagedate: message.time,
          isread: message.id <= (conversation.read.get(userid) ?? 0),
          unreadcount: state.unread(conversation, call.person) || null,
        };
      }),
    };
  },
);
