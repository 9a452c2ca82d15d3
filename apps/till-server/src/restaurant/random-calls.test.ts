import type { SaleLineRequest } from '@kavru/checkout-engine/basket/requests';
import { newId } from '@kavru/domain/ids-and-hashes';
import { of } from '@kavru/tests/support/catalogue';
import { dice } from '@kavru/tests/support/dice';
import { printedLines } from '@kavru/tests/support/printed-text';
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, onTestFinished, test, vi } from 'vitest';
import { cafeOrderRoutes } from '../cafe-orders/order-routes.ts';
import type { Till } from '../http/route-context.ts';
import { printJobRoutes } from '../print-routes/print-job-routes.ts';
import {
  DEFAULT_KITCHEN_SETTINGS,
  newStationSettings,
  saveKitchenSettings,
} from '../printing/settings/kitchen-settings.ts';
import { checkRoutes } from './check-routes.ts';

/** For a long run by hand: `KAVRU_EVENINGS=200 npx vitest run random-calls`. */
const EVENINGS = Number(process.env.KAVRU_EVENINGS ?? 4);
const STEPS = 80;

/** A till whose kitchen cooks from paper, with a screen beside it or without, and a printer that is off at times. */
async function openKitchen(route: 'printer' | 'both') {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const shop = openRestaurant();
  const printer = await startReceiptPrinter();
  let isOn = true;
  onTestFinished(async () => void (isOn && (await printer.turnOff())));
  shop.routeKitchen(route);
  const { host, port } = printer;
  const cuisine = { ...newStationSettings('cuisine'), enabled: true, host, port };
  saveKitchenSettings(shop.config.dbPath, {
    ...DEFAULT_KITCHEN_SETTINGS,
    stations: { ...DEFAULT_KITCHEN_SETTINGS.stations, cuisine },
  });
  let inside!: Till;
  const peek = (running: Till) => {
    inside = running;
    return [];
  };
  const till = await openTill(shop, [checkRoutes, cafeOrderRoutes, printJobRoutes, peek]);

  const SENT = "SELECT count(*) AS count FROM print_queue WHERE status = 'printed'";
  const papersAreOut = async () => {
    await inside.printQueue.whenSettled(['cuisine']);
    await printer.waitForTickets(shop.db.get<{ count: number }>(SENT)!.count);
  };
  return {
    ...shop,
    papersAreOut,
    slips: () => inside.printQueue.list(500, { kind: 'course_fire' }),
    /** What a check refuses by the rules of the house is refused here too. */
    async ask(path: string, body: object = {}): Promise<void> {
      const { status } = await till.call(shop.owner, `POST /api/${path}`, { requestId: newId(), ...body });
      expect([200, 409, 422]).toContain(status);
    },
    async passTime(seconds: number): Promise<void> {
      vi.advanceTimersByTime(seconds * 1000);
      await inside.printQueue.kick();
    },
    async turnPrinter(on = !isOn): Promise<void> {
      if (on === isOn) return;
      await papersAreOut();
      await (on ? printer.turnOn() : printer.turnOff());
      isOn = on;
    },
    /** How much of each dish the papers order, and how much of it they call for. A note names it, wherever it goes. */
    papers() {
      const [ordered, called] = [new Map<string, number>(), new Map<string, number>()];
      const add = (to: typeof ordered, dish: string, quantity: number) =>
        to.set(dish, (to.get(dish) ?? 0) + quantity);
      for (const lines of printer.tickets.map((paper) => printedLines(paper).map((line) => line.trim()))) {
        if (lines.some((line) => line.includes('REIMPRESSION'))) continue;
        const isSlip = lines.some((line) => line.includes('RÉCLAME <'));
        const whole = lines.indexOf('COMMANDE COMPLÈTE :');
        let [isHeld, quantity] = [false, 0];
        for (const line of lines.slice(0, whole < 0 ? undefined : whole)) {
          if (/^- \D+ -$/.test(line)) isHeld = line.includes('À SUIVRE');
          const [, sign, count] = /^([+-] )?(\d+) x /.exec(line) ?? [];
          if (count) quantity = Number(count) * (sign === '- ' ? -1 : 1);
          if (!line.startsWith('! ')) continue;
          if (!isSlip) add(ordered, line.slice(2), quantity);
          if (isSlip || !isHeld) add(called, line.slice(2), quantity);
        }
      }
      return { ordered, called };
    },
  };
}

