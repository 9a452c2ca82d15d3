import { isRecord, membersOf } from '@kavru/domain/json-values';
import { CafeTillRefusedError } from '../cafe/till-errors.ts';
import { activeTillScreens } from '../cafe/till-role.ts';
import type { EngineContext } from '../context-types.ts';
import { requireKdsEnabled } from '../kitchen/routing/screen-settings.ts';
import { KdsScreenNotFoundError } from '../kitchen/screens/errors.ts';
import { lastChangeSeq } from '../order-book/change-sequence.ts';
import { floorReplicaFor } from '../restaurant/floor-replica.ts';
import { relayHandovers } from './handover-answers.ts';
import { assertThisTill, type ThisTill } from './hub-link-record.ts';
import { cafeHubEpoch, hubStateOf } from './hub-state.ts';
import { buildReplicaBatch } from './replica-batches.ts';
import { applyCafeReplicas } from './replica-merge.ts';
import { applySoldOut, recentSoldOut } from './sold-out-exchange.ts';

export const SYNC_API = 1;
export const REFUSED_IDS_MAX = 200;

export interface HubSync extends ThisTill {
  /** Of the paired till that has proven to be the sender. */
  screenId: string;
  body: unknown;
  hubName: string;
  now?: number | undefined;
}

/**
 * The hub's half of a round. Each step is a commit of its own and may be done twice: a till that got no answer sends
 * the same again.
 */
export function cafeHubSync(ctx: EngineContext, p: HubSync) {
  const { db } = ctx;
  const { tenantId, deviceId, hubName, now = Date.now() } = p;
  const { body, prefix, ...sender } = admit(ctx, p);
  const here = { tenantId, deviceId, now };

  const applied = applyCafeReplicas(ctx, { ...here, ...sender, senderIsHub: false, orders: body.orders });
  applySoldOut(db, tenantId, body.soldOut, { now, senderPrefix: prefix });
  const { requests, answers } = membersOf(body.handover);
  const handover = relayHandovers(ctx, { ...here, ...sender, requests, answers });

  // After the handovers, so that an order which the hub has just released travels in this very answer.
  const epoch = cafeHubEpoch(db, tenantId) ?? '';
  const resync =
    body.epoch !== epoch || typeof body.since !== 'number' || body.since > lastChangeSeq(db, tenantId);
  const since = resync ? 0 : Number(body.since);
  const { cursor, more, orders } = buildReplicaBatch(db, { tenantId, myDeviceId: deviceId, since, now });
  const floor = floorReplicaFor(db, tenantId, typeof body.floorVersion === 'number' ? body.floorVersion : 0);
  return {
    api: SYNC_API,
    epoch,
    resync,
    cursor,
    more,
    serverNow: now,
    hubDeviceId: deviceId,
    hubName,
    prefix,
    state: hubStateOf(db, tenantId, { deviceId, name: hubName }, now),
    orders,
    soldOut: recentSoldOut(db, tenantId, now),
    handover,
    applied: { changed: applied.changed.length, rejected: applied.rejected, conflicts: applied.conflicts },
    refused: applied.refused.slice(0, REFUSED_IDS_MAX),
    ...(floor && { floor }),
  };
}

function admit({ db }: EngineContext, p: HubSync) {
  const { tenantId, screenId, body } = p;
  assertThisTill(db, p);
  requireKdsEnabled(db, tenantId);
  const till = activeTillScreens(db, tenantId).find((screen) => screen.screenId === screenId);
  if (!till?.deviceId || !till.registerId) throw new KdsScreenNotFoundError(screenId);
  if (!isRecord(body) || body.api !== SYNC_API) throw new RangeError('unsupported sync body');
  if (body.tenantId !== tenantId) throw new CafeTillRefusedError('tenant');
  if (body.deviceId !== till.deviceId || body.registerId !== till.registerId) {
    throw new CafeTillRefusedError('identity');
  }
  return { body, prefix: till.prefix, senderDeviceId: till.deviceId, senderRegisterId: till.registerId };
}
