/*
 * Plays one evening on two tills that meet through a cloud, pair with each other and then go on
 * without it, sharing one kitchen printer. The helpers taken from `counter` act on the dining
 * room, while functions with a `till` parameter act on whichever they are given. Guests are served
 * through the pages; results are read from the floor, from the till's state over the API and from
 * the kitchen's paper by position. Checks, amounts, paper and drawers carry over from test to
 * test, so a changed price or one more slip upsets the numbers further down.
 */
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { afterAll, expect, it } from 'vitest';
import { startDevelopmentCloud } from '../../engine/dev/cloud/development-cloud.ts';
import { givePrinter, letScreensIn, PAIRING_CODE, paperOf } from './cafe-counter.ts';
import { type Counter, OWNER, setUpCounter } from './counter.ts';
import { runOneAfterAnother } from './one-after-another.ts';
import { eventually, READING_MS, type TillScreen } from './till-screen.ts';

// A restaurant with a till in the dining room and one on the terrace, from the empty floor to the counted drawers.
// Checks go from one till to the other, three guests share a bill, fingers are impatient and answers get lost.

const SALMA = { name: 'Salma Idrissi', pin: '1357' };
const KARIM = { name: 'Karim Alami', pin: '2468' };
/**
 * The order matters: the first test pairs these rows with starter, main course and dessert by
 * position. The category also serves as the product's sku, so a second dish in a category would
 * need another one.
 */
const MENU = [
  ['Salades', 'Zaalouk', '35.00'],
  ['Tajines', 'Tajine de poulet', '85.50'],
  ['Douceurs', 'Cornes de gazelle', '30.00'],
] as const;
const MORE = "Plus d'actions sur l'addition";

const cloud = await startDevelopmentCloud(temporaryFolder(), 0);
// The cloud is already closed once the tills are paired. This covers a run that fails before that,
// and means that close has to bear a second call.
afterAll(() => cloud.close());
const wayToCloud = { url: cloud.url, issueActivationCode: () => cloud.activationCode };
const kitchen = await startReceiptPrinter();
const counter = await setUpCounter(wayToCloud);
/**
 * Both tills know the same cloud, but only the first opens a shop. This one joins it later with an
 * installation code.
 */
const terrace = await setUpCounter(wayToCloud);
const { page, shows, signIn, confirm, loseNextAnswer, button, press, touch, openPage, openTab, write, ask } =
  counter;
runOneAfterAnother();

/**
 * The comma ends the label, so table 1 is not mistaken for a table 10. It also sets the tables on
 * the floor apart from the plain "Table 1" of a dialog.
 */
const table = (label: string, till: TillScreen = counter) => till.button(new RegExp(`^Table ${label},`));
/** An unseen mark stands before a number with a prefix, and keeps it in its order in Arabic. */
const check = (number: string, till: TillScreen = counter) => till.button(new RegExp(`N° .${number}`));

