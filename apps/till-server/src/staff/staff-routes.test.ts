import { newId } from '@kavru/domain/ids-and-hashes';
import { enrolledManager, openTestShop, TEST_PIN } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { staffRoutes } from './staff-routes.ts';

const shop = openTestShop();
const { owner, cashier } = shop;
const till = await openTill(shop, [staffRoutes]);
const newcomer = { displayName: 'Nadia', role: 'cashier', pin: '135790' };

test('a manager adds a colleague, who can sign in at once', async () => {
  const { body } = await till.call(owner, 'POST /api/staff', newcomer);
  const login = { staffId: body.staffId, pin: newcomer.pin };
  expect(await till.openScreen().post('/api/login', login)).toMatchObject({
    staff: { displayName: 'Nadia', role: 'cashier' },
  });
});

test.each([
  ['an unknown role, before anything else', owner, { role: 'manager' }, 400, 'bad_field'],
  ['no name', owner, { role: 'cashier', pin: '1357' }, 400, 'missing_field'],
  ['a PIN with a letter', owner, { ...newcomer, pin: '12a4' }, 422, 'invalid_pin_format'],
  ['a cashier who asks', cashier, newcomer, 403, 'permission_denied'],
])('no colleague is added with %s', async (_, caller, body, status, error) => {
  expect(await till.call(caller, 'POST /api/staff', body)).toMatchObject({ status, body: { error } });
});

test('a changed PIN goes to the other tills at once and ends the other sessions of its owner', async () => {
  const [here, elsewhere] = [await till.signIn(cashier), await till.signIn(cashier)];
  const before = till.nudges;
  const wrong = { currentPin: '0000', newPin: '24680' };
  expect(await here.refusal('POST /api/me/pin', wrong)).toMatchObject({ error: 'wrong_pin' });
  expect(till.nudges).toBe(before);

  expect(await here.post('/api/me/pin', { currentPin: TEST_PIN, newPin: '24680' })).toEqual({ ok: true });
  expect(till.nudges).toBe(before + 1);
  await here.get('/api/me');
  expect(await elsewhere.refusal('GET /api/me')).toMatchObject({ status: 401 });
});

test('a new PIN that is sent again, since its answer got lost, counts as no wrong one', async () => {
  const { sessionId } = shop.addStaff('cashier');
  const headers = {
    'content-type': 'application/json',
    cookie: `kavru_sid=${sessionId}`,
    'x-request-id': newId(),
  };
  const change = () =>
    till.send('POST', '/api/me/pin', headers, JSON.stringify({ currentPin: TEST_PIN, newPin: '24680' }));
  expect([(await change()).status, (await change()).status]).toEqual([200, 200]);
});

test("a manager's PIN is not reset by whoever finds an open session", async () => {
  const { staffId } = shop.addStaff('admin');
  const reset = (body: object, of = staffId) => till.call(owner, `POST /api/staff/${of}/pin`, body);
  expect(await reset({ newPin: '97531' })).toMatchObject({
    status: 401,
    body: { error: 'step_up_required' },
  });
  expect(await reset({ newPin: '97531' }, owner.staffId)).toMatchObject({
    status: 409,
    body: { error: 'self_staff_change' },
  });

  const { pin: actorPin, totpCode: actorTotpCode } = enrolledManager(shop.engine, owner)();
  expect(await reset({ newPin: '97531', actorPin, actorTotpCode })).toMatchObject({ status: 200 });
  await till.openScreen().post('/api/login', { staffId, pin: '97531' });
});

test('a colleague who lost the authenticator gets a new start, once', async () => {
  const admin = shop.addStaff('admin');
  enrolledManager(shop.engine, admin);
  const route = `POST /api/staff/${admin.staffId}/mfa-reset`;
  expect(await till.call(owner, route)).toMatchObject({ status: 200, body: { ok: true } });
  expect(await till.call(owner, route)).toMatchObject({ status: 409, body: { error: 'no_mfa_enrolled' } });
});

test('the staff screens know which rights a role may hold', async () => {
  const { body } = await till.call(owner, 'GET /api/permissions');
  expect(Object.keys(body)).toEqual(['areas', 'permissions', 'roles']);
  expect(body.permissions).toContainEqual(expect.objectContaining({ key: 'staff.owner', assignable: false }));
});
