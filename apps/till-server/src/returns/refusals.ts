import {
  ExchangeIdConflictError,
  ReturnAllowanceExceededError,
  ReturnLineNotFoundError,
  ReturnReasonInvalidError,
} from '@kavru/checkout-engine/errors';
import {
  CrossTillReturnNotAllowedError,
  CrossTillReturnRequiresCloudError,
} from '@kavru/checkout-engine/returns/cross-till-returns';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const returnRefusals: readonly RefusalRow[] = [
  ...rows(409, ExchangeIdConflictError, CrossTillReturnRequiresCloudError, CrossTillReturnNotAllowedError),
  ...rows(422, ReturnLineNotFoundError, ReturnAllowanceExceededError, ReturnReasonInvalidError),
];