it('the owner draws the floor and gives each category its course', async () => {
  // No float is passed. The count at the end of the evening starts from 500 for this drawer.
  await counter.openShop();
  await ask('/api/cafe', { enabled: true });
  await ask('/api/restaurant', { enabled: true });
  for (const { name, pin } of [SALMA, KARIM])
    await ask('/api/staff', { displayName: name, pin, role: 'cashier' });
  const { taxCategories } = await ask<{ taxCategories: [{ name: string }] }>('/api/catalogue');
  for (const [categoryName, nameFr, unitPrice] of MENU) {
    await ask('/api/products', {
      sku: categoryName,
      nameFr,
      categoryName,
      unit: 'piece',
      unitPrice,
      taxCategoryName: taxCategories[0].name,
    });
  }
  await page.reload();
  await openPage('Salle');
  await shows('Aucune table dans cette zone');

  await press('Éditer le plan');
  await addTable('1');
  const { x, y, width } = (await table('1').boundingBox())!;
  // Taken at a quarter of its width and dropped at 3.3 and 1.3, the table travels 3.05 widths
  // right and 1.05 down. At two cells a table that snaps to 6 and 2; the arrow key and the button
  // add one each, which gives the 7 and 3 expected below.
  await page.mouse.move(x + width / 4, y + width / 4);
  await page.mouse.down();
  await page.mouse.move(x + width * 3.3, y + width * 1.3, { steps: 5 });
  await page.mouse.up();
  await page.keyboard.press('ArrowRight');
  await press('Déplacer vers le bas');
  // A moved table is not stored until the plan is saved, and editing cannot be finished before
  // that.
  expect(await button('Terminer').isDisabled()).toBe(true);
  await addTable('2', 'Ronde');
  await addTable('3', 'Rectangulaire');
  // A label names a table to staff and kitchen, so a second 3 is refused and the dialog has to be
  // left by hand.
  await addTable('3');
  await shows('Une autre table porte déjà ce nom.');
  await press('Annuler');
  await press('Enregistrer le plan');
  await shows('Plan enregistré');
  expect((await ask<{ tables: object[] }>('/api/restaurant/floor')).tables).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ label: '1', x: 7, y: 3 }),
      // Not where the first table stood in the stored plan.
      expect.objectContaining({ label: '2', x: 2, y: 0, shape: 'round' }),
      expect.objectContaining({ label: '3', x: 4, y: 0, w: 4, h: 2 }),
    ]),
  );

  await press('Zone');
  await write('Nom (français)', 'Terrasse');
  await press('Ajouter la zone');
  // Nothing saves the plan after this, yet guests sit at T4 later: adding a table stores it at
  // once, unlike moving one.
  await addTable('T4');
  // A zone with tables in it cannot be deleted, even after the question has been confirmed.
  await press('Supprimer la zone');
  await confirm('Supprimer');
  await shows('Cette zone a encore des tables');
  await press('Annuler');
  await openTab('Salle');
  for (const [place, course] of ['Entrée', 'Plat', 'Dessert'].entries()) {
    const choice = page.getByRole('group', { name: MENU[place]![0] });
    await choice.getByRole('button', { name: course }).click();
    // Waits until the choice shows as taken before the next category is touched.
    await choice.getByRole('button', { name: course, pressed: true }).waitFor();
  }
  await press('Terminer');
});

it('a new device becomes the till of the terrace, and brings staff and menu from the cloud', async () => {
  await ask('/api/sync/now', {});
  // The new till takes staff and menu from the cloud, so everything must have left this one before
  // it joins.
  await eventually(() => ask('/api/sync')).toMatchObject({ pending: 0 });
  await openPage('Caisses et magasins');
  await press('Ajouter une caisse');
  await write("Code de votre application d'authentification", counter.authenticatorCode(OWNER));
  await press("Obtenir le code d'installation");
  await terrace.joinShop(await page.getByText(/^\w{4}-\w{4}-\w{4}$/).innerText());
  await confirm('Fermer');
  await terrace.shows(KARIM.name);
  await terrace.signIn(OWNER, counter.authenticatorCode(OWNER));
  // Asks for a sync on each attempt, as the menu need not be there after the first.
  await eventually(async () => {
    await terrace.ask('/api/sync/now', {});
    const { products } = await terrace.ask<{ products: { nameFr: string }[] }>('/api/catalogue');
    return products.map(({ nameFr }) => nameFr);
  }).toEqual(expect.arrayContaining(MENU.map(([, dish]) => dish)));
});

