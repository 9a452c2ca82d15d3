import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { withTransaction } from '../../store/transaction.ts';
import { applyCentralPromotionsInTx } from './central-promotions.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const promotion = {
  name: ' Rentrée ',
  kind: 'percent_off',
  targetKind: 'all',
  value: '10',
  priority: 5,
  active: true,
  allOutlets: true,
};
const state = (
  version: number,
  definition: Record<string, unknown> = {},
  more: Record<string, unknown> = {},
) => ({
  promotionId: 'Promo-1',
  version,
  status: 'active',
  promotion: { ...promotion, ...definition },
  createdAt: '2026-01-01T08:00:00.000Z',
  updatedAt: `2026-01-0${version}T09:00:00.000Z`,
  updatedBy: 'Salma',
  ...more,
});
const receive = (...entries: unknown[]) =>
  withTransaction(shop.db, () =>
    applyCentralPromotionsInTx(shop.engine.db, shop.tenantId, shop.device.deviceId, entries),
  );
const stored = () => shop.engine.listPromotions(shop.tenantId, { includeHistory: true });
const lastEvent = () => shop.engine.listAuditEvents(shop.tenantId)[0];

describe('a promotion of the owner', () => {
  it('follows the newest state, under one id and with the cloud’s creation time', () => {
    expect(receive(state(2))).toBe(1);
    expect(stored()).toMatchObject([
      {
        promotionId: 'promo-1',
        name: 'Rentrée',
        value: '10',
        active: true,
        outletIds: null,
        origin: 'central',
        centralVersion: 2,
        createdAt: '2026-01-01T08:00:00.000Z',
      },
    ]);
    expect(receive(state(2), state(1))).toBe(0);
    expect(shop.engine.listAuditEvents(shop.tenantId)).toHaveLength(1);

    const later = { promotionId: 'PROMO-1', status: 'archived', createdAt: '2026-02-02T08:00:00.000Z' };
    expect(receive(state(3, { value: '20', allOutlets: false }, later))).toBe(1);
    expect(stored()).toMatchObject([
      {
        value: '20',
        active: false,
        outletIds: [shop.device.outletId.toLowerCase()],
        centralStatus: 'archived',
        createdAt: '2026-01-01T08:00:00.000Z',
        updatedAt: '2026-01-03T09:00:00.000Z',
      },
    ]);
    expect(lastEvent()).toMatchObject({
      action: 'promotion.central_received',
      staffId: null,
      subjectId: 'promo-1',
      detail: { version: 3, status: 'archived', previousStatus: 'active', allOutlets: false, by: 'Salma' },
    });
  });

  it('ends when it is withdrawn, and can come back', () => {
    const withdrawn = (version: number) => ({ promotionId: 'Promo-1', version, status: 'withdrawn' });
    expect(receive(withdrawn(1))).toBe(0);
    expect(lastEvent()).toBeUndefined();
    receive(state(2));
    expect(receive(withdrawn(3))).toBe(1);
    expect(stored()).toMatchObject([{ name: 'Rentrée', active: false, centralStatus: 'withdrawn' }]);
    expect(lastEvent()?.detail).toEqual({
      version: 3,
      status: 'withdrawn',
      previousStatus: 'active',
      name: 'Rentrée',
      by: 'cloud',
    });
    expect(receive(state(4))).toBe(1);
    expect(stored()).toMatchObject([{ active: true, centralStatus: 'active' }]);
  });

  it('stays in its last valid form when a newer one cannot be applied', () => {
    receive(state(1));
    expect(receive(state(2, { priority: 1001, targetKind: 'category', target: 'Thés' }))).toBe(0);
    expect(stored()).toMatchObject([{ centralVersion: 1, active: true, targetKind: 'all' }]);
    expect(lastEvent()).toMatchObject({
      action: 'promotion.central_skipped',
      detail: { version: 2, reason: 'priority must be a whole number 0–1000' },
    });
    expect(shop.engine.listCategories(shop.tenantId)).toMatchObject([{ nameFr: 'Thés' }]);
  });

  it('finds its target on this till', () => {
    const categoryId = withTransaction(shop.db, () => shop.engine.ensureCategory(shop.tenantId, 'Épicerie'));
    const basket = { kind: 'basket_threshold', basketKind: 'amount', threshold: '100', target: 'x' };
    receive(
      state(1, { targetKind: 'category', target: 'épicerie ' }, { promotionId: 'a' }),
      state(1, { targetKind: 'product', target: 'not here yet' }, { promotionId: 'b' }),
      state(1, { ...basket, targetKind: 'product' }, { promotionId: 'c' }),
    );
    expect(new Map(stored().map((each) => [each.promotionId, each.targetId]))).toEqual(
      new Map([
        ['a', categoryId],
        ['b', 'not here yet'],
        ['c', null],
      ]),
    );
  });

  it('takes amounts of a currency without decimals as the cloud writes them', () => {
    insertRow(shop.db, 'locale_setting', { tenant_id: shop.tenantId, currency: 'XOF' });
    const basket = { kind: 'basket_threshold', basketKind: 'amount', threshold: '5000.00', value: '500.00' };
    expect(receive(state(1, basket))).toBe(1);
    expect(receive(state(2, { ...basket, value: '499.50' }))).toBe(0);
    expect(stored()).toMatchObject([{ threshold: '5000', value: '500', centralVersion: 1 }]);
  });

  it('never touches another shop’s promotion, nor one of this till', () => {
    const other = { name: 'x', kind: 'percent_off', target_kind: 'all' };
    insertRow(shop.db, 'promotion', { ...other, promotion_id: 'foreign', tenant_id: 'other' });
    insertRow(shop.db, 'promotion', { ...other, promotion_id: 'mine', tenant_id: shop.tenantId });
    const cases: [unknown, string][] = [
      [state(1, {}, { promotionId: 'Foreign' }), 'promotion foreign belongs to a different tenant'],
      [state(1, {}, { promotionId: 'Mine' }), 'central promotion mine collides with a local promotion'],
      [state(0), 'malformed central promotion "Promo-1"'],
      [state(1, {}, { status: 'paused' }), 'malformed central promotion "Promo-1"'],
      [state(1, {}, { promotion: null }), 'malformed central promotion "Promo-1"'],
      [state(1, {}, { promotionId: 'x'.repeat(65) }), `malformed central promotion "${'x'.repeat(65)}"`],
    ];
    for (const [entry, message] of cases) expect(() => receive(state(1), entry)).toThrow(message);
    expect(stored()).toMatchObject([{ promotionId: 'mine', origin: 'local' }]);
  });
});
