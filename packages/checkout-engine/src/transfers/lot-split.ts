import type { Fixed } from '@kavru/decimal/fixed';
import { type LotPiece, piecesFrom } from '../purchasing/lot-pieces.ts';
import { LotRecalledError } from '../stock/errors.ts';
import { expiredOn } from '../stock/lot-allocation.ts';
import { type Lot, lotOfProduct, lotsWithGoods } from '../stock/lots.ts';
import type { Db } from '../store/db.ts';

export interface LeavingGoods {
  tenantId: string;
  outletId: string;
  productId: string;
  /** By lot, and not by serial number. */
  tracked: boolean;
  /** The lot chosen on the draft: it gives the whole quantity, whatever its stock or date. */
  lotId: string | null;
  quantity: Fixed;
  today: string;
}

/** The lots that a line leaves from: the earliest expiry first, expired ones last, recalled ones never. */
export function allocate(db: Db, goods: LeavingGoods): LotPiece[] {
  const { tenantId, outletId, productId, lotId, quantity, today } = goods;
  if (lotId !== null) {
    const lot = lotOfProduct(db, tenantId, productId, lotId);
    assertMayLeave(lot);
    return [{ lot, quantity }];
  }
  const lots = (goods.tracked ? lotsWithGoods(db, tenantId, outletId, productId) : [])
    .filter((lot) => lot.recalledAt === null)
    .sort((a, b) => Number(expiredOn(a, today)) - Number(expiredOn(b, today)));
  return piecesFrom(lots, quantity);
}

export function assertMayLeave({ recalledAt, lotNumber }: Pick<Lot, 'recalledAt' | 'lotNumber'>): void {
  if (recalledAt !== null)
    throw new LotRecalledError(`lot ${lotNumber} is recalled: it cannot leave the shop`);
}
