import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { auditRoutes } from './audit-routes.ts';

test('the trail names who acted, and no limit breaks it', async () => {
  const shop = openTestShop();
  const { db, tenantId, owner } = shop;
  const add = (action: string, staff_id: string | null, occurred_at = '2026-01-15') =>
    insertRow(db, 'audit_event', { tenant_id: tenantId, action, staff_id, occurred_at });
  for (let count = 0; count < 250; count++) add('old', 'gone', '2026-01-05');
  add('known', owner.staffId);
  add('by itself', null);

  const till = await openTill(shop, [auditRoutes]);
  const read = async (query = '') => (await till.call(owner, `GET /api/audit${query}`)).body;
  const newest = [
    { action: 'by itself', staffName: null },
    { action: 'known', staffName: 'Test owner' },
    { action: 'old', staffName: null },
  ];
  expect(await read('?limit=3.7')).toMatchObject(newest);
  expect(await read()).toHaveLength(200);
  expect(await read('?limit=')).toHaveLength(1);
  expect(await read('?limit=abc')).toHaveLength(100);
});
