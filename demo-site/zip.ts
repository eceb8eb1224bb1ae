/*
 * Builds a zip archive in memory from names and contents. Each entry is written as a local header
 * with its data while its directory record is collected beside it; the directory and the end
 * record come last, because they need the final offsets and sizes.
 */
import { crc32, deflateRawSync } from 'node:zlib';

/** A zip archive with exactly these names, also those no honest tool would write. Names that end in "/" are folders. */
export function zip(entries: Readonly<Record<string, string | Uint8Array>>): Buffer {
  const parts: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [name, value] of Object.entries(entries)) {
    const nameBytes = Buffer.from(name);
    const plain = Buffer.from(value);
    // Folders are stored as they are, which must agree with the method written below: 0 for
    // stored, 8 for deflated.
    const packed = name.endsWith('/') ? plain : deflateRawSync(plain);
    // These 26 bytes stand both in the local header and in the directory record, so they are built
    // once.
    const fields = Buffer.alloc(26);
    fields.writeUInt16LE(20, 0); // version that can unpack it
    fields.writeUInt16LE(0x800, 2); // names are UTF-8
    fields.writeUInt16LE(name.endsWith('/') ? 0 : 8, 4);
    fields.writeUInt16LE(0, 6);
    fields.writeUInt16LE(0x5a21, 8); // 1 January 2025
    fields.writeUInt32LE(crc32(plain), 10);
    fields.writeUInt32LE(packed.length, 14);
    fields.writeUInt32LE(plain.length, 18);
    fields.writeUInt16LE(nameBytes.length, 22);
    parts.push(Buffer.from('PK\x03\x04', 'latin1'), fields, nameBytes, packed);
    const tail = Buffer.alloc(14);
    tail.writeUInt32LE(name.endsWith('/') ? 0x10 : 0, 6);
    tail.writeUInt32LE(offset, 10);
    directory.push(Buffer.from('PK\x01\x02\x14\x00', 'latin1'), fields, tail, nameBytes);
    // The 30 bytes before the name are 4 of signature and the 26 of `fields`.
    offset += 30 + nameBytes.length + packed.length;
  }
  const list = Buffer.concat(directory);
  const count = Object.keys(entries).length;
  const end = Buffer.alloc(18);
  end.writeUInt16LE(count, 4);
  end.writeUInt16LE(count, 6);
  end.writeUInt32LE(list.length, 8);
  end.writeUInt32LE(offset, 12);
  return Buffer.concat([...parts, list, Buffer.from('PK\x05\x06', 'latin1'), end]);
}
