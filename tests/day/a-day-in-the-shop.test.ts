/*
 * Drives one till through its pages as owner and cashier, and checks each step against the screen,
 * the paper or the events in the cloud. The tests are one story and must run in this order: each
 * builds on the articles, receipts and cash that the ones before left behind. Two things are
 * carried along in variables: the backup codes, of which approvals and the evening's sign-in each
 * take one, and the count of tickets read, which pairs each expectation with its piece of paper.
 * The figures of the evening are sums over all sales before it.
 */
import { base32Decode, hotp, STEP_SECONDS } from '@kavru/checkout-engine/staff/one-time-codes';
import { printedLines } from '@kavru/tests/support/printed-text';
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { expect, it, vi } from 'vitest';
import { startScriptedCloud } from '../support/cloud/scripted-cloud.ts';
import { OWNER, setUpCounter } from './counter.ts';
import { runOneAfterAnother } from './one-after-another.ts';
import { signingInAt } from './signing-in.ts';
import { PATIENCE_MS } from './till-screen.ts';

// One day of a grocery with one till, from the activation code to the report in the evening. Everything is real but
// the cloud: the engine's process, its database, the browser, and the bytes that arrive at the printer.

const SALMA = { name: 'Salma', pin: '1357' };
const WATER = '6111234500026';
/** The scale prints it: its own prefix, the article 00042, 350 grams, a check digit. */
const OLIVES_350_G = '21' + '00042' + '00350' + '7';

const cloud = await startScriptedCloud();
const printer = await startReceiptPrinter();
const counter = await setUpCounter(cloud);
const { page, shows, press, touch, openPage, openRow, write, choose, tick, scan, speakArabic } = counter;
const { signIn, enrolSecondFactor, signOut } = signingInAt(counter);
runOneAfterAnother();

/** What the owner wrote down; each code opens once. */
const backupCodes: string[] = [];

it('the owner activates the till and enrols a second factor', async () => {
  await counter.activate();
  await signIn(OWNER);
  const { key, backupCodes: written } = await enrolSecondFactor();
  // Kept outside the test because later ones spend them from the end of the list: two approvals
  // and one sign-in take three of the ten.
  backupCodes.push(...written);
  expect(backupCodes).toHaveLength(10);
  await shows('La caisse est fermée');

  await signOut(OWNER);
  // With the second factor enrolled the PIN no longer stands alone: this sign-in also hands over a
  // code computed from the key that was just shown.
  await signIn(OWNER, codeOfAuthenticator(key));
  await shows('La caisse est fermée');
});

it('the owner connects the printer and allows tips', async () => {
  await openPage('Reçus et impression');
  await write("Adresse IP de l'imprimante", printer.host);
  await write('Port', String(printer.port));
  await tick('Imprimer automatiquement après chaque vente');
  await press('Imprimer une page de test');
  // The test page counts as a ticket too. Were it left unread, the first sale would be compared
  // with it.
  expect(await nextOnPaper()).toContain("Test d'impression Kavru");

  await press('Activer les pourboires');
  await shows('Désactiver les pourboires');
});

it('the owner adds olives by weight, and tells the till how the scale writes its labels', async () => {
  await openPage('Catalogue');
  await press('Nouveau produit');
  await write('SKU', 'OLIVES');
  await write('Nom (français)', 'Olives vertes');
  await page.getByRole('combobox', { name: 'Unité', exact: true }).selectOption('kg');
  await write('Prix TTC', '60');
  await write('Code balance', '00042');
  await press('Enregistrer');
  await shows('OLIVES Olives vertes');

  await press('Étiquettes balance');
  await press('Nouveau profil');
  await page.getByRole('textbox', { name: 'Nom', exact: true }).fill('Balance');
  await write('Préfixe', '21');
  // Counted from zero: the prefix 21 fills places 0 and 1, so the article code 00042 begins at 2.
  await write('Code article : début', '2');
  await choose('Type de valeur', 'Poids (grammes)');
  await press('Enregistrer');
  await shows('Balance 21 Poids Actif');
  await page.getByLabel('Tester un code').focus();
  await scan(OLIVES_350_G);
  // 00350 in the label is read as grams, which gives 0.350 kg.
  await shows('Olives vertes — poids 0.350 kg.');
  await page.keyboard.press('Escape');
});

