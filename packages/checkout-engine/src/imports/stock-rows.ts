import { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { sumOf, sumOfStored } from '../amounts.ts';
import type { ProductUnit } from '../catalogue/product-record.ts';
import { writeMovementInTx } from '../stock/movements.ts';
import { check, validData } from './drafts.ts';
import type { MigrationField } from './import-fields.ts';
import { draftAmount, parseMerchantDecimal, parseMerchantQuantity } from './merchant-numbers.ts';
import { type MigrationRules, repeatedInFile } from './migration-rules.ts';
import { finderBySku, type KnownProduct, knownProducts } from './product-matching.ts';

/** A number that could not be read stands as it was written. */
export interface StockData {
  sku: string;
  productId: string | null;
  unit: ProductUnit | null;
  quantity: string;
  unitCost: string | null;
}

export interface StockTotals {
  products: number;
  quantityByUnit: Partial<Record<ProductUnit, string>>;
  valueAtCost: string;
  rowsWithoutCost: number;
}

type Field = MigrationField<'stock'>;
type Goods = Pick<StockData, 'unit' | 'quantity' | 'unitCost'>;

const OPENED = `SELECT DISTINCT product_id AS productId FROM stock_movement
  WHERE tenant_id = ? AND reason = 'opening'`;

const BOOKED_MOVEMENTS = `SELECT p.unit, m.quantity_delta AS quantity, m.unit_cost AS unitCost
  FROM stock_movement m JOIN product p ON p.product_id = m.product_id
  WHERE m.tenant_id = @tenantId AND m.reason = 'opening' AND substr(m.note, -length(@marker)) = @marker`;

export const stockRules: MigrationRules<Field, StockData, StockTotals> = {
  judge(db, { tenantId, scale }, records) {
    const productOf = finderBySku(knownProducts(db, tenantId));
    const repeated = repeatedInFile('SKU');
    const alreadyThere = stockRules.alreadyThere(db, tenantId);
    const rows = records.map(({ rowNumber, cells, misread }) => {
      const { data, fault } = readStock(cells, productOf(cells.sku), scale);
      const repetition = repeated(cells.sku.toLowerCase(), rowNumber);
      return { rowNumber, error: misread ?? fault ?? repetition ?? alreadyThere(data), data };
    });
    return { rows, totals: totalsOf(validData(rows), scale) };
  },

  alreadyThere(db, tenantId) {
    const opened = new Set(
      db.all<Pick<StockData, 'productId'>>(OPENED, tenantId).map((row) => row.productId),
    );
    return ({ productId }) =>
      opened.has(productId) ? 'le stock initial de ce produit a déjà été importé' : null;
  },

  bookInTx(
    db,
    { tenantId, outletId, staffId, at, scale, cutoffDate, marker },
    { productId, quantity, unitCost },
  ) {
    return writeMovementInTx(db, {
      tenantId,
      outletId,
      staffId,
      productId: productId!,
      quantityDelta: Fixed.fromString(quantity, QUANTITY_SCALE),
      reason: 'opening',
      unitCost: unitCost === null ? null : draftAmount(unitCost, scale).toString(),
      note: `Stock initial au ${cutoffDate} ${marker}`,
      occurredAt: at,
    });
  },

  reconcile(db, { tenantId, marker, scale }, totals) {
    const movements = db.all<Goods>(BOOKED_MOVEMENTS, { tenantId, marker });
    return [
      check('produits', totals.products, movements.length),
      ...Object.entries(totals.quantityByUnit).map(([unit, quantity]) =>
        check(`quantité (${unit})`, quantity, quantityIn(unit, movements)),
      ),
      check('valeur au coût', draftAmount(totals.valueAtCost, scale), valueAtCost(movements, scale)),
    ];
  },
};

function readStock(
  cells: Readonly<Record<Field, string>>,
  product: KnownProduct | undefined,
  scale: number,
): { data: StockData; fault: string | null } {
  const quantity = parseMerchantQuantity(cells.quantity);
  const cost = parseMerchantDecimal(cells.unitCost, scale);
  const firstFault = (): string | null => {
    if (cells.sku === '') return 'SKU manquant';
    if (!product) return `SKU « ${cells.sku} » inconnu (importez d'abord le catalogue)`;
    if (!quantity) return `quantité « ${cells.quantity} » invalide (3 décimales max.)`;
    if (quantity.isNegative() || quantity.isZero()) return 'la quantité doit être positive';
    if (product.unit === 'piece' && !quantity.rescale(0, 'DOWN').rescale(QUANTITY_SCALE).eq(quantity)) {
      return 'quantité entière attendue pour un article vendu à la pièce';
    }
    if (cells.unitCost === '' || (cost && !cost.isNegative())) return null;
    return `coût « ${cells.unitCost} » invalide (positif, 2 décimales max.)`;
  };
  return {
    data: {
      sku: cells.sku,
      productId: product?.productId ?? null,
      unit: product?.unit ?? null,
      quantity: quantity?.toString() ?? cells.quantity,
      unitCost: cost?.toString() ?? (cells.unitCost || null),
    },
    fault: firstFault(),
  };
}

function totalsOf(goods: readonly Goods[], scale: number): StockTotals {
  const units = [...new Set(goods.map(({ unit }) => unit))];
  return {
    products: goods.length,
    quantityByUnit: Object.fromEntries(units.map((unit) => [unit, quantityIn(unit, goods).toString()])),
    valueAtCost: valueAtCost(goods, scale).toString(),
    rowsWithoutCost: goods.filter(({ unitCost }) => unitCost === null).length,
  };
}

function quantityIn(unit: string | null, goods: readonly Goods[]): Fixed {
  const ofUnit = goods.filter((row) => row.unit === unit);
  return sumOfStored(ofUnit, 'quantity', QUANTITY_SCALE);
}

/** Rounded product by product. */
function valueAtCost(goods: readonly Goods[], scale: number): Fixed {
  const values = goods.map(({ quantity, unitCost }) =>
    Fixed.fromString(unitCost ?? '0', scale).mul(Fixed.fromString(quantity, QUANTITY_SCALE), scale),
  );
  return sumOf(values, scale);
}
