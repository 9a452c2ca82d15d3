/**
 * Draws the raster font of the kitchen printers from the DejaVu fonts. The result is committed; neither the
 * build nor the tests run this. To draw it anew:
 *
 *   npm install --prefix /tmp/glyphs opentype.js@2.0.0 dejavu-fonts-ttf@2.37.3
 *   node tools/draw-glyphs.mjs /tmp/glyphs
 */
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join, resolve } from 'node:path';

const HEIGHT = 32;
/** The first row below the baseline: letters without a descender end on row 21. */
const BASELINE = 22;
/** 48 such cells fill the 576 dots of 80 mm paper, 32 of them the 384 dots of 58 mm paper. */
const LATIN_CELL = 12;
const LATIN_DOTS_PER_EM = 19.5;
/** Arabic is flattened a little, so that the hamza above an alef stays within the 32 rows. */
const ARABIC_DOTS_PER_EM = { x: 23, y: 20.5 };
/** Every dot is looked at in 6 × 6 places and is black when this share of them lies inside the letter. */
const SAMPLES = 6;
const BLACK_FROM = 0.42;
/** Whatever lies further left of the pen is cropped. */
const MIN_X0 = -1;
const MARGIN = 4;
const CURVE_STEPS = 8;

const FRENCH = 'ÀÂÄÇÉÈÊËÎÏÔÖÙÛÜŸŒÆàâäçéèêëîïôöùûüÿœæ';
const SYMBOLS = '«»°—–’…€';
const NON_JOINING = [0x0621, 0x0640, 0x060c, 0x061b, 0x061f, 0x066a, ...range(0x0660, 0x0669)];

/** Where Unicode keeps the drawn forms of each letter, and in which order they stand there. */
const FOUR_FORMS = [0xfe89, 0xfe8f, ...range(0xfe95, 0xfea5, 4), ...range(0xfeb1, 0xfee9, 4), 0xfef1];
const MORE_FOUR_FORMS = [0xfb56, 0xfb7a, 0xfb6a, 0xfbd3, 0xfb92];
const TWO_FORMS = [0xfe81, 0xfe83, 0xfe85, 0xfe87, 0xfe8d, 0xfe93, ...range(0xfea9, 0xfeaf, 2), 0xfeed];
const LAM_ALEFS = range(0xfef5, 0xfefb, 2);

const folder = resolve(process.argv[2] ?? '.');
const opentype = createRequire(join(folder, 'package.json'))('opentype.js');
const fonts = join(folder, 'node_modules', 'dejavu-fonts-ttf');
const target = join(import.meta.dirname, '..', 'apps/till-server/src/printing/bytes/arabic');

const mono = loadFont('DejaVuSansMono.ttf');
const sans = loadFont('DejaVuSans.ttf');
const glyphs = new Map();

for (const character of [
  ...range(0x20, 0x7e).map((code) => String.fromCharCode(code)),
  ...FRENCH,
  ...SYMBOLS,
]) {
  glyphs.set(character, draw(mono, character, LATIN_CELL, LATIN_DOTS_PER_EM));
}
for (const first of [...FOUR_FORMS, ...MORE_FOUR_FORMS]) addForms(first, 'sfim');
for (const first of [...TWO_FORMS, ...LAM_ALEFS]) addForms(first, 'sf');
// The letter yeh without dots has its joined forms elsewhere.
addForms(0xfeef, 'sf');
addForms(0xfbe8, 'im');
for (const code of NON_JOINING) glyphs.set(String.fromCharCode(code), drawArabic(String.fromCharCode(code)));

writeFileSync(join(target, 'glyph-table.generated.ts'), source());
copyFileSync(join(fonts, 'LICENSE'), join(target, 'glyph-table.LICENSE.txt'));
console.log(`${glyphs.size} glyphs drawn`);

function range(first, last, step = 1) {
  return Array.from({ length: Math.floor((last - first) / step) + 1 }, (_, at) => first + at * step);
}

function loadFont(file) {
  const bytes = readFileSync(join(fonts, 'ttf', file));
  return opentype.parse(bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.byteLength));
}

function addForms(first, forms) {
  for (const [at, form] of [...forms].entries()) {
    const drawn = String.fromCharCode(first + at);
    glyphs.set(`${drawn.normalize('NFKC')}:${form}`, drawArabic(drawn));
  }
}

