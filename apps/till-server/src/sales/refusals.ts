import {
  BasketDiscountReasonRequiredError,
  CreditCeilingExceededError,
  CustomerRequiredForCreditError,
  DiscountReasonRequiredError,
  DraftClosedError,
  DraftNotFoundError,
  NoCreditCeilingError,
  OverrideReasonRequiredError,
  SaleNotFoundError,
  TenderMismatchError,
} from '@kavru/checkout-engine/sales/errors';
import { TipInvalidError } from '@kavru/checkout-engine/sales/tender-settlement';
import { TipReversalRefusedError, TipsDisabledError } from '@kavru/checkout-engine/sales/tips';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const saleRefusals: readonly RefusalRow[] = [
  row(422, 'tip_invalid', TipInvalidError, 'reason'),
  row(409, 'tip_reversal_refused', TipReversalRefusedError, 'saleId', 'reason'),
  ...rows(404, SaleNotFoundError, DraftNotFoundError),
  ...rows(409, DraftClosedError, TipsDisabledError),
  ...rows(
    422,
    OverrideReasonRequiredError,
    DiscountReasonRequiredError,
    BasketDiscountReasonRequiredError,
    TenderMismatchError,
    CustomerRequiredForCreditError,
    NoCreditCeilingError,
    CreditCeilingExceededError,
  ),
];
