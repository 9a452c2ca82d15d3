import { randomInt } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { AttentionItem } from '@kavru/checkout-engine/kitchen/tickets/attention';
import { ticketsOfOrder } from '@kavru/checkout-engine/kitchen/tickets/ticket-record';
import { printedLines } from '@kavru/tests/support/printed-text';
import { type ReceiptPrinter, startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { expect, it, onTestFinished, vi } from 'vitest';
import { startScriptedCloud } from '../support/cloud/scripted-cloud.ts';
import { INGREDIENTS, OPENING_STOCK, openCafe } from './cafe-to-kill.ts';
import { type Ask, Visit } from './cafe-visit.ts';
import { RefusedError, setUpTill, type TillData, type TillToKill } from './till-to-kill.ts';
import { expectNumberedInTurn, expectWholeJournals, reportedIds, valuesOf } from './whole-books.ts';

/** For a long run by hand: `KAVRU_KILLS=300 npx vitest run killed-cafe`. */
const KILLS = Number(process.env.KAVRU_KILLS ?? 20);
const WAITERS = 4;
const MAX_ANSWERS_PER_LIFE = 24;
const MAX_LAST_MS = 30;

/** The guests take these turns, one after the other. */
const STORIES: ((visit: Visit) => Promise<void>)[][] = [
  [(v) => v.send(), (v) => v.revise(), (v) => v.pay()],
  [(v) => v.payNow(), (v) => v.refundOne(), (v) => v.addAndPay()],
  [(v) => v.send(), (v) => v.revise(), (v) => v.cancel()],
  [(v) => v.send(), (v) => v.revise(), (v) => v.revise(), (v) => v.pay(), (v) => v.refundAll()],
  [(v) => v.send(), (v) => v.pay(), (v) => v.refundOne({ notMade: true })],
  [(v) => v.send(), (v) => v.revise()],
];

it(
  'loses and doubles no order, ticket or gram when it is killed again and again while the café works',
  async () => {
    const cloud = await startScriptedCloud();
    const printer = await startReceiptPrinter();
    onTestFinished(() => printer.turnOff());
    const till = await setUpTill(cloud);
    const menu = await till.withData((data) => openCafe(data, printer));
    await till.start();

    const { ask, killsLeft } = killWhileAsked(till);
    const visits: Visit[] = [];
    const serveGuests = async (): Promise<void> => {
      while (killsLeft() > 0) {
        const visit = new Visit(ask, menu);
        for (const step of STORIES[visits.push(visit) % STORIES.length]!) await step(visit);
      }
    };
    await Promise.all(Array.from({ length: WAITERS }, serveGuests));
    await printWhatIsOwed(ask, visits);
    await till.kill();
    // The printer may still be reading the last ticket.
    await vi.waitUntil(() => printer.tickets.length === printer.connections, { timeout: 30_000 });

    await till.withData(async (data) => {
      const paper = readPaper(printer);
      expectOrdersAsNoted(data, visits);
      expectMoneyAsAnswered(data, visits);
      for (const visit of visits) expectTicketsToAddUp(data, visit);
      expectPaperToAddUp(paper, visits);
      expectStockByRecipes(data, visits, paper);

      await expectWholeJournals(data, cloud);
      const revisions = visits
        .flatMap(({ orderId, revision }) => Array<string>(revision).fill(orderId))
        .sort();
      expect(reportedIds(cloud, 'cafe_order.revised')).toEqual(revisions);
      expect(valuesOf(data.db, AUDITED_REVISIONS)).toEqual(revisions);
      const sales = visits.flatMap((visit) => visit.sales);
      expect(reportedIds(cloud, 'sale.posted')).toEqual(sales.map(({ saleId }) => saleId).sort());
      const returns = visits.flatMap((visit) => visit.returns);
      expect(reportedIds(cloud, 'sale.returned')).toEqual(returns.map(({ returnId }) => returnId).sort());
    });
  },
  120_000 + KILLS * 10_000,
);

const AUDITED_REVISIONS = `SELECT subject_id FROM audit_event
  WHERE subject_type = 'cafe_order' ORDER BY subject_id`;

/**
 * Each life of the till ends a few milliseconds after some answer, in the middle of whatever the other waiters and the
 * printer have under way. That answer is lost too, so every life leaves a request to repeat that was carried out.
 */
function killWhileAsked(till: TillToKill): { ask: Ask; killsLeft(): number } {
  let killsLeft = KILLS;
  let answersLeft = MAX_ANSWERS_PER_LIFE;
  let nextLife: Promise<void> | undefined;

  const dieAndStartAgain = async (): Promise<void> => {
    await pause(randomInt(MAX_LAST_MS));
    await till.kill();
    await till.start();
    killsLeft -= 1;
    answersLeft = randomInt(WAITERS, MAX_ANSWERS_PER_LIFE);
    nextLife = undefined;
  };

  const ask: Ask = async <Answer>(route: string, body?: object) => {
    for (;;) {
      try {
        const answer = await till.ask<Answer>(route, body);
        if (nextLife || killsLeft === 0 || --answersLeft > 0) return answer;
        nextLife = dieAndStartAgain();
      } catch (error) {
        if (error instanceof RefusedError || !nextLife) throw error;
      }
      await nextLife;
    }
  };
  return { ask, killsLeft: () => killsLeft };
}

/** Somebody has each ticket printed again that the till's alert shows as failed. All others must come by themselves. */
async function printWhatIsOwed(ask: Ask, visits: readonly Visit[]): Promise<void> {
  for (const { orderId } of visits) {
    await vi.waitFor(
      async () => {
        const alert = await ask<{ kitchenAttention: AttentionItem[] }>('GET /api/print-jobs');
        for (const { ticketId, delivery } of alert.kitchenAttention) {
          if (delivery === 'failed') await ask(`POST /api/cafe/tickets/${ticketId}/retry`, {});
        }
        const { tickets } = await ask<{ tickets: { delivery: string }[] }>(`GET /api/cafe/orders/${orderId}`);
        expect(tickets.filter(({ delivery }) => delivery !== 'sent' && delivery !== 'superseded')).toEqual(
          [],
        );
      },
      { timeout: 60_000 },
    );
  }
}

/** What the cooks were told of one line. */
interface Heard {
  /** The product and its options. */
  words: string[];
  made: number;
  dropped: number;
}

/** "+ 2 x Latte", its options, and the note that names the line. */
const PRINTED_LINE = /^([+-]?) ?(\d+) ?x ([\s\S]+?)\b(L\d+)\b/gm;

/** By kitchen note. Like a cook, it passes over a ticket that it has seen only when that is marked as a reprint. */
function readPaper(printer: ReceiptPrinter): Map<string, Heard> {
  const heard = new Map<string, Heard>();
  const seen = new Set<string>();
  for (const bytes of printer.tickets) {
    const printed = printedLines(bytes);
    // Above the first rule stand the marks, below the second the whole order once more.
    const [head = '', changes = ''] = printed.join('\n').split(/^-{10,}$/m);
    const ticket = `${/rév\. \d+|ANNULÉ/.exec(head)} ${changes}`;
    if (seen.has(ticket) && head.includes('REIMPRESSION')) continue;
    seen.add(ticket);
    for (const [, sign, quantity, dish = '', note = ''] of changes.matchAll(PRINTED_LINE)) {
      const line = heard.get(note) ?? { words: [], made: 0, dropped: 0 };
      line.words = dish.match(/LATTE|MSEMEN|Grand|Dose|Avoine/g) ?? [];
      line[sign === '-' ? 'dropped' : 'made'] += Number(quantity);
      heard.set(note, line);
    }
  }
  return heard;
}

function expectOrdersAsNoted({ engine, db, config }: TillData, visits: readonly Visit[]): void {
  expect(valuesOf(db, 'SELECT order_id FROM cafe_order ORDER BY order_id')).toEqual(
    visits.map(({ orderId }) => orderId).sort(),
  );
  for (const { orderId, status, revision, wanted } of visits) {
    const { order, revisions } = engine.getCafeOrder(config.tenantId, orderId)!;
    expect(order).toMatchObject({ status, currentRevision: revision });
    expect(revisions).toHaveLength(revision);
    expect(revisions.at(-1)!.lines.map(({ input }) => [input.kitchenNote, Number(input.quantity)])).toEqual(
      wanted.map(({ note, quantity }) => [note, quantity]),
    );
  }
}

function expectMoneyAsAnswered({ engine, db, config }: TillData, visits: readonly Visit[]): void {
  const sales = visits.flatMap((visit) => visit.sales);
  for (const sale of sales)
    expect(engine.getSaleByCheckoutId(config.tenantId, sale.checkoutId)).toEqual(sale);
  expectNumberedInTurn(valuesOf(db, 'SELECT receipt_number FROM sale'), 'T', sales.length);
  const returns = visits.flatMap((visit) => visit.returns);
  expectNumberedInTurn(valuesOf(db, 'SELECT credit_note_number FROM return'), 'A', returns.length);
}

/** The stored tickets are what a kitchen screen would show. */
function expectTicketsToAddUp({ db }: TillData, { orderId, lines }: Visit): void {
  const changes = ticketsOfOrder(db, orderId)
    .filter(({ delivery }) => delivery !== 'superseded')
    .flatMap((ticket) => ticket.lines.diff);
  for (const { note, quantity } of lines) {
    const told = changes
      .filter(({ line }) => line.kitchenNote === note)
      .reduce((sum, change) => sum + Number(change.sign + change.quantity), 0);
    expect([note, told]).toEqual([note, quantity]);
  }
}

function expectPaperToAddUp(paper: ReadonlyMap<string, Heard>, visits: readonly Visit[]): void {
  for (const { note, dish, quantity } of visits.flatMap((visit) => visit.lines)) {
    const heard = paper.get(note);
    expect([note, heard ? heard.made - heard.dropped : 0]).toEqual([note, quantity]);
    if (heard) expect(heard.words).toEqual([dish.product.toUpperCase(), ...dish.options]);
  }
}

/** Whatever the cooks made has left the stock, sold or wasted. What an open order holds leaves it at the payment. */
function expectStockByRecipes(
  { engine, config }: TillData,
  visits: readonly Visit[],
  paper: ReadonlyMap<string, Heard>,
): void {
  const gone = visits.flatMap(({ status, lines }) =>
    lines.map(({ note, dish, quantity, notMade }) => {
      const { made = 0, dropped = 0 } = paper.get(note) ?? {};
      // A refund may have overtaken the ticket, and then the cooks never heard of that dish.
      const spared = Math.min(notMade, dropped);
      return { dish, times: made - spared - (status === 'open' ? quantity : 0) };
    }),
  );
  for (const name of INGREDIENTS) {
    const used = gone.reduce((sum, { dish, times }) => sum + (dish.takes[name] ?? 0) * times, 0);
    const left = ((OPENING_STOCK * 1000 - used) / 1000).toFixed(3);
    expect([name, engine.getStockOnHand(config.tenantId, config.outletId, name)]).toEqual([name, left]);
  }
}
