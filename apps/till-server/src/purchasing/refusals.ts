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
} from '@kavru/checkout-engine/purchasing/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const purchasingRefusals: readonly RefusalRow[] = [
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
