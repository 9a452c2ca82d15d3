/*
 * Makes up baskets, discounts and tenders, posts them to the till and books the answers in the
 * ledger. A sale goes from lines to a quote, from the quote to tenders that cover its total, and
 * then to checkout; `pay` does the last part for orders from the dining room too. Returns,
 * exchanges and invoices start from `somethingBack`, which asks the ledger what is left of earlier
 * sales, so each sale and return has to be booked before the next step draws on it. Amounts are
 * bigints in hundredths and quantities bigints in thousandths until `written` turns them into
 * text.
 */
import type { Discount, SaleLineRequest, TenderRequest } from '@kavru/checkout-engine/basket/requests';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import { newId } from '@kavru/domain/ids-and-hashes';
import { of } from '@kavru/tests/support/catalogue';
import { card, cash, credit, points, wave } from '@kavru/tests/support/selling-shop';
import { cents, least, total, written } from './arithmetic.ts';
import { ARTICLES, CUSTOMERS, type House, type Json, WEIGHED } from './house.ts';
import type { AskedLine, Ledger } from './ledger.ts';

// What happens at the counter: baskets, payments, and goods that come back.

export function someLines({ throws, optionIds, formule }: House): SaleLineRequest[] {
  const { whole, chance, oneOf } = throws;
  const line = (productId: string, quantity: string, more: Partial<SaleLineRequest> = {}) => {
    // Coffee alone has options. Each is rolled for by itself, so a cup can have none or several.
    const chosen = productId === 'coffee' ? Object.values(optionIds).filter(() => chance(35)) : [];
    const modifiers = chosen.map((optionId) => ({ optionId, quantity: whole(1, 2) }));
    return of(productId, quantity, { ...more, ...(modifiers.length > 0 && { modifiers }) });
  };
  const lines = Array.from({ length: whole(1, 3) }, () => {
    const productId = oneOf(Object.keys(ARTICLES));
    return line(productId, productId === WEIGHED ? written(BigInt(whole(1, 2500)), 3) : String(whole(1, 4)));
  });
  if (!formule || !chance(25)) return lines;
  // One quantity and one instanceId go on the line of each slot, which marks them as parts of the
  // same formule.
  const [quantity, instanceId] = [String(whole(1, 3)), newId()];
  const filled = formule.slots.map(({ slotId, choices }) =>
    line(oneOf(choices).productId, quantity, { combo: { comboId: formule.comboId, instanceId, slotId } }),
  );
  return [...lines, ...filled];
}

/** With a discount or another price here and there, which an order does not take. */
function someBargains(house: House): SaleLineRequest[] {
  const { whole, chance } = house.throws;
  return someLines(house).map((line) => {
    // The parts of a formule keep their price, as the set has a price of its own.
    if (line.combo || chance(70)) return line;
    if (chance(30))
      return { ...line, unitPriceOverride: written(house.someMoney(999)), overrideReason: 'abîmé' };
    return {
      ...line,
      discount: { kind: 'percent', value: `${whole(0, 99)}.${whole(1, 99)}`, reason: 'geste' },
    };
  });
}

export function someDiscount(house: House, undiscounted: Json): Discount | null {
  const { chance } = house.throws;
  // The subtotal caps an amount: a throw of 900 on a subtotal of 777 gives 777. Over nothing there
  // is no discount to give.
  const most = cents(undiscounted.subtotal);
  if (chance(65) || most === 0n) return null;
  if (chance(50)) return { kind: 'percent', value: chance(10) ? '100' : '12.5', reason: 'fidèle' };
  return { kind: 'amount', value: written(least(house.someMoney(999), most)), reason: 'arrondi' };
}

/** Up to four ways to pay, and cash for the rest, sometimes too much of it. */
function someTenders(house: House, amount: bigint, ways = [card, credit, points, wave]): TenderRequest[] {
  const { throws, coin } = house;
  const tenders: TenderRequest[] = [];
  let due = amount;
  for (const pay of ways) {
    // Dividing by the coin first and multiplying by it last keeps the part payable in whole coins.
    // With a coin of 100, 123300 due and a throw of 3, it is 1233 * 3 / 10 = 369 coins, or 36900.
    // A small sum can come out as 0 and is skipped.
    const part = (((due / coin) * BigInt(throws.whole(1, 10))) / 10n) * coin;
    if (!throws.chance(25) || part === 0n || (pay === wave && !house.hasMobileMoney)) continue;
    tenders.push(pay(written(part)));
    due -= part;
  }
  return due === 0n
    ? tenders
    : [...tenders, cash(written(throws.chance(50) ? due : due + house.someMoney(5000)))];
}

/** Pays what was quoted, in some way and perhaps with a tip. */
export async function pay(ledger: Ledger, quote: Json, lines: AskedLine[], request: object): Promise<Sale> {
  const { house } = ledger;
  const { chance, oneOf } = house.throws;
  const customerId = oneOf(CUSTOMERS);
  const tenders = someTenders(house, cents(quote.total));
  // The tip comes on top of the total, so its tender stands among the tenders and again under
  // `tip`.
  const tipTender = chance(25) ? oneOf([cash, card])(written(house.someMoney(1999))) : null;
  const body = {
    checkoutId: newId(),
    customerId,
    loyaltyCustomerId: customerId,
    ...request,
    tenders: tipTender ? [...tenders, tipTender] : tenders,
    tip: tipTender,
  };
  const { sale } = await house.post('/api/checkout', body);
  ledger.agreeOn(`sale ${sale.receiptNumber} against its quote`, sale, { total: cents(quote.total) });
  ledger.bookSale(sale, lines, customerId);
  return sale;
}

