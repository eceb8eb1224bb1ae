/**
 * Gives refusals one shape, from the throw to the plain record that a caller gets. Code throws a
 * `SiteError`, often made by one of the small helpers, and `attempt` catches it and turns it into
 * a record. Other thrown values are printed and wrapped as a general fault, so callers of
 * `attempt` look at the result and need no catch of their own.
 */
export interface ErrorRecord {
  readonly exception: string;
  readonly errorcode: string;
  readonly message: string;
  readonly debuginfo?: string;
  readonly backtrace?: string;
  readonly link?: string;
  readonly moreinfourl?: string;
  readonly warningcode?: string;
}

/** A refusal as the site words it to its callers. */
export class SiteError extends Error {
  readonly errorcode: string;
  readonly more: Partial<ErrorRecord>;

  constructor(errorcode: string, message: string, more: Partial<ErrorRecord> = {}) {
    super(message);
    this.errorcode = errorcode;
    this.more = more;
  }

  record(): ErrorRecord {
    // `more` comes last so that it can replace the defaults: `missingRecord` keeps its code and
    // message but reports `dml_missing_record_exception`.
    return { exception: 'site_exception', errorcode: this.errorcode, message: this.message, ...this.more };
  }
}

export function invalidToken(): SiteError {
  return new SiteError('invalidtoken', 'Invalid token - token not found');
}

export function missingRecord(what: string): SiteError {
  return new SiteError('invalidrecord', `Can't find ${what}`, { exception: 'dml_missing_record_exception' });
}

export function missingCapability(capability: string): SiteError {
  return new SiteError(
    'nopermissions',
    `Sorry, but you do not currently have permissions to do that (${capability}).`,
    {
      exception: 'required_capability_exception',
    },
  );
}

/** What `work` gives, or its refusal as a record. A fault of this site itself is a refusal too, and is printed. */
export async function attempt<T>(work: () => T | Promise<T>): Promise<{ data: T } | { failure: ErrorRecord }> {
  try {
    return { data: await work() };
  } catch (error) {
    if (error instanceof SiteError) return { failure: error.record() };
    console.error('The demo site failed:', error);
    // Anything can be thrown in JavaScript, so a value without a stack is turned into text.
    const debuginfo = error instanceof Error ? error.stack : String(error);
    return { failure: new SiteError('generalexceptionmessage', 'The demo site has a fault', { debuginfo }).record() };
  }
}
