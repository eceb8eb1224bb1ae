/*
 * Turns text in PHP's `serialize` format into JavaScript values, and ports one PHP string
 * function. `unserialize` gives the text to a Reader that serves once: its `position` only moves
 * forward through the UTF-8 bytes, while `readValue` calls itself for the contents of arrays and
 * objects. A throw at any depth ends in one catch, which logs it and returns false.
 */
import { CoreLogger } from '@/singletons/logger';

const logger = CoreLogger.getInstance('CoreTextUtilsProvider');

/** The value in a text that PHP's `serialize` wrote; false when it can't be read. */
export function unserialize(data: unknown): unknown {
  try {
    if (typeof data !== 'string') {
      throw new Error('Not a text');
    }
    return new Reader(data).readValue();
  } catch (error) {
    logger.error('Cannot unserialize PHP data', error);
    // A stored `b:0;` gives false as well, so the result alone doesn't tell a failure from that
    // value.
    return false;
  }
}

/** Works on bytes: the lengths in the format count them. */
class Reader {
  private readonly bytes: Uint8Array;
  /**
   * With `fatal`, bytes that aren't UTF-8 throw instead of becoming replacement characters;
   * `ignoreBOM` keeps a leading byte order mark in the text.
   */
  private readonly decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });
  private position = 0;
  /** All values read so far, for references to them. */
  private readonly values: { value?: unknown }[] = [];

  constructor(data: string) {
    this.bytes = new TextEncoder().encode(data);
  }

  readValue(): unknown {
    const kind = this.readByte();
    if (kind === 'r' || kind === 'R') {
      this.expect(':');
      return this.referenced(Number(this.readUntil(';', /^\d+$/)));
    }
    const slot: { value?: unknown } = {};
    // Takes its number before the contents are read, so a container comes before its elements: in
    // `a:2:{i:0;s:1:"x";i:1;R:2;}` the array is 1, "x" is 2, and `R:2` gives "x". Keys take no
    // number.
    this.values.push(slot);
    slot.value = this.readKind(kind, slot);
    return slot.value;
  }

  private referenced(index: number): unknown {
    const slot = this.values[index - 1];
    // References count from 1. A slot without `value` is still being read, such as an array that
    // refers to itself.
    if (!slot || !('value' in slot)) {
      throw new Error(`No value ${index} to refer to`);
    }
    return slot.value;
  }

  private readKind(kind: string, slot: { value?: unknown }): unknown {
    if (kind === 'N') {
      this.expect(';');
      return null;
    }
    this.expect(':');
    switch (kind) {
      case 'b':
        return this.readUntil(';', /^[01]$/) === '1';
      case 'i':
        return Number(this.readUntil(';', /^[+-]?\d+$/));
      case 'd':
        return readFloat(this.readUntil(';', /^(?:NAN|-?INF|[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?)$/));
      case 's':
      case 'S':
        return this.readString(kind === 'S');
      case 'a':
        return this.readArray();
      case 'O':
        return this.readObject(slot);
      default:
        throw new Error(`Unknown kind of value "${kind}"`);
    }
  }

  private readString(escaped: boolean): string {
    const text = this.readQuoted(escaped);
    this.expect(';');
    return text;
  }

  private readQuoted(escaped = false): string {
    // The length, not the next quote, ends the content: `s:3:"a"b";` gives a"b.
    const length = Number(this.readUntil(':', /^\d+$/));
    this.expect('"');
    const content = escaped ? this.takeEscaped(length) : this.take(length);
    this.expect('"');
    return this.decoder.decode(content);
  }

  private readArray(): unknown {
    const entries = this.readEntries();
    // One text key makes the whole result an object. With number keys alone it is an array, where
    // keys 0 and 2 leave a hole at 1.
    if (entries.some(([key]) => typeof key === 'string')) {
      return Object.fromEntries(entries);
    }
    const list: unknown[] = [];
    for (const [key, value] of entries) {
      list[key as number] = value;
    }
    return list;
  }

  private readObject(slot: { value?: unknown }): unknown {
    const className = this.readQuoted();
    if (className !== 'stdClass') {
      throw new Error(`Objects of the class ${className} are not supported`);
    }
    this.expect(':');
    // Its own properties can refer to it.
    const object = (slot.value = {});
    // Fills the object already in the slot; a new one would leave inner references pointing at an
    // empty object.
    return Object.assign(object, Object.fromEntries(this.readEntries()));
  }

  private readEntries(): [string | number, unknown][] {
    const count = Number(this.readUntil(':', /^\d+$/));
    this.expect('{');
    const entries: [string | number, unknown][] = [];
    for (let i = 0; i < count; i++) {
      const key = this.readKey();
      entries.push([key, this.readValue()]);
    }
    this.expect('}');
    return entries;
  }

  private readKey(): string | number {
    const kind = this.readByte();
    if (kind !== 'i' && kind !== 's' && kind !== 'S') {
      throw new Error(`Unknown kind of key "${kind}"`);
    }
    this.expect(':');
    return kind === 'i' ? Number(this.readUntil(';', /^[+-]?\d+$/)) : this.readString(kind === 'S');
  }

  private take(length: number): Uint8Array {
    // Needed because `subarray` would silently return fewer bytes.
    if (this.position + length > this.bytes.length) {
      throw new Error('The text ends too early');
    }
    return this.bytes.subarray(this.position, (this.position += length));
  }

  /**
   * Here the length counts decoded bytes: `S:1:"\41";` holds one byte, 65, which is "A".
   */
  private takeEscaped(length: number): Uint8Array {
    const content: number[] = [];
    while (content.length < length) {
      const character = this.readByte();
      content.push(character === '\\' ? parseInt(this.readByte() + this.readByte(), 16) : character.charCodeAt(0));
    }
    return new Uint8Array(content);
  }

  private readByte(): string {
    return String.fromCharCode(this.take(1)[0]);
  }

  private expect(character: string): void {
    if (this.readByte() !== character) {
      throw new Error(`"${character}" is missing at ${this.position - 1}`);
    }
  }

  /**
   * Consumes the end character without returning it. The pattern has to run before callers use
   * `Number`, which would turn an empty text into 0.
   */
  private readUntil(end: string, allowed: RegExp): string {
    let text = '';
    for (let character = this.readByte(); character !== end; character = this.readByte()) {
      text += character;
    }
    if (!allowed.test(text)) {
      throw new Error(`"${text}" is not expected here`);
    }
    return text;
  }
}

function readFloat(text: string): number {
  return text === 'NAN' ? NaN : Number(text.replace('INF', 'Infinity'));
}

/** PHP's function of this name: a negative start or length counts from the end. */
export function substrReplace(str: string, replace: string, start: number, length = str.length): string {
  const from = start < 0 ? Math.max(str.length + start, 0) : Math.min(start, str.length);
  // Never before `from`, so no text is doubled. For "abcdef" with start 1 and length -1, `from` is
  // 1 and `to` is 5: "a", the replacement, "f".
  const to = length < 0 ? Math.max(str.length + length, from) : Math.min(from + length, str.length);
  return str.slice(0, from) + replace + str.slice(to);
}
