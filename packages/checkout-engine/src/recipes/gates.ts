import { assertCafeEnabled } from '../cafe/pack-switch.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { deviceAtEpoch } from '../devices/identity.ts';

/** What is booked at the counter: a restored or cloned till must not. */
export interface CounterRequest extends StaffRequest {
  deviceEpoch: string;
}

/** Who acts and at which till, as audit events and movements name them. */
export interface Signature {
  tenantId: string;
  deviceId: string;
  staffId: string;
}

/** The gate of what is reserved to managers: session, permission, pack. */
export function manager(ctx: EngineContext, p: StaffRequest, action: string): Signature {
  const { tenantId, deviceId } = p;
  const { staffId } = ctx.auth(p.sessionId, tenantId, deviceId);
  ctx.requirePermission(staffId, 'cafe.recipes', action);
  assertCafeEnabled(ctx.db, tenantId);
  return { tenantId, deviceId, staffId };
}

/** The gate of the counter: session, pack, the device's epoch. A permission, where one is needed, comes after it. */
export function counter(ctx: EngineContext, p: CounterRequest): { by: Signature; outletId: string } {
  const { tenantId, deviceId } = p;
  const { staffId } = ctx.auth(p.sessionId, tenantId, deviceId);
  assertCafeEnabled(ctx.db, tenantId);
  const { outletId } = deviceAtEpoch(ctx.db, deviceId, tenantId, p.deviceEpoch);
  return { by: { tenantId, deviceId, staffId }, outletId };
}
