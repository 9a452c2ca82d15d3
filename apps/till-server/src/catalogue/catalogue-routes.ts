import type { Product } from '@kavru/checkout-engine/catalogue/product-record';
import type { ModeRates } from '@kavru/checkout-engine/catalogue/tax-categories';
import { isTextList } from '@kavru/domain/json-values';
import type { Sent } from '../http/declared-fields.ts';
import {
  badField,
  edited,
  judgedByEngine,
  onUnlessFalse,
  optional,
  optionalText,
  queryFlag,
  requiredText,
  textOf,
  textOrNull,
  wholeNumber,
} from '../http/fields.ts';
import { longAnswer } from '../http/long-answer.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

const NEVER_MOVED = '0.000';

/** What the shop sells. Adding and changing products stands in `product-routes.ts`. */
export const catalogueRoutes = ({ engine, config, businessDate }: Till) => {
  const { tenantId, outletId } = config;

  return [
    route('GET /api/catalogue', 'auth', { query: { since: textOf, all: queryFlag } }, ({ query }) => {
      // After a sale or an edit little has changed. Thousands of products would hold up the next one.
      const change = engine.catalogueSince(tenantId, outletId, query.since);
      if (change) return change;

      const head = {
        // Read first: what changes while the products are read is asked for again.
        version: engine.catalogueVersion(tenantId),
        taxCategories: engine.listTaxCategories(tenantId),
        categories: engine.listCategories(tenantId),
      };
      const products = engine.listProductsInParts(tenantId, { includeArchived: query.all });
      return longAnswer(head, 'products', withStock(products, engine.stockOnHandMap(tenantId, outletId)));
    }),

    route(
      'POST /api/categories',
      'auth',
      {
        body: {
          categoryId: optionalText,
          nameFr: requiredText,
          nameAr: textOrNull,
          sortOrder: sortOrderOf,
          active: onUnlessFalse,
          parentId: edited,
        },
      },
      ({ actor, body }) => engine.setCategory({ ...actor, ...body }),
    ),

    route('POST /api/quick-keys', 'auth', { body: { productIds: productIdsOf } }, ({ actor, body }) => {
      engine.setQuickKeys({ ...actor, ...body });
      return { quickKeys: engine.listQuickKeys(tenantId).map((product) => product.productId) };
    }),

    // Taxes

    route(
      'POST /api/tax-categories',
      'auth',
      {
        body: {
          name: requiredText,
          ratePercent: requiredText,
          inclusive: onUnlessFalse,
          effectiveFrom: optional(requiredText),
        },
      },
      ({ actor, body }) =>
        engine.setTaxCategory({ ...actor, ...body, effectiveFrom: body.effectiveFrom ?? businessDate() }),
    ),

    route(
      'POST /api/tax-categories/:taxCategoryId/mode-rates',
      'manager',
      { body: { rates: judgedByEngine<ModeRates | null>() } },
      ({ actor, params, body }) =>
        engine.setTaxCategoryModeRates({ ...actor, ...params, rates: body.rates ?? null }),
    ),

    // Import from a file, which a person looks at before it is written

    route(
      'POST /api/catalogue/import/preview',
      'auth',
      { body: { csvText: requiredText } },
      ({ actor, body }) => engine.previewProductImport({ ...actor, ...body }),
    ),

    route('POST /api/catalogue/import/:batchId/post', 'auth', ({ actor, params }) =>
      engine.postProductImport({ ...actor, ...params }),
    ),
  ];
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

function sortOrderOf(value: Sent<number | string | null | undefined>, name: string): number | undefined {
  return optionalText(value) === undefined ? undefined : wholeNumber(value, name);
}

function productIdsOf(value: Sent<readonly string[]>): string[] {
  if (isTextList(value)) return value;
  throw badField('productIds must be a list of product ids');
}
