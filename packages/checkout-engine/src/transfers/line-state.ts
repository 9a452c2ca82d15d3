import type { Fixed } from '@kavru/decimal/fixed';
import { atLeastZero, NO_QUANTITY, quantityOf } from '../amounts.ts';
import { quantitySum } from '../purchasing/amounts.ts';
import type { TransferLineRecord } from './transfer-records.ts';

export interface LineState {
  /** Still expected. */
  remaining: Fixed;
  /** Never came: known only once the transfer is final. */
  short: Fixed | null;
  /** Came beyond what was sent; null before the first receipt. */
  over: Fixed | null;
  /** Damage and excess count at once, a shortfall when it is final. */
  discrepancy: boolean;
}

export function lineState(
  line: Pick<TransferLineRecord, 'quantity' | 'quantityReceived' | 'quantityDamaged'>,
  final: boolean,
): LineState {
  const { quantityReceived, quantityDamaged } = line;
  const difference = quantityOf(line.quantity).sub(quantitySum([quantityReceived, quantityDamaged]));
  const open = atLeastZero(difference);
  const over = atLeastZero(difference.neg());
  return {
    remaining: final ? NO_QUANTITY : open,
    short: final ? open : null,
    over: quantityReceived === null && quantityDamaged === null ? null : over,
    discrepancy: (final && !open.isZero()) || !over.isZero() || !quantityOf(quantityDamaged ?? '0').isZero(),
  };
}
