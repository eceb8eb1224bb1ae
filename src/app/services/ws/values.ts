import { stripUnicode } from '../utils/text/unicode';

/** These two travel in words: the ids of cached answers depend on it. */
const settingsInWords = ['tavlinwssettingfilter', 'tavlinwssettingfileurl'];

class BlankTextError extends Error {}

/**
 * A copy of the arguments with every value as text, as sites expect them. Values that are absent, null or no data are
 * left out. With `strip` the texts lose the characters that the site cannot store; null when that leaves one of them
 * blank.
 */
export function convertValuesToString<Data extends object>(data: Data, strip = false): Data | null {
  try {
    return convert(data, strip) as Data;
  } catch (error) {
    if (error instanceof BlankTextError) {
      return null;
    }
    throw error;
  }
}

function convert(data: object, strip: boolean): object {
  if (Array.isArray(data)) {
    return data.map((value) => convertValue('', value, strip)).filter((value) => value !== undefined);
  }
  const converted: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(data)) {
    const text = convertValue(name, value, strip);
    if (text !== undefined) {
      converted[name] = text;
    }
  }
  return converted;
}

function convertValue(name: string, value: unknown, strip: boolean): unknown {
  switch (typeof value) {
    case 'object':
      return value ? convert(value, strip) : undefined;
    case 'string':
      return strip ? stripText(value) : value;
    case 'boolean':
      return settingsInWords.includes(name) ? String(value) : value ? '1' : '0';
    case 'number':
      return String(value);
    default:
      return undefined;
  }
}

function stripText(text: string): string {
  const stripped = stripUnicode(text);
  if (stripped !== text && !stripped.trim()) {
    throw new BlankTextError();
  }
  return stripped;
}
