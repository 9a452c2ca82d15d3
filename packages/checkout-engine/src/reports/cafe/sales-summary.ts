import type { Fixed } from '@kavru/decimal/fixed';
import { NO_QUANTITY, wholeQuantity } from '../../amounts.ts';
import { averageOf, moneyOf, NO_MONEY, TakingsTally, unitsOf } from './figures.ts';
import type { ProductNames } from './product-names.ts';
import type { DayReturns, ItemRow, SaleFigures } from './report-day.ts';
import { readServing, type Serving } from './stored-lines.ts';

/** All sales and returns of the till, in an order or not. */
export interface SalesSummary {
  saleCount: number;
  salesTotal: string;
  salesSubtotal: string;
  salesTax: string;
  refundCount: number;
  refundTotal: string;
  refundSubtotal: string;
  refundTax: string;
  net: string;
  netSubtotal: string;
  netTax: string;
  /** An order counts once on each day on which it has a sale. */
  orders: number;
  ordersTotal: string;
  averageTicket: string | null;
  itemsPerOrder: string | null;
}

/** Takings, and the part of them that came through orders. */
export class OrderTally extends TakingsTally {
  orders = 0;
  ordersTotal = NO_MONEY;

  addSale({ orderId }: SaleFigures, total: Fixed, isFirstOfOrder: boolean): void {
    this.sell(total);
    if (orderId === null) return;
    if (isFirstOfOrder) this.orders += 1;
    this.ordersTotal = this.ordersTotal.add(total);
  }

  override addAll(other: OrderTally): void {
    super.addAll(other);
    this.orders += other.orders;
    this.ordersTotal = this.ordersTotal.add(other.ordersTotal);
  }

  averageTicket(): string | null {
    return averageOf(this.ordersTotal, this.orders);
  }
}

/** A sold line with its formule, if it has one that can be read. */
export interface CountedLine {
  serving: Serving | null;
  /** How many formules this line stands for: only the first line of a serving has any. */
  servings: Fixed;
}

/** All that a period is compared by. */
export class SummaryTally {
  private readonly withTax = new OrderTally();
  private readonly beforeTax = new TakingsTally();
  private readonly tax = new TakingsTally();
  private saleCount = 0;
  private refundCount = 0;
  private items = NO_QUANTITY;
  private readonly ordersOfDay = new Set<string | null>();
  private readonly servingsOfDay = new Set<string>();

  /** Orders and formules count once a day. */
  endDay(): void {
    this.ordersOfDay.clear();
    this.servingsOfDay.clear();
  }

  addSale(sale: SaleFigures): { total: Fixed; isFirstOfOrder: boolean } {
    const total = moneyOf(sale.total);
    const isFirstOfOrder = isNewIn(this.ordersOfDay, sale.orderId);
    this.saleCount += 1;
    this.withTax.addSale(sale, total, isFirstOfOrder);
    this.beforeTax.sell(moneyOf(sale.subtotal));
    this.tax.sell(moneyOf(sale.tax));
    return { total, isFirstOfOrder };
  }

  addLine(line: ItemRow, products: ProductNames): CountedLine {
    const serving = line.comboJson === null ? null : readServing(line.comboJson);
    const opensServing =
      serving !== null && isNewIn(this.servingsOfDay, `${line.saleId}|${serving.instanceId}`);
    const servings = opensServing ? (serving.quantity ?? unitsOf(line.quantity)) : NO_QUANTITY;
    if (line.orderId !== null) this.items = this.items.add(serving ? servings : itemsOf(line, products));
    return { serving, servings };
  }

  addReturns({ returns, lines }: DayReturns): void {
    this.refundCount += returns.length;
    for (const { refundTotal } of returns) this.withTax.refund(moneyOf(refundTotal));
    for (const { subtotal, tax } of lines) {
      this.beforeTax.refund(moneyOf(subtotal));
      this.tax.refund(moneyOf(tax));
    }
  }

  /** Of another day. */
  addAll(other: SummaryTally): void {
    this.withTax.addAll(other.withTax);
    this.beforeTax.addAll(other.beforeTax);
    this.tax.addAll(other.tax);
    this.saleCount += other.saleCount;
    this.refundCount += other.refundCount;
    this.items = this.items.add(other.items);
  }

  summary(): SalesSummary {
    const { orders, ordersTotal } = this.withTax;
    const [withTax, beforeTax, tax] = [this.withTax.takings(), this.beforeTax.takings(), this.tax.takings()];
    return {
      saleCount: this.saleCount,
      salesTotal: withTax.salesTotal,
      salesSubtotal: beforeTax.salesTotal,
      salesTax: tax.salesTotal,
      refundCount: this.refundCount,
      refundTotal: withTax.refundTotal,
      refundSubtotal: beforeTax.refundTotal,
      refundTax: tax.refundTotal,
      net: withTax.net,
      netSubtotal: beforeTax.net,
      netTax: tax.net,
      orders,
      ordersTotal: ordersTotal.toString(),
      averageTicket: this.withTax.averageTicket(),
      itemsPerOrder: averageOf(this.items, orders),
    };
  }
}

/** What is weighed or measured is one item, however much it is. */
function itemsOf({ productId, quantity, times = 1 }: ItemRow, products: ProductNames): Fixed {
  return products.isSoldByThePiece(productId) ? unitsOf(quantity).times(times) : wholeQuantity(times);
}

function isNewIn<Key>(seen: Set<Key>, key: Key): boolean {
  return seen.size < seen.add(key).size;
}
