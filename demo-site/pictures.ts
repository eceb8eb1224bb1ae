/*
 * Makes pictures, a logo, a PDF and a sound from numbers and text alone, so the same arguments
 * give the same result. `landscape` and `portrait` each hand `png` a function that tells the
 * colour at a point, with x and y running from 0 to just below 1. The binary formats are written
 * by hand: their lengths and offsets must agree with the bytes around them.
 */
import { crc32, deflateSync } from 'node:zlib';

type Colour = readonly [number, number, number];

/**
 * A chunk is length, type, data and checksum. The length counts the data only, but the checksum
 * covers the type too; `frame` holds both numbers and is cut in two around the body.
 */
function pngPart(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}

export function png(width: number, height: number, colourAt: (x: number, y: number) => Colour): Buffer {
  // A row has one filter byte before its pixels, left at 0 for "no filter". At width 100 it takes
  // 301 bytes, so row 2 starts at 602.
  const rows = Buffer.alloc(height * (width * 3 + 1));
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) rows.set(colourAt(x / width, y / height), y * (width * 3 + 1) + 1 + x * 3);
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Eight bits a channel, RGB, and no interlacing.
  header.set([8, 2, 0, 0, 0], 8);
  const parts = [pngPart('IHDR', header), pngPart('IDAT', deflateSync(rows)), pngPart('IEND', Buffer.alloc(0))];
  // As latin1, `\x89` stays one byte; UTF-8 would make two of it and spoil the signature.
  return Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), ...parts]);
}

/** A landscape of soft hills whose colours follow from the number: every course and text gets one of its own. */
export function landscape(seed: number, width = 640, height = 360): Buffer {
  // Neighbouring numbers land far apart on the colour circle: 1 gives 137.5, 2 gives 275, 3 gives
  // 52.5.
  const hue = (seed * 137.5) % 360;
  const colour = (turn: number, light: number): Colour => {
    // The channels follow one cosine, a third of a turn apart.
    const wave = (shift: number) => Math.round(255 * (light + 0.22 * Math.cos(((hue + turn - shift) * Math.PI) / 180)));
    return [wave(0), wave(120), wave(240)].map((value) => Math.max(0, Math.min(255, value))) as unknown as Colour;
  };
  const ridge = (x: number, level: number) =>
    0.35 +
    level * 0.17 +
    0.07 * Math.sin(x * (5 + level * 2) + seed * (level + 1)) +
    0.03 * Math.sin(x * 17 + seed + level);
  return png(width, height, (x, y) => {
    let level = -1;
    // y grows downwards and each further ridge lies lower. Leaving the waves aside, the crests are
    // at 0.35, 0.52, 0.69 and 0.86, so y 0.6 passes two of them and ends at level 1; -1 is sky.
    while (level < 3 && y > ridge(x, level + 1)) level++;
    return level < 0 ? colour(40, 0.78 - y * 0.2) : colour(level * 14, 0.62 - level * 0.12);
  });
}

const SKIN: readonly Colour[] = [
  [255, 219, 186],
  [240, 194, 155],
  [214, 160, 116],
  [176, 120, 78],
  [130, 83, 51],
  [92, 57, 36],
];
const HAIR: readonly Colour[] = [
  [38, 28, 24],
  [84, 52, 30],
  [150, 98, 48],
  [214, 172, 96],
  [120, 40, 24],
  [170, 170, 174],
];
const CLOTH: readonly Colour[] = [
  [10, 92, 85],
  [196, 74, 58],
  [52, 84, 150],
  [226, 168, 52],
  [112, 72, 130],
  [70, 74, 84],
];
const GROUND: readonly Colour[] = [
  [214, 234, 232],
  [250, 232, 214],
  [222, 226, 246],
  [236, 240, 214],
  [246, 222, 232],
];
const GREY: Colour = [176, 184, 190];

