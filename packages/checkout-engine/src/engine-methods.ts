import { enqueueAuditBatches, insertAuditEvent, listAuditEvents, verifyAuditChain } from './audit-log.ts';
import { reads } from './contexts.ts';
import {
  countPendingOutbox,
  enqueueOutboxEvent,
  enqueueSale,
  listPendingOutbox,
  markOutboxOutcome,
} from './outbox.ts';

/** What the till records about every change: the audit trail, and the events for the cloud. */
export const recordMethods = {
  insertAuditEvent: reads(insertAuditEvent),
  enqueueAuditBatches: reads(enqueueAuditBatches),
  verifyAuditChain: reads(verifyAuditChain),
  listAuditEvents: reads(listAuditEvents),

  enqueueOutboxEvent: reads(enqueueOutboxEvent),
  enqueueOutbox: reads(enqueueSale),
  listPendingOutbox: reads(listPendingOutbox),
  markOutboxOutcome: reads(markOutboxOutcome),
  countPendingOutbox: reads(countPendingOutbox),
};
