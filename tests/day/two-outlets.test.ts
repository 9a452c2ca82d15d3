/*
 * Follows one shop through a chain of tests in which three tills share a local cloud, and what one
 * till writes is expected at another. The order of the tests matters: ids, debts, points, stock
 * and receipt numbers go on from where the test before left them. Requests through ask do what
 * needs no screen, and afterSync makes the first two tills exchange their changes before it reads.
 * Names taken from a till at the start of a test, such as press or shows, belong to that till; the
 * other tills are spelled out.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { STEP_SECONDS } from '@kavru/checkout-engine/staff/one-time-codes';
import { newId } from '@kavru/domain/ids-and-hashes';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { afterAll, expect, it } from 'vitest';
import { startDevelopmentCloud } from '../../engine/dev/cloud/development-cloud.ts';
import { type Counter, OWNER, setUpCounter } from './counter.ts';
import { runOneAfterAnother } from './one-after-another.ts';
import { eventually, READING_MS } from './till-screen.ts';

// A shop opens a second outlet. Each till is a process of its own, and the cloud is the stand-in of the local run.

const SALMA = { name: 'Salma', pin: '739104' };
const AUTHENTICATOR = "Code de votre application d'authentification";
const CEILING_REACHED = "Le plafond de crédit de ce client est atteint sur l'ensemble des caisses.";
/** One white dot. */
const PHOTO = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGP4DwQACfsD/fteaysAAAAASUVORK5CYII=';

const cloudFolder = temporaryFolder();
/**
 * Port 0 lets the system choose a free one. The variable gets a new value when the cloud restarts,
 * and afterAll reads it late enough to close the one then running.
 */
let cloud = await startDevelopmentCloud(cloudFolder, 0);
afterAll(() => cloud.close());
/**
 * The url stays that of the first start, which is why the restart has to take the same port. The
 * activation code is read at the moment it is asked for.
 */
const link = { url: cloud.url, issueActivationCode: () => cloud.activationCode };
const first = await setUpCounter(link);
const second = await setUpCounter(link);
const third = await setUpCounter(link);
runOneAfterAnother();

/**
 * Filled by the test that creates the product and the customer. The tests after it cannot run
 * without them.
 */
let productId = '';
let customerId = '';

/**
 * The newest step whose code was given out, so that the next one is later.
 */
let usedStep = 0;

/** The cloud takes each of the owner's codes once: the last one, the present one, the next one, and then they wait. */
async function freshCode(): Promise<string> {
  const stepIn = (ms: number) => Math.floor((Date.now() + ms) / 1000 / STEP_SECONDS);
  // Looking ten seconds ahead keeps the code valid if a step ends on the way. Early in step 100,
  // four calls give 99, 100, 101 and then 102, which waits below until step 101 has begun. After a
  // long pause the clock overtakes the count.
  usedStep = Math.max(usedStep + 1, stepIn(10_000) - 1);
  while (stepIn(0) < usedStep - 1) await pause(250);
  // The offset counts steps from now and lies between -1 and 1.
  return first.authenticatorCode(OWNER, usedStep - stepIn(0));
}

/** Left alone, the tills would ask the cloud every five minutes. */
function afterSync(till: Counter, path: string) {
  // A round lets first and then second exchange, waits a moment and reads; what travels from
  // second to first may need another round. The third till is left out. Callers must add a matcher
  // and await it, as nothing runs before that.
  return eventually(async () => {
    for (const { ask } of [first, second]) await ask('/api/sync/now', {});
    await pause(200);
    return till.ask(path);
  });
}

/**
 * Matches a list in which some entry has these fields, whatever else the entry or the list holds.
 */
const havingIn = (list: string, entry: object) => ({
  [list]: expect.arrayContaining([expect.objectContaining(entry)]),
});

/**
 * Sells bottles on credit to the one customer. When the till refuses, the payment stays open and
 * can be confirmed again.
 */
async function onTheCarnet(till: Counter, bottles: string, price: string, total: string) {
  await till.startAfresh();
  await till.touch("Huile d'argan", price);
  // The article's button shows its price and the ticket's line its quantity, so the words after
  // the name tell the two apart.
  await till.touch("Huile d'argan", '1 pce');
  await till.write('Quantité', bottles);
  await till.page.keyboard.press('Tab');
  // The name is exact, total included, so the press waits until the new quantity counts.
  await till.press('Encaisser', total);
  await till.touch('Crédit client');
  await till.page.getByRole('dialog').getByRole('combobox').selectOption(customerId);
  await till.press('Valider le paiement');
}

