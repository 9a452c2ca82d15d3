/*
 * Checks that lost answers, reloads, price changes and scans into the wrong field neither book
 * anything twice nor alter an amount. All tests share one counter and page; before each, the till
 * is reset and the sales are counted, so that `newSales` can tell what the test added.
 * `loseAnswer` sends a request whose answer never reaches the page, and `answered` sends one and
 * returns the engine's reply. The first group runs twice, confirming by a click and by the Enter
 * key.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { setUpCounter } from './counter.ts';
import { READING_MS } from './till-screen.ts';

// Answers get lost, pages are reloaded and articles are scanned into the wrong field. The books stay right, and the
// screen says what stands in them.

const WATER = '6111234500026';
const PAY = 'Valider le paiement';

const counter = await setUpCounter();
const { page, shows, loseNextAnswer, press, touch, openPage, openRow, write, choose, scan, ask } = counter;

/**
 * Amounts are decimal strings such as "7.50", so they are compared exactly and not as
 * floating-point numbers.
 */
interface Sale {
  saleId: string;
  receiptNumber: string;
  total: string;
  cashTendered: string;
}

let salesBefore: number;

beforeAll(async () => {
  await counter.openShop();
});

// The count is taken last, when the reset is over, so that only sales of the test itself come on
// top of it.
beforeEach(async () => {
  await counter.startAfresh();
  await openPage('Caisse');
  salesBefore = (await ask<Sale[]>('/api/sales')).length;
});

