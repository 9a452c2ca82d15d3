import { pow10 } from '@kavru/decimal/fixed';
import type { LoyaltyProgram, RedemptionSettings } from './records/promotions.ts';
import { tillRequests } from './request.ts';
import type { Body } from './routes.ts';

/** An expired session is noticed by the calls that every page makes anyway. */
const call = tillRequests({ sessionAware: false, announcing: true });

export const promotionsApi = {
  list: () => call('GET /api/promotions'),
  create: (promotion: Body<'POST /api/promotions'>) => call('POST /api/promotions', promotion),
  update: (promotionId: string, promotion: Body<'POST /api/promotions'>) =>
    call('POST /api/promotions/:promotionId', { ...promotion, promotionId }),
  loyalty: () => call('GET /api/loyalty'),
  setLoyalty: (program: LoyaltyProgram) => call('POST /api/loyalty', program),
  customerLoyalty: (customerId: string) => call('GET /api/customers/:customerId/loyalty', { customerId }),
  redemption: () => call('GET /api/loyalty/redemption'),
  setRedemption: (settings: RedemptionSettings) => call('POST /api/loyalty/redemption', settings),
  /** What the customer can pay of an amount that is due now; nothing is booked yet. */
  prepareLoyalty: (customerId: string, due: string) =>
    call('POST /api/customers/:customerId/loyalty/prepare', { customerId, due }, { silent: true }),
};

export const scheduledPricesApi = {
  list: () => call('GET /api/scheduled-prices'),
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
