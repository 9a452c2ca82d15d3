/*
 * Plays a café's mishaps on a real till page: lost answers, reloads, double taps and changes made
 * on another screen. It then checks what the screen says, what the kitchen's printer got and which
 * orders the till holds. The tests work the page as a barista would, and use ask to change or read
 * an order without the page. Shop and printer are set up once, and a guest name of its own keeps a
 * test's orders apart from those of the others. The last test turns the printer off for good, so
 * tests that read its paper belong before it.
 */
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { beforeAll, beforeEach, expect, it } from 'vitest';
import { baristaAt, openCafe, paperOf } from './cafe-counter.ts';
import { setUpCounter } from './counter.ts';
import { eventually } from './till-screen.ts';

// Orders change behind the barista's back, answers get lost and pages are reloaded. The kitchen and the books stay right.

const counter = await setUpCounter();
const kitchen = await startReceiptPrinter();
const { page, shows, loseNextAnswer, button, press, touch, openPage, openRow, write, ask } = counter;

/**
 * What the tests read of an order. Amounts come with a dot here ('30.00'), while the screen writes
 * them with a comma ('30,00'). currentRevision goes back as baseRevision when a test changes the
 * order without the page.
 */
interface Order {
  orderId: string;
  orderNumber: number;
  label: string;
  total: string;
  currentRevision: number;
  saleCount: number;
}

beforeAll(async () => {
  await counter.openShop();
  await openCafe(counter);
  await ask('/api/settings/kitchen', {
    stations: { cuisine: { enabled: true, host: kitchen.host, port: kitchen.port } },
  });
});

beforeEach(async () => {
  await counter.startAfresh();
  await openPage('Caisse');
});

const { tile, atOrder } = baristaAt(counter);
/**
 * Looks at the newest paper alone, and tries again until the words are on it or patience ends. Ask
 * before anything else is printed.
 */
const kitchenReads = (words: string) => eventually(() => paperOf(kitchen).at(-1)).toContain(words);

/**
 * The label must match exactly. Callers that take the first entry fail with a TypeError when there
 * is none, so the order must already have this status.
 */
async function ordersOf(label: string, status: string): Promise<Order[]> {
  const { orders } = await ask<{ orders: Order[] }>(`/api/cafe/orders?status=${status}`);
  return orders.filter((order) => order.label === label);
}

/**
 * Leaves the order open and unpaid, and the till on a new ticket.
 */
async function sendFor(label: string, article: string): Promise<void> {
  await tile(article);
  await write('Nom / repère', label);
  await press('Envoyer en cuisine');
  await press('Nouvelle commande');
}

/**
 * Encaisser is touched, not pressed, because the amount stands on the same button and press wants
 * the whole name. The message about the kitchen is awaited before the next sale begins.
 */
async function payNowFor(label: string, article: string): Promise<void> {
  await tile(article);
  await write('Nom / repère', label);
  await touch('Encaisser');
  await press('Valider le paiement');
  await shows('envoyé à CUISINE');
  await touch('Nouvelle vente');
}

it('a ticket with options is emptied when the café pack is switched off', async () => {
  await tile('Café crème');
  await ask('/api/cafe', { enabled: false });
  await page.reload();
  await shows('Le panier café a été vidé');
  await shows('Ticket vide');
  // The tests after this one need the café pack, so it is switched on again.
  await ask('/api/cafe', { enabled: true });
});

it('an order that is paid now takes a change for the kitchen, and no addition once it is refunded', async () => {
  await payNowFor('Yassine', 'Café crème');
  await atOrder('Yassine', 'Payées', 'Modifier');
  await page.getByRole('region', { name: 'Ticket' }).getByRole('button', { name: 'Café crème' }).click();
  await touch('Options / note');
  await write('Note pour la cuisine', 'tiede');
  await press('Enregistrer');
  await press('Renvoyer en cuisine');
  await write('Motif', 'demande du client');
  // The button that opened the dialog has the same name as the one that confirms the reason, so
  // the search stays inside the dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'Renvoyer en cuisine' }).click();
  await kitchenReads('tiede');
  await press('Nouvelle commande');

  await atOrder('Yassine', 'Payées', 'Ajouter');
  await tile('Croissant amandes');
  // Another screen changes the order meanwhile.
  const [{ orderId, currentRevision }] = (await ordersOf('Yassine', 'paid')) as [Order];
  // The page took up the order before this refund, so the croissant is already in its ticket when
  // the order stops taking articles. The revision is read at the last moment because the change
  // for the kitchen may have raised it.
  const refund = { lines: 'all', reason: 'froid', requestId: 'elsewhere', baseRevision: currentRevision };
  await ask(`/api/cafe/orders/${orderId}/refund`, refund);
  await touch('Encaisser');
  await press('Valider le paiement');
  await shows("une commande annulée ou remboursée ne prend plus d'articles");
});

