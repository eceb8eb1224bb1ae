import { crc32, deflateSync } from 'node:zlib';

type Colour = readonly [number, number, number];

function pngPart(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}

export function png(width: number, height: number, colourAt: (x: number, y: number) => Colour): Buffer {
  const rows = Buffer.alloc(height * (width * 3 + 1));
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) rows.set(colourAt(x / width, y / height), y * (width * 3 + 1) + 1 + x * 3);
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2, 0, 0, 0], 8);
  const parts = [pngPart('IHDR', header), pngPart('IDAT', deflateSync(rows)), pngPart('IEND', Buffer.alloc(0))];
  return Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), ...parts]);
}

/** A landscape of soft hills whose colours follow from the number: every course and text gets one of its own. */
export function landscape(seed: number, width = 640, height = 360): Buffer {
  const hue = (seed * 137.5) % 360;
  const colour = (turn: number, light: number): Colour => {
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
    while (level < 3 && y > ridge(x, level + 1)) level++;
    return level < 0 ? colour(40, 0.78 - y * 0.2) : colour(level * 14, 0.62 - level * 0.12);
  });
}

/** A head and shoulders, for people. */
export function portrait(seed: number, size = 100): Buffer {
  const tone = 0.35 + ((seed * 7) % 11) / 18;
  const skin: Colour = [Math.round(250 * tone + 5), Math.round(205 * tone + 5), Math.round(170 * tone + 5)];
  const hair: Colour = [30 + ((seed * 53) % 120), 25 + ((seed * 31) % 70), 20 + ((seed * 17) % 50)];
  const ground: Colour = [120 + ((seed * 71) % 110), 130 + ((seed * 43) % 100), 140 + ((seed * 29) % 100)];
  const shirt: Colour = [40 + ((seed * 97) % 160), 50 + ((seed * 61) % 140), 70 + ((seed * 37) % 150)];
  const inside = (x: number, y: number, cx: number, cy: number, rx: number, ry: number) =>
    ((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2 < 1;
  return png(size, size, (x, y) => {
    if (inside(x, y, 0.5, 0.47, 0.17, 0.22) && y > 0.33) return skin;
    if (inside(x, y, 0.5, 0.4, 0.23, 0.25)) return hair;
    if (inside(x, y, 0.5, 1.05, 0.38, 0.36)) return shirt;
    return ground;
  });
}

/** A page of plain text that every PDF viewer opens. */
export function pdf(title: string, lines: readonly string[]): Buffer {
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
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return place;
  });
  const table = file.length;
  file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  file += places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('');
  file += `trailer << /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF\n`;
  return Buffer.from(file, 'latin1');
}

/** A short melody, so that players have something to play. */
export function melody(seconds = 6): Buffer {
  const rate = 8000;
  const notes = [262, 294, 330, 392, 440, 392, 330, 294];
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
    const note = notes[Math.floor((i / rate) * 2) % notes.length];
    const fade = 1 - (((i / rate) * 2) % 1);
    sound.writeInt16LE(Math.round(9000 * fade * Math.sin((2 * Math.PI * note * i) / rate)), 44 + i * 2);
  }
  return sound;
}
