import type { SaleLineRequest } from '@kavru/checkout-engine/basket/requests';
import type { RevisionLine } from '@kavru/checkout-engine/order-book/order-records';
import type { Return } from '@kavru/checkout-engine/returns/return-record';
import type { Sale, SaleLine } from '@kavru/checkout-engine/sales/sale-types';
import { cents, divided, fine, least, milli, sum, Tally, total } from './arithmetic.ts';
import {
  ARTICLES,
  FORMULE,
  type House,
  type Json,
  MEAL_RATES,
  OPTIONS,
  type Option,
  PROMOTIONS,
  type Quantities,
  RATES,
} from './house.ts';

/** A line of an order keeps the price that it was sent at, and a piece of one its share of a promotion. */
export type AskedLine = SaleLineRequest & { sent?: RevisionLine['priced'] };

type Dish = Pick<SaleLineRequest, 'productId' | 'modifiers'>;

/** A sold line: what one unit of it took from stock, at which costs, and how much has come back. */
interface Sold {
  uses: Quantities;
  costs: Quantities;
  back: bigint;
}

/** The books as somebody keeps them who stands beside the till and writes down what it answers. */
export class Ledger {
  readonly house: House;
  /** Where the till says something else. */
  readonly disagreements: string[] = [];
  readonly sales: Sale[] = [];
  readonly returns: Return[] = [];
  readonly sold = new Map<string, Sold>();
  readonly cancelledTips: Sale[] = [];
  readonly expenses: {
    expenseId: string;
    date: string;
    amount: bigint;
    from: string;
    shift: number;
    voided: boolean;
  }[] = [];
  readonly repaidByPhone: { date: string; amount: bigint }[] = [];
  readonly shifts: { shiftId: string; expected: bigint }[] = [];
  /** The offered lines of checks, by their id. */
  readonly offered = new Set<string>();
  /** From check to check, how often the lines of each may have moved. */
  readonly moves = new Map<string, number>();
  drawer = 0n;
  /** Cash that was refunded while no shift was open is in no drawer's count. */
  shiftIsOpen = true;
  readonly debts = new Tally();
  readonly points = new Tally();
  /** Whose points a sale earned or spent. */
  readonly loyal = new Map<string, string>();
  readonly accounts = new Tally();
  readonly suppliers = new Tally();
  readonly stock = new Tally();
  readonly wasted = new Tally();
  /** What was taken off checks, by dish. */
  readonly voided = new Tally();
  /** The same of all orders. */
  readonly dropped = new Tally();
  readonly averageCosts: Quantities = {};
  /** Where they differ from those of the first day. */
  readonly prices: Quantities = {};
  readonly rates = { ...RATES };

  constructor(house: House) {
    this.house = house;
  }

  agree(what: string, told: bigint | number | string, own: bigint | number | string): void {
    if (told !== own) this.disagreements.push(`${what}: the till says ${told}, the ledger ${own}`);
  }

  /** Each named amount of an answer. */
  agreeOn(what: string, answer: Json, own: Record<string, bigint | number>): void {
    for (const [name, amount] of Object.entries(own)) {
      const told = answer?.[name];
      this.agree(`${what}, ${name}`, typeof amount === 'number' ? Number(told ?? 0) : cents(told), amount);
    }
  }

  priceOf(productId: string): bigint {
    return this.prices[productId] ?? ARTICLES[productId]!.price * this.house.coin;
  }

  private optionsOf({ modifiers }: Dish): Option[] {
    const named = Object.entries(this.house.optionIds) as [Option, string][];
    return (modifiers ?? []).flatMap(({ optionId, quantity }) =>
      Array<Option>(quantity ?? 1).fill(named.find(([, id]) => id === optionId)![0]),
    );
  }

  /** What one unit takes from stock: its ingredients, or else itself. */
  usesOf(dish: Dish): Quantities {
    const { milk, ...uses } = ARTICLES[dish.productId]?.recipe ?? { [dish.productId]: 1000n };
    const options = this.optionsOf(dish);
    for (const option of options) if (option === 'shot') uses.beans! += 9n;
    return milk ? { ...uses, [options.includes('oat') ? 'oat' : 'milk']: milk } : uses;
  }

  take(uses: Quantities, quantity: bigint): void {
    for (const [name, each] of Object.entries(uses)) this.stock.add(name, -divided(each * quantity, 1000n));
  }

  waste(uses: Quantities, quantity: bigint): void {
    this.take(uses, quantity);
    for (const [name, each] of Object.entries(uses)) this.wasted.add(name, divided(each * quantity, 1000n));
  }

  receive(name: string, quantity: bigint, cost: bigint): void {
    const [held, average] = [this.stock.of(name), this.averageCosts[name]];
    this.averageCosts[name] =
      average === undefined || held <= 0n ? cost : divided(held * average + quantity * cost, held + quantity);
    this.stock.add(name, quantity);
  }

