/*
 * Plays the cloud's part between tills with records held in memory. Nothing happens at the moment
 * an event arrives: each route answered here first folds the events not yet read into two maps,
 * one of transfers and one of requests, and then answers from them. Both maps share one running
 * number, stamped on a record at each change, and the feed uses it to pick what a till has not
 * seen.
 */
import { isRecord, type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import type { TransferDestinations } from '@kavru/till-server/transfers/transfer-routes';
import { type CloudAnswer, type CloudRequest, refusal, type ScriptedCloud } from './scripted-cloud.ts';

/**
 * Makes the cloud the go-between of the shop's tills: it builds transfers and requests from the events that it took
 * in, hands them out as a feed, and gives each claim to the first till that asks.
 */
export function relayTransfers(cloud: ScriptedCloud, destinations?: TransferDestinations): void {
  const transfers = new Map<unknown, JsonRecord>();
  const requests = new Map<unknown, JsonRecord>();
  let eventsRead = 0;
  let seq = 0;

  // Lays the fields over what is known and stamps the record with a new number. A claim or a
  // cancellation therefore brings the whole record into the feed again, even for a till that had
  // it before.
  const change = (records: Map<unknown, JsonRecord>, id: unknown, fields: JsonRecord) => {
    seq += 1;
    records.set(id, { ...records.get(id), ...fields, seq });
  };

  const take = ({ eventType, deviceId, aggregateId: id, payload }: JsonRecord) => {
    const [told = {}] = isRecord(payload) ? recordsIn([payload.transfer, payload.request]) : [];
    if (eventType === 'transfer.sent') {
      change(transfers, id, {
        ...told,
        status: 'in_transit',
        fromDeviceId: deviceId,
        sentByStaffId: told.staffId,
      });
      // Unlike the back office, it takes any answer to a request for the whole of it.
      if (told.requestId) change(requests, told.requestId, { status: 'fulfilled', fulfilledTransferId: id });
    } else if (eventType === 'transfer.received') {
      change(transfers, id, {
        status: told.final ? 'received' : 'partially_received',
        receivedAt: told.receivedAt,
        receivedByDeviceId: deviceId,
        receipts: [...recordsIn(transfers.get(id)?.receipts), { ...told, deviceId }],
      });
    } else if (eventType === 'transfer.requested') {
      change(requests, id, { ...told, status: 'pending', requesterDeviceId: deviceId });
    } else if (eventType === 'transfer.request_cancelled') {
      change(requests, id, { status: 'cancelled', cancelledAt: told.cancelledAt, cancelReason: told.reason });
    } else if (eventType === 'transfer.request_declined') {
      change(requests, id, { status: 'declined', declinedAt: told.declinedAt, declineReason: told.reason });
    }
  };

  const answer = (route: string, answering: (request: CloudRequest, id: string | undefined) => CloudAnswer) =>
    cloud.answer(route, (request) => {
      // Reading goes on where the last one stopped, so an event is folded in once, whichever route
      // is asked first. Twice would add a receipt twice.
      for (const event of cloud.events.slice(eventsRead)) take(event);
      eventsRead = cloud.events.length;
      return answering(request, request.route.split('/').at(-2));
    });

  const claimAmong =
    (records: Map<unknown, JsonRecord>) => (request: CloudRequest, id: string | undefined) => {
      const record = records.get(id);
      if (!record) return refusal(404, 'not_found');
      const deviceId = /^Bearer ([^.]+)/.exec(request.headers.authorization ?? '')?.[1];
      // Only a free record changes hands. The first claim makes `claimEpoch` 1; a release leaves
      // it there, so the next claim makes it 2. The holder may ask again and gets the same record,
      // with nothing changed.
      if (!record.claimedByDeviceId) {
        const claimEpoch = Number(record.claimEpoch ?? 0) + 1;
        change(records, id, { claimedByDeviceId: deviceId, claimedAt: new Date().toISOString(), claimEpoch });
      }
      // `change` has put a new object into the map, so `record` may be out of date here.
      const held = records.get(id);
      return held?.claimedByDeviceId === deviceId ? { body: held } : refusal(409, 'claimed_by_another_till');
    };

  answer('GET /v1/transfers/sync', ({ query }) => {
    // A cursor that is not given is `null`, which `Number` turns into 0. Since the numbers begin
    // at 1, the till then gets everything.
    const after = (records: Map<unknown, JsonRecord>, name: string) =>
      [...records.values()].filter((record) => Number(record.seq) > Number(query.get(name)));
    const page = { transfers: after(transfers, 'since'), requests: after(requests, 'requestsSince') };
    return { body: { ...page, destinations, cursor: String(seq), requestCursor: String(seq), more: false } };
  });
  answer('POST /v1/transfers/:id/claim', claimAmong(transfers));
  answer('POST /v1/transfer-requests/:id/claim', claimAmong(requests));
  answer('POST /v1/transfer-requests/:id/release-claim', (_request, id) => {
    change(requests, id, { claimedByDeviceId: null, claimedAt: null });
    return {};
  });
}
