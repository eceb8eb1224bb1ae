// Reads a package that came as a zip archive, file by file and without unpacking it first. Part of the worker that plays
// packages (sw.js).

/** Smaller archives are read at once: hundreds of small reads would take longer. */
const READ_AT_ONCE = 64 * 1024 * 1024;

const TYPES = {
  css: 'text/css',
  gif: 'image/gif',
  htm: 'text/html',
  html: 'text/html',
  ico: 'image/x-icon',
  jpeg: 'image/jpeg',
  jpg: 'image/jpeg',
  js: 'text/javascript',
  json: 'application/json',
  mjs: 'text/javascript',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  png: 'image/png',
  svg: 'image/svg+xml',
  ttf: 'font/ttf',
  txt: 'text/plain',
  webm: 'video/webm',
  webp: 'image/webp',
  woff: 'font/woff',
  woff2: 'font/woff2',
  xml: 'text/xml',
};

/**
 * Gives a function that answers for a path: with its type and its content, or with nothing. What is rare, such as other
 * types, very large archives or old encodings of names, is left to the app, which reads archives too.
 */
async function openArchive(archive) {
  const whole = archive.size <= READ_AT_ONCE ? new Uint8Array(await archive.arrayBuffer()) : undefined;
  const read = async (from, to) =>
    whole?.subarray(from, to) ?? new Uint8Array(await archive.slice(from, to).arrayBuffer());
  const files = await readDirectory(archive.size, read);
  // Players ask for a film in many parts.
  const films = new Map();

  return async (path) => {
    const file = files.get(path);
    const type = TYPES[/\.([^./]+)$/.exec(path)?.[1].toLowerCase()];
    if (!file || !type) {
      return undefined;
    }
    const content = films.get(path) ?? unpack(file, read);
    if (/^(audio|video)/.test(type)) {
      films.set(path, content);
    }
    return { type, content: await content };
  };
}

async function unpack({ start, size, isPacked }, read) {
  // The header before the content has a length of its own.
  const header = viewOf(await read(start, start + 30));
  const from = start + 30 + header.getUint16(26, true) + header.getUint16(28, true);
  const content = await read(from, from + size);
  if (!isPacked) {
    return content;
  }
  // Written by hand: the way through a blob takes a hundred times longer than the unpacking of a small file.
  const { writable, readable } = new DecompressionStream('deflate-raw');
  const writer = writable.getWriter();
  const written = Promise.all([writer.write(content), writer.close()]);
  const [unpacked] = await Promise.all([new Response(readable).arrayBuffer(), written]);
  return new Uint8Array(unpacked);
}

/** The list of files stands at the end of an archive. */
async function readDirectory(size, read) {
  const files = new Map();
  const tail = await read(Math.max(0, size - 65_557), size);
  const view = viewOf(tail);
  let end = tail.length - 22;
  while (end >= 0 && view.getUint32(end, true) !== 0x06054b50) {
    end--;
  }
  if (end < 0) {
    return files;
  }
  const from = view.getUint32(end + 16, true);
  const list = await read(from, from + view.getUint32(end + 12, true));
  const entries = viewOf(list);
  for (let place = 0; place + 46 <= list.length && entries.getUint32(place, true) === 0x02014b50;) {
    const flags = entries.getUint16(place + 8, true);
    const method = entries.getUint16(place + 10, true);
    const nameEnd = place + 46 + entries.getUint16(place + 28, true);
    const name = new TextDecoder().decode(list.subarray(place + 46, nameEnd)).replaceAll('\\', '/');
    const isLocked = flags & 1;
    if (!isLocked && (method === 0 || method === 8)) {
      files.set(name.replace(/^(\.?\/)+/, ''), {
        start: entries.getUint32(place + 42, true),
        size: entries.getUint32(place + 20, true),
        isPacked: method === 8,
      });
    }
    place = nameEnd + entries.getUint16(place + 30, true) + entries.getUint16(place + 32, true);
  }
  return files;
}

function viewOf(bytes) {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}
