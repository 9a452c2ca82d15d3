/*
 * Turns the engine's refusals to spend points into 422 answers. Three of them also get a code of
 * their own and name the error's details, such as the cap; the others need only the status.
 */
import {
  LoyaltyCustomerRequiredError,
  LoyaltyPointsInsufficientError,
  LoyaltyRedeemBelowMinimumError,
  LoyaltyRedeemCapExceededError,
  LoyaltyRedeemDisabledError,
} from '@kavru/checkout-engine/loyalty/errors';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const loyaltyRefusals: readonly RefusalRow[] = [
  row(422, 'loyalty_points_insufficient', LoyaltyPointsInsufficientError, 'spendable', 'needed', 'shared'),
  row(422, 'loyalty_redeem_below_minimum', LoyaltyRedeemBelowMinimumError, 'minimum', 'points'),
  row(422, 'loyalty_redeem_cap_exceeded', LoyaltyRedeemCapExceededError, 'cap'),
  ...rows(422, LoyaltyRedeemDisabledError, LoyaltyCustomerRequiredError),
];
