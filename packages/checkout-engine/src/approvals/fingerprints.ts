import { payloadHash } from '@kavru/domain/ids-and-hashes';
import { isRecord, membersOf } from '@kavru/domain/json-values';
import { collapseSpaces } from '@kavru/domain/mobile-money-statement';
import type { TenderRequest } from '../basket/requests.ts';
import type { SerialTracking } from '../catalogue/product-record.ts';
import type { ProductImei } from '../serials/errors.ts';
import { normaliseSerial } from '../serials/serial-text.ts';
import {
  amountText,
  canonicalNewLines,
  canonicalReturnLines,
  type NewLine,
  type ReturnedLine,
} from './canonical-lines.ts';

// An approval is good for exactly one request. What the manager saw is hashed when it is granted, and again when the
// request is posted; whatever a hash leaves out may change in between.

interface ReturnedGoods {
  /** The approval that the request is posted under; no hash can contain it. */
  approvalId?: string | null | undefined;
  scope: { tenantId: string };
  deviceId: string;
  originalSaleId: string;
  returnId: string;
  reason: string;
  reasonCode?: string | null | undefined;
  notPreparedLineIds?: readonly string[] | null | undefined;
}

/** What a manager approves of a return. */
export interface ReturnToApprove extends ReturnedGoods {
  lines: readonly ReturnedLine[];
  preparedLineIds?: readonly string[] | null | undefined;
  refundMobileMoney?: { provider?: unknown; reference?: unknown } | null | undefined;
}

/** What a manager approves of an exchange. */
export interface ExchangeToApprove extends ReturnedGoods {
  exchangeId: string;
  saleCheckoutId: string;
  returnLines: readonly ReturnedLine[];
  newLines: readonly NewLine[];
  tenders: readonly TenderRequest[];
  customerId?: string | null | undefined;
}

export type ReturnApprovalSubject =
  { kind: 'return'; request: ReturnToApprove } | { kind: 'exchange'; request: ExchangeToApprove };

export function returnApprovalHash({ kind, request }: ReturnApprovalSubject): string {
  const goods = {
    kind,
    tenantId: request.scope.tenantId,
    deviceId: request.deviceId,
    originalSaleId: request.originalSaleId,
    returnId: request.returnId,
    reason: request.reason,
    reasonCode: request.reasonCode ?? null,
    ...idSet('notPreparedLineIds', request.notPreparedLineIds),
  };
  return payloadHash({ ...goods, ...(kind === 'return' ? refundOf(request) : newSaleOf(request)) });
}

function refundOf({ lines, preparedLineIds, refundMobileMoney }: ReturnToApprove) {
  return {
    ...idSet('preparedLineIds', preparedLineIds),
    lines: canonicalReturnLines(lines),
    ...(refundMobileMoney && {
      refundMobileMoney: {
        provider: refundMobileMoney.provider ?? null,
        reference: canonicalReference(refundMobileMoney.reference),
      },
    }),
  };
}

function newSaleOf(request: ExchangeToApprove) {
  return {
    exchangeId: request.exchangeId,
    saleCheckoutId: request.saleCheckoutId,
    returnLines: canonicalReturnLines(request.returnLines),
    newLines: canonicalNewLines(request.newLines),
    tenders: request.tenders.map(canonicalTender),
    customerId: request.customerId ?? null,
  };
}

function canonicalTender({ method, amount, reference, bank, dueDate, provider }: TenderRequest) {
  return {
    method,
    amount: amountText(amount),
    reference: reference ?? null,
    ...(bank != null && { bank }),
    ...(dueDate != null && { dueDate }),
    ...(provider != null && { provider }),
  };
}

/** The member with its distinct ids, or nothing when there are none. */
function idSet(member: string, ids: readonly string[] | null | undefined): Record<string, string[]> {
  return ids?.length ? { [member]: [...new Set(ids)].sort() } : {};
}

/** As the posting keeps it, but without its limits: a bad reference is refused there. */
function canonicalReference(reference: unknown): unknown {
  return typeof reference === 'string' ? collapseSpaces(reference) : (reference ?? null);
}

// Actions that stay the cashier's own

export type ManagerApprovalKind = 'imei_override' | 'loyalty_redeem';

/** How the product's units are named; null when they are not, or for an unknown product. */
export type TrackingOf = (productId: string) => SerialTracking | null;

const MAX_UNITS = 10_000;

/** The subject may come straight from a request, so its form is checked here. */
export function managerApprovalHash(
  kind: ManagerApprovalKind,
  subject: unknown,
  trackingOf: TrackingOf,
): string {
  return payloadHash(
    kind === 'imei_override' ? imeiOverrideOf(subject, trackingOf) : pointsPaymentOf(subject),
  );
}

function imeiOverrideOf(subject: unknown, trackingOf: TrackingOf) {
  const { reason, serials } = membersOf(subject);
  const units =
    Array.isArray(serials) && serials.length <= MAX_UNITS && serials.every(namesUnit) ? serials : [];
  if (typeof reason !== 'string' || units.length === 0) {
    throw new RangeError('an IMEI override approval names the IMEIs and the reason');
  }
  return {
    kind: 'imei_override',
    reason: reason.trim(),
    serials: units
      .map(({ productId, serial }) => {
        const normalised = normaliseSerial(serial, trackingOf(productId) ?? 'imei');
        return `${productId.toLowerCase()}:${normalised}`;
      })
      .sort(),
  };
}

function namesUnit(value: unknown): value is ProductImei {
  return isRecord(value) && typeof value.productId === 'string' && typeof value.serial === 'string';
}

function pointsPaymentOf(subject: unknown) {
  const { checkoutId, customerId, amount } = membersOf(subject);
  if (typeof checkoutId !== 'string' || typeof customerId !== 'string' || typeof amount !== 'string') {
    throw new RangeError('a points payment approval names the sale, the customer and the amount');
  }
  return {
    kind: 'loyalty_redeem',
    checkoutId: checkoutId.toLowerCase(),
    customerId: customerId.toLowerCase(),
    amount: amountText(amount),
  };
}
