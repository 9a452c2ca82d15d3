import { readFileSync } from 'node:fs';
import { beforeAll, expect, it } from 'vitest';
import { setUpCounter } from './counter.ts';
import { PATIENCE_MS } from './till-screen.ts';

// A café's manager sets up the menu and what it is made of, and finds out where the milk went. Each step builds on
// the one before it.

const counter = await setUpCounter();
const { page, shows, loseNextAnswer, openTab, press, touch, openPage, openRow, write, choose, tick, ask } =
  counter;

const closeDrawer = () => page.keyboard.press('Escape');

async function stockOf(name: string): Promise<string | undefined> {
  const ingredients = await ask<{ nameFr: string; onHand: string }[]>('/api/cafe/ingredients');
  return ingredients.find(({ nameFr }) => nameFr === name)?.onHand;
}

beforeAll(async () => {
  await counter.openShop({ openingFloat: null });
  await ask('/api/cafe', { enabled: true });
  await ask('/api/tax-categories', { name: 'Café 10', ratePercent: '10' });
  for (const [sku, nameFr, unitPrice] of [
    ['LATTE', 'Café au lait', '22'],
    ['CROISSANT', 'Croissant', '6'],
  ]) {
    await ask('/api/products', { sku, nameFr, unitPrice, unit: 'piece', taxCategoryName: 'Café 10' });
  }
  await page.reload();
});

it('makes an option group and a formule, and offers the group with a product', async () => {
  await openPage('Catalogue');
  await press('Options');
  await press("Nouveau groupe d'options");
  await write('Nom du groupe (français)', 'Envies');
  await write('Choix maximum', '2');
  await write("Nom de l'option 1 (français)", 'Avoine');
  await write("Supplément de l'option 1", '3,5');
  await press('Ajouter une option');
  await press('Enregistrer le groupe');
  await shows('Chaque option doit avoir un nom.');
  await write("Nom de l'option 2 (français)", 'Double');
  await tick('Option 2 par défaut');
  await press('Enregistrer le groupe');
  await shows("Optionnel · jusqu'à 2 Avoine +3,50, Double");
  await closeDrawer();

  await press('Formules');
  await press('Nouvelle formule');
  await write('Nom de la formule (français)', 'Petit-déj');
  await write('Prix de la formule TTC', '25');
  for (const [n, step, search, product] of [
    [1, 'Boisson', 'latte', 'Café au lait'],
    [2, 'Viennoiserie', 'crois', 'Croissant'],
  ] as const) {
    if (n > 1) await press('Ajouter une étape');
    await write(`Nom de l'étape ${n} (français)`, step);
    await write(`Ajouter un produit à l'étape ${n}`, search);
    await page.keyboard.press('Enter');
    await press(product);
  }
  await press('Enregistrer la formule');
  await shows('Petit-déj 25,00 Boisson · Viennoiserie Active');
  await closeDrawer();

  await openRow('Café au lait');
  await choose("Groupe d'options à ajouter", 'Envies');
  await press('Lier');
  await press('Enregistrer les réglages café');
  await shows('Réglages café enregistrés.');
  await closeDrawer();
});

