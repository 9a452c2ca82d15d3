import { generateKeyPairSync, sign } from 'node:crypto';
import { syncCafeMenu } from '@kavru/checkout-cli/cafe-menu-sync';
import {
  CLOUD_MENU_SIGNING_CONTEXT,
  type CloudMenu,
  cloudMenuContentHash,
} from '@kavru/domain/cloud-menu/document';
import { addProduct } from '@kavru/tests/support/catalogue';
import { openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import { openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { afterEach, expect, test, vi } from 'vitest';
import { cloudMenuRoutes } from './cloud-menu-routes.ts';
import { createCafeMenuLease } from './menu-lease.ts';

const SYNC = 'POST /v1/cafe/menu/sync';
/**
 * The public half reaches the till through the environment in openCafe, and the private half signs
 * unless a test passes another key.
 */
const cloudKey = generateKeyPairSync('ed25519');
const entry = { nameAr: null, sortOrder: 0, active: true };
/**
 * The upcharge of 0.50 is there to be rounded: the applied menu must show 1.
 */
const formule = (comboId: string, price: string, productId: string) => {
  const choices = [{ productId, upcharge: '0.50', sortOrder: 0 }];
  const slots = [{ slotId: comboId, nameFr: 'Choix', nameAr: null, sortOrder: 0, choices }];
  return { ...entry, comboId, nameFr: comboId, price, slots };
};
/**
 * Each value changes on the way in: 99.50 becomes 100, and a maxQuantity of 1 is stored as null.
 * The station poste_e is unknown to the till, so it becomes null and is listed in the summary.
 */
const large = { optionId: 'large', nameFr: 'Grand', priceDelta: '99.50', isDefault: false, maxQuantity: 1 };
const options = [{ ...entry, ...large, station: 'poste_e' }];
/**
 * The shop starts with coffee only. So matin can be sold, free rounds from 0.40 to 0 and stays
 * inactive, and tea has to wait for the product cake.
 */
const menu: CloudMenu = {
  groups: [{ ...entry, groupId: 'size', nameFr: 'Taille', minChoices: 1, maxChoices: 1, options }],
  combos: [
    formule('matin', '900.00', 'coffee'),
    formule('free', '0.40', 'coffee'),
    formule('tea', '700', 'cake'),
  ],
  products: [
    { productId: 'coffee', allergensFr: null, allergensAr: null, station: 'bar', groupIds: ['size'] },
  ],
  categoryStations: [{ categoryName: 'Inconnue', station: 'bar' }],
};

// The key and the frozen clock are global to the process and would otherwise leak into the next
// test.
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/** A café that sells in a currency without decimals. */
async function openCafe() {
  vi.stubEnv('KAVRU_CLOUD_MENU_KEY', cloudKey.publicKey.export({ type: 'spki', format: 'pem' }).toString());
  const shop = await openLinkedShop(openSellingShop({ coffee: '500' }, 'XOF'));
  const { engine, cloud, tenantId } = shop;
  engine.setCafeSetting({ ...shop.owner, enabled: true });
  // The fields in more are spread last and replace the defaults, but contentHash is still that of
  // the shared menu. A test that swaps the menu must pass a matching hash too, unless the mismatch
  // is the point.
  const token = (more: object, key = cloudKey.privateKey) => {
    const contentHash = cloudMenuContentHash(menu);
    const payload = JSON.stringify({
      v: 1,
      version: 5,
      source: 'cloud',
      tenantId,
      menu,
      contentHash,
      ...more,
    });
    // Ed25519 takes no separate digest, hence the null. The context is signed in front of the
    // payload but does not travel in the token.
    const signature = sign(null, Buffer.from(CLOUD_MENU_SIGNING_CONTEXT + payload), key);
    return `${Buffer.from(payload).toString('base64url')}.${signature.toString('base64url')}`;
  };
  const sync = (body: object, more: object = {}) => {
    cloud.answer(SYNC, () => ({ body }));
    return syncCafeMenu(engine, shop.client, shop.config, { catalogueApplied: 0, ...more });
  };
  return { ...shop, token, sync, reported: () => cloud.requestsTo(SYNC).at(-1)?.body };
}

test('a signed menu waits for the busy screen, is applied and reported, and locks the editor', async () => {
  const cafe = await openCafe();
  const { engine, tenantId, owner, cashier, token, sync, reported } = cafe;
  const till = await openTill(cafe, [cloudMenuRoutes]);
  const report = async (busy: boolean, who = cashier) =>
    (await till.call(who, 'POST /api/cafe/cloud-menu/busy', { clientId: 'screen-01', busy })).body;
  // The first report after a start cuts the grace to 35 seconds, so the jump of 36 seconds below
  // ends it. From then on only the cashier's own lease keeps the till busy.
  await report(false);
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 36_000);
  await report(true);
  expect(await sync({ token: token({}) }, { busy: till.server.cafeMenuBusy })).toMatchObject({
    received: { outcome: 'staged' },
    applied: { reason: 'busy' },
  });
  // The owner reports the same clientId from another session, so the cashier's lease stands and
  // version 5 stays staged.
  expect(await report(false, owner)).toMatchObject({ busy: true, status: { stagedVersion: 5 } });
  // The cashier's release ends the last lease, and the same request applies the menu. Two formules
  // are added, matin and free, while tea is left out for want of its cake.
  expect((await report(false)).status).toMatchObject({
    appliedVersion: 5,
    stagedVersion: null,
    summary: {
      combos: { added: 2, keptInactive: ['free', 'tea'] },
      categories: { skipped: ['Inconnue'] },
      unknownStations: ['poste_e'],
    },
  });
  expect(engine.cloudMenuSnapshot(tenantId)?.menu).toMatchObject({
    groups: [{ options: [{ priceDelta: '100', station: null, maxQuantity: null }] }],
    combos: [{ price: '900', slots: [{ choices: [{ upcharge: '1' }] }] }],
    products: menu.products,
  });
  // Wrapped in a function because it runs twice: it must throw while the cloud owns the menu, and
  // pass once the menu is handed back.
  const edit = () => engine.saveCafeProductSettings({ ...owner, productId: 'coffee', station: null });
  expect(edit).toThrow('web dashboard (version 5)');

  addProduct(cafe, 'cake', { unitPrice: '300' });
  // No token comes this time. The changed catalogue alone makes the till apply version 5 again,
  // which now adds tea and updates the other two.
  expect((await sync({ source: 'cloud' }, { catalogueApplied: 1 })).applied).toMatchObject({
    reapplied: true,
    summary: { combos: { added: 1, updated: 2, keptInactive: ['free'] } },
  });
  expect(reported()).toEqual({ appliedVersion: 5, stagedVersion: null, state: 'ok', reason: null });

  // Handing the menu back carries neither menu nor hash, and goes through even though the till is
  // busy.
  const handBack = token({ version: 6, source: 'till', menu: null, contentHash: null });
  expect(await sync({ token: handBack, source: 'till' }, { busy: () => true })).toMatchObject({
    snapshotSent: true,
    applied: { source: 'till' },
  });
  edit();
  const snapshotHash = engine.cloudMenuSnapshot(tenantId)?.contentHash;
  // The cloud names the hash it already holds, so the till does not send its snapshot again.
  expect((await sync({ source: 'till', snapshotHash })).snapshotSent).toBeUndefined();
});

test('a forged, foreign or older menu is refused, reported, and audited once', async () => {
  const { engine, tenantId, token, sync, reported } = await openCafe();
  // Version 5 has to be in place first, since the last two cases below are judged against it.
  await sync({ token: token({}) });
  const other = { ...menu, combos: [] };
  // Each key is the reason expected for its token, and each token breaks one rule. Under hash the
  // menu changes but its hash does not; under version_reused both change, yet the version stays 5.
  const refused = {
    signature: token({ version: 6 }, generateKeyPairSync('ed25519').privateKey),
    malformed: `${token({ version: 6 })}.x`,
    tenant: token({ version: 6, tenantId: 'other' }),
    shape: token({ version: 6, source: 'till' }),
    hash: token({ version: 6, menu: other }),
    rollback: token({ version: 4 }),
    version_reused: token({ menu: other, contentHash: cloudMenuContentHash(other) }),
  };
  // Every token is sent twice and reported each time, but the audit log ends with 7 entries, not
  // 14.
  for (const [reason, sent] of Object.entries(refused)) {
    await sync({ token: sent });
    await sync({ token: sent });
    expect(reported()).toEqual({ appliedVersion: 5, stagedVersion: null, state: 'refused', reason });
  }
  expect(
    engine.listAuditEvents(tenantId).filter(({ action }) => action.endsWith('menu_refused')),
  ).toHaveLength(7);
  // The same version with the same content is no reuse, so it counts as unchanged.
  expect((await sync({ token: token({}) })).received?.outcome).toBe('unchanged');

  vi.stubEnv('KAVRU_CLOUD_MENU_KEY', '');
  expect(await sync({ token: token({ version: 6 }) })).toMatchObject({ ok: false, error: 'no_key' });
});

test('screens count as busy after a start and until their lease runs out, 32 at most', () => {
  let now = 0;
  const lease = createCafeMenuLease(() => now);
  const busyAt = (ms: number) => {
    now = ms;
    return lease.busy();
  };
  // The start at 0 would give grace until 75,000, but this report at 10,000 brings the end forward
  // to 45,000.
  expect(busyAt(10_000) && lease.set('idle', false)).toBe(true);
  expect([busyAt(44_999), busyAt(45_000)]).toEqual([true, false]);
  for (let screen = 0; screen < 32; screen += 1) lease.set(`${screen}`, true);
  // Screen 0 may renew although all 32 places are taken, because its old entry is removed before
  // the count. A 33rd screen finds no room.
  expect([lease.set('32', true), lease.set('0', true)]).toEqual([false, true]);
  // The leases were taken at 45,000 and last 75,000, so they end exactly at 120,000.
  expect([busyAt(119_999), busyAt(120_000)]).toEqual([true, false]);
});