export async function sellLines(ledger: Ledger, lines: SaleLineRequest[], more: object = {}): Promise<Sale> {
  const { house } = ledger;
  // The first quote is there for its subtotal, which limits the discount; the second gives the
  // total that `pay` has to cover.
  const basketDiscount = someDiscount(house, await house.post('/api/quote', { lines }));
  const quote = await house.post('/api/quote', { lines, basketDiscount });
  return pay(ledger, quote, lines, { lines, basketDiscount, ...more });
}

export async function sell(ledger: Ledger): Promise<void> {
  await sellLines(ledger, someBargains(ledger.house));
}

/** Some of what is left of a sale, with or without an order. */
export function somethingBack(ledger: Ledger, ofOrder: boolean) {
  const { whole, chance, oneOf } = ledger.house.throws;
  const leftOf = (sale: Sale) => sale.lines.filter((line) => ledger.leftOf(line) > 0n);
  const sale = oneOf(
    ledger.sales.filter((one) => Boolean(one.cafeOrderId) === ofOrder && leftOf(one).length > 0),
  );
  if (!sale) return null;
  const everything = chance(30);
  // The first line always stays, so a return is never empty.
  const lines = leftOf(sale)
    .filter((_, index) => everything || index === 0 || chance(40))
    .map((line) => {
      // Pieces come back whole, olives by the thousandth: with 3000 left of a salad the throw is
      // from 1 to 3, with 1250 left of the olives from 1 to 1250.
      const step = line.productId === WEIGHED ? 1n : 1000n;
      const quantity = everything
        ? ledger.leftOf(line)
        : BigInt(whole(1, Number(ledger.leftOf(line) / step))) * step;
      return { originalLineId: line.lineId, cafeLineId: line.cafeLineId, quantity: written(quantity, 3) };
    });
  const wasMade = chance(50);
  const request = {
    returnId: newId(),
    originalSaleId: sale.saleId,
    reason: 'Déçu',
    notPreparedLineIds: wasMade ? null : lines.map((line) => line.originalLineId),
  };
  return { sale, lines, wasMade, request };
}

export async function takeBack(ledger: Ledger): Promise<void> {
  const { post, throws, hasMobileMoney } = ledger.house;
  const back = somethingBack(ledger, false);
  if (!back) return;
  const refundMobileMoney =
    hasMobileMoney && throws.chance(50) ? { provider: 'wave', reference: 'TX 2' } : null;
  const body = { ...back.request, lines: back.lines, refundMobileMoney };
  const posted = await post('/api/returns', body);
  ledger.bookReturn(posted, back.wasMade);
  // The same returnId must give the same refund and not a second one. The ledger books it once, so
  // a double would show up in the final comparison.
  ledger.agreeOn('a return sent again', await post('/api/returns', body), {
    refundCash: cents(posted.refundCash),
  });
}

export async function exchange(ledger: Ledger): Promise<void> {
  const { house } = ledger;
  const back = somethingBack(ledger, false);
  if (!back) return;
  const request = { ...back.request, returnLines: back.lines, newLines: someBargains(house) };
  const quote = await house.post('/api/exchanges/quote', request);
  // Nothing is due when the goods brought back are worth more, and `someTenders` then gives an
  // empty list.
  const done = await house.post('/api/exchanges', {
    ...request,
    exchangeId: newId(),
    saleCheckoutId: newId(),
    customerId: house.throws.oneOf(CUSTOMERS),
    tenders: someTenders(house, cents(quote.netDue), [card, credit, wave]),
  });
  ledger.bookReturn(done.return, back.wasMade);
  // The new sale counts for the loyal customer of the first sale, not for the one drawn above, and
  // is remembered so for a later exchange.
  const loyal = ledger.loyal.get(back.sale.saleId);
  ledger.bookSale(done.sale, request.newLines, loyal);
  if (loyal) ledger.loyal.set(done.sale.saleId, loyal);
  const [refundTotal, newTotal] = [cents(done.return.refundCash), cents(done.sale.total)];
  // What both sides share cancels out. A refund of 5000 against a new total of 3200 leaves 0 due
  // and 1800 to give back.
  const applied = least(refundTotal, newTotal);
  for (const told of [quote, done]) {
    ledger.agreeOn('exchange', told, {
      refundTotal,
      newTotal,
      netDue: newTotal - applied,
      netRefund: refundTotal - applied,
    });
  }
}

/** An invoice tells what is left of a sale. */
export async function invoice(ledger: Ledger): Promise<void> {
  // Serves here to find a sale with something left; the lines it picked are not used.
  const sale = somethingBack(ledger, ledger.house.throws.chance(50))?.sale;
  if (!sale) return;
  const { document } = await ledger.house.post('/api/documents/invoices', {
    saleIds: [sale.saleId],
    buyer: { name: 'Atlas' },
  });
  const back = ledger.returns.filter((one) => one.originalSaleId === sale.saleId);
  ledger.agreeOn(`invoice of ${sale.receiptNumber}`, document, {
    total: cents(sale.total) - total(back, 'refundTotal'),
    taxTotal: cents(sale.taxTotal) - total(back, 'refundTaxTotal'),
  });
  await ledger.house.post(`/api/documents/${document.documentId}/void`, { reason: 'Erreur' });
}

export async function cancelTip(ledger: Ledger): Promise<void> {
  const sale = ledger.sales.findLast((one) => one.tip && !ledger.cancelledTips.includes(one));
  if (!sale?.tip) return;
  // When the reversal is refused, neither the list nor the drawer changes.
  if (!(await ledger.house.post(`/api/sales/${sale.saleId}/tip-reversal`, {}, 'tip_reversal_refused')))
    return;
  ledger.cancelledTips.push(sale);
  // A tip paid by card never lay in the drawer.
  if (sale.tip.method === 'cash') ledger.drawer -= cents(sale.tip.amount);
}
