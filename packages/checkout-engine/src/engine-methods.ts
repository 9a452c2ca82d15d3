import {
  type AuditChainReport,
  type AuditRecord,
  enqueueAuditBatches,
  insertAuditEvent,
  listAuditEvents,
  verifyAuditChain,
} from './audit-log.ts';
import type { CheckoutEngine } from './checkout-engine.ts';
import type { AuditEntry, OutboxEntry } from './context-types.ts';
import {
  countPendingOutbox,
  enqueueOutboxEvent,
  enqueueSale,
  listPendingOutbox,
  markOutboxOutcome,
  type OutboxOutcome,
  type PendingEvent,
} from './outbox.ts';

/** What the till records about every change: the audit trail, and the events for the cloud. */
export const recordMethods = {
  insertAuditEvent(this: CheckoutEngine, entry: AuditEntry): string {
    return insertAuditEvent(this.db, entry);
  },
  enqueueAuditBatches(this: CheckoutEngine, tenantId: string, deviceId: string, maxBatches?: number): number {
    return enqueueAuditBatches(this.db, tenantId, deviceId, maxBatches);
  },
  verifyAuditChain(this: CheckoutEngine, deviceId: string): AuditChainReport {
    return verifyAuditChain(this.db, deviceId);
  },
  listAuditEvents(this: CheckoutEngine, tenantId: string, options?: { limit?: number }): AuditRecord[] {
    return listAuditEvents(this.db, tenantId, options);
  },

  enqueueOutboxEvent(this: CheckoutEngine, entry: OutboxEntry): void {
    enqueueOutboxEvent(this.db, entry);
  },
  enqueueOutbox(
    this: CheckoutEngine,
    request: { scope: { tenantId: string }; deviceId: string },
    sale: { saleId: string; postedAt: string },
    link?: { exchangeId: string } | null,
  ): void {
    enqueueSale(this.db, request, sale, link);
  },
  listPendingOutbox(this: CheckoutEngine, limit?: number): PendingEvent[] {
    return listPendingOutbox(this.db, limit);
  },
  markOutboxOutcome(this: CheckoutEngine, eventId: string, outcome: OutboxOutcome): void {
    markOutboxOutcome(this.db, eventId, outcome);
  },
  countPendingOutbox(this: CheckoutEngine): number {
    return countPendingOutbox(this.db);
  },
};
