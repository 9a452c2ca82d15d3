import { enqueueAuditBatches, listAuditEvents, verifyAuditChain } from './audit-log.ts';
import { withDb } from './contexts.ts';
import {
  countPendingOutbox,
  enqueueOutboxEvent,
  listPendingOutbox,
  markOutboxOutcome,
  oldestPendingAt,
  outboxEnd,
} from './outbox.ts';

/** What the till records about every change: the audit trail, and the events for the cloud. */
export const recordMethods = {
  enqueueAuditBatches: withDb(enqueueAuditBatches),
  verifyAuditChain: withDb(verifyAuditChain),
  listAuditEvents: withDb(listAuditEvents),

  enqueueOutboxEvent: withDb(enqueueOutboxEvent),
  listPendingOutbox: withDb(listPendingOutbox),
  markOutboxOutcome: withDb(markOutboxOutcome),
  countPendingOutbox: withDb(countPendingOutbox),
  oldestPendingAt: withDb(oldestPendingAt),
  outboxEnd: withDb(outboxEnd),
};
