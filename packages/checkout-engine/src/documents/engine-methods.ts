import { withContext, withDb } from '../contexts.ts';
import { documentsForSale, getDocument, listDocuments } from './document-record.ts';
import { getDocumentSettings, setDocumentSettings } from './document-settings.ts';
import { convertQuote, issueQuote } from './quotes.ts';
import { issueDeliveryNote, issueInvoice } from './sale-documents.ts';
import { voidDocument } from './voiding.ts';

export const documentMethods = {
  getDocumentSettings: withDb(getDocumentSettings),
  getSalesDocument: withDb(getDocument),
  listSalesDocuments: withDb(listDocuments),
  salesDocumentsForSale: withDb(documentsForSale),

  setDocumentSettings: withContext(setDocumentSettings),
  issueInvoice: withContext(issueInvoice),
  issueQuote: withContext(issueQuote),
  issueDeliveryNote: withContext(issueDeliveryNote),
  convertQuote: withContext(convertQuote),
  voidSalesDocument: withContext(voidDocument),
};
