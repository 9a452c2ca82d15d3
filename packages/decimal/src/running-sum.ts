import { Fixed } from './fixed.ts';

/** Adds up long lists of figures without making a `Fixed` of every step. */
export class RunningSum {
  readonly scale: number;
  private sum = 0n;

  constructor(scale: number) {
    this.scale = scale;
  }

  get units(): bigint {
    return this.sum;
  }

  /** So many of the figure, or of another sum; less than none takes them away. */
  add(figure: Pick<Fixed, 'units' | 'scale'>, times = 1): void {
    if (figure.scale !== this.scale) throw new RangeError(`scale mismatch: ${this.scale} vs ${figure.scale}`);
    this.sum += figure.units * BigInt(times);
  }

  total(): Fixed {
    return Fixed.fromUnits(this.sum, this.scale);
  }
}
