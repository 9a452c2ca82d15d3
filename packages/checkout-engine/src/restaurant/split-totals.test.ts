/*
 * Deals random café checks, then splits and moves random quantities between them, once in the
 * default currency and once in XOF. After every attempt, accepted or refused, the line amounts
 * over all resulting checks must still equal the first check's amount.
 */
import { addProduct, addTax, of } from '@kavru/tests/support/catalogue';
import { dice } from '@kavru/tests/support/dice';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { expect, test } from 'vitest';
import { TransferRefusedError } from './errors.ts';

const CHECKS = 12;

/** Where tax comes on top of the price, each bill rounds its own, so the amounts before it are added up. */
const DISHES = {
  wine: ['12.99', 'vat20'],
  soup: ['7.77', 'vat10 on top'],
  bread: ['0.05', 'vat10 on top'],
  steak: ['89.50', 'vat14 on top'],
} as const;

test.each([undefined, 'XOF'])(
  'whatever is split off a check, the lines come to the whole (%s)',
  (currency) => {
    const { whole, chance } = dice(2);
    const shop = openRestaurant(currency);
    const { engine, seat, on, current } = shop;
    addTax(shop, 'vat10 on top', '10', false);
    addTax(shop, 'vat14 on top', '14', false);
    for (const [dish, [price, tax_category_id]] of Object.entries(DISHES)) {
      // XOF prices go in without a decimal point, so 12.99 becomes 1299 and both runs work with
      // the same digits.
      addProduct(shop, dish, { unitPrice: currency ? price.replace('.', '') : price, tax_category_id });
    }
    // Dropping the point gives whole numbers, so the BigInt sums compare exactly, with no
    // floating-point drift.
    const amountOf = (orderIds: string[]) =>
      orderIds
        .flatMap((orderId) => current(orderId).lines)
        .reduce((sum, { priced }) => sum + BigInt(priced.lineGross.replace('.', '')), 0n);

    let moved = 0;
    for (let check = 0; check < CHECKS; check++) {
      const dishes = Object.keys(DISHES).filter(() => chance(60));
      const checks = [seat([of('coffee', '1'), ...dishes.map((dish) => of(dish, String(whole(1, 9))))])];
      const total = amountOf(checks);
      for (let attempt = 0; attempt < 6; attempt++) {
        const from = checks[whole(0, checks.length - 1)]!;
        const { lines } = current(from);
        const { cafeLineId, quantity } = lines[whole(0, lines.length - 1)]!.input;
        const items = [{ cafeLineId, quantity: String(whole(1, Number(quantity))) }];
        try {
          // While there is only one check this finds nothing, so the attempt has to be a split.
          const toOrderId = checks.find((orderId) => orderId !== from);
          if (toOrderId && chance(50)) engine.transferCheckLines({ ...on(from), toOrderId, items });
          else checks.push(engine.splitCheck({ ...on(from), items }).to.order.orderId);
          moved++;
        } catch (refusal) {
          expect(refusal).toBeInstanceOf(TransferRefusedError);
        }
        // Also reached after a refusal, which must therefore leave the amounts as they were.
        expect(amountOf(checks), JSON.stringify({ check, items })).toBe(total);
      }
    }
    // Without this, a run in which nearly every attempt was refused would still pass.
    expect(moved).toBeGreaterThan(CHECKS);
  },
);
