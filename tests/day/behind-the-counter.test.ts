import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { beforeAll, beforeEach, expect, it } from 'vitest';
import { letScreensIn, PAIRING_CODE } from './cafe-counter.ts';
import { setUpCounter } from './counter.ts';
import { PATIENCE_MS } from './till-screen.ts';

// The owner sets the shop up: a customer's carnet, a second cashier, the café with its printers and screens.

const printer = await startReceiptPrinter();
const counter = await setUpCounter();
const { page, shows, loseNextAnswer, press, openPage, openRow, write, choose, tick, ask } = counter;
/**
 * Looked up again at each use, so it means whichever dialog is last in the page at that moment.
 */
const dialog = page.getByRole('dialog').last();

beforeAll(async () => {
  await counter.openShop();
});

beforeEach(async () => {
  await counter.startAfresh();
});

it('a customer is given a ceiling, repays once although the answer is lost, and gets a statement', async () => {
  await openPage('Clients et crédit');
  await page.getByRole('button', { name: 'Nouveau client' }).first().click();
  await write('Nom', 'Khadija Amrani');
  await write('Téléphone', '0612345678');
  // This first attempt is refused, because the customer's consent is not ticked yet.
  await press('Créer');
  await shows("Cochez l'accord du client");
  await tick('Le client accepte');
  await press('Créer');

  await openRow('Khadija Amrani');
  // A comma with nothing after it must still be read as 500,00.
  await write('Montant maximum dû', '500,');
  await press('Enregistrer');
  await shows('Plafond de crédit 500,00');
  await press('Augmenter');
  await write('Montant de la correction', '320,50');
  await write('Motif de la correction', 'Carnet papier');
  await press('Enregistrer la correction');
  await shows('Solde dû 320,50');

  // The engine books the repayment, but the page sees a failure and keeps the form open for a
  // second try.
  await loseNextAnswer('/repay');
  await write('Montant (MAD)', '100');
  await press('Encaisser');
  await dialog.getByRole('alert').waitFor();
  await press('Encaisser');
  await shows('déjà enregistrée (100,00 MAD)');
  // 320.50 − 100 = 220.50. Had the second press been booked as well, 120.50 would be left.
  expect(await ask('/api/customers')).toMatchObject([{ balance: '220.50', creditCeiling: '500.00' }]);

  await press('Relevé de compte');
  await shows('Correction (+) Carnet papier +320,50 320,50');
  await shows('Remboursement −100,00 220,50');
});

it('a second cashier is added, and then made a manager', async () => {
  await openPage('Équipe');
  await press('Ajouter un membre');
  await write('Nom', 'Youssef');
  await write('Code PIN', '7391');
  await write('Confirmer le PIN', '7391');
  await press('Ajouter');
  await shows('Youssef Caissier Non activée Actif');

  await press('Accès');
  await choose('Rôle', 'Gérant');
  await press('Enregistrer');
  await shows('Youssef Gérant À activer à la connexion');
});

it('the café is switched on, its bar gets a printer and a screen a code', async () => {
  await openPage('Reçus et impression');
  await press('Activer le pack café');
  // The stations' forms share their labels, so the fields are looked up inside this one group.
  const bar = page.getByRole('group', { name: 'BAR', exact: true });
  await bar.getByRole('switch').click();
  await bar.getByLabel("Adresse IP de l'imprimante").fill(printer.host);
  await bar.getByLabel('Port', { exact: true }).fill(String(printer.port));
  await bar.getByRole('button', { name: 'Imprimer une page de test' }).click();
  await shows('Page de test envoyée au poste Bar');
  // The message on the screen can come before the paper, so the ticket is waited for.
  await expect.poll(() => printer.tickets.length, { timeout: PATIENCE_MS }).toBe(1);

  await letScreensIn(counter);
  await press('Associer un écran');
  await write("Nom de l'écran", 'Passe chaud');
  await press('Générer le code');
  await dialog.getByText(PAIRING_CODE).waitFor();
  await press('Annuler le code');
  await shows('Générer le code');
  // A cancelled code is still reported, together with the reason it no longer works.
  expect(await ask('/api/kds/screens')).toMatchObject({
    code: { kind: 'kitchen', stations: ['cuisine'], invalidatedReason: 'cancelled' },
  });
});
