import {
  AdjustmentReasonRequiredError,
  AnonymizationReasonRequiredError,
  ContactConsentRequiredError,
  CustomerAnonymizedError,
  CustomerInactiveError,
  UnknownCustomerError,
  UnknownSupplierError,
} from '@kavru/checkout-engine/customers/errors';
import {
  CustomerGroupPricingError,
  UnknownCustomerGroupError,
} from '@kavru/checkout-engine/customers/price-groups';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const customerRefusals: readonly RefusalRow[] = [
  ...rows(404, UnknownCustomerError, UnknownSupplierError, UnknownCustomerGroupError),
  ...rows(409, CustomerAnonymizedError),
  ...rows(
    422,
    CustomerInactiveError,
    AdjustmentReasonRequiredError,
    CustomerGroupPricingError,
    ContactConsentRequiredError,
    AnonymizationReasonRequiredError,
  ),
];