it('the owner opens a second outlet, whose till joins by code', async () => {
  const { openPage, press, write, confirm, shows, page } = first;
  await first.openShop();
  await openPage('Caisses et magasins');
  await shows('Magasin principal Ce magasin 1 caisse(s)');
  await press('Ajouter un magasin');
  await write('Nom du magasin', 'Maarif');
  await confirm('Ajouter');
  await shows('Maarif 0 caisse(s)');
  // The new outlet's button comes after that of the main one.
  await first.button('Ajouter une caisse').last().click();
  await write(AUTHENTICATOR, '000000');
  await confirm("Obtenir le code d'installation");
  await shows("Code d'authentification incorrect.");
  await write(AUTHENTICATOR, await freshCode());
  await confirm("Obtenir le code d'installation");
  const code = await page.locator('output').innerText();

  await second.joinShop(code);
  await second.shows('Maarif');
  await second.signIn(OWNER, first.authenticatorCode(OWNER));
  await second.ask('/api/onboarding/dismiss', {});
  await second.ask('/api/shift/open', { openingFloat: '500' });
  // Closes the dialog on the first till, where the code was shown that the second has just used.
  await confirm('Fermer');
  await shows('Maarif 1 caisse(s)');
  // From now on it must not lend as if it were alone.
  await eventually(() => first.ask('/api/multi')).toMatchObject({ state: { deviceCount: 2 } });
});

it('a cashier, a customer and a product with its photo reach the other till', async () => {
  const { taxCategories } = await first.ask<{ taxCategories: { name: string }[] }>('/api/catalogue');
  const oil = { sku: 'ARGAN', nameFr: "Huile d'argan", unit: 'piece', unitPrice: '100.00', image: PHOTO };
  // The parentheses let the braces assign to the outer productId instead of opening a block.
  ({ productId } = await first.ask<{ productId: string }>('/api/products', {
    ...oil,
    taxCategoryName: taxCategories[0]!.name,
  }));
  await first.ask('/api/staff', { role: 'cashier', displayName: SALMA.name, pin: SALMA.pin });
  // The customer is made at the other till, so the checks below cover both directions.
  ({ customerId } = await second.ask<{ customerId: string }>('/api/customers', {
    displayName: 'Fatima Benali',
  }));
  // The sums of the later credit sales rest on this 300.
  await second.ask(`/api/customers/${customerId}/ceiling`, { ceiling: '300' });

  await afterSync(second, '/api/device').toMatchObject(havingIn('staff', { displayName: SALMA.name }));
  await afterSync(second, '/api/catalogue').toMatchObject(havingIn('products', { productId }));
  // A list in toMatchObject must have the same length, so this also says that there is just one
  // customer.
  await afterSync(first, '/api/customers').toMatchObject([{ customerId, creditCeiling: '300.00' }]);
  const photo = () =>
    second.page.request.get(new URL(`/api/products/${productId}/image`, second.page.url()).href);
  // The picture is fetched with the second page's cookies and compared byte for byte. It is polled
  // because it may come later than the product.
  await eventually(async () => (await (await photo()).body()).toString('base64')).toBe(PHOTO);
});

it('the second outlet gets a price of its own', async () => {
  const { startAfresh, openPage, choose, write, press, shows } = first;
  await startAfresh();
  await openPage('Caisses et magasins');
  await shows('Maarif 1 caisse(s)');
  await choose('Magasin', 'Maarif');
  await write("Prix dans ce magasin — Huile d'argan", '120');
  // Together with the price, unticking the bread makes the two changes that the button counts.
  await first.page.getByLabel('Vendu dans ce magasin — Pain').uncheck();
  await press('Enregistrer (2)');
  await shows('2 modification(s) enregistrée(s).');
  await shows('modifié par Propriétaire');
  await afterSync(second, '/api/catalogue').toMatchObject(
    havingIn('products', { productId, unitPrice: '120.00' }),
  );
  // The price at the first outlet must not follow the one set for the second.
  expect(await first.ask('/api/catalogue')).toMatchObject(
    havingIn('products', { productId, unitPrice: '100.00' }),
  );
});

