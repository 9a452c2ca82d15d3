/*
 * Plays the life of paired screens through the engine of a whole restaurant shop: code, proof,
 * confirmation, channel, silence and revocation. openHub gives each test a fresh shop and helpers
 * that work at one fixed start, and time moves only where a test hands in a later now. The steps
 * of a test build on each other in order, since a code issued or a device revoked on one line
 * decides what the following lines expect.
 */
import { expect, test, vi } from 'vitest';
import { refusalOf } from '../../../../../tests/support/refusals.ts';
import { openRestaurant } from '../../../../../tests/support/restaurant-shop.ts';
import { filled, HUB } from '../../../../../tests/support/shop-network/channel-vector.ts';
import type { ScreenKind } from '../routing/screen-shape.ts';
import { kdsCodeKey } from './pairing-codes.ts';

const HOUR = 3_600_000;

/**
 * The hub object carries start as its now, so spreading it or manager into a call pins that call
 * to the start unless a later now follows the spread.
 */
function openHub() {
  const shop = openRestaurant();
  const { engine, tenantId } = shop;
  shop.routeKitchen('screen');
  const start = Date.now();
  const { deviceId, deviceEpoch } = shop.device;
  const hub = { tenantId, deviceId, deviceEpoch, now: start };
  const manager = { ...shop.owner, ...hub };
  const issue = (kind: ScreenKind = 'kitchen', now = start) =>
    engine.issueKdsPairingCode({
      ...manager,
      now,
      kind,
      stations: kind === 'kitchen' ? ['cuisine'] : [],
      label: 'Chaud',
    }).code;
  const confirm = (screenId: string, now = start) =>
    engine.confirmKdsScreen({ ...manager, now, screenId, addresses: ['10.0.0.2'] });
  const till = (id: string) => ({
    tenantId,
    outletId: shop.device.outletId,
    deviceId: id,
    registerId: `r${id}`,
  });
  // The device's side of a proof is played by verify, which gets the key that the engine derived
  // and says whether it is the right one.
  const sealed = (verify: (key: Uint8Array) => boolean, ip = 'a') =>
    engine.pairKdsScreenSecure({
      ...hub,
      ip,
      secure: { transport: 'sealed', verify, channelKey: () => filled(7) },
    });
  // Pairs with the typed code and names no transport, which leaves the row's transport null: such
  // a device gets in by its token.
  const legacy = () => {
    const paired = engine.pairKdsScreen({ ...hub, code: issue() });
    confirm(paired.screenId);
    return paired;
  };
  return { ...shop, start, hub, manager, issue, confirm, till, sealed, legacy };
}

test('a tablet pairs once by proof, waits for its confirmation, and is revoked for good', () => {
  const { engine, tenantId, start, manager, issue, confirm, sealed } = openHub();
  // The code goes in as lower case, so the proof holds only if the case in which somebody types it
  // does not change the key.
  const codeKey = kdsCodeKey(issue().toLowerCase(), engine.lanIdentity(tenantId).fingerprint);
  const knows = (key: Uint8Array) => Buffer.compare(key, codeKey) === 0;
  const { screenId, token } = sealed(knows);
  const ref = { tenantId, screenId };
  expect(token).toBe('');
  expect(() => sealed(knows)).toThrow('pairing code invalid');

  expect(engine.kdsChannelOf(ref)).toMatchObject({ key: filled(7), screen: { status: 'pending' } });
  // Expiry is worked out from the now of each call and not stored. At 120 seconds the tablet has
  // no channel and cannot be confirmed, yet two lines on the same row is confirmed as of the
  // start.
  expect(engine.kdsChannelOf({ ...ref, now: start + 120_000 })).toBeNull();
  expect(() => confirm(screenId, start + 120_000)).toThrow('not pending');
  expect(confirm(screenId)).toMatchObject({ status: 'active', verifyNumber: null, transport: 'sealed' });
  expect(engine.getKdsSetting(tenantId).lastPairAddresses).toEqual(['10.0.0.2']);
  expect(engine.kdsRevokedChannelKey(ref)).toBeNull();

  engine.revokeKdsScreen({ ...manager, screenId });
  // The two lookups swap at revocation: the channel is gone, while its last key can still be had
  // to prove the revocation.
  expect([engine.kdsChannelOf(ref), engine.kdsRevokedChannelKey(ref)]).toEqual([null, filled(7)]);
  expect(() => engine.revokeKdsScreen({ ...manager, screenId })).toThrow('not found');
});

