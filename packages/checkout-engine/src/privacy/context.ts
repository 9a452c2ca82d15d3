import type { Fixed } from '@kavru/decimal/fixed';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import type { CustomerRow } from '../customers/customer-records.ts';
import { CustomerAnonymizedError } from '../customers/errors.ts';

export interface PrivacyContext extends EngineContext {
  /** Refuses an unknown or foreign customer. */
  customerRow(customerId: string, tenantId: string): CustomerRow;
  /** What the customer owes the shop. */
  balance(tenantId: string, customerId: string): Fixed;
}

/** Somebody at the till acts on what the shop knows about a customer. */
export interface CustomerRequest extends StaffRequest {
  customerId: string;
}

/** The customer, for a person who may handle personal data; `action` completes the refusal's sentence. */
export function openCustomer(
  ctx: PrivacyContext,
  request: CustomerRequest,
  action: string,
): { staffId: string; customer: CustomerRow } {
  const { staffId } = ctx.auth(request.sessionId, request.tenantId, request.deviceId);
  ctx.requirePermission(staffId, 'customer.privacy', action);
  return { staffId, customer: ctx.customerRow(request.customerId, request.tenantId) };
}

/** An identity that was removed cannot be given back. */
export function requireNotAnonymized(customer: CustomerRow): void {
  if (customer.anonymized_at === null) return;
  throw new CustomerAnonymizedError(
    `customer ${customer.customer_id} was anonymized; its identity can no longer be changed or exported`,
  );
}
