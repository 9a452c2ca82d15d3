import type { Author, EngineContext, TillRequest } from '../context-types.ts';
import { deviceAtEpoch } from '../devices/identity.ts';

/** Refuses a device that is revoked or was restored from a copy, then a session that does not hold. */
export function authorOf(ctx: EngineContext, request: TillRequest): Author {
  const { tenantId, deviceId, deviceEpoch, sessionId } = request;
  deviceAtEpoch(ctx.db, deviceId, tenantId, deviceEpoch);
  return { tenantId, deviceId, staffId: ctx.auth(sessionId, tenantId, deviceId).staffId };
}

/** A time in milliseconds as the store keeps it. */
export function instantAt(ms: number = Date.now()): string {
  return new Date(ms).toISOString();
}