it('it joins the till of the dining room, and gets the floor from there', async () => {
  await openPage('Reçus et impression');
  await givePrinter(counter, 'CUISINE', kitchen);
  await letScreensIn(counter);
  await press('Associer une caisse');
  const invitation = page.getByRole('dialog');

  await terrace.openPage('Reçus et impression');
  await terrace.press('Activer le pack café');
  await terrace.press('Activer le service à table');
  await givePrinter(terrace, 'CUISINE', kitchen);
  // Both tills run on this machine, so the main till's address is a local one.
  await terrace.write('Adresse de la caisse principale', await invitation.getByText(/^127\./).innerText());
  await terrace.write("Code d'association", await invitation.getByText(PAIRING_CODE).innerText());
  await terrace.press('Rejoindre la caisse principale');
  // Keeps just the digits of the label. The terrace must show the same number before the owner
  // confirms it on the main till; that comparison ties the two together.
  const number = (await invitation.getByText('Numéro de vérification').innerText()).replace(/\D/g, '');
  await terrace.shows('Numéro à confirmer sur la caisse principale :', number);
  await confirm('Confirmer');
  // The name becomes the prefix of the checks opened here, such as T2-001.
  await terrace.shows('Cette caisse : T2');
  await terrace.shows('Liaison chiffrée En ligne');

  await terrace.openPage('Salle');
  await terrace.shows('Plan géré par la caisse T1.');
  await terrace.signIn(KARIM);
  await terrace.openPage('Caisse');
  await terrace.write('Fond de caisse', '200');
  // The terrace has a drawer of its own with 200 in it, counted apart from the dining room's.
  await terrace.press('Ouvrir la caisse');
  await terrace.openPage('Salle');
  await openPage('Salle');
  // From here on the two tills have only each other.
  await cloud.close();
});

it('Salma seats two tables and sends their courses', async () => {
  await signIn(SALMA);
  await seat(counter, '1', '4');
  await order(
    counter,
    'Zaalouk',
    'Zaalouk',
    'Tajine de poulet',
    'Tajine de poulet',
    'Tajine de poulet',
    'Cornes de gazelle',
  );
  // Nothing has gone to the kitchen yet, so the till refuses to take money for the table.
  await touch('Encaisser');
  await shows("Envoyez d'abord la commande en cuisine, puis encaissez.");
  await press('Retour à la salle');
  await touch('Table 1, Ouverte');
  // An impatient double tap must send once. The second slip is expected to be table 2's, so a
  // repeated one would be noticed.
  await button('Envoyer').dblclick();
  // 2 × 35 + 3 × 85,50 + 30 = 356,50. The starters are being made while the other courses wait to
  // be called.
  await button('Table 1, Suite à envoyer, 4 places, 356,50 MAD').waitFor();

  await seat(counter, '2', '2');
  await order(counter, 'Cornes de gazelle');
  // A tap moves the dessert on to the next setting, which sends it at once. Table 2 therefore has
  // nothing left to call, and its label says so.
  await press('Suite : Dessert (toucher pour changer)');
  await button('Suite : Direct (toucher pour changer)').waitFor();
  await press('Envoyer');
  // The 4 places are the table's seats, not the two guests who sit there.
  await button('Table 2, En cuisine, 4 places, 30,00 MAD').waitFor();
  await kitchenReads(1, /TABLE 1.*2 x ZAALOUK.*SUIVRE.*3 x TAJINE.*1 x CORNES/);
  await kitchenReads(2, /TABLE 2.*1 x CORNES/);
  await floorShows(terrace, /^Table 1, Suite à envoyer, 4 places, 356,50 MAD/);
});

it('claims the main course alone, through a lost answer and a double tap', async () => {
  await table('1').click();
  await page.setViewportSize({ width: 820, height: 1180 });
  const bill = await button('Addition').boundingBox();
  // The course is called, but the screen does not learn of it and still offers the button. The
  // double tap that follows asks again for what has been done.
  await loseAnswer('fire', () => press('Réclamer : Plat'));
  await button('Réclamer : Plat').dblclick({ delay: 120 });
  await button('Réclamer à nouveau : Plat').waitFor();
  // The next course has a longer name, and moves no button of an upright tablet.
  expect(await button('Addition').boundingBox()).toEqual(bill);
  await page.setViewportSize({ width: 1280, height: 800 });
  // Courses 1 and 2 have gone out and the dessert is still held. The three requests may leave just
  // one slip, and the fourth place is checked in a later test.
  expect((await checksAt('1'))[0]).toMatchObject({ firedCourses: [1, 2], heldCourses: [3] });
  await kitchenReads(3, /RÉCLAME.*TABLE 1.*PLATS.*3 x TAJINE/);
});

