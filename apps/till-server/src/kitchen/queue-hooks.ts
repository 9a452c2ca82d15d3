import { kitchenUndeliveredSql } from '@kavru/checkout-engine/cafe/undelivered-tickets';
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { Db } from '@kavru/checkout-engine/store/db';
import { type PrintJob, type PrintOutcome, RECEIPT_PRINTER } from '../printing/queue/print-job.ts';
import { parseFireDocumentId, parseRevisionDocumentId } from './document-ids.ts';

const STILL_TO_PAY = `SELECT 1 FROM cafe_order
  WHERE order_id = ? AND current_revision = ? AND status = 'open' AND payment = 'pickup'`;
const EARLIER_UNDELIVERED = `SELECT 1 FROM kitchen_ticket this CROSS JOIN kitchen_ticket t
    ON t.order_id = this.order_id AND t.station = this.station AND t.revision < this.revision
  WHERE this.ticket_id = ? AND ${kitchenUndeliveredSql('t')}`;
const ANY_UNDELIVERED = `SELECT 1 FROM kitchen_ticket t
  WHERE t.order_id = ? AND t.station = ? AND ${kitchenUndeliveredSql('t')}`;

/** The café's rules for the print queue, which itself knows nothing of orders. */
export function kitchenQueueHooks(engine: CheckoutEngine) {
  return {
    isObsolete: (job: PrintJob) => isObsolete(engine.db, job),
    isBlocked: (job: PrintJob) => isBlocked(engine.db, job),
    onOutcome: (job: PrintJob, outcome: PrintOutcome) => recordOutcomeInTx(engine, job, outcome),
  };
}

/** A slip or a bill says what is to pay: that is wrong once the order has changed, or is closed. */
export function isObsolete(
  db: Db,
  { documentKind, documentId }: Pick<PrintJob, 'documentKind' | 'documentId'>,
): boolean {
  if (documentKind !== 'order_slip' && documentKind !== 'pre_bill') return false;
  const about = parseRevisionDocumentId(documentId);
  return !about || !db.get(STILL_TO_PAY, about.orderId, about.revision);
}

/** On whatever printer: a change never overtakes what it changes, nor the call of a course its dishes. */
function isBlocked(db: Db, { documentKind, documentId }: PrintJob): boolean {
  if (documentKind === 'kitchen_ticket') return db.get(EARLIER_UNDELIVERED, documentId) !== undefined;
  const fire = documentKind === 'course_fire' ? parseFireDocumentId(documentId) : null;
  return fire !== null && db.get(ANY_UNDELIVERED, fire.orderId, fire.station) !== undefined;
}

export function recordOutcomeInTx(engine: CheckoutEngine, job: PrintJob, outcome: PrintOutcome): void {
  if (job.documentKind !== 'kitchen_ticket') return;
  // At another station's printer, it has still come out in the kitchen.
  const inKitchen = outcome.status === 'printed' && job.destination !== RECEIPT_PRINTER;
  engine.recordKitchenTicketDeliveryInTx(
    job.documentId,
    inKitchen ? { ...outcome, fallbackOf: null } : outcome,
  );
}