it('the owner takes on a cashier', async () => {
  await openPage('Équipe');
  await press('Ajouter un membre');
  await write('Nom', SALMA.name);
  await write('Code PIN', SALMA.pin);
  await write('Confirmer le PIN', SALMA.pin);
  await press('Ajouter');
  await shows('Salma Caissier');
  await signOut(OWNER);
});

it('the cashier opens the till and sells by tap, scan and weight', async () => {
  await signIn(SALMA);
  expect(await sellFirstBasket()).toBe(firstReceipt('T-000001'));
});

it('a customer pays by card and in cash, and leaves a tip', async () => {
  await touch('Eau minérale 1.5L', '6,00');
  await touch('Eau minérale 1.5L', '1 pce');
  await write('Quantité', '6');
  await touch('Pain', '1,50');
  // 6 × 6,00 for the water and 1,50 for the bread.
  await press('Encaisser', '37,50');
  await touch('Paiement fractionné');
  await write('Montant du paiement 1', '30');
  await shows('Reste à payer en espèces', '7,50');
  // After 30 by card 7,50 is left. Rounded up to a multiple of 5 that makes 10,00 in cash, and the
  // 2,50 on top is the tip. From the 20 received, 10,00 goes back.
  await press('Arrondir à 5');
  await write('Montant reçu', '20');
  await shows('Monnaie à rendre', '10,00');
  await press('Valider le paiement');
  await shows('Pourboire en espèces (hors TVA)', '2,50');
  expect(await handOverReceipt()).toContain(`
TOTAL              37,50
Pourboire (hors TVA)                        2,50
Total payé                                 40,00
Montants en MAD (dirhams)
------------------------------------------------
Carte (TPE)                                30,00
Espèces                                    20,00
Monnaie rendue                             10,00
`);
});

it('a customer fetches her purse while the next one pays', async () => {
  await touch('Tomates', '24,00');
  await press('2 kg');
  await press('Ajouter');
  // A basket on hold has no number yet. The bread sold meanwhile becomes T-000003, and this basket
  // T-000004 only when it is paid.
  await press('Mettre en attente');
  await write('Nom ou repère (facultatif)', 'Mme Alaoui');
  await page.keyboard.press('Enter');
  await shows('Ticket vide');

  await touch('Pain', '1,50');
  await press('Encaisser', '1,50');
  await press('Valider le paiement');
  expect(await handOverReceipt()).toContain('N° T-000003');

  await press('Paniers en attente (1)');
  await shows('Mme Alaoui');
  await press('Reprendre');
  // The 2 kg at 24,00 have survived the wait. They are paid by card, so they do not count for the
  // drawer in the evening.
  await press('Encaisser', '48,00');
  await press('Carte (TPE)');
  await press('Valider le paiement');
  expect(await handOverReceipt()).toContain('N° T-000004');
});

it('a bottle comes back, which the owner has to approve', async () => {
  await openPage('Ventes et retours');
  await openRow('T-000001');
  await press('Retour');
  await write('Quantité retournée — Eau minérale 1.5L', '1');
  await choose('Raison du retour', 'Produit défectueux');
  // She is quick: the credit note's window has not yet learnt that there is a printer.
  let answer = (): void => {};
  // The promise hands its `resolve` out, so that the test itself decides when the held request may
  // go on.
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Must be in place before the approval, because the credit note's window asks for the printer
  // after that. Once `answer` has been called, later requests pass straight through.
  await page.route('**/api/printer', (route) => isAnswered.then(() => route.continue()));
  await approvedByOwner();
  await shows('Retour enregistré — 6,00 MAD à rembourser');
  // Pressed while the request is still held; only then does `answer` let it go. The paper must
  // come out all the same.
  await press("Imprimer l'avoir");
  answer();
  expect(await nextOnPaper()).toContain(`
Ticket d'origine : T-000001
Motif : Produit défectueux
Validé par : Propriétaire
Demandé par : Salma
------------------------------------------------
Eau minérale 1.5L
  1 pce x 6,00                              6,00
`);
  await press('Terminé');
});

