import { paddedAmount } from '@kavru/domain/money';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { MAIN_BARCODE } from '../store/speed-indexes.ts';
import { type BarcodeProfile, listBarcodeProfiles } from './barcode-profiles.ts';
import { ProductInactiveError, ProductNotListedError, VariableMeasureLabelError } from './errors.ts';
import { getProduct, type Product } from './product-record.ts';
import { parseVariableMeasure, quantityFromLabelPrice, type ScaleLabel } from './scale-labels.ts';

/** What the selling screen puts into the basket for a code. */
export type ScanResult =
  | { kind: 'product'; product: Product }
  | {
      /** Goods from the scale, with the quantity that their label gives. */
      kind: 'variable';
      product: Product;
      quantity: string;
      /** Null on a label that says the weight. */
      labelPrice: string | null;
      valueKind: BarcodeProfile['valueKind'];
      profileName: string;
    };

// Every branch is a look-up in an index. SKUs match in either case of A to Z, the exact one first.
const PRODUCT_OF_CODE = `
  SELECT product_id, 1 AS place FROM product
    WHERE tenant_id = @tenantId AND barcode IS NOT NULL AND ${MAIN_BARCODE} = @code
  UNION ALL
  SELECT product_id, 2 FROM product_barcode WHERE tenant_id = @tenantId AND barcode = @code
  UNION ALL
  SELECT product_id, CASE sku WHEN @code THEN 3 ELSE 4 END FROM product
    WHERE tenant_id = @tenantId AND sku = @code COLLATE NOCASE
  ORDER BY place LIMIT 1`;

/** Finds what a scanned or typed code stands for. A product's own code comes before any reading as a label. */
export function resolveScan(db: Db, tenantId: string, code: string): ScanResult | null {
  const scanned = code.trim();
  if (scanned === '') return null;
  const direct = db.get<{ product_id: string }>(PRODUCT_OF_CODE, { tenantId, code: scanned });
  if (direct) {
    const product = getProduct(db, direct.product_id, tenantId);
    assertListed(product);
    return { kind: 'product', product };
  }
  const label = parseVariableMeasure(scanned, listBarcodeProfiles(db, tenantId));
  return label && resolveLabel(db, tenantId, scanned, label);
}

function resolveLabel(db: Db, tenantId: string, code: string, label: ScaleLabel): ScanResult {
  const { profile, itemCode, kind: valueKind, value } = label;
  const productId = productOfItemCode(db, tenantId, itemCode);
  if (productId === null) {
    throw new VariableMeasureLabelError(
      `no product has scale code ${itemCode} (label ${code}, profile "${profile.name}")`,
    );
  }
  const product = getProduct(db, productId, tenantId);
  if (!product.active)
    throw new ProductInactiveError(`product ${product.sku} is archived and cannot be sold`);
  assertListed(product);

  const found = { kind: 'variable', product, valueKind, profileName: profile.name } as const;
  if (valueKind === 'weight') {
    if (product.unit !== 'kg') {
      throw new VariableMeasureLabelError(
        `weight label for ${product.sku}, which is sold by ${product.unit}, not kg`,
      );
    }
    return { ...found, quantity: value, labelPrice: null };
  }
  // A label always has two decimals. A currency without any takes "500.00", and refuses "500.50".
  const scale = moneyScaleIn(db, tenantId);
  const labelPrice = paddedAmount(value, scale).toString();
  const quantity = quantityFromLabelPrice(labelPrice, product.unitPrice, scale).toString();
  return { ...found, quantity, labelPrice };
}

function assertListed(product: Product): void {
  if (!product.listed) throw new ProductNotListedError(product.sku, product.nameFr);
}

const LONGEST_SCALE_CODE = 12;

const PRODUCT_OF_SCALE_CODE = `SELECT product_id FROM product
  WHERE tenant_id = @tenantId AND scale_code IN (SELECT value FROM json_each(@spellings))
  ORDER BY scale_code = @itemCode DESC, length(scale_code), rowid LIMIT 1`;

/** Scales fill item codes up with zeros, so 00042 also finds 42. The exact code comes first, then the shortest. */
function productOfItemCode(db: Db, tenantId: string, itemCode: string): string | null {
  const digits = itemCode.replace(/^0+/, '');
  const spellings = Array.from({ length: LONGEST_SCALE_CODE - digits.length + 1 }, (_, zeros) =>
    digits.padStart(digits.length + zeros, '0'),
  );
  const row = db.get<{ product_id: string }>(PRODUCT_OF_SCALE_CODE, {
    tenantId,
    itemCode,
    spellings: JSON.stringify(spellings),
  });
  return row?.product_id ?? null;
}
