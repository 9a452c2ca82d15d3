/*
 * Takes one owner from the setup wizard to daily office work, on a single till and page with a
 * scripted cloud behind them. The tests build on each other and have to run in this order: the
 * customers imported in one are exported in a later one, and the journal is searched for the
 * opening done in the wizard. Steps go through the page, while `ask` calls the engine directly to
 * prepare a state or to check what was really stored. `cloud.next` lines up the answers the cloud
 * will give on a route, refusals included.
 */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { refusal, startScriptedCloud } from '../support/cloud/scripted-cloud.ts';
import { OWNER, setUpCounter } from './counter.ts';
import { runOneAfterAnother } from './one-after-another.ts';

// An owner's first hour, in the browser and against the engine: the wizard, the old credit book, the office's pages.

const WORKBOOK = fileURLToPath(new URL('../support/customers-from-a-spreadsheet.xlsx', import.meta.url));

const cloud = await startScriptedCloud();
const counter = await setUpCounter(cloud);
const { page, shows, loseNextAnswer, button, press, touch, openPage, write, choose, tick, ask } = counter;
runOneAfterAnother();

it('the wizard meets a new owner, and leads through to an open till', async () => {
  await counter.activate({ wizard: true });
  await counter.signIn(OWNER);

  await write('Adresse', '12 rue du Port, Safi');
  await write('ICE', '001234567000089');
  await press('Enregistrer et continuer');
  await write('Nouveau taux : nom', 'Réduit');
  // 13 % has to be refused with an alert. The second try, "7,", has a comma with nothing after it
  // and must still be read as 7 %.
  await write('Taux (%)', '13');
  await press('Ajouter');
  await page.getByRole('alert').waitFor();
  await write('Taux (%)', '7,');
  await press('Ajouter');
  await shows('Réduit 7 %');
  await press('Les taux sont corrects');
  // The letter in the PIN must not keep the cashier from being added.
  await write('Code PIN', '13a57');
  await write('Nom', 'Salma');
  // The double click must create one cashier only: two staff are expected, the owner and Salma.
  await button('Ajouter').dblclick();
  await shows('Salma Caissier');
  expect(await ask('/api/staff')).toHaveLength(2);
  await press('Continuer');
  await shows('3 produit(s) dans le catalogue.');
  // The second click, 40 ms later, must not skip the printer step as well, so that step is
  // expected to be still there.
  await button('Passer cette étape').dblclick({ delay: 40 });
  await shows('Aucune imprimante ticket réglée');
  await press('Continuer');
  await write('Fond de caisse', '500,5');
  await press('Ouvrir la caisse');
  await press('Sauvegarder maintenant');
  await shows('Votre caisse est prête');
  const { steps } = await ask<{ steps: { id: string; status: string }[] }>('/api/onboarding');
  // The skipped catalogue is the only step left undone; `toMatchObject` also compares the length
  // of the array, so a second open step would fail.
  expect(steps.filter(({ status }) => status !== 'done')).toMatchObject([{ id: 'catalogue' }]);
  expect(await ask('/api/me')).toMatchObject({ shift: { openingFloat: '500.50' } });
});

it('the first day ticks itself, and the dashboard shows the first sale', async () => {
  await openPage('Tableau de bord');
  await shows("Pas encore de vente aujourd'hui");
  await press('Continuer');
  await shows('À compléter : Identifiant fiscal (IF), Registre de commerce (RC).');
  await press("Je n'imprime pas");
  await shows('1 étape(s) sur 6');

  const { products } = await ask<{ products: { sku: string; productId: string }[] }>('/api/catalogue');
  // Sold straight through the engine, in a quantity large enough to take the stock of PAIN below
  // zero, which the dashboard must then report. The dashboard is opened again afterwards to pick
  // up the sale.
  await ask('/api/checkout', {
    checkoutId: crypto.randomUUID(),
    lines: [{ productId: products.find(({ sku }) => sku === 'PAIN')?.productId, quantity: '1000' }],
    tenders: [{ method: 'cash', amount: '5000' }],
  });
  await openPage('Tableau de bord');
  await shows('2 étape(s) sur 6');
  await shows('Ventes 1 Net après retours');
  await shows('PAIN Stock négatif');
});

