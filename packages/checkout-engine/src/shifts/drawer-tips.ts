import type { Fixed } from '@kavru/decimal/fixed';
import { sumOfStored } from '../amounts.ts';
import type { Db } from '../store/db.ts';

const CASH_TIPS_OF_SHIFT = 'SELECT method, amount FROM sale_tip WHERE shift_id = ?';

/** The tips that lie in the drawer: null without any tip, zero when all of them were paid by card. */
export function shiftCashTips(db: Db, shiftId: string, scale: number): Fixed | null {
  const tips = db.all<{ method: string; amount: string }>(CASH_TIPS_OF_SHIFT, shiftId);
  if (tips.length === 0) return null;
  const inCash = tips.filter((tip) => tip.method === 'cash');
  return sumOfStored(inCash, 'amount', scale);
}
