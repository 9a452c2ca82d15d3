import type { LoyaltyProgram, RedemptionSettings } from '../records/promotions.ts';
import { tillRequests } from '../request.ts';
import type { Body } from '../routes.ts';

/** An expired session is noticed by the calls that every page makes anyway. */
const call = tillRequests({ sessionAware: false, announcing: true });

export const promotionsApi = {
  list: () => call('GET /api/promotions'),
  create: (promotion: Body<'POST /api/promotions'>, requestId?: string) =>
    call('POST /api/promotions', promotion, { requestId }),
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
