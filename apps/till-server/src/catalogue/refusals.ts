import { BarcodeProfileError } from '@kavru/checkout-engine/catalogue/barcode-profiles';
import {
  BarcodeInUseError,
  ImportBatchAlreadyPostedError,
  ProductInactiveError,
  ProductNotFoundError,
  ProductNotListedError,
  UnknownImportBatchError,
  UnknownTaxCategoryError,
  VariableMeasureLabelError,
} from '@kavru/checkout-engine/catalogue/errors';
import { FamilyNotFoundError, VariantConflictError } from '@kavru/checkout-engine/catalogue/families';
import { BarcodeCheckDigitError } from '@kavru/checkout-engine/catalogue/scale-labels';
import { SerialTrackingError } from '@kavru/checkout-engine/catalogue/serial-tracking';
import {
  TaxCategoryNotFoundError,
  TaxModeRateInvalidError,
} from '@kavru/checkout-engine/catalogue/tax-categories';
import { ProductImageError } from '@kavru/domain/product-image';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const catalogueRefusals: readonly RefusalRow[] = [
  row(422, null, ProductImageError),
  row(422, 'tax_mode_rate_invalid', TaxModeRateInvalidError, 'reason'),
  ...rows(404, ProductNotFoundError, UnknownImportBatchError, FamilyNotFoundError, TaxCategoryNotFoundError),
  ...rows(409, ImportBatchAlreadyPostedError, BarcodeInUseError, VariantConflictError),
  ...rows(
    422,
    UnknownTaxCategoryError,
    ProductInactiveError,
    ProductNotListedError,
    VariableMeasureLabelError,
    BarcodeCheckDigitError,
    BarcodeProfileError,
    SerialTrackingError,
  ),
];
