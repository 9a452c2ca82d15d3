/*
 * Lists which HTTP status answers which transfer error of the engine: 404 for what is not found,
 * 409 for what clashes with the present state, 422 for a request that cannot be carried out as
 * sent.
 */
import {
  TransferClaimReleasedError,
  TransferDestinationError,
  TransferDiscrepancyReasonRequiredError,
  TransferIdConflictError,
  TransferNotFoundError,
  TransferProductClashError,
  TransferRequestNotClaimedError,
  TransferRequestNotFoundError,
  TransferRequestSourceError,
  TransferRequestStateError,
  TransferRequiresCloudError,
  TransferStateError,
} from '@kavru/checkout-engine/transfers/errors';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

/**
 * The clash has a row of its own because its answer also carries `productName`, which tells the
 * user which article is in the way.
 */
export const transferRefusals: readonly RefusalRow[] = [
  row(409, 'transfer_product_clash', TransferProductClashError, 'productName'),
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
