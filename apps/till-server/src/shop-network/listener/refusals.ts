import { CafePackDisabledError } from '@kavru/checkout-engine/cafe/pack-switch';
import { CafeTillLimitError, CafeTillRefusedError } from '@kavru/checkout-engine/cafe/till-errors';
import { DeviceRevokedError } from '@kavru/checkout-engine/devices/errors';
import { TenantIsolationError } from '@kavru/checkout-engine/errors';
import {
  CustomerDisplayLanOffError,
  KdsDisabledError,
  KitchenTicketStateError,
} from '@kavru/checkout-engine/kitchen/errors';
import {
  KdsCardCancelledError,
  KdsCardChangedError,
  KdsCardNotReadyError,
  KdsPairingCodeInvalidError,
  KdsPairingKindError,
  KdsScreenNotFoundError,
  KdsSecureRefusedError,
  KdsTicketNotFoundError,
} from '@kavru/checkout-engine/kitchen/screens/errors';
import type { JsonRecord } from '@kavru/domain/json-values';
import type { Gate } from './rate-limits.ts';

/** A refusal as the shop network gets it: a code, and never a message. */
export class ApiFail extends Error {
  readonly status: number;
  readonly body: JsonRecord;
  readonly headers: Readonly<Record<string, string>>;

  constructor(status: number, code: string, fields: JsonRecord = {}, headers: Record<string, string> = {}) {
    super(code);
    this.status = status;
    this.body = { error: code, ...fields };
    this.headers = headers;
  }
}

export const notFound = (): ApiFail => new ApiFail(404, 'not_found');
export const invalidValue = (): ApiFail => new ApiFail(400, 'invalid_value');

export function passGate(gate: Gate): void {
  if (!gate.ok) throw new ApiFail(429, 'too_many_requests', {}, { 'retry-after': String(gate.retryAfterS) });
}

type Answer = (error: unknown) => ApiFail | null;

function answer<Refusal extends Error>(
  type: new (...args: never[]) => Refusal,
  status: number,
  code: string,
  fields?: (error: Refusal) => JsonRecord,
): Answer {
  return (error) => (error instanceof type ? new ApiFail(status, code, fields?.(error)) : null);
}

/** Not the table of the till's own screens: a stranger is told less. The first that fits answers. */
const ANSWERS: readonly Answer[] = [
  answer(KdsCardChangedError, 409, 'kds_card_changed', ({ card }) => ({ card })),
  answer(KdsCardCancelledError, 409, 'kds_card_cancelled'),
  answer(KdsCardNotReadyError, 409, 'kds_card_not_ready'),
  answer(KdsTicketNotFoundError, 404, 'not_found'),
  answer(KitchenTicketStateError, 409, 'kitchen_ticket_superseded'),
  answer(KdsDisabledError, 409, 'kds_disabled'),
  answer(CustomerDisplayLanOffError, 409, 'kds_disabled'),
  answer(CafePackDisabledError, 409, 'kds_disabled'),
  answer(KdsPairingCodeInvalidError, 403, 'pairing_code_invalid'),
  answer(KdsPairingKindError, 409, 'pairing_kind_mismatch', ({ codeKind }) => ({ kind: codeKind })),
  answer(KdsSecureRefusedError, 409, 'secure_refused', ({ reason }) => ({ reason })),
  answer(KdsScreenNotFoundError, 401, 'screen_unauthorized'),
  answer(DeviceRevokedError, 403, 'device_revoked'),
  answer(TenantIsolationError, 403, 'device_epoch_mismatch'),
  answer(CafeTillRefusedError, 403, 'till_refused', ({ reason }) => ({ reason })),
  answer(CafeTillLimitError, 409, 'cafe_till_limit'),
  answer(RangeError, 400, 'invalid_value'),
];

/** What is no refusal is the till's own failure: `report` gets it, and the caller learns nothing of it. */
export function apiError(error: unknown, report: (error: unknown) => void): ApiFail {
  if (error instanceof ApiFail) return error;
  for (const answerTo of ANSWERS) {
    const refusal = answerTo(error);
    if (refusal) return refusal;
  }
  report(error);
  return new ApiFail(500, 'internal');
}
