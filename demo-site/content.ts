/** The bytes of a file, made when they are read: large ones never stand in memory. */
export interface Content {
  readonly size: number;
  /** The bytes from `from` up to, not with, `to`. */
  read(from: number, to: number): Iterable<Uint8Array>;
}

export function bytes(value: string | Uint8Array): Content {
  const buffer = typeof value === 'string' ? Buffer.from(value) : value;
  return {
    size: buffer.length,
    *read(from, to) {
      yield buffer.subarray(from, to);
    },
  };
}

const BLOCK = 256 * 1024;

/**
 * Content that every reader can check: the 32-bit word (little endian) at byte 4n is
 * `Math.imul(n + seed, 2654435761)`.
 */
export function pattern(size: number, seed = 0): Content {
  return {
    size,
    *read(from, to) {
      let place = from;
      while (place < to) {
        const start = Math.floor(place / BLOCK) * BLOCK;
        const words = new Uint32Array(BLOCK / 4);
        for (let i = 0; i < words.length; i++) words[i] = Math.imul(start / 4 + i + seed, 2654435761);
        const end = Math.min(start + BLOCK, to);
        yield new Uint8Array(words.buffer, place - start, end - place);
        place = end;
      }
    },
  };
}
