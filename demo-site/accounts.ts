/*
 * Holds the accounts of one world and the secrets that lead back to them: web-service tokens,
 * browser sessions, one-time keys and mail tokens. Each kind has its own map from a random secret
 * to a person's id, so resolving one looks the account up anew through `byId`. Everything stands
 * in memory and goes with the object. `personOf` only says whose token it is; `checkReady` is a
 * separate step for duties such as choosing a new password.
 */
import { randomBytes } from 'node:crypto';
import type { Mail } from './commands.ts';
import { invalidToken, SiteError } from './errors.ts';
import { makePeople, makePerson } from './school/people.ts';
import type { Person } from './school/people.ts';
import type { World } from './world.ts';

export interface Token {
  readonly token: string;
  readonly privateToken: string;
  readonly personId: number;
  readonly service: string;
  /**
   * Only a valid token is handed out again by `issueToken`; the other two states differ in the
   * error that `personOf` throws.
   */
  state: 'valid' | 'expired' | 'gone';
}

/** A secret that nobody guesses. */
export function secret(): string {
  return randomBytes(16).toString('hex');
}

/** People, what they sign in with, and the mails they get. */
export class Accounts {
  readonly people: Person[];
  readonly mails: Mail[] = [];
  private readonly world: World;
  /**
   * Ended tokens stay in here with their state, because `personOf` needs it to tell an expired
   * token from an unknown one.
   */
  private readonly tokens = new Map<string, Token>();
  private readonly sessions = new Map<string, number>();
  private readonly mailTokens = new Map<string, number>();
  private readonly keys = new Map<string, { readonly personId: number; readonly until: number }>();

  constructor(world: World) {
    this.world = world;
    this.people = makePeople(world.now());
    for (const person of this.people) person.fileKey = secret();
  }

  find(username: string): Person | undefined {
    // Only the given name is trimmed and put in lower case: " Student " finds "student", but a
    // name stored with capitals would not be found.
    return this.people.find((person) => person.username === username.trim().toLowerCase());
  }

  byId(id: number): Person | undefined {
    return this.people.find((person) => person.id === id);
  }

  /** An account that somebody makes for themselves; it waits for the confirmation. */
  add(given: Pick<Person, 'username' | 'firstname' | 'lastname' | 'email'> & Partial<Person>): Person {
    // One above the highest number, so 13 follows 12. The list must not be empty, since `Math.max`
    // of nothing is -Infinity.
    const id = Math.max(...this.people.map((person) => person.id)) + 1;
    // The fixed fields come after the spread, so they win over members of the same name in
    // `given`.
    const person = makePerson({ ...given, id, confirmed: false, policyAgreed: true, fileKey: secret() });
    this.people.push(person);
    return person;
  }

  /** The account that a name and a password open, or the reason why they don't. */
  signIn(username: string, password: string): Person {
    const person = this.find(username);
    // An unknown name, a closed account and a wrong password give the same error, so the reply
    // doesn't tell which it was.
    if (!person || person.deleted || person.suspended || person.password !== password) {
      throw new SiteError('invalidlogin', 'Invalid login, please try again');
    }
    // Comes after the password check, so only somebody who knows the password learns that the
    // account still waits.
    if (!person.confirmed) throw new SiteError('usernotconfirmed', 'You need to confirm your account');
    return person;
  }

  /** Signing in twice gives the same token, as long as it is good. */
  issueToken(person: Person, service: string): Token {
    const good = [...this.tokens.values()].find(
      (token) => token.personId === person.id && token.service === service && token.state === 'valid',
    );
    if (good) return good;
    const token: Token = {
      token: secret(),
      privateToken: secret() + secret(),
      personId: person.id,
      service,
      state: 'valid',
    };
    this.tokens.set(token.token, token);
    return token;
  }

  /** Whose token this is. */
  personOf(token: string): Person {
    const known = this.tokens.get(token);
    // A token that is gone looks exactly like one that never existed.
    if (!known || known.state === 'gone') throw invalidToken();
    if (known.state === 'expired') {
      throw new SiteError(
        'accessexception',
        'Access control exception (Invalid token - token expired - check validuntil value)',
      );
    }
    // The account is checked at each use, so deleting or suspending somebody takes effect without
    // touching their tokens.
    const person = this.byId(known.personId);
    if (!person || person.deleted) throw new SiteError('userdeleted', 'This user has been deleted');
    if (person.suspended) throw new SiteError('usersuspended', 'This user has been suspended');
    return person;
  }

  serviceOf(token: string): string | undefined {
    return this.tokens.get(token)?.service;
  }

  ownsPrivateToken(token: string, privateToken: string): boolean {
    return this.tokens.get(token)?.privateToken === privateToken;
  }

  /** Makes the tokens of one person, or of all, useless. */
  endTokens(state: 'expired' | 'gone', person?: Person): void {
    for (const token of this.tokens.values()) if (!person || token.personId === person.id) token.state = state;
  }

  /** Refuses who must do something else first. */
  checkReady(person: Person): void {
    if (person.mustChangePassword) {
      throw new SiteError('forcepasswordchangenotice', 'You must change your password to proceed.');
    }
    if (person.profileIncomplete) throw new SiteError('usernotfullysetup', 'Your profile is not complete.');
    // Not having agreed matters only while the site's configuration names a policy.
    if (!person.policyAgreed && this.world.settings.config.sitepolicy) {
      throw new SiteError('sitepolicynotagreed', 'You have not agreed to the site policy.');
    }
  }

  /** A key that signs a browser in once, within a minute. */
  issueKey(person: Person): string {
    const key = secret();
    this.keys.set(key, { personId: person.id, until: this.world.now() + 60 });
    return key;
  }

  useKey(key: string, personId: number): Person | undefined {
    const known = this.keys.get(key);
    // Deleted before it is checked, so a late try or one for the wrong person uses the key up too.
    // A key issued at 1000 still works at 1060, but not at 1061.
    this.keys.delete(key);
    return known?.personId === personId && known.until >= this.world.now() ? this.byId(personId) : undefined;
  }

  /** Writes to somebody; the link holds a token that works once. */
  private mail(person: Person, subject: string, text: string, link: (token: string) => string): void {
    const token = secret();
    this.mailTokens.set(token, person.id);
    this.mails.push({ to: person.email, subject, text, link: link(token) });
  }

  mailReset(person: Person, root: string): void {
    const text = `Hi ${person.firstname}, open the link to choose a new password.`;
    this.mail(person, 'Password reset request', text, (token) => `${root}/login/forgot_password.php?token=${token}`);
  }

  mailConfirmation(person: Person, root: string, redirect = ''): void {
    const text = `Hi ${person.firstname}, open the link to confirm your new account.`;
    // An empty `redirect` stays an empty string, so the link then ends with the token.
    const more = redirect && `&redirect=${encodeURIComponent(redirect)}`;
    this.mail(person, 'Account confirmation', text, (token) => `${root}/login/confirm.php?data=${token}${more}`);
  }

  personOfMail(token: string): Person | undefined {
    // Looking does not use the token up; that takes `useMail`. An unknown token becomes 0, which
    // relies on no account having that number.
    return this.byId(this.mailTokens.get(token) ?? 0);
  }

  useMail(token: string): void {
    this.mailTokens.delete(token);
  }

  openSession(person: Person): string {
    const session = secret();
    this.sessions.set(session, person.id);
    return session;
  }

  personInSession(session: string | undefined): Person | undefined {
    const id = session && this.sessions.get(session);
    return id ? this.byId(id) : undefined;
  }

  closeSession(session: string): void {
    this.sessions.delete(session);
  }
}
