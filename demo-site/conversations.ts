/*
 * Keeps the conversations of a world, with contacts, requests and blocks, and fills them with
 * sample talk when it is created. Messages go in through `say`, which asks `mayWrite` when two
 * people talk, gives the message its number and moves the writer's reading mark. Unread counts are
 * worked out from these marks, so message numbers must keep rising. `between` looks for an
 * existing conversation, and `betweenOrNew` starts one where there is none.
 */
import { missingRecord, SiteError } from './errors.ts';
import { preferences } from './functions/user.ts';
import type { Person } from './school/people.ts';
import { memory } from './world.ts';
import type { World } from './world.ts';

export const INDIVIDUAL = 1;
export const GROUP = 2;
export const SELF = 3;

export interface Message {
  readonly id: number;
  readonly from: number;
  /** HTML */
  readonly text: string;
  readonly time: number;
  /** People who no longer see it. */
  readonly deletedFor: Set<number>;
}

export interface Conversation {
  readonly id: number;
  readonly type: number;
  readonly name: string;
  /**
   * A conversation with oneself holds a single number here.
   */
  readonly members: readonly number[];
  readonly messages: Message[];
  /** Number of the last message that each member has read. */
  readonly read: Map<number, number>;
  readonly favouriteOf: Set<number>;
  readonly mutedBy: Set<number>;
}

/** Who talks with whom, and who may. Sets hold pairs such as "3 4": the first has done it to the second. */
export class Conversations {
  /**
   * Numbers come from the length of this list, so taking a conversation out would make a later one
   * repeat a number.
   */
  readonly all: Conversation[] = [];
  /**
   * A contact is stored in one direction only; ask `areContacts`, which tries both.
   */
  readonly contacts = new Set<string>();
  readonly requests = new Set<string>();
  /**
   * Direction matters: "3 4" means that 3 refuses messages from 4, not the reverse.
   */
  readonly blocked = new Set<string>();
  private readonly world: World;
  /**
   * Counts across all conversations. The first message gets 1, which leaves 0 free to mean that
   * nothing has been read.
   */
  private lastMessage = 0;

  constructor(world: World) {
    this.world = world;
    // Needs `world` to be set already, since it reads accounts, courses and the clock's starting
    // point from there.
    this.fill();
  }

  areContacts(a: number, b: number): boolean {
    return this.contacts.has(`${a} ${b}`) || this.contacts.has(`${b} ${a}`);
  }

  of(person: Person): Conversation[] {
    return this.all.filter((one) => one.members.includes(person.id));
  }

  /** The conversation, for one of its members. */
  open(person: Person, id: number): Conversation {
    const conversation = this.all.find((one) => one.id === id);
    if (!conversation) throw missingRecord('data record in database table message_conversations.');
    if (!conversation.members.includes(person.id)) {
      throw new SiteError('nopermissions', 'You are not a member of this conversation');
    }
    return conversation;
  }

  between(a: number, b: number): Conversation | undefined {
    return this.all.find(
      (one) =>
        (a === b ? one.type === SELF : one.type === INDIVIDUAL) && one.members.includes(a) && one.members.includes(b),
    );
  }

  betweenOrNew(a: number, b: number): Conversation {
    return this.between(a, b) ?? this.start(a === b ? SELF : INDIVIDUAL, '', a === b ? [a] : [a, b]);
  }

  /** Whom people let write to them: 0 those of their courses, 1 only contacts, 2 everybody. */
  privacy(person: Person): number {
    // Preferences hold text, hence the conversion; somebody who has chosen nothing counts as 0.
    return Number(preferences(this.world, person).get('message_blocknoncontacts') ?? 0);
  }

  /** Whether the first may write to the second. */
  mayWrite(from: Person, to: Person): boolean {
    // A block is asked about first, so it holds even against contacts and managers.
    if (this.blocked.has(`${to.id} ${from.id}`)) return false;
    const { school } = this.world;
    const privacy = this.privacy(to);
    return (
      from === to ||
      from.manager ||
      this.areContacts(from.id, to.id) ||
      privacy === 2 ||
      (privacy === 0 && school.coursesOf(from).some((course) => course.members.has(to.id)))
    );
  }

  say(conversation: Conversation, from: Person, text: string, time = this.world.now()): Message {
    // False for groups and for talk with oneself, so permission is only asked between two people.
    const other = conversation.type === INDIVIDUAL && conversation.members.find((id) => id !== from.id);
    if (other && !this.mayWrite(from, this.world.accounts.byId(other)!)) {
      throw new SiteError('usercantbemessaged', 'You can’t message this person');
    }
    const message = { id: ++this.lastMessage, from: from.id, text, time, deletedFor: new Set<number>() };
    conversation.messages.push(message);
    // Writing marks everything up to the new message as read for its writer.
    conversation.read.set(from.id, message.id);
    return message;
  }

