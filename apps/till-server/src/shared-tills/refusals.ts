/*
 * Answers the engine's error for too little credit with a 422 that carries `remaining`, `needed`
 * and `reason`.
 */
import { CreditAllowanceInsufficientError } from '@kavru/checkout-engine/shared-tills/credit-share';
import { type RefusalRow, row } from '../http/refusal-rows.ts';

export const sharedTillRefusals: readonly RefusalRow[] = [
  row(
    422,
    'credit_allowance_insufficient',
    CreditAllowanceInsufficientError,
    'remaining',
    'needed',
    'reason',
  ),
];
