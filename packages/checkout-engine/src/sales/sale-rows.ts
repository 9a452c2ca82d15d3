import { newJournalId } from '@kavru/domain/ids-and-hashes';
import { normaliseMobileMoneyReference } from '@kavru/domain/mobile-money-statement';
import type { TenderRequest } from '../basket/requests.ts';
import type { Redemption } from '../loyalty/redemption.ts';
import type { PricedLine } from '../pricing/priced-line.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import type { SaleRow } from './sale-record.ts';

// The rows of a sale, written inside its transaction and never changed afterwards.

/** The points come with their own entry in the customer's ledger, the fiscal answer comes last. */
export type NewSaleRow = Omit<SaleRow, 'loyaltyCustomerId' | 'loyaltyPoints' | 'fiscalJson'>;

export function insertSale(db: Db, row: NewSaleRow): void {
  insertRecord(db, 'sale', row);
}

/** Gives the new line's id. */
export function insertSaleLine(db: Db, saleId: string, line: PricedLine): string {
  const { cartonBreakdown, modifiers, combo, ...priced } = line;
  const lineId = newJournalId();
  insertRecord(db, 'sale_line', {
    ...priced,
    lineId,
    saleId,
    soldCartons: cartonBreakdown?.cartons ?? null,
    soldUnits: cartonBreakdown?.units ?? null,
    modifiersJson: modifiers ? JSON.stringify(modifiers) : null,
    comboJson: combo ? JSON.stringify(combo) : null,
  });
  return lineId;
}

/** `redemption` is that of the sale: only its points tender takes it. */
export function insertTender(
  db: Db,
  saleId: string,
  tender: TenderRequest,
  redemption: Redemption | null,
): void {
  const { method, amount } = tender;
  const pointsPaid = method === 'loyalty' ? redemption : null;
  insertRecord(db, 'tender', {
    tenderId: newJournalId(),
    saleId,
    method,
    amount,
    reference: storedReference(tender),
    bankName: tender.bank ?? null,
    dueDate: tender.dueDate ?? null,
    provider: tender.provider ?? null,
    points: pointsPaid?.points ?? null,
    customerId: pointsPaid?.customerId ?? null,
  });
}

function storedReference({ method, reference }: TenderRequest): string | null {
  if (method === 'loyalty') return null;
  return method === 'mobile_money' ? normaliseMobileMoneyReference(reference) : (reference ?? null);
}

const INSERT_PRINT_JOB = `INSERT INTO print_job (print_job_id, sale_id, document_kind, status, is_duplicate, created_at)
  VALUES (?, ?, 'receipt', 'queued', 0, ?)`;

/** Says that the customer is owed a receipt. The till asks for the printing itself. */
export function insertReceiptOwed(db: Db, saleId: string, at: string): void {
  db.run(INSERT_PRINT_JOB, newJournalId(), saleId, at);
}