it('shows two dishes of the check also on a till that is zoomed for weak eyes', async () => {
  // A screen of 1280 by 800 zoomed to 150 % leaves 853 by 533 for the page.
  await page.setViewportSize({ width: 853, height: 533 });
  const ticket = page.getByRole('region', { name: 'Ticket' });
  const lines = await ticket.getByRole('list').boundingBox();
  const secondDish = await ticket.getByText('Tajine de poulet').boundingBox();
  await page.setViewportSize({ width: 1280, height: 800 });
  // The dish must end above the lower edge of the list, so that it can be read without scrolling.
  expect(secondDish!.y + secondDish!.height).toBeLessThan(lines!.y + lines!.height);
});

it('says why a dish that was sent leaves the check', async () => {
  await page.getByRole('region', { name: 'Ticket' }).getByText('Cornes de gazelle').click();
  await press('Retirer');
  // A removal that the kitchen has not heard of blocks the bill until it is sent.
  expect(await button('Addition').isDisabled()).toBe(true);
  await press('Envoyer');
  // This reason needs words of its own, and they are printed for the kitchen.
  await press('Autre');
  await write('Précisez', 'Plus faim');
  await confirm('Envoyer');
  // 356,50 - 30 = 326,50. The dessert was the last course held back, so the table no longer has
  // one to send.
  await button('Table 1, En cuisine, 4 places, 326,50 MAD').waitFor();
  await kitchenReads(4, /- 1 x CORNES.*Plus faim/);
});

it('moves the check, transfers dishes once, merges and splits', async () => {
  await table('1').click();
  await operate('Déplacer vers une autre table');
  await touch('Table 3');
  await shows('Table 3 · 4 couv. · Salma Idrissi');

  await operate('Transférer des articles');
  await press('Plus de « Zaalouk »');
  await press("Choisir l'addition de destination");
  await loseAnswer('transfer', () => check('T1-002').click());
  // The transfer has been made but its answer was lost, so the same choice is made again. One
  // zaalouk may move, not two: 30 + 35 = 65 at table 2, 326,50 - 35 = 291,50 at table 3.
  await check('T1-002').click();
  await shows('Articles transférés vers la table 2');
  expect(await totals()).toEqual({ 2: ['65.00'], 3: ['291.50'] });

  await operate('Transférer des articles');
  await press('Plus de « Tajine de poulet »');
  await press("Choisir l'addition de destination");
  await loseAnswer('split', () => press('Table 1'));
  // After the lost answer for table 1 the waiter picks T4 instead. The tajine must stand there
  // alone, with no check left behind at table 1: 291,50 - 85,50 = 206.
  await press('Table T4');
  await shows('Articles transférés vers la table T4');
  expect(await totals()).toEqual({ 2: ['65.00'], 3: ['206.00'], T4: ['85.50'] });

  await operate('Fusionner avec une autre addition');
  await page.waitForTimeout(READING_MS);
  await check('T1-002').click();
  // One of the four guests went to T4 with the tajine. The other three join the two at table 2,
  // which makes five.
  await shows('Table 2 · 5 couv.');

  await operate("Séparer l'addition");
  await press('Plus de « Cornes de gazelle »');
  await press('Un couvert de plus');
  await press("Séparer l'addition");
  // The number shows that the repeated split above used up one number, T1-003. Two guests leave
  // with the dessert, three stay: 271 = 241 + 30.
  await shows('Nouvelle addition N° T1-004 sur la table 2');
  expect(await totals()).toEqual({ 2: ['241.00', '30.00'], T4: ['85.50'] });
  await press('Retour à la salle');
});

