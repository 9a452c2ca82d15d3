import { Fixed } from './fixed.ts';

/** Adds up long lists of figures without making a `Fixed` of every step. */
export class RunningSum {
  private readonly scale: number;
  private units = 0n;

  constructor(scale: number) {
    this.scale = scale;
  }

  /** So many of the figure; less than none takes them away. */
  add(figure: Fixed, times = 1): void {
    if (figure.scale !== this.scale) throw new RangeError(`scale mismatch: ${this.scale} vs ${figure.scale}`);
    this.units += figure.units * BigInt(times);
  }

  total(): Fixed {
    return Fixed.fromUnits(this.units, this.scale);
  }
}
