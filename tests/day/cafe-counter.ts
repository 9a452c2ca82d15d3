import { printedLines } from '@kavru/tests/support/printed-text';
import type { ReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { freePort } from '../support/free-port.ts';
import { switchOnScreen } from './browser.ts';
import type { TillScreen } from './till-screen.ts';

export const PAIRING_CODE = /^[A-Z2-9]{4}-[A-Z2-9]{4}$/;

/**
 * Makes a café of a new shop. Coffee (10) comes small unless asked large (4 more) and takes up to three extra shots
 * (2 each). Tea (8) must be told its sugar. The breakfast (25) is coffee or juice (18, 3 more) with a croissant (20).
 */
export async function openCafe({ ask }: TillScreen, drinksAt = 'cuisine'): Promise<void> {
  await ask('/api/cafe', { enabled: true });
  const { taxCategories } = await ask<{ taxCategories: [{ name: string }] }>('/api/catalogue');

  async function product(nameFr: string, nameAr: string, unitPrice: string, settings: object = {}) {
    const fields = { sku: `CAFE-${unitPrice}`, unit: 'piece', taxCategoryName: taxCategories[0].name };
    const { productId } = await ask<{ productId: string }>('/api/products', {
      ...fields,
      nameFr,
      nameAr,
      unitPrice,
    });
    await ask(`/api/cafe/products/${productId}`, { station: drinksAt, ...settings });
    return productId;
  }
  async function group(nameFr: string, minChoices: number, maxChoices: number, options: object[]) {
    const saved = { nameFr, minChoices, maxChoices, options };
    return (await ask<{ groupId: string }>('/api/cafe/modifier-groups', saved)).groupId;
  }

  const size = await group('Taille', 1, 1, [
    { nameFr: 'Petit', nameAr: 'صغير', priceDelta: '0', isDefault: true },
    { nameFr: 'Grand', nameAr: 'كبير', priceDelta: '4' },
  ]);
  const extras = await group('Extras', 0, 2, [
    { nameFr: 'Dose', priceDelta: '2', maxQuantity: 3 },
    { nameFr: 'Sans lait', priceDelta: '-1' },
  ]);
  const sugar = await group('Sucre', 1, 1, [
    { nameFr: 'Sucré', priceDelta: '0' },
    { nameFr: 'Nature', priceDelta: '0' },
  ]);
  const coffee = await product('Café crème', 'قهوة بالحليب', '10', {
    groupIds: [size, extras],
    allergensFr: 'lait',
  });
  await product('Atay menthe', 'أتاي بالنعناع', '8', { groupIds: [sugar] });
  const juice = await product('Avocat mixé', 'عصير الأفوكا', '18');
  const croissant = await product('Croissant amandes', 'هلالية باللوز', '20', { station: 'cuisine' });
  await ask('/api/cafe/combos', {
    nameFr: 'Matin',
    nameAr: 'الصباح',
    price: '25',
    slots: [
      { nameFr: 'Boisson', choices: [{ productId: coffee }, { productId: juice, upcharge: '3' }] },
      { nameFr: 'Douceur', choices: [{ productId: croissant }] },
    ],
  });
}

/** What a barista does again and again on the selling screen. */
export function baristaAt({ page, touch, openTab }: TillScreen) {
  return {
    tile: (name: string) => page.getByRole('button', { name: new RegExp(`^(\\d+ )?${name}.*stock`) }).click(),
    choice: (name: string) => page.getByRole('dialog').getByText(name, { exact: true }).click(),
    /** Presses a button in the row of this customer's order. */
    async atOrder(label: string, tab: string, action: string): Promise<void> {
      await touch('Commandes ouvertes');
      await openTab(tab);
      await page
        .getByRole('listitem')
        .filter({ hasText: label })
        .getByRole('button', { name: action })
        .click();
    },
  };
}

/** Every ticket that has come out of the printer, each as one line of text. */
export function paperOf({ tickets }: ReceiptPrinter): string[] {
  return tickets.map((ticket) => printedLines(ticket).join(' ').replace(/\s+/g, ' '));
}

// On the page "Reçus et impression"

/** Opens the till to screens and other tills, at a port that no other test has. */
export async function letScreensIn({ page, press }: TillScreen): Promise<void> {
  await page.getByRole('textbox', { name: 'Port De 1024' }).fill(String(await freePort()));
  await press("Enregistrer les réglages de l'écran");
  const onOff = { name: 'Écran cuisine (réseau local)' };
  await page.getByRole('switch', onOff).click();
  await page.getByRole('switch', { ...onOff, checked: true }).waitFor();
}

/** A new tablet is given the address and the code that the till shows, and both show the same number. */
export async function pairTablet(till: TillScreen, kind: string, name: string): Promise<TillScreen> {
  const dialog = till.page.getByRole('dialog');
  await till.press('Associer un écran');
  await dialog.getByText(kind, { exact: true }).click();
  await till.write("Nom de l'écran", name);
  await till.press('Générer le code');

  const tablet = await switchOnScreen();
  await tablet.page.goto(await dialog.getByText(/^http:/).innerText());
  await tablet.write("Code d'association", await dialog.getByText(PAIRING_CODE).innerText());
  await tablet.press('Associer');
  await tablet.shows('Numéro de vérification', await dialog.getByText(/^\d+$/).innerText());
  await till.confirm('Confirmer');
  await dialog.waitFor({ state: 'detached' });
  return tablet;
}

export async function givePrinter(till: TillScreen, station: string, printer: ReceiptPrinter): Promise<void> {
  const form = till.page.getByRole('group', { name: station, exact: true });
  await form.getByRole('switch').setChecked(true);
  await form.getByLabel("Adresse IP de l'imprimante").fill(printer.host);
  await form.getByLabel('Port', { exact: true }).fill(String(printer.port));
  await till.press('Enregistrer les postes');
  await till.shows('Réglages enregistrés');
}
