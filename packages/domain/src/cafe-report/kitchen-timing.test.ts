/*
 * Checks the kitchen section of the report by folding whole cards into an accumulator and reading
 * the finished station rows. A card is first classed by how it was followed; only a measured card
 * that was not cancelled goes on to be timed. Instants are written as seconds after noon and
 * tickets are sent at noon unless a case says otherwise, so an expected duration can be read
 * straight off the case.
 */
import { describe, expect, it } from 'vitest';
import {
  finishCafeKitchen,
  foldKitchenCard,
  type KitchenTicketRow,
  newCafeKitchenAcc,
} from './kitchen-timing.ts';

/** An instant so many seconds after noon. */
const noonPlus = (seconds: number) => new Date(Date.UTC(2026, 2, 7, 12, 0, seconds)).toISOString();

/**
 * The defaults make a card that counts as measured and never ready; each case overrides only what
 * it is about.
 */
const ticket = (fields: Partial<KitchenTicketRow> = {}): KitchenTicketRow => ({
  station: 'cuisine',
  revision: 1,
  kind: 'new',
  delivery: 'shown',
  route: 'screen',
  created_at: noonPlus(0),
  acknowledged_at: null,
  ack_source: null,
  ready_at: null,
  recall_count: 0,
  fallback_at: null,
  fallback_reason: null,
  operation: 'send',
  ...fields,
});

/**
 * Each argument is one card, its tickets in revision order. All cards share one accumulator and
 * one anomaly counter, as in a full report.
 */
function report(...cards: KitchenTicketRow[][]) {
  const acc = newCafeKitchenAcc();
  const skipped = { clockAnomalies: 0 };
  for (const card of cards) foldKitchenCard(acc, card, skipped);
  return { rows: finishCafeKitchen(acc), skipped };
}

const only = (...tickets: KitchenTicketRow[]) => report(tickets).rows[0]!;

describe('the kitchen is timed by what it was followed with', () => {
  // One acknowledgement from the till makes the whole card measured, even on a printer route; one
  // from staff does not. A fallback counts as unmeasured only if it came strictly before the
  // acknowledgement, so a tie at five seconds stays measured. Superseded tickets have no say in
  // the class.
  it.each([
    ['measured', [ticket()]],
    ['printerOnly', [ticket({ route: null })]],
    ['printerOnly', [ticket({ route: 'printer', acknowledged_at: noonPlus(5), ack_source: 'staff' })]],
    ['measured', [ticket({ route: 'printer', acknowledged_at: noonPlus(5), ack_source: 'till' })]],
    ['mixed', [ticket({ route: 'printer' }), ticket({ revision: 2 })]],
    ['fallbackUnmeasured', [ticket({ fallback_at: noonPlus(5) })]],
    ['fallbackUnmeasured', [ticket({ fallback_at: noonPlus(5), acknowledged_at: noonPlus(6) })]],
    ['measured', [ticket({ fallback_at: noonPlus(5), acknowledged_at: noonPlus(5) })]],
    ['measured', [ticket({ route: 'printer', delivery: 'superseded' }), ticket({ revision: 2 })]],
  ] as const)('%s: %j', (expected, tickets) => {
    const { cards, measured, printerOnly, mixed, fallbackUnmeasured } = only(...tickets);
    const none = { measured: 0, printerOnly: 0, mixed: 0, fallbackUnmeasured: 0 };
    expect({ measured, printerOnly, mixed, fallbackUnmeasured }).toEqual({ ...none, [expected]: 1 });
    expect(cards).toBe(1);
  });

  // The ticket does have a ready time, but a paper card is never timed. `bands` is null because
  // the station has no measured card at all.
  it('a card on paper has no times, rather than zeros', () => {
    const row = only(ticket({ route: 'printer', ready_at: noonPlus(60) }));
    expect(row).toMatchObject({ bands: null, sentToReady: { n: 0, median: null, p90: null }, neverReady: 0 });
  });

  // These cards are dropped before a station record is created, so not even a row of zeros
  // appears.
  it('leaves out what was no kitchen card', () => {
    expect(report([ticket({ station: 'receipt' })], [ticket({ delivery: 'superseded' })], []).rows).toEqual(
      [],
    );
  });
});

