/*
 * Sells seeded random baskets in two currencies, takes each sale back piece by piece and compares
 * the sums in whole minor units, so that a single lost centime shows. The three tests of a
 * currency share one shop, one dice and the map returnsOf: the first fills it with sales, the
 * second adds their returns, the third expects stock, credit and points back where they began and
 * closes the shift. They must run in that order; alone, the later ones would find no sales.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { addProduct, addPromotion, addTax, of } from '@kavru/tests/support/catalogue';
import { type Dice, dice } from '@kavru/tests/support/dice';
import {
  addCustomer,
  card,
  cash,
  credit,
  openSellingShop,
  points,
  type SellingShop,
  usePoints,
  wave,
} from '@kavru/tests/support/selling-shop';
import { describe, expect, it } from 'vitest';
import type { Discount, SaleLineRequest, SaleRequest, TenderRequest } from '../basket/requests.ts';
import type { Return } from '../returns/return-record.ts';
import type { Sale } from './sale-types.ts';

// Several hundred sales that nobody would think of, and what must hold for every one of them.

const BASKETS = 120;

/**
 * The position of a product picks its price and its tax category in openBusyShop, so a new name
 * here needs a price at the same place in both price lists.
 */
const PRODUCTS = ['tea', 'milk', 'saffron', 'nails', 'coat'];
const SOLD_BY_WEIGHT = new Set(['saffron', 'nails']);

function openBusyShop(currency: string): SellingShop {
  const prices =
    currency === 'XOF' ? [25, 333, 7999, 1, 15_000] : ['0.05', '7.77', '79.99', '0.01', '349.90'];
  const shop = openSellingShop({}, currency);
  addTax(shop, 'vat7', '7', true);
  addTax(shop, 'vat14', '14', false);
  for (const [index, product] of PRODUCTS.entries()) {
    const taxCategory = ['vat20', 'vat7', 'vat14'][index % 3]!;
    const unit = SOLD_BY_WEIGHT.has(product) ? 'kg' : 'piece';
    addProduct(shop, product, { unitPrice: String(prices[index]), tax_category_id: taxCategory, unit });
  }
  addPromotion(shop, { target_kind: 'product', target_id: 'milk', value: '33.33' });
  addPromotion(shop, { kind: 'basket_threshold', threshold: '500', basket_kind: 'percent', value: '7' });
  // The ceiling lies above what a run can put on credit, so that no sale is refused for it: at
  // list price, 120 baskets of six lines of nine coats at 15 000 come to 97 200 000.
  addCustomer(shop, 'awa', { credit_ceiling: '100000000' });
  usePoints(shop, 'awa', 100_000_000);
  return shop;
}

function someLines({ whole, chance }: Dice): SaleLineRequest[] {
  return Array.from({ length: whole(1, 6) }, () => {
    const product = PRODUCTS[whole(0, PRODUCTS.length - 1)]!;
    // Three digits from 100 up keep a weight between 0.100 and 9.999, so no line has a quantity of
    // zero.
    const quantity = SOLD_BY_WEIGHT.has(product) ? `${whole(0, 9)}.${whole(100, 999)}` : String(whole(1, 9));
    // The digits are joined as text: 12 and 5 give 12.5 percent, not 12.05. The most is 99.99,
    // which stays under the full price.
    const discount = { kind: 'percent', value: `${whole(0, 99)}.${whole(0, 99)}`, reason: 'geste' } as const;
    return of(product, quantity, chance(30) ? { discount } : {});
  });
}

/** Pays an amount in up to five ways, and cash for the rest, sometimes too much of it. */
function somePayment({ whole, chance }: Dice, total: Fixed): TenderRequest[] {
  const tenders: TenderRequest[] = [];
  let due = total;
  for (const pay of [card, credit, points, wave]) {
    // Below ten units a tenth would be cut to nothing; such a rest is left to cash.
    if (!chance(35) || due.units < 10n) continue;
    // Takes one to ten tenths of what is still due, multiplied before it is divided: 3 tenths of
    // 1005 units are 301. A part is at most the rest due, so these ways never overpay, and ten
    // tenths leave nothing for the ways after it.
    const part = Fixed.fromUnits((due.units * BigInt(whole(1, 10))) / 10n, total.scale);
    if (part.isZero()) continue;
    tenders.push(pay(part.toString()));
    due = due.sub(part);
  }
  // Too much is given in cash alone, as change comes from cash. When nothing is due there is no
  // cash tender, and the extra is dropped.
  const extra = Fixed.fromUnits(chance(50) ? BigInt(whole(1, 5000)) : 0n, total.scale);
  return due.isZero() ? tenders : [...tenders, cash(due.add(extra).toString())];
}

function someSale(shop: SellingShop, throws: Dice): Sale {
  const lines = someLines(throws);
  const discounts: (Discount | null)[] = [
    null,
    null,
    { kind: 'percent', value: '12.5', reason: 'fidèle' },
    { kind: 'amount', value: '1', reason: 'arrondi' },
  ];
  let basketDiscount = discounts[throws.whole(0, 3)] ?? null;
  const { tenantId, device, engine } = shop;
  const scale = engine.moneyScaleOf(tenantId);
  const quoted = engine.quote(tenantId, lines, null, { deviceId: device.deviceId });
  // Taking an amount of 1 off needs a basket worth more than that, which 0.100 kg of nails is not.
  if (Fixed.fromString(quoted.subtotal, scale).cmp(Fixed.fromString('2', scale)) < 0) basketDiscount = null;
  const { total } = engine.quote(tenantId, lines, basketDiscount, { deviceId: device.deviceId });
  const tenders = somePayment(throws, Fixed.fromString(total, scale));
  const more: Partial<SaleRequest> = { basketDiscount, customerId: 'awa', loyaltyCustomerId: 'awa' };
  if (!throws.chance(20)) return shop.sell(lines, tenders, more);
  const tip = { amount: String(throws.whole(1, 9)), method: 'cash' } as const;
  // The tip brings a cash tender of its own, since the other tenders cover just the goods.
  return shop.sell(lines, [...tenders, cash(tip.amount)], { ...more, tip });
}

