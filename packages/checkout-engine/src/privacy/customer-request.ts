import type { Author, EngineContext, StaffRequest } from '../context-types.ts';
import { type CustomerRow, getCustomerRow } from '../customers/customer-records.ts';
import { CustomerAnonymizedError } from '../customers/errors.ts';
import { isAnonymised } from '../customers/pseudonym.ts';
import { permittedAuthor } from '../input-rules.ts';

/** Somebody at the till acts on what the shop knows about a customer. */
export interface CustomerRequest extends StaffRequest {
  customerId: string;
}

/** The customer, for a person who may handle personal data; `action` completes the refusal's sentence. */
export function openCustomer(
  ctx: EngineContext,
  request: CustomerRequest,
  action: string,
): { author: Author; customer: CustomerRow } {
  const author = permittedAuthor(ctx, request, 'customer.privacy', action);
  return { author, customer: getCustomerRow(ctx.db, request.customerId, request.tenantId) };
}

/** An identity that was removed cannot be given back. */
export function requireNotAnonymized(customer: CustomerRow): void {
  if (!isAnonymised(customer)) return;
  throw new CustomerAnonymizedError(
    `customer ${customer.customer_id} was anonymized; its identity can no longer be changed or exported`,
  );
}
