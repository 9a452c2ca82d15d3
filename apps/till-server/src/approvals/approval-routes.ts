/*
 * Lets an approver allow one action at the till while the signed-in actor stays the one who asks.
 * One route covers returns and exchanges, the other an IMEI override or a payment with points.
 * Both read the untyped body piece by piece, hand the subject and the approver's proof to the
 * engine, and add the approver's name to the grant that comes back.
 */
import type { ReturnApprovalSubject } from '@kavru/checkout-engine/approvals/fingerprints';
import type { ApprovalGrant } from '@kavru/checkout-engine/approvals/granting';
import type { PostingRequest } from '@kavru/checkout-engine/devices/identity';
import type { JsonRecord } from '@kavru/domain/json-values';
import { membersOf } from '@kavru/domain/json-values';
import { readFields, type Unread, unread } from '../http/declared-fields.ts';
import { badField, oneOf, requiredText, textIfSet } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import {
  buildExchangeRequest,
  buildReturnRequest,
  type ExchangeBody,
  type ReturnBody,
} from '../returns/return-routes.ts';
import { MAX_SERIALS } from '../serials/serial-fields.ts';
import { staffNames } from '../staff/staff-names.ts';

/** Who approves, and how they prove it. */
export interface ApproverBody {
  approverStaffId: string;
  pin: string;
  totpCode?: string | null;
}

type ReturnApprovalBody = ApproverBody &
  ({ kind: 'return'; request: ReturnBody } | { kind: 'exchange'; request: ExchangeBody });

/**
 * The subject types are derived from the readers below, so a field added there changes this body
 * type as well.
 */
type ManagerApprovalBody = ApproverBody &
  (
    | { kind: 'imei_override'; subject: ReturnType<typeof imeiOverrideOf> }
    | { kind: 'loyalty_redeem'; subject: ReturnType<typeof pointsPaymentOf> }
  );

/** A manager comes to the till and allows its cashier one thing. The cashier stays signed in. */
export const approvalRoutes = (till: Till) => {
  const { engine } = till;

  return [
    route('POST /api/approvals', 'auth', { body: unread<ReturnApprovalBody>() }, ({ actor, poster, body }) =>
      withApproverName(
        till,
        engine.approveReturnRequest({ ...actor, ...requestOf(till, poster, body), ...approverOf(body) }),
      ),
    ),

    route(
      'POST /api/approvals/manager',
      'auth',
      { body: unread<ManagerApprovalBody>() },
      ({ actor, body }) => {
        // Limits `kind` to two values, so the choice below can treat whatever is not an override
        // as points. A third kind would need its own branch there.
        const kind = oneOf('imei_override', 'loyalty_redeem')(body.kind, 'kind');
        const asked = membersOf(body.subject);
        const subject = kind === 'imei_override' ? imeiOverrideOf(asked) : pointsPaymentOf(asked);
        return withApproverName(
          till,
          engine.approveManagerAction({ ...actor, kind, subject, ...approverOf(body) }),
        );
      },
    ),
  ];
};

export function withApproverName(till: Till, grant: ApprovalGrant) {
  // An approver whose id has no known name gives null. The grant is copied, not changed.
  return { ...grant, approverName: staffNames(till).get(grant.approvedByStaffId) ?? null };
}

function requestOf(
  till: Till,
  poster: PostingRequest,
  { kind, request }: Unread<ReturnApprovalBody>,
): ReturnApprovalSubject {
  const asked = membersOf(request);
  // The builders belong to the return routes, so a change to them also changes what is submitted
  // for approval.
  if (kind === 'return') return { kind, request: buildReturnRequest(till, poster, asked) };
  if (kind === 'exchange') return { kind, request: buildExchangeRequest(till, poster, asked) };
  throw badField('kind must be return or exchange');
}

function approverOf(body: Unread<ApproverBody>) {
  return readFields({ approverStaffId: requiredText, pin: requiredText, totpCode: textIfSet }, body);
}

function imeiOverrideOf({ reason, serials }: JsonRecord) {
  const subject = { reason: requiredText(reason, 'subject.reason') };
  // An empty list passes. One longer than MAX_SERIALS is refused with the same message as a value
  // that is no list.
  if (!Array.isArray(serials) || serials.length > MAX_SERIALS) {
    throw badField('subject.serials must be a list');
  }
  // Builds new objects from the two named fields, so nothing else in an entry reaches the engine.
  const units = serials.map(membersOf).map(({ productId, serial }) => ({
    productId: requiredText(productId, 'subject.serials.productId'),
    serial: requiredText(serial, 'subject.serials.serial'),
  }));
  return { ...subject, serials: units };
}

/**
 * The amount is read as text, like the two ids, and is not turned into a number here.
 */
function pointsPaymentOf({ checkoutId, customerId, amount }: JsonRecord) {
  return {
    checkoutId: requiredText(checkoutId, 'subject.checkoutId'),
    customerId: requiredText(customerId, 'subject.customerId'),
    amount: requiredText(amount, 'subject.amount'),
  };
}
