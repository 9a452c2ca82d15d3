import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, TEST_PIN } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import type { SessionSummary } from './session-summary.ts';
import { staffRoutes } from './staff-routes.ts';

async function openShop() {
  const shop = openTestShop();
  return { ...shop, till: await openTill(shop, [staffRoutes]) };
}

type OpenShop = Awaited<ReturnType<typeof openShop>>;

function giveRole({ db, tenantId }: OpenShop, staffId: string, permissions: string[], status = 'active') {
  const roleId = `role-${staffId}`;
  const role = { role_id: roleId, tenant_id: tenantId, name: 'Rayon', status, version: 1 };
  insertRow(db, 'staff_role', { ...role, permissions: JSON.stringify(permissions) });
  db.run('UPDATE staff SET role_id = ? WHERE staff_id = ?', roleId, staffId);
}

test('who fails to sign in does not throw out who is signed in', async () => {
  const { till, cashier, owner } = await openShop();
  const screen = await till.signIn(cashier);

  const failed = await screen.ask('POST /api/login', { staffId: owner.staffId, pin: '0000' });
  expect(failed).toMatchObject({ status: 401, body: { error: 'wrong_pin', attemptsRemaining: 4 } });
  expect(failed.headers['set-cookie']).toBeUndefined();
  expect((await screen.get<SessionSummary>('/api/me')).staff.staffId).toBe(cashier.staffId);

  const cashierSession = { sessionId: screen.sessionId! };
  const me = await screen.post<SessionSummary>('/api/login', { staffId: owner.staffId, pin: TEST_PIN });
  expect(me.staff).toMatchObject({ staffId: owner.staffId, mfaPending: true });
  expect(await till.call(cashierSession, 'GET /api/me')).toMatchObject({ status: 401 });
});

test('an owner enrols a second factor before anything else, and needs it at the next sign-in', async () => {
  const { till, owner } = await openShop();
  const screen = till.openScreen();
  const credentials = { staffId: owner.staffId, pin: TEST_PIN };
  await screen.post('/api/login', credentials);
  expect(await screen.refusal('GET /api/staff')).toMatchObject({
    status: 403,
    error: 'mfa_enrollment_required',
  });
  const { backupCodes } = await screen.post<{ backupCodes: string[] }>('/api/mfa/enroll');
  await screen.get('/api/staff');
  expect((await screen.get<SessionSummary>('/api/me')).backupCodesRemaining).toBe(10);

  expect(await screen.refusal('POST /api/login', credentials)).toMatchObject({ error: 'mfa_required' });
  const me = await screen.post<SessionSummary>('/api/login', { ...credentials, totpCode: backupCodes[0] });
  expect(me.backupCodesRemaining).toBe(9);
});

test('signing out ends the session, and works for a browser that holds none', async () => {
  const { till, cashier } = await openShop();
  const screen = await till.signIn(cashier);
  const left = { sessionId: screen.sessionId! };
  await screen.post('/api/logout');
  expect(screen.sessionId).toBeNull();
  expect(await till.call(left, 'GET /api/me')).toMatchObject({ status: 401 });

  const { body, headers } = await screen.ask('POST /api/logout');
  expect(body).toEqual({ ok: true });
  expect(headers['set-cookie']).toEqual(['kavru_sid=; HttpOnly; SameSite=Strict; Path=/; Max-Age=0']);
});

test('before anybody signs in, the till shows who works here and no more', async () => {
  const shop = await openShop();
  const { db, cashier, owner, addStaff, till } = shop;
  const [shelves, former, gone] = [addStaff('cashier'), addStaff('cashier'), addStaff('cashier')];
  giveRole(shop, shelves.staffId, ['tip.cancel', 'sale.discount', 'return.refund']);
  giveRole(shop, former.staffId, ['return.refund'], 'deleted');
  db.run('UPDATE staff SET active = 0 WHERE staff_id = ?', gone.staffId);
  const names = new Map([
    [owner, 'Amina'],
    [cashier, 'Bilal'],
    [shelves, 'Chama'],
    [former, 'Driss'],
  ]);
  for (const [{ staffId }, name] of names) {
    db.run('UPDATE staff SET display_name = ? WHERE staff_id = ?', name, staffId);
  }

  const device = await till.openScreen().get<object>('/api/device');
  const tile = { role: 'cashier', mfaEnrolled: false };
  expect(device).toEqual({
    store: { name: 'Épicerie du Port' },
    brand: expect.objectContaining({ id: 'kavru' }),
    languages: ['fr', 'ar', 'en'],
    defaultLanguage: 'fr',
    staff: [
      { ...tile, staffId: owner.staffId, displayName: 'Amina', role: 'owner' },
      { ...tile, staffId: cashier.staffId, displayName: 'Bilal' },
      {
        ...tile,
        staffId: shelves.staffId,
        displayName: 'Chama',
        roleId: `role-${shelves.staffId}`,
        roleName: 'Rayon',
        approves: ['return.refund', 'tip.cancel'],
      },
      {
        ...tile,
        staffId: former.staffId,
        displayName: 'Driss',
        roleId: `role-${former.staffId}`,
        roleName: null,
        approves: ['loyalty.redeem'],
      },
    ],
  });
});

test('the screens learn only of what the shop uses', async () => {
  const shop = await openShop();
  const { engine, tenantId, device, owner, cashier, till } = shop;
  const me = async () => (await till.call(cashier, 'GET /api/me')).body as SessionSummary;

  const plain = await me();
  expect(plain).toMatchObject({ shift: null, backupCodesRemaining: null, cafe: { enabled: false } });
  expect(Object.keys(plain)).toEqual([
    'staff',
    'store',
    'brand',
    'businessDate',
    'locale',
    'shift',
    'backupCodesRemaining',
    'cafe',
  ]);
  expect(Object.keys(plain.staff)).not.toContain('permissions');
  expect(Object.keys(plain.locale)).not.toContain('pack');

  engine.openShift({ ...owner, scope: device, openingFloat: '100' });
  engine.setTipSetting({ ...owner, enabled: true });
  engine.applyOutletKind(tenantId, device.outletId, 'warehouse');
  addProduct(shop, 'phone', { unitPrice: '900', serial_tracking: 'imei' });
  giveRole(shop, cashier.staffId, ['sale.discount', 'return.refund']);
  const full = await me();
  expect(full).toMatchObject({
    staff: { roleName: 'Rayon' },
    shift: { status: 'open', openingFloat: '100.00' },
    tips: { enabled: true },
    serials: { enabled: true },
    outlet: { kind: 'warehouse' },
  });
  expect([...(full.staff.permissions ?? [])].sort()).toEqual(['return.refund', 'sale.discount']);
});

test('a shop in Senegal gets the rules of its country', async () => {
  const { db, tenantId, till, cashier } = await openShop();
  const locale = { time_zone: 'Africa/Dakar', currency: 'XOF', country: 'SN', updated_at: '' };
  insertRow(db, 'locale_setting', { tenant_id: tenantId, ...locale });
  const me = (await till.call(cashier, 'GET /api/me')).body as SessionSummary;
  expect(me.locale).toMatchObject({
    utcOffset: '+00:00',
    country: 'SN',
    moneyScale: 0,
    pack: {
      tier: 'pilot',
      demoNotice: 'Document de démonstration — non conforme / Demonstration document — not compliant',
      buyerIds: [{ key: 'ninea', label: { fr: 'NINEA', en: 'NINEA' } }],
      mobileMoneyProviders: ['wave', 'orange_money', 'free_money'],
    },
  });
});