it('the two tills lend within one ceiling', async () => {
  // 2 x 120 leaves 60 of the 300, so a bottle at 100 is refused at the first till. Repaying 40
  // brings the debt down to 200, and 200 + 100 meets the ceiling exactly, which is allowed.
  await onTheCarnet(second, '2', '120,00', '240,00');
  await second.shows('T-000001');
  await onTheCarnet(first, '1', '100,00', '100,00');
  await first.shows(CEILING_REACHED);

  await second.ask(`/api/customers/${customerId}/repay`, { repaymentId: newId(), amount: '40' });
  await afterSync(second, '/api/sync').toMatchObject({ pending: 0 });
  // Confirms the same payment, still open since the refusal.
  await first.press('Valider le paiement');
  await first.shows('T-000001');
});

it('points that were earned at one till pay at the other', async () => {
  for (const { ask } of [first, second]) {
    await ask('/api/loyalty', { enabled: true, pointsPerMad: '1' });
    await ask('/api/loyalty/redemption', { enabled: true, pointsPerMad: '1' });
  }
  // Three bottles at the first outlet's 100 bring 300 points. One bottle at 120 is then paid with
  // points and leaves 180.
  const lines = [{ productId, quantity: '3' }];
  const tenders = [{ method: 'cash', amount: '300' }];
  await first.ask('/api/checkout', { checkoutId: newId(), lines, tenders, loyaltyCustomerId: customerId });
  // The sale must have left the first till before its points can be spent at the second.
  await afterSync(first, '/api/sync').toMatchObject({ pending: 0 });

  await second.startAfresh();
  await second.touch("Huile d'argan", '120,00');
  await second.press('Client fidélité');
  await second.page.getByRole('dialog').getByRole('combobox').selectOption(customerId);
  await second.confirm('Valider');
  await second.press('Encaisser', '120,00');
  await second.touch('Points fidélité');
  await second.shows('300 disponibles');
  await second.press('Valider le paiement');
  await second.shows('T-000002');
  await second.openPage('Clients et crédit');
  await second.openRow('Fatima');
  await second.shows('Points fidélité : 180');
  await afterSync(second, '/api/sync').toMatchObject({ pending: 0 });
  const view = await first.ask(`/api/customers/${customerId}/loyalty/prepare`, {});
  expect(view).toMatchObject({ spendable: { points: 180, cloudBalance: 180 } });
});

it("one till takes back what the other sold, and the seller's till does not refund it again", async () => {
  const { startAfresh, openPage, write, press, shows, confirm, page } = second;
  await startAfresh();
  await openPage('Ventes et retours');
  await write('Rechercher par n° de ticket', 'T-000002');
  await press('Chercher sur les autres caisses');
  // Both tills have a T-000002, since a till counts its own receipts. The amount picks the one
  // that the first till sold.
  await page.getByRole('row').filter({ hasText: '300,00' }).click();
  await write("Quantité retournée — Huile d'argan", '2');
  await second.choose('Raison du retour', 'Produit défectueux');
  await confirm('Enregistrer le retour');
  await shows('A-000001');
  await confirm('Terminé');
  await shows('2 déjà rendu(s)');
  // Until this has moved on from '0', the first till may not know of the return and could still
  // count three bottles as returnable.
  await afterSync(first, '/api/multi').not.toMatchObject({ state: { claimsCursor: '0' } });

  await first.startAfresh();
  await first.openPage('Ventes et retours');
  await first.openRow('T-000002');
  await first.confirm('Retour');
  // Two of the three are back already, so one is left and asking for two is refused.
  await first.write("Quantité retournée — Huile d'argan", '2');
  await first.choose('Raison du retour', 'Produit défectueux');
  await first.confirm('Enregistrer le retour');
  await first.shows('Quantité supérieure à ce qui reste retournable.');
});

