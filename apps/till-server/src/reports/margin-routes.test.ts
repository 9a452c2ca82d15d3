import { newId } from '@kavru/domain/ids-and-hashes';
import { addProduct, addPromotion, of } from '@kavru/tests/support/catalogue';
import { addCustomer, card, cash, credit, openSellingShop, wave } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { beforeAll, expect, it } from 'vitest';
import { checkoutRoutes } from '../checkout/checkout-routes.ts';
import { returnRoutes } from '../returns/return-routes.ts';
import { marginRoutes } from './margin-routes.ts';
import { reportRoutes } from './report-routes.ts';

const shop = openSellingShop({ pain: '1.20', dormant: '5' });
addProduct(shop, 'huile', { unitPrice: '33.35', cost_basis: '30' });
addProduct(shop, 'olives', { unitPrice: '27.90', cost_basis: '14.33', unit: 'kg' });
addCustomer(shop, 'Samira', { credit_ceiling: '1000' });
const till = await openTill(shop, [checkoutRoutes, returnRoutes, reportRoutes, marginRoutes]);
const today = shop.engine.businessDateNow(shop.tenantId);

const ask = (path: string) => till.call(shop.owner, `GET /api/${path}`);
async function done(route: string, body?: object) {
  const answer = await till.call(shop.owner, route, body);
  expect(answer.status, answer.body.message).toBe(200);
  return answer.body;
}
const report = (name: string) => done(`GET /api/margin-reports/${name}`);

beforeAll(async () => {
  const sell = async (sale: object) =>
    (await done('POST /api/checkout', { checkoutId: newId(), ...sale })).sale;
  const { saleId, lines } = await sell({
    customerId: 'Samira',
    lines: [
      of('huile', '3', { discount: { kind: 'percent', value: '7', reason: ' abîmé ' } }),
      of('olives', '0.335'),
    ],
    basketDiscount: { kind: 'amount', value: '2.39', reason: 'fidèle' },
    tenders: [credit('50'), cash('100')],
  });
  await sell({
    lines: [
      of('olives', '0.335'),
      of('pain', '7', { unitPriceOverride: '1', overrideReason: 'de la veille' }),
    ],
    tenders: [card('10'), cash('10')],
  });
  addPromotion(shop, { name: 'Soldes', active: 1, starts_at: '2020-01-01T00:00:00.000Z' });
  await sell({ lines: [of('pain', '5')], tenders: [cash('10')] });
  const back = [{ originalLineId: lines[0].lineId, quantity: '1' }];
  await done('POST /api/returns', { returnId: newId(), originalSaleId: saleId, reason: 'fuit', lines: back });
});

const centimes = (amount: string) => BigInt(amount.replace('.', ''));
const sum = (rows: Record<string, string>[], field: string) =>
  rows.reduce((total, row) => total + centimes(row[field]!), 0n);

it("agrees with the day's report to the centime", async () => {
  const daily = await done('GET /api/reports/daily');
  const [margin, history, customers] = await Promise.all(['margin', 'history', 'customers'].map(report));
  const refund = shop.db.get<{ ht: string }>('SELECT refund_subtotal AS ht FROM "return"')!;
  const netHt = centimes(daily.subtotal) - centimes(refund.ht);
  const netTtc = centimes(daily.total) - centimes(daily.refundTotal);

  expect([margin.totals.saleCount, history.totals.live.tickets]).toEqual([daily.saleCount, daily.saleCount]);
  for (const rows of [[margin.totals], margin.byProduct, margin.byCategory, margin.byDay]) {
    expect(sum(rows, 'revenue')).toBe(netHt);
    // Two bottles, and twice 0.335 kg of olives at 4.80 each time.
    expect(sum(rows, 'cost')).toBe(6960n);
  }
  expect(centimes(history.totals.ht)).toBe(netHt);
  for (const rows of [[history.totals], history.byMonth, history.byProduct])
    expect(sum(rows, 'ttc')).toBe(netTtc);
  const period = { tenantId: shop.tenantId, from: today, to: today };
  expect(shop.engine.periodGrossMargin(period)).toMatchObject({
    salesHt: margin.totals.revenue,
    cogs: margin.totals.cost,
  });
  expect(sum(customers.best, 'net')).toBe(10001n - centimes(daily.refundTotal));

  // What the goods would have brought at their prices, less all that was taken off, is what was paid.
  const { totals } = await report('discounts');
  const atPrices = 3n * 3335n + 2n * 935n + 7n * 100n + 5n * 120n;
  expect(atPrices - centimes(totals.discountAmount) - centimes(totals.promotionAmount)).toBe(
    centimes(daily.total),
  );
});

