import type { DocumentSettings, SalesDocument } from '../records/documents.ts';
import { call } from '../request.ts';
import type { Body } from '../routes.ts';

/** Invoices, quotes and delivery notes. */
export const documentsApi = {
  list: (kind?: SalesDocument['kind'], text = '') =>
    call('GET /api/documents', { kind, q: text || undefined }),
  get: (documentId: string) => call('GET /api/documents/:documentId', { documentId }),
  forSale: (saleId: string) => call('GET /api/sales/:saleId/documents', { saleId }),
  settings: () => call('GET /api/document-settings'),
  saveSettings: (settings: DocumentSettings) => call('PUT /api/document-settings', settings),
  issueInvoice: (request: Body<'POST /api/documents/invoices'>) =>
    call('POST /api/documents/invoices', request),
  issueQuote: (request: Body<'POST /api/documents/quotes'>) => call('POST /api/documents/quotes', request),
  issueDeliveryNote: (request: Body<'POST /api/documents/delivery-notes'>) =>
    call('POST /api/documents/delivery-notes', request),
  convert: (documentId: string) => call('POST /api/documents/:documentId/convert', { documentId }),
  void: (documentId: string, reason: string) =>
    call('POST /api/documents/:documentId/void', { documentId, reason }),
};
