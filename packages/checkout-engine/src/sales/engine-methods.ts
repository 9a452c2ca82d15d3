import type { FiscalResult } from '@kavru/domain/fiscal';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext, reads, writes } from '../contexts.ts';
import { type FiscalSubject, recordFiscalResult } from './fiscal-result.ts';
import { cancelDraft, listDrafts, parkBasket, resumeDraft } from './parked-baskets.ts';
import { listRecentSales } from './recent-sales.ts';
import { getCrossTillSale, getSaleByCheckoutId, getSaleById } from './sale-record.ts';
import { shiftTips, tipExportRows } from './tip-summaries.ts';
import { getTipSetting, type ReverseTip, reverseTip, setTipSetting, type TipReversal } from './tips.ts';

export const saleMethods = {
  getSaleById: reads(getSaleById),
  getSaleByCheckoutId: reads(getSaleByCheckoutId),
  getCrossTillSale: reads(getCrossTillSale),
  listRecentSales: reads(listRecentSales),
  recordFiscalResult(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    subject: FiscalSubject,
    result: FiscalResult,
  ): void {
    recordFiscalResult(engineContext(this), { tenantId, deviceId, subject, result });
  },

  // Parked baskets
  parkBasket: writes(parkBasket),
  resumeDraft: writes(resumeDraft),
  cancelDraft: writes(cancelDraft),
  listDrafts: reads(listDrafts),

  // Tips
  getTipSetting: reads(getTipSetting),
  setTipSetting: writes(setTipSetting),
  reverseTip(
    this: CheckoutEngine,
    params: Omit<ReverseTip, 'businessDate'> & { businessDate?: string | undefined },
  ): TipReversal {
    const businessDate = params.businessDate ?? this.businessDateNow(params.scope.tenantId);
    return reverseTip(engineContext(this), { ...params, businessDate });
  },
  shiftTips: reads(shiftTips),
  tipExportRows: reads(tipExportRows),
};
