// Takes the README's pictures into docs/, of the demonstrations as `npm start` opens them: `npm run pictures`.
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { openChromium } from './open-chromium.mjs';

/**
 * Resolves from the folder above tools/, so the script works from whatever directory it is started
 * in.
 */
const at = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));

/** Longer than a double tap, and than anything moves on a screen. */
const SETTLE_MS = 1500;

/** Minutes ago, table, guests, how far they are, and what they ordered: dish, quantity, option, note. */
const SERVICE = [
  [
    58,
    '3',
    4,
    'billed',
    [
      ['Tajine de poulet', 2],
      ['Pastilla au poulet', 2],
      ["Jus d'orange", 4],
    ],
  ],
  [
    41,
    '9',
    3,
    'served',
    [
      ['Couscous sept légumes', 3],
      ['Café noir', 3],
    ],
  ],
  [
    12,
    '6',
    5,
    'taken',
    [
      ["Tajine d'agneau", 2, 'Amandes grillées'],
      ['Couscous sept légumes', 2],
      ['Pastilla au poulet', 1],
    ],
  ],
  [
    7,
    '1',
    2,
    'taken',
    [
      ["Côtelettes d'agneau", 1, 'Bien cuit'],
      ['Brochettes de poulet', 1, null, 'Sans oignons'],
    ],
  ],
  [
    4,
    '7',
    7,
    'sent',
    [
      ['Harira', 4],
      ['Briouates', 3],
      ['Tajine de poulet', 7],
    ],
  ],
  [
    3,
    '11',
    4,
    'sent',
    [
      ['Zaalouk', 2],
      ['Salade marocaine', 2],
      ['Jawhara', 4],
    ],
  ],
  [2, '5', 2, 'sent', [['Thé à la menthe', 2, 'Peu sucré']]],
  [
    0,
    '4',
    3,
    'sent',
    [
      ['Tajine de poulet', 2, null, 'Sans olives'],
      ['Couscous sept légumes', 1],
    ],
  ],
];

/** Whenever the pictures are taken, the restaurant serves dinner. */
const dinner = new Date();
dinner.setHours(20, 15, 0, 0);
// Keeps dinner in the past, so minutesSinceDinner is never negative. Run at 14:00, it falls back
// to yesterday's 20:15 and gives 1065 minutes; run at 21:00, it gives 45.
if (dinner > Date.now()) dinner.setDate(dinner.getDate() - 1);
const minutesSinceDinner = (Date.now() - dinner) / 60_000;

// A build of its own, so that a till that runs from this tree keeps its files.
const home = mkdtempSync(join(tmpdir(), 'kavru-pictures-'));
const minutesAgoFile = join(home, 'minutes-ago');
/**
 * A process is listed here as soon as it is spawned, so one that never finishes opening is still
 * stopped at the end.
 */
const hosts = [];
let browser;
try {
  // The built files import packages by looking up through their parent folders, which from here
  // would not reach the tree's own node_modules.
  symlinkSync(at('node_modules'), join(home, 'node_modules'), 'junction');
  build('tools/build-engine.mjs', 'engine/dist');
  build('tools/build-web.mjs', 'till-web/dist');
  // Date fields follow the browser's own language, not the page's. Debian has it in `chromium-l10n`.
  process.env.LANGUAGE = 'fr';
  browser = await openChromium();
  await pictureGrocery(await openDemo('shop'));
  // Written before the restaurant starts, with the oldest order's 58 minutes, so that the file
  // exists and later calls only move the time forward.
  setClockBack(SERVICE[0][0]);
  // NODE_OPTIONS is split at spaces; a URL writes a space in the path as %20, so the option stays
  // whole.
  const clock = new URL('./picture-clock.mjs', import.meta.url);
  await pictureRestaurant(
    await openDemo('restaurant', { NODE_OPTIONS: `--import ${clock}`, MINUTES_AGO_FILE: minutesAgoFile }),
  );
} finally {
  await browser?.close();
  // kill() returns false for a process that is already gone, and its exit is then not awaited,
  // since that event would never come again. The folder is removed only after these exits.
  await Promise.all(hosts.map((host) => host.kill() && once(host, 'exit')));
  rmSync(home, { recursive: true, force: true });
}

function build(script, folder) {
  execFileSync(process.execPath, [at(script), join(home, folder)], { stdio: 'inherit' });
}