describe.each(['the button', 'Enter'])('confirmed with %s', (way) => {
  // `field` matters only for Enter. The trial click waits until the button could be clicked but
  // does not click it; without it, Enter could be pressed while confirming is still impossible.
  const confirm = async (button: string, field: string) => {
    if (way === 'the button') return press(button);
    await page.getByRole('button', { name: button }).click({ trial: true });
    await page.waitForTimeout(READING_MS);
    await page.getByLabel(field).press('Enter');
  };
  const pay = () => confirm(PAY, 'Montant reçu');

  it('a ticket is booked once, although its first line is removed after a lost answer', async () => {
    // Blocks the lookup of a single checkout, so the page cannot find out by itself that the sale
    // was booked. The booking goes to `/api/checkout`, which this pattern does not match.
    await page.route('**/api/checkouts/*', (route) => route.abort());
    await touch('Pain', '1,50');
    await touch('Eau minérale 1.5L', '6,00');
    await press('Encaisser', '7,50');
    await loseAnswer('/api/checkout', pay);
    await page.keyboard.press('Escape');
    await touch('Pain', '1 pce');
    await press('Retirer');
    // The ticket is now 6,00, but the engine already holds the sale of 1,50 + 6,00. Sending again
    // must give back that sale of 7.50 and add none.
    await press('Encaisser', '6,00');
    await answered('/api/checkout', pay);
    expect(await newSales()).toMatchObject([{ total: '7.50' }]);
    await shows('déjà enregistrée (7,50 MAD)');
  });

  it('a scanned code is no cash', async () => {
    await openPayment();
    await write('Montant reçu', '20');
    // The digits arrive while 20 stands in the cash field; they must not be appended to it.
    await scanAfterAMoment(WATER);
    await answered('/api/checkout', pay);
    expect(await newSales()).toMatchObject([{ cashTendered: '20.00' }]);
    await shows('Code scanné ignoré');
  });

  it('a scanned code is no cash in an exchange', async () => {
    await openExchange();
    await write('Montant reçu', '20');
    await scanAfterAMoment(WATER);
    await answered('/api/exchanges', () => confirm("Valider l'échange", 'Montant reçu'));
    // Index 0 is the exchange, being newer than the sale of bread. The 1.50 for the returned bread
    // counts as tendered along with the 20 in cash: 21.50.
    expect((await newSales())[0]).toMatchObject({ total: '6.00', cashTendered: '21.50' });
  });

  it('a return that is raised after a lost answer says what was recorded', async () => {
    const post = () => confirm('Enregistrer le retour', 'Motif du retour');
    await openSaleOfBread();
    await press('Retour');
    await write('Quantité retournée', '1');
    await write('Motif du retour', 'rassis');
    await loseAnswer('/api/returns', post);
    // The engine has already recorded one piece at 1,50. Asking for three must not record more,
    // and the message has to name the recorded amount, not 4,50.
    await write('Quantité retournée', '3');
    await post();
    await shows('déjà enregistrée (1,50 MAD)');
  });

  it('an exchange that is raised after a lost answer says what was recorded', async () => {
    const post = () => confirm("Valider l'échange", 'Montant reçu');
    await openExchange();
    await loseAnswer('/api/exchanges', post);
    // Two waters at 6,00 less the bread at 1,50 leave 10,50, while the exchange already booked was
    // for 4,50.
    await press('Augmenter');
    await shows('Reste à payer', '10,50');
    await post();
    await shows('déjà enregistrée (4,50 MAD)');
  });

  it('a price that rose after the quote is quoted anew', async () => {
    // The shop outlives each run, so every way of confirming gets an article of its own.
    const sku = way === 'Enter' ? 'MIEL' : 'CAFE';
    const { taxCategories } = await ask<{ taxCategories: [{ name: string }] }>('/api/catalogue');
    const product = { sku, nameFr: sku, unit: 'piece', taxCategoryName: taxCategories[0].name };
    await ask('/api/products', { ...product, unitPrice: '40.00' });
    // The reload makes the page learn of the new article. The later rise to 45.00 is not followed
    // by one, so the page goes on offering 40,00 until the payment is tried.
    await page.reload();
    await touch(sku, '40,00');
    await press('Encaisser', '40,00');
    await shows('Montant à payer', '40,00');
    await ask('/api/products', { ...product, unitPrice: '45.00' });
    // This first attempt must book nothing and only announce the new price; the second one accepts
    // it. A single sale of 45.00 is expected.
    await pay();
    await shows('Un prix a changé : 45,00 MAD à payer au lieu de 40,00 MAD.');
    await page.waitForTimeout(READING_MS);
    await answered('/api/checkout', pay);
    expect(await newSales()).toMatchObject([{ total: '45.00' }]);
  });

  it('a scanned code is no count of the drawer', async () => {
    await openPage('Session de caisse');
    await press('Compter et clôturer');
    await write('Espèces comptées', '500');
    await scanAfterAMoment('611123450002');
    const close = () => confirm('Valider le comptage et clôturer', 'Espèces comptées');
    const closed = await answered('/api/shift/close', close);
    // The drawer is opened again before the check, so that a failure here does not leave the
    // following tests without an open shift.
    await ask('/api/shift/open', { openingFloat: '500' });
    expect(closed).toMatchObject({ shift: { countedCash: '500.00' } });
  });
});

it.each([
  ['a reload', () => page.reload()],
  ['its payment was closed', () => page.keyboard.press('Escape')],
])('a ticket that was booked says so after %s', async (_case, leave) => {
  await openPayment();
  await loseAnswer('/api/checkout', () => press(PAY));
  await leave();
  await shows('Cette vente est enregistrée (1,50 MAD)');
  await press('Voir le reçu');
  await press('Nouvelle vente');
  // The same article at the same price again: this is a new sale and must not be mistaken for a
  // repeat of the first.
  await openPayment();
  await answered('/api/checkout', () => press(PAY));
  expect(await newSales()).toHaveLength(2);
});

it('an exchange is booked once, although it is given up and begun again after a lost answer', async () => {
  await openExchange();
  await loseAnswer('/api/exchanges', () => press("Valider l'échange"));
  // Keeps the page from reading the sale again and learning from it that the exchange went
  // through. Two sales are expected: the bread and one exchange.
  await page.route('**/api/sales/*', (route) => route.abort());
  await press('Annuler');
  await exchangeBreadForWater();
  await answered('/api/exchanges', () => press("Valider l'échange"));
  expect(await newSales()).toHaveLength(2);
});

