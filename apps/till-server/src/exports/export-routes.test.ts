import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { atOnce } from '@kavru/checkout-engine/slices';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { parseCsv, parseCsvWithHeader } from '@kavru/domain/csv';
import { addTax } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { addCustomer, cash, credit, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, it } from 'vitest';
import { exportArchive } from './archive.ts';
import { exportCsv } from './export-files.ts';
import { exportRoutes } from './export-routes.ts';
import { beginExport } from './export-source.ts';
import { writeTar } from './tar.ts';

const shop = openSellingShop({ tea: '12.00', cake: '6.00' });
const { db, engine, owner, tenantId } = shop;
const till = await openTill(shop, [exportRoutes]);
const ALWAYS = { from: '0001-01-01', to: '9999-12-31' };

addCustomer(shop, 'c1', { display_name: '=Amina; fille', credit_ceiling: '100.00' });
const tea = { productId: 'tea', quantity: '2' };
const first = shop.sell([tea, { productId: 'cake', quantity: '1' }], [credit('10'), cash('50')], {
  customerId: 'c1',
});
// Later, but on an earlier business date.
const second = shop.sell([tea], [cash('30')], {
  businessDate: '2026-01-14',
  tip: { amount: '2', method: 'cash' },
});
shop.takeBack(first, [[0, '1']], { businessDate: '2026-01-16' });

/** The named cells of each row. */
async function cells(
  kind: string,
  titles: string,
  range = `from=${ALWAYS.from}&to=${ALWAYS.to}`,
): Promise<string[]> {
  const { body } = await till.call(owner, `GET /api/exports/${kind}.csv?${range}`);
  return parseCsvWithHeader(body, ';').map(({ fields }) =>
    titles
      .split(' ')
      .map((title) => fields.get(title) ?? '?')
      .join('/'),
  );
}

it.each([
  [
    'sales',
    'date_commerciale total_ttc client paiements pourboire pourboire_annule',
    ["2026-01-15/30.00/'=Amina; fille/credit:10 | cash:50//", '2026-01-14/24.00//cash:30/2.00/non'],
  ],
  [
    'sale-lines',
    'produit base_ht taux_tva tva options',
    ['tea/20.00/20/4.00/', 'cake/5.00/20/1.00/', 'tea/20.00/20/4.00/'],
  ],
  [
    'returns',
    'ticket_origine demande_par motif remboursement_ttc',
    [`${first.receiptNumber}//trop petit/12.00`],
  ],
  ['return-lines', 'produit taux_tva total_ttc', ['tea/20/12.00']],
  [
    'products',
    'nom_fr prix_ttc taux_tva stock actif vendu_ici',
    ["cake/6.00/20/'-1.000/oui/oui", "tea/12.00/20/'-3.000/oui/oui"],
  ],
  [
    'stock-movements',
    'produit quantite fournisseur',
    ["tea/'-2.000/", "cake/'-1.000/", "tea/'-2.000/", 'tea/1.000/'],
  ],
  ['customers', 'client plafond_credit actif', ["'=Amina; fille/100.00/oui"]],
  ['shifts', 'statut cloturee_par pourboires_especes', ['open//']],
  ['tips', 'vente_id mode montant type', [`${second.saleId}/cash/2.00/pourboire`]],
  [
    'tax-daily',
    'date_commerciale lignes_vendues tva_ventes tva_remboursee base_ht_nette',
    ['2026-01-14/1/4.00/0.00/20.00', '2026-01-15/2/5.00/0.00/25.00', "2026-01-16/0/0.00/2.00/'-10.00"],
  ],
])('exports %s', async (kind, titles, rows) => {
  expect(await cells(kind, titles)).toEqual(rows);
});

