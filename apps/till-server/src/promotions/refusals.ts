/*
 * Gives promotion errors their HTTP status: 409 for PromotionCentralReadOnlyError and 422 for
 * PromotionOutletsInvalidError.
 */
import { PromotionCentralReadOnlyError } from '@kavru/checkout-engine/promotions/errors';
import { PromotionOutletsInvalidError } from '@kavru/domain/promotion-rules';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const promotionRefusals: readonly RefusalRow[] = [
  ...rows(409, PromotionCentralReadOnlyError),
  ...rows(422, PromotionOutletsInvalidError),
];
