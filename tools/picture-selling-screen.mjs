// Takes docs/selling-screen.png: a grocery in the middle of a sale. Run it again when the screen looks different.
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import './build.mjs';
import { openChromium } from './open-chromium.mjs';

/**
 * Takes a path from the root of the repository, whatever folder the script is started in.
 */
const at = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));

const CASHIER = { displayName: 'Salma', role: 'cashier', pin: '1357' };

/** Category, name, unit, price, stock. The first three replace the samples of a new shop. */
const GOODS = [
  ['Fruits et légumes', 'Tomates', 'kg', '9.50', '42.6', 'TOMATE-KG'],
  ['Boissons', 'Eau minérale 1.5L', 'piece', '6.00', '96', 'EAU-1.5L'],
  ['Boulangerie', 'Pain rond', 'piece', '1.50', '64', 'PAIN'],
  ['Boulangerie', 'Baguette', 'piece', '1.50', '38'],
  ['Boulangerie', 'Msemen', 'piece', '2.50', '24'],
  ['Fruits et légumes', 'Bananes', 'kg', '14.00', '18.2'],
  ['Fruits et légumes', 'Menthe, la botte', 'piece', '2.00', '30'],
  ['Fruits et légumes', 'Oranges à jus', 'kg', '6.50', '55'],
  ['Fruits et légumes', 'Pommes de terre', 'kg', '5.00', '80'],
  ['Épicerie', 'Couscous moyen 1kg', 'piece', '13.90', '27'],
  ['Épicerie', "Huile d'olive 75cl", 'piece', '69.00', '12'],
  ['Épicerie', 'Lentilles 1kg', 'piece', '18.50', '21'],
  ['Épicerie', 'Olives vertes', 'kg', '32.00', '8.4'],
  ['Épicerie', 'Sucre en morceaux 1kg', 'piece', '7.20', '33'],
  ['Épicerie', 'Thé vert 200g', 'piece', '16.50', '4'],
  ['Crèmerie', 'Beurre 200g', 'piece', '19.90', '16'],
  ['Crèmerie', 'Lait entier 1L', 'piece', '10.20', '48'],
  ['Crèmerie', "Plateau d'œufs", 'piece', '9.00', '22'],
  ['Crèmerie', 'Yaourt nature', 'piece', '2.80', '60'],
  ['Boissons', "Jus d'orange 1L", 'piece', '15.00', '14'],
  ['Maison', 'Savon noir 250g', 'piece', '22.00', '9'],
  ['Maison', 'Lessive 1kg', 'piece', '24.00', '0'],
];

/**
 * Holds all that the shop stores, and the owner's PIN that `openShop` reads.
 */
const folder = mkdtempSync(join(tmpdir(), 'kavru-picture-'));
/**
 * Port 0 lets the system choose a free one, so the address is known only from what the host
 * prints. That is why its output is piped.
 */
const host = spawn(process.execPath, [at('engine/dist/dev/run-till.js'), '--folder', folder, '--port', '0'], {
  stdio: ['ignore', 'pipe', 'inherit'],
  // The key of a shop that lives for seconds stays out of the secret store of whoever takes the picture.
  env: { ...process.env, DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' },
});
const browser = await openChromium();
try {
  const baseURL = await addressOf(host);
  // Requests made through `page.request` share their cookies with the page, so whoever `openShop`
  // logs in last is the one the page shows. The locale is French, as are the button names that
  // `sellSomething` looks for.
  const page = await browser.newPage({ baseURL, viewport: { width: 1280, height: 800 }, locale: 'fr-MA' });
  await openShop(page.request);
  await page.goto('/#/');
  await sellSomething(page);
  await page.screenshot({ path: at('docs/selling-screen.png'), animations: 'disabled' });
} finally {
  await browser.close();
  host.kill();
  // `kill` only sends the signal; the folder goes once the host has ended and no longer uses it.
  host.once('exit', () => rmSync(folder, { recursive: true, force: true }));
}

/**
 * Collects the output, since the line may arrive in several pieces. If the host ends before it
 * names an address, the promise fails with all it printed; an end after that changes nothing, as
 * the promise is already settled.
 */
function addressOf({ stdout }) {
  return new Promise((resolve, reject) => {
    let output = '';
    stdout.setEncoding('utf8').on('data', (text) => {
      output += text;
      const [, address] = /The till is open: (\S+)/.exec(output) ?? [];
      if (address) resolve(address);
    });
    stdout.once('end', () => reject(new Error(`the till did not open: ${output}`)));
  });
}

/**
 * Works as the owner until the shop is stocked, the shift open and the cashier created, then
 * changes to the cashier, in whose name the sale is made.
 */
async function openShop(client) {
  // Stops at the first refused request and shows the answer, so that no picture is taken of a
  // half-filled shop.
  const ask = async (method, path, data) => {
    const answer = await client[method](path, { data });
    if (!answer.ok()) throw new Error(`${path}: ${await answer.text()}`);
    return answer.json();
  };
  const { staff } = await ask('get', '/api/device');
  await ask('post', '/api/login', {
    staffId: staff[0].staffId,
    pin: readFileSync(join(folder, 'owner-pin'), 'utf8'),
  });
  await ask('post', '/api/mfa/enroll', {});
  await ask('post', '/api/onboarding/dismiss', {});

  const { taxCategories } = await ask('get', '/api/catalogue');
  // Goods share categories, so the set creates each just once: `Boulangerie` stands in three rows.
  for (const nameFr of new Set(GOODS.map(([category]) => category))) {
    await ask('post', '/api/categories', { nameFr });
  }
  // Goods without a sixth value take their name as SKU, as `Baguette` does.
  for (const [categoryName, nameFr, unit, unitPrice, quantity, sku = nameFr] of GOODS) {
    const product = { sku, nameFr, unit, unitPrice, categoryName, taxCategoryName: taxCategories[0].name };
    const { productId } = await ask('post', '/api/products', product);
    // The quantities are text, hence the comparison with '0'. `Lessive 1kg` receives nothing and
    // stays without stock.
    if (quantity !== '0') await ask('post', '/api/stock/receive', { productId, quantity });
  }
  await ask('post', '/api/shift/open', { openingFloat: '500' });
  const { staffId } = await ask('post', '/api/staff', CASHIER);
  await ask('post', '/api/logout', {});
  await ask('post', '/api/login', { staffId, pin: CASHIER.pin });
}

/**
 * A name matches any part of a button's name, but must lead to just one button. `Bananes` are sold
 * by the kg, so their quantity has to be entered before the next tile is pressed.
 */
async function sellSomething(page) {
  const press = (name) => page.getByRole('button', { name }).click();
  for (const name of ['Pain rond 1,50', 'Pain rond 1,50', 'Menthe', 'Lait', 'Bananes']) await press(name);
  await page.getByLabel('Quantité (kg)').fill('1,250');
  await press('Ajouter');
  await press('Couscous');
  await press("Huile d'olive");
  // Proves that the whole sale arrived: 2 × 1.50 + 2.00 + 10.20 + 1.25 × 14.00 + 13.90 + 69.00 =
  // 115.60. A changed price in `GOODS` changes this sum too.
  await page.getByRole('button', { name: 'Encaisser 115,60' }).waitFor();
  await page.getByRole('button', { name: 'Synchronisé' }).waitFor();
  // Away from the tiles, which change their colour below it.
  await page.mouse.move(0, 0);
}
