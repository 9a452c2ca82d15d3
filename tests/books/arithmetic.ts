// The bookkeeper's own arithmetic, which owes nothing to the till's. Money is counted in hundredths in every
// currency, quantities in thousandths, costs and percentages in ten-thousandths.

export function unitsOf(text: string | null | undefined, decimals: number): bigint {
  const [, sign, whole, fraction = ''] = /^(-?)(\d+)(?:\.(\d*?)0*)?$/.exec(text || '0') ?? [];
  if (whole === undefined || fraction.length > decimals) throw new Error(`"${text}" is no such number`);
  return BigInt(`${sign}${whole}${fraction.padEnd(decimals, '0')}`);
}

export const cents = (text?: string | null) => unitsOf(text, 2);
export const milli = (text?: string | null) => unitsOf(text, 3);
export const fine = (text?: string | null) => unitsOf(text, 4);

/** Without zeros at the end, so that whole hundreds are an amount in francs too. */
export function written(units: bigint, decimals = 2): string {
  const digits = String(units < 0n ? -units : units).padStart(decimals + 1, '0');
  const text = `${digits.slice(0, -decimals)}.${digits.slice(-decimals)}`.replace(/\.?0*$/, '');
  return units < 0n ? `-${text}` : text;
}

/** To the nearest multiple of `step`; a half goes away from zero. */
export function divided(amount: bigint, by: bigint, step = 1n): bigint {
  if (amount < 0n) return -divided(-amount, by, step);
  return ((2n * amount + by * step) / (2n * by * step)) * step;
}

export const least = (a: bigint, b: bigint) => (a < b ? a : b);

export function sum<Item>(items: Iterable<Item>, amountOf: (item: Item) => bigint): bigint {
  return [...items].reduce((all, item) => all + amountOf(item), 0n);
}

/** Of the amounts that stand as text under one name. */
export function total<Name extends string>(
  rows: readonly Partial<Record<Name, string | null>>[],
  name: Name,
): bigint {
  return sum(rows, (row) => cents(row[name]));
}

/** Running sums by name, each zero at first. */
export class Tally {
  private readonly sums = new Map<string, bigint>();

  of(name: string): bigint {
    return this.sums.get(name) ?? 0n;
  }

  add(name: string, amount: bigint): void {
    this.sums.set(name, this.of(name) + amount);
  }
}
