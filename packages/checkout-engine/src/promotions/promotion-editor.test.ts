/*
 * Saves and lists promotions through the engine of a fresh test shop, then checks what was stored,
 * refused, audited and offered. Promotions of the till are made with savePromotion; central ones
 * and the transfer feed are inserted as rows, since they do not originate here. Each save starts
 * from one valid promotion and changes only what the test is about, so a refusal can be put down
 * to that change.
 */
import { PromotionOutletsInvalidError } from '@kavru/domain/promotion-rules';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { ProductNotFoundError } from '../catalogue/errors.ts';
import { PermissionDeniedError } from '../errors.ts';
import { PromotionCentralReadOnlyError } from './errors.ts';
import type { PromotionInput } from './promotion-editor.ts';

/**
 * The blanks around the name are deliberate: they show that saving trims it.
 */
const TEN_PERCENT: PromotionInput = {
  name: ' Ramadan ',
  kind: 'percent_off',
  targetKind: 'all',
  targetId: null,
  value: '10',
  buyQty: null,
  getQty: null,
  threshold: null,
  basketKind: null,
  startsAt: null,
  endsAt: null,
  priority: 0,
  active: true,
};

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

/**
 * Without an id a promotion is created; with one, that promotion is changed. Fields not named fall
 * back to TEN_PERCENT, not to what was stored.
 */
const save = (different: Partial<PromotionInput> = {}, promotionId?: string) =>
  shop.engine.savePromotion({ ...shop.owner, promotionId, promotion: { ...TEN_PERCENT, ...different } });
const list = (opts?: { includeHistory: boolean }) =>
  shop.engine.listPromotions(shop.tenantId, opts).map(({ name }) => name);

describe('a promotion of the till', () => {
  it('is created, changed and switched off, and stays on the till', () => {
    const created = save();
    expect(created).toMatchObject({ name: 'Ramadan', origin: 'local', outletIds: null, active: true });
    const changed = save({ name: 'Aïd', active: false }, created.promotionId);
    // The time of the change is taken from the result itself, so the comparison proves that
    // everything else stayed as created.
    expect(changed).toEqual({ ...created, name: 'Aïd', active: false, updatedAt: changed.updatedAt });
    expect(shop.engine.listAuditEvents(shop.tenantId)).toMatchObject([
      { action: 'promotion.updated', subjectId: created.promotionId, detail: { name: 'Aïd', active: false } },
      { action: 'promotion.created', staffId: shop.owner.staffId },
    ]);
    // Neither save left an event for the cloud.
    expect(shop.engine.countPendingOutbox()).toBe(0);
  });

  it('on the whole basket has no target', () => {
    const basket = { kind: 'basket_threshold', basketKind: 'percent', threshold: '200' } as const;
    // No product p1 exists, yet this is not refused: for a basket promotion the target is dropped
    // instead of looked up.
    const saved = save({ ...basket, targetKind: 'product', targetId: 'p1' });
    expect(saved).toMatchObject({ targetKind: 'all', targetId: null, threshold: '200' });
  });

  it('can be for one category', () => {
    const targetId = shop.engine.ensureCategory(shop.tenantId, 'Thés');
    expect(save({ targetKind: 'category', targetId })).toMatchObject({ targetKind: 'category', targetId });
  });

  it('keeps its outlets until a change names them', () => {
    // Ids are trimmed, put in lower case and freed of duplicates, so three entries become two.
    const { promotionId } = save({ outletIds: ['A1', 'a1', ' b2 '] });
    // Leaving outletIds out keeps the stored ones, null lifts the limit, and an empty list is
    // refused because it would name no outlet.
    expect(save({}, promotionId).outletIds).toEqual(['a1', 'b2']);
    expect(save({ outletIds: null }, promotionId).outletIds).toBeNull();
    expect(() => save({ outletIds: [] }, promotionId)).toThrow(PromotionOutletsInvalidError);
  });

  // 101 is more than a whole price in percent; the other two name a target that the shop does not
  // have.
  it.each([
    [{ value: '101' }, RangeError],
    [{ targetKind: 'product', targetId: 'p1' }, ProductNotFoundError],
    [{ targetKind: 'category', targetId: 'c1' }, new RangeError('unknown category')],
  ] as const)('is refused with %j, and nothing is written', (different, refusal) => {
    expect(() => save(different)).toThrow(refusal);
    expect(() => save({}, 'nobody')).toThrow('unknown promotion');
    // The empty list and the empty audit trail show that a refusal leaves neither a promotion nor
    // a record behind.
    expect(list()).toEqual([]);
    expect(shop.engine.listAuditEvents(shop.tenantId)).toEqual([]);
  });

  it('is not for a cashier to define', () => {
    const attempt = () => shop.engine.savePromotion({ ...shop.cashier, promotion: TEN_PERCENT });
    expect(attempt).toThrow(PermissionDeniedError);
  });
});

it('shows central promotions beside the others without letting them be changed here', () => {
  // Written as a row because savePromotion makes local promotions only.
  const central = (name: string, status: string, priority: number) =>
    insertRow(shop.db, 'promotion', {
      promotion_id: name,
      tenant_id: shop.tenantId,
      name,
      kind: 'percent_off',
      target_kind: 'all',
      origin: 'central',
      central_status: status,
      priority,
    });
  save({ name: 'off', active: false, priority: 9 });
  save({ name: 'local' });
  central('central', 'active', 5);
  central('old', 'withdrawn', 7);
  // Active ones come first, by falling priority: 5 before 0. "off" is last despite its 9, and the
  // withdrawn one appears only with the history, where its 7 puts it first.
  expect(list()).toEqual(['central', 'local', 'off']);
  expect(list({ includeHistory: true })).toEqual(['old', 'central', 'local', 'off']);
  expect(() => save({}, 'central')).toThrow(new PromotionCentralReadOnlyError('central'));
});

it('offers its own outlet first, then those known from the transfer feed', () => {
  const { engine, db, tenantId, device } = shop;
  const own = { outletId: device.outletId, current: true };
  const choices = () => engine.promotionOutletChoices(tenantId);
  // Before the feed has brought anything, the till knows its own outlet by id but not by name.
  expect(choices()).toEqual({ currentOutletId: device.outletId, outlets: [{ ...own, name: null }] });

  // The own outlet comes second and in capitals, to show that it is still recognised and not
  // offered twice. The entry without an id is left out.
  const outlets = [
    { outletId: 'other', name: 'Médina', registers: [] },
    { outletId: device.outletId.toUpperCase(), name: 'Port' },
    { name: 'damaged' },
  ];
  insertRow(db, 'transfer_sync_state', {
    tenant_id: tenantId,
    destinations_json: JSON.stringify({ outlets }),
  });
  // The own outlet keeps the till's spelling of its id and takes only the name from the feed.
  expect(choices().outlets).toEqual([
    { ...own, name: 'Port' },
    { outletId: 'other', name: 'Médina', current: false },
  ]);
});