it('a customer who lost the receipt gets a duplicate', async () => {
  await press('Réimprimer');
  // `$&` puts the matched heading back, so the duplicate has to equal the first receipt in
  // everything but the one added line.
  const duplicate = firstReceipt('T-000001').replace('Reçu de caisse', '$&\n*** DUPLICATA ***');
  expect(await nextOnPaper()).toBe(duplicate);
  await press('Fermer');
});

it('two bottles are exchanged for tomatoes, and only the difference is paid', async () => {
  await openRow('T-000002');
  await press('Échanger');
  await write('Quantité rendue — Eau minérale 1.5L', '2');
  await choose('Raison du retour', "Erreur d'article");
  await write('Rechercher un produit à donner', 'toma');
  await touch('Tomates', '24,00');
  // One kilo of tomatoes at 24,00 against two bottles at 6,00 leaves 12,00 to pay; 20 received
  // gives 8,00 back. The exchange is also a sale of its own, T-000005 over 24,00, and a return of
  // 12,00.
  await shows('Reste à payer', '12,00');
  await write('Montant reçu', '20');
  await shows('Monnaie à rendre', '8,00');
  await approvedByOwner();
  await shows('Payé par le client', '12,00');
  await press('Terminé');
  await press('Fermer');
});

it('the cashier counts the drawer and closes the till', async () => {
  await openPage('Session de caisse');
  await press('Compter et clôturer');
  // Half a dirham less than expected, so that the difference is not zero and its sign can be seen.
  await write('Espèces comptées', '565');
  await press('Valider le comptage et clôturer');
  // 500 in the morning, 48 + 7,50 + 1,50 of sales, 2,50 of tips, 6 given back, 12 of the exchange.
  await shows('Attendues (dont 2,50 de pourboires)', '565,50');
  await shows('Écart', '−0,50 MAD (manquant)');
  await signOut(SALMA);
});

it('the owner reads what the day has brought, and the cloud knows it too', async () => {
  // A code that an approval has used would not open again; `pop` has taken those off the list.
  await signIn(OWNER, backupCodes.pop());
  await shows('Ouvrir la caisse');
  await openPage('Rapport du jour');
  // 48 + 37,50 + 1,50 + 48 + 24. The tip is no turnover and is missing here.
  await shows("Chiffre d'affaires TTC", '159,00MAD', 'Ventes', '5');
  // 6 for the bottle that came back and 12 for the two that were exchanged.
  await shows('Retours', '18,00MAD', '2 retour(s)');
  await shows('Net après retours', '141,00');
  // 30 of the split payment and 48 for the purse that was fetched.
  await shows('Carte (TPE) · 2 paiement(s)', '78,00');
  // A fifth on top of the net price is a sixth of the gross: 159 / 6. The returns are not taken
  // off here.
  await shows('TVA collectée', '26,50');
  await shows('Pourboires en espèces', '2,50', 'Pourboires par carte', '0,00');
  const sold = ['T-000001 48.00', 'T-000002 37.50', 'T-000003 1.50', 'T-000004 48.00', 'T-000005 24.00'];
  // Events reach the cloud some time after the sale, hence the waiting.
  await vi.waitFor(() => expect(soldAccordingToCloud()).toEqual(sold), PATIENCE_MS);
  // The numbers must run 1, 2, 3 and so on in the order of arrival: a gap, a repeat or a swap
  // fails.
  expect(cloud.events.map((event) => event.localSequence)).toEqual(cloud.events.map((_, place) => place + 1));
  await signOut(OWNER);
});

it('the first sale is the same in Arabic', async () => {
  await speakArabic({ Pain: 'خبز', Tomates: 'طماطم' });
  await signIn(SALMA);
  await openPage('Caisse');
  // The till was closed in the evening, so the basket can open it afresh with 500. Only the number
  // may differ: the language of the screen must not reach the paper.
  expect(await sellFirstBasket()).toBe(firstReceipt('T-000006'));
});