test.each(Array.from({ length: EVENINGS }, (_, night) => night + 1))(
  'paper orders every dish once and calls for it once, whatever the waiters do and the printer does not (seed %i)',
  async (seed) => {
    const kitchen = await openKitchen(seed % 2 ? 'printer' : 'both');
    const { engine, db, tenantId, t1, t2, check, current, ask, slips, passTime, turnPrinter } = kitchen;
    const { whole, oneOf, chance } = dice(seed);
    const wanted = new Map<string, number>();
    let dishes = 0;
    const dish = (): SaleLineRequest => {
      const name = oneOf(['coffee', 'salad', 'tajine', 'fish', 'cake']);
      dishes += 1;
      const line = { ...of(name, String(whole(1, 3))), kitchenNote: `${name} ${dishes}` };
      wanted.set(line.kitchenNote, Number(line.quantity));
      return line;
    };
    const linesOf = (orderId: string) => current(orderId).lines.map(({ input }) => input);
    const someOf = (orderId: string) => {
      const { cafeLineId, quantity } = oneOf(linesOf(orderId));
      return { cafeLineId, quantity: String(whole(1, Number(quantity))) };
    };
    const coursesOf = (orderId: string) => engine.getCafeOrder(tenantId, orderId)!.restaurant!;
    const onCheck = (orderId: string, action: string, body?: object) =>
      ask(`restaurant/checks/${orderId}/${action}`, body);
    const revise = (orderId: string, lines: object[]) =>
      ask(`cafe/orders/${orderId}/revise`, {
        ...{ mode: 'sur_place', baseRevision: check(orderId).currentRevision, lines },
        voidReason: { code: 'erreur' },
      });
    const openChecks = () =>
      db
        .all<{ id: string }>("SELECT order_id AS id FROM cafe_order WHERE status = 'open' ORDER BY rowid")
        .map(({ id }) => id);

    const acts: ((here: string, other: string) => Promise<void>)[] = [
      (here) => revise(here, [...linesOf(here), dish()]),
      async (here) => {
        const [gone, ...rest] = linesOf(here);
        if (rest.length === 0) return;
        // Nobody can say how much of it was made.
        wanted.delete(gone!.kitchenNote!);
        await revise(here, rest);
      },
      (here) => onCheck(here, 'split', { items: [someOf(here)] }),
      (here, other) => onCheck(here, 'transfer', { toOrderId: other, items: [someOf(here)] }),
      (here, other) => onCheck(here, 'merge', { intoOrderId: other }),
      (here) => onCheck(here, 'comp', { ...someOf(here), reason: 'maison' }),
      (here) => onCheck(here, 'fire'),
      (here) => onCheck(here, 'fire'),
      async (here) => {
        const course = oneOf(coursesOf(here).firedCourses);
        if (course) await onCheck(here, 'fire', { course, reprint: true });
      },
      async () => {
        const slip = oneOf(slips().filter(({ status }) => status === 'queued' || status === 'failed'));
        if (slip) await ask(`print-jobs/${slip.jobId}/retry`);
      },
      () => turnPrinter(),
    ];
    for (let step = 0; step < STEPS; step += 1) {
      while (openChecks().length < 3) {
        const lines = Array.from({ length: whole(1, 4) }, dish);
        const restaurant = { tableId: oneOf([t1, t2]), covers: 2 };
        await ask('cafe/orders', { mode: 'sur_place', lines, restaurant });
      }
      await oneOf(acts)(oneOf(openChecks()), oneOf(openChecks()));
      await passTime(chance(50) ? 2 : 8);
    }

    await turnPrinter(true);
    for (const orderId of openChecks())
      for (const course of coursesOf(orderId).heldCourses) await onCheck(orderId, 'fire', { course });
    for (let minute = 0; minute < 5; minute += 1) await passTime(60);
    await kitchen.papersAreOut();
    const { ordered, called } = kitchen.papers();
    const wrong = [...wanted].filter(
      ([name, quantity]) => ordered.get(name) !== quantity || called.get(name) !== quantity,
    );
    expect(wrong.map(([name, quantity]) => [name, quantity, ordered.get(name), called.get(name)])).toEqual(
      [],
    );
  },
);
