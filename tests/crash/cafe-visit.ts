/*
 * Plays one guest's order against the till over its routes and keeps a separate account of what
 * the till should hold. Each turn changes the noted quantities, sends a request and takes in the
 * answer, checking the price and the revision number on the way. Every accepted change counts as
 * exactly one revision, and the next request builds on that number, so turns of one visit must run
 * one after the other. The notes remain afterwards for comparison with the database, the tickets
 * and the stock.
 */
import { randomInt } from 'node:crypto';
import type { CafeOrderDetail } from '@kavru/checkout-engine/cafe-orders/order-detail';
import type { OrderWrite } from '@kavru/checkout-engine/cafe-orders/order-write';
import type { RefundedOrder } from '@kavru/checkout-engine/cafe-orders/refund-order';
import type { Return } from '@kavru/checkout-engine/returns/return-record';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import { newId } from '@kavru/domain/ids-and-hashes';
import { cash } from '@kavru/tests/support/selling-shop';
import { expect } from 'vitest';
import { type Dish, type Menu, someDish } from './cafe-to-kill.ts';

/** Asks until it has an answer. */
export type Ask = <Answer>(route: string, body?: object) => Promise<Answer>;

interface NotedLine {
  /** Its kitchen note, such as "L17": no other line has it, so it is known on any ticket. */
  note: string;
  dish: Dish;
  /** What the guest wants of it now. */
  quantity: number;
  /** Refunded with the cashier's word that the cook had not begun. */
  notMade: number;
  /**
   * Missing until the till's first answer about the line, so a refund of the line can only come
   * after that.
   */
  cafeLineId?: string;
}

/**
 * Shared by all visits in the process, which keeps the notes unique across orders as well.
 */
let linesNoted = 0;

function someLines(): NotedLine[] {
  // One to three lines of two to four each. Starting at two, a first line survives one revision or
  // single refund, and a second may bring it to zero.
  return Array.from({ length: randomInt(1, 4) }, () => ({
    note: `L${++linesNoted}`,
    dish: someDish(),
    quantity: randomInt(2, 5),
    notMade: 0,
  }));
}

/**
 * Prices are whole dirhams, hence the fixed ending: two lattes at 18 and three msemen at 7 give
 * "57.00".
 */
const priceOf = (lines: readonly NotedLine[]): string =>
  `${lines.reduce((sum, { dish, quantity }) => sum + dish.dirhams * quantity, 0)}.00`;

/** One guest's order, and what the waiter has noted of the till's answers. */
export class Visit {
  private readonly ask: Ask;
  private readonly menu: Menu;
  orderId = '';
  status: 'open' | 'paid' | 'cancelled' = 'open';
  /**
   * Counted here and not copied from the till, so that a change carried out twice shows up as a
   * mismatch.
   */
  revision = 0;
  readonly lines = someLines();
  readonly sales: Sale[] = [];
  readonly returns: Return[] = [];

  constructor(ask: Ask, menu: Menu) {
    this.ask = ask;
    this.menu = menu;
  }

  /**
   * Lines that have dropped to zero stay in the full list, because what the kitchen was told of
   * them must still add up to nothing.
   */
  get wanted(): NotedLine[] {
    return this.lines.filter(({ quantity }) => quantity > 0);
  }

  async send(): Promise<void> {
    // The request id is made once, before asking, so every repeat of a request whose answer was
    // lost carries the same id.
    const order = { requestId: newId(), mode: 'sur_place', lines: this.sent(this.lines) };
    this.note(await this.ask('POST /api/cafe/orders', order));
  }

  /** One less of the first line, and something more. */
  async revise(): Promise<void> {
    this.wanted[0]!.quantity -= 1;
    this.lines.push(...someLines());
    this.note(await this.change('revise', { mode: 'sur_place', lines: this.sent(this.wanted) }));
  }

  async cancel(): Promise<void> {
    for (const line of this.lines) line.quantity = 0;
    this.note(await this.change('cancel', { reason: 'Client parti' }));
    this.status = 'cancelled';
  }

