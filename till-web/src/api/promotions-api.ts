import { pow10 } from '@kavru/decimal/fixed';
import type { PromotionDefinition } from '@kavru/domain/promotion-rules';
import { tillRequests } from './request.ts';

/** An expired session is noticed by the calls that every page makes anyway. */
const { get, post } = tillRequests({ sessionAware: false, announcing: true });
const id = encodeURIComponent;

export interface Promotion extends PromotionDefinition {
  promotionId: string;
  /** Promotions of the owner's web space are only read here. */
  origin: 'local' | 'central';
  centralVersion: number | null;
  centralStatus: string | null;
  createdAt: string;
  updatedAt: string;
}

export interface PromotionOutlet {
  outletId: string;
  name: string | null;
  current: boolean;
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

export const promotionsApi = {
  list: () =>
    get<{ promotions: readonly Promotion[]; outlets: readonly PromotionOutlet[] }>('/api/promotions'),
  create: (promotion: PromotionDefinition) => post<Promotion>('/api/promotions', promotion),
  update: (promotionId: string, promotion: PromotionDefinition) =>
    post<Promotion>(`/api/promotions/${id(promotionId)}`, promotion),
  loyalty: () => get<LoyaltyProgram>('/api/loyalty'),
  setLoyalty: (program: LoyaltyProgram) => post<LoyaltyProgram>('/api/loyalty', program),
  customerLoyalty: (customerId: string) => get<CustomerLoyalty>(`/api/customers/${id(customerId)}/loyalty`),
  redemption: () => get<RedemptionSettings>('/api/loyalty/redemption'),
  setRedemption: (settings: RedemptionSettings) =>
    post<RedemptionSettings>('/api/loyalty/redemption', settings),
  /** What the customer can pay of an amount that is due now; nothing is booked yet. */
  prepareLoyalty: (customerId: string, due: string) =>
    post<CustomerLoyalty>(`/api/customers/${id(customerId)}/loyalty/prepare`, { due }, { silent: true }),
};

export const scheduledPricesApi = {
  list: () => get<{ scheduled: readonly ScheduledPrice[]; timeZone: string }>('/api/scheduled-prices'),
};

const RATE_DECIMALS = 4;

/** A typed or stored rate in ten-thousandths; `null` for anything that is no rate above zero. */
export function parsePointsRate(text: string): bigint | null {
  const parts = /^([0-9]{1,6})(?:[.,]([0-9]{1,4}))?$/.exec(text.trim());
  if (!parts) return null;
  const rate = BigInt(parts[1] + (parts[2] ?? '').padEnd(RATE_DECIMALS, '0'));
  return rate === 0n ? null : rate;
}

/** The points that pay an amount in minor units. A started point counts whole, as the engine books it. */
export function loyaltyPointsFor(amount: bigint, rateText: string, scale: number): bigint {
  const rate = parsePointsRate(rateText);
  if (rate === null || amount <= 0n) return 0n;
  const whole = pow10(RATE_DECIMALS + scale);
  return (amount * rate + whole - 1n) / whole;
}
