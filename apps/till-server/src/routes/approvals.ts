import type { ReturnApprovalSubject } from '@kavru/checkout-engine/approvals/fingerprints';
import type { ApprovalGrant } from '@kavru/checkout-engine/approvals/granting';
import type { PostingRequest } from '@kavru/checkout-engine/devices/identity';
import type { JsonRecord } from '@kavru/domain/json-values';
import { badField, recordOf, required, str, textIfSet } from '../http/fields.ts';
import type { RouteModule, Till } from '../http/route-context.ts';
import { staffNames } from '../printing/documents.ts';
import { MAX_SERIALS } from '../requests/serials.ts';
import { buildExchangeRequest, buildReturnRequest } from './returns.ts';

/** A manager comes to the till and allows its cashier one thing. The cashier stays signed in. */
export const approvalRoutes: RouteModule = (route, till) => {
  const { engine } = till;

  const withName = (grant: ApprovalGrant) => ({
    ...grant,
    approverName: staffNames(till).get(grant.approvedByStaffId) ?? null,
  });

  route('POST', '/api/approvals', 'auth', ({ actor, poster, body }) =>
    withName(
      engine.approveReturnRequest({ ...actor, ...requestOf(till, poster, body), ...approverOf(body) }),
    ),
  );

  route('POST', '/api/approvals/manager', 'auth', ({ actor, body }) => {
    const { kind } = body;
    if (kind !== 'imei_override' && kind !== 'loyalty_redeem') {
      throw badField('kind must be imei_override or loyalty_redeem');
    }
    const asked = recordOf(body.subject);
    const subject = kind === 'imei_override' ? imeiOverrideOf(asked) : pointsPaymentOf(asked);
    return withName(engine.approveManagerAction({ ...actor, kind, subject, ...approverOf(body) }));
  });
};

function requestOf(till: Till, poster: PostingRequest, { kind, request }: JsonRecord): ReturnApprovalSubject {
  const asked = recordOf(request);
  if (kind === 'return') return { kind, request: buildReturnRequest(till, poster, asked) };
  if (kind === 'exchange') return { kind, request: buildExchangeRequest(till, poster, asked) };
  throw badField('kind must be return or exchange');
}

function approverOf(body: JsonRecord) {
  return { ...required(body, 'approverStaffId', 'pin'), totpCode: textIfSet(body.totpCode) };
}

function imeiOverrideOf({ reason, serials }: JsonRecord) {
  const subject = { reason: str(reason, 'subject.reason') };
  if (!Array.isArray(serials) || serials.length > MAX_SERIALS) {
    throw badField('subject.serials must be a list');
  }
  const units = serials.map(recordOf).map(({ productId, serial }) => ({
    productId: str(productId, 'subject.serials.productId'),
    serial: str(serial, 'subject.serials.serial'),
  }));
  return { ...subject, serials: units };
}

function pointsPaymentOf({ checkoutId, customerId, amount }: JsonRecord) {
  return {
    checkoutId: str(checkoutId, 'subject.checkoutId'),
    customerId: str(customerId, 'subject.customerId'),
    amount: str(amount, 'subject.amount'),
  };
}