it('the owner gets a code for the online dashboard, which a refusal does not take away', async () => {
  // 590 seconds are 9 min 50 s, which the page must round down to "9 min".
  const expiresAt = new Date(Date.now() + 590_000).toISOString();
  // The answers are given in order: the first request gets the code, the second is refused, and
  // the first code has to stay on the screen.
  cloud.next(
    'POST /v1/owner/link-codes',
    { body: { code: 'ABCD2345', expiresAt } },
    refusal(429, 'slow_down'),
  );
  cloud.next('POST /v1/owner/recovery-codes', refusal(404, 'not_found'), {
    body: { code: 'WXYZ6789', expiresAt },
  });
  const authenticator = page.getByLabel("Code de votre application d'authentification");
  // Spaces and eight digits: the request must go out all the same, or the scripted code would not
  // appear.
  await authenticator.fill('123 456 78');
  await press('Activer le tableau de bord en ligne');
  await shows('ABCD 2345 Valable encore 9 min');
  await authenticator.fill('654321');
  await press('Nouveau code');
  await shows('Trop de codes demandés.');
  await shows('ABCD 2345');

  await press('Accès perdu au tableau de bord en ligne ?');
  await write('e-mail du compte', 'awa@exemple.ma');
  // The first round meets the 404 and the second gets the code, so the same form must be usable
  // again after a refusal. `last()` picks the field of the recovery form, which comes after the
  // one filled above.
  for (const answer of ['Aucun compte du tableau de bord', 'WXYZ 6789']) {
    await authenticator.last().fill('111222');
    await press('Obtenir un code de récupération');
    await shows(answer);
  }
});

it('a workbook of customers is taken over as the form shows it, once', async () => {
  await openPage('Migration de données');
  await shows('Stock initial');
  await touch('Clients et soldes du carnet');
  await page.getByLabel('Fichier CSV ou Excel').setInputFiles(WORKBOOK);
  await tick('Les clients ont accepté');
  await press('Analyser le fichier (essai à blanc)');
  await shows('Solde net repris 1 210,80');

  // Changing a column must redo the preview; the credit limit 2000.00 disappearing from the table
  // is the sign that it did.
  await choose('Plafond de crédit', '— non importé —');
  await page.getByRole('cell', { name: '2000.00' }).waitFor({ state: 'detached' });
  // The name is required: without it the preview shows a dash and the import cannot be confirmed.
  await choose('Nom *', '— non importé —');
  await shows('— Nom');
  expect(await button('Valider la migration').isDisabled()).toBe(true);
  await choose('Nom *', 'Nom');
  // Withdrawing the consent makes the analysis out of date, so the confirm button goes away until
  // the file is analysed again.
  await page.getByLabel('Les clients ont accepté').uncheck();
  expect(await button('Valider la migration').count()).toBe(0);
  await press('Analyser le fichier (essai à blanc)');
  await shows('Téléphones non importés (sans consentement) 1');
  expect(await page.getByLabel('Plafond de crédit').inputValue()).toBe('');

  await press('Valider la migration');
  // Set up once the dialog is open, so that it is the posting whose answer is lost. The second
  // "Valider" repeats a request the engine may already have carried out, and there must still be
  // three customers, not six.
  await loseNextAnswer('/post');
  await press('Valider');
  await page.getByRole('dialog').getByRole('alert').waitFor();
  await press('Valider');
  await shows('Migration validée : 3 ligne(s) enregistrée(s).');
  const customers = await ask<object[]>('/api/customers');
  expect(customers).toHaveLength(3);
  // The phone is null because consent was withdrawn before the last analysis; the balance is
  // imported regardless.
  expect(customers).toContainEqual(
    expect.objectContaining({ displayName: 'Aïcha Benali', phone: null, balance: '1250.50' }),
  );
});

it('past sales come in from an old CSV file, and go out again', async () => {
  // Starts from the migration page as the previous test left it.
  await press('Changer de type');
  await touch('Ventes passées (historique)');
  // Latin-1 bytes, semicolons, decimal commas and a day-first date, as older spreadsheets write
  // them. Two teas at 12,00 make the 24,00 expected below.
  const buffer = Buffer.from(
    'Date;Ticket;Produit;Qté;PU TTC;TVA;Paiement\n15/03/2023;7;Thé;2;12,00;20;espèces\n',
    'latin1',
  );
  await page
    .getByLabel('Fichier CSV ou Excel')
    .setInputFiles({ name: 'ventes.csv', mimeType: 'text/csv', buffer });
  await press('Analyser le fichier (essai à blanc)');
  await shows('Total TTC 24,00');
  await press('Valider la migration');
  await press('Valider');
  await button("Supprimer l'import").waitFor();
  await press("Supprimer l'import");
  // The page and its dialog both have a button of this name, so the search is limited to the
  // dialog.
  await page.getByRole('dialog').getByRole('button', { name: "Supprimer l'import" }).click();
  await shows('Import supprimé Fichier');
});

