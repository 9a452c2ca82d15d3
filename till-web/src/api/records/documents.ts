import type { Answer, Item } from '../routes.ts';

export type Receipt = Answer<'GET /api/sales/:saleId/receipt'>;
export type ReceiptLine = Item<Receipt['lines']>;
export type CreditNote = Answer<'GET /api/returns/:returnId/credit-note'>;

export type DocumentCopy = Receipt['copy'];
export type StoreHeader = Receipt['store'];
export type VatAmount = Item<Receipt['vatByRate']>;
