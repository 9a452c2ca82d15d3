/*
 * Marks a document void and records who did it, when and why. Permission and reason are checked
 * before the transaction opens; inside it the status is read, the row updated, and an audit entry
 * and an outbound event written. The row itself is kept, and the document is read again at the end
 * so that the caller gets the stored state.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { DOCUMENT_VOID_REASON_MAX } from '@kavru/domain/input-limits';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { withTransaction } from '../store/transaction.ts';
import { getDocument, type SalesDocument } from './document-record.ts';
import { documentText } from './document-text.ts';
import { SalesDocumentStateError } from './errors.ts';

export interface VoidDocument extends StaffRequest {
  documentId: string;
  reason: string;
}

/**
 * Filters by id alone, so the document must first be read under its tenant, as voidDocument does.
 */
const MARK_VOID = `UPDATE sales_document SET status = 'void', voided_at = ?, voided_by_staff_id = ?, void_reason = ?
  WHERE document_id = ?`;

/** The document keeps its number. Its sales can be invoiced again, and the basket of a converted quote stays parked. */
export function voidDocument(ctx: EngineContext, params: VoidDocument): SalesDocument {
  const { db } = ctx;
  const { tenantId, deviceId, documentId } = params;
  getDevice(db, deviceId, tenantId);
  const author = permittedAuthor(ctx, params, 'document.void', 'void an invoice, quote or delivery note');
  const reason = documentText(params.reason, 'reason', DOCUMENT_VOID_REASON_MAX);
  if (reason === null) throw new RangeError('voiding a document needs a reason');

  return withTransaction(db, () => {
    const { kind, number, status } = getDocument(db, tenantId, documentId);
    // Without this test a second void would overwrite the first time, author and reason.
    if (status === 'void') throw new SalesDocumentStateError(`${number} is already void`);
    // One timestamp serves the row, the payload and the event, so the three agree.
    const voidedAt = new Date().toISOString();
    db.run(MARK_VOID, voidedAt, author.staffId, reason, documentId);
    ctx.audit({
      ...author,
      action: 'sales_document.voided',
      subjectType: 'sales_document',
      subjectId: documentId,
      detail: { kind, number, reason },
    });
    // The aggregate id is a fresh one; what ties the event to its document is documentId in the
    // payload.
    ctx.enqueue({
      tenantId,
      deviceId,
      aggregateId: newId(),
      eventType: 'sales_document.voided',
      payload: { void: { documentId, kind, number, reason, voidedAt, voidedByStaffId: author.staffId } },
      occurredAt: voidedAt,
    });
    return getDocument(db, tenantId, documentId);
  });
}