function drawArabic(character) {
  const glyph = sans.charToGlyph(character);
  const advance = Math.round((glyph.advanceWidth / sans.unitsPerEm) * ARABIC_DOTS_PER_EM.x);
  return draw(sans, character, advance, ARABIC_DOTS_PER_EM.y);
}

/** Stretches the letter to a whole number of dots, so that joined letters meet at the edge of their cells. */
function draw(font, character, advance, dotsPerEm) {
  const glyph = font.charToGlyph(character);
  if (glyph.index === 0) throw new Error(`the font has no ${JSON.stringify(character)}`);
  const scaleX = advance / glyph.advanceWidth;
  const scaleY = dotsPerEm / font.unitsPerEm;
  const place = (x, y) => [x * scaleX + MARGIN, BASELINE - y * scaleY];
  const rows = blackDots(outline(glyph.path.commands, place), advance + 2 * MARGIN);
  return entry(advance, rows);
}

/** The letter's edges as straight lines. */
function outline(commands, place) {
  const edges = [];
  let start;
  let from;
  const lineTo = (to) => {
    edges.push([from, to]);
    from = to;
  };
  for (const command of commands) {
    if (command.type === 'M') {
      start = place(command.x, command.y);
      from = start;
    } else if (command.type === 'L') {
      lineTo(place(command.x, command.y));
    } else if (command.type === 'Q') {
      const [a, b, c] = [from, place(command.x1, command.y1), place(command.x, command.y)];
      for (let step = 1; step <= CURVE_STEPS; step++) {
        const t = step / CURVE_STEPS;
        lineTo([0, 1].map((axis) => (1 - t) ** 2 * a[axis] + 2 * t * (1 - t) * b[axis] + t ** 2 * c[axis]));
      }
    } else if (command.type === 'Z') {
      lineTo(start);
    } else {
      throw new Error(`unexpected outline command ${command.type}`);
    }
  }
  return edges;
}

/** One row of booleans for each row of dots, by the non-zero winding rule. */
function blackDots(edges, width) {
  return range(0, HEIGHT - 1).map((row) => {
    const hits = new Array(width).fill(0);
    for (let sample = 0; sample < SAMPLES; sample++) {
      const y = row + (sample + 0.5) / SAMPLES;
      const crossings = edges
        .filter(([[, y1], [, y2]]) => y1 <= y !== y2 <= y)
        .map(([[x1, y1], [x2, y2]]) => ({
          x: x1 + ((y - y1) / (y2 - y1)) * (x2 - x1),
          turn: y2 > y1 ? 1 : -1,
        }));
      for (let column = 0; column < width * SAMPLES; column++) {
        const x = (column + 0.5) / SAMPLES;
        const winding = crossings.reduce((sum, crossing) => sum + (crossing.x < x ? crossing.turn : 0), 0);
        if (winding !== 0) hits[Math.floor(column / SAMPLES)] += 1;
      }
    }
    return hits.map((count) => count >= BLACK_FROM * SAMPLES * SAMPLES);
  });
}

/** "advance,x0,width,bitmap": 32 rows, the leftmost dot in the highest bit. */
function entry(advance, rows) {
  const columns = range(0, rows[0].length - 1).filter((column) => rows.some((row) => row[column]));
  if (columns.length === 0) return `${advance},0,0,`;
  const first = Math.max(columns[0], MARGIN + MIN_X0);
  const width = columns.at(-1) - first + 1;
  const rowBytes = Math.ceil(width / 8);
  const bitmap = Buffer.alloc(HEIGHT * rowBytes);
  for (const [y, row] of rows.entries()) {
    for (let x = 0; x < width; x++) {
      if (row[first + x]) bitmap[y * rowBytes + (x >> 3)] |= 0x80 >> (x & 7);
    }
  }
  return `${advance},${first - MARGIN},${width},${bitmap.toString('base64')}`;
}

function source() {
  const escaped = (key) =>
    JSON.stringify(key).replace(/[^ -~]/g, (c) => `\\u${c.charCodeAt(0).toString(16).padStart(4, '0')}`);
  const lines = [...glyphs].map(([key, text]) => `  [${escaped(key)}, '${text}'],`);
  return `/**
 * Drawn by tools/draw-glyphs.mjs from the DejaVu fonts, whose licence stands beside this file.
 * An entry is "advance,x0,width,bitmap".
 */
export const GLYPH_HEIGHT = ${HEIGHT};

export const GLYPHS: ReadonlyMap<string, string> = new Map([
${lines.join('\n')}
]);
`;
}
