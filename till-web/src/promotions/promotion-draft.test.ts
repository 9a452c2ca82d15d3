import { promotionAppliesAtOutlet } from '@kavru/domain/promotion-rules';
import { expect, it } from 'vitest';
import { type PromotionDraft, promotionBody, promotionDraft } from './promotion-draft.ts';
import { outletLabel, promotionRuleText } from './promotion-texts.ts';

const typed = {
  ...promotionDraft(undefined),
  targetId: 'p',
  value: '12,5',
  buyQty: '2',
  getQty: '1',
  threshold: '100,',
};

it.each<[PromotionDraft['kind'], object]>([
  [
    'percent_off',
    { targetId: 'p', value: '12.5', buyQty: null, getQty: null, threshold: null, basketKind: null },
  ],
  ['multi_buy', { buyQty: 2, getQty: null }],
  ['buy_get', { buyQty: 2, getQty: 1 }],
  [
    'basket_threshold',
    { targetKind: 'all', targetId: null, buyQty: null, threshold: '100', basketKind: 'percent' },
  ],
])('%s sends only its own fields', (kind, body) => {
  expect(promotionBody({ ...typed, kind })).toMatchObject(body);
});

it.each([
  ['buy_get', '100', '2 achetés, 1 offert(s)'],
  ['buy_get', '100.00', '2 achetés, 1 à −100.00 %'],
  ['basket_threshold', '12.5', 'Dès 100,00 MAD : −12.5 %'],
  ['amount_off', '1.5', '−1,50 MAD par unité'],
] as const)('%s of %s reads "%s"', (kind, value, text) => {
  expect(promotionRuleText({ kind, value, buyQty: 2, getQty: 1, threshold: '100', basketKind: null })).toBe(
    text,
  );
});

it('an outlet is the same in capitals', () => {
  const outlets = { currentOutletId: 'AB', outlets: [{ outletId: 'AB', name: 'Centre', current: true }] };
  expect(outletLabel(outlets, 'ab')).toBe('Centre (ce magasin)');
  expect(promotionAppliesAtOutlet({ outletIds: ['ab'] }, outlets.currentOutletId)).toBe(true);
  expect(promotionAppliesAtOutlet({ outletIds: ['cd'] }, outlets.currentOutletId)).toBe(false);
});
