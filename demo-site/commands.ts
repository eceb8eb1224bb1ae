// The language of the control address. It imports nothing, so that browser tests can use its types.

/** What can go wrong on demand. */
export const FAULT_KINDS = [
  'overload', // status 429 with Retry-After
  'silence', // never an answer
  'refuse', // the connection ends at once
  'cut', // the connection ends in the middle of the reply
  'lost', // the work is done, its reply never arrives
  'slow', // the reply comes late
  'html', // a page of another program, with status 200
  'empty', // a reply without content
  'status', // any HTTP status
  'redirect', // sent on to another address
  'error', // a function refuses with an error record
  'short', // a batch answers only some of its calls
] as const;

export interface Fault {
  readonly kind: (typeof FAULT_KINDS)[number];
  /** Only requests of this function, alone or in a batch. */
  readonly function?: string;
  /** Only requests whose path holds this text. */
  readonly path?: string;
  /** Matching requests that still go well before the fault begins. */
  skip?: number;
  /** How often; 0 means until taken away. One time when not given. */
  times?: number;
  /** overload: seconds; left out, the reply has no such header. */
  readonly retryAfter?: number | string;
  /** slow: milliseconds. */
  readonly delay?: number;
  /** cut: share of the body that still arrives, from 0 to 1; half when not given. */
  readonly share?: number;
  /** status */
  readonly status?: number;
  /** redirect */
  readonly location?: string;
  /** error: the members of its record. */
  readonly error?: {
    readonly errorcode: string;
    readonly message?: string;
    readonly exception?: string;
    readonly debuginfo?: string;
  };
  /** short: calls that get an answer. */
  readonly answers?: number;
}

/** How a site is set up. Tests change it through the control address; every name here can be given there. */
export interface Settings {
  siteName: string;
  /** The release text and its number belong together. */
  release: string;
  version: string;
  webServices: boolean;
  mobileService: boolean;
  maintenance: boolean;
  maintenanceMessage: string;
  /** 1 the client's own form, 2 single sign-on in the system browser, 3 in the client's. */
  loginType: 1 | 2 | 3;
  /** Whether files can be had by a key in their address. */
  fileKeys: boolean;
  downloads: boolean;
  uploads: boolean;
  /** What /local/mobile/check.php answers; without it there is no such page. */
  extension?: Record<string, unknown>;
  /** Answers only at a host name with "www." ("with") or only without ("without"). */
  www?: 'with' | 'without';
  /** The site says that this is its address. */
  ownAddress?: string;
  /** Every request is sent on to this address. */
  movedTo?: string;
  /** False: a database that refuses characters beyond the first plane, such as emoji. */
  storesEmoji: boolean;
  /** Status of the reply that refuses a file. */
  refusedFileStatus: number;
  /** Functions that this site doesn't have. */
  withoutFunctions: string[];
  /** Names listed as offered though nothing answers them. */
  extraFunctions: string[];
  /** What the extension's service offers under its own prefix, "local_mobile_", in place of the plain name. */
  prefixedFunctions: string[];
  /** The platform's optional features, 1 on and 0 off. */
  features: Record<string, number>;
  /** Whether the site can reach devices: without it the preferences don't name "airnotifier". */
  pushNotifications: boolean;
  /** Conversations of several people, contact requests and all else that older sites lack. */
  groupMessaging: boolean;
  /** Plugins of the site that bring screens of their own. */
  sitePlugins: boolean;
  /** Identity providers on the sign-in screen. */
  identityProviders: boolean;
  signUp: boolean;
  /** Sign-up asks for the school's own profile fields. */
  profileFields: boolean;
  /** Sign-up asks to prove that one is a person. */
  challenge: boolean;
  /** Sign-up asks for age and country first. */
  ageCheck: boolean;
  /**
   * What `tool_mobile_get_config` answers, name by name; some stand in the public configuration too.
   * "{site}" in a value stands for the site's own address.
   */
  config: Record<string, string>;
}

/** One account of the school. The fields that change belong to the world that made it. */
export interface Person {
  readonly id: number;
  readonly username: string;
  password: string;
  firstname: string;
  lastname: string;
  email: string;
  city: string;
  country: string;
  lang: string;
  description: string;
  interests: string[];
  /** Seconds since 1970. */
  firstaccess: number;
  lastaccess: number;
  /** The right to manage the whole site. */
  readonly manager: boolean;
  hasPicture: boolean;
  /** Raised with each new picture. */
  pictureRevision: number;
  confirmed: boolean;
  deleted: boolean;
  suspended: boolean;
  mustChangePassword: boolean;
  profileIncomplete: boolean;
  policyAgreed: boolean;
  /** The key that stands in the addresses of this person's files. */
  fileKey: string;
}

/** What a test can read back about one request. */
export interface Visitor {
  readonly method: string;
  readonly path: string;
  readonly query: Record<string, string>;
  readonly headers: Readonly<Record<string, string>>;
  /** The web-service functions it calls, those of a batch one by one. */
  readonly functions: readonly { readonly name: string; readonly args: unknown }[];
  /** Size of its body in bytes. */
  readonly size: number;
  readonly time: number;
  status?: number;
}

export interface Mail {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
  /** The address that the mail asks to open. */
  readonly link: string;
}

/** What a test may ask of a world; see README.md. */
export interface Command {
  /** A new world: nothing that happened before counts any more. Comes first. */
  readonly reset?: true;
  /** `null` takes an optional one away. */
  readonly settings?: { readonly [K in keyof Settings]?: Partial<Settings[K]> | null };
  /** Added behind those that still wait. */
  readonly faults?: readonly Fault[];
  readonly clearFaults?: true;
  readonly clearRequests?: true;
  /** Makes tokens useless: of one user name, or of all with `true`. */
  readonly expireTokens?: string | true;
  readonly removeTokens?: string | true;
  /** Changes fields of an account: { username: 'student', mustChangePassword: true } */
  readonly person?: Partial<Person> & { readonly username: string };
  /** Gives a file, named by its address after "pluginfile.php", other content of the same size from now on. */
  readonly changeFile?: string;
  /** Named in the same way. */
  readonly removeFile?: string;
  /** What a teacher does to an activity. `section` moves it there. */
  readonly activity?: {
    readonly id: number;
    readonly deleted?: true;
    readonly name?: string;
    readonly visible?: boolean;
    readonly onCoursePage?: boolean;
    readonly restriction?: string;
    readonly section?: number;
    /** Those of its type that change: { due: 1700000000 } */
    readonly settings?: Readonly<Record<string, unknown>>;
  };
  /** The same for a section; what stands in a deleted one goes with it. */
  readonly section?: {
    readonly id: number;
    readonly deleted?: true;
    readonly name?: string;
    readonly visible?: boolean;
    readonly restriction?: string;
  };
  /** Gives somebody another role in a course; without one they are no longer in it. */
  readonly enrolment?: { readonly username: string; readonly course: number; readonly role?: 'student' | 'teacher' };
  /** Moves the site's clock on by so many seconds. */
  readonly advance?: number;
  /** What areas define for themselves, see `commands-of-areas.ts`. */
  readonly [area: string]: unknown;
}
