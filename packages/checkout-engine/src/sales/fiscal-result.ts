import { type FiscalResult, invalidFiscalResult } from '@kavru/domain/fiscal';
import type { EngineContext } from '../context-types.ts';
import { withTransaction } from '../store/transaction.ts';

/** A sale, or with any other type a sales document. */
export interface FiscalSubject {
  type: string;
  id: string;
}

export interface FiscalReport {
  tenantId: string;
  deviceId: string;
  subject: FiscalSubject;
  result: FiscalResult;
}

const SET_ON_SALE = 'UPDATE sale SET fiscal_json = ? WHERE sale_id = ? AND tenant_id = ?';
const SET_ON_DOCUMENT = 'UPDATE sales_document SET fiscal_json = ? WHERE document_id = ? AND tenant_id = ?';

/**
 * Takes the tax authority's later answer for something issued before, in place of the earlier one. It comes from the
 * till's own connector, which has no session.
 */
export function recordFiscalResult(ctx: Pick<EngineContext, 'db' | 'enqueue'>, report: FiscalReport): void {
  const { tenantId, deviceId, subject, result } = report;
  const problem = invalidFiscalResult(result);
  if (problem !== null) throw new RangeError(problem);

  withTransaction(ctx.db, () => {
    const sql = subject.type === 'sale' ? SET_ON_SALE : SET_ON_DOCUMENT;
    const { changes } = ctx.db.run(sql, JSON.stringify(result), subject.id, tenantId);
    if (changes === 0) throw new RangeError(`${subject.type} ${subject.id} not found`);
    ctx.enqueue({
      tenantId,
      deviceId,
      aggregateId: subject.id,
      eventType: 'fiscal.recorded',
      payload: { subject, fiscal: result },
      occurredAt: result.at,
    });
  });
}
