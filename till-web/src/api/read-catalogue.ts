import { compareFrench } from '@kavru/domain/text-order';
import type { Catalogue, CatalogueAnswer, CatalogueChange } from './records/catalogue.ts';
import { call } from './request.ts';

/** What was read last, by whether archived products are in it. */
const lastRead = new Map<boolean, CatalogueAnswer>();

/**
 * The catalogue as it is now, with the products in French order, where the engine compares letter codes. The till sends
 * all of it only when more than stock and a few products have changed since it was read last: thousands of products
 * take it a while, and this is asked after every sale.
 */
export async function readCatalogue(includeArchived: boolean): Promise<Catalogue> {
  const last = lastRead.get(includeArchived);
  const answer = await call('GET /api/catalogue', {
    all: includeArchived ? '1' : undefined,
    since: last?.version,
  });
  const catalogue =
    'stock' in answer ? withEdits(withStock(last!, answer), answer, includeArchived) : inFrenchOrder(answer);
  lastRead.set(includeArchived, catalogue);
  return catalogue;
}

function withStock(catalogue: CatalogueAnswer, { version, stock }: CatalogueChange): CatalogueAnswer {
  const onHand = new Map(stock.map((product) => [product.productId, product.onHand]));
  const products = catalogue.products.map((product) => {
    const now = onHand.get(product.productId);
    return now === undefined ? product : { ...product, onHand: now };
  });
  return { ...catalogue, version, products };
}

function withEdits(
  catalogue: CatalogueAnswer,
  { edited }: CatalogueChange,
  includeArchived: boolean,
): CatalogueAnswer {
  if (!edited) return catalogue;
  const ids = new Set(edited.products.map((product) => product.productId));
  const products = [
    ...catalogue.products.filter((product) => !ids.has(product.productId)),
    ...edited.products.filter((product) => product.active || includeArchived),
  ];
  return inFrenchOrder({ ...catalogue, categories: edited.categories, products });
}

function inFrenchOrder(catalogue: CatalogueAnswer): CatalogueAnswer {
  const products = catalogue.products.toSorted((one, other) => compareFrench(one.nameFr, other.nameFr));
  return { ...catalogue, products };
}
