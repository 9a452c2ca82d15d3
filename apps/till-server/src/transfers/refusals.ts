import {
  TransferClaimReleasedError,
  TransferDestinationError,
  TransferDiscrepancyReasonRequiredError,
  TransferIdConflictError,
  TransferNotFoundError,
  TransferRequestNotClaimedError,
  TransferRequestNotFoundError,
  TransferRequestSourceError,
  TransferRequestStateError,
  TransferRequiresCloudError,
  TransferStateError,
} from '@kavru/checkout-engine/transfers/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const transferRefusals: readonly RefusalRow[] = [
  ...rows(404, TransferNotFoundError, TransferRequestNotFoundError),
  ...rows(
    409,
    TransferStateError,
    TransferIdConflictError,
    TransferRequiresCloudError,
    TransferClaimReleasedError,
  ),
  ...rows(409, TransferRequestStateError, TransferRequestNotClaimedError),
  ...rows(422, TransferDestinationError, TransferDiscrepancyReasonRequiredError, TransferRequestSourceError),
];
