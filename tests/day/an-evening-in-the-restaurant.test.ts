import { startScriptedCloud } from '@kavru/tests/support/scripted-cloud';
import { afterAll, expect, it, vi } from 'vitest';
import { openChromium } from '../../tools/open-chromium.mjs';
import { setUpCounter } from './counter.ts';
import { runOneAfterAnother } from './one-after-another.ts';
import { tillScreen } from './till-screen.ts';

// From the empty dining room to a bill that three guests share, with impatient fingers and answers that get lost.

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });

const OWNER_PIN = '482915';
const SALMA_PIN = '1357';
const MENU = [
  ['Salades', 'Zaalouk', '35.00'],
  ['Tajines', 'Tajine de poulet', '85.50'],
  ['Douceurs', 'Cornes de gazelle', '30.00'],
] as const;
const MORE = "Plus d'actions sur l'addition";

const cloud = await startScriptedCloud();
const counter = await setUpCounter(cloud.url);
const browser = await openChromium();
afterAll(() => browser.close());
const page = await browser.newPage({
  viewport: { width: 1280, height: 800 },
  locale: 'fr-MA',
  hasTouch: true,
});
const { shows, press, touch, openPage, write, scan, ask } = tillScreen(page);
runOneAfterAnother(page, counter.log);

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const table = (label: string) => button(new RegExp(`^Table ${label},`));
const inDialog = (name: string | RegExp) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true });

let backupCodes: string[];

it('the owner draws the floor and gives each category its course', async () => {
  const tillUrl = await counter.activate(cloud.issueActivationCode(), OWNER_PIN);
  await page.goto(tillUrl);
  await signIn('Propriétaire', OWNER_PIN);
  ({ backupCodes } = await ask<{ backupCodes: string[] }>('/api/mfa/enroll', {}));
  await ask('/api/onboarding/dismiss', {});
  await ask('/api/cafe', { enabled: true });
  await ask('/api/restaurant', { enabled: true });
  await ask('/api/staff', { displayName: 'Salma Idrissi', pin: SALMA_PIN, role: 'cashier' });
  await ask('/api/shift/open', { openingFloat: '500' });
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
  await page.mouse.move(x + width / 4, y + width / 4);
  await page.mouse.down();
  await page.mouse.move(x + width * 3.3, y + width * 1.3, { steps: 5 });
  await page.mouse.up();
  await page.keyboard.press('ArrowRight');
  await press('Déplacer vers le bas');
  expect(await button('Terminer').isDisabled()).toBe(true);
  await addTable('2', 'Ronde');
  await addTable('3', 'Rectangulaire');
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
  await addTable('T4');
  await press('Supprimer la zone');
  await inDialog('Supprimer').click();
  await shows('Cette zone a encore des tables');
  await press('Annuler');
  await page.getByRole('tab', { name: 'Salle' }).click();
  for (const [place, course] of ['Entrée', 'Plat', 'Dessert'].entries()) {
    const choice = page.getByRole('group', { name: MENU[place]![0] });
    await choice.getByRole('button', { name: course }).click();
    await choice.getByRole('button', { name: course, pressed: true }).waitFor();
  }
  await press('Terminer');
});

it('a waiter seats two tables and sends their courses', async () => {
  await signIn('Salma Idrissi', SALMA_PIN);
  await page.reload();
  await seat('1', '4');
  await order(
    'Zaalouk',
    'Zaalouk',
    'Tajine de poulet',
    'Tajine de poulet',
    'Tajine de poulet',
    'Cornes de gazelle',
  );
  await touch('Encaisser');
  await shows("Envoyez d'abord la commande en cuisine, puis encaissez.");
  await press('Retour à la salle');
  await touch('Table 1, Ouverte');
  await button('Envoyer').dblclick();
  await button('Table 1, Suite à envoyer, 4 places, 356,50 MAD').waitFor();

  await seat('2', '2');
  await order('Cornes de gazelle');
  await press('Suite : Dessert (toucher pour changer)');
  await button('Suite : Direct (toucher pour changer)').waitFor();
  await press('Envoyer');
  await button('Table 2, En cuisine, 4 places, 30,00 MAD').waitFor();
});

it('claims the main course alone, through a lost answer and a double tap', async () => {
  await table('1').click();
  await loseAnswer('fire', () => press('Réclamer : Plat'));
  await button('Réclamer : Plat').dblclick({ delay: 120 });
  await button('Réclamer à nouveau : Plat').waitFor();
  expect((await checksAt('1'))[0]).toMatchObject({ firedCourses: [1, 2], heldCourses: [3] });
});

it('says why a dish that was sent leaves the check', async () => {
  await page.getByRole('region', { name: 'Ticket' }).getByText('Cornes de gazelle').click();
  await press('Retirer');
  expect(await button('Addition').isDisabled()).toBe(true);
  await press('Envoyer');
  await press('Autre');
  await write('Précisez', 'Plus faim');
  await inDialog('Envoyer').click();
  await button('Table 1, En cuisine, 4 places, 326,50 MAD').waitFor();
});

