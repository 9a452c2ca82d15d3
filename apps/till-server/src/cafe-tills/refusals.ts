import { CafeHandoverRefusedError, CafeHandoverTimeoutError } from '@kavru/checkout-engine/cafe-tills/errors';
import { type RefusalRow, row } from '../http/refusal-rows.ts';

export const cafeTillRefusals: readonly RefusalRow[] = [
  row(409, 'cafe_handover_refused', CafeHandoverRefusedError, 'orderId', 'reason'),
  row(409, 'cafe_handover_timeout', CafeHandoverTimeoutError, 'orderId', 'holderPrefix'),
];
