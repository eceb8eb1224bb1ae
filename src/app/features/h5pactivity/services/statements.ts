import { CoreError } from '@/classes/errors';

/** One sentence about what a learner did: who, did what, with what, and how it went. */
export interface XapiStatement {
  actor: { objectType: 'Agent'; account: { homePage: string; name: string } };
  verb: { id: string };
  object: { objectType: 'Activity'; id: string; definition?: object };
  result?: { score?: { raw?: number; max?: number } };
  context?: object;
}

/** More than any content has questions; a package must not be able to fill the device. */
const MOST_LETTERS = 1_000_000;
const PART_OF_CONTENT = 'http://h5p.org/x-api/h5p-subContentId';

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * Reads what a package reports of an attempt. Who made it, and at what, is never the package's word: it could speak for
 * any activity otherwise.
 *
 * @param reported JSON: the statement about the whole, then those about its parts.
 */
export function readStatements(reported: unknown, siteUrl: string, userId: number, contextId: number): XapiStatement[] {
  const list: unknown =
    typeof reported === 'string' && reported.length <= MOST_LETTERS ? JSON.parse(reported) : undefined;
  if (!Array.isArray(list) || !list.length) {
    throw new CoreError('A package reported no attempt.');
  }
  return list.map((entry: unknown) => {
    const { verb, object, result, context } = isRecord(entry) ? entry : {};
    if (!isRecord(verb) || typeof verb['id'] !== 'string' || !isRecord(object)) {
      throw new CoreError('A package reported something that is no attempt.');
    }
    const definition = isRecord(object['definition']) ? object['definition'] : undefined;
    const extensions = definition?.['extensions'];
    const part = isRecord(extensions) ? extensions[PART_OF_CONTENT] : undefined;
    const id = `${siteUrl}/xapi/activity/${contextId}`;
    return {
      actor: { objectType: 'Agent', account: { homePage: siteUrl, name: String(userId) } },
      verb: { ...verb, id: verb['id'] },
      object: {
        objectType: 'Activity',
        id: typeof part === 'string' ? `${id}?subContentId=${encodeURIComponent(part)}` : id,
        definition,
      },
      ...(isRecord(result) && { result }),
      ...(isRecord(context) && { context }),
    };
  });
}
