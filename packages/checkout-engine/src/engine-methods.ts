import { enqueueAuditBatches, listAuditEvents, verifyAuditChain } from './audit-log.ts';
import { reads } from './contexts.ts';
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
  enqueueAuditBatches: reads(enqueueAuditBatches),
  verifyAuditChain: reads(verifyAuditChain),
  listAuditEvents: reads(listAuditEvents),

  enqueueOutboxEvent: reads(enqueueOutboxEvent),
  listPendingOutbox: reads(listPendingOutbox),
  markOutboxOutcome: reads(markOutboxOutcome),
  countPendingOutbox: reads(countPendingOutbox),
  oldestPendingAt: reads(oldestPendingAt),
  outboxEnd: reads(outboxEnd),
};
