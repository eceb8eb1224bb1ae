// Draws the pictures of files and folders. Run it after a change here: node tools/file-icons.mjs
import { chromium } from 'playwright';
import { findBrowser } from './lib/install.mjs';

const folder = new URL('../src/assets/img/files/', import.meta.url);

const red = '#c62f2f';
const orange = '#c05a00';
const amber = '#9a6b00';
const green = '#2c7d46';
const teal = '#0b7480';
const blue = '#2467b8';
const violet = '#7b4bb3';
const pink = '#b83a78';
const grey = '#5f6b78';

/** What is drawn on a sheet: white lines around its middle. */
const drawings = {
  lines: 'M20 30h24M20 37h24M20 44h24M20 51h14',
  grid: 'M20 30h24v21H20zM20 37h24M20 44h24M30 30v21',
  bars: 'M22 52v-9M32 52V30M42 52V37',
  screen: 'M19 30h26v16H19zM32 46v7M26 53h12',
  note: 'M28 48V31l14-3v17',
  noteHeads: '<circle cx="24.500" cy="48" r="4"/><circle cx="38.500" cy="45" r="4"/>',
  play: '<path d="M25 29v22l19-11z"/>',
  hills: 'M19 51l9-13 6 8 4-5 7 10z',
  sun: '<circle cx="40" cy="32" r="3.500"/>',
  barrel: 'M21 32c0-5 22-5 22 0v17c0 5-22 5-22 0zM21 32c0 5 22 5 22 0M21 40.500c0 5 22 5 22 0',
  zip: 'M32 20v3M32 27v3M32 34v3M27 42h10v9H27z',
  tags: 'M26 33l-7 7 7 7M38 33l7 7-7 7',
  braces: 'M28 30c-6 0-1 10-7 10 6 0 1 10 7 10M36 30c6 0 1 10 7 10-6 0-1 10-7 10',
  shapes: 'M20 30h12v12H20zM44 45a6 6 0 1 1-12 0 6 6 0 0 1 12 0z',
  bolt: '<path d="M35 26 22 43h9l-3 12 14-18h-9z"/>',
  pen: 'M22 51l2-8 16-16 6 6-16 16zM36 31l6 6',
  globe: 'M44 40a12 12 0 1 1-24 0 12 12 0 0 1 24 0zM20 40h24M32 28c-7 7-7 17 0 24 7-7 7-17 0-24z',
  book: 'M32 33c-4-3-8-3-13-2v19c5-1 9-1 13 2 4-3 8-3 13-2V31c-5-1-9-1-13 2zM32 33v19',
  arrow: 'M32 30v16M25 39l7 7 7-7M21 53h22',
  sum: 'M42 30H22l11 10-11 11h20',
};

/** Name of the picture: its colour, then drawings or a short text. */
const icons = {
  archive: [amber, 'zip'],
  audio: [pink, 'note', 'noteHeads'],
  avi: [violet, '"AVI"'],
  base: [teal, 'barrel'],
  bmp: [teal, '"BMP"'],
  calc: [green, 'grid'],
  chart: [green, 'bars'],
  document: [blue, 'lines'],
  draw: [orange, 'shapes'],
  eps: [orange, '"EPS"'],
  epub: [green, 'book'],
  flash: [red, 'bolt'],
  gif: [teal, '"GIF"'],
  h5p: [blue, '"H5P"'],
  html: [orange, 'globe'],
  image: [teal, 'hills', 'sun'],
  impress: [orange, 'screen'],
  isf: [violet, '"ISF"'],
  jpeg: [teal, '"JPG"'],
  markup: [grey, 'tags'],
  math: [violet, 'sum'],
  mp3: [pink, '"MP3"'],
  mpeg: [violet, '"MPG"'],
  oth: [blue, 'globe'],
  pdf: [red, '"PDF"'],
  png: [teal, '"PNG"'],
  powerpoint: [orange, 'screen'],
  psd: [blue, '"PSD"'],
  publisher: [teal, '"PUB"'],
  quicktime: [violet, '"MOV"'],
  sourcecode: [grey, 'braces'],
  spreadsheet: [green, 'grid'],
  tavlin: [orange, 'arrow'],
  text: [grey, 'lines'],
  tiff: [teal, '"TIF"'],
  unknown: [grey, '"?"'],
  video: [violet, 'play'],
  wav: [pink, '"WAV"'],
  wmv: [violet, '"WMV"'],
  writer: [blue, 'pen'],
};

