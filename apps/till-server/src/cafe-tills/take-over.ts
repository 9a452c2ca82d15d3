import { setTimeout as sleep } from 'node:timers/promises';
import { cafeLinkFresh } from '@kavru/checkout-engine/cafe/hub-link';
import { holderPrefix } from '@kavru/checkout-engine/cafe/order-numbers';
import { activeTillScreens } from '@kavru/checkout-engine/cafe/till-role';
import { CafeHandoverRefusedError, CafeHandoverTimeoutError } from '@kavru/checkout-engine/cafe-tills/errors';
import type { TillRequest } from '@kavru/checkout-engine/context-types';
import { findOrder } from '@kavru/checkout-engine/order-book/order-records';
import { HttpError } from '../http/http-error.ts';
import type { Till } from '../http/route-context.ts';

const TAKE_OVER_WAIT_MS = 10_000;
const POLL_MS = 150;

/** « Reprendre ici ». Resolves when this till holds the order. It may still arrive after the wait has run out. */
export async function takeOver(
  till: Till,
  actor: TillRequest,
  orderId: string,
  revision: number,
): Promise<void> {
  const { engine, hubLink } = till;
  const { tenantId } = till.config;
  const order = findOrder(engine.db, tenantId, orderId);
  if (!order) throw new HttpError(404, 'cafe_order_not_found', 'unknown café order');
  const prefix = holderPrefix(engine.db, tenantId, order.replicaOf);
  const fresh = canReach(till, order.replicaOf);
  const request = engine.requestCafeHandover({ ...actor, orderId, revision, fresh });
  if (!request) return;

  const deadline = performance.now() + TAKE_OVER_WAIT_MS;
  while (performance.now() < deadline) {
    void hubLink.kick();
    await sleep(POLL_MS);
    const now = findOrder(engine.db, tenantId, orderId);
    if (now && !now.replicaOf) return;
    const state = engine.cafeHandoverState(tenantId, request.requestId);
    if (state?.status === 'refused') throw new CafeHandoverRefusedError(orderId, state.reason ?? 'not_held');
    if (state?.status === 'expired') break;
  }
  throw new CafeHandoverTimeoutError(orderId, prefix);
}

/** On the hub any entry of the holder counts: a till that left unheard and joined again has a dead one too. */
function canReach({ engine, config: { tenantId }, shopNetwork }: Till, holder: string | undefined): boolean {
  if (engine.cafeTillRole(tenantId) === 'secondary') return cafeLinkFresh(engine.getCafeLink(tenantId));
  return activeTillScreens(engine.db, tenantId).some(
    ({ deviceId, screenId }) => deviceId === holder && shopNetwork.screenOnline(screenId),
  );
}
