import { GLYPHS } from './glyph-table.generated.ts';
import { shape } from './letter-shaping.ts';

/** A drawn letter, `GLYPH_HEIGHT` rows high. */
export interface Glyph {
  /** How far the pen moves on. */
  adv: number;
  /** Where the bitmap begins, seen from the pen; may be negative. */
  x0: number;
  w: number;
  /** Rows of whole bytes from the top, the leftmost dot in the highest bit. */
  bits: Uint8Array;
}

const UNKNOWN = '?';

/** Every glyph is decoded once, when it is first drawn. */
const decoded = new Map<string, Glyph>();

export function glyph(key: string): Glyph {
  const known = GLYPHS.has(key) ? key : UNKNOWN;
  const cached = decoded.get(known);
  if (cached) return cached;

  const [advance, x0, width, bitmap = ''] = GLYPHS.get(known)!.split(',');
  const fresh: Glyph = {
    adv: Number(advance),
    x0: Number(x0),
    w: Number(width),
    bits: Buffer.from(bitmap, 'base64'),
  };
  decoded.set(known, fresh);
  return fresh;
}

/** How wide a text is when drawn at its normal size. */
export function measureDots(text: string): number {
  return shape(text).reduce((sum, { key }) => sum + glyph(key).adv, 0);
}