  async pay(): Promise<void> {
    // The till already has the lines, so none are sent. The revision says which state of the order
    // is being paid.
    await this.sell(this.wanted, { lines: [], cafeOrderId: this.orderId, cafeOrderRevision: this.revision });
  }

  async payNow(): Promise<void> {
    const cafeOrder = { mode: 'emporter', requestId: newId() };
    await this.sell(this.lines, { lines: this.sent(this.lines), cafeOrder });
  }

  async addAndPay(): Promise<void> {
    const more = someLines();
    this.lines.push(...more);
    const cafeAddition = { orderId: this.orderId, baseRevision: this.revision };
    // Only the new lines are sold and priced, as the earlier ones were paid for in an earlier
    // sale.
    await this.sell(more, { lines: this.sent(more), cafeAddition });
  }

  /** One of the first line. Whether it was made is left to the till, unless the cashier says that it was not. */
  async refundOne({ notMade = false } = {}): Promise<void> {
    const line = this.wanted[0]!;
    const cafeLineId = line.cafeLineId!;
    // Prices a copy with quantity 1. The noted quantity goes down only once the till has accepted
    // the refund.
    await this.refund(priceOf([{ ...line, quantity: 1 }]), {
      lines: [{ cafeLineId, quantity: '1' }],
      ...(notMade && { preparedOverride: { [cafeLineId]: false } }),
    });
    line.quantity -= 1;
    if (notMade) line.notMade += 1;
  }

  async refundAll(): Promise<void> {
    await this.refund(priceOf(this.wanted), { lines: 'all' });
    for (const line of this.lines) line.quantity = 0;
    this.status = 'cancelled';
  }

  private async sell(lines: readonly NotedLine[], what: object): Promise<void> {
    const payment = { checkoutId: newId(), tenders: [cash('1000')], ...what };
    const { sale } = await this.ask<{ sale: Sale }>('POST /api/checkout', payment);
    expect(sale.total).toBe(priceOf(lines));
    this.sales.push(sale);
    // An order that is made at the checkout gets its id only here, and reading it again needs that
    // id.
    this.orderId = sale.cafeOrderId!;
    this.status = 'paid';
    // Only the sale is taken from the checkout's answer, so the revision that the payment added
    // and any new line ids are fetched separately.
    await this.readAgain();
  }

  private async refund(due: string, what: object): Promise<void> {
    // Refunds go against the first sale, so a story must not refund lines that were paid for by a
    // later one.
    const { saleId } = this.sales[0]!;
    const refunded = await this.change<RefundedOrder>('refund', { saleId, reason: 'Trop froid', ...what });
    expect(refunded.return).toMatchObject({ refundTotal: due, refundCash: due });
    this.returns.push(refunded.return);
    this.note(refunded);
  }

  private change<Answer = OrderWrite>(how: string, what: object): Promise<Answer> {
    const request = { requestId: newId(), baseRevision: this.revision, ...what };
    return this.ask(`POST /api/cafe/orders/${this.orderId}/${how}`, request);
  }

  private async readAgain(): Promise<void> {
    const { order, revisions } = await this.ask<CafeOrderDetail>(`GET /api/cafe/orders/${this.orderId}`);
    this.note({ order, revision: revisions.at(-1)! });
  }

  /**
   * Expects the very next revision: 1 after sending, 2 after the first change. Lines are matched
   * by kitchen note, because a new line has no id of its own yet.
   */
  private note({ order, revision }: Omit<OrderWrite, 'tickets'>): void {
    this.orderId = order.orderId;
    this.revision += 1;
    expect(revision.revision).toBe(this.revision);
    for (const { input } of revision.lines) {
      this.lines.find(({ note }) => note === input.kitchenNote)!.cafeLineId = input.cafeLineId;
    }
  }

  private sent(lines: readonly NotedLine[]): object[] {
    return lines.map(({ note, dish, quantity, cafeLineId }) => ({
      productId: this.menu.get(dish.product),
      modifiers: dish.options.map((option) => ({ optionId: this.menu.get(option) })),
      quantity: String(quantity),
      kitchenNote: note,
      cafeLineId,
    }));
  }
}
