import { CoreWSError, CoreWSErrorSource } from '@/classes/errors';
import { Translate } from '@/singletons/platform';
import { getErrorMessageFromError } from '../text/errors';

/** What a site says about the account or about itself. The client answers these itself. */
const accountErrors = [
  'invalidtoken',
  'userdeleted',
  'upgraderunning',
  'forcepasswordchangenotice',
  'usernotfullysetup',
  'sitepolicynotagreed',
  'sitemaintenance',
];

/** The code of an error of the site. */
export function errorCodeOf(error: unknown): string | undefined {
  const code = typeof error === 'object' && error !== null && 'errorcode' in error ? error.errorcode : undefined;
  return typeof code === 'string' ? code : undefined;
}

/** What the request was about has been deleted on the site, which names only a number or a table of its database. */
export function isGone(error: unknown): boolean {
  return ['invalidcoursemodule', 'invalidrecord'].includes(errorCodeOf(error) ?? '');
}

/** The site could not reach or change its database: that says nothing about the request, and mostly passes. */
export function isDatabaseFault(error: unknown): boolean {
  return /^(dml|dbconnection)/.test(errorCodeOf(error) ?? '');
}

/** Whether a web service refused the request: asking again with the same data would not help. */
export function isWebServiceError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) {
    return false;
  }
  const { warningcode, errorcode, message } = error as CoreWSErrorSource;
  if (warningcode !== undefined) {
    return true;
  }
  const hasExpired = errorcode === 'accessexception' && !!message?.includes('Invalid token - token expired');
  return errorcode !== undefined && !accountErrors.includes(errorcode) && !hasExpired;
}

/** What the site says about a change that it was asked for. */
export interface CoreStatusAnswer {
  status: boolean;
  warnings?: CoreWSErrorSource[];
}

/** Fails with the site's reason when it has not done it. */
export function checkStatus({ status, warnings }: CoreStatusAnswer): void {
  if (!status) {
    throw new CoreWSError({ warningcode: 'notdone', ...warnings?.[0] });
  }
}

/** The message of a failed download; unless the site refused it, with a warning that some data may be missing. */
export function addDataNotDownloadedError(error: unknown, defaultError = ''): string {
  const message = getErrorMessageFromError(error) || defaultError;
  return isWebServiceError(error)
    ? message
    : `${message}<br><br>${Translate.instance.instant('core.errorsomedatanotdownloaded')}`;
}