describe('a late card is seen as late', () => {
  // The limits are 5 and 10 minutes, and a card at exactly 300 or 600 seconds already belongs to
  // the slower band.
  it.each([
    [299, { normal: 1, attention: 0, late: 0 }],
    [300, { normal: 0, attention: 1, late: 0 }],
    [599, { normal: 0, attention: 1, late: 0 }],
    [600, { normal: 0, attention: 0, late: 1 }],
  ])('ready after %s seconds', (seconds, bands) => {
    expect(only(ticket({ ready_at: noonPlus(seconds) })).bands).toEqual(bands);
  });

  // Sending is taken from the superseded ticket at 0, not from its replacement at 100: ready after
  // 400, acknowledged after 130, and 400 - 130 = 270 between them. The third ticket, created at
  // 500, is what makes the card modified after it was ready.
  it('counts from the first ticket, even one that was replaced', () => {
    const row = only(
      ticket({ delivery: 'superseded' }),
      ticket({
        revision: 2,
        created_at: noonPlus(100),
        acknowledged_at: noonPlus(130),
        ready_at: noonPlus(400),
      }),
      ticket({ revision: 3, created_at: noonPlus(500) }),
    );
    expect(row).toMatchObject({
      sentToReady: { n: 1, median: 400 },
      sentToAck: { n: 1, median: 130 },
      ackToReady: { n: 1, median: 270 },
      readyWithoutAck: 0,
      modifiedAfterReady: 1,
    });
  });

  // Marking a card ready also acknowledges it, so only a strictly earlier acknowledgement is
  // timed.
  it('an acknowledgement at the moment of readiness is none', () => {
    const row = only(ticket({ acknowledged_at: noonPlus(60), ready_at: noonPlus(60) }));
    expect(row).toMatchObject({ readyWithoutAck: 1, sentToAck: { n: 0 } });
  });

  it('a card that was acknowledged and never ready', () => {
    expect(only(ticket({ acknowledged_at: noonPlus(60) }))).toMatchObject({
      neverReady: 1,
      sentToAck: { n: 1, median: 60 },
      sentToReady: { n: 0 },
    });
  });

  // The card keeps its place among the measured ones, but timing stops at the negative duration,
  // before any band or `readyWithoutAck` is counted.
  it('a clock that ran backwards is reported and spoils no time', () => {
    const { rows, skipped } = report([ticket({ ready_at: noonPlus(-1) })]);
    expect(skipped.clockAnomalies).toBe(1);
    expect(rows[0]).toMatchObject({ measured: 1, sentToReady: { n: 0 }, readyWithoutAck: 0 });
  });
});

describe('cancelled cards are not slow cards', () => {
  const cancellation = (operation: string) =>
    ticket({ revision: 2, kind: 'cancelled', operation, created_at: noonPlus(300) });

  // An outright cancel counts even after the card was ready at 200. A refund cancels only if
  // nothing was ready by then, and ready at the same instant, 300, counts as ready.
  it.each([
    ['a cancelled order', 'cancel', noonPlus(200), 1],
    ['a refund before anything was ready', 'refund', null, 1],
    ['a refund of what was made', 'refund', noonPlus(300), 0],
    ['another change', 'revise', null, 0],
  ])('%s', (_, operation, readyAt, cancelled) => {
    const row = only(ticket({ ready_at: readyAt }), cancellation(operation));
    expect(row.cancelled).toBe(cancelled);
    // A card that was not cancelled ends up either never ready or with one ready time; a cancelled
    // one adds to neither.
    expect(row.neverReady + row.sentToReady.n).toBe(1 - cancelled);
  });
});

// The durations run from n down to 1, so they must be sorted first. The median of four is the
// second value, 2, not an average of 2.5. For ten, p90 is the value at rank 9; with fewer than ten
// it stays null.
it('nearest-rank statistics name times that occurred', () => {
  const cards = (n: number) =>
    report(...Array.from({ length: n }, (_, i) => [ticket({ ready_at: noonPlus(n - i) })])).rows[0]!
      .sentToReady;
  expect(cards(4)).toEqual({ n: 4, median: 2, p90: null });
  expect(cards(9)).toEqual({ n: 9, median: 5, p90: null });
  expect(cards(10)).toEqual({ n: 10, median: 5, p90: 9 });
});

// The five fallen tickets form one card, so `fallbacks` is 1 while the reasons add up to 5. Known
// reasons keep their listed order; the others follow alphabetically, and a missing reason is
// counted as `unknown`.
it('recalls and fallbacks to paper are listed by station and reason', () => {
  const fallen = (fallback_reason: string | null) => ticket({ fallback_at: noonPlus(5), fallback_reason });
  const { rows } = report(
    [ticket({ station: 'poste_c' })],
    [
      ticket({ station: 'bar', recall_count: 2 }),
      ticket({ station: 'bar', revision: 2, recall_count: null }),
    ],
    [fallen(null), fallen('hub_offline'), fallen('manual'), fallen('manual'), fallen('a_new_one')],
  );
  expect(rows.map((row) => row.station)).toEqual(['cuisine', 'bar', 'poste_c']);
  // A null recall count adds zero: two recalls, on one card.
  expect(rows[1]).toMatchObject({ recalls: 2, recalledCards: 1 });
  expect(rows[0]).toMatchObject({
    fallbacks: 1,
    fallbacksByReason: [
      { reason: 'manual', tickets: 2 },
      { reason: 'hub_offline', tickets: 1 },
      { reason: 'a_new_one', tickets: 1 },
      { reason: 'unknown', tickets: 1 },
    ],
  });
});
