import { CoreError } from '@/classes/errors';

const messageFields = ['message', 'error', 'content', 'body'] as const;

type ErrorRecord = Partial<Record<(typeof messageFields)[number], unknown>>;

function isRecord(value: unknown): value is ErrorRecord {
  return typeof value === 'object' && value !== null;
}

/** What a failure of any kind says, if it says anything. */
export function getErrorMessageFromError(error: unknown): string | undefined {
  if (typeof error === 'string') {
    return error;
  }
  if (error instanceof CoreError) {
    return error.message;
  }
  if (!isRecord(error)) {
    return undefined;
  }
  const said = messageFields.map((field) => error[field]).find((value) => value);
  // A reply can hold a record under "error", with its own message inside.
  return said === undefined || typeof said === 'string' ? said : getErrorMessageFromError(said);
}

/** The same error, changed in place, with the text after its message. A text error gives a new text. */
export function addTextToError<T>(error: T, text: string): T | string {
  if (typeof error === 'string') {
    return error + text;
  }
  if (isRecord(error)) {
    const field = messageFields.find((name) => typeof error[name] === 'string');
    if (field) {
      error[field] = `${error[field]}${text}`;
    }
  }
  return error;
}
