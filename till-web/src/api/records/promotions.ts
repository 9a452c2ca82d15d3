/*
 * Names the promotion, scheduled price and loyalty shapes out of the route table, so a changed
 * server answer surfaces in the type check.
 */
import type { Answer, Item } from '../routes.ts';

export type Promotion = Item<Answer<'GET /api/promotions'>['promotions']>;
export type PromotionOutlets = Answer<'GET /api/promotions'>['outlets'];
export type ScheduledPrice = Item<Answer<'GET /api/scheduled-prices'>['scheduled']>;

export type LoyaltyProgram = Answer<'GET /api/loyalty'>;
export type RedemptionSettings = Answer<'GET /api/loyalty/redemption'>;
export type CustomerLoyalty = Answer<'GET /api/customers/:customerId/loyalty'>;
