/*
 * Follows goods and money through the pages of one till: ordered, received at two costs, sold,
 * partly returned, invoiced and paid for. The tests share that till and depend on their order,
 * because the drawer, the profit and the value of the stock at the end are sums over everything
 * before. A changed quantity or price therefore moves several figures further down. The helpers at
 * the end fill in the dialogs that come up repeatedly.
 */
import { it } from 'vitest';
import { OWNER, setUpCounter } from './counter.ts';
import { runOneAfterAnother } from './one-after-another.ts';
import { signingInAt } from './signing-in.ts';

// A manager's first day, from a file of articles to the profit of the evening. She does everything on the pages, with a
// manager's rights, and every figure that she reads is worked out by hand here.

const NADIA = { name: 'Nadia', pin: '2468' };
const OIL = "Huile d'olive 1L";
const TEA = 'Thé vert 200 g';
const ALMONDS = 'Amandes';
const OIL_BARCODE = '6111234500113';

/** Before tax, the oil sells at 60, the tea at 15 and the almonds at 100. */
const CATALOGUE = `sku,nameFr,nameAr,unit,unitPrice,taxCategory,barcode,category
HUILE,${OIL},زيت الزيتون,piece,66.00,TVA 10 %,${OIL_BARCODE},Épicerie
THE,${TEA},شاي أخضر,piece,18.00,TVA 20 %,,Épicerie
AMANDES,${ALMONDS},لوز,kg,120.00,TVA 20 %,,Fruits secs`;

const counter = await setUpCounter();
const { page, shows, press, touch, confirm, openPage, openTab, openRow, write, choose, scan } = counter;
const { signIn, enrolSecondFactor, signOut } = signingInAt(counter);
/**
 * A locator is looked up anew at each use, so this one constant stands for whichever dialog is
 * last on the page at that moment.
 */
const dialog = page.getByRole('dialog').last();
runOneAfterAnother();

it('the owner hands the shop to a manager, who opens the till', async () => {
  await counter.activate();
  await signIn(OWNER);
  await enrolSecondFactor();
  await openPage('Équipe');
  await press('Ajouter un membre');
  await write('Nom', NADIA.name);
  await choose('Rôle', 'Gérant');
  await write('Code PIN', NADIA.pin);
  await write('Confirmer le PIN', NADIA.pin);
  await press('Ajouter');
  await shows('Nadia Gérant');
  await signOut(OWNER);

  await signIn(NADIA);
  await enrolSecondFactor();
  await openPage('Caisse');
  await write('Fond de caisse', '500');
  await press('Ouvrir la caisse');
  await shows('Ticket vide');
});

it('she enters the rates of tax, and imports the catalogue', async () => {
  await openPage('Catalogue');
  await press('Taux de TVA');
  // The rates must exist before the import, because the lines of the catalogue name them as "TVA
  // 10 %" and "TVA 20 %".
  for (const rate of ['10 %', '20 %']) {
    await write('Nom', `TVA ${rate}`);
    await choose('Taux (%)', rate);
    await press('Enregistrer le taux');
    await shows(`TVA ${rate}`, rate, 'TTC');
  }
  await page.keyboard.press('Escape');

  await press('Importer CSV');
  // The file is handed to the page from memory; nothing is written to disk.
  const file = { name: 'articles.csv', mimeType: 'text/csv', buffer: Buffer.from(CATALOGUE) };
  await page.getByLabel('Fichier', { exact: true }).setInputFiles(file);
  await press('Prévisualiser');
  await press("Valider l'import (3)");
  await shows('Fruits secs kg 120,00');
});

it('she orders from a new supplier', async () => {
  await openPage('Fournisseurs');
  await page.getByRole('button', { name: 'Nouveau fournisseur' }).first().click();
  await write('Nom', 'Comptoir du Souss');
  await press('Ajouter');
  await page.getByRole('row', { name: 'Comptoir du Souss' }).waitFor();

  await openPage('Achats');
  await press('Nouveau bon de commande');
  // A new order already has one empty line. `orderLine` fills the last one, so a line is added
  // before each further article, not after it.
  await orderLine(OIL, '12', '42');
  await confirm('Ajouter une ligne');
  await orderLine(TEA, '20', '9,50');
  await confirm('Ajouter une ligne');
  await orderLine(ALMONDS, '5', '70');
  await confirm('Créer le brouillon');
  // Twenty ordered, none received, twenty still to come.
  await shows(TEA, 'THE', '20 0 20', '9,50');
  // 504 + 190 + 350
  await shows('Montant prévu (HT)', '1 044,00');
  await press('Marquer comme envoyé');
});

