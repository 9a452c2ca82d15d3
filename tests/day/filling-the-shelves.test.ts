/*
 * Fills a shop's catalogue and stock through the browser and checks in the engine what was really
 * saved. The tests are one long story: they share a printer, a counter and one page, and later
 * ones use the articles, stock and promotion of earlier ones, so neither their order nor their
 * names and prices can change alone. Nothing resets the page in between, so a test has to close
 * its dialogs and leave the page where the next one begins.
 */
import { deflateRawSync } from 'node:zlib';
import { xlsxFromCsv } from '@kavru/domain/xlsx/workbook';
import { printedLines } from '@kavru/tests/support/printed-text';
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { expect, it } from 'vitest';
import { OWNER, setUpCounter } from './counter.ts';
import { runOneAfterAnother } from './one-after-another.ts';
import { eventually, PATIENCE_MS } from './till-screen.ts';

// The back office of a small shop, in the browser and against the engine: articles, labels, deliveries, a promotion.

const YOGHURT = '6111234500069';
const IMEI = '490154203237518';
/**
 * The same number with a wrong last digit. The check sum of an IMEI has to be a multiple of ten:
 * it is 60 with the 8 above and 61 with this 9.
 */
const MISTYPED_IMEI = '490154203237519';

const printer = await startReceiptPrinter();
const counter = await setUpCounter();
const { page, shows, press, touch, openPage, openRow, write, choose, tick, scan, ask } = counter;
runOneAfterAnother();

it('a tax rate is added, and an article with photo, category and that rate', async () => {
  await counter.activate();
  await counter.signIn(OWNER);
  await ask('/api/shift/open', { openingFloat: '500' });
  await ask('/api/onboarding/dismiss', {});
  // The shift was opened by a request the page knows nothing of, so the page is loaded again.
  await page.reload();

  await openPage('Reçus et impression');
  await write("Adresse IP de l'imprimante", printer.host);
  await write('Port', String(printer.port));
  await press('Imprimer une page de test');
  // Tickets are counted from the printer's start. This test page is the first, which is why the
  // label further down waits for two.
  await printer.waitForTickets(1, PATIENCE_MS);

  await openPage('Catalogue');
  await press('Taux de TVA');
  await write('Nom', 'Laitages');
  await choose('Taux (%)', '7 %');
  await press('Enregistrer le taux');
  await shows('Laitages 7 % TTC');
  await page.keyboard.press('Escape');

  await press('Nouveau produit');
  await write('SKU', 'YAOURT');
  await write('Nom (français)', 'Yaourt vanille');
  // A screenshot of the page itself serves as the photo, which gives a real PNG without a file
  // kept for it.
  await pickFile('Ajouter une photo', 'photo.png', 'image/png', await page.screenshot());
  await shows('Changer la photo');
  await write('Prix TTC', '4,');
  await choose('Taux de TVA', 'Laitages (7 %)');
  await page.getByRole('combobox', { name: /^Catégorie/ }).fill('Frais');
  await page.getByLabel(/^Code-barres/).focus();
  // The scan ends with Enter, and the form is not finished. Whoever sees nothing happen scans again.
  await scan(YOGHURT);
  // The second scan must neither be appended to the first nor submit the form. The barcode checked
  // below is the code exactly once.
  await scan(YOGHURT);
  await write("Coût d'achat", '2,5');
  await press('Enregistrer');
  await shows('YAOURT Yaourt vanille Frais pce 4,00');
  expect(await product('YAOURT')).toMatchObject({
    barcode: YOGHURT,
    costBasis: '2.5',
    imageHash: expect.stringMatching(/^[0-9a-f]{64}$/),
  });
});

it('a new article does not overwrite the one that has its SKU', async () => {
  await press('Nouveau produit');
  await write('SKU', 'YAOURT');
  await write('Nom (français)', 'Yaourt fraise');
  await write('Prix TTC', '5');
  await press('Enregistrer');
  await shows('Ce SKU est déjà celui de « Yaourt vanille ».');
  await press('Annuler');
  expect(await product('YAOURT')).toMatchObject({ nameFr: 'Yaourt vanille' });
});

it('saving the stock settings keeps the price that was typed above them', async () => {
  await openRow('Yaourt vanille');
  // Typed but not yet saved. Saving the stock settings must not put the old 4,00 back into this
  // field.
  await write('Prix TTC', '4,50');
  await tick('Suivi des lots et péremptions');
  await write('Stock minimum', '100');
  await press('Enregistrer les réglages de stock');
  await shows('Réglages de stock enregistrés.');
  await press('Enregistrer');
  // The dialog goes away once the article is saved, so the engine is not asked too early.
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await product('YAOURT')).toMatchObject({ unitPrice: '4.50', trackLots: true, stockMin: '100.000' });
});

