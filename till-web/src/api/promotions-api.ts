import { pow10 } from '@kavru/decimal/fixed';
import type { PromotionDefinition } from '@kavru/domain/promotion-rules';
import type {
  CustomerLoyalty,
  LoyaltyProgram,
  Promotion,
  PromotionOutlets,
  RedemptionSettings,
  ScheduledPrice,
} from './records/promotions.ts';
import { tillRequests } from './request.ts';

/** An expired session is noticed by the calls that every page makes anyway. */
const { get, post } = tillRequests({ sessionAware: false, announcing: true });
const id = encodeURIComponent;

export const promotionsApi = {
  list: () => get<{ promotions: readonly Promotion[]; outlets: PromotionOutlets }>('/api/promotions'),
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
