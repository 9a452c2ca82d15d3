import {
  type AssignVariant,
  assignVariant,
  type Family,
  listFamilies,
  type SaveFamily,
  saveFamily,
} from '../catalogue/families.ts';
import { type FamilySales, salesByFamily } from '../catalogue/family-sales.ts';
import type { Product } from '../catalogue/product-record.ts';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { type AdjustStock, adjustStock } from './adjustments.ts';
import { getProductBin, productBinMap, type SetProductBin, setProductBin } from './bins.ts';
import type { StockContext } from './context.ts';
import { type SaleLineLot, saleLineLots } from './lot-allocation.ts';
import { type RecalledLotSales, type RecallLot, recallLookup, recallLot } from './lot-recalls.ts';
import { type ExpiryAlerts, expiryAlerts, type ListLots, type LotView, listLots } from './lots.ts';
import {
  insertStockMovement,
  listStockMovements,
  type MovementHistoryEntry,
  type MovementRecord,
  type StaffMovement,
} from './movements.ts';
import {
  getStockOnHand,
  listNegativeStockProducts,
  listProductsBelowReorderThreshold,
  rebuildStockProjection,
  type StockLevel,
  type StockMismatch,
  stockOnHandMap,
  verifyStockProjection,
} from './on-hand.ts';
import { type ReceivedStock, type ReceiveStock, receiveStock, receiveStockInTx } from './receipts.ts';
import { type ReorderGroup, reorderSuggestions } from './reorder.ts';
import { labelData, type ShelfLabel } from './shelf-labels.ts';
import { type SetStockSettings, setStockSettings } from './stock-settings.ts';
import type { StaffMovementRecord } from './tracked-units.ts';

export const stockMethods = {
  stockCtx(this: CheckoutEngine): StockContext {
    const { enqueue: _noEvents, ...context } = engineContext(this);
    return { ...context, product: (productId, tenantId) => this.getProduct(productId, tenantId) };
  },
  // Stock on hand

  getStockOnHand(this: CheckoutEngine, tenantId: string, outletId: string, productId: string): string {
    return getStockOnHand(this.db, tenantId, outletId, productId);
  },
  stockOnHandMap(this: CheckoutEngine, tenantId: string, outletId: string): Map<string, string> {
    return stockOnHandMap(this.db, tenantId, outletId);
  },
  listProductsBelowReorderThreshold(
    this: CheckoutEngine,
    tenantId: string,
    outletId: string,
  ): (StockLevel & { reorderThreshold: string })[] {
    return listProductsBelowReorderThreshold(this.db, tenantId, outletId);
  },
  listNegativeStockProducts(this: CheckoutEngine, tenantId: string, outletId: string): StockLevel[] {
    return listNegativeStockProducts(this.db, tenantId, outletId);
  },
  verifyStockProjection(
    this: CheckoutEngine,
    tenantId: string,
  ): { ok: boolean; mismatches: StockMismatch[] } {
    return verifyStockProjection(this.db, tenantId);
  },
  rebuildStockProjection(this: CheckoutEngine): void {
    rebuildStockProjection(this.db);
  },

  // Movements

  receiveStock(this: CheckoutEngine, params: ReceiveStock): StaffMovementRecord {
    return receiveStock(this.purchasingCtx(), params);
  },
  /** Only inside a transaction whose owner has checked the quantity, the cost, the product and the session. */
  receiveStockInTx(this: CheckoutEngine, params: ReceivedStock): MovementRecord {
    return receiveStockInTx(this.purchasingCtx(), params);
  },
  adjustStock(this: CheckoutEngine, params: AdjustStock): StaffMovementRecord {
    return adjustStock(this.purchasingCtx(), params);
  },
  /** Only inside the transaction of whatever moved the stock. */
  insertStockMovement(this: CheckoutEngine, params: StaffMovement): MovementRecord {
    return insertStockMovement(this.stockCtx(), params);
  },
  listStockMovements(
    this: CheckoutEngine,
    tenantId: string,
    outletId: string,
    productId: string,
    limit?: number,
  ): MovementHistoryEntry[] {
    return listStockMovements(this.db, tenantId, outletId, productId, limit);
  },

  // Bins

  getProductBin(this: CheckoutEngine, tenantId: string, productId: string): string | null {
    return getProductBin(this.db, tenantId, productId);
  },
  productBinMap(this: CheckoutEngine, tenantId: string): Map<string, string> {
    return productBinMap(this.db, tenantId);
  },
  setProductBin(this: CheckoutEngine, params: SetProductBin): { bin: string | null } {
    return setProductBin(this.stockCtx(), params);
  },

  // Lots

  listLots(this: CheckoutEngine, p: ListLots): LotView[] {
    return listLots(this.db, p);
  },
  expiryAlerts(
    this: CheckoutEngine,
    p: { tenantId: string; outletId: string; today: string; withinDays: number },
  ): ExpiryAlerts {
    return expiryAlerts(this.db, p);
  },
  recallLot(this: CheckoutEngine, p: RecallLot): void {
    recallLot(this.stockCtx(), p);
  },
  recallLookup(
    this: CheckoutEngine,
    p: { tenantId: string; lotId?: string | null; lotNumber?: string | null },
  ): RecalledLotSales[] {
    return recallLookup(this.db, p);
  },
  saleLineLots(this: CheckoutEngine, saleId: string): SaleLineLot[] {
    return saleLineLots(this.db, saleId);
  },

  // Settings, families, replenishment and labels

  setStockSettings(this: CheckoutEngine, p: SetStockSettings): Product {
    return setStockSettings(this.stockCtx(), p);
  },
  listFamilies(this: CheckoutEngine, tenantId: string): Family[] {
    return listFamilies(this.db, tenantId);
  },
  saveFamily(this: CheckoutEngine, p: SaveFamily): Family {
    return saveFamily(this.stockCtx(), p);
  },
  assignVariant(this: CheckoutEngine, p: AssignVariant): Product {
    return assignVariant(this.stockCtx(), p);
  },
  salesByFamily(this: CheckoutEngine, p: { tenantId: string; from: string; to: string }): FamilySales[] {
    return salesByFamily(this.db, p);
  },
  reorderSuggestions(this: CheckoutEngine, p: { tenantId: string; outletId: string }): ReorderGroup[] {
    return reorderSuggestions(this.db, p);
  },
  labelData(this: CheckoutEngine, tenantId: string, productIds: readonly string[]): ShelfLabel[] {
    return labelData(this.stockCtx(), tenantId, productIds);
  },
};
