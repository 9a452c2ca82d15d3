import { ComboSelectionError } from '@kavru/checkout-engine/pricing/cafe/combo-instances';
import { ModifierSelectionError } from '@kavru/checkout-engine/pricing/cafe/option-choices';
import {
  CafeLineIdDuplicateError,
  KitchenNoteTooLongError,
  ProductSoldOutError,
} from '@kavru/checkout-engine/pricing/cafe/pricing-plan';
import { CartonConversionError } from '@kavru/checkout-engine/pricing/errors';
import { DiscountTooLargeError } from '@kavru/checkout-engine/pricing/price-basket';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const pricingRefusals: readonly RefusalRow[] = [
  row(422, 'invalid_value', DiscountTooLargeError, 'reason'),
  row(409, 'product_sold_out', ProductSoldOutError, 'productId', 'reason'),
  row(422, 'kitchen_note_too_long', KitchenNoteTooLongError, 'lineIndex'),
  row(422, 'modifier_selection_invalid', ModifierSelectionError, 'lineIndex', 'groupId', 'reason'),
  row(422, 'combo_selection_invalid', ComboSelectionError, 'reason', 'instanceId', 'lineIndex'),
  ...rows(422, CartonConversionError, CafeLineIdDuplicateError),
];
