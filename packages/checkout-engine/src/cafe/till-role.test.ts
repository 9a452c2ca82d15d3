import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { describe, expect, it } from 'vitest';
import { cafeLinkFresh } from './hub-link.ts';
import { holderPrefix } from './order-numbers.ts';

function cafeWith(rows: Record<string, Record<string, string | number>>) {
  const shop = openTestShop();
  for (const [table, values] of Object.entries({ cafe_setting: { enabled: 1 }, ...rows })) {
    insertRow(shop.db, table, { tenant_id: shop.tenantId, ...values });
  }
  return shop;
}

const kds_setting = { enabled: 1 };
const kds_screen = { kind: 'till', status: 'active', till_device_id: 'terrace', till_prefix: 'T2' };
const cafe_link = { status: 'active', prefix: 'T3', hub_device_id: 'counter' };

describe('the role of a till', () => {
  it.each([
    ['alone', {}, 'single', null],
    ['with screens but no other till', { kds_setting }, 'single', null],
    ['with a paired till', { kds_setting, kds_screen }, 'hub', 'T1'],
    [
      'whose paired till was revoked',
      { kds_setting, kds_screen: { ...kds_screen, revoked_at: 'x' } },
      'single',
      null,
    ],
    ['with its screens off', { kds_screen }, 'single', null],
    ['linked to a hub', { kds_setting, kds_screen, cafe_link }, 'secondary', 'T3'],
    ['waiting for its hub', { cafe_link: { ...cafe_link, status: 'pending' } }, 'single', null],
    ['linked but no café', { cafe_link, cafe_setting: { enabled: 0 } }, 'single', null],
  ])('%s', (_case, rows, role, prefix) => {
    const { engine, tenantId } = cafeWith(rows);
    expect([engine.cafeTillRole(tenantId), engine.currentOrderPrefix(tenantId)]).toEqual([role, prefix]);
  });
});

it('names the till that holds an order', () => {
  const hub = cafeWith({ kds_setting, kds_screen });
  expect(holderPrefix(hub.db, hub.tenantId, 'terrace')).toBe('T2');

  const hub_state_json = JSON.stringify({ tills: [{ deviceId: 'terrace', prefix: 'T2', name: null }] });
  const { db, tenantId } = cafeWith({ cafe_link: { ...cafe_link, hub_state_json } });
  const holders = [null, 'counter', 'terrace', 'stranger'];
  expect(holders.map((holder) => holderPrefix(db, tenantId, holder))).toEqual(['T3', 'T1', 'T2', null]);

  db.run("UPDATE cafe_link SET hub_state_json = '{'");
  expect(holderPrefix(db, tenantId, 'terrace')).toBeNull();
});

it.each([
  ['active', 14_999, true],
  ['active', 15_000, false],
  ['active', -10_000, true],
  ['active', -15_000, false],
  ['pending', 0, false],
] as const)('takes a link that is %s and answered %d ms ago for fresh: %s', (status, ago, fresh) => {
  const lastOkAt = '2026-01-15T11:00:00.000Z';
  expect(cafeLinkFresh({ status, lastOkAt }, Date.parse(lastOkAt) + ago)).toBe(fresh);
});
