/*
 * Ties the engine's locale errors to HTTP statuses: 409 for the fixed currency, 422 for a bad
 * zone.
 */
import { CurrencyImmutableError, InvalidTimeZoneError } from '@kavru/checkout-engine/locale/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const localeRefusals: readonly RefusalRow[] = [
  ...rows(409, CurrencyImmutableError),
  ...rows(422, InvalidTimeZoneError),
];
