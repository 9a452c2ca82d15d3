import type { Author } from '../context-types.ts';
import type { SupplierRow } from '../customers/supplier-records.ts';

/** A receipt or a return while it is written: what its stock movements and the history of its units say about it. */
export interface SupplierPosting extends Author {
  outletId: string;
  documentId: string;
  documentNumber: string;
  supplierId: string;
  supplierName: string;
  at: string;
}

export function supplierPosting(
  author: Author,
  supplier: SupplierRow,
  document: Pick<SupplierPosting, 'outletId' | 'documentId' | 'documentNumber'>,
): SupplierPosting {
  const { supplier_id: supplierId, display_name: supplierName } = supplier;
  return { ...author, ...document, supplierId, supplierName, at: new Date().toISOString() };
}
