/*
 * Runs a kitchen screen, a board of ready orders and a customer display as real browser pages
 * against a till server with the built web files. The tests that need a shop open one with
 * `openCafe`, pair tablets with codes issued on the owner's calls, then send orders or sales and
 * wait for the words on the pages. `openCafe` keeps the running till in one variable: `switchOff`
 * stops that till, `switchOn` puts a new one in its place, and `manage` talks to whichever was
 * opened last. A test must therefore switch off before it switches on.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { BRANDS } from '@kavru/domain/brands';
import { lanLocalName } from '@kavru/domain/shop-network/addresses';
import { builtWeb } from '@kavru/tests/support/builds';
import { of } from '@kavru/tests/support/catalogue';
import { openTill } from '@kavru/tests/support/till';
import { COOKIE } from '@kavru/till-server/http/session-cookie';
import { ROUTE_MODULES } from '@kavru/till-server/route-modules';
import type { TillServerOptions } from '@kavru/till-server/till-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openShopNetwork } from '../support/shop-network/shop-network.ts';
import { NAMED_ADDRESS, switchOnScreen } from './browser.ts';
import { PATIENCE_MS, type TillScreen, tillScreen } from './till-screen.ts';

// The screens that nobody attends to, in a real browser and by the real clock.

vi.setConfig({ testTimeout: 120_000 });

/** Longer than a screen waits for a silent till. */
const LONG_SILENCE_MS = 40_000;

const { webDir, kdsDir } = builtWeb();

/**
 * The context is closed when the test ends, passed or failed, so no screen goes on calling a till
 * of an earlier test.
 */
async function openPage(url: string) {
  const screen = await switchOnScreen();
  onTestFinished(() => screen.page.context().close());
  await screen.page.goto(url);
  return screen;
}

/**
 * `more` is spread last and so overrides the defaults; the resulting `bindHost` is also the one
 * `switchOn` returns to.
 */
async function openCafe(more: Partial<TillServerOptions> = {}) {
  const options = {
    staticDir: webDir,
    kdsStaticDir: kdsDir,
    bindHost: NAMED_ADDRESS,
    ...more,
  };
  const { shop, port, hubId, till: first } = await openShopNetwork(options);
  // `manage` reads this variable at each call, so after a restart it reaches the new till without
  // being rebuilt.
  let till = first;
  const manage = async (route: string, body?: object) => (await till.call(shop.owner, route, body)).body;
  const address = `http://${lanLocalName(hubId)}.local:${port}/kds/`;

  // A kitchen code is tied to the station "cuisine"; the other kinds are issued with no stations.
  const issueCode = async (kind: string): Promise<string> => {
    const stations = kind === 'kitchen' ? ['cuisine'] : [];
    return (await manage('POST /api/kds/pairing-codes', { kind, stations, label: 'Chaud' })).code;
  };
  async function confirm(tablet: TillScreen): Promise<void> {
    await tablet.press('Associer');
    await tablet.shows('Confirmez ce numéro sur la caisse');
    const { screens } = await manage('GET /api/kds/screens');
    // The first pending screen is taken to be this tablet, so pair one tablet at a time. The next
    // step then checks that the tablet shows the same number as the till has for it.
    const pending = screens.find(({ status }: { status: string }) => status === 'pending');
    await tablet.shows(`Numéro de vérification ${pending.verifyNumber}`);
    await manage(`POST /api/kds/screens/${pending.screenId}/confirm`);
  }
  return {
    shop,
    port,
    address,
    tillUrl: `http://127.0.0.1:${till.port}/`,
    manage,
    issueCode,
    confirm,
    // The code is typed in lower case on purpose: pairing must not depend on the case of the
    // letters.
    async pair(kind: string, at = address) {
      const tablet = await openPage(at);
      await tablet.write("Code d'association", (await issueCode(kind)).toLowerCase());
      await confirm(tablet);
      return tablet;
    },
    // `close` only refuses new connections and waits for the open ones, so those are cut next.
    // Waiting for the background work last keeps the old till from still being busy when the next
    // one opens on the same shop.
    async switchOff() {
      till.server.close();
      till.server.closeAllConnections();
      await till.server.backgroundStopped;
    },
    async switchOn(bindHost = options.bindHost) {
      till = await openTill(shop, ROUTE_MODULES, { ...options, bindHost });
    },
  };
}

// Splitting the bundle would add a second .js file to the assets and fail here.
test("a tablet loads one script, and none of the till's catalogues of texts", () => {
  expect(readdirSync(join(kdsDir, 'assets')).filter((file) => file.endsWith('.js'))).toHaveLength(1);
});

