import type { Db } from '../store/db.ts';

/** What a register numbers: its sale tickets and its credit notes, each in a sequence of its own. */
export type DocumentKind = 'sale' | 'credit_note';

const DRAW_NUMBER = `INSERT INTO document_counter (register_id, kind, last_number) VALUES (?, ?, 1)
  ON CONFLICT (register_id, kind) DO UPDATE SET last_number = last_number + 1
  RETURNING last_number`;

/**
 * Draws the next number of a register: "T-000123" for a sale, "A-000045" for a credit note. Only inside the
 * transaction that writes the document: one that fails gives its number back, so the sequence has no gap.
 */
export function nextDocumentNumber(db: Db, registerId: string, kind: DocumentKind): string {
  const { last_number } = db.get<{ last_number: number }>(DRAW_NUMBER, registerId, kind)!;
  return `${kind === 'sale' ? 'T' : 'A'}-${String(last_number).padStart(6, '0')}`;
}