it('Karim seats a couple at the table that has come free, from the terrace', async () => {
  // The check of table 1 was moved away, and the terrace has to learn that from the other till.
  await floorShows(terrace, /^Table 1, Libre/);
  await seat(terrace, '1', '2');
  await order(terrace, 'Zaalouk', 'Tajine de poulet');
  await terrace.press('Envoyer');
  await kitchenReads(5, /T2-001.*1 x ZAALOUK.*SUIVRE.*1 x TAJINE/);
  await floorShows(counter, /^Table 1, Suite à envoyer, 4 places, 120,50 MAD/);
});

it("the owner offers a dish on the waiter's check, and shows the bill", async () => {
  await signIn(OWNER);
  await table('2').click();
  await check('T1-002').click();
  await operate('Offrir un article');
  await touch('2 × Tajine de poulet');
  await write("Motif de l'offert", 'Anniversaire');
  await loseAnswer('comp', () => press('Offrir'));
  // The first press was carried out, its answer lost. Pressing again must not give away the second
  // tajine: 241 - 85,50 = 155,50.
  await press('Offrir');
  await shows('Offert · Anniversaire');
  await operate('Offrir un article');
  await write("Motif de l'offert", 'Attente');
  // No dish was touched, so the one the dialog starts with is offered, the zaalouk, and the answer
  // gets lost.
  await loseAnswer('comp', () => press('Offrir'));
  // The repeated request now names another dish. The till keeps to the first entry and says so,
  // and the tajine stays on the bill.
  await touch('1 × Tajine de poulet');
  await press('Offrir');
  await shows('Votre première saisie était déjà enregistrée');
  await operate('Annuler un article offert');
  // Takes the zaalouk back, so the total returns to 155,50 with one dish offered.
  await confirm(/Zaalouk/);
  await shows("« Zaalouk » n'est plus offert");

  await press('Addition');
  await shows('1 × Tajine de poulet (offert) 0,00');
  await shows('TOTAL 155,50 DH Par personne 51,83 DH');
  // A trial run checks that the button could be pressed without pressing it, so no bill is
  // printed.
  await button("Imprimer l'addition").click({ trial: true });
  await page.keyboard.press('Escape');
  await press('Retour à la salle');
});

it('the guests go out to pay: Karim takes their check over, but may not give away what another till offered', async () => {
  const { shows, press } = terrace;
  // A check is only handed over as it was last seen, and this one came to the same total two changes ago.
  const revisionsAt = async (till: TillScreen) =>
    (await checksAt('2', till)).map((one) => one.currentRevision);
  await eventually(() => revisionsAt(terrace)).toEqual(await revisionsAt(counter));
  // 155,50 and the 30 of the table's other check.
  await floorShows(terrace, /^Table 2, .*185,50 MAD/);
  await table('2', terrace).click();
  await takeOver(terrace, 'T1-002');
  await shows('Offert · Anniversaire');
  await press('Encaisser', '155,50');
  // Karim holds the check now, but as a cashier he may not settle one with a dish that was offered
  // elsewhere.
  await shows('Un article a été offert sur une autre caisse : un gérant doit encaisser.');
  await press('Retour à la salle');
});

