import { hasArabic } from '@kavru/domain/text-direction';
import { type Alignment, EscPos, GS } from '../escpos-builder.ts';
import type { PaperWidth } from '../text-layout.ts';
import { type Band, renderRasterLines } from './raster-lines.ts';

/** How many dots a printer sets side by side. */
const PRINTABLE_DOTS: Readonly<Record<PaperWidth, number>> = { 80: 576, 58: 384 };

interface TextState {
  align: Alignment;
  bold: boolean;
  w: number;
  h: number;
  invert: boolean;
}

const INITIAL_STATE: TextState = { align: 'left', bold: false, w: 1, h: 1, invert: false };

/**
 * The builder of the kitchen's documents: lines that hold Arabic are drawn, all others are sent as text. The
 * printer's text modes do not touch images, so what they would do is remembered and drawn.
 */
export class RasterEscPos extends EscPos {
  readonly paperWidth: PaperWidth;
  private state = INITIAL_STATE;

  constructor(paperWidth: PaperWidth) {
    super();
    this.paperWidth = paperWidth;
  }

  override init(): this {
    this.state = INITIAL_STATE;
    return super.init();
  }

  override align(align: Alignment): this {
    this.state = { ...this.state, align };
    return super.align(align);
  }

  override bold(bold: boolean): this {
    this.state = { ...this.state, bold };
    return super.bold(bold);
  }

  override double(on: boolean): this {
    const scale = on ? 2 : 1;
    this.state = { ...this.state, w: scale, h: scale };
    return super.double(on);
  }

  override size(w: number, h: number): this {
    super.size(w, h);
    this.state = { ...this.state, w, h };
    return this;
  }

  override invert(invert: boolean): this {
    this.state = { ...this.state, invert };
    return super.invert(invert);
  }

  override line(text = ''): this {
    if (!hasArabic(text)) return super.line(text);
    const { align, bold, w, h, invert } = this.state;
    const dots = PRINTABLE_DOTS[this.paperWidth];
    for (const band of renderRasterLines(text, { dots, scaleW: w, scaleH: h, bold, invert, align })) {
      this.image(band);
    }
    return this;
  }

  /** The printer advances the paper by the image's height: no line feed follows. */
  private image({ widthBytes, height, data }: Band): void {
    this.raw(GS, 0x76, 0x30, 0, widthBytes & 0xff, widthBytes >> 8, height & 0xff, height >> 8);
    for (const byte of data) this.chunks.push(byte);
  }
}
