import type { Fixed } from '@kavru/decimal/fixed';
import { quantityOfMilli, smallerOf } from '../amounts.ts';
import type { Lot } from '../stock/lots.ts';

/** The part of a line that leaves from one lot, or from none. */
export interface LotPiece {
  lot: Lot | null;
  quantity: Fixed;
}

/** Each lot gives at most what it holds, in the order given; the rest is a last piece without lot. */
export function piecesFrom(lots: readonly Lot[], wanted: Fixed): LotPiece[] {
  const pieces: LotPiece[] = [];
  let remaining = wanted;
  for (const lot of lots) {
    if (remaining.isZero()) break;
    const quantity = smallerOf(quantityOfMilli(lot.onHandMilli), remaining);
    pieces.push({ lot, quantity });
    remaining = remaining.sub(quantity);
  }
  return remaining.isZero() ? pieces : [...pieces, { lot: null, quantity: remaining }];
}
