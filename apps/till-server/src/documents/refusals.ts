import {
  SaleAlreadyInvoicedError,
  SalesDocumentNotFoundError,
  SalesDocumentStateError,
} from '@kavru/checkout-engine/documents/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const documentRefusals: readonly RefusalRow[] = [
  ...rows(404, SalesDocumentNotFoundError),
  ...rows(409, SaleAlreadyInvoicedError, SalesDocumentStateError),
];