/** By a rename, so that the file is never read empty. */
function setClockBack(minutes) {
  // The file holds the distance from the real time, not from dinner. At 21:00, 58 minutes before
  // dinner is 45 + 58 = 103 minutes ago, which is 19:17.
  writeFileSync(`${minutesAgoFile}.new`, String(minutesSinceDinner + minutes));
  renameSync(`${minutesAgoFile}.new`, minutesAgoFile);
}

async function pictureGrocery({ page, signIn }) {
  const touch = (name) => page.getByRole('button', { name }).first().click();
  await signIn('cashier');
  await page.goto('/#/');
  for (const name of ['Pain rond', 'Pain rond', 'Menthe', 'Thé vert', 'Clémentines']) await touch(name);
  // The clementines are sold by weight, so their button asks for kilograms first; "Ajouter", first
  // in the next list, puts them in the basket.
  await page.getByLabel('Quantité (kg)').fill('1,250');
  for (const name of ['Ajouter', 'Yaourt', 'Yaourt', 'Yaourt', 'Yaourt', 'Amlou']) await touch(name);
  // The total proves that each touch above was counted. A change to these products or their prices
  // changes this text too.
  await page.getByRole('button', { name: 'Encaisser 90,50' }).waitFor();
  // The wheel scrolls what lies under the pointer, so the pointer goes onto a product before the
  // list is sent back to its top.
  await page.getByRole('button', { name: 'Amlou' }).first().hover();
  await page.mouse.wheel(0, -10_000);
  await take(page, 'selling-screen');

  await signIn('owner');
  // signIn changes the session through the context's cookies, behind the page's back; the reload
  // makes the page start again as the owner.
  await page.reload();
  await page.getByRole('link', { name: 'Mise en route' }).waitFor();
  await page.getByRole('link', { name: 'Marges et stock' }).click();
  await touch("Aujourd'hui");
  await page.getByText('Marges les plus faibles').waitFor();
  await take(page, 'report');
}

async function pictureRestaurant({ page, signIn, ask, printed }) {
  // Set on the context before the kitchen page is opened, so both pages show dinner time while the
  // orders carry earlier times.
  await page.context().clock.install({ time: dinner });
  await signIn('owner');
  const { stations } = await ask('/api/cafe/stations');
  const screen = { kind: 'kitchen', label: 'Cuisine', stations: stations.map(({ stationId }) => stationId) };
  const { code } = await ask('/api/kds/pairing-codes', screen);
  const kitchen = await page.context().newPage();
  await kitchen.goto(`${printed(/(http\S+\/kds\/)/)}#pair=${code}`);
  await kitchen.getByRole('button', { name: 'Associer', exact: true }).click();
  await kitchen.getByText('Confirmez ce numéro').waitFor();
  const { screens } = await ask('/api/kds/screens');
  // Pairing needs both sides: the kitchen page shows its number, and the owner's session confirms
  // it here before "Démarrer" is pressed.
  await ask(`/api/kds/screens/${screens[0].screenId}/confirm`, {});
  await kitchen.getByRole('button', { name: 'Démarrer' }).click();

  await signIn('cashier');
  // Oldest first, and the order matters: serve presses the first matching button on the whole
  // screen, so tables 3 and 9 must be finished before other tables leave tickets open. The last
  // entry, 0, brings the clock to dinner itself.
  for (const [minutesAgo, ...table] of SERVICE) {
    setClockBack(minutesAgo);
    await kitchen.waitForTimeout(SETTLE_MS);
    await serve(ask, kitchen, table);
    await kitchen.waitForTimeout(SETTLE_MS);
  }
  // This note belongs to the last order, so its appearance shows that the kitchen has received the
  // whole service.
  await kitchen.getByText('Sans olives').waitFor();
  await take(kitchen, 'kitchen-screen');

  await page.goto('/#/salle');
  await page.getByRole('button', { name: /^Table 3, Addition/ }).waitFor();
  await take(page, 'floor');
}

