import { insertAuditEvent } from './audit-log.ts';
import type { CheckoutEngine } from './checkout-engine.ts';
import type { EngineContext } from './context-types.ts';
import { enqueueOutboxEvent } from './outbox.ts';
import { type Sliced, withPauses } from './slices.ts';
import { requirePermission } from './staff/permissions.ts';
import { resolveSessionWithRole } from './staff/sessions.ts';
import type { Db } from './store/db.ts';

type Method<Args extends unknown[], Result> = (this: CheckoutEngine, ...args: Args) => Result;

/** The engine method of a function that needs the database alone: a read, or bookkeeping that nobody signs. */
export function withDb<Args extends unknown[], Result>(
  operation: (db: Db, ...args: Args) => Result,
): Method<Args, Result> {
  return function (...args) {
    return operation(this.db, ...args);
  };
}

/** The engine method of a read that takes long, such as a report: the till goes on selling until the promise settles. */
export function withDbAndPauses<Args extends unknown[], Result>(
  operation: (db: Db, ...args: Args) => Sliced<Result>,
): Method<Args, Promise<Result>> {
  return function (...args) {
    return withPauses(operation(this.db, ...args));
  };
}

/** The engine method of a function that needs the context. The transaction is the function's own business. */
export function withContext<Args extends unknown[], Result>(
  operation: (ctx: EngineContext, ...args: Args) => Result,
): Method<Args, Result> {
  return function (...args) {
    return operation(engineContext(this), ...args);
  };
}

/** `withContext` for a function that has much to work out before or after its transaction. */
export function withContextAndPauses<Args extends unknown[], Result>(
  operation: (ctx: EngineContext, ...args: Args) => Sliced<Result>,
): Method<Args, Promise<Result>> {
  return function (...args) {
    return withPauses(operation(engineContext(this), ...args));
  };
}

export function engineContext(engine: CheckoutEngine): EngineContext {
  const { db } = engine;
  return {
    db,
    auth: (sessionId, tenantId, deviceId) => resolveSessionWithRole(db, sessionId, tenantId, deviceId),
    requirePermission: (staffId, permission, action) => requirePermission(db, staffId, permission, action),
    audit: (entry) => insertAuditEvent(db, entry),
    enqueue: (entry) => enqueueOutboxEvent(db, entry),
    forgetMoneyScale: (tenantId) => engine.moneyScales.delete(tenantId),
    kitchenPrinterConfigured: engine.kitchenPrinterProbe,
  };
}