it('the van brings all but four bottles', async () => {
  await press('Réceptionner');
  // Only the oil, the first line, is changed: 8 of 12. The other lines keep what the dialog
  // proposes, the full 20 and 5, as the 876,00 below shows.
  await dialog.getByLabel('Quantité reçue').first().fill('8');
  await confirm('Enregistrer la réception');
  await shows('Comptoir du Souss · Reçu en partie');
  // 336 + 190 + 350
  await shows('876,00');
  await page.keyboard.press('Escape');
});

it('the morning has two sales, and a packet of tea comes back', async () => {
  await openPage('Caisse');
  await shows('Ticket vide');
  await touch(TEA, '18,00');
  await scan(OIL_BARCODE);
  await scan(OIL_BARCODE);
  // 18 + 2 × 66.
  await takePayment('150,00', 'Espèces');

  await touch(ALMONDS, '120,00');
  await write('Quantité', '0,750');
  await press('Ajouter');
  await touch(TEA, '18,00');
  await touch(TEA, '1 pce');
  await write('Quantité', '4');
  await page.keyboard.press('Enter');
  // 0,75 × 120 + 4 × 18 = 162. It is paid by card, so the drawer does not see it.
  await takePayment('162,00', 'Carte (TPE)');

  await openPage('Ventes et retours');
  await openRow('T-000001');
  await press('Retour');
  // Only one packet of the first sale returns. From here on the tea counts as 5 − 1 sold.
  await write(`Quantité retournée — ${TEA}`, '1');
  await choose('Raison du retour', "Erreur d'article");
  await press('Enregistrer le retour');
  await shows('Retour enregistré — 18,00 MAD à rembourser');
  await press('Terminé');
  await press('Fermer');
});

it('the four bottles come at a higher price, and the driver is paid from the drawer', async () => {
  await openPage('Achats');
  await openRow('BC-000001');
  await press('Réceptionner');
  // The quantity is left as proposed, the four bottles still open. The new cost makes this receipt
  // 4 × 45 = 180 and shifts the average cost of the oil.
  await dialog.getByLabel('Coût unitaire').fill('45');
  await confirm('Enregistrer la réception');
  await dialog.getByText('BR-000002').waitFor();
  await page.keyboard.press('Escape');

  await openPage('Dépenses et comptes');
  await payFromDrawer('Transport et livraison', '40');
  await payFromDrawer('Fournitures et emballages', '25,50');
  await shows('Total', '65,50');
});

it('a restaurant takes three bottles, with a tenth off', async () => {
  await openPage('Caisse');
  await touch(OIL, '66,00');
  await touch(OIL, '1 pce');
  await write('Quantité', '3');
  await press('Remise');
  await write('Remise (%)', '10');
  await write('Motif', 'Restaurant voisin');
  await press('Appliquer');
  // 3 × 66 = 198, less a tenth. Before tax that is 54 a bottle, the figure used for the profit.
  await takePayment('178,20', 'Espèces');
});

it('the invoice matches both receipts, and is paid in cash and by transfer', async () => {
  await openPage('Achats');
  await openRow('Compte fournisseur Comptoir du Souss');
  await press('Saisir une facture');
  await write('Référence de la facture', 'CS-2207');
  // 876 + 4 × 45, with a tenth on the 516 of oil and a fifth on the other 540.
  await write('Montant HT', '1056');
  // 51,60 on the oil and 108 on the rest. With the 1 056 net this makes the 1 215,60 below.
  await dialog.getByLabel('TVA').fill('159,60');
  await confirm('Enregistrer la facture');
  await shows('Conforme', '1 215,60');

  await press('Paiement');
  await write('Montant (MAD)', '300');
  // The means of payment is left as the dialog offers it, which is cash from the drawer: the count
  // in the evening has to be 300 lower.
  await confirm('Enregistrer');
  await shows('Solde dû au fournisseur', '915,60');
  await press('Paiement');
  await choose('Moyen', 'Virement');
  await write('Référence (virement, chèque…)', 'VIR-0093');
  // No amount is typed this time. The dialog proposes the whole 915,60 that is owed, which brings
  // the balance to zero.
  await confirm('Enregistrer');
  await shows('Solde dû au fournisseur', '0,00');
  await page.keyboard.press('Escape');
});

