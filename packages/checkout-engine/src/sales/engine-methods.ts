/*
 * Gathers the engine's methods for sales, parked baskets and tips in one object. Most entries wrap
 * an imported function with withDb or withContext, according to what it needs. Two are written out
 * because their parameters differ from those of the function behind them.
 */
import type { FiscalResult } from '@kavru/domain/fiscal';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext, withContext, withDb } from '../contexts.ts';
import { type FiscalSubject, recordFiscalResult } from './fiscal-result.ts';
import { cancelDraft, listDrafts, parkBasket, resumeDraft } from './parked-baskets.ts';
import { listRecentSales } from './recent-sales.ts';
import { getCrossTillSale, getSaleByCheckoutId, getSaleById } from './sale-record.ts';
import { shiftTips, tipExportRows } from './tip-summaries.ts';
import { getTipSetting, type ReverseTip, reverseTip, setTipSetting, type TipReversal } from './tips.ts';

export const saleMethods = {
  getSaleById: withDb(getSaleById),
  getSaleByCheckoutId: withDb(getSaleByCheckoutId),
  getCrossTillSale: withDb(getCrossTillSale),
  listRecentSales: withDb(listRecentSales),
  recordFiscalResult(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    subject: FiscalSubject,
    result: FiscalResult,
  ): void {
    // The name means the imported function here, not this method. It throws a RangeError for an
    // invalid result or an unknown subject.
    recordFiscalResult(engineContext(this), { tenantId, deviceId, subject, result });
  },

  // Parked baskets
  parkBasket: withContext(parkBasket),
  resumeDraft: withContext(resumeDraft),
  cancelDraft: withContext(cancelDraft),
  listDrafts: withDb(listDrafts),

  // Tips
  getTipSetting: withDb(getTipSetting),
  setTipSetting: withContext(setTipSetting),
  reverseTip(
    this: CheckoutEngine,
    params: Omit<ReverseTip, 'businessDate'> & { businessDate?: string | undefined },
  ): TipReversal {
    // A date given by the caller wins; otherwise the tenant's current business date is filled in,
    // since reverseTip requires one.
    const businessDate = params.businessDate ?? this.businessDateNow(params.scope.tenantId);
    return reverseTip(engineContext(this), { ...params, businessDate });
  },
  shiftTips: withDb(shiftTips),
  tipExportRows: withDb(tipExportRows),
};