// What happens more than once

function codeOfAuthenticator(key: string): string {
  // The counter is the number of whole steps since the epoch, so a code belongs to the step in
  // which it was computed. It is computed at the moment of signing in for that reason.
  return hotp(base32Decode(key), Math.floor(Date.now() / 1000 / STEP_SECONDS));
}

/**
 * Expects the window that asks for approval to be open already. Each call uses up one backup code,
 * so the list must not be empty.
 */
async function approvedByOwner(): Promise<void> {
  await press('Demander la validation');
  await touch(OWNER.name);
  await write('Code PIN du gérant', OWNER.pin);
  await write("Code de l'application d'authentification", backupCodes.pop()!);
  await press('Valider');
}

/**
 * Needs a closed till and a signed-in cashier, since it begins with the float. The basket is 2 ×
 * 1,50 + 6,00 + 0,75 × 24,00 + 0,35 × 60,00 = 48,00, and `firstReceipt` spells out the same lines.
 */
async function sellFirstBasket(): Promise<string> {
  await write('Fond de caisse', '500');
  await press('Ouvrir la caisse');
  await shows('Ticket vide');
  await touch('Pain', '1,50');
  await touch('Pain', '1,50');
  await scan(WATER);
  await touch('Tomates', '24,00');
  await write('Quantité', '0,750');
  await press('Ajouter');
  await scan(OLIVES_350_G);
  await press('Encaisser', '48,00');
  await write('Montant reçu', '100');
  await shows('Monnaie à rendre', '52,00');
  await press('Valider le paiement');
  await shows('Vente enregistrée');
  await shows('Monnaie à rendre', '52,00');
  return handOverReceipt();
}

/** It prints by itself. Then the next customer is served. */
async function handOverReceipt(): Promise<string> {
  // Takes exactly one ticket per sale, which keeps the count in step with the paper.
  const receipt = await nextOnPaper();
  await press('Nouvelle vente');
  return receipt;
}

/**
 * Shared by all tests of the day. Every ticket has to be read in its turn, or each later
 * expectation looks at the wrong one.
 */
let ticketsRead = 0;

/** The next ticket that comes out of the printer. Dates are not those of the day on which the test was written. */
async function nextOnPaper(): Promise<string> {
  // Waits until one ticket more than those already read has arrived, then takes the one at that
  // place. With three read, it waits for four and takes index 3.
  const tickets = await printer.waitForTickets(ticketsRead + 1, PATIENCE_MS);
  const text = printedLines(tickets[ticketsRead]!).join('\n');
  ticketsRead += 1;
  return text.replace(/\d{2}\/\d{2}\/\d{4} \d{2}:\d{2}/, 'JJ/MM/AAAA HH:MM');
}

/**
 * Events without a sale in their payload yield nothing, so the list holds the sales alone, in the
 * order in which they arrived.
 */
function soldAccordingToCloud(): string[] {
  const payloads = cloud.events.map((event) => event.payload as { sale?: Record<string, string> });
  return payloads.flatMap(({ sale }) => (sale ? `${sale.receiptNumber} ${sale.total}` : []));
}

/**
 * Only the number is variable. The tax follows from the total: 48,00 / 1,2 = 40,00 net and 8,00
 * tax.
 */
function firstReceipt(number: string): string {
  return `Boutique de démonstratio
Reçu de caisse
------------------------------------------------
N° ${number}                     JJ/MM/AAAA HH:MM
Caissier : Salma
------------------------------------------------
Pain
  2 pce x 1,50                              3,00
Eau minérale 1.5L
  1 pce x 6,00                              6,00
Tomates
  0,75 kg x 24,00                          18,00
Olives vertes
  0,35 kg x 60,00                          21,00
------------------------------------------------
Total HT                                   40,00
TVA 20 % (base 40,00)                       8,00
TOTAL              48,00
Montants en MAD (dirhams)
------------------------------------------------
Espèces                                   100,00
Monnaie rendue                             52,00
------------------------------------------------
Merci de votre visite !`;
}