// Each row holds the kind of import, the file's text and the figures expected from the dry run: 10
// pieces at 0,90 are worth 9,00.
it.each([
  ['Stock initial', 'sku;quantite;cout\nPAIN;10;0,90', 'Quantité (piece) 10 Valeur au coût 9,00'],
  ['Fournisseurs et soldes à payer', 'Fournisseur;Solde\nMinoterie;300', 'Dû aux fournisseurs 300,00'],
])('a draft of "%s" is read, and abandoned', async (kind, text, figures) => {
  await press('Changer de type');
  await touch(kind);
  await page
    .getByLabel('Fichier CSV ou Excel')
    .setInputFiles({ name: 'livre.csv', mimeType: 'text/csv', buffer: Buffer.from(text) });
  await press('Analyser le fichier (essai à blanc)');
  await shows(figures);
  await press('Abandonner ce brouillon');
  await button('Valider la migration').waitFor({ state: 'detached' });
  await shows('Abandonnée');
});

it('an export is downloaded, a diagnostic sent, and the retention policy kept', async () => {
  // Set before the page is opened, and never touched in the form. Saving the years further down
  // must not switch it off, even though one policy request of the page is answered with an error.
  await ask('/api/privacy/policy', { autoAnonymizeInactive: true });
  await page.route('**/privacy/policy', (route) => route.fulfill({ status: 500 }), { times: 1 });
  await openPage('Données et exports');
  await choose('Séparateur (CSV)', 'Virgule (,)');
  // The wait for the download starts before the click; started afterwards, it could miss the
  // event.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    openPage('Télécharger — Clients et soldes'),
  ]);
  // The comma proves the chosen separator, and the row is the customer imported earlier from the
  // workbook.
  expect(readFileSync(await download.path(), 'utf8')).toMatch(/Aïcha Benali,.*1250\.50/);

  // The first sending fails and the second succeeds without ticking the box again. Of the
  // identifier b1c2d3e4f5 the page shows the first eight characters.
  cloud.next('POST /v1/support/bundles', refusal(500, 'internal'), {
    body: { bundleId: 'b1c2d3e4f5', expiresAt: '2030-02-01T00:00:00.000Z' },
  });
  await press('Préparer un diagnostic');
  expect(await button('Envoyer au support').isDisabled()).toBe(true);
  await tick("J'ai lu ce contenu");
  await press('Envoyer au support');
  await page.getByRole('alert').waitFor();
  await press('Envoyer au support');
  await shows('support : b1c2d3e4.');

  // Only whole years are accepted: 2.5 is refused, while " 5 " is stored as 5 without its spaces.
  await write('Client inactif après', '2.5');
  await press('Enregistrer');
  await shows("Durée d'inactivité invalide");
  await write('Client inactif après', ' 5 ');
  await press('Enregistrer');
  await shows('Politique de conservation enregistrée.');
  expect(await ask('/api/privacy/policy')).toMatchObject({
    inactiveCustomerYears: 5,
    autoAnonymizeInactive: true,
  });
  await press('Lancer la revue maintenant');
  await shows('Revue terminée : 0 signalement(s)');
});

it('the journal tells who did it, and the health page starts the wizard anew', async () => {
  await openPage("Journal d'audit");
  await shows('Durées de conservation modifiées');
  // The filter must ignore case and outer spaces. Two rows are expected: the heading, matched by
  // any text, and the single opening of the till.
  await write('Filtrer', ' OUVERTURE ');
  expect(await page.getByRole('row').allInnerTexts()).toEqual([
    expect.any(String),
    expect.stringContaining('Ouverture de caisse'),
  ]);

  await openPage('État du poste');
  await shows('Sauvegardes conservées 1');
  await press('Assistant de démarrage');
  await shows('0 étape(s) sur 7');
  await press("Quitter l'assistant");
  await page.waitForURL(/#\/$/);
});
