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
  row(409, 'serial_not_in_stock', SerialNotInStockError, 'serial'),
  row(409, 'serial_already_known', SerialAlreadyKnownError, 'serial'),
  ...rows(
    422,
    SerialRequiredError,
    SerialInvalidError,
    SerialDuplicateError,
    SerialNotOnSaleError,
    ImeiOverrideReasonRequiredError,
  ),
];