it('an addition is paid although the order changed meanwhile, and is refunded once from its sale', async () => {
  await payNowFor('Imane', 'Café crème');
  await atOrder('Imane', 'Payées', 'Ajouter');
  await tile('Croissant amandes');
  const [{ orderId, currentRevision }] = (await ordersOf('Imane', 'paid')) as [Order];
  // The first line's input is sent back whole with a note added: the kitchen reads something new,
  // while the coffee and its price stay as they were.
  const { revisions } = await ask<{ revisions: [{ lines: [{ input: object }] }] }>(
    `/api/cafe/orders/${orderId}`,
  );
  // Another screen changes the order meanwhile.
  await ask(`/api/cafe/orders/${orderId}/revise`, {
    lines: [{ ...revisions[0].lines[0].input, kitchenNote: 'vite' }],
    mode: 'sur_place',
    label: 'Imane',
    reason: 'pressée',
    requestId: 'another-screen',
    baseRevision: currentRevision,
  });
  await touch('Encaisser');
  // Waiting starts before the press, or a quick answer would be missed. The pattern ends with the
  // order's id, so neither /revise nor the list of orders matches. The second press must find the
  // order read anew.
  const caughtUp = page.waitForResponse(`**/api/cafe/orders/${orderId}`);
  await press('Valider le paiement');
  await caughtUp;
  await shows('La commande a été modifiée entre-temps');
  await press('Valider le paiement');
  // Just the croissant is charged: 20 now, on top of the 10 paid before, makes 30.00 in two sales.
  await shows('Vente enregistrée — 20,00');
  await kitchenReads('+ 1 x CROISSANT');
  expect(await ordersOf('Imane', 'paid')).toMatchObject([{ total: '30.00', saleCount: 2 }]);

  await openPage('Ventes et retours');
  await openRow('20,00');
  await touch('Rembourser la commande N°');
  // Index 1 is the second sale of the order, the addition of 20,00.
  await page.getByLabel('Vente à rembourser').selectOption({ index: 1 });
  await press('Tout rembourser');
  await write('Motif du remboursement', 'rassis');
  // The refund is carried out and its answer dropped. Pressing again must not refund twice: 30.00
  // less 20.00 leaves 10.00.
  await loseNextAnswer('/refund');
  const refund = page.getByRole('dialog', { name: 'Rembourser la commande' });
  await refund.getByRole('button', { name: 'Rembourser', exact: true }).click();
  await refund.getByRole('alert').waitFor();
  await refund.getByRole('button', { name: 'Rembourser', exact: true }).click();
  await shows('Remboursement enregistré — 20,00');
  expect(await ordersOf('Imane', 'paid')).toMatchObject([{ total: '10.00' }]);
});

it('an order is sent once, although its answer is lost and the page reloaded', async () => {
  await tile('Café crème');
  await tile('Café crème');
  await write('Nom / repère', 'Omar');
  await shows('Encaisser 20,00');
  // The order arrives, yet the page learns nothing of it. From here on, and across the reload, the
  // page has to know that a sending still waits for its answer.
  await loseNextAnswer('/api/cafe/orders');
  await press('Envoyer en cuisine');
  await shows('Envoi sans réponse');
  await page.reload();
  await shows('Envoi sans réponse');
  // The ticket can be neither changed nor paid meanwhile.
  await page.keyboard.press('Escape');
  await page.keyboard.press('F9');
  // Two clicks, on top of the sending whose answer was lost, must still end in one open order.
  await button('Réessayer').dblclick();
  await shows('Commande envoyée');
  // Without a printer at the till, the customer's slip is shown.
  await shows('À PAYER 20,00 DH');
  expect(await ordersOf('Omar', 'open')).toHaveLength(1);

  await press('Nouvelle commande');
  await atOrder('Omar', 'Ouvertes', 'Reprendre');
  await shows('Modification de la commande');
  // The order is cancelled while it lies in the ticket, where Reprendre has put it, so the ticket
  // has to be emptied along with it.
  await atOrder('Omar', 'Ouvertes', 'Annuler');
  await write('Motif', 'parti');
  await press('Annuler la commande');
  await kitchenReads('ANNUL');
  // What the next guest orders must not go onto it.
  await shows('Ticket vide');
});