test('wrong proofs are counted and lock nothing; a hundred wrong codes do', () => {
  const { engine, tenantId, hub, issue, sealed, audited } = openHub();
  const verify = vi.fn(() => true);
  // No code has been issued yet. The proof is still asked for once, and a positive answer does not
  // let the device in.
  expect(() => sealed(verify)).toThrow('invalid');
  expect(verify).toHaveBeenCalledOnce();
  issue();
  // The addresses run through 0 to 6, and n ends at 100. The last five tries, 96 to 100, leave the
  // remainders 5, 6, 0, 1 and 2, which are the failedIps below, newest last.
  for (let n = 0; n < 101; n++) expect(() => sealed(() => false, `${n % 7}`)).toThrow('invalid');
  expect(engine.listKdsScreens(tenantId).code).toMatchObject({
    failedAttempts: 101,
    failedIps: [...'56012'],
  });
  expect(audited('kds.pairing_failures')).toHaveLength(1);
  // After 101 wrong proofs the same code still pairs. Wrong typed codes differ: a hundred of them
  // further down shut out the right code too.
  const { screenId } = sealed(verify);
  expect(engine.expirePendingKdsScreens({ ...hub, now: hub.now + 120_000 })).toEqual([screenId]);

  const code = issue();
  for (let n = 0; n < 100; n++) expect(() => engine.pairKdsScreen({ ...hub, code: 'no' })).toThrow('invalid');
  expect(() => engine.pairKdsScreen({ ...hub, code })).toThrow('invalid');
  expect(audited('kds.pairing_locked')).toHaveLength(1);
});

test('a refused till leaves the code live, and a prefix is kept for its till for a day', () => {
  const { engine, tenantId, device, start, hub, manager, issue, confirm, till, sealed } = openHub();
  const secure = { transport: 'mtls', verify: () => true, peerCertFp: HUB } as const;
  const join = (who: unknown, now = start) => engine.pairKdsScreenSecure({ ...hub, now, secure, till: who });
  const add = (id: string, now = start) => {
    issue('till', now);
    return confirm(join(till(id), now).screenId, now);
  };
  issue('till');
  expect(refusalOf(() => sealed(() => true))).toMatchObject({ codeKind: 'till' });
  // Each entry spoils one field of an otherwise good till and is named after the reason expected
  // for it. The register fault takes the register that the shop's own device already uses.
  const faults = {
    identity: { deviceId: '' },
    tenant: { tenantId: 'x' },
    outlet: { outletId: 'x' },
    register: { registerId: device.registerId },
  };
  for (const [reason, fault] of Object.entries(faults)) {
    expect(refusalOf(() => join({ ...till('a'), ...fault }))).toMatchObject({ reason });
  }
  // This is still the code from the top of the test, after one refusal of a tablet and four of
  // tills.
  const { screenId, macKey } = join(till('a'));
  expect([confirm(screenId), add('b'), add('c')].map((screen) => screen.till?.prefix)).toEqual([
    'T2',
    'T3',
    'T4',
  ]);
  expect([engine.kdsTillPeer(tenantId, screenId), engine.cafeTillMacKey(tenantId, screenId)]).toEqual([
    HUB,
    macKey,
  ]);
  expect(() => issue('till')).toThrow('at most 4');

  engine.revokeKdsScreen({ ...manager, screenId });
  // Two paired tills are left, but the place of the revoked one is still held: d is refused after
  // one hour, and a gets T2 back after two.
  expect(() => add('d', start + HOUR)).toThrow('at most 4');
  const back = add('a', start + 2 * HOUR);
  expect(back.till?.prefix).toBe('T2');
  // manager carries the start as its now, so this revocation is dated there, and 25 hours later
  // the day is over and T2 is free for d.
  engine.revokeKdsScreen({ ...manager, screenId: back.screenId });
  expect(add('d', start + 25 * HOUR).till?.prefix).toBe('T2');
});