/**
 * A name in quotes is lettering, any other a key of the drawings. The size follows the text: "?"
 * gets 30 and a lower baseline (51), "PDF" gets 17 at 46, and "WAV" only 15, because a W is wide
 * and the sheet is not.
 */
function draw(name) {
  if (name.startsWith('"')) {
    const text = name.slice(1, -1);
    const size = text.length === 1 ? 30 : text.includes('W') ? 15 : 17;
    return `<text x="32" y="${text.length > 1 ? 46 : 51}" font-size="${size}" text-anchor="middle">${text}</text>`;
  }
  // A drawing that starts with "<" is finished markup and takes its white fill from the
  // surrounding svg. Anything else is path data, stroked in white with the fill turned off;
  // otherwise its open lines would become filled areas.
  const shape = drawings[name];
  return shape.startsWith('<')
    ? shape
    : `<path d="${shape}" fill="none" stroke="#fff" stroke-width="3" stroke-linejoin="round" stroke-linecap="round"/>`;
}

/**
 * Fill and font are set on the root so that texts and finished shapes inherit them. The 64 by 64
 * units match the viewport of the page that is photographed below.
 */
function svg(content) {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64" fill="#fff"
    font-family="Liberation Sans, Arial, sans-serif" font-weight="bold">${content}</svg>`;
}

/**
 * The coloured page has its upper right corner cut from (38, 3) to (54, 19), and the
 * half-transparent white path lays the folded corner there. The drawings come last because later
 * elements cover earlier ones; several names, as for audio, are drawn on top of each other.
 */
const sheet = (color, ...names) =>
  svg(`<path fill="${color}" d="M14 3h24l16 16v38a4 4 0 0 1-4 4H14a4 4 0 0 1-4-4V7a4 4 0 0 1 4-4z"/>
    <path fill="#fff" fill-opacity=".45" d="M38 3l16 16H42a4 4 0 0 1-4-4z"/>${names.map(draw).join('')}`);

/**
 * Two layers: the darker back with its tab, then the lighter front, which covers the back from y
 * 25 down.
 */
const closedFolder = svg(`<path fill="#b07a10" d="M10 14h14l5 6h25a4 4 0 0 1 4 4v5H6V18a4 4 0 0 1 4-4z"/>
  <path fill="#dca32f" d="M6 25h52v24a4 4 0 0 1-4 4H10a4 4 0 0 1-4-4z"/>`);

/**
 * The first item of an icon is its colour, and whatever follows is drawn. So [teal, 'hills',
 * 'sun'] becomes one teal sheet with both shapes.
 */
const pictures = Object.entries(icons).map(([name, [color, ...names]]) => [name, sheet(color, ...names)]);
// The folder is no sheet with a drawing, so it joins the list as finished markup.
pictures.push(['folder', closedFolder]);

/**
 * One browser and one page serve for all pictures; only the content changes between screenshots.
 */
const browser = await chromium.launch({ executablePath: await findBrowser() });
const page = await browser.newPage({ viewport: { width: 64, height: 64 } });
for (const [name, picture] of pictures) {
  // Without the zero margin, the browser's own body margin would push the picture partly out of
  // the 64 pixel viewport.
  await page.setContent(`<body style="margin: 0">${picture}`);
  // Leaving out the background keeps the area around the sheet transparent instead of white. The
  // name decides the file: pdf becomes pdf-64.png.
  await page.screenshot({ path: new URL(`${name}-64.png`, folder).pathname, omitBackground: true });
}
await browser.close();
console.log(`${pictures.length} pictures`);
