import type { Visitor } from './commands.ts';
import { Accounts } from './accounts.ts';
import { missingCapability, SiteError } from './errors.ts';
import { Faults } from './faults.ts';
import { FileStore } from './files.ts';
import { Progress } from './progress.ts';
import type { Course } from './school/courses.ts';
import type { Person } from './school/people.ts';
import { Rights, School } from './school/school.ts';
import { defaultSettings } from './settings.ts';

/** One site with all it remembers. Nothing is shared between two of them. */
export class World {
  readonly name: string;
  readonly settings = defaultSettings();
  readonly faults = new Faults();
  readonly requests: Visitor[] = [];
  /** The addresses with which finished sign-ins called the client back. */
  readonly launches: string[] = [];
  readonly accounts: Accounts;
  readonly school: School;
  readonly rights: Rights;
  readonly files: FileStore;
  readonly progress: Progress;
  private readonly memories = new Map<unknown, unknown>();
  private readonly started = Date.now();
  private lastDraft = 700_000;
  /** Seconds by which the site's clock is ahead. */
  ahead = 0;

  constructor(name: string) {
    this.name = name;
    this.accounts = new Accounts(this);
    this.school = new School(this);
    this.rights = new Rights(this.school);
    this.files = new FileStore(this);
    this.progress = new Progress(this);
  }

  /** Seconds since 1970 on this site's clock. */
  now(): number {
    return Math.floor(Date.now() / 1000) + this.ahead;
  }

  /** When the world was made: the dates of its texts count from here. */
  get birth(): number {
    return Math.floor(this.started / 1000);
  }

  /** A number for a new set of uploaded files. */
  newDraft(): number {
    return ++this.lastDraft;
  }

  /** The account that a call is about: one's own, or one of people who are taught by the caller. */
  accountSeenBy(caller: Person, id: number, course?: Course): Person {
    if (!id || id === caller.id) return caller;
    const person = this.accounts.byId(id);
    if (!person || person.deleted) throw new SiteError('invaliduser', 'Invalid user');
    const places = course ? [course] : this.school.coursesOf(person);
    if (!caller.manager && !places.some((place) => this.school.teaches(caller, place) && place.members.has(id))) {
      throw missingCapability('user:viewalldetails');
    }
    return person;
  }

  remember<T>(key: unknown, make: (world: World) => T): T {
    if (!this.memories.has(key)) this.memories.set(key, make(this));
    return this.memories.get(key) as T;
  }
}

/** What one area of the site remembers: made when a world first needs it, gone when the world is reset. */
export function memory<T>(make: (world: World) => T): (world: World) => T {
  const key = {};
  return (world) => world.remember(key, make);
}
