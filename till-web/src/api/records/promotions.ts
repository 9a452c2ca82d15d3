import type { PromotionDefinition } from '@kavru/domain/promotion-rules';

export interface Promotion extends PromotionDefinition {
  promotionId: string;
  /** Promotions of the owner's web space are only read here. */
  origin: 'local' | 'central';
  centralVersion: number | null;
  centralStatus: string | null;
  createdAt: string;
  updatedAt: string;
}

/** Where a promotion can hold: the outlet of this till first, then the others it has heard of. */
export interface PromotionOutlets {
  currentOutletId: string | null;
  outlets: readonly { outletId: string; name: string | null; current: boolean }[];
}

export interface LoyaltyProgram {
  enabled: boolean;
  /** Points earned for one unit of the currency. */
  pointsPerMad: string;
}

export interface RedemptionSettings {
  enabled: boolean;
  /** Points that pay one unit of the currency. */
  pointsPerMad: string;
  minPoints: number;
  maxPerSale: string | null;
  approvalAbove: string | null;
}

export interface CustomerLoyalty {
  /** By the till's own ledger. */
  balance: number;
  entries: readonly {
    entryId: string;
    kind: string;
    points: number;
    saleId: string | null;
    returnId: string | null;
    occurredAt: string;
  }[];
  spendable?: {
    points: number;
    shared: boolean;
    balance: number;
    cloudBalance: number | null;
    cloudBalanceAt: string | null;
  };
  redemption: RedemptionSettings;
  /** The most of the asked amount that points can pay. */
  maxAmount?: string;
}

export interface ScheduledPrice {
  scheduleId: string;
  productId: string;
  outletId: string | null;
  unitPrice: string | null;
  effectiveLocal: string;
  effectiveAt: string;
  status: string;
  inForce: boolean;
  version: number;
  createdBy: string | null;
  createdAt: string;
}
