/*
 * Plays one café morning as a chain of tests around a single till, two receipt printers, a kitchen
 * screen and a board. Orders go in through the till's page, and their effect is read back from the
 * screens, from the paper the printers have collected and, at noon, from the daily report. Nothing
 * is reset between tests: order numbers, positions on the paper and the cash in the drawer run on
 * from one to the next. A test moved, added or dropped in the middle therefore shifts the numbers
 * expected after it.
 */
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { expect, it } from 'vitest';
import { baristaAt, givePrinter, letScreensIn, openCafe, pairTablet, paperOf } from './cafe-counter.ts';
import { OWNER, setUpCounter } from './counter.ts';
import { runOneAfterAnother } from './one-after-another.ts';
import { eventually, type TillScreen } from './till-screen.ts';

// A café whose bar works from paper and whose kitchen from a screen, with a board above the counter for the orders
// that are ready. In the rush the bar's printer fails, then the power, and at last the kitchen's tablet.

const NADIA = { name: 'Nadia', pin: '1357' };
/** How long a till waits for a silent screen, and then some for a busy machine. */
const LONG_SILENCE_MS = 60_000;

/**
 * The paper is never cleared, so a ticket is found by its position: 0 to 2 are Salma's, and from 3
 * on come those of the rush.
 */
const barPrinter = await startReceiptPrinter();
const tillPrinter = await startReceiptPrinter();
const counter = await setUpCounter();
const { page, shows, button, press, touch, confirm, openPage, write, ask } = counter;
const { tile, choice, atOrder } = baristaAt(counter);
runOneAfterAnother();

/**
 * Both screens are assigned in the first test, and the later tests use them without a check, so
 * they cannot run without it.
 */
let kitchen: TillScreen;
let board: TillScreen;

it('the owner gives the bar its printer, and hangs a screen in the kitchen and a board above the counter', async () => {
  // No float is given, because Nadia opens the drawer herself with 300 in the next test.
  await counter.openShop({ openingFloat: null });
  await openCafe(counter, 'bar');
  await ask('/api/staff', { displayName: NADIA.name, pin: NADIA.pin, role: 'cashier' });
  await ask('/api/settings/printer', { host: tillPrinter.host, port: tillPrinter.port });
  // The staff and the till's printer were set through the API, past the page, so the page is
  // loaded again before it is used for the rest.
  await page.reload();
  await openPage('Reçus et impression');
  await givePrinter(counter, 'BAR', barPrinter);
  await letScreensIn(counter);
  await page.getByRole('group', { name: 'Envoi — CUISINE' }).getByText('Écran', { exact: true }).click();
  // The kitchen is set to a screen before one is paired. Until that happens the till falls back on
  // paper, and says so.
  await shows('Aucun écran associé : les tickets seront imprimés');

  kitchen = await pairTablet(counter, 'Écran cuisine', 'Passe');
  await kitchen.press('Démarrer');
  await kitchen.shows('Aucun ticket en cours');
  board = await pairTablet(counter, 'Affichage commandes prêtes', 'Comptoir');
  await board.shows('Aucune commande prête pour le moment');
});

it("Nadia opens the drawer; of Salma's order the bar reads the drinks, and the kitchen the croissant", async () => {
  await counter.signIn(NADIA);
  await openPage('Caisse');
  await write('Fond de caisse', '300');
  await press('Ouvrir la caisse');

  await press("Plus d'actions — Café crème");
  await page.getByRole('menuitem', { name: 'Options / note…' }).click();
  await shows('Allergènes : lait');
  await choice('Grand');
  await choice('Dose');
  // Choosing the shot gives one, and this press makes it two, which is the 2 × 2 in the total
  // below.
  await press('Plus de Dose');
  await write('Note pour la cuisine', ' bien chaud ');
  await press('Ajouter');
  await press('Formules');
  await touch('Matin');
  await choice('Avocat mixé');
  await press('Suivant');
  await choice('Croissant amandes');
  await press('Ajouter');
  await press('À emporter');
  await write('Nom / repère', 'Salma');
  // A large coffee with two shots is 10 + 4 + 2 × 2, the breakfast with juice 25 + 3.
  await shows('Encaisser 46,00');
  await press('Envoyer en cuisine');
  await shows('COMMANDE N° 1 À emporter · Salma');
  await shows('Bon de commande imprimé — à payer : 46,00');
  await press('Nouvelle commande');

  // Comparing the whole list also proves that one ticket came out and not two. Once this has
  // passed, the first ticket can be read without waiting.
  await eventually(() => paperOf(barPrinter)).toEqual([
    expect.stringMatching(/CAF.*Grand.*bien chaud.*AVOCAT/i),
  ]);
  expect(paperOf(barPrinter)[0]).not.toMatch(/croissant/i);
  await kitchen.shows('À EMPORTER — Salma');
  expect(await cardOf('Salma').innerText()).toMatch(/croissant/i);
  // This would also pass on a card without any dishes, so it leans on the line before, which has
  // found the croissant there.
  expect(await cardOf('Salma').innerText()).not.toMatch(/avocat|crème/i);
  await cardOf('Salma').getByRole('button', { name: 'Reçu' }).click();
});

