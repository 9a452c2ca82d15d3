/*
 * Puts the functions for parked baskets and tips in the form of engine methods, each taking the
 * engine as `this`. The methods hold no state and hand the work on: actions get a context built
 * from the engine, lookups get just its database. The one value worked out here is the default
 * business date of a tip reversal.
 */
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import {
  type CancelDraft,
  cancelDraft,
  closeDraftInTx,
  type Draft,
  type DraftAction,
  type DraftEnd,
  getDraft,
  type ListDrafts,
  listDrafts,
  type ParkBasket,
  parkBasket,
  requireOpenDraft,
  resumeDraft,
} from './parked-baskets.ts';
import {
  shiftTips,
  type TipExportRow,
  type TipsByStaff,
  tipExportRows,
  tipsOfDays,
} from './tip-summaries.ts';
import {
  getTipSetting,
  type ReverseTip,
  reverseTip,
  type SetTipSetting,
  setTipSetting,
  type TipReversal,
  type TipSetting,
} from './tips.ts';

/** What happens at the till around a sale: baskets set aside, and tips. */
export const tillMethods = {
  parkBasket(this: CheckoutEngine, params: ParkBasket): Draft {
    // Inside the method the bare name means the imported function, not this method, so the call
    // does not recurse. The same holds for the methods below.
    return parkBasket(engineContext(this), params);
  },
  resumeDraft(this: CheckoutEngine, params: DraftAction): Draft {
    return resumeDraft(engineContext(this), params);
  },
  cancelDraft(this: CheckoutEngine, params: CancelDraft): Draft {
    return cancelDraft(engineContext(this), params);
  },
  listDrafts(this: CheckoutEngine, tenantId: string, deviceId: string, options?: ListDrafts): Draft[] {
    return listDrafts(this.db, tenantId, deviceId, options);
  },
  getDraft(this: CheckoutEngine, tenantId: string, deviceId: string, draftId: string): Draft | null {
    return getDraft(this.db, tenantId, deviceId, draftId);
  },
  requireOpenDraft(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    draftId: string,
  ): { label: string | null } {
    return requireOpenDraft(this.db, tenantId, deviceId, draftId);
  },
  /** Only inside the transaction of the sale or order that the basket became. */
  closeDraftInTx(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    draftId: string,
    staffId: string,
    how: DraftEnd,
  ): void {
    // No transaction is opened here, so the closing shares the fate of the caller's one.
    closeDraftInTx(engineContext(this), { tenantId, deviceId, draftId, staffId }, how);
  },

  getTipSetting(this: CheckoutEngine, tenantId: string): TipSetting {
    return getTipSetting(this.db, tenantId);
  },
  setTipSetting(this: CheckoutEngine, params: SetTipSetting): TipSetting {
    return setTipSetting(engineContext(this), params);
  },
  reverseTip(
    this: CheckoutEngine,
    params: Omit<ReverseTip, 'businessDate'> & { businessDate?: string | undefined },
  ): TipReversal {
    // Without a date the reversal falls on the tenant's current business date.
    const businessDate = params.businessDate ?? this.businessDateNow(params.scope.tenantId);
    // businessDate stands after the spread; before it, an explicit undefined in params would
    // overwrite the default.
    return reverseTip(engineContext(this), { ...params, businessDate });
  },
  shiftTips(this: CheckoutEngine, tenantId: string, shiftId: string): TipsByStaff | null {
    // Null means no tips or a shift of another tenant; the caller cannot tell which.
    return shiftTips(this.db, tenantId, shiftId);
  },
  tipsOfDays(this: CheckoutEngine, tenantId: string, from: string, to: string): TipsByStaff | null {
    return tipsOfDays(this.db, tenantId, from, to);
  },
  tipExportRows(this: CheckoutEngine, tenantId: string, from: string, to: string): TipExportRow[] {
    // Passes no last row, so rows written while an export runs are not held back.
    return tipExportRows(this.db, tenantId, from, to);
  },
};
