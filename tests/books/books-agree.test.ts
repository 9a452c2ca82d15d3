/*
 * Plays three shifts of random work against a till and keeps a ledger of its own beside it, then
 * compares the two. Each step gets that ledger, acts through the house it holds and books what
 * should follow. The seed decides the throws and the clock moves by hand, so a failing seed can be
 * run again. The reports are read after the last shift, for single dates and for the whole span,
 * and the disagreements gathered on the way are looked at last.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { holdBalances, holdExports, holdOutbox, holdStock } from './balances.ts';
import { cancelTip, exchange, invoice, sell, takeBack } from './counter.ts';
import * as room from './dining-room.ts';
import { BOUGHT, openHouse, type Setting } from './house.ts';
import { Ledger } from './ledger.ts';
import * as office from './office.ts';
import * as reports from './reports.ts';

// Days that nobody would think of, through the till's own doors. Whatever tells money or stock afterwards has to
// agree with a ledger that was kept beside it. `BOOKS_SEEDS=100-199` tries a hundred other houses.

const SHIFTS = 3;
const STEPS_PER_SHIFT = 60;

type Step = (ledger: Ledger) => Promise<void>;
/**
 * Repeats each step so that an even pick from the list becomes a weighted one: `sell` fills 6 of
 * the 65 places in STEPS, `invoice` one.
 */
const often = (times: number, ...steps: Step[]) => steps.flatMap((step) => Array<Step>(times).fill(step));

const STEPS = [
  ...often(6, sell, room.send, room.rearrange),
  ...often(4, room.revise, room.payOrder, room.offer, room.refundPaid),
  ...often(3, room.payNow, takeBack),
  ...often(
    2,
    exchange,
    room.addToPaid,
    room.changePaid,
    room.claimCourse,
    office.spend,
    office.changeTariff,
    office.settleDebt,
  ),
  ...often(
    1,
    cancelTip,
    room.cancel,
    office.moveCash,
    office.moveBetweenAccounts,
    office.voidExpense,
    office.buy,
  ),
  ...often(1, office.throwAway, office.countIngredient, office.makeSauce, office.correctStock, invoice),
];

/**
 * Run after each step, so the kitchen has every ticket before the next one; takeOff in
 * dining-room.ts counts what is taken off as cooked on that ground.
 */
const PRINT_TICKETS = `UPDATE kitchen_ticket
  SET delivery = 'sent', delivered_via = 'printer', first_sent_at = created_at, print_count = 1
  WHERE delivery IN ('pending', 'failed')`;

/** Shifts begin at any hour, so some run past midnight. Gives the business dates. */
async function work(ledger: Ledger): Promise<string[]> {
  const { throws, post, today, shop } = ledger.house;
  const dates = new Set([today()]);
  const wait = (mostMinutes: number) => {
    vi.setSystemTime(Date.now() + throws.whole(1, mostMinutes) * 60_000);
    dates.add(today());
  };
  for (const displayName of ['Atlas', 'Sahel']) await post('/api/suppliers', { displayName });
  await office.buy(ledger, BOUGHT);
  await office.makeSauce(ledger);
  for (let shift = 0; shift < SHIFTS; shift++) {
    if (shift > 0) await office.openShift(ledger);
    for (let step = 0; step < STEPS_PER_SHIFT; step++) {
      wait(20);
      await throws.oneOf(STEPS)(ledger);
      shop.db.run(PRINT_TICKETS);
    }
    await office.closeShift(ledger);
    wait(600);
    await takeBack(ledger);
  }
  // The clock moves forward and a Set keeps the order of insertion, so the first and last dates
  // bound the whole period.
  return [...dates];
}

function settings(): Setting[] {
  const [first, last] = (process.env.BOOKS_SEEDS ?? '0-3').split('-').map(Number) as [number, number];
  return Array.from({ length: last - first + 1 }, (_, index) => {
    const seed = first + index;
    // Four seeds in a row cover each pairing: 0 is MAD with tax included, 1 XOF with, 2 MAD
    // without, 3 XOF without.
    return { seed, currency: seed % 2 === 0 ? 'MAD' : 'XOF', taxIncluded: seed % 4 < 2 };
  });
}

afterEach(() => {
  vi.useRealTimers();
});

it.each(settings())(
  'the books agree in $currency, tax included: $taxIncluded (seed $seed)',
  { timeout: 60_000 },
  async (setting) => {
    // Timers stay real because the till is awaited; the steps move the date alone.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-01-15T08:00:00Z') });
    const ledger = new Ledger(await openHouse(setting));
    const dates = await work(ledger);

    const days = dates.map((date) => reports.periodOf(ledger, date, date));
    const all = reports.periodOf(ledger, dates[0]!, dates.at(-1)!);
    for (const day of days) await reports.holdDailyReport(day);
    for (const period of [days[1]!, all]) {
      await reports.holdCafeReport(period);
      await reports.holdRestaurantReport(period);
      await reports.holdMargins(period);
      await reports.holdOtherReports(period);
    }
    for (const hold of [holdBalances, holdStock, holdExports, holdOutbox]) await hold(all);

    expect(ledger.disagreements).toEqual([]);
    expect(ledger.house.till.errors).toEqual([]);
  },
);
