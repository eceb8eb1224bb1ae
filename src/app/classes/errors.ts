/** The base of every failure that the client itself raises. Its message is what the user reads. */
export class CoreError extends Error {
  constructor(message?: string) {
    super(message ?? '');
    Object.setPrototypeOf(this, new.target.prototype);
    // Bundlers shorten class names; each kind names itself.
    this.name = (new.target as typeof CoreError).kind;
  }

  protected static readonly kind: string = 'CoreError';
}

/** Never shown to the user. */
export class CoreSilentError extends CoreError {
  protected static override readonly kind: string = 'CoreSilentError';
}

/** The user cancelled. */
export class CoreCanceledError extends CoreSilentError {
  protected static override readonly kind: string = 'CoreCanceledError';
}

/** What a site says about a failure. */
export interface CoreWSErrorSource {
  message?: string;
  exception?: string;
  errorcode?: string;
  warningcode?: string;
  link?: string;
  moreinfourl?: string;
  debuginfo?: string;
  backtrace?: string;
}

const wsErrorFields = [
  'exception',
  'errorcode',
  'warningcode',
  'link',
  'moreinfourl',
  'debuginfo',
  'backtrace',
] as const;

function copyWSErrorFields(target: CoreWSErrorSource, source: CoreWSErrorSource): void {
  for (const field of wsErrorFields) {
    if (source[field] !== undefined) {
      target[field] = source[field];
    }
  }
}

/** A web service answered with an error, or a call of the site failed. */
export class CoreWSError extends CoreError implements CoreWSErrorSource {
  protected static override readonly kind: string = 'CoreWSError';

  declare exception?: string;
  declare errorcode?: string;
  declare warningcode?: string;
  declare link?: string;
  declare moreinfourl?: string;
  declare debuginfo?: string;
  declare backtrace?: string;

  constructor(source: CoreWSErrorSource = {}) {
    super(source.message);
    copyWSErrorFields(this, source);
  }
}

/** The AJAX transport itself failed. */
export class CoreAjaxError extends CoreError {
  protected static override readonly kind: string = 'CoreAjaxError';

  /** Whether the site offers the web service: -1 no, 0 unknown, 1 yes. */
  readonly available: number;

  constructor(message?: string, available = 0) {
    super(message);
    this.available = available;
  }
}

/** A web service answered an AJAX call with an error. */
export class CoreAjaxWSError extends CoreError implements CoreWSErrorSource {
  protected static override readonly kind: string = 'CoreAjaxWSError';

  declare exception?: string;
  declare errorcode?: string;
  declare warningcode?: string;
  declare link?: string;
  declare moreinfourl?: string;
  declare debuginfo?: string;
  declare backtrace?: string;

  /** Whether the site offers the web service: -1 no, 0 unknown, 1 yes. */
  readonly available: number;

  constructor(source: CoreWSErrorSource = {}, available?: number) {
    super(source.message);
    copyWSErrorFields(this, source);
    this.available = available ?? (source.errorcode ? (source.errorcode === 'invalidrecord' ? -1 : 1) : 0);
  }
}

export interface CoreSiteErrorSource {
  message?: string;
  errorcode?: string;
  critical?: boolean;
  loggedOut?: boolean;
}

/** A site check or a sign-in failed. */
export class CoreSiteError extends CoreError {
  protected static override readonly kind: string = 'CoreSiteError';

  readonly error: CoreSiteErrorSource;
  errorcode?: string;
  /** The check stops at once: another protocol or host name would not help. */
  critical?: boolean;
  /** The failure marked the stored site as logged out. */
  loggedOut?: boolean;

  constructor(source: CoreSiteErrorSource) {
    super(source.message);
    this.error = source;
    this.errorcode = source.errorcode;
    this.critical = source.critical;
    this.loggedOut = source.loggedOut;
  }
}