async function serve(ask, kitchen, [label, covers, stage, dishes]) {
  const { products } = await ask('/api/catalogue');
  const { groups } = await ask('/api/cafe/menu');
  const { tables } = await ask('/api/restaurant/floor');
  const options = groups.flatMap((group) => group.options);
  // An unknown name gives undefined, and reading its id then throws, so a dish renamed in the
  // demonstration stops the run.
  const named = (list, name) => list.find(({ nameFr }) => nameFr === name);
  const { order, tickets } = await ask('/api/cafe/orders', {
    requestId: randomUUID(),
    mode: 'sur_place',
    restaurant: { tableId: tables.find((table) => table.label === label).tableId, covers },
    lines: dishes.map(([dish, quantity, option, kitchenNote]) => ({
      productId: named(products, dish).productId,
      quantity: String(quantity),
      modifiers: option ? [{ optionId: named(options, option).optionId }] : [],
      kitchenNote,
    })),
  });
  if (stage === 'sent') return;
  const button = kitchen.getByRole('button', { name: stage === 'taken' ? 'Reçu' : 'Prêt', exact: true });
  // One press for each ticket of the order. The pause lets the pressed ticket change, so that
  // first() finds the next one, and keeps two presses from counting as a double tap.
  for (const _ticket of tickets) {
    await button.first().click();
    await kitchen.waitForTimeout(SETTLE_MS);
  }
  if (stage === 'billed') await ask(`/api/restaurant/checks/${order.orderId}/bill`, {});
}

async function take(page, name) {
  // Away from what changes its colour below it.
  await page.mouse.move(0, 0);
  await page.waitForTimeout(SETTLE_MS);
  const path = at(`docs/${name}.png`);
  await page.screenshot({ path, animations: 'disabled' });
  // Rewrites the picture in place with a smaller palette. Without ImageMagick, spawnSync does not
  // throw but returns a null status, so the full-size picture stays and the run goes on.
  const { status } = spawnSync('mogrify', ['+dither', '-colors', '255', '-strip', path]);
  if (status !== 0) console.log(`docs/${name}.png would be a third of its size with ImageMagick installed.`);
}

/** A demonstration in a window, entered with nothing but what it prints. */
async function openDemo(demo, env = {}) {
  const welcome = await startDemo(demo, env);
  // Returns the first group of the pattern, and throws if the welcome text does not match.
  const printed = (pattern) => pattern.exec(welcome)[1];
  const baseURL = printed(/The till is open: (\S+)/);
  const context = await browser.newContext({
    baseURL,
    viewport: { width: 1280, height: 800 },
    locale: 'fr-MA',
  });
  const ask = async (path, data) => {
    // Shares its cookies with the context's pages, so a login made here also signs in the page.
    // Passing data, even an empty object, makes the request a POST.
    const answer = await context.request.fetch(path, { method: data ? 'POST' : 'GET', data });
    if (!answer.ok()) throw new Error(`${path}: ${await answer.text()}`);
    return answer.json();
  };
  // Fetched afresh at each sign-in, because a time-based code soon expires.
  const ownerCode = async () => /\d{6}/.exec(await (await fetch(printed(/read it at (\S+)/))).text())[0];
  const signIn = async (role) => {
    const { staffId } = (await ask('/api/device')).staff.find((person) => person.role === role);
    const pin = printed(new RegExp(`^${role} .*PIN (\\d+)`, 'im'));
    await ask('/api/login', { staffId, pin, totpCode: role === 'owner' ? await ownerCode() : undefined });
  };
  return { page: await context.newPage(), ask, signIn, printed };
}

function startDemo(demo, env) {
  const script = join(home, 'engine/dist/dev/run-till.js');
  // Port 0 lets the system choose a free port, which is why the address is read from the output.
  const host = spawn(process.execPath, [script, '--demo', demo, '--port', '0'], {
    stdio: ['ignore', 'pipe', 'inherit'],
    // The key of a shop that lives for seconds stays out of the secret store of whoever takes the pictures.
    env: { ...process.env, ...env, DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' },
  });
  hosts.push(host);
  return new Promise((resolve, reject) => {
    let output = '';
    host.stdout.setEncoding('utf8').on('data', (text) => {
      // Output arrives in pieces that can break anywhere, so the whole text is searched each time.
      output += text;
      if (output.includes('Ctrl+C')) resolve(output);
    });
    // Once the promise is resolved this rejection has no effect, so stopping the process at the
    // end raises no error.
    host.once('exit', () => reject(new Error(`the demo "${demo}" did not open`)));
  });
}