it('the kitchen cancels nothing when a payment is closed and the order grows again', async () => {
  await sendFor('Nadia', 'Café crème');
  await atOrder('Nadia', 'Ouvertes', 'Reprendre');
  await tile('Croissant amandes');
  await shows('Encaisser 30,00');
  // The croissant reaches the order, but the page sees a failure. The payment later has to carry
  // on from there with the avocado: 30 + 18 = 48.
  await loseNextAnswer('/revise');
  await press('Renvoyer en cuisine');
  await page.getByRole('alert').waitFor();
  await touch('Encaisser');
  await press('Fermer');
  await tile('Avocat mixé');
  await touch('Encaisser');
  await press('Valider le paiement');
  await shows('encaissée — 48,00');
  await kitchenReads('+ 1 x AVOCAT');
  const [{ orderId }] = (await ordersOf('Nadia', 'paid')) as [Order];
  type Revision = { lines: { input: { cafeLineId: string } }[] };
  const { revisions } = await ask<{ revisions: Revision[] }>(`/api/cafe/orders/${orderId}`);
  // Gathers the line ids over the order's whole history. Coffee, croissant and avocado make three;
  // a line sent again under a new id would make a fourth.
  expect(new Set(revisions.flatMap(({ lines }) => lines.map(({ input }) => input.cafeLineId))).size).toBe(3);
});

it('who got the last portion can pay, and gets no discount that another ticket left behind', async () => {
  await sendFor('Driss', 'Avocat mixé');
  await tile('Café crème');
  await press('Remise sur le ticket');
  await page.getByRole('dialog').getByRole('textbox').first().fill('10');
  await page.getByRole('dialog').getByRole('textbox').last().fill('10');
  await page.keyboard.press('Enter');
  await shows('Remise ticket');
  await page.getByRole('region', { name: 'Ticket' }).getByRole('button', { name: 'Café crème' }).click();
  // The ticket is emptied by taking out its one line, so its discount could stay behind. The
  // pattern passes over the button that removes the discount itself.
  await page.getByRole('button', { name: /^(Retirer|Supprimer)(?! la remise)/ }).click();

  // Impatient fingers on the menu's button mark nothing.
  const more = button("Plus d'actions — Avocat mixé");
  for (let taps = 0; taps < 4; taps += 1) await more.tap({ force: true });
  await press('Mode épuisé');
  // Two clicks on one article, each held for 130 ms. Were both to count, the second could take the
  // mark off again.
  await page.getByRole('button', { name: /^Avocat mixé.*stock/ }).dblclick({ delay: 130 });
  await shows("est épuisé pour aujourd'hui");
  await press('Mode épuisé');
  // A new ticket is refused the article, while the order sent before keeps its portion and costs
  // the full 18,00.
  await tile('Avocat mixé');
  await shows('Produit épuisé');
  await atOrder('Driss', 'Ouvertes', 'Reprendre');
  await shows('Encaisser 18,00');
  await touch('Encaisser');
  await press('Valider le paiement');
  await shows('encaissée — 18,00');
});

it('an order whose payment got no answer says after a reload that it is paid', async () => {
  await sendFor('Anas', 'Croissant amandes');
  await atOrder('Anas', 'Ouvertes', 'Reprendre');
  await touch('Encaisser');
  // The payment goes through and its answer is dropped. After the reload the page offers the
  // receipt, so nobody takes the money a second time.
  await loseNextAnswer('/api/checkout');
  await press('Valider le paiement');
  await shows("La vente n'est pas perdue");
  await page.reload();
  await press('Voir le reçu');
  await touch('Nouvelle vente');
  await shows('Ticket vide');
});

it('a ticket that the printer does not take is shown at the till', async () => {
  await kitchen.turnOff();
  await sendFor('Hind', 'Croissant amandes');
  await shows('Imprimante CUISINE injoignable — 1 ticket en attente');
  await press('Voir les tickets');
  // Showing the ticket on the screen settles it: back in the list, none is waiting, although the
  // printer is still off.
  await press('Afficher');
  await shows('Hind');
  await press('Retour à la liste');
  await shows('Tous les tickets de ce poste sont arrivés.');
});
