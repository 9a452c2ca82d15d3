import { SAMPLE_PRODUCTS } from '@kavru/checkout-cli/provisioning/starter-catalogue';
import { type Sliced, withPauses } from '@kavru/checkout-engine/slices';
import { DEFAULT_COUNTRY } from '@kavru/domain/country-packs';
import type { Till } from '../http/route-context.ts';
import { receiptSellerIds } from '../printing/documents/store-header.ts';
import { loadPrinterSettings } from '../printing/settings/printer-settings.ts';
import { loadFirstDay } from './first-day-record.ts';

/** What the till observes of a shop's beginning. */
export interface FirstDayFacts {
  header: { address: string | null; ice: string | null; taxId: string | null };
  documents: { rc: string | null };
  /** Only outside Morocco: the registration numbers that receipts bear there. */
  sellerIds?: { key: string; value: string | null; pattern: RegExp }[];
  /** Of the active ones. */
  products: {
    active: number;
    own: number;
    importPosted: boolean;
    onPlaceholderRate: number;
    onUnknownRate: number;
  };
  printer: { host: string | null; port: number; testedHere: boolean; receiptPrinted: boolean };
  noPrinter: { at: string; staffName: string | null } | null;
  /** These two of this register. */
  sales: number;
  closedShifts: number;
  activeStaff: number;
}

type Shop = Pick<Till, 'engine' | 'config'>;

const COUNTS = `SELECT
  (SELECT count(*) FROM register_shift
    WHERE tenant_id = @tenantId AND register_id = @registerId AND status = 'closed') AS closedShifts,
  (SELECT count(*) FROM staff WHERE tenant_id = @tenantId AND active = 1) AS activeStaff`;

const RECEIPT_PRINTED = `SELECT 1 FROM print_queue
  WHERE tenant_id = ? AND destination = 'receipt' AND status = 'printed' LIMIT 1`;

/** `sales` comes from a `salesCounter`. */
export function firstDayFacts(shop: Shop, sales: number): FirstDayFacts {
  const { engine } = shop;
  const { tenantId, registerId, dbPath } = shop.config;
  const { host, port, header } = loadPrinterSettings(dbPath);
  const { printerTest, noPrinter } = loadFirstDay(dbPath);
  const pack = engine.getCountryPack(tenantId);
  const sellerIds = receiptSellerIds(pack).map(({ key, pattern }) => ({
    key,
    value: header.ids[key] ?? null,
    pattern,
  }));
  return {
    header: { address: header.address, ice: header.ids.ice ?? null, taxId: header.ids.if ?? null },
    documents: { rc: engine.getDocumentSettings(tenantId).rc },
    ...(pack.code !== DEFAULT_COUNTRY && { sellerIds }),
    products: productFacts(shop),
    printer: {
      host,
      port,
      testedHere: printerTest?.host === host && printerTest.port === port,
      receiptPrinted: engine.db.get(RECEIPT_PRINTED, tenantId) !== undefined,
    },
    noPrinter: noPrinter && { at: noPrinter.at, staffName: noPrinter.staffName },
    sales,
    ...engine.db.get<{ closedShifts: number; activeStaff: number }>(COUNTS, { tenantId, registerId })!,
  };
}

/** The made-up rate with which a new shop in Morocco starts. */
const PLACEHOLDER_TAX_NAME = /^synth[ée]ti(?:que|c)\b|\bfixture\b/i;

const ACTIVE_BY_TAX = `SELECT tax_category_id AS taxCategoryId, count(*) AS count FROM product
  WHERE tenant_id = ? AND active = 1 GROUP BY tax_category_id`;
const ACTIVE_SAMPLE = 'SELECT 1 FROM product WHERE tenant_id = ? AND sku = ? AND barcode = ? AND active = 1';
const IMPORT_POSTED = "SELECT 1 FROM product_import_batch WHERE tenant_id = ? AND status = 'posted' LIMIT 1";

function productFacts({ engine, config: { tenantId } }: Shop): FirstDayFacts['products'] {
  const { db } = engine;
  const taxNames = new Map(engine.listTaxCategories(tenantId).map((tax) => [tax.taxCategoryId, tax.name]));
  const groups = db.all<{ taxCategoryId: string; count: number }>(ACTIVE_BY_TAX, tenantId);
  const taxed = (fits: (taxName: string | undefined) => boolean) =>
    groups.reduce((sum, group) => sum + (fits(taxNames.get(group.taxCategoryId)) ? group.count : 0), 0);
  const active = taxed(() => true);
  const samples = SAMPLE_PRODUCTS.filter(({ sku, barcode }) => db.get(ACTIVE_SAMPLE, tenantId, sku, barcode));
  return {
    active,
    own: active - samples.length,
    importPosted: db.get(IMPORT_POSTED, tenantId) !== undefined,
    onPlaceholderRate: taxed((name) => PLACEHOLDER_TAX_NAME.test(name?.trim() ?? '')),
    onUnknownRate: taxed((name) => name === undefined),
  };
}

const SALES_PER_SLICE = 1000;

const NEXT_SALES = `SELECT max(position) AS upTo, sum(ours) AS count FROM (
  SELECT rowid AS position, tenant_id = @tenantId AND register_id = @registerId AS ours FROM sale
  WHERE rowid > @upTo ORDER BY rowid LIMIT ${SALES_PER_SLICE})`;

/**
 * Tells how many sales this register has made. The checklist is asked for at every sign-in of a manager, also after
 * years: so the past is counted once, with pauses, and after that only what was added.
 */
export function salesCounter({ engine, config: { tenantId, registerId } }: Shop): () => Promise<number> {
  let counted = { upTo: 0, count: 0 };
  function* countOn(): Sliced<number> {
    for (;;) {
      const next = engine.db.get<{ upTo: number | null; count: number }>(NEXT_SALES, {
        tenantId,
        registerId,
        upTo: counted.upTo,
      })!;
      if (next.upTo === null) return counted.count;
      counted = { upTo: next.upTo, count: counted.count + next.count };
      yield;
    }
  }
  return () => withPauses(countOn());
}