it('creates ingredients from the starter list and by hand', async () => {
  await openPage('Recettes et coûts');
  await openTab('Ingrédients');
  for (const [name, stock, price] of [
    ['Café en grains', '2', '200'],
    ['Lait', '10', '12,345'],
    ['Sucre', '5', '8'],
  ] as const) {
    await page.getByRole('checkbox', { name }).check();
    await write(`Stock actuel de « ${name} »`, stock);
    await write(`Prix du format de « ${name} »`, price);
  }
  await touch('Créer les ingrédients cochés (3)');
  await shows('2 × Sac 1 kg 200,0000');
  await shows('Prix du format invalide');
  await write('Prix du format de « Lait »', '12');
  await touch('Créer les ingrédients cochés (2)');
  await shows('10 × Bouteille 1 L');

  for (const [name, price] of [
    ["Boisson d'avoine", '30'],
    ['Sirop', ''],
  ] as const) {
    await press('Nouvel ingrédient');
    await write('Nom (français)', name);
    await tick('Millilitres');
    await write('Prix par L', price);
    await press("Créer l'ingrédient");
    await shows(`${name} ING-`);
  }

  await openRow('Sucre');
  await choose('Saisi en', 'Paquet 1 kg');
  await write('Alerte sous', '2');
  await press('Enregistrer les seuils');
  await shows('Seuils enregistrés.');
  await page.getByLabel('Aussi vendu à la caisse').click();
  await shows("donnez-lui d'abord un prix de vente");
  expect(await page.getByLabel('Aussi vendu à la caisse').isChecked()).toBe(false);
  await closeDrawer();
  await shows('2000 g Paquet 1 kg');

  await openRow("Boisson d'avoine");
  await press('Ajouter un format');
  await write('Nom du format 1 (français)', 'Brique');
  await write('Contenu du format 1', '750');
  await press('Enregistrer les formats');
  await page.getByRole('combobox', { name: "Format d'achat" }).selectOption({ label: 'Brique' });
  await write('Nombre de « Brique »', '4');
  await write('Prix par « Brique »', '24');
  await press('Enregistrer le stock de départ');
  await shows('En stock 4 × Brique Coût 32,0000');
  await closeDrawer();
});

it('writes a recipe with option effects, whose cost the engine confirms', async () => {
  await openTab('Marges');
  await openRow('Café au lait');
  for (const [n, ingredient, quantity] of [
    [1, 'Café en grains', '7'],
    [2, 'Lait', '150'],
  ] as const) {
    await press('Ajouter un ingrédient');
    await choose(`Ingrédient de la ligne ${n}`, ingredient);
    await write(`Quantité de la ligne ${n}`, quantity);
  }
  await choose('Effet de Double pour ce produit', 'Remplacer pour ce produit');
  await press('Ajouter un effet');
  await choose("Type de l'effet 1", 'Multiplie');
  await choose('Ingrédient visé (effet 1)', 'Café en grains');
  await write('Facteur (effet 1)', '2');
  await choose('Effet de Avoine pour ce produit', 'Aucun effet pour ce produit');
  await shows('Prix HT 20,00 Coût 4,60 Marge 15,40 Marge % 77,0 %');
  await press('Enregistrer la recette');
  await shows('LATTE 20,00 4,60 15,40 77,0 %');
});

it('saves the recipe again after one of its options has left the menu', async () => {
  await openPage('Catalogue');
  await press('Options');
  await openRow('Envies');
  await page.getByRole('button', { name: 'Effet par défaut' }).first().click();
  await press('Ajouter un effet');
  await choose('Ingrédient visé (effet 1)', 'Lait');
  await choose('Ingrédient de remplacement (effet 1)', "Boisson d'avoine");
  await page.getByLabel('Quantité facultative (effet 1)').press('Enter');
  await press("Enregistrer l'effet");
  await shows('Effet par défaut enregistré.');
  await page.getByLabel('Option 2 active').uncheck();
  await press('Enregistrer le groupe');
  await shows('Avoine +3,50 Actif');
  await closeDrawer();

  await openRow('Café au lait');
  await press('Modifier la recette');
  await shows("Par défaut : remplace Lait par Boisson d'avoine");
  await write('Quantité de la ligne 2', '200');
  await press('Enregistrer la recette');
  await shows('Coût 3,80 Marge 16,20 Marge % 81,0 % Modifier la recette');
  await closeDrawer();
});