it('the drawer holds what is left after supplier and expenses', async () => {
  await openPage('Session de caisse');
  await press('Compter et clôturer');
  // 500 + 150 + 178,20 came in; 18 went to the customer, 300 to the supplier and 65,50 for expenses.
  await write('Espèces comptées', '444,70');
  // Neither the 162 paid by card nor the transfer to the supplier belongs in this sum, and the
  // amount counted is exactly what is expected.
  await press('Valider le comptage et clôturer');
  await shows('Attendues', '444,70');
});

it('the profit is the margin on what was sold, less the expenses', async () => {
  await openPage('Dépenses et comptes');
  // All figures here are before tax, unlike the prices on the till.
  await openTab('Résultat');
  // Oil 2 × 60 + 3 × 54, tea (5 − 1) × 15, almonds 0,75 × 100.
  await shows('Ventes HT (retours déduits)', '417,00');
  // Six bottles at 42 and four at 45 make 43,20 each, and the till values all that was sold at the cost of now.
  // Oil 5 × 43,20, tea 4 × 9,50, almonds 0,75 × 70.
  await shows("Coût d'achat des articles vendus", '−306,50');
  // 417 − 306,50.
  await shows('Marge brute', '110,50');
  // What the supplier was paid is no expense.
  await shows('Transport et livraison', '−40,00', 'Fournitures et emballages', '−25,50');
  await shows('Total des dépenses', '−65,50');
  // 110,50 − 65,50. Had the payments to the supplier counted as expenses, the goods would be
  // charged twice.
  await shows('Bénéfice', '45,00');
});

it('the margins say the same, and what was not sold stands on the shelves', async () => {
  await openPage('Marges et stock');
  await shows('Coût des ventes', '306,50');
  // What is left on the shelves: 12 − 5 bottles, 20 − 4 packets and 5 − 0,75 kg.
  await openTab('Valeur du stock');
  // 7 × 43,20 + 16 × 9,50 + 4,25 × 70
  await shows('Valeur au coût', '751,90');
  // It would sell for 7 × 60 + 16 × 15 + 4,25 × 100 = 1 085 before tax.
  await shows('Marge potentielle', '333,10');
});

// What happens more than once

async function orderLine(article: string, quantity: string, cost: string): Promise<void> {
  const product = dialog.getByLabel('Produit').last();
  // An option can be found by part of its name, but `selectOption` wants the whole label, so the
  // full text is read first.
  const choice = await product.getByRole('option', { name: article }).innerText();
  await product.selectOption({ label: choice });
  await dialog.getByLabel('Quantité').last().fill(quantity);
  await dialog.getByLabel('Coût unitaire prévu (HT)').last().fill(cost);
}

/**
 * Expects a filled basket. The total is part of the button that is pressed, so a wrong sum already
 * fails there. The last step leaves an empty ticket for the next sale.
 */
async function takePayment(total: string, method: string): Promise<void> {
  await press('Encaisser', total);
  await press(method);
  await press('Valider le paiement');
  await shows('Vente enregistrée');
  await press('Nouvelle vente');
}

async function payFromDrawer(category: string, amount: string): Promise<void> {
  await press('Nouvelle dépense');
  await choose('Catégorie', category);
  await write('Montant payé', amount);
  // This choice takes the money out of the drawer, and both expenses are missing from the
  // evening's count because of it.
  await touch('Le tiroir-caisse');
  await confirm('Enregistrer la dépense');
  // Waits until the expense is listed, so that the next one does not begin before this one is
  // recorded.
  await page.getByRole('row', { name: category }).waitFor();
}