it('the button of the drawer saves the stock settings too, and brings into view what it refuses', async () => {
  await openRow('Yaourt vanille');
  // Below the minimum of 100 from the test before, so saving is refused.
  await write('Stock maximum', '50');
  // Going back to the name takes the form away from the stock fields, so the refusal has to be
  // scrolled into view.
  await write('Nom (français)', 'Yaourt vanille');
  await press('Enregistrer');
  const refusal = page.getByRole('dialog').getByRole('alert');
  // Without a box on the page the value is undefined, which fails the comparison and is tried
  // again.
  await eventually(async () => (await refusal.boundingBox())?.y).toBeLessThan(page.viewportSize()!.height);
  await write('Stock maximum', '400');
  await press('Enregistrer');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await product('YAOURT')).toMatchObject({ stockMin: '100.000', stockMax: '400.000' });
});

it('a workbook is imported but for its faulty row', async () => {
  // The salt's unit, boîte, is the odd one. Only the phone gets in, and later tests receive and
  // sell it.
  const csv =
    'sku;nameFr;unit;unitPrice;taxCategory\nTEL;Téléphone A1;piece;900,00;Laitages\nSEL;Sel;boîte;2;Laitages';
  const workbook = xlsxFromCsv(csv, ';', 'Articles', { deflateRaw: deflateRawSync });
  await press('Importer CSV');
  await pickFile('Fichier', 'articles.xlsx', 'application/octet-stream', Buffer.from(workbook));
  await press('Prévisualiser');
  await shows('1 valide(s) 1 en erreur');
  await press("Valider l'import (1)");
  await shows('1 produit(s) importé(s).');
  await openRow('Téléphone A1');
  await choose('Suivi par numéro de série', 'IMEI (téléphone)');
  await press('Enregistrer');
  await shows('Numéros de série');
});

it('the exported articles come back with one new price, and nothing else changes', async () => {
  const articles = async () => (await ask<{ products: { sku: string }[] }>('/api/catalogue')).products;
  const before = await articles();
  // Requests made through the page carry its cookies, so the export is fetched as the signed-in
  // owner.
  const list = await (await page.request.get(new URL('/api/exports/products.csv', page.url()).href)).text();
  await press('Importer CSV');
  // Only the first match is replaced. The new price has a comma while the exported ones have a
  // point, so one file holds both notations.
  await pickFile('Fichier', 'produits.csv', 'text/csv', Buffer.from(list.replace(';1.50;', ';1,60;')));
  await press('Prévisualiser');
  await press("Valider l'import (5)");
  await shows('5 produit(s) importé(s).');
  // Whole articles are compared, so a field lost or altered between export and import would show,
  // whichever it is.
  expect(await articles()).toEqual(
    before.map((one) => (one.sku === 'PAIN' ? { ...one, unitPrice: '1.60', basePrice: '1.60' } : one)),
  );
});

it('labels fill whole sheets, or come out of the ticket printer', async () => {
  await press('Étiquettes');
  await tick('Yaourt vanille');
  await press('Imprimante ticket');
  const [, ticket] = await printer.waitForTickets(2, PATIENCE_MS);
  expect(printedLines(ticket!).join('\n')).toContain('Yaourt vanille');

  await write('Exemplaires par produit', '48');
  await press('Aperçu');
  await eventually(() => page.getByRole('img', { name: YOGHURT }).count()).toBe(48);
  const pdf = await page.pdf({ preferCSSPageSize: true });
  // The word boundary leaves out the PDF's /Pages node and counts real pages only: 48 labels on
  // two sheets, 24 on each.
  expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(2);
  await page.keyboard.press('Escape');
});

it('a lot is received once, although the first answer is lost', async () => {
  await openPage('Stock');
  await openRow('Yaourt vanille YAOURT pce');
  await write('Quantité reçue', '24');
  await write('N° de lot', 'L-7');
  await write('Date de péremption', '2099-03-01');
  // The first press is booked, and the one after it repeats the same receipt. Two bookings would
  // make 48 pieces instead of 24.
  await loseAnswer('/api/stock/receive', 'Enregistrer la réception');
  await press('Enregistrer la réception');
  await shows('Réception enregistrée.');
  await shows('2099 24 pce En date');
  expect(await product('YAOURT')).toMatchObject({ onHand: '24.000' });
  await page.keyboard.press('Escape');
});