describe.each([
  ['MAD', 20260115],
  ['XOF', 4711],
])('whatever is sold in %s', (currency, seed) => {
  const shop = openBusyShop(currency);
  const throws = dice(seed);
  const scale = shop.engine.moneyScaleOf(shop.tenantId);
  const units = (amount: string | null | undefined) => Fixed.fromString(amount ?? '0', scale).units;
  const sum = (amounts: (string | null | undefined)[]) => amounts.reduce((all, one) => all + units(one), 0n);
  const returnsOf = new Map<Sale, Return[]>();

  it('lines, totals and tenders come to the same', () => {
    for (let basket = 0; basket < BASKETS; basket++) {
      const sale = someSale(shop, throws);
      returnsOf.set(sale, []);
      expect(sum(sale.lines.map((line) => line.lineTotal))).toBe(units(sale.total));
      expect(sum(sale.lines.map((line) => line.lineSubtotal))).toBe(units(sale.subtotal));
      expect(sum([sale.subtotal, sale.taxTotal])).toBe(units(sale.total));
      expect(sum(sale.lines.map((line) => line.basketDiscountShare))).toBe(units(sale.basketDiscount?.total));
      expect(sum(sale.lines.map((line) => line.promotionBasketShare))).toBe(
        units(sale.promotionBasket?.total),
      );
      // For goods of 10.00 and a tip of 3.00, cash of 12.00 and 3.00 makes 15.00; less 2.00 change
      // and the tip, 10.00 is kept.
      const kept =
        sum(sale.tenders.map(({ amount }) => amount)) - units(sale.changeGiven) - units(sale.tip?.amount);
      expect(kept).toBe(units(sale.total));
      expect(sale.receiptNumber).toBe(`T-${String(basket + 1).padStart(6, '0')}`);
    }
  });

  it('every refund is paid in full, and all refunds of a sale come to what it cost', () => {
    for (const [sale, returns] of returnsOf) {
      for (const [index, line] of sale.lines.entries()) {
        let left = Fixed.fromString(line.quantity, 3);
        while (!left.isZero()) {
          // Takes the whole rest or half of it, rounded up: 0.005 can go back as 0.003, 0.001 and
          // 0.001. Without the added unit, half of 0.001 would be zero and the loop might not end.
          const part = throws.chance(40) ? left : Fixed.fromUnits((left.units + 1n) / 2n, 3);
          const refundMobileMoney = { provider: 'wave', reference: 'TX 2' } as const;
          const back = shop.takeBack(sale, [[index, part.toString()]], { refundMobileMoney });
          const { refundCash, refundToCredit, refundToPoints, refundToMobileMoney } = back;
          expect(sum([refundCash, refundToCredit, refundToPoints, refundToMobileMoney])).toBe(
            units(back.refundTotal),
          );
          expect(units(refundCash)).toBeGreaterThanOrEqual(0n);
          returns.push(back);
          left = left.sub(part);
        }
      }
      expect(sum(returns.map((back) => back.refundTotal))).toBe(units(sale.total));
      expect(sum(returns.map((back) => back.refundTaxTotal))).toBe(units(sale.taxTotal));
      const paidBy = (method: string) =>
        sum(sale.tenders.filter((tender) => tender.method === method).map(({ amount }) => amount));
      // A return has no way back to a card: as these three ways get exactly what they paid, the
      // card's part is refunded in cash.
      expect(sum(returns.map((back) => back.refundToCredit))).toBe(paidBy('credit'));
      expect(sum(returns.map((back) => back.refundToPoints))).toBe(paidBy('loyalty'));
      expect(sum(returns.map((back) => back.refundToMobileMoney))).toBe(paidBy('mobile_money'));
    }
  });

  it('nothing is left of it in stock, on the carnet, in points and in the books', () => {
    const { engine, tenantId, device, owner } = shop;
    expect(engine.verifyStockProjection(tenantId).mismatches).toEqual([]);
    const onHand = engine.stockOnHandMap(tenantId, device.outletId);
    // A Set keeps one value if the products agree, so a single product off zero fails this, and so
    // does an empty map.
    expect(new Set(onHand.values())).toEqual(new Set(['0.000']));
    expect(units(engine.getCustomerBalance(tenantId, 'awa'))).toBe(0n);
    expect(engine.getLoyaltyBalance(tenantId, 'awa')).toBe(100_000_000);
    expect(engine.verifyAuditChain(device.deviceId).breaks).toEqual([]);

    const sales = [...returnsOf.keys()];
    const refunded = sum([...returnsOf.values()].flat().map((back) => back.refundCash));
    // A cash tip is in cashTendered and not in changeGiven, so it stays counted in the drawer;
    // returns give back the sale's total without it.
    const taken = sum(sales.map((sale) => sale.cashTendered)) - sum(sales.map((sale) => sale.changeGiven));
    const { expectedCash } = engine.closeShift({ ...owner, scope: device, countedCash: '0' });
    expect(units(expectedCash)).toBe(taken - refunded);
  });
});