/** A head and shoulders, for people. Number 0 is the grey figure of those who have no picture. */
export function portrait(seed: number, size = 100): Buffer {
  // `step` makes one number pick differently from each table. `>>>` gives an unsigned value, so
  // the remainder is a valid index.
  const pick = (colours: readonly Colour[], step: number) =>
    seed ? colours[(Math.imul(seed * 31 + step, 2654435761) >>> 8) % colours.length] : GREY;
  const [skin, hair, cloth, ground] = [
    pick(SKIN, 5),
    pick(HAIR, 7),
    pick(CLOTH, 11),
    seed ? pick(GROUND, 3) : ([232, 236, 238] as const),
  ];
  const long = seed % 3 === 1;
  const inside = (x: number, y: number, cx: number, cy: number, rx: number, ry: number) =>
    ((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2 < 1;
  const at = (x: number, y: number): Colour => {
    // The tests run from front to back: face, hair, neck, clothes. Skin starts below 0.36 so that
    // hair covers the forehead; the grey figure has no hair and keeps its whole head.
    if (inside(x, y, 0.5, 0.46, 0.17, 0.21) && (y > 0.36 || !seed)) return skin;
    if (seed && (inside(x, y, 0.5, 0.38, 0.215, 0.2) || (long && inside(x, y, 0.5, 0.52, 0.24, 0.27)))) return hair;
    if (seed && inside(x, y, 0.5, 0.7, 0.075, 0.12)) return skin;
    return inside(x, y, 0.5, 1.07, 0.38, 0.34) ? cloth : ground;
  };
  // Four samples for each point make the edges smooth.
  const step = 0.5 / size;
  return png(size, size, (x, y) => {
    const samples = [at(x, y), at(x + step, y), at(x, y + step), at(x + step, y + step)];
    return [0, 1, 2].map((part) => samples.reduce((sum, one) => sum + one[part], 0) / 4) as unknown as Colour;
  });
}

/** The school's sign: a wave in a circle, and its name. */
export function logo(name: string): string {
  const wave = 'M14 62q12-12 24 0t24 0t24 0v24a36 36 0 0 1-72 0z';
  return `<svg xmlns="http://www.w3.org/2000/svg" width="360" height="100" viewBox="0 0 360 100">
<defs><clipPath id="c"><circle cx="50" cy="50" r="36"/></clipPath></defs>
<circle cx="50" cy="50" r="40" fill="#0a5c55"/><path clip-path="url(#c)" d="${wave}" fill="#bfe3ea"/><circle cx="62" cy="36" r="8" fill="#f4c95d"/>
<text x="106" y="61" font-family="Georgia, serif" font-size="30" fill="#0a5c55">${name}</text></svg>`;
}

/** A page of plain text that every PDF viewer opens. */
export function pdf(title: string, lines: readonly string[]): Buffer {
  // Brackets and backslashes have a meaning in PDF strings and need a backslash. What does not fit
  // one latin1 byte becomes `?`, so that string lengths below equal byte counts.
  const plain = (value: string) => value.replace(/[()\\]/g, '\\$&').replace(/[^\x20-\xff]/g, '?');
  const text = [
    `BT /F1 20 Tf 60 770 Td (${plain(title)}) Tj ET`,
    ...lines.map((line, index) => `BT /F1 12 Tf 60 ${735 - index * 18} Td (${plain(line)}) Tj ET`),
  ].join('\n');
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  ];
  let file = '%PDF-1.4\n';
  // The offset is noted before the object is appended, because the table must point at its first
  // byte.
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return place;
  });
  const table = file.length;
  file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  // The format wants exactly 20 bytes an entry, hence the padding and the space before the line
  // break.
  file += places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('');
  file += `trailer << /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF\n`;
  return Buffer.from(file, 'latin1');
}

/** A short melody, so that players have something to play. */
export function melody(seconds = 6): Buffer {
  const rate = 8000;
  const notes = [262, 294, 330, 392, 440, 392, 330, 294];
  // A header of 44 bytes, then two bytes a sample: 96044 for six seconds.
  const sound = Buffer.alloc(44 + rate * seconds * 2);
  sound.write('RIFF', 0, 'latin1');
  sound.writeUInt32LE(sound.length - 8, 4);
  sound.write('WAVEfmt ', 8, 'latin1');
  sound.writeUInt32LE(16, 16);
  sound.writeUInt16LE(1, 20);
  sound.writeUInt16LE(1, 22);
  sound.writeUInt32LE(rate, 24);
  sound.writeUInt32LE(rate * 2, 28);
  sound.writeUInt16LE(2, 32);
  sound.writeUInt16LE(16, 34);
  sound.write('data', 36, 'latin1');
  sound.writeUInt32LE(sound.length - 44, 40);
  for (let i = 0; i < rate * seconds; i++) {
    // Two notes a second: sample 4000 begins the second one, 294, and after four seconds the tune
    // starts again.
    const note = notes[Math.floor((i / rate) * 2) % notes.length];
    const fade = 1 - (((i / rate) * 2) % 1);
    sound.writeInt16LE(Math.round(9000 * fade * Math.sin((2 * Math.PI * note * i) / rate)), 44 + i * 2);
  }
  return sound;
}
