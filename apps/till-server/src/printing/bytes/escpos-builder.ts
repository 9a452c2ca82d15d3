import { isWholeNumber } from '@kavru/domain/json-values';
import { encodeCp858 } from './code-page-858.ts';

const ESC = 0x1b;
export const GS = 0x1d;
const LINE_FEED = 0x0a;

/** The printer's own number for code page 858. */
const CHARACTER_TABLE = 19;
/** Pulses the drawer on pin 2: 50 ms on, 500 ms off. */
const OPEN_DRAWER = [ESC, 0x70, 0, 25, 250];
const ALIGNMENT = { left: 0, center: 1, right: 2 } as const;
export type Alignment = keyof typeof ALIGNMENT;

/**
 * Collects the ESC/POS bytes of one document. It does not remember what it has set on the printer, so a
 * layout switches off what it has switched on.
 */
export class EscPos {
  protected readonly chunks: number[] = [];

  raw(...bytes: number[]): this {
    this.chunks.push(...bytes);
    return this;
  }

  /** Resets the printer and selects code page 858. */
  init(): this {
    return this.raw(ESC, 0x40, ESC, 0x74, CHARACTER_TABLE);
  }

  align(alignment: Alignment): this {
    return this.raw(ESC, 0x61, ALIGNMENT[alignment]);
  }

  bold(on: boolean): this {
    return this.raw(ESC, 0x45, on ? 1 : 0);
  }

  /** Double width and height together, or the normal size. */
  double(on: boolean): this {
    return this.raw(GS, 0x21, on ? 0x11 : 0);
  }

  size(width: number, height: number): this {
    if (!isWholeNumber(width, 1, 8) || !isWholeNumber(height, 1, 8)) {
      throw new RangeError('character size must be 1-8');
    }
    return this.raw(GS, 0x21, (width - 1) * 16 + (height - 1));
  }

  /** White on black. */
  invert(on: boolean): this {
    return this.raw(GS, 0x42, on ? 1 : 0);
  }

  /** Sounds the buzzer `times` times for `duration` × 50 ms. */
  beep(times: number, duration: number): this {
    if (!isWholeNumber(times, 1, 9) || !isWholeNumber(duration, 1, 9)) {
      throw new RangeError('beep times and duration must be 1-9');
    }
    return this.raw(ESC, 0x42, times, duration);
  }

  text(text: string): this {
    for (const byte of encodeCp858(text)) this.chunks.push(byte);
    return this;
  }

  line(text = ''): this {
    return this.text(text).raw(LINE_FEED);
  }

  feed(lines: number): this {
    return this.raw(ESC, 0x64, clamp(lines, 0, 255));
  }

  /** Feeds past the cutter and leaves the paper hanging by a corner. */
  cut(): this {
    return this.raw(GS, 0x56, 0x41, 3);
  }

  openDrawer(): this {
    return this.raw(...OPEN_DRAWER);
  }

  /** The printer draws the bars and the digits below them. Callers have checked the check digit. */
  ean13(code: string, heightDots = 80): this {
    if (!/^[0-9]{13}$/.test(code)) throw new RangeError(`EAN-13 needs 13 digits, got ${code}`);
    return this.raw(GS, 0x68, clamp(heightDots, 1, 255))
      .raw(GS, 0x77, 2)
      .raw(GS, 0x48, 2)
      .raw(GS, 0x6b, 67, code.length)
      .text(code);
  }

  bytes(): Uint8Array {
    return Uint8Array.from(this.chunks);
  }
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/** The document without what opens the drawer before it is printed. */
export function withDrawerShut(document: Uint8Array): Uint8Array {
  const pulse = Buffer.from(document).indexOf(Buffer.from(OPEN_DRAWER));
  if (pulse === -1) return document;
  return Buffer.concat([document.subarray(0, pulse), document.subarray(pulse + OPEN_DRAWER.length)]);
}