it.each([
  ['sales?from=2026-01-01&to=2026-01-01', 'unknown_export'],
  ['unknown.csv?from=2026-01-02&to=2026-01-01', 'invalid_range'],
  ['sales.csv?to=2026-02-30', 'invalid_range'],
])('refuses %s', async (file, error) => {
  expect((await till.call(owner, `GET /api/exports/${file}`)).body.error).toBe(error);
});

it('names the options of a café line', async () => {
  const options = JSON.stringify([{ nameFr: 'Miel', quantity: 2 }, { nameFr: 'Menthe' }]);
  db.run(
    "UPDATE sale_line SET name_fr = 'Thé', modifiers_json = ? WHERE sale_id = ?",
    options,
    second.saleId,
  );
  expect(await cells('sale-lines', 'produit options', 'to=2026-01-14')).toEqual(['Thé/Miel x2; Menthe']);
});

it('gives prices with the tax that comes on top of them', async () => {
  const shop = openSellingShop({ lamp: '10.00' });
  addTax(shop, 'on top', '20', false);
  shop.db.run("UPDATE product SET tax_category_id = 'on top'");
  shop.takeBack(shop.sell([{ productId: 'lamp', quantity: '1' }], [cash('12')]), [[0, '1']]);
  const { outletId, deviceId } = shop.device;
  const ownPrice = { productId: 'lamp', outletId, version: 1, listed: true, unitPrice: '9.00' };
  shop.engine.applyOutletOverrides(shop.tenantId, deviceId, [ownPrice]);
  const pricesIn = (kind: 'sale-lines' | 'return-lines' | 'products') => {
    const { data } = atOnce(exportCsv(kind, beginExport(shop, ALWAYS), ';'));
    const [row] = parseCsvWithHeader(Buffer.concat(data).toString(), ';');
    return [...row!.fields]
      .filter(([title]) => /_(ttc|ht|magasin)$/.test(title))
      .map((cell) => cell.join(' '));
  };
  const line = ['prix_unitaire_ttc 12.00', 'base_ht 10.00', 'total_ttc 12.00'];
  expect(pricesIn('products')).toEqual(['prix_ttc 12.00', 'prix_magasin 10.80']);
  for (const inclusiveToday of [0, 1]) {
    shop.db.run('UPDATE tax_category SET inclusive = ?', inclusiveToday);
    expect(pricesIn('sale-lines')).toEqual([...line, 'prix_base_ttc ']);
    expect(pricesIn('return-lines')).toEqual(line);
  }
});

it('counts the tax in what was taken off a price without tax, so that the rows add up', async () => {
  const shop = openSellingShop({ lamp: '3.33', cake: '6.00' });
  addTax(shop, 'on top', '20', false);
  shop.db.run("UPDATE product SET tax_category_id = 'on top' WHERE product_id = 'lamp'");
  const lamps = { productId: 'lamp', quantity: '3' };
  const discount = { kind: 'percent', value: '7', reason: 'rayure' } as const;
  const { basketDiscount } = shop.sell(
    [
      { ...lamps, discount },
      { productId: 'cake', quantity: '1' },
    ],
    [cash('50')],
    {
      basketDiscount: { kind: 'amount', value: '2.01', reason: 'fidèle' },
    },
  );
  const rowsOf = (kind: 'sales' | 'sale-lines') =>
    parseCsvWithHeader(
      Buffer.concat(atOnce(exportCsv(kind, beginExport(shop, ALWAYS), ';')).data).toString(),
      ';',
    ).map(
      ({ fields }) =>
        (title: string) =>
          Math.round(Number(fields.get(title)) * 100),
    );
  const [lamp, cake] = rowsOf('sale-lines');
  const [sale] = rowsOf('sales');
  // 9.99 and the tax on it.
  expect(lamp!('total_ttc') + lamp!('remise_ligne') + lamp!('part_remise_ticket')).toBe(1199);
  expect(lamp!('remise_ligne')).toBe(84);
  expect(cake!('total_ttc') + cake!('part_remise_ticket')).toBe(600);
  // As the receipt says it.
  expect([sale!('remise_ticket'), basketDiscount!.total]).toEqual([201, '2.01']);
});

