import {
  CashPaymentNeedsOpenShiftError,
  OverReceiptReasonRequiredError,
  PaymentReferenceRequiredError,
  PurchaseOrderStateError,
  PurchasingIdConflictError,
  PurchasingNotFoundError,
  ReceiptAlreadyInvoicedError,
  SupplierReferenceTakenError,
  SupplierReturnExceedsReceiptError,
  UnitCostMissingError,
} from '@kavru/checkout-engine/purchasing/errors';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const purchasingRefusals: readonly RefusalRow[] = [
  row(422, 'invalid_value', UnitCostMissingError, 'reason'),
  ...rows(404, PurchasingNotFoundError),
  ...rows(409, PurchaseOrderStateError, PurchasingIdConflictError, CashPaymentNeedsOpenShiftError),
  ...rows(409, ReceiptAlreadyInvoicedError, SupplierReferenceTakenError),
  ...rows(
    422,
    OverReceiptReasonRequiredError,
    SupplierReturnExceedsReceiptError,
    PaymentReferenceRequiredError,
  ),
];
