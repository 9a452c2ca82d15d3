/*
 * Fills a new grocery by sending the till the requests of a working day, from the owner's set-up
 * to the cashier's sales. Creating something yields an id, which an `IdsByName` keeps under a
 * rate, SKU or customer's name, and later steps refer to it by that text. This dictates the order:
 * rates before products, products before delivery, promotion and sales, customers before invoice
 * and credit. The owner acts through `call` and the cashier through `counter`, and both log out at
 * the end.
 */
import { ean13CheckDigit } from '@kavru/domain/check-digits';
import { newId } from '@kavru/domain/ids-and-hashes';
import {
  CUSTOMERS,
  IN_THE_QUOTE,
  MORNING,
  ON_ORDER,
  ON_THE_CARNET,
  ON_THE_INVOICE,
  SHELVES,
  SUPPLIER,
  WEIGHED,
} from './grocery-goods.ts';
import { addVatRate, IdsByName, sell } from './selling.ts';
import { type Furnished, hireCashier, ownerMovesIn } from './staff.ts';
import { type TillClient, tillClient } from './till-client.ts';

/**
 * Flattened once, so that the catalogue and the delivery cover the same articles in the same
 * order.
 */
const ARTICLES = SHELVES.flatMap((shelf) => shelf.articles.map((article) => ({ shelf, article })));
const REORDER_BELOW = '5';
const HAS_A_CARNET = 'Fatima Benali';

/** A neighbourhood's grocery, some hours into its day. */
export async function furnishGrocery(tillUrl: string, ownerPin: string): Promise<Furnished> {
  const [call, counter] = [tillClient(tillUrl), tillClient(tillUrl)];
  const ownerSecret = await ownerMovesIn(call, ownerPin, '12, rue des Orangers, Rabat');
  const products = await fillCatalogue(call);
  await receiveGoods(call, products);
  // In place before the first sale, since a morning basket holds 8 yaourts: 20.00 at 2.50 each,
  // but 16.00 as two lots of four.
  await call('POST /api/promotions', {
    name: '4 yaourts pour 8 MAD',
    kind: 'multi_buy',
    targetKind: 'product',
    targetId: products.of('YAOURT'),
    buyQty: 4,
    value: '8.00',
  });
  const customers = await addCustomers(call);

  const cashier = await hireCashier(call, counter, 'Salma');
  const linesOf = (basket: Record<string, string>) =>
    Object.entries(basket).map(([sku, quantity]) => ({ productId: products.of(sku), quantity }));
  for (const [place, basket] of MORNING.entries()) {
    // Places 2, 5, 8 and 11 of the twelve baskets go to the terminal and the other eight are paid
    // in cash.
    await sell(counter, place % 3 === 2 ? 'external_terminal' : 'cash', { lines: linesOf(basket) });
  }
  const buyer = { name: 'Café des Amis' };
  const customerId = customers.of(buyer.name);
  // The invoice is drawn up from a finished sale, so the sale's id is needed first.
  const invoiced = await sell(counter, 'external_terminal', { lines: linesOf(ON_THE_INVOICE), customerId });
  await counter('POST /api/documents/invoices', { saleIds: [invoiced], customerId, buyer });
  await counter('POST /api/documents/quotes', {
    lines: linesOf(IN_THE_QUOTE),
    buyer: { name: 'Khadija Tazi' },
  });
  await sell(counter, 'credit', {
    lines: linesOf(ON_THE_CARNET),
    customerId: customers.of(HAS_A_CARNET),
  });
  await payDelivery(call);
  for (const person of [call, counter]) await person('POST /api/logout', {});
  return { ownerSecret, cashier };
}

async function fillCatalogue(call: TillClient): Promise<IdsByName> {
  const taxes = new IdsByName();
  // An article with another rate needs that rate added here, before the products look it up.
  for (const percent of ['0', '10', '20'] as const) taxes.set(percent, await addVatRate(call, percent));
  for (const [sortOrder, { nameFr, nameAr }] of SHELVES.entries()) {
    await call('POST /api/categories', { nameFr, nameAr, sortOrder });
  }
  const products = new IdsByName();
  for (const [place, { shelf, article }] of ARTICLES.entries()) {
    // The gap skips the stock: a product is created without any, and `receiveGoods` brings it in
    // as a delivery with its cost.
    const [sku, nameFr, nameAr, unitPrice, costBasis, , vatPercent] = article;
    const { productId } = await call('POST /api/products', {
      sku,
      nameFr,
      nameAr,
      unit: sku.endsWith(WEIGHED) ? 'kg' : 'piece',
      unitPrice,
      costBasis,
      barcode: barcodeAt(place),
      categoryName: shelf.nameFr,
      taxCategoryName: taxes.of(vatPercent),
      reorderThreshold: REORDER_BELOW,
    });
    products.set(sku, productId);
  }
  return products;
}

/** A Moroccan EAN-13 of a maker that is made up. */
function barcodeAt(place: number): string {
  // Place 0 gives 611000000001, and the check digit 7 completes the 13 digits. Three digits for
  // the place suffice for 999 articles; a longer number would break the length.
  const digits = `611000000${String(place + 1).padStart(3, '0')}`;
  return digits + ean13CheckDigit(digits);
}

async function receiveGoods(call: TillClient, products: IdsByName): Promise<void> {
  const { supplierId } = await call('POST /api/suppliers', SUPPLIER);
  await call('POST /api/supplier-receipts', {
    receiptId: newId(),
    supplierId,
    lines: ARTICLES.map(({ article: [sku, , , , unitCost, quantity] }) => ({
      productId: products.of(sku),
      quantity,
      unitCost,
    })),
  });
  const poId = newId();
  await call('POST /api/purchase-orders', {
    poId,
    supplierId,
    lines: ON_ORDER.map(([sku, quantity, unitCostExpected]) => ({
      productId: products.of(sku),
      quantity,
      unitCostExpected,
    })),
  });
  // Sent but not received here, so the goods stay outstanding.
  await call('POST /api/purchase-orders/:poId/send', { poId });
}

async function payDelivery(call: TillClient): Promise<void> {
  const { categories } = await call('GET /api/expense-categories', {});
  // Relies on a category that the till has by itself; if none begins so, the destructuring throws.
  const { categoryId } = categories.find(({ nameFr }) => nameFr.startsWith('Transport'))!;
  await call('POST /api/expenses', { expenseId: newId(), categoryId, amount: '60.00', source: 'drawer' });
}

async function addCustomers(call: TillClient): Promise<IdsByName> {
  const customers = new IdsByName();
  for (const [displayName, phone] of CUSTOMERS) {
    const { customerId } = await call('POST /api/customers', { displayName, phone, contactConsent: true });
    customers.set(displayName, customerId);
  }
  await call('POST /api/customers/:customerId/ceiling', {
    customerId: customers.of(HAS_A_CARNET),
    ceiling: '1000.00',
  });
  return customers;
}
