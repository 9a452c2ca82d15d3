/*
 * Derives the shapes for stock movements, receipts, serials, lots, reordering and shelf labels
 * from the route table.
 */
import type { Answer, Body, Item } from '../routes.ts';

export type StockAlerts = Answer<'GET /api/stock/alerts'>;
export type StockMovement = Item<Answer<'GET /api/stock/:productId/movements'>['movements']>;

/**
 * This and the adjustment are request bodies, so a field the server newly requires fails the type
 * check wherever a page builds one.
 */
export type StockReceipt = Body<'POST /api/stock/receive'>;
export type StockAdjustment = Body<'POST /api/stock/adjust'>;

/** An IMEI whose check digit is wrong, accepted with a reason. */
export type ImeiOverride = NonNullable<StockReceipt['imeiOverride']>;
export type SerialLookupResult = Item<Answer<'GET /api/serials/lookup'>['results']>;

export type Lot = Item<Answer<'GET /api/products/:productId/lots'>['lots']>;
export type LotTrace = Item<Answer<'GET /api/lots/recall'>['results']>;
export type ReorderGroup = Item<Answer<'GET /api/stock/reorder'>['groups']>;
export type ShelfLabel = Item<Answer<'POST /api/labels/preview'>['labels']>;