  /** `asked` are the lines as they were ordered. */
  bookSale(sale: Sale, asked: readonly AskedLine[], pointsFor?: string): void {
    const what = `sale ${sale.receiptNumber}`;
    this.sales.push(sale);
    this.agree(`${what}, date`, sale.businessDate, this.house.today());
    this.agree(`${what}, lines`, sale.lines.length, asked.length);
    for (const [index, line] of sale.lines.entries()) {
      this.checkLine(`${what}, ${line.productId}`, sale, line, asked[index]!);
      const uses = this.usesOf(asked[index]!);
      this.take(uses, milli(line.quantity));
      this.sold.set(line.lineId, { uses, costs: { ...this.averageCosts }, back: 0n });
    }
    this.checkFormules(what, sale);
    const due = total(sale.lines, 'lineTotal');
    const [cash, credit, points] = [paidBy(sale, 'cash'), paidBy(sale, 'credit'), paidBy(sale, 'loyalty')];
    const change = total(sale.tenders, 'amount') - due - cents(sale.tip?.amount);
    this.agreeOn(what, sale, {
      total: due,
      subtotal: total(sale.lines, 'lineSubtotal'),
      taxTotal: total(sale.lines, 'taxAmount'),
      cashTendered: cash,
      changeGiven: change,
      receivableAmount: credit,
    });
    this.agreeOn(`${what}, discount`, sale.basketDiscount, {
      total: total(sale.lines, 'basketDiscountShare'),
    });
    this.agreeOn(`${what}, promotion`, sale.promotionBasket, {
      total: total(sale.lines, 'promotionBasketShare'),
    });
    this.drawer += cash - change;
    if (sale.customerId) this.debts.add(sale.customerId, credit);
    // One point for each whole unit of money, and ten of them, or a part of ten, to pay one.
    if (!pointsFor) return;
    const earned = (due - credit - points) / 100n;
    this.points.add(pointsFor, earned - (points + 9n) / 10n);
    if (earned > 0n || points > 0n) this.loyal.set(sale.saleId, pointsFor);
  }

  /** A formule costs its price, upcharge and dearer options, unless its dishes cost less one by one. */
  private checkFormules(what: string, { lines }: Sale): void {
    for (const instanceId of new Set(lines.flatMap((line) => line.combo?.instanceId ?? []))) {
      const dishes = lines.filter((line) => line.combo?.instanceId === instanceId);
      const apart = sum(dishes, (line) => least(cents(line.unitPrice), cents(line.baseUnitPrice)));
      const upcharge = dishes.some((line) => line.productId === 'tajine') ? FORMULE.upcharge : 0n;
      const saving = apart - least(apart, (FORMULE.price + upcharge) * this.house.coin);
      this.agree(
        `${what}, formule`,
        total(dishes, 'comboShare'),
        (saving * milli(dishes[0]!.quantity)) / 1000n,
      );
    }
  }

  private checkLine(what: string, sale: Sale, line: SaleLine, asked: AskedLine): void {
    const { coin, taxIncluded } = this.house;
    const { tax } = ARTICLES[asked.productId]!;
    const price = asked.sent ? cents(asked.sent.baseUnitPrice) : this.priceOf(asked.productId);
    const percentOf = (amount: bigint, percent: string) => divided(amount * fine(percent), 1_000_000n, coin);
    const listed = price + sum(this.optionsOf(asked), (option) => OPTIONS[option]) * coin;
    const unitPrice = asked.unitPriceOverride ? cents(asked.unitPriceOverride) : listed;
    const listedGross = divided(unitPrice * milli(asked.quantity), 1000n, coin);
    const promotions: Quantities = {
      salad: percentOf(listedGross, PROMOTIONS.saladPercent),
      soda: (milli(asked.quantity) / 3000n) * (3n * price - PROMOTIONS.threeSodas * coin),
    };
    const earned = asked.combo || asked.unitPriceOverride ? 0n : (promotions[asked.productId] ?? 0n);
    const promotionDiscount = asked.sent ? cents(asked.sent.promotion?.discount) : earned;
    const promoted = listedGross - promotionDiscount;
    const percentOff = this.offered.has(asked.cafeLineId ?? '') ? '100' : (asked.discount?.value ?? '0');
    const discountAmount = percentOf(promoted, percentOff);
    const shared = promoted - discountAmount - cents(line.comboShare) - cents(line.promotionBasketShare);
    const { kind, value } = sale.basketDiscount ?? {};
    const basketDiscountShare =
      kind === 'percent' ? percentOf(shared, value!) : cents(line.basketDiscountShare);
    const gross = shared - basketDiscountShare;

    const rate = (taxIncluded && tax === 'meals' && MEAL_RATES[sale.orderMode ?? '']) || this.rates[tax];
    const included = this.hasTaxInPrice(asked.productId);
    const lineSubtotal = included ? divided(gross * 1_000_000n, 1_000_000n + fine(rate), coin) : gross;
    const taxAmount = included ? gross - lineSubtotal : percentOf(gross, rate);
    const lineTotal = lineSubtotal + taxAmount;
    this.agreeOn(what, line, {
      unitPrice,
      promotionDiscount,
      discountAmount,
      basketDiscountShare,
      lineSubtotal,
      taxAmount,
      lineTotal,
    });
    this.agree(`${what}, rate`, fine(line.taxRatePercent), fine(rate));
    if (gross < 0n) this.disagreements.push(`${what} costs less than nothing`);
  }

