/*
 * Answers the till's requests about moving stock between outlets by handing them to the engine,
 * which decides and stores. The handlers share one till, whose identity is read once when the
 * routes are built. Three steps may also involve the cloud, where a claim marks a request or a
 * receipt as taken: creating from a request and receiving obtain it before the engine writes, and
 * cancelling gives it back afterwards. The order matters, because a step that throws ends the
 * request and leaves the later ones undone.
 */
import { releaseTransferRequestClaim } from '@kavru/checkout-cli/multi-till/transfers';
import { readFields, type SentFields, unread } from '../http/declared-fields.ts';
import { filledOrNull } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { type CloudOutlet, passedOn } from '../shared-tills/cloud-answers.ts';
import { requestClient } from '../sync/cloud-failure.ts';
import { obtainReceiptClaim, obtainRequestClaim, refreshTransfers } from './cloud-claims.ts';
import { DRAFT, NEW_DRAFT, REASON, RECEIPT, REQUEST } from './transfer-fields.ts';

/** Where goods can go, as the cloud last said. */
export interface TransferDestinations {
  outlets: (CloudOutlet & { registers: { registerId: string; label?: string; revoked?: boolean }[] })[];
}

/** Stock between outlets. The engine asks for the permission of each step. */
export const transferRoutes = (till: Till) => {
  const { engine, config, cloudUrl } = till;
  const { tenantId, deviceId, outletId, registerId } = config;

  return [
    route('GET /api/transfers', 'auth', async () => {
      // The destinations and their time come from the engine's own store, so the list does not ask
      // the cloud. A refresh is a request of its own.
      const { destinations, updatedAt } = engine.transferSyncState(tenantId);
      return {
        outletId,
        registerId,
        transfers: await engine.listTransfers(tenantId, { deviceId }),
        requests: engine.listTransferRequests(tenantId, { deviceId }),
        destinations: passedOn<TransferDestinations | null>(destinations),
        syncedAt: updatedAt,
      };
    }),

    route('POST /api/transfers/refresh', 'auth', () => refreshTransfers(till)),

    route('GET /api/transfers/:transferId', 'auth', ({ params }) =>
      engine.getTransfer(tenantId, params.transferId, deviceId),
    ),

    route(
      'POST /api/transfers',
      'auth',
      { body: unread<SentFields<typeof NEW_DRAFT>>() },
      async ({ actor, session, body }) => {
        // The body is declared as unread, so this picks out the one field that decides about a
        // claim. The others are read when the draft is created.
        const { requestId } = readFields({ requestId: filledOrNull }, body);
        // A claim keeps the outlet's other tills from answering: none is taken for somebody whom the engine refuses.
        if (requestId !== null && engine.hasPermission(session.staffId, 'stock.transfer')) {
          await obtainRequestClaim(till, requestId);
        }
        // Also reached without the permission: no claim was taken then, and the refusal is left to
        // the engine.
        return engine.createTransfer({ ...actor, ...readFields(NEW_DRAFT, body) });
      },
    ),

    route('POST /api/transfers/:transferId', 'auth', { body: DRAFT }, ({ actor, params, body }) =>
      engine.updateTransferDraft({ ...actor, ...params, ...body }),
    ),

    route('POST /api/transfers/:transferId/send', 'auth', ({ actor, params }) =>
      engine.sendTransfer({ ...actor, ...params }),
    ),

    route(
      'POST /api/transfers/:transferId/cancel',
      'auth',
      { body: REASON },
      async ({ actor, params, body }) => {
        // Cancelled here first: if the engine throws, the claim stays with the transfer.
        const transfer = engine.cancelTransfer({ ...actor, ...params, ...body });
        // A transfer that answers no request has no claim to give back, and a till without a cloud
        // address has nobody to tell.
        if (transfer.requestId !== null && cloudUrl) {
          await releaseTransferRequestClaim(requestClient(cloudUrl), config, transfer.requestId);
        }
        return transfer;
      },
    ),

    route(
      'POST /api/transfers/:transferId/receive',
      'auth',
      { body: RECEIPT },
      async ({ actor, params, body }) => {
        // One object for the check and the posting, so what was validated is what is received.
        const receipt = { ...actor, ...params, ...body };
        const { needsClaim, claimReleased } = engine.validateTransferReceipt(receipt);
        // The transfer is looked up only if a claim is needed, and one that is receivable offline
        // goes without.
        if (needsClaim && !engine.getTransfer(tenantId, params.transferId, deviceId).receivableOffline) {
          await obtainReceiptClaim(till, params.transferId, claimReleased);
        }
        return engine.receiveTransfer(receipt);
      },
    ),

    route('GET /api/transfer-requests/:requestId', 'auth', ({ params }) =>
      engine.getTransferRequest(tenantId, params.requestId, deviceId),
    ),

    route('POST /api/transfer-requests', 'auth', { body: REQUEST }, ({ actor, body }) =>
      engine.createTransferRequest({ ...actor, ...body }),
    ),

    route(
      'POST /api/transfer-requests/:requestId/decline',
      'auth',
      { body: REASON },
      ({ actor, params, body }) => engine.declineTransferRequest({ ...actor, ...params, ...body }),
    ),

    route(
      'POST /api/transfer-requests/:requestId/cancel',
      'auth',
      { body: REASON },
      ({ actor, params, body }) => engine.cancelTransferRequest({ ...actor, ...params, ...body }),
    ),
  ];
};
