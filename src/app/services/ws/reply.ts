import { CoreError, CoreWSError, CoreWSErrorSource } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import type { CoreLogger } from '@/singletons/logger';
import { parseJSON } from '../utils/text/json';
import type { CoreWSReplyType } from './types';

export interface CoreWSReplyExpectation {
  method: string;
  type: CoreWSReplyType;
  responseExpected: boolean;
}

/** An error as a site describes it, whatever else the record holds. */
export type CoreWSErrorRecord = CoreWSErrorSource & { error?: unknown };

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}

/** The one door for replies to REST calls: gives the result, or fails as the site or the form of the reply says. */
export function checkReply(reply: unknown, expected: CoreWSReplyExpectation, logger: CoreLogger): unknown {
  let value = !reply && !expected.responseExpected ? {} : reply;
  if (!value) {
    throw translatedError('core.serverconnection');
  }

  if (typeof value !== expected.type) {
    failIfErrorText(value);
    value = convertReply(value, expected.type, logger);
  } else if (expected.type === 'string') {
    failIfErrorText(value);
  }

  if (isRecord(value)) {
    if ('exception' in value && expected.method === 'tool_mobile_get_content') {
      logger.error('Error calling WS', expected.method, value);
    }
    failIfErrorRecord(value);
  }
  return value;
}

function convertReply(value: unknown, type: CoreWSReplyType, logger: CoreLogger): unknown {
  if (typeof value === 'string' && type === 'number') {
    const number = value.trim() ? Number(value) : NaN;
    if (!Number.isNaN(number)) {
      return number;
    }
    logger.warn('Response expected type "number" cannot be parsed to number');
  } else if (typeof value === 'string' && type === 'boolean') {
    if (value === 'true' || value === 'false') {
      return value === 'true';
    }
    logger.warn('Response expected type "boolean" is not true or false');
  } else {
    logger.warn(`Response of type "${typeof value}" received, expecting "${type}"`);
  }
  throw translatedError('core.errorinvalidresponse');
}

function failIfErrorRecord(record: Record<string, unknown>): void {
  if ('exception' in record) {
    throw new CoreWSError(record);
  }
  if ('debuginfo' in record) {
    throw new CoreError(`Error. ${record.message}`);
  }
}

// Functions that answer with a number, a boolean or a text are read as plain text, and so are their errors.
function failIfErrorText(text: unknown): void {
  const record = typeof text === 'string' && text.trimStart().startsWith('{') ? parseJSON(text, null) : null;
  if (isRecord(record)) {
    failIfErrorRecord(record);
  }
}
