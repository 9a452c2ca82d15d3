/*
 * Names receipts, credit notes and sales documents with their parts, derived from the route
 * answers. `StoreHeader` is the shop on a receipt and `Seller` the one on a document; they come
 * from different answers and need not have the same shape.
 */
import type { Answer, Item } from '../routes.ts';

export type Receipt = Answer<'GET /api/sales/:saleId/receipt'>;
export type ReceiptLine = Item<Receipt['lines']>;
export type CreditNote = Answer<'GET /api/returns/:returnId/credit-note'>;

export type DocumentCopy = Receipt['copy'];
export type StoreHeader = Receipt['store'];
export type VatAmount = Item<Receipt['vatByRate']>;

/** An invoice, quote or delivery note with the shop that issued it. */
export type DocumentAnswer = Answer<'GET /api/documents/:documentId'>;
export type SalesDocument = DocumentAnswer['document'];
export type DocumentLine = Item<SalesDocument['lines']>;
export type Seller = DocumentAnswer['seller'];
export type DocumentSettings = Answer<'GET /api/document-settings'>['settings'];
