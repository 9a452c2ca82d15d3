import { compareFrench } from '../language/translate.ts';
import type { Catalogue, CatalogueAnswer, StockChange } from './records/catalogue.ts';
import { call } from './request.ts';

/** What was read last, by whether archived products are in it. */
const lastRead = new Map<boolean, CatalogueAnswer>();

/**
 * The catalogue as it is now, with the products in French order, where the engine compares letter codes. The till sends
 * all of it only when more than the stock has changed since it was read last: thousands of products take it a while,
 * and this is asked after every sale.
 */
export async function readCatalogue(includeArchived: boolean): Promise<Catalogue> {
  const last = lastRead.get(includeArchived);
  const answer = await call('GET /api/catalogue', {
    all: includeArchived ? '1' : undefined,
    since: last?.version,
  });
  const catalogue = 'stock' in answer ? withStock(last!, answer) : inFrenchOrder(answer);
  lastRead.set(includeArchived, catalogue);
  return catalogue;
}

function withStock(catalogue: CatalogueAnswer, { version, stock }: StockChange): CatalogueAnswer {
  const onHand = new Map(stock.map((product) => [product.productId, product.onHand]));
  const products = catalogue.products.map((product) => {
    const now = onHand.get(product.productId);
    return now === undefined ? product : { ...product, onHand: now };
  });
  return { ...catalogue, version, products };
}

function inFrenchOrder(catalogue: CatalogueAnswer): CatalogueAnswer {
  const products = catalogue.products.toSorted((one, other) => compareFrench(one.nameFr, other.nameFr));
  return { ...catalogue, products };
}