it('phones are received by their numbers, one of them with a reason', async () => {
  await openRow('Téléphone A1');
  await page.getByLabel('IMEI (un par ligne)').focus();
  await scan(IMEI);
  await scan(MISTYPED_IMEI);
  // Escape in the bin's field closes only that field: the scanned numbers stay.
  await press('Définir…');
  await page.keyboard.press('Escape');
  // The mistyped number holds the receipt up until a reason is given. Then both phones go into
  // stock.
  await press('Enregistrer la réception');
  await page.getByLabel(/^Motif/).fill('Lu sur la boîte');
  await press("Accepter l'IMEI");
  await shows('IMEI en stock (2)');
  await page.keyboard.press('Escape');

  await openPage('Numéros de série');
  // The last four digits, 7519, tell it apart from the correct number, which ends in 7518.
  await write('Numéro de série ou IMEI', MISTYPED_IMEI.slice(-4));
  await press('Rechercher');
  await shows(`IMEI ${MISTYPED_IMEI} Téléphone A1 · TEL IMEI non vérifié En stock`);
});

it('numbers that could not be read cannot be counted away', async () => {
  // Every request for the numbers fails from here on, as if the engine could not be reached.
  await page.route('**/serials', (route) => route.abort());
  await openPage('Stock');
  await openRow('Téléphone A1');
  await shows('Réessayer');
  // An unread list looks like an empty one, and saving it as a count would take both phones out of
  // stock.
  expect(await page.getByRole('button', { name: 'Compter les numéros' }).isDisabled()).toBe(true);
  await page.unrouteAll();
  await press('Compter les numéros');
  await press('Enregistrer le comptage');
  // The count starts from the numbers known to be in stock, so saving it untouched changes
  // nothing.
  await shows('Comptage enregistré : 0 ajouté(s), 0 retiré(s), stock 2.');
  await page.keyboard.press('Escape');
});

it('a count is scanned from the shelf, without emptying the list first', async () => {
  await openRow('Téléphone A1');
  await press('Compter les numéros');
  await scan(IMEI);
  // The first scan replaces the list that was filled in beforehand. Had it been added to that
  // list, this would read 2 of 2.
  await shows('1 numéro(s) sur 2');
  await scan(MISTYPED_IMEI);
  await press('Enregistrer le comptage');
  await shows('Comptage enregistré : 0 ajouté(s), 0 retiré(s), stock 2.');
  await page.keyboard.press('Escape');
});

it('a promotion is made once, and the till gives it', async () => {
  await openPage('Promotions et fidélité');
  await page.getByRole('button', { name: 'Nouvelle promotion' }).first().click();
  await write('Nom affiché sur le ticket', 'Yaourts : 2 pour 7');
  await choose('Type de promotion', 'Lot (N pour X)');
  await page.getByRole('combobox', { name: /^Produit/ }).selectOption({ label: 'Yaourt vanille (YAOURT)' });
  await write("Nombre d'unités du lot", '2');
  await write('Prix du lot', '7');
  await loseAnswer('/api/promotions', 'Enregistrer');
  await press('Enregistrer');
  await shows('2 pour 7,00 MAD Yaourt vanille');
  // The promotion was sent twice, and the engine must have kept one.
  expect((await ask<{ promotions: unknown[] }>('/api/promotions')).promotions).toHaveLength(1);

  await openPage('Caisse');
  await touch('Yaourt vanille', '4,50');
  // With the one touched above this makes two yoghurts, 9,00 at the single price and 7,00 as a
  // lot.
  await scan(YOGHURT);
  await shows('Encaisser 7,00');
});

it('a phone is sold by its IMEI, although another code of its box was scanned first', async () => {
  await touch('Téléphone A1');
  // The barcode has 13 digits, so it is refused as an IMEI and the question stays open for the
  // next scan.
  await scan(YOGHURT);
  await shows('Un IMEI a 15 chiffres.');
  await scan(IMEI);
  await shows(`Téléphone A1 1 pce × 900,00 IMEI ${IMEI}`);
});

/**
 * Reads the catalogue afresh from the engine, so it shows what was stored and not what the page
 * displays. An unknown SKU gives undefined.
 */
async function product(sku: string): Promise<unknown> {
  return (await ask<{ products: { sku: string }[] }>('/api/catalogue')).products.find(
    (one) => one.sku === sku,
  );
}

/**
 * Hands the bytes straight to the file input, so no file chooser opens and nothing is written to
 * disk.
 */
function pickFile(button: string, name: string, mimeType: string, buffer: Buffer): Promise<void> {
  return page.getByLabel(button, { exact: true }).setInputFiles({ name, mimeType, buffer });
}

/** The till does what the button asks, and the browser never hears of it. */
async function loseAnswer(path: string, button: string): Promise<void> {
  await counter.loseNextAnswer(path);
  await press(button);
  // The alert proves that the page has taken the request for failed. Only then is the interception
  // lifted, so that the caller's second press gets its answer.
  await page.getByRole('dialog').getByRole('alert').waitFor();
  await page.unrouteAll();
}
