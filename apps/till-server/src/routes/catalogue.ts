import type { BarcodeProfile } from '@kavru/checkout-engine/catalogue/barcode-profiles';
import type { Product } from '@kavru/checkout-engine/catalogue/product-record';
import { isTextList, type JsonRecord } from '@kavru/domain/json-values';
import { badField, edited, isPresent, opt, required, str } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { longAnswer } from '../http/long-answer.ts';
import type { RouteModule } from '../http/route-context.ts';

const NEVER_MOVED = '0.000';

/** What the shop sells and under which codes. Adding and changing products stands in `products.ts`. */
export const catalogueRoutes: RouteModule = (route, { engine, config, businessDate }) => {
  const { tenantId, outletId } = config;

  route('GET', '/api/catalogue', 'auth', ({ query }) => {
    // After a sale nothing but the stock has changed. Thousands of products would hold up the next one.
    const change = engine.stockSince(tenantId, outletId, query.get('since') ?? '');
    if (change) return change;

    const head = {
      // Read first: what changes while the products are read is asked for again.
      version: engine.catalogueVersion(tenantId),
      taxCategories: engine.listTaxCategories(tenantId),
      categories: engine.listCategories(tenantId),
    };
    const products = engine.listProductsInParts(tenantId, { includeArchived: query.get('all') === '1' });
    return longAnswer(head, 'products', withStock(products, engine.stockOnHandMap(tenantId, outletId)));
  });

  route('POST', '/api/categories', 'auth', ({ actor, body }) =>
    engine.setCategory({
      ...actor,
      categoryId: opt(body.categoryId),
      nameFr: str(body.nameFr, 'nameFr'),
      nameAr: opt(body.nameAr) ?? null,
      sortOrder: opt(body.sortOrder) === undefined ? undefined : wholeNumber(body, 'sortOrder'),
      active: body.active !== false,
      parentId: edited(body.parentId),
    }),
  );

  route('GET', '/api/families', 'auth', () => ({ families: engine.listFamilies(tenantId) }));

  route('POST', '/api/quick-keys', 'auth', ({ actor, body: { productIds } }) => {
    if (!isTextList(productIds)) throw badField('productIds must be a list of product ids');
    engine.setQuickKeys({ ...actor, productIds });
    return { quickKeys: engine.listQuickKeys(tenantId).map((product) => product.productId) };
  });

  // Codes

  route('GET', '/api/scan', 'auth', ({ query }) => {
    const code = str(query.get('code'), 'code');
    const found = engine.resolveScan(tenantId, code);
    if (found) return found;
    const unit = engine.findSerialInStock({ tenantId, outletId, code });
    if (unit) return { kind: 'serial', product: unit.product, serial: unit.serial };
    throw new HttpError(404, 'unknown_code', 'no product or label profile matches this code');
  });

  route('GET', '/api/barcode-profiles', 'auth', () => engine.listBarcodeProfiles(tenantId));

  route('POST', '/api/barcode-profiles', 'auth', ({ actor, body }) => {
    const valueKind = valueKindOf(body);
    const profile = {
      profileId: opt(body.profileId),
      ...required(body, 'name', 'prefix'),
      itemStart: wholeNumber(body, 'itemStart'),
      itemLength: wholeNumber(body, 'itemLength'),
      valueStart: wholeNumber(body, 'valueStart'),
      valueLength: wholeNumber(body, 'valueLength'),
      valueDecimals: wholeNumber(body, 'valueDecimals'),
      valueKind,
      priceCheckDigit: body.priceCheckDigit === true,
      active: body.active !== false,
    };
    return engine.setBarcodeProfile({ ...actor, profile });
  });

  // Taxes

  route('POST', '/api/tax-categories', 'auth', ({ actor, body }) =>
    engine.setTaxCategory({
      ...actor,
      ...required(body, 'name', 'ratePercent'),
      inclusive: body.inclusive !== false,
      effectiveFrom: isPresent(body.effectiveFrom)
        ? str(body.effectiveFrom, 'effectiveFrom')
        : businessDate(),
    }),
  );

  route('POST', '/api/tax-categories/:taxCategoryId/mode-rates', 'manager', ({ actor, params, body }) =>
    engine.setTaxCategoryModeRates({ ...actor, ...params, rates: body.rates ?? null }),
  );

  // Import from a file, which a person looks at before it is written

  route('POST', '/api/catalogue/import/preview', 'auth', ({ actor, body }) =>
    engine.previewProductImport({ ...actor, ...required(body, 'csvText') }),
  );

  route('POST', '/api/catalogue/import/:batchId/post', 'auth', ({ actor, params }) =>
    engine.postProductImport({ ...actor, ...params }),
  );
};

function* withStock(
  parts: Iterable<Product[]>,
  onHand: ReadonlyMap<string, string>,
): Generator<(Product & { onHand: string })[]> {
  for (const products of parts) {
    yield products.map((product) =>
      Object.assign(product, { onHand: onHand.get(product.productId) ?? NEVER_MOVED }),
    );
  }
}

function valueKindOf({ valueKind }: JsonRecord): BarcodeProfile['valueKind'] {
  if (valueKind === 'price' || valueKind === 'weight') return valueKind;
  throw badField('valueKind must be price or weight');
}

function wholeNumber(body: JsonRecord, name: string): number {
  const value = body[name];
  const number = typeof value === 'number' ? value : Number(str(value, name));
  if (!Number.isInteger(number)) throw badField(`${name} must be a whole number`);
  return number;
}
