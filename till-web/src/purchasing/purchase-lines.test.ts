/*
 * Checks how typed purchase lines become goods to send, for new documents and for deliveries
 * against an order. Most cases start from one valid line and change a few fields, so that each
 * shows a single rule. The real pack and parsing code runs, with nothing mocked.
 */
import { expect, it } from 'vitest';
import type { PurchaseOrderLine } from '../api/calls/purchasing-api.ts';
import type { PacksByProduct } from '../stock/entries/pack-fields.tsx';
import { deliveredToSend, expectedLines, isOverReceived } from './delivered-lines.ts';
import { emptyPurchaseLine, goodsOfLines, type LineRules, type TypedGoods } from './purchase-lines.ts';

const quarter = { packId: 'bag', active: true, unit: 'kg', factor: '0.250' };
/**
 * The phone has a pack as well, to show that serial numbers win over it.
 */
const RULES: LineRules = {
  products: [
    { productId: 'coffee', unit: 'kg' },
    { productId: 'phone', unit: 'kg', serialTracking: 'serial' },
  ],
  packs: { coffee: [quarter], phone: [quarter] } as unknown as PacksByProduct,
  costRequired: true,
  serialMode: 'in',
};

/**
 * Two units of coffee at 30 unless `typed` says otherwise.
 */
const read = (typed: Partial<TypedGoods>, rules = RULES) =>
  goodsOfLines(
    [{ ...emptyPurchaseLine(), productId: 'coffee', quantity: '2', cost: '30', ...typed }],
    rules,
  )[0];

// Two bags of 0.250 kg are 0.500 kg, and 30 a bag is 120 a kilo. For the phone three numbers make
// the quantity, and the typed 2 is ignored.
it.each<[Partial<TypedGoods>, object]>([
  [
    { quantity: '2,5', cost: '12,' },
    { quantity: '2.5', unitCost: '12' },
  ],
  [{ packId: 'bag' }, { quantity: '0.500', unitCost: '120.0000' }],
  [
    { productId: 'phone', packId: 'bag', serialText: 'A1\nA2\nA3' },
    { quantity: '3', unitCost: '30', serials: ['A1', 'A2', 'A3'] },
  ],
])('sends %j in the unit of the product', (typed, sent) => {
  expect(read(typed)).toMatchObject(sent);
});

// 0.003 of a bag would be 0.00075 kg, which is refused and not rounded.
it.each<[Partial<TypedGoods>, string]>([
  [{ productId: '' }, 'Choisissez un produit'],
  [{ quantity: '0,000' }, 'Quantité invalide'],
  [{ cost: '1.23456' }, 'Coût unitaire invalide'],
  [{ cost: '' }, 'Coût unitaire invalide'],
  [{ packId: 'bag', cost: '' }, 'Coût unitaire invalide'],
  [{ packId: 'bag', quantity: '0.003' }, 'Quantité inexacte'],
  [{ productId: 'phone' }, 'Indiquez le numéro de chaque article'],
  [{ productId: 'phone', serialText: 'A1\nA1' }, 'saisi deux fois'],
])('refuses %j before anything is sent', (typed, problem) => {
  expect(() => read(typed)).toThrow(problem);
});

it('lets an order count units without their numbers, and go without a cost', () => {
  expect(read({ productId: 'phone', cost: '' }, { products: RULES.products })).toEqual({
    productId: 'phone',
    quantity: '2',
    unitCost: null,
  });
});

it('proposes what an order still expects, and measures an excess in the unit of the product', () => {
  const ordered = (poLineId: string, quantityRemaining: string) =>
    ({ poLineId, productId: 'coffee', quantityRemaining, unitCostExpected: null }) as PurchaseOrderLine;
  // `isOverReceived` blanks the cost; were it required, 11 bags would be refused and not reported
  // as an excess.
  const rules = { ...RULES, costRequired: false };
  const lines = expectedLines({ lines: [ordered('full', '0.000'), ordered('short', '2.500')] });
  const line = lines[0]!;
  expect(deliveredToSend(lines, rules)).toMatchObject([
    { poLineId: 'short', quantity: '2.5', unitCost: null },
  ]);
  // 10 bags are exactly the 2.5 kg expected, 11 are 2.75, and `x` is no number.
  expect(
    ['10', '11', 'x'].map((quantity) => isOverReceived({ ...line, packId: 'bag', quantity }, rules)),
  ).toEqual([false, true, false]);
  expect(() => deliveredToSend([{ ...line, quantity: '0,0' }], rules)).toThrow('au moins une quantité');
});
