import type { Till } from '../http/route-context.ts';
import { storeHeader } from '../printing/documents/shop-documents.ts';
import { storeIds } from '../printing/documents/store-header.ts';

/** The head of every document as it stands today, also for one that was issued before. */
export function sellerOf(till: Till) {
  const { engine, config } = till;
  const header = storeHeader(till);
  const { name, address, phone, ice, taxId = null } = header;
  const { legalName, rc, patente, cnss, capital, bankDetails, footer } = engine.getDocumentSettings(
    config.tenantId,
  );
  // The trade register number is not on receipts, so it is kept with the documents' settings.
  const known: Record<string, string | null> = { ...storeIds(header), rc };
  const { sellerIds } = engine.getCountryPack(config.tenantId);
  const ids = Object.fromEntries(sellerIds.map(({ key }) => [key, known[key] ?? null]));
  const mentions = { legalName, rc, patente, cnss, capital, bankDetails, footer };
  return { name, address, phone, ...(ice !== undefined && { ice, taxId }), ids, ...mentions };
}
