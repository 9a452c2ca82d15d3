import { assertCafeEnabled } from '../cafe/pack-switch.ts';
import type { Author, EngineContext, StaffRequest, TillRequest } from '../context-types.ts';
import { deviceAtEpoch } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';

/** The gate of what is reserved to managers: session, permission, pack. */
export function recipeManager(ctx: EngineContext, p: StaffRequest, action: string): Author {
  const author = permittedAuthor(ctx, p, 'cafe.recipes', action);
  assertCafeEnabled(ctx.db, p.tenantId);
  return author;
}

/** The gate of the counter: session, pack, the device's epoch. A permission, where one is needed, comes after it. */
export function atCounter(ctx: EngineContext, p: TillRequest): { by: Author; outletId: string } {
  const { tenantId, deviceId } = p;
  const { staffId } = ctx.auth(p.sessionId, tenantId, deviceId);
  assertCafeEnabled(ctx.db, tenantId);
  const { outletId } = deviceAtEpoch(ctx.db, deviceId, tenantId, p.deviceEpoch);
  return { by: { tenantId, deviceId, staffId }, outletId };
}