  unread(conversation: Conversation, person: Person): number {
    const last = conversation.read.get(person.id) ?? 0;
    // With a mark at 61 and messages 62 and 63 from the other member, the result is 2, or 1 if the
    // person has deleted 63 for themselves.
    return this.seen(conversation, person).filter((one) => one.id > last && one.from !== person.id).length;
  }

  /** Whether one of the members has read a message. */
  hasRead(conversation: Conversation, personId: number, message: Message): boolean {
    return message.id <= (conversation.read.get(personId) ?? 0);
  }

  seen(conversation: Conversation, person: Person): Message[] {
    return conversation.messages.filter((one) => !one.deletedFor.has(person.id));
  }

  private start(type: number, name: string, members: readonly number[]): Conversation {
    const conversation: Conversation = {
      id: this.all.length + 1,
      type,
      name,
      members,
      messages: [],
      read: new Map(),
      favouriteOf: new Set(),
      mutedBy: new Set(),
    };
    this.all.push(conversation);
    return conversation;
  }

  private fill(): void {
    const { accounts, school, birth } = this.world;
    const person = (username: string) => accounts.find(username)!;
    // Lines go through `say`, so a pair must already be allowed to write to each other. They lie
    // 240 seconds apart: with 90 hours, the first stands 324000 seconds before `birth` and the
    // fourth 720 seconds after the first.
    const talk = (conversation: Conversation, hours: number, lines: readonly (readonly [string, string])[]) => {
      for (const [index, [who, text]] of lines.entries()) {
        this.say(conversation, person(who), `<p>${text}</p>`, birth - hours * 3600 + index * 240);
      }
    };
    const student = person('student');
    const withTeacher = this.betweenOrNew(student.id, person('teacher').id);
    // Every third line, beginning with the first, is the teacher's. Index 4 gives "Count 5: 5
    // limpets.", as 28 % 23 is 5.
    const many = Array.from(
      { length: 60 },
      (_, index) => [index % 3 ? 'student' : 'teacher', `Count ${index + 1}: ${(index * 7) % 23} limpets.`] as const,
    );
    talk(withTeacher, 90, many);
    talk(withTeacher, 3, [
      ['student', 'Hello! Is the trip on Friday still on? The forecast says rain.'],
      ['teacher', 'It is. Sea creatures don’t mind the rain, and you will have a coat. 🦀'],
      ['teacher', 'Please tell the others to bring boots.'],
    ]);
    talk(this.betweenOrNew(student.id, person('yuki').id), 30, [
      ['yuki', '写真を見ましたか？'],
      ['student', 'Yes! The one with the two herons is wonderful.'],
      ['yuki', 'ありがとう 😊'],
    ]);
    withTeacher.favouriteOf.add(student.id);
    // Third from the end is the student's own question, so the teacher's two answers count as
    // unread.
    withTeacher.read.set(student.id, withTeacher.messages.at(-3)!.id);
    const biology = school.course(2);
    const [limpets] = biology.groups;
    // Calls `start` directly, because `betweenOrNew` only makes conversations of one or two
    // people.
    const group = this.start(GROUP, limpets.name, [...limpets.members, person('teacher').id]);
    // The lines below need at least two group members besides the student.
    const others = [...limpets.members].filter((id) => id !== student.id).map((id) => accounts.byId(id)!.username);
    talk(group, 50, [
      [others[0], 'Who has the measuring tape?'],
      ['student', 'It is in my bag.'],
      [others[1], 'Great, see you at the pier.'],
    ]);
    this.contacts.add(`${student.id} ${person('yuki').id}`);
    // Stored the other way round from the contact above, so both directions occur in the sample
    // data.
    this.contacts.add(`${person('lena').id} ${student.id}`);
    this.requests.add(`${person('mateo').id} ${student.id}`);
    // Wants to hear only from contacts.
    preferences(this.world, person('grace')).set('message_blocknoncontacts', '1');

    // To measure with, and to see what years of talk do to a screen.
    this.contacts.add(`${person('archivist').id} ${person('admin').id}`);
    // The contact above has to exist by now, because each line of this talk is checked by
    // `mayWrite`.
    const years = this.betweenOrNew(person('archivist').id, person('admin').id);
    const long = Array.from({ length: 1000 }, (_, index) => {
      // Only every fourth message gets the addition, and its length varies: index 4 repeats the
      // phrase four times, index 8 once and index 28 not at all.
      const more =
        index % 4 ? '' : ` It was found <b>between two maps</b>, ${'and nobody knows why, '.repeat(index % 7)}.`;
      return [index % 3 ? 'archivist' : 'admin', `Shelf ${index + 1} is in order.${more}`] as const;
    });
    talk(years, 2400, long);
    // Both marks go to the last message, so neither of the two has anything unread here.
    years.read.set(person('archivist').id, years.messages.at(-1)!.id);
    years.read.set(person('admin').id, years.messages.at(-1)!.id);
  }
}

/**
 * Creating the object runs `fill`, so the world's accounts and school must be in place by then.
 */
export const conversations = memory((world) => new Conversations(world));
