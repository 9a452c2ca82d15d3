/*
 * Has an invalid privacy policy answered with HTTP status 422.
 */
import { PrivacyPolicyInvalidError } from '@kavru/checkout-engine/privacy/policy';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const privacyRefusals: readonly RefusalRow[] = [...rows(422, PrivacyPolicyInvalidError)];
