import {
  ImeiCheckDigitError,
  ImeiOverrideReasonRequiredError,
  SerialAlreadyKnownError,
  SerialDuplicateError,
  SerialInvalidError,
  SerialNotInStockError,
  SerialNotOnSaleError,
  SerialRequiredError,
} from '@kavru/checkout-engine/serials/errors';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const serialRefusals: readonly RefusalRow[] = [
  row(422, 'imei_check_digit', ImeiCheckDigitError, 'serials'),
  ...rows(409, SerialNotInStockError, SerialAlreadyKnownError),
  ...rows(
    422,
    SerialRequiredError,
    SerialInvalidError,
    SerialDuplicateError,
    SerialNotOnSaleError,
    ImeiOverrideReasonRequiredError,
  ),
];
