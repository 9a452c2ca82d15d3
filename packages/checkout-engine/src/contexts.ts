import type { CheckoutEngine } from './checkout-engine.ts';
import type { EngineContext } from './context-types.ts';

/**
 * What every operation that a person starts gets from the engine. Each area's own builder spreads this record
 * and adds its members: `{ ...engineContext(this), product: (id, tenantId) => this.getProduct(id, tenantId) }`.
 */
export function engineContext(engine: CheckoutEngine): EngineContext {
  return {
    db: engine.db,
    auth: (sessionId, tenantId, deviceId) => engine.resolveSessionWithRole(sessionId, tenantId, deviceId),
    requirePermission: (staffId, permission, action) => engine.requirePermission(staffId, permission, action),
    audit: (entry) => engine.insertAuditEvent(entry),
    enqueue: (entry) => engine.enqueueOutboxEvent(entry),
  };
}
