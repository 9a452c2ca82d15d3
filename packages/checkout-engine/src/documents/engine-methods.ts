import { reads, writes } from '../contexts.ts';
import { documentsForSale, getDocument, listDocuments } from './document-record.ts';
import { getDocumentSettings, setDocumentSettings } from './document-settings.ts';
import { convertQuote, issueQuote } from './quotes.ts';
import { issueDeliveryNote, issueInvoice } from './sale-documents.ts';
import { voidDocument } from './voiding.ts';

export const documentMethods = {
  getDocumentSettings: reads(getDocumentSettings),
  getSalesDocument: reads(getDocument),
  listSalesDocuments: reads(listDocuments),
  salesDocumentsForSale: reads(documentsForSale),

  setDocumentSettings: writes(setDocumentSettings),
  issueInvoice: writes(issueInvoice),
  issueQuote: writes(issueQuote),
  issueDeliveryNote: writes(issueDeliveryNote),
  convertQuote: writes(convertQuote),
  voidSalesDocument: writes(voidDocument),
};
