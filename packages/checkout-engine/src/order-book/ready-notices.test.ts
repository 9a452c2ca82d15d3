import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it } from 'vitest';
import { purgeNotifyData } from './ready-notices.ts';

it('forgets phone numbers as soon as no notice needs them', () => {
  const { db, tenantId } = openTestShop();
  const now = Date.parse('2026-03-02T12:00:00.000Z');
  const order = (orderId: string, values: Record<string, string>) =>
    insertRow(db, 'cafe_order', {
      order_id: orderId,
      tenant_id: tenantId,
      register_id: orderId,
      mode: 'emporter',
      payment: 'now',
      status: 'open',
      notify_phone: '+212600000000',
      created_at: '2026-03-02T11:00:00.000Z',
      ...values,
    });
  const notice = (orderId: string, status: string, createdAt: string) =>
    insertRow(db, 'notification_outbox', {
      tenant_id: tenantId,
      order_id: orderId,
      kind: 'order_ready',
      recipient: '+212600000000',
      status,
      created_at: createdAt,
    });
  order('waiting', {});
  notice('waiting', 'pending', '2026-03-02T11:30:00.000Z');
  order('handed over', { handed_over_at: '2026-03-02T11:30:00.000Z' });
  order('cancelled', { status: 'cancelled' });
  order('yesterday', { created_at: '2026-03-01T11:59:59.999Z' });
  order('told', {});
  notice('told', 'sent', '2026-03-02T11:50:00.000Z');
  order('too late', {});
  notice('too late', 'pending', '2026-03-02T11:29:59.999Z');

  expect(purgeNotifyData(db, { tenantId, now })).toEqual({ notifications: 2, orders: 5 });
  expect(db.all('SELECT order_id FROM cafe_order WHERE notify_phone IS NOT NULL')).toEqual([
    { order_id: 'waiting' },
  ]);
  expect(db.all('SELECT order_id FROM notification_outbox WHERE recipient IS NOT NULL')).toEqual([
    { order_id: 'waiting' },
  ]);
});