it('she wants a tea as well, and only the bar hears of it', async () => {
  await atOrder('Salma', 'Ouvertes', 'Reprendre');
  await shows('Modification de la commande N° 1 (rév. 1)');
  await shows('Encaisser 46,00');
  // Nothing has changed since the order was reopened, so there is nothing to send again.
  expect(await button('Renvoyer en cuisine').isDisabled()).toBe(true);
  await press('Tout');
  await tile('Atay menthe');
  // The tea needs a choice first, and cannot be added until it is made.
  expect(await button('Ajouter').isDisabled()).toBe(true);
  await choice('Nature');
  await press('Ajouter');
  await press('Renvoyer en cuisine');
  // The tea costs 8, so 46 becomes 54.
  await shows('à payer : 54,00');
  await press('Nouvelle commande');
  await eventually(() => paperOf(barPrinter)[1]).toMatch(/MODIFI.*\+ 1 x ATAY.*Nature/);
});

it('her number stands on the board when kitchen and bar are done, and until she has her bag', async () => {
  await cardOf('Salma').getByRole('button', { name: 'Prêt' }).click();
  await kitchen.shows('Prêts (1)');
  // The bar has paper and no screen to tap, so its progress is entered at the till.
  await atOrder('Salma', 'Cuisine', 'Reçu —');
  await shows('Cuisine : prêt Bar : reçu');
  // The kitchen is ready but the bar has only received its part. The number must stay off the
  // board until both are done.
  await board.shows('Aucune commande prête pour le moment');

  await touch('Prêt —');
  await shows('Rien à préparer');
  await board.shows('1 Nouveau');
  await touch('Remis —');
  await shows('Aucune commande en cuisine');
  await board.shows('Aucune commande prête pour le moment');
  await press('Fermer');
});

it('she pays, spills the breakfast, and gets its price back on the word of the owner', async () => {
  await atOrder('Salma', 'Ouvertes', 'Encaisser');
  // No method is chosen, so this is cash, and the 54 count in the drawer at noon.
  await press('Valider le paiement');
  await shows('Commande N° 1 encaissée — 54,00');
  await touch('Nouvelle vente');

  await atOrder('Salma', 'Payées', 'Rembourser');
  await press('Retourner la formule');
  await write('Motif du remboursement', 'renversé');
  // Nadia is a cashier, so her refund has to wait for the owner's name, PIN and a second code.
  await confirm('Demander la validation');
  await touch(OWNER.name);
  await write('Code PIN du gérant', OWNER.pin);
  await write("Code de l'application d'authentification", counter.backupCodeOf(OWNER)!);
  await press('Valider');
  // The breakfast comes back with its supplement: 25 + 3 = 28. That leaves 54 - 28 = 26 on the
  // order, which stays among the paid ones.
  await shows('Remboursement enregistré — 28,00');
  expect(await ask('/api/cafe/orders?status=paid')).toMatchObject({
    orders: [{ total: '26.00', handedOverAt: expect.any(String) }],
  });
  // Taking back the set is split like the order was: the bar gets a slip for the juice, the
  // kitchen a card for the croissant.
  await eventually(() => paperOf(barPrinter)[2]).toMatch(/MODIFI.*- 1 x AVOCAT/);
  await kitchen.shows('-1 Croissant amandes');
  // The correction is a card like any other. It has to be cleared, or the kitchen would not be
  // empty for the rush.
  await cardOf('Salma').getByRole('button', { name: 'Prêt' }).click();
  await kitchen.shows('Aucun ticket en cours');
  await counter.startAfresh();
});

it("the bar's printer fails in the rush: the till says so and sells on", async () => {
  await barPrinter.turnOff();
  await tile('Café crème');
  await payNow('Yassine', '10,00');
  await shows('Imprimante BAR injoignable — 1 ticket en attente');

  await tile('Atay menthe');
  await choice('Sucré');
  await press('Ajouter');
  await tile('Croissant amandes');
  await write('Nom / repère', 'Hind');
  await press('Envoyer en cuisine');
  await press('Nouvelle commande');
  // Hind's croissant reaches the kitchen's screen although the bar's printer is down, so one
  // station does not hold up the other.
  await cardOf('Hind').getByRole('button', { name: 'Reçu' }).click();

  await tile('Avocat mixé');
  await payNow('Omar', '18,00');
  // Yassine's coffee, Hind's tea and Omar's juice are waiting. Hind's croissant went to the screen
  // and does not count.
  await shows('Imprimante BAR injoignable — 3 tickets en attente');
  // The printer is still off, so this brings nothing out, and the three tickets must still be
  // there for the next test.
  await press('Réessayer tout');
});