it('the owner comes out, and three guests pay their parts, which make one sale', async () => {
  // These names hide the ones at the top for this test, so what follows happens on the terrace
  // unless `counter` is named.
  const { page, shows, button, press, touch, write, scan, ask } = terrace;
  await terrace.signIn(OWNER, counter.authenticatorCode(OWNER, 1));
  await table('2', terrace).click();
  await check('T1-002', terrace).click();
  await press('Encaisser', '155,50');
  await press("Diviser l'addition");
  // 155,50 does not divide by three. The last part takes the odd centime: 51,83 + 51,83 + 51,84.
  await shows('Part 1 51,83 Part 2 51,83 Part 3 51,84');
  await write('Montant reçu', '50');
  await press('Encaisser la part 1');
  await shows('Montant reçu insuffisant pour cette part.');
  await write('Montant reçu', '100');
  // The second click must not pay another part. The change is 100 - 51,83 = 48,17.
  await button('Encaisser la part 1').dblclick({ delay: 60 });
  await shows('Part 1 · Espèces · monnaie 48,17');

  await press('Carte (TPE)');
  await page.getByLabel('Référence du ticket TPE').focus();
  // A scanner types like a keyboard, here with the reference field in focus. The sale is later
  // expected to hold A17 alone and the same total, so the code may end up in neither.
  await scan('6111234500026');
  await write('Référence du ticket TPE', 'A17');
  await press('Encaisser la part 2');
  await press('Espèces');
  // The sale cannot be completed while a part is open.
  expect(await button('Valider le paiement').isDisabled()).toBe(true);
  await press('Encaisser la part 3');
  await press('Valider le paiement');
  await touch('Nouvelle vente');
  for (const till of [terrace, counter]) await floorShows(till, /^Table 2, En cuisine, 4 places, 30,00 MAD/);
  // The sale belongs to the till that took the money, though the check was opened on this one.
  expect(await counter.ask('/api/sales')).toEqual([]);
  const sales = await ask<{ saleId: string }[]>('/api/sales');
  expect(sales).toHaveLength(1);
  expect(await ask(`/api/sales/${sales[0]!.saleId}`)).toMatchObject({
    sale: {
      total: '155.50',
      cashTendered: '151.84',
      changeGiven: '48.17',
      tenders: [{ method: 'external_terminal', amount: '51.83', reference: 'A17' }, { method: 'cash' }],
    },
  });
});

it("the dining room takes over the couple's check, calls their main course, adds a dessert and is paid", async () => {
  await table('1').click();
  await takeOver(counter, 'T2-001');
  await press('Réclamer : Plat');
  // The terrace sent the order, but the main course can be called by whoever holds the check now.
  await kitchenReads(6, /RÉCLAME.*TABLE 1.*PLATS.*1 x TAJINE/);
  await order(counter, 'Cornes de gazelle');
  await press('Envoyer');
  await kitchenReads(7, /T2-001.*\+ 1 x CORNES/);

  // On the terrace the floor follows by itself, and the check can only be asked for.
  await terrace.button(/^Table 1, .*150,50 MAD/).click();
  // A check is held by one till at a time. The terrace can see it, but not open it.
  expect(await check('T2-001', terrace).isDisabled()).toBe(true);
  await terrace.shows('tenue par la caisse T1');
  await terrace.confirm('Fermer');

  await table('1').click();
  // 35 + 85,50 + 30 = 150,50, and 200 gives 49,50 back.
  await press('Encaisser', '150,50');
  await write('Montant reçu', '200');
  await press('Valider le paiement');
  await shows('Monnaie à rendre', '49,50');
  await touch('Nouvelle vente');
  await floorShows(terrace, /^Table 1, Libre/);
});

it('a check that went to a colleague is only read, where waiters keep to their own tables', async () => {
  await table('2').click();
  await press('Changer de serveur');
  await confirm('Propriétaire');
  await shows('Table 2 servie par Propriétaire');
  await press('Retour à la salle');
  await ask('/api/restaurant', { ownTablesOnly: true });
  await page.evaluate('sessionStorage.clear()');
  await signIn(SALMA);
  await table('2').click();
  await shows('Table servie par Propriétaire : lecture seule.');
  // Whoever does not serve the table can read its check but neither bill it, pay it nor change it.
  for (const name of ['Addition', MORE, /^Encaisser/]) expect(await button(name).isDisabled()).toBe(true);
});

