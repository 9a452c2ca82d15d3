/*
 * Moves stock between outlets by requests that follow a transfer from draft through sending to
 * receipt, or cancel it, and handles the requests for stock beside them. The types are derived
 * from the route answers and bodies. Transfers are named by `transferId` and stock requests by
 * `requestId`, and these must not be mixed up.
 */
import { tillRequests } from '../request.ts';
import type { Answer, Body, Item } from '../routes.ts';

const call = tillRequests({ sessionAware: false, announcing: true });

export type TransfersOverview = Answer<'GET /api/transfers'>;
/** `null` until the till has heard from the cloud once. */
export type Destinations = TransfersOverview['destinations'];
/**
 * `Destinations` may be `null`, so that case is stripped before the outlets are reached.
 */
export type DestinationOutlet = Item<NonNullable<Destinations>['outlets']>;
export type Transfer = Answer<'GET /api/transfers/:transferId'>;
export type TransferLine = Item<Transfer['lines']>;
export type TransferReceipt = Item<Transfer['receipts']>;
export type TransferRequest = Answer<'GET /api/transfer-requests/:requestId'>;
export type DraftBody = Body<'POST /api/transfers/:transferId'>;
export type ReceiptBody = Body<'POST /api/transfers/:transferId/receive'>;

/** Stock between outlets and tills, and requests for it. */
export const transfersApi = {
  overview: () => call('GET /api/transfers'),
  get: (transferId: string) => call('GET /api/transfers/:transferId', { transferId }),
  refresh: () => call('POST /api/transfers/refresh'),
  // The caller supplies the id of the new transfer. `requestId` goes into the body here, not into
  // the call options as in most other APIs.
  create: (transferId: string, draft: DraftBody, requestId?: string) =>
    call('POST /api/transfers', { ...draft, transferId, requestId }),
  update: (transferId: string, draft: DraftBody) =>
    call('POST /api/transfers/:transferId', { ...draft, transferId }),
  send: (transferId: string) => call('POST /api/transfers/:transferId/send', { transferId }),
  cancel: (transferId: string, reason: string) =>
    call('POST /api/transfers/:transferId/cancel', { transferId, reason }),
  // The `transferId` argument wins over one inside `receipt`, as it does over the draft in
  // `update`.
  receive: (transferId: string, receipt: ReceiptBody) =>
    call('POST /api/transfers/:transferId/receive', { ...receipt, transferId }),

  // Here `requestId` names the stock request itself and fills the path.
  getRequest: (requestId: string) => call('GET /api/transfer-requests/:requestId', { requestId }),
  createRequest: (request: Body<'POST /api/transfer-requests'>) =>
    call('POST /api/transfer-requests', request),
  declineRequest: (requestId: string, reason: string) =>
    call('POST /api/transfer-requests/:requestId/decline', { requestId, reason }),
  cancelRequest: (requestId: string, reason: string) =>
    call('POST /api/transfer-requests/:requestId/cancel', { requestId, reason }),
};
