import type { NewlyOrdered, SaleLineRequest } from '../../basket/requests.ts';

/** A line with its product and its tax, as checkout has looked them up. */
export interface CafeCandidate {
  input: SaleLineRequest;
  product: { nameFr: string; nameAr: string | null; unit: string };
  taxCategory: { inclusive: boolean };
}

/** A candidate with its place in the basket. */
export interface BasketLine extends CafeCandidate {
  index: number;
  /** For this it must be on the menu now. A line that a guest ordered earlier need only be well formed. */
  checked: NewlyOrdered | null;
}

/** How a refusal begins: people count lines from 1. */
export function lineName(line: Pick<BasketLine, 'index'>): string {
  return `line ${line.index + 1}`;
}

/** The products of some lines, as the JSON list that a statement takes. */
export function productList(lines: readonly BasketLine[]): string {
  return JSON.stringify([...new Set(lines.map((line) => line.input.productId))]);
}
