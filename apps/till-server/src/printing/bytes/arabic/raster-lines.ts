import type { Alignment } from '../escpos-builder.ts';
import { GLYPH_HEIGHT } from './glyph-table.generated.ts';
import { glyph, measureDots } from './glyphs.ts';
import { layoutLine } from './line-order.ts';

export interface BandOptions {
  /** The paper's printable width. */
  dots: number;
  scaleW?: number;
  scaleH?: number;
  bold?: boolean;
  invert?: boolean;
  align?: Alignment;
}

/** A drawn line of text, as wide as the paper. */
export interface Band {
  widthBytes: number;
  height: number;
  /** Rows from the top, the leftmost dot in the highest bit; a set bit is black. */
  data: Uint8Array;
}

/** More characters than any line can show, unprinted vowel marks included. */
const MAX_PIECE = 200;

/** Draws one line of text, as several bands when it is wider than the paper. */
export function renderRasterLines(text: string, options: BandOptions): Band[] {
  const { dots } = options;
  const { rtl, glyphs } = layoutLine(text);
  const natural = measureDots(text);
  if (natural <= dots) {
    let scaleW = options.scaleW ?? 1;
    while (scaleW > 1 && natural * scaleW > dots) scaleW -= 1;
    return [renderBand(glyphs, rtl, { ...options, scaleW })];
  }
  const squeezed = squeeze(text, dots);
  const pieces = measureDots(squeezed) <= dots ? [squeezed] : wrapDots(text, dots);
  // A piece may hold no Arabic letter of its own and still belongs to an Arabic line.
  return pieces.map((piece) => renderBand(layoutLine(piece, rtl).glyphs, rtl, { ...options, scaleW: 1 }));
}

/** Takes spaces out of the gaps inside a line, one gap after the other, until it fits or none is left. */
export function squeeze(text: string, dots: number): string {
  const indent = leadingSpaces(text);
  let surplus = Math.max(0, Math.ceil((measureDots(text) - dots) / glyph(' ').adv));
  const rest = text.slice(indent.length).replace(/ {2,}/g, (gap) => {
    const removed = Math.min(surplus, gap.length - 1);
    surplus -= removed;
    return gap.slice(removed);
  });
  return indent + rest;
}

/** Breaks a line between words; every piece keeps the line's indent. */
export function wrapDots(text: string, dots: number): string[] {
  const indent = leadingSpaces(text);
  const fits = (piece: string): boolean => measureDots(indent + piece) <= dots;
  const lines: string[] = [];
  let current = '';
  for (const word of text.split(/ +/).filter(Boolean)) {
    const candidate = current === '' ? word : `${current} ${word}`;
    if (fits(candidate)) {
      current = candidate;
      continue;
    }
    if (current !== '') lines.push(current);
    const pieces = cutWord(word, fits);
    current = pieces.pop() ?? '';
    lines.push(...pieces);
  }
  if (current !== '' || lines.length === 0) lines.push(current);
  return keepApart(lines).map((line) => indent + line);
}

/** A name that was set apart stays so on every line over which it is broken. */
function keepApart(lines: readonly string[]): string[] {
  let open = false;
  return lines.map((line) => {
    const opened = open ? `\u2068${line}` : line;
    open = opened.lastIndexOf('\u2068') > opened.lastIndexOf('\u2069');
    return open ? `${opened}\u2069` : opened;
  });
}

/** Pieces that each fit, or hold a single character. */
function cutWord(word: string, fits: (piece: string) => boolean): string[] {
  const pieces: string[] = [];
  let rest = [...word];
  while (rest.length > 1 && !fits(rest.join(''))) {
    let length = Math.min(rest.length - 1, MAX_PIECE);
    while (length > 1 && !fits(rest.slice(0, length).join(''))) length -= 1;
    pieces.push(rest.slice(0, length).join(''));
    rest = rest.slice(length);
  }
  return [...pieces, rest.join('')];
}

function leadingSpaces(text: string): string {
  return /^ */.exec(text)![0];
}

/** Draws glyphs in the order in which they are seen. */
function renderBand(glyphs: readonly string[], rtl: boolean, options: BandOptions): Band {
  const { dots, scaleW = 1, scaleH = 1, bold = false, invert = false, align = 'left' } = options;
  const band = emptyBand(dots, GLYPH_HEIGHT * scaleH);
  const width = glyphs.reduce((sum, key) => sum + glyph(key).adv, 0) * scaleW;
  const origin = originOf(align === 'left' && rtl ? 'right' : align, dots - width);

  let pen = 0;
  for (const key of glyphs) {
    drawGlyph(band, key, { origin, pen, dots, scaleW, scaleH });
    pen += glyph(key).adv;
  }
  if (bold) embolden(band);
  if (invert) invertColumns(band, Math.max(0, origin), Math.min(dots, origin + width));
  return band;
}

function emptyBand(dots: number, height: number): Band {
  const widthBytes = dots / 8;
  return { widthBytes, height, data: new Uint8Array(widthBytes * height) };
}

function originOf(align: Alignment, room: number): number {
  if (align === 'left') return 0;
  return align === 'right' ? room : Math.floor(room / 2);
}

interface Place {
  origin: number;
  pen: number;
  dots: number;
  scaleW: number;
  scaleH: number;
}

function drawGlyph(band: Band, key: string, { origin, pen, dots, scaleW, scaleH }: Place): void {
  const { x0, w, bits } = glyph(key);
  const rowBytes = Math.ceil(w / 8);
  for (let y = 0; y < GLYPH_HEIGHT; y++) {
    for (let x = 0; x < w; x++) {
      if (!(bits[y * rowBytes + (x >> 3)]! & (0x80 >> (x & 7)))) continue;
      const left = origin + (pen + x0 + x) * scaleW;
      for (let column = Math.max(0, left); column < Math.min(dots, left + scaleW); column++) {
        for (let row = y * scaleH; row < (y + 1) * scaleH; row++) {
          band.data[row * band.widthBytes + (column >> 3)]! |= 0x80 >> (column & 7);
        }
      }
    }
  }
}

/** Every black dot also blackens the one to its right. */
function embolden({ data, widthBytes }: Band): void {
  for (let at = data.length - 1; at >= 0; at--) {
    const carried = at % widthBytes === 0 ? 0 : (data[at - 1]! & 1) << 7;
    data[at]! |= (data[at]! >> 1) | carried;
  }
}

function invertColumns({ data, widthBytes, height }: Band, from: number, to: number): void {
  for (let row = 0; row < height; row++) {
    for (let column = from; column < to; column++) {
      data[row * widthBytes + (column >> 3)]! ^= 0x80 >> (column & 7);
    }
  }
}