  private hasTaxInPrice(productId: string): boolean {
    return this.house.taxIncluded !== (ARTICLES[productId]!.tax === 'books');
  }

  /** What the guests would have paid for a line that was on the house. */
  worthOf({ productId, discountAmount, taxRatePercent }: SaleLine): bigint {
    const price = cents(discountAmount);
    if (this.hasTaxInPrice(productId)) return price;
    return price + divided(price * fine(taxRatePercent), 1_000_000n, this.house.coin);
  }

  saleOf({ originalSaleId }: Return): Sale {
    return this.sales.find((sale) => sale.saleId === originalSaleId)!;
  }

  /** What of the line can still come back. */
  leftOf(line: SaleLine): bigint {
    return milli(line.quantity) - this.sold.get(line.lineId)!.back;
  }

  /** What the ingredients of some of a line cost when it was sold, with ten decimals. */
  recordedCost({ lineId }: SaleLine, quantity: string): bigint {
    const { uses, costs } = this.sold.get(lineId)!;
    return sum(Object.entries(uses), ([name, each]) => each * milli(quantity) * costs[name]!);
  }

  /** Dishes that were made are thrown away; everything else goes back on its shelf. */
  bookReturn(posted: Return, wasMade: boolean): void {
    const what = `return ${posted.creditNoteNumber}`;
    const sale = this.saleOf(posted);
    for (const back of posted.lines) {
      const line = sale.lines.find(({ lineId }) => lineId === back.originalLineId)!;
      const sold = this.sold.get(line.lineId)!;
      const quantity = milli(back.quantity);
      const upTo = (part: bigint, of: string) =>
        divided(cents(of) * part, milli(line.quantity), this.house.coin);
      const share = (of: string) => upTo(sold.back + quantity, of) - upTo(sold.back, of);
      const [lineTotal, taxAmount] = [share(line.lineTotal), share(line.taxAmount)];
      this.agreeOn(what, back, { lineTotal, taxAmount, lineSubtotal: lineTotal - taxAmount });
      sold.back += quantity;
      this.take(sold.uses, -quantity);
      if (wasMade && ARTICLES[line.productId]!.recipe) this.waste(sold.uses, quantity);
    }
    const earlier = this.returns.filter((one) => one.originalSaleId === sale.saleId);
    const refundTotal = total(posted.lines, 'lineTotal');
    const refundToCredit = least(refundTotal, paidBy(sale, 'credit') - total(earlier, 'refundToCredit'));
    const refundCash =
      refundTotal - refundToCredit - cents(posted.refundToPoints) - cents(posted.refundToMobileMoney);
    this.agreeOn(what, posted, {
      refundTotal,
      refundToCredit,
      refundCash,
      refundSubtotal: total(posted.lines, 'lineSubtotal'),
      refundTaxTotal: total(posted.lines, 'taxAmount'),
    });
    if (refundCash < 0n) this.disagreements.push(`${what} asks the customer for cash`);
    this.returns.push(posted);
    if (this.shiftIsOpen) this.drawer -= refundCash;
    if (sale.customerId) this.debts.add(sale.customerId, -refundToCredit);
    const { loyaltyRefund } = posted;
    if (loyaltyRefund) this.points.add(loyaltyRefund.customerId, BigInt(loyaltyRefund.points));
    const all = [...earlier, posted];
    if (sale.loyalty) {
      const earnedOn = (some: Return[]) =>
        (BigInt(sale.loyalty!.points) * total(some, 'refundTotal')) / cents(sale.total);
      this.points.add(sale.loyalty.customerId, earnedOn(earlier) - earnedOn(all));
    }

    if (sale.lines.some((line) => this.leftOf(line) > 0n)) return;
    this.agree(`${what}, all of the sale`, total(all, 'refundTotal'), cents(sale.total));
    this.agree(`${what}, all points`, total(all, 'refundToPoints'), paidBy(sale, 'loyalty'));
  }
}

export function paidBy({ tenders }: Sale, method: string): bigint {
  return total(
    tenders.filter((tender) => tender.method === method),
    'amount',
  );
}
