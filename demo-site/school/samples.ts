/*
 * Turns short descriptions into SchoolFile records whose content is a function, so a list of files
 * costs little until one of them is read. Pictures, PDFs, the song and the archives go through
 * once, which keeps their finished bytes in a shared map under a key. Text, pages and pattern
 * files skip the map and are made again at each reading. The lists further down are put together
 * from these helpers when the module loads.
 */
import { bytes, pattern } from '../content.ts';
import type { Content } from '../content.ts';
import { landscape, melody, pdf } from '../pictures.ts';
import { zip } from '../zip.ts';
import type { SchoolFile } from './courses.ts';

/**
 * All cached kinds share these keys, and the first maker to run under a key decides the content
 * from then on. A key must therefore name everything that the bytes depend on.
 */
const made = new Map<string, Content>();

/** Made at the first reading, and once for all worlds. */
function once(key: string, make: () => string | Uint8Array): () => Content {
  return () => {
    let content = made.get(key);
    // Only a reading that finds nothing calls make; the inner assignment lets that same reading
    // return what it has just stored.
    if (!content) made.set(key, (content = bytes(make())));
    return content;
  };
}

export function textFile(name: string, value: string, path = '/', type?: string): SchoolFile {
  return { path, name, type, content: () => bytes(value) };
}

/** A page as it stands in packages and on its own. */
export function page(name: string, title: string, body: string, path = '/'): SchoolFile {
  // Title and body go in unescaped, so callers pass text that is already HTML.
  const html = `<!doctype html><html><head><meta charset="utf-8"><title>${title}</title></head><body><h1>${title}</h1>${body}</body></html>`;
  return textFile(name, html, path, 'text/html');
}

/**
 * The key holds seed and size but neither name nor path: picture('pool.png', 91) is kept as
 * picture91-640x360, and the same drawing under another name isn't made twice.
 */
export function picture(name: string, seed: number, path = '/', width = 640, height = 360): SchoolFile {
  return {
    path,
    name,
    type: 'image/png',
    content: once(`picture${seed}-${width}x${height}`, () => landscape(seed, width, height)),
  };
}

export function pdfFile(name: string, title: string, lines: readonly string[], path = '/'): SchoolFile {
  return { path, name, type: 'application/pdf', content: once(`pdf${title}${lines.join()}`, () => pdf(title, lines)) };
}

export function song(name: string, path = '/'): SchoolFile {
  return { path, name, type: 'audio/wav', content: once('melody', () => melody()) };
}

export function largeFile(name: string, size: number, seed: number, path = '/'): SchoolFile {
  // Stays out of the map, which would otherwise hold on to 300 MB after one reading of the largest
  // file.
  return { path, name, type: 'application/octet-stream', content: () => pattern(size, seed) };
}

const MB = 1024 * 1024;

/** Names that break whoever joins addresses by hand. */
export const AWKWARD_NAMES: readonly SchoolFile[] = [
  textFile('Übung.txt', 'Übung macht den Meister.\n'),
  textFile('作业.txt', '请在星期五之前交作业。\n'),
  textFile('100% sure.txt', 'The name holds a percent sign and a blank.\n'),
  textFile('chapter #2.txt', 'The name holds a number sign.\n'),
  textFile('why? & how+.txt', 'The name holds a question mark, an ampersand and a plus.\n'),
  textFile('%41.txt', 'The name looks encoded and is not.\n'),
  textFile('deep file.txt', 'In folders with names of their own.\n', '/Übungen für März/第1章/'),
];

/**
 * broken.zip is cut after 40 bytes, which removes the directory that a zip has at its end.
 * climbing.zip has an entry whose path leads out of the target folder. many.zip spreads 1500 files
 * over 20 folders, 75 in each.
 */
export const ARCHIVES: readonly SchoolFile[] = [
  {
    path: '/',
    name: 'package.zip',
    type: 'application/zip',
    content: once('package.zip', () =>
      zip({
        'index.html':
          '<!doctype html><title>Package</title><link rel="stylesheet" href="style/main.css"><h1>It works</h1>',
        'style/': '',
        'style/main.css': 'body { font-family: sans-serif }',
        'data/level 1/level 2/Tiefe Wörter.txt': 'nested',
        'data/empty/': '',
        'data/作.txt': '作',
      }),
    ),
  },
  { path: '/', name: 'empty.zip', type: 'application/zip', content: once('empty.zip', () => zip({})) },
  {
    path: '/',
    name: 'broken.zip',
    type: 'application/zip',
    content: once('broken.zip', () => zip({ 'a.txt': 'a'.repeat(500), 'b.txt': 'b' }).subarray(0, 40)),
  },
  {
    path: '/',
    name: 'climbing.zip',
    type: 'application/zip',
    content: once('climbing.zip', () => zip({ 'good.txt': 'good', '../../escaped.txt': 'must never be written' })),
  },
  {
    path: '/',
    name: 'many.zip',
    type: 'application/zip',
    content: once('many.zip', () =>
      zip(Object.fromEntries(Array.from({ length: 1500 }, (_, i) => [`part ${i % 20}/file ${i}.txt`, `file ${i}\n`]))),
    ),
  },
];

/**
 * Seeds 1 to 6 differ from each other and from those of SMALL_FILES, which start at 1000.
 */
export const SIZES: readonly SchoolFile[] = [
  largeFile('1 MB.bin', MB, 1),
  largeFile('3 MB.bin', 3 * MB, 2),
  largeFile('25 MB.bin', 25 * MB, 3),
  largeFile('100 MB.bin', 100 * MB, 4),
  largeFile('300 MB.bin', 300 * MB, 5),
  { ...largeFile('no length.bin', 300_000, 6), withoutLength: true },
  textFile('empty.txt', ''),
];

/** 200 small files of different sizes, the largest 20 kB. */
export const SMALL_FILES: readonly SchoolFile[] = Array.from({ length: 200 }, (_, index) =>
  largeFile(
    `small ${String(index).padStart(3, '0')}.bin`,
    100 + ((index * 997) % 20_000),
    1000 + index,
    index % 4 ? '/' : `/set ${index % 5}/`,
  ),
);