// The ticket is 1,50. 1 000 with a space leaves 998,50, the Arabic digits for 50 leave 48,50, and
// a third decimal makes the amount unreadable.
it.each([
  ['1 000', '998,50'],
  ['٥٠', '48,50'],
  ['50,555', 'Montant illisible'],
])('cash typed as "%s" leaves %s', async (typed, change) => {
  await openPayment();
  await write('Montant reçu', typed);
  await shows('Monnaie à rendre', change);
});

describe('the ticket', () => {
  const placeAt = async (width: number, height: number) => {
    await page.setViewportSize({ width, height });
    return page.getByRole('region', { name: 'Ticket' }).boundingBox();
  };
  // The page is shared, so the window goes back to its usual size for the tests that follow.
  afterEach(() => page.setViewportSize({ width: 1280, height: 800 }));

  it('does not rise over the articles of a telephone, where the next tap meets its buttons', async () => {
    const before = await placeAt(390, 844);
    await touch('Pain', '1,50');
    await shows('Total TTC', '1,50');
    // Longer than between two taps that count as one.
    await page.waitForTimeout(600);
    expect(await placeAt(390, 844)).toEqual(before);
  });

  it('stands beside the articles in a low window', async () => {
    expect((await placeAt(853, 533))?.height).toBeGreaterThan(400);
  });
});

async function openPayment(): Promise<void> {
  await touch('Pain', '1,50');
  await press('Encaisser', '1,50');
}

/**
 * The sale is made directly in the engine: 10 loaves at 1,50, paid with exactly 15.00. It counts
 * among `newSales`, so tests that start from it find one sale more than they made on the page.
 */
async function openSaleOfBread(): Promise<void> {
  const { products } = await ask<{ products: { productId: string; nameFr: string }[] }>('/api/catalogue');
  const { sale } = await ask<{ sale: Sale }>('/api/checkout', {
    checkoutId: crypto.randomUUID(),
    lines: [{ productId: products.find(({ nameFr }) => nameFr === 'Pain')?.productId, quantity: '10' }],
    tenders: [{ method: 'cash', amount: '15.00' }],
  });
  await openPage('Ventes et retours');
  await openRow(sale.receiptNumber);
}

async function openExchange(): Promise<void> {
  await openSaleOfBread();
  await exchangeBreadForWater();
}

/**
 * Water at 6,00 less one loaf at 1,50 leaves 4,50. Waiting for that amount ensures that the
 * exchange is priced before a caller confirms it.
 */
async function exchangeBreadForWater(): Promise<void> {
  await press('Échanger');
  await write('Quantité rendue', '1');
  await choose('Raison du retour', 'Produit défectueux');
  await write('Rechercher un produit à donner', 'Eau');
  await touch('Eau minérale 1.5L');
  await shows('Reste à payer', '4,50');
}

/** The hand leaves the keys and takes an article. */
async function scanAfterAMoment(code: string): Promise<void> {
  await page.waitForTimeout(700);
  await scan(code);
}

/** The engine books the request, and the screen never hears of it. */
async function loseAnswer(path: string, send: () => Promise<void>): Promise<void> {
  // Must come before the sending, or the answer could get through.
  await loseNextAnswer(path);
  await send();
  await shows('Le logiciel de caisse ne répond pas');
}

/**
 * Listens before it sends, so that a quick answer is not missed. The pattern has to match the end
 * of the address, and a refusal is returned like any other answer, so callers check the result
 * themselves.
 */
async function answered(path: string, send: () => Promise<void>): Promise<unknown> {
  const [response] = await Promise.all([page.waitForResponse(`**${path}`), send()]);
  return response.json();
}

/** What this test has sold, the latest first. */
async function newSales(): Promise<Sale[]> {
  // The list has the latest sales first, so the new ones stand at its head: with 12 before and 14
  // now, the first two are taken. With nothing sold, the result is empty.
  const listed = await ask<Sale[]>('/api/sales');
  const details = listed
    .slice(0, listed.length - salesBefore)
    .map(({ saleId }) => ask<{ sale: Sale }>(`/api/sales/${saleId}`));
  return (await Promise.all(details)).map(({ sale }) => sale);
}