it('the second outlet asks for stock, the first sends it, and learns that it has arrived', async () => {
  const goods = ({ page }: Counter) => page.getByRole('dialog').last().getByLabel('Produit').first();
  // The first outlet needs goods of its own before it can send the ten that are asked for.
  await first.ask('/api/stock/receive', { productId, quantity: '24', unitCost: '60' });
  await second.startAfresh();
  await second.openPage('Transferts');
  await second.press('Demander du stock');
  await goods(second).selectOption(productId);
  await second.write('Quantité demandée', '10');
  await second.confirm('Envoyer la demande');
  await second.shows("En attente de l'autre magasin.");
  await afterSync(first, '/api/transfers').toMatchObject({ requests: [{ status: 'pending' }] });

  await first.startAfresh();
  await first.openPage('Transferts');
  await first.openRow('DT-000001');
  await first.confirm('Préparer le transfert');
  // What sends the goods lies where this was pressed.
  await first.page.waitForTimeout(READING_MS);
  await first.confirm('Envoyer maintenant');
  await first.shows('Transfert TR-000001 envoyé');
  await afterSync(second, '/api/transfers').toMatchObject({ requests: [{ status: 'fulfilled' }] });

  await second.page.keyboard.press('Escape');
  await second.press('Actualiser');
  await second.shows('TR-000001');
  await second.page.getByRole('row', { name: 'TR-000001' }).first().click();
  await second.confirm('Réceptionner');
  await second.confirm('Enregistrer la réception');
  // The news of the arrival has to travel back to the sender. The second outlet's own count then
  // stands at -3 + 2 + 10 = 9.
  await afterSync(first, '/api/transfers').toMatchObject({ transfers: [{ status: 'received' }] });
  // Three bottles were sold there before it had any, and two came back.
  expect(await second.ask('/api/catalogue')).toMatchObject(
    havingIn('products', { productId, onHand: '9.000' }),
  );
});

it('the owner gets the codes for the dashboard, and sends a diagnostic', async () => {
  const { startAfresh, openPage, press, write, shows, page } = first;
  await startAfresh();
  await openPage('Tableau de bord');
  await write(AUTHENTICATOR, await freshCode());
  await press('Activer le tableau de bord en ligne');
  await shows('Valable encore 14 min');
  await press('Accès perdu au tableau de bord en ligne ?');
  await write('e-mail du compte', 'patron@example.org');
  // The form above has a field with the same label, so the last one is meant. The code used there
  // would not be taken again, hence another fresh one, which may have to wait for its step.
  await page
    .getByLabel(AUTHENTICATOR)
    .last()
    .fill(await freshCode());
  await press('Obtenir un code de récupération');
  await shows('« Accès perdu ? » et saisissez :');

  await openPage('Données et exports');
  await press('Préparer un diagnostic');
  await page.getByLabel("J'ai lu ce contenu").check();
  await press('Envoyer au support');
  await shows('Référence à communiquer au support');
});

it('the cloud stops and starts again, and a third till finds all of it', async () => {
  const { startAfresh, openPage, shows } = first;
  await cloud.close();
  await openPage('Caisses et magasins');
  await shows('Cloud injoignable');
  // Same port, because the tills keep the address they were given; same folder, because the shop's
  // data have to come back from it.
  cloud = await startDevelopmentCloud(cloudFolder, Number(new URL(link.url).port));

  // The id comes from the second till, so the third joins that outlet and sells at its price of
  // 120.
  const { outletId } = await second.ask<{ outletId: string }>('/api/multi');
  const totpCode = await freshCode();
  await third.joinShop(
    (await first.ask<{ code: string }>('/api/multi/join-codes', { outletId, totpCode })).code,
  );
  await third.signIn(SALMA);
  await third.ask('/api/shift/open', { openingFloat: '200' });
  // afterSync would hurry first and second alone, so the third is simply watched until the
  // transfer has reached it.
  await eventually(() => third.ask('/api/transfers')).toMatchObject({ transfers: [{ status: 'received' }] });
  // The debt stands at 240 - 40 + 100 = 300, so one more bottle is refused, even at a till that
  // took no part in the earlier lending.
  await onTheCarnet(third, '1', '120,00', '120,00');
  await third.shows(CEILING_REACHED);
  const { sales } = await third.ask<{ sales: object[] }>('/api/multi/remote-sales?q=T-000002');
  // One from the first till and one from the second, under the same number.
  expect(sales).toHaveLength(2);

  await startAfresh();
  await openPage('Caisses et magasins');
  await shows('Maarif 2 caisse(s)');
});