it("Yassine cannot wait, so his ticket comes out of the till's own printer", async () => {
  await press('Voir les tickets');
  // Salma had number 1, so Yassine has 2, Hind 3, Omar 4 and Driss 5.
  const waiting = page.getByRole('listitem').filter({ hasText: 'Commande N° 2' });
  await waiting.getByRole('button', { name: 'Imprimer à la caisse' }).click();
  await eventually(stationPaperAtTill).toEqual([expect.stringMatching(/BAR.*Yassine.*CAF/)]);
  await press('Fermer');
  await shows('Imprimante BAR injoignable — 2 tickets en attente');
  await shows('Impression en attente (2)');
});

it('the power fails; when it is back, so is the printer, and what waited comes out by itself', async () => {
  await counter.pullThePlug();
  await kitchen.shows('Connexion instable');
  // The printer comes back while the till has no power, so nobody presses anything to bring the
  // paper out.
  await barPrinter.turnOn();
  await counter.plugIn();

  // The first three slips are Salma's. After them come exactly two, in the order they were sold;
  // Yassine's must not follow, as it was printed at the till.
  await eventually(() => paperOf(barPrinter).slice(3)).toEqual([
    expect.stringMatching(/Hind.*ATAY/),
    expect.stringMatching(/Omar.*AVOCAT/),
  ]);
  await page.getByText('Imprimante BAR injoignable').waitFor({ state: 'detached' });
  await kitchen.shows('En ligne');
  await cardOf('Hind').getByRole('button', { name: 'Prêt' }).click();
  await atOrder('Hind', 'Cuisine', 'Prêt —');
  await board.shows('3 Nouveau');
  await press('Fermer');

  await atOrder('Hind', 'Ouvertes', 'Encaisser');
  await press('Carte (TPE)');
  await write('Référence du ticket TPE', 'B204');
  await press('Valider le paiement');
  // Tea 8 and croissant 20 make 28. It goes on the card, so it is missing from the cash at noon.
  await shows('Commande N° 3 encaissée — 28,00');
  await touch('Nouvelle vente');
});

it("the kitchen's tablet goes dark, and its next ticket comes out at the till", async () => {
  // From here on cardOf has no page to look at, so no later step may use it.
  await kitchen.page.close();
  await tile('Croissant amandes');
  await tile('Croissant amandes');
  await payNow('Driss', '40,00');
  // Position 1, because Yassine's ticket is at 0. The long wait is needed since the till first has
  // to notice that the screen is silent.
  await eventually(() => stationPaperAtTill()[1], LONG_SILENCE_MS).toMatch(/HORS LIGNE.*N. 5.*2 x CROISSANT/);
  await shows('Écran CUISINE hors ligne — tickets imprimés en secours (1)');
});

it('at noon the drawer is right, and no ticket was printed twice', async () => {
  await openPage('Session de caisse');
  await press('Compter et clôturer');
  await write('Espèces comptées', '394');
  await press('Valider le comptage et clôturer');
  // 300 in the morning, 54 + 10 + 18 + 40 in cash, 28 given back.
  await shows('Attendues', '394,00');
  await shows('Aucun écart');

  await counter.signIn(OWNER);
  // 54 + 10 + 28 + 18 + 40 = 150. The refund stands beside the sales and does not lower them. A
  // list has to match in length here too, so byMethod holds the card payment alone.
  expect(await ask('/api/reports/daily')).toMatchObject({
    saleCount: 5,
    total: '150.00',
    refundTotal: '28.00',
    byMethod: [{ method: 'external_terminal', count: 1, amount: '28.00' }],
  });
  const customerOf = (ticket: string) => /Salma|Yassine|Hind|Omar|Driss/.exec(ticket)?.[0];
  // Salma's three are her order, the tea and the returned juice. A ticket printed twice would show
  // as one name too many, a ticket without a known name as undefined.
  expect(paperOf(barPrinter).map(customerOf)).toEqual(['Salma', 'Salma', 'Salma', 'Hind', 'Omar']);
  expect(stationPaperAtTill().map(customerOf)).toEqual(['Yassine', 'Driss']);
});

/**
 * Looks the page up at the moment of the call, as the kitchen is paired only when the first test
 * runs. A click fails if two cards carry the same name, so a customer's old card must be gone
 * first.
 */
function cardOf(customer: string) {
  return kitchen.page.getByRole('article').filter({ hasText: customer });
}

/**
 * Sells what is already on the ticket for cash, since no method is picked. The amount is part of
 * the button's name, so a wrong price stops the test here.
 */
async function payNow(customer: string, amount: string): Promise<void> {
  await write('Nom / repère', customer);
  await press('Encaisser', amount);
  await press('Valider le paiement');
  await touch('Nouvelle vente');
}

/** The same printer gives the customers their slips and receipts. */
function stationPaperAtTill(): string[] {
  return paperOf(tillPrinter).filter((ticket) => /= (BAR|CUISINE) =/.test(ticket));
}
