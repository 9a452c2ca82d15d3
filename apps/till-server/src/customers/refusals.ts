import {
  AnonymizationReasonRequiredError,
  ContactConsentRequiredError,
  CustomerAnonymizedError,
} from '@kavru/checkout-engine/customers/errors';
import {
  CustomerGroupPricingError,
  UnknownCustomerGroupError,
} from '@kavru/checkout-engine/customers/price-groups';
import {
  CreditCeilingExceededError,
  CustomerInactiveError,
  CustomerRequiredForCreditError,
  NoCreditCeilingError,
  UnknownCustomerError,
  UnknownSupplierError,
} from '@kavru/checkout-engine/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const customerRefusals: readonly RefusalRow[] = [
  ...rows(404, UnknownCustomerError, UnknownSupplierError, UnknownCustomerGroupError),
  ...rows(409, CustomerAnonymizedError),
  ...rows(
    422,
    CustomerInactiveError,
    CustomerRequiredForCreditError,
    NoCreditCeilingError,
    CreditCeilingExceededError,
    CustomerGroupPricingError,
    ContactConsentRequiredError,
    AnonymizationReasonRequiredError,
  ),
];
