import { type Product, productsByIds } from '@kavru/checkout-engine/catalogue/product-record';
import type { Return } from '@kavru/checkout-engine/returns/return-record';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import type { Till } from '../../http/route-context.ts';
import { saleOr404 } from '../../sales/sale-lookup.ts';
import { staffNames } from '../../staff/staff-names.ts';
import { loadPrinterSettings } from '../settings/printer-settings.ts';
import { buildCreditNote, type CreditNote } from './credit-note-record.ts';
import { buildReceipt, type CopyKind, type Receipt } from './receipt-record.ts';
import { buildStoreHeader, type StoreHeader } from './store-header.ts';

/** What the documents of a shop are made from. */
export type DocumentSource = Pick<Till, 'engine' | 'config' | 'storeName'>;

/** Read afresh for every document, so a changed header prints at once. */
export function storeHeader({ engine, config, storeName }: DocumentSource): StoreHeader {
  const { header } = loadPrinterSettings(config.dbPath);
  return buildStoreHeader(storeName, header, engine.getCountryPack(config.tenantId));
}

export function receiptFor(till: DocumentSource, sale: Sale, copy: CopyKind): Receipt {
  return buildReceipt(sale, {
    store: storeHeader(till),
    products: productsOf(till, sale.lines),
    staffName: staffNames(till).get(sale.staffId) ?? null,
    copy,
    timeZone: timeZone(till),
  });
}

export function creditNoteFor(till: DocumentSource, posted: Return, copy: CopyKind): CreditNote {
  return buildCreditNote(posted, saleOr404(till, posted.originalSaleId), {
    store: storeHeader(till),
    products: productsOf(till, posted.lines),
    staffNames: staffNames(till),
    copy,
    exchangeId: exchangeOf(till, posted.returnId),
    timeZone: timeZone(till),
  });
}

/** The products of some lines by their id, as the catalogue has them today. */
export function productsOf(
  { engine, config }: DocumentSource,
  lines: readonly { productId: string }[],
): ReadonlyMap<string, Product> {
  const ids = [...new Set(lines.map((line) => line.productId))];
  const products = productsByIds(engine.db, config.tenantId, ids);
  return new Map(products.map((product) => [product.productId, product]));
}

function timeZone({ engine, config }: DocumentSource): string {
  return engine.getLocaleSettings(config.tenantId).timeZone;
}

const EXCHANGE_OF_RETURN = 'SELECT exchange_id FROM exchange WHERE return_id = ? AND tenant_id = ?';

function exchangeOf({ engine, config }: DocumentSource, returnId: string): string | null {
  const row = engine.db.get<{ exchange_id: string }>(EXCHANGE_OF_RETURN, returnId, config.tenantId);
  return row?.exchange_id ?? null;
}