test('a paired screen shows orders, however long, tells the board, and outlives a restart', async () => {
  const cafe = await openCafe();
  const board = await cafe.pair('ready_display');
  await board.shows('Aucune commande prête pour le moment');
  const kitchen = await cafe.pair('kitchen');
  await kitchen.press('Démarrer');
  await kitchen.shows('Aucun ticket en cours');

  // So long that half of it never fits on the screen.
  const banquet = Array.from({ length: 24 }, (_, guest) =>
    of('tajine', '1', { kitchenNote: `invité ${guest}` }),
  );
  const { orderId } = cafe.shop.send(banquet, { label: 'Samir' }).order;
  await kitchen.shows('SUR PLACE — Samir');
  // Asked of the shop and not of the page: the screen has to report back that it displayed the
  // ticket.
  await expect
    .poll(() => cafe.shop.detail(orderId).tickets[0]?.screenSeenAt, { timeout: PATIENCE_MS })
    .toBeTruthy();
  // "Prêt" is the next thing to press once "Reçu" is done. The second click, 60 ms later, must not
  // count for it, which is why the ready count is still expected to be 0.
  await kitchen.page.getByRole('button', { name: 'Reçu' }).dblclick({ delay: 60 });
  await kitchen.shows('Prêts (0)');
  await kitchen.press('Prêt');
  await kitchen.shows('Prêts (1)');
  await board.shows('1 Nouveau');

  // The kitchen page is not reloaded during the outage; it has to notice the loss and come back
  // online by itself. The board then holds both orders, the newer one first.
  await cafe.switchOff();
  await kitchen.shows('Connexion instable');
  await cafe.switchOn();
  await kitchen.shows('En ligne');
  cafe.shop.send([of('tajine', '2')]);
  await kitchen.shows('N° 2');
  await kitchen.press('Prêt');
  await board.shows('2 Nouveau 1');
});

test('a screen follows its till to a new address with its brand, and can always be paired again', async () => {
  const cafe = await openCafe({ bindHost: '127.0.0.1', brand: BRANDS.dunmo });
  const oldAddress = `http://127.0.0.1:${cafe.port}/kds/`;
  const kitchen = await cafe.pair('kitchen', oldAddress);
  const { page } = kitchen;
  await kitchen.press('Démarrer');

  // Nothing here navigates the page: the till comes back on another address, and the screen must
  // find its way there within the long silence.
  await cafe.switchOff();
  await cafe.switchOn(NAMED_ADDRESS);
  const newAddress = `http://${NAMED_ADDRESS}:${cafe.port}/kds/`;
  await page.waitForURL(newAddress, { timeout: LONG_SILENCE_MS });
  cafe.shop.send();
  await kitchen.shows('N° 1');
  expect(await page.title()).toBe(`${BRANDS.dunmo.productName} — Écran cuisine`);

  // The stray "%" is no valid percent escape, so the code is malformed as well as wrong.
  // Cancelling must leave the existing pairing working.
  await page.goto(`${newAddress}#pair=WRNG-CXDE%`);
  await kitchen.press('Associer');
  await kitchen.shows('Code invalide ou expiré');
  await kitchen.press('Annuler');
  await kitchen.shows('N° 1');
  // A valid code of another kind turns the same tablet from a kitchen screen into the board of
  // ready orders.
  await page.goto(`${newAddress}#pair=${await cafe.issueCode('ready_display')}`);
  await cafe.confirm(kitchen);
  await kitchen.shows('Commandes prêtes');

  await cafe.switchOff();
  await cafe.switchOn();
  await page.goto(oldAddress);
  await kitchen.shows('Associer cet écran');
});

test("the customer follows a sale in the till's second window and on a tablet", async () => {
  const cafe = await openCafe();
  await cafe.manage('POST /api/customer-display/lan', { enabled: true });
  const tablet = await cafe.pair('customer_display');
  await tablet.shows('Bienvenue');

  // The page starts blank because the session cookie must be in the context before the till is
  // first loaded; that replaces signing in by hand.
  const counter = await openPage('about:blank');
  const context = counter.page.context();
  await context.addCookies([{ name: COOKIE, value: cafe.shop.owner.sessionId, url: cafe.tillUrl }]);
  await cafe.manage('POST /api/onboarding/dismiss');
  await counter.page.goto(cafe.tillUrl);
  await counter.touch('water 5,00');
  await counter.touch('tea 10,00');
  // A page of the same context shares the counter's cookies, as a second window of the till would.
  const second = await context.newPage();
  await second.goto(`${cafe.tillUrl}#/client`);
  const bothShow = (words: string) =>
    Promise.all([tablet, tillScreen(second)].map(({ shows }) => shows(words)));
  // Water 5,00 and tea 10,00 make 15,00; the article shown is the one touched last.
  await bothShow('tea 1 pce × 10,00 10,00 Montant à payer المبلغ المطلوب 15,00 MAD');

  await counter.touch('Encaisser');
  await bothShow('Paiement en cours جارٍ الأداء Espèces');
  await counter.press('Valider le paiement');
  await bothShow('Total payé المبلغ المؤدى 15,00 MAD');
});