it('the last two tables pay, and each drawer holds what was paid into it', async () => {
  await press('Retour à la salle');
  await signIn(OWNER);
  await table('2').click();
  await press('Encaisser', '30,00');
  await press('Carte (TPE)');
  await write('Référence du ticket TPE', 'A18');
  await press('Valider le paiement');
  await touch('Nouvelle vente');
  await openTab('Terrasse');
  await table('T4').click();
  await press('Encaisser', '85,50');
  await press('Valider le paiement');
  await touch('Nouvelle vente');
  // Read from the terrace, which has to know that the last checks of the other till are paid as
  // well.
  await eventually(() => totals(terrace)).toEqual({});

  // 500 + 150,50 + 85,50 in the dining room; 200 + 51,83 + 51,84 on the terrace.
  await closeDrawer(counter, '736,00');
  // The 100 of the first guest count for 51,83 here, because the change came out of the same
  // drawer.
  await closeDrawer(terrace, '303,67');
});

it('the two reports add up to what was eaten, and the kitchen has read everything once', async () => {
  // Three zaalouks (105), three of four tajines (256,50) and two desserts (60) make 421,50 = 266 + 155,50.
  const card = (amount: string) => [{ method: 'external_terminal', count: 1, amount }];
  // 150,50 + 85,50 + 30 = 266, one sale for each check paid in the dining room.
  expect(await ask('/api/reports/daily')).toMatchObject({
    saleCount: 3,
    total: '266.00',
    byMethod: card('30.00'),
  });
  expect(await terrace.ask('/api/reports/daily')).toMatchObject({
    saleCount: 1,
    total: '155.50',
    byMethod: card('51.83'),
  });
  for (const till of [counter, terrace]) {
    await till.openPage('Rapports café');
    await till.openTab('Restaurant');
  }
  // A check counts for whoever serves it, at whichever till it is paid. Eight guests came.
  await shows('Karim Alami 1 2 150,50');
  await shows('Salma Idrissi 1 1 85,50');
  await shows('Propriétaire 1 2 30,00');
  // The owner took the money, yet the three guests count for Salma, who served them.
  await terrace.shows('Salma Idrissi 1 3 155,50');
  await terrace.shows('Anniversaire');
  // Two orders, a call, a removal, Karim's order, a call and a dessert. Moving, transferring,
  // merging, splitting and offering printed nothing.
  expect(kitchen.tickets).toHaveLength(7);
});

it('late guests pay with their order, and their main course is called from the paid check', async () => {
  // The drawer was counted and closed, so a new session is needed before anyone can pay.
  await ask('/api/shift/open', { openingFloat: '0' });
  await page.reload();
  await openPage('Salle');
  await seat(counter, 'T4', '2');
  await order(counter, 'Zaalouk', 'Tajine de poulet');
  await press('Envoyer');
  await table('T4').click();
  await press('Encaisser', '120,50');
  await press('Valider le paiement');
  // Paying does not call the course that is held back. The till reminds the waiter, and the paid
  // order keeps the button for it.
  await shows('Payé, mais pas encore réclamé en cuisine : Plat');
  await touch('Nouvelle vente');

  await openPage('Caisse');
  await page.getByRole('button', { name: /^Commandes/ }).click();
  await openTab('Payées');
  await page
    .getByRole('listitem')
    .filter({ hasText: '120,50' })
    .getByRole('button', { name: 'Modifier' })
    .click();
  await press('Réclamer : Plat');
  // The eighth slip is the order itself, so the call is the ninth.
  await kitchenReads(9, /RÉCLAME.*TABLE T4.*PLATS.*1 x TAJINE/);
});