test('tokens are shut out once the last old device has used its channel', () => {
  const { engine, tenantId, hub, legacy } = openHub();
  const [first, second] = [legacy(), legacy()];
  const holder = (token: unknown) => engine.authenticateKdsScreen({ tenantId, token })?.screenId;
  expect(holder(first.token)).toBe(first.screenId);
  engine.selfRevokeKdsScreen({ ...hub, screenId: first.screenId });
  // In turn: a revoked holder; a third dot, which breaks the token's form; a well-formed token
  // whose secret hashes differently; and something that is no text.
  for (const token of [first.token, `${second.token}.x`, `${second.token}x`, null])
    expect(holder(token)).toBeUndefined();

  const upgrade = { ...hub, screenId: second.screenId, transport: 'sealed', channelKey: filled(1) } as const;
  engine.secureKdsScreen(upgrade);
  expect(engine.secureKdsScreen(upgrade).upgradePending).toBe(true);
  expect(engine.getKdsSecurity(tenantId)).toEqual({ requireSecure: false, legacyDevices: 1 });
  engine.confirmKdsChannel(upgrade);
  expect(engine.getKdsSecurity(tenantId)).toEqual({ requireSecure: true, legacyDevices: 0 });
  // With the channel confirmed this is no longer a repeat, and already_secure is decided before
  // require_secure.
  expect(() => engine.secureKdsScreen(upgrade)).toThrow('already_secure');
});

test('presence and conflicts are written sparingly, and thirty silent days revoke', () => {
  const { engine, start, hub, legacy, audited } = openHub();
  const screen = { ...hub, screenId: legacy().screenId };
  const touch = (afterMs: number, ip: string) =>
    engine.touchKdsScreen({ ...screen, ip, now: start + afterMs });
  // A gap of exactly 15,000 ms still counts as lately seen, so the second touch writes nothing and
  // one more millisecond does. The last touch writes after 1 ms because the address changed.
  expect([touch(0, 'a'), touch(15_000, 'a'), touch(15_001, 'a'), touch(15_002, 'b')]).toEqual([
    true,
    false,
    true,
    true,
  ]);
  // Minute 59 falls within an hour of the audit at minute 0 and stays quiet. Minute 61 does not,
  // which makes two events.
  for (const minutes of [0, 59, 61])
    engine.recordKdsCredentialConflict({ ...screen, ips: ['a', 'b'], now: start + minutes * 60_000 });
  expect(audited('kds.credential_conflict')).toHaveLength(2);

  // Day 1 only sets the counter to 0, so day 2 counts 1 and day 31 counts 30, which revokes. The
  // doubled call shows that a date is counted once.
  for (let day = 1; day <= 31; day++) {
    const silence = { ...hub, date: `2026-01-${String(day).padStart(2, '0')}`, contacted: [], count: true };
    engine.noteKdsActivityDay(silence);
    engine.noteKdsActivityDay(silence);
    expect(engine.autoRevokeIdleKdsScreens(hub)).toHaveLength(day === 31 ? 1 : 0);
  }
});

test('a cancelled code pairs nothing, and a refused device is out for good', () => {
  const { engine, tenantId, hub, manager, issue, confirm, audited } = openHub();
  const code = issue();
  expect([1, 2].map(() => engine.cancelKdsPairingCode(manager).cancelled)).toEqual([true, false]);
  expect(() => engine.pairKdsScreen({ ...hub, code })).toThrow('invalid');

  const { screenId, token } = engine.pairKdsScreen({ ...hub, ip: 'a', code: issue() });
  engine.refuseKdsScreen({ ...manager, screenId });
  expect(audited('kds.screen_refused')).toEqual([{ reason: 'refused', ip: 'a' }]);
  expect([
    engine.authenticateKdsScreen({ tenantId, token }),
    engine.listKdsScreens(tenantId).screens,
  ]).toEqual([null, []]);
  // The row's status still says pending, but its revoked_at is set, and that ends the wait.
  expect(() => confirm(screenId)).toThrow('not pending');
});

test('a tablet that moves gets a new key, which also confirms its upgrade', () => {
  const { engine, tenantId, hub, manager, legacy } = openHub();
  const screen = { ...hub, screenId: legacy().screenId, transport: 'sealed', channelKey: filled(1) } as const;
  expect(() => engine.rekeyKdsScreen(screen)).toThrow('not found');
  engine.setKdsRequireSecure({ ...manager, requireSecure: true });
  expect(() => engine.secureKdsScreen(screen)).toThrow('require_secure');
  engine.setKdsRequireSecure({ ...manager, requireSecure: false });
  engine.secureKdsScreen(screen);

  expect(engine.rekeyKdsScreen({ ...screen, channelKey: filled(2) })).not.toHaveProperty('upgradePending');
  expect(engine.kdsChannelOf(screen)?.key).toEqual(filled(2));
  expect(engine.getKdsSecurity(tenantId)).toEqual({ requireSecure: true, legacyDevices: 0 });
});
