import {
  CrossTillReturnNotAllowedError,
  CrossTillReturnRequiresCloudError,
} from '@kavru/checkout-engine/returns/cross-till-returns';
import {
  ExchangeIdConflictError,
  ReturnAllowanceExceededError,
  ReturnLineNotFoundError,
  ReturnReasonInvalidError,
} from '@kavru/checkout-engine/returns/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const returnRefusals: readonly RefusalRow[] = [
  ...rows(409, ExchangeIdConflictError, CrossTillReturnRequiresCloudError, CrossTillReturnNotAllowedError),
  ...rows(422, ReturnLineNotFoundError, ReturnAllowanceExceededError, ReturnReasonInvalidError),
];