it('moves the check, transfers dishes once, merges and splits', async () => {
  await table('1').click();
  await operate('Déplacer vers une autre table');
  await touch('Table 3');
  await shows('Table 3 · 4 couv. · Salma Idrissi');

  await operate('Transférer des articles');
  await press('Plus de « Zaalouk »');
  await press("Choisir l'addition de destination");
  await loseAnswer('transfer', () => touch('Table 2 · N° 2'));
  await touch('Table 2 · N° 2');
  await shows('Articles transférés vers la table 2');
  expect(await totals()).toEqual({ 2: ['65.00'], 3: ['291.50'] });

  await operate('Transférer des articles');
  await press('Plus de « Tajine de poulet »');
  await press("Choisir l'addition de destination");
  await loseAnswer('split', () => press('Table 1'));
  await press('Table T4');
  await shows('Articles transférés vers la table T4');
  expect(await totals()).toEqual({ 2: ['65.00'], 3: ['206.00'], T4: ['85.50'] });

  await operate('Fusionner avec une autre addition');
  await touch('Table 2 · N° 2');
  await shows('Table 2 · 5 couv.');

  await operate("Séparer l'addition");
  await press('Plus de « Cornes de gazelle »');
  await press('Un couvert de plus');
  await press("Séparer l'addition");
  await shows('Nouvelle addition N° 4 sur la table 2');
  expect(await totals()).toEqual({ 2: ['241.00', '30.00'], T4: ['85.50'] });
  await press('Retour à la salle');
});

it("the owner offers a dish on the waiter's check, and shows the bill", async () => {
  await signIn('Propriétaire', OWNER_PIN, backupCodes[0]);
  await page.reload();
  await table('2').click();
  await touch('N° 2');
  await operate('Offrir un article');
  await touch('2 × Tajine de poulet');
  await write("Motif de l'offert", 'Anniversaire');
  await loseAnswer('comp', () => press('Offrir'));
  await press('Offrir');
  await shows('Offert · Anniversaire');
  await operate('Offrir un article');
  await write("Motif de l'offert", 'Attente');
  await loseAnswer('comp', () => press('Offrir'));
  await touch('1 × Tajine de poulet');
  await press('Offrir');
  await shows('La demande précédente était déjà enregistrée');
  await operate('Annuler un article offert');
  await inDialog(/Zaalouk/).click();
  await shows("« Zaalouk » n'est plus offert");

  await press('Addition');
  await shows('1 × Tajine de poulet (offert) 0,00');
  await shows('TOTAL 155,50 DH Par personne 51,83 DH');
  await button("Imprimer l'addition").click({ trial: true });
  await page.keyboard.press('Escape');
});

it('three guests pay their parts, which make one sale', async () => {
  await touch('Encaisser');
  await press("Diviser l'addition");
  await shows('Part 1 51,83 Part 2 51,83 Part 3 51,84');
  await write('Montant reçu', '50');
  await press('Encaisser la part 1');
  await shows('Montant reçu insuffisant pour cette part.');
  await write('Montant reçu', '100');
  await button('Encaisser la part 1').dblclick({ delay: 60 });
  await shows('Part 1 · Espèces · monnaie 48,17');

  await press('Carte (TPE)');
  await page.getByLabel('Référence du ticket TPE').focus();
  await scan('6111234500026');
  await write('Référence du ticket TPE', 'A17');
  await press('Encaisser la part 2');
  await press('Espèces');
  expect(await button('Valider le paiement').isDisabled()).toBe(true);
  await press('Encaisser la part 3');
  await press('Valider le paiement');
  await touch('Nouvelle vente');
  await button('Table 2, En cuisine, 4 places, 30,00 MAD').waitFor();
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

it('a check that went to a colleague is only read, where waiters keep to their own tables', async () => {
  await table('2').click();
  await press('Changer de serveur');
  await inDialog('Propriétaire').click();
  await shows('Table 2 servie par Propriétaire');
  await press('Retour à la salle');
  await ask('/api/restaurant', { ownTablesOnly: true });
  await page.evaluate('sessionStorage.clear()');
  await signIn('Salma Idrissi', SALMA_PIN);
  await page.reload();
  await table('2').click();
  await shows('Table servie par Propriétaire : lecture seule.');
  for (const name of ['Addition', MORE, /^Encaisser/]) expect(await button(name).isDisabled()).toBe(true);
});

async function signIn(name: string, pin: string, totpCode?: string): Promise<void> {
  const { staff } = await ask<{ staff: { staffId: string; displayName: string }[] }>('/api/device');
  const { staffId } = staff.find(({ displayName }) => displayName === name)!;
  await ask('/api/login', { staffId, pin, totpCode });
}

async function addTable(label: string, shape = 'Carrée'): Promise<void> {
  await press('Table');
  await write('Nom de la table', label);
  await press(shape);
  await press('Ajouter la table');
}

async function seat(label: string, covers: string): Promise<void> {
  await table(label).click();
  await press(covers);
  await press('Ouvrir la table');
}

async function order(...dishes: string[]): Promise<void> {
  for (const dish of dishes) await page.getByRole('button', { name: dish }).first().click();
}

async function operate(operation: string): Promise<void> {
  await press(MORE);
  await press(operation);
}

/** The till does what was asked of the check, and the screen never hears of it. */
async function loseAnswer(operation: string, action: () => Promise<void>): Promise<void> {
  await page.route(
    `**/api/restaurant/checks/*/${operation}`,
    (route) => route.fetch().then(() => route.abort()),
    { times: 1 },
  );
  await action();
  await page.locator('[role=dialog], section[aria-label=Ticket]').getByRole('alert').waitFor();
}

type Tables = { label: string; checks: { payable: string }[] }[];
const floorState = async () => (await ask<{ tables: Tables }>('/api/restaurant/state')).tables;

async function checksAt(label: string) {
  return (await floorState()).find((one) => one.label === label)!.checks;
}

/** What each check comes to, by table. */
async function totals() {
  const taken = (await floorState()).filter(({ checks }) => checks.length > 0);
  return Object.fromEntries(taken.map(({ label, checks }) => [label, checks.map(({ payable }) => payable)]));
}