it("cuts a journal at the shop's midnight, and loses none of many rows of one instant", async () => {
  const entry = (occurred_at: string, note: string) =>
    insertRow(db, 'customer_ledger_entry', {
      tenant_id: tenantId,
      customer_id: 'c1',
      kind: 'repayment',
      amount: '0.00',
      occurred_at,
      note,
    });
  const notes = Array.from({ length: 1001 }, (_, index) => `n${index}`);
  entry('2025-06-10T23:00:00.000Z', 'next day');
  withTransaction(db, () => {
    for (const note of notes) entry('2025-06-10T22:59:59.999Z', note);
  });
  entry('2025-06-09T23:00:00.000Z', 'first');
  entry('2025-06-09T22:59:59.999Z', 'day before');
  expect(await cells('customer-ledger', 'note', 'to=2025-06-10')).toEqual(['first', ...notes]);
});

it('leaves out of every file what is sold while the export runs', () => {
  const source = beginExport(shop, ALWAYS);
  const files = () =>
    (['sales', 'sale-lines', 'cash-movements', 'tax-daily', 'tips'] as const).map((kind) =>
      atOnce(exportCsv(kind, source, ';')),
    );
  const before = files();
  shop.sell([tea], [cash('30')], { tip: { amount: '1', method: 'cash' } });
  expect(files()).toEqual(before);
});

it("keeps the return of another till's sale, but not that sale", async () => {
  db.run("UPDATE sale SET tenant_id = 'copy' WHERE sale_id = ?", first.saleId);
  expect(await cells('sales', 'vente_id')).not.toContain(first.saleId);
  expect(await cells('returns', 'ticket_origine')).toEqual([first.receiptNumber]);
  expect(await cells('return-lines', 'taux_tva')).toEqual(['20']);
  expect(await cells('tax-daily', 'tva_remboursee', 'to=2026-01-16')).toEqual(['2.00']);
});

const tar = (input: Buffer, ...words: string[]) => execFileSync('tar', ['-f', '-', ...words], { input });

it('packs an archive that the system unpacks and the manifest vouches for', () => {
  engine.setTipSetting({ ...owner, enabled: false });
  const archiveOf = (range: typeof ALWAYS) =>
    Buffer.concat(
      atOnce(exportArchive(beginExport(shop, range), ',', { storeName: 'Épicerie', generatedAt: new Date() }))
        .data,
    );
  const archive = archiveOf(ALWAYS);
  const { files } = JSON.parse(tar(archive, '-xO', 'manifest.json').toString());
  expect(files).toHaveLength(12);
  for (const { name, rows, sha256 } of files) {
    const data = tar(archive, '-xO', name);
    expect([parseCsv(data.toString()).length - 1, createHash('sha256').update(data).digest('hex')]).toEqual([
      rows,
      sha256,
    ]);
  }
  const withoutTips = tar(archiveOf({ from: '2026-01-16', to: '2026-01-17' }), '-t').toString();
  expect(withoutTips).toMatch(/^manifest.json\n.*\nkavru-products-2026-01-17.csv\n.*tax-daily[^\n]*\n$/s);
  expect(
    [512, 513].map((size) => Buffer.concat(writeTar([{ name: 'a', data: [Buffer.alloc(size)] }])).length),
  ).toEqual([2048, 2560]);
});

it('lists the tips of a shop that ever took one, but gives their columns only while they are on', async () => {
  expect((await till.call(owner, 'GET /api/exports')).body.kinds.at(-1)).toBe('tips');
  expect(await cells('sales', 'pourboire', 'to=2026-01-14')).toEqual(['?']);
  const other = openTestShop();
  const { body } = await (await openTill(other, [exportRoutes])).call(other.owner, 'GET /api/exports');
  expect(body.kinds.at(-1)).toBe('tax-daily');
});