it('agrees with it in a currency without decimals too, paid by mobile money', async () => {
  const dakar = openSellingShop({}, 'XOF');
  addProduct(dakar, 'riz', { unitPrice: '475', cost_basis: '333', unit: 'kg' });
  const { call } = await openTill(dakar, [checkoutRoutes, reportRoutes, marginRoutes]);
  await call(dakar.owner, 'POST /api/checkout', {
    checkoutId: newId(),
    lines: [of('riz', '1.5')],
    tenders: [wave('713')],
  });
  const get = async (path: string) => (await call(dakar.owner, `GET /api/${path}`)).body;

  expect(await get('reports/daily')).toMatchObject({
    total: '713',
    subtotal: '594',
    mobileMoney: { amount: '713' },
  });
  expect((await get('reports/mobile-money')).totals).toMatchObject([{ net: '713' }]);
  expect((await get('margin-reports/history')).totals).toMatchObject({ ttc: '713', ht: '594' });
  expect((await get('margin-reports/margin')).totals).toMatchObject({
    revenue: '594',
    cost: '500',
    margin: '94',
  });
});

it('tells why prices were lowered, and by whom', async () => {
  expect(await report('discounts')).toMatchObject({
    byReason: [
      { kind: 'line_discount', reason: 'abîmé', count: 1, amount: '7.00' },
      { kind: 'basket_discount', reason: 'fidèle', count: 1, amount: '2.39' },
      { kind: 'price_override', reason: 'de la veille', count: 1, amount: '5.83' },
      { kind: 'promotion', reason: 'Soldes', count: 1, amount: '0.60' },
    ],
    byCashier: [
      {
        staffName: expect.any(String),
        saleCount: 3,
        discountCount: 2,
        discountAmount: '9.39',
        overrideCount: 1,
      },
    ],
  });
});

const days = `${today}_${today}`;
it.each([
  [
    'margin-products',
    `marges-produits-${days}`,
    "SKU-huile;huile;;2.000;piece;30.0000;cout_declare;50.49;60.00;'-9.51;'-18.8;0.00",
  ],
  [
    'margin-categories',
    `marges-categories-${days}`,
    'categorie;lignes_vendues;ca_ht;cout;marge;marge_pct;ca_ht_sans_cout\r\n;5;',
  ],
  ['margin-days', `marges-jours-${days}`, `ca_ht_sans_cout\r\n${today};`],
  ['unsold-products', `produits-sans-vente-${days}`, 'derniere_vente\r\nSKU-dormant;dormant;;\r\n'],
  [
    'inventory',
    `valeur-stock-${today}`,
    'sku;produit;categorie;stock;unite;cout_unitaire;source_cout;valeur_cout;',
  ],
  ['customers-best', `meilleurs-clients-${days}`, 'dernier_achat\r\nSamira;1;'],
  ['customers-inactive', `clients-inactifs-${today}`, 'client;dernier_achat;jours_sans_achat;'],
  ['discounts-reasons', `remises-raisons-${days}`, 'remise_panier;fidèle;1;2.39'],
  ['discounts-cashiers', `remises-caissiers-${days}`, ';3;2;9.39;1;5.83\r\n'],
  ['history-months', `historique-mois-${days}`, `evolution_pct\r\n${today.slice(0, 7)};3;`],
  ['history-products', `historique-produits-${days}`, 'SKU-pain;pain;non;12.000;12.40;0.000;0.00;12.40'],
])('saves %s for a spreadsheet', async (kind, name, text) => {
  const { headers, body } = await ask(`margin-reports/csv/${kind}.csv`);
  expect(headers['content-disposition']).toBe(`attachment; filename="kavru-${name}.csv"`);
  expect(body).toContain(text);
});

it.each([
  ['margin?from=', 400, 'invalid_range'],
  ['history?from=2026-02-02&to=2026-02-01', 400, 'invalid_range'],
  ['discounts?to=2026-02-30', 400, 'invalid_range'],
  ['inventory?deadDays=6', 400, 'invalid_value'],
  ['customers?inactiveDays=0060', 400, 'invalid_value'],
  ['csv/constructor?from=x', 404, 'unknown_export'],
  ['csv/inventory.txt', 404, 'unknown_export'],
  ['csv/inventory.csv?from=x&inactiveDays=1&deadDays=', 200, undefined],
  ['margin?from=0100-01-01&to=9999-12-31', 200, undefined],
])('answers %s with %i', async (path, status, error) => {
  const answer = await ask(`margin-reports/${path}`);
  expect([answer.status, answer.body.error]).toEqual([status, error]);
});