it('starts again from what a colleague has saved meanwhile', async () => {
  await openRow('Café au lait');
  await press('Modifier la recette');
  await write('Quantité de la ligne 1', '9');
  const [{ productId }] = await ask<[{ productId: string }]>('/api/cafe/recipes');
  const path = `/api/cafe/recipes/${productId}`;
  const { version, lines } = await ask<{ version: number; lines: object[] }>(path);
  await ask(path, { requestId: crypto.randomUUID(), baseVersion: version, lines });
  await press('Enregistrer la recette');
  await shows('La recette a été modifiée entre-temps');
  await expect
    .poll(() => page.getByLabel('Quantité de la ligne 1').inputValue(), { timeout: PATIENCE_MS })
    .toBe('7');
  await closeDrawer();
  await closeDrawer();
});

it('gives a preparation its formula and produces it once, although the answer gets lost', async () => {
  await openPage('Recettes et coûts');
  await openTab('Préparations');
  await press('Nouvelle préparation');
  await page.getByRole('combobox', { name: 'Préparation' }).selectOption({ label: 'Sirop' });
  await write("Rendement d'une fournée", '1000');
  await write('Se conserve', '10');
  await choose('Ingrédient 1', 'Sucre');
  await write('Quantité (g)', '600');
  await shows("Coût estimé d'une fournée 4,80");
  await press('Enregistrer la préparation');

  await page.getByRole('row').getByRole('button', { name: 'Produire' }).click();
  await write('Nombre de fournées', '1,5');
  await write('Quantité obtenue', '1000');
  await shows('Perte 500 ml (33,3 %)');
  await tick('Je confirme.');
  await loseNextAnswer('/api/cafe/productions');
  await press('Enregistrer la production');
  await page.getByRole('alert').waitFor();
  await press('Enregistrer la production');
  await shows('Production PR-000001 enregistrée.');
  expect([await stockOf('Sirop'), await stockOf('Sucre')]).toEqual(['1.000', '4.100']);
});

async function count(bottles: string, loose: string): Promise<void> {
  await openTab('Inventaire');
  await write('Compté en « Bouteille 1 L » — Lait', bottles);
  await write('Compté en ml — Lait', loose);
  await page.reload();
  await press("Valider l'inventaire");
  await press('Confirmer');
  await shows('Inventaire enregistré.');
}

it('books a loss between two counts, and reads what is missing besides', async () => {
  await count('10', '');

  await openTab('Pertes');
  await press('Ajouter une ligne');
  await choose('Article de la ligne 1', 'Café au lait');
  await write('Quantité de la ligne 1', '2');
  await loseNextAnswer('/api/cafe/waste');
  await press('Enregistrer la perte');
  await page.getByRole('alert').waitFor();
  await write('Quantité de la ligne 1', '3');
  await press('Enregistrer la perte');
  await shows('Renvoyez celle-ci seulement');
  await shows('2 × Café au lait');
  expect(await stockOf('Lait')).toBe('9.600');

  await count('9', '350');
  await openTab('Écarts');
  await shows('Lait 10000 ml 0 ml 0 ml');
  await shows('-250 ml');
  const [file] = await Promise.all([page.waitForEvent('download'), press('Exporter CSV')]);
  const { businessDate } = await ask<{ businessDate: string }>('/api/me');
  expect(file.suggestedFilename()).toBe(`ecarts-${businessDate}.csv`);
  expect(readFileSync(await file.path(), 'utf8')).toMatch(
    /Lait,ml,10000,0,0,.*400,0,'-250,,'-3.00,9350,\r\n/,
  );
});

it('declares a loss at the counter', async () => {
  await ask('/api/shift/open', { openingFloat: '500' });
  await openPage('Caisse');
  await page.reload();
  await page.getByRole('button', { name: /perte/i }).click();
  await press('Ajouter une ligne');
  await choose('Article de la ligne 1', 'Lait');
  await write('Quantité de la ligne 1', '350');
  await page.getByRole('button', { name: 'Enregistrer la perte' }).dblclick();
  await shows('Perte enregistrée.');
  expect(await stockOf('Lait')).toBe('9.000');
});