it('an order that is set aside for another table waits on its own, with its courses', async () => {
  await openPage('Salle');
  await openTab('Salle');
  await seat(counter, '1', '4');
  await order(counter, 'Tajine de poulet');
  // One tap takes the tajine from main course to dessert. That choice differs from its category's,
  // so finding it again below proves it was kept with the order.
  await press('Suite : Plat (toucher pour changer)');
  await press('Mettre en attente');
  await confirm('Mettre en attente');
  await shows('Ticket vide');
  await openPage('Salle');
  await touch('Table 1, Ouverte');
  await shows('Table 1 · 4 couv. · Propriétaire');
  await button('Suite : Dessert (toucher pour changer)').waitFor();
  await press('Envoyer');
  await kitchenReads(10, /TABLE 1.*1 x TAJINE/);
  // Once sent, the order is a check and must not remain among those set aside.
  expect(await ask('/api/drafts')).toEqual({ drafts: [] });
});

/**
 * Places count from 1. While a slip has not come out the value is undefined, which fails the
 * attempt and makes it try again.
 */
function kitchenReads(place: number, words: RegExp): Promise<void> {
  return eventually(() => paperOf(kitchen)[place - 1]).toMatch(words);
}

/** Left alone, the floor is read every ten seconds. Who has no patience opens it again. */
async function floorShows(till: TillScreen, words: RegExp): Promise<void> {
  await eventually(async () => {
    await till.page.reload();
    await table('1', till).waitFor();
    return till.button(words).count();
  }).toBe(1);
}

/** In the list of a table's checks. */
async function takeOver(till: TillScreen, number: string): Promise<void> {
  // Goes from the check up to what surrounds it, so that the button pressed is the one beside this
  // check and not another's.
  await check(number, till).locator('..').getByRole('button', { name: 'Reprendre ici' }).click();
  await till.shows(`Addition N° ${number} reprise sur cette caisse`);
}

/**
 * The same figure is typed as counted and looked for as expected, so it has to be what the till
 * worked out by itself.
 */
async function closeDrawer({ openPage, press, write, shows }: Counter, cash: string): Promise<void> {
  await openPage('Session de caisse');
  await press('Compter et clôturer');
  await write('Espèces comptées', cash);
  await press('Valider le comptage et clôturer');
  await shows('Attendues', cash);
  await shows('Aucun écart');
}

async function addTable(label: string, shape = 'Carrée'): Promise<void> {
  await press('Table');
  await write('Nom de la table', label);
  await press(shape);
  await press('Ajouter la table');
}

/**
 * The table must be free, as a taken one opens its check and does not ask for the number of
 * guests.
 */
async function seat(till: TillScreen, label: string, covers: string): Promise<void> {
  await table(label, till).click();
  await till.press(covers);
  await till.page.keyboard.press('Enter');
}

/**
 * A name given twice is tapped twice and makes two portions. Where several buttons carry the name,
 * the first on the page is meant.
 */
async function order({ page }: TillScreen, ...dishes: string[]): Promise<void> {
  for (const dish of dishes) await page.getByRole('button', { name: dish }).first().click();
}

async function operate(operation: string): Promise<void> {
  await press(MORE);
  await press(operation);
}

/** The till does what was asked of the check, and the screen never hears of it. */
async function loseAnswer(operation: string, action: () => Promise<void>): Promise<void> {
  await loseNextAnswer(`/api/restaurant/checks/*/${operation}`);
  await action();
  await page.locator('[role=dialog], section[aria-label=Ticket]').getByRole('alert').waitFor();
}

type Tables = { label: string; checks: { payable: string; currentRevision: number }[] }[];
const floorState = async (till: TillScreen = counter) =>
  (await till.ask<{ tables: Tables }>('/api/restaurant/state')).tables;

/**
 * The label has to exist on the floor; an unknown one throws here. A free table gives an empty
 * list.
 */
async function checksAt(label: string, till: TillScreen = counter) {
  return (await floorState(till)).find((one) => one.label === label)!.checks;
}

/** What each check comes to, by table. */
async function totals(till: TillScreen = counter) {
  const taken = (await floorState(till)).filter(({ checks }) => checks.length > 0);
  return Object.fromEntries(taken.map(({ label, checks }) => [label, checks.map(({ payable }) => payable)]));
}
