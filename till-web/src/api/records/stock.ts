export interface StockAlerts {
  belowThreshold: readonly { productId: string; sku: string; onHand: string; reorderThreshold: string }[];
  negative: readonly { productId: string; sku: string; onHand: string }[];
}

/** One entry of a product's history. */
export interface StockMovement {
  movementId: string;
  productId: string;
  quantityDelta: string;
  reason: string;
  unitCost: string | null;
  supplierId: string | null;
  note: string | null;
  occurredAt: string;
  /** Only in a café: the code of the waste that the movement belongs to. */
  wasteCode?: string | null;
}

/** What was just received or corrected. */
export interface PostedMovement extends Omit<StockMovement, 'wasteCode'> {
  lotId: string | null;
  serials?: readonly string[];
}

/** An IMEI whose check digit is wrong, accepted with a reason. */
export interface ImeiOverride {
  reason: string;
  approvalId?: string;
}

export interface StockReceipt {
  productId: string;
  quantity: string;
  unitCost?: string;
  supplierId?: string;
  note?: string;
  lotNumber?: string;
  expiryDate?: string;
  serials?: readonly string[];
  imeiOverride?: ImeiOverride;
}

export interface StockAdjustment {
  productId: string;
  quantityDelta: string;
  reason: 'count' | 'waste' | 'damage';
  note?: string;
  lotId?: string;
  serials?: readonly string[];
  imeiOverride?: ImeiOverride;
}

/** One piece of an article that is followed by serial number. */
export interface SerialUnit {
  serialId: string;
  serial: string;
  productId: string;
  status: 'in_stock' | 'sold' | 'in_transit' | 'gone';
  outletId: string;
  warrantyEndsOn: string | null;
  updatedAt: string;
  /** Only for an IMEI that was accepted with a wrong check digit. */
  imeiUnverified?: true;
}

/** What the engine says about a unit that is about to be sold. */
export type SerialVerdict =
  | { ok: true; serial: string }
  | { ok: false; reason: 'not_tracked' | 'invalid' | 'not_in_stock'; message: string };
